/*
 * What kind of road movement a factory-made module needs, by its width across the road, and what its height and length
 * ask of the trailer. A flag for whoever plans the transport, never a permit.
 */

/** The limits in mm. The heights are of the module alone, without the deck under it. */
export const MODULE_TRANSPORT = {
  GENERAL_W: 2500,
  LIGHT_W: 3000,
  NIGHT_W: 3100,
  PERMIT_W: 3500,
  ESCORT_W: 4500,
  REDESIGN_W: 5500,
  MAX_MODULE_H_GENERAL: 3600,
  MAX_MODULE_H: 4100,
  FLAG_LENGTH: 12_500,
  EXTENDABLE_LENGTH: 13_520,
  MAX_LENGTH: 18_000,
}

export type TransportClass = 'general' | 'permit' | 'permit+escort' | 'over-size'

export const TRANSPORT_LABEL: Record<TransportClass, string> = {
  general: 'General access — no permit',
  permit: 'Oversize permit',
  'permit+escort': 'Permit + pilot vehicles',
  'over-size': 'Beyond routine oversize',
}

export interface TransportCheck {
  transport: { roadWidthMm: number; lengthMm: number; heightMm: number; class: TransportClass }
  /** Warnings about the module's width, height and length. */
  warnings: string[]
}

const LIMIT = MODULE_TRANSPORT

export function transportClass(width: number): TransportClass {
  if (width <= LIMIT.GENERAL_W) return 'general'
  if (width <= LIMIT.PERMIT_W) return 'permit'
  return width <= LIMIT.ESCORT_W ? 'permit+escort' : 'over-size'
}

function widthWarning(width: number): string | null {
  const across = `${width}mm across the road`
  switch (transportClass(width)) {
    case 'general':
      return null
    case 'permit': {
      const extra =
        width > LIMIT.NIGHT_W
          ? '; no night travel outside urban areas without one (HVNL Sch 8)'
          : width > LIMIT.LIGHT_W
            ? '; a daytime warning light past 3000'
            : ''
      return `${across} — oversize permit territory (over ${LIMIT.GENERAL_W}), no pilot by day${extra}. A flag for the transport plan, not a permit.`
    }
    case 'permit+escort':
      return `${across} needs a permit AND a pilot vehicle (over ${LIMIT.PERMIT_W}); past ${LIMIT.ESCORT_W} it is three pilots and police.`
    case 'over-size':
      return `${across} is beyond routine oversize movement (over ${LIMIT.ESCORT_W}) — this module usually gets redesigned narrower or split.`
  }
}

function heightWarning(height: number): string | null {
  const module = `${height}mm module height`
  if (height > LIMIT.MAX_MODULE_H) {
    return `${module} is past the ${LIMIT.MAX_MODULE_H}mm a 500 low loader carries under the 4600mm Class 1 travel limit — check the trailer before locking the section.`
  }
  if (height <= LIMIT.MAX_MODULE_H_GENERAL) return null
  return `${module} needs a low loader and an over-height permit (general access is 4300 travel, ~${LIMIT.MAX_MODULE_H_GENERAL}mm of module on a 700 deck).`
}

function lengthWarning(length: number): string | null {
  const module = `${length}mm module length — past`
  if (length > LIMIT.MAX_LENGTH) {
    return `${module} ${LIMIT.MAX_LENGTH}mm the market calls a module uneconomic to move; consider two modules.`
  }
  if (length > LIMIT.EXTENDABLE_LENGTH) {
    return `${module} a ${LIMIT.EXTENDABLE_LENGTH}mm semi deck, so an extendable trailer plus route surveys and swept-path checks.`
  }
  if (length <= LIMIT.FLAG_LENGTH) return null
  return `${module} ${LIMIT.FLAG_LENGTH}mm it is a semi, not a rigid; expect route surveys and swept-path checks.`
}

/** The road movement that a module needs, by its two plan sides and its height in mm. */
export function classifyTransport({ w, d, h }: { w: number; d: number; h: number }): TransportCheck {
  const [roadWidthMm, lengthMm] = [Math.min(w, d), Math.max(w, d)]
  return {
    transport: { roadWidthMm, lengthMm, heightMm: h, class: transportClass(roadWidthMm) },
    warnings: [widthWarning(roadWidthMm), heightWarning(h), lengthWarning(lengthMm)].filter((text) => text !== null),
  }
}
