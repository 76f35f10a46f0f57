import { type FastenerLine, mergeFasteners, scaleFasteners } from '@/domain/frame/records/fasteners'
import type { PergolaDesign } from '@/domain/outdoor/pergolas/pergola-record'

/** All bolts, screws, brackets and the like that a pergola takes, each once with its number. */
export function pergolaFasteners(design: PergolaDesign): FastenerLine[] {
  const joints = design.joints.flatMap(({ fasteners, count }) => scaleFasteners(fasteners, count))
  return mergeFasteners([...joints, ...roofingScrews(design)])
}

/** How many supports a sheet crosses from one end to the other. */
function sheetSupports({ hip, deck, form, pieces }: PergolaDesign): number {
  if (hip) return hip.purlinRows
  if (deck) {
    const lines = pieces.filter(({ kind }) => kind === 'beam' || kind === 'ledger')
    return new Set(lines.map(({ a }) => Math.round(a[2]))).size
  }
  const purlins = pieces.filter(({ kind }) => kind === 'purlin').length
  return form === 'gable' ? purlins / 2 : purlins
}

function roofingScrews(design: PergolaDesign): FastenerLine[] {
  const { covering, form, roofing, durability } = design
  if (covering.kind === 'open' || form === 'louvre') return []
  const { endPerSheet, internalPerSheet, washers } = roofing.fasteners
  const supports = Math.max(2, sheetSupports(design))
  const perSheet = 2 * endPerSheet + Math.max(0, supports - 2) * internalPerSheet
  return [
    {
      kind: 'screw',
      spec: `Roofing screw, crest-fixed with ${washers.toLowerCase()}, ${durability.screwClass}`,
      qty: Math.ceil(roofing.sheetsCount * perSheet),
    },
  ]
}
