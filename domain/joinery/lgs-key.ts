import { type MaybeText, textOf } from '@/domain/shared/texts'

/*
 * A lipped channel of light-gauge steel (LGS) is named by its size: "lgs-c89x415-075" has a web of 89, a flange of 41.5
 * and steel of 0.75 mm. The one key names the section and the material, so a channel that no list holds is still known.
 */

export interface ChannelSize {
  web: number
  flange: number
  /** Base metal thickness: the steel without its coating. */
  bmt: number
}

const LGS_KEY = /^lgs-c(\d{2,3})x(\d{3})-(\d{3})$/

export function machineSectionKey(web: number, flange: number, bmt: number): string {
  const hundredths = String(Math.round(bmt * 100)).padStart(3, '0')
  return `lgs-c${web}x${Math.round(flange * 10)}-${hundredths}`
}

/** Reads any size, also one that no machine forms. Null for every other key, such as "lgs-c89-075". */
export function parseLgsKey(key: MaybeText): ChannelSize | null {
  const [, web, flange, bmt] = LGS_KEY.exec(textOf(key).toLowerCase()) ?? []
  return web === undefined ? null : { web: Number(web), flange: Number(flange) / 10, bmt: Number(bmt) / 100 }
}

/** How a thickness of steel is written: "0.75 BMT". */
export const bmtLabel = (bmt: number): string => `${bmt.toFixed(2)} BMT`
