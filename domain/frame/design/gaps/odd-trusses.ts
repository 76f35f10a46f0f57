import type { RoofBlock, TrussPlacement, TrussType } from '@/domain/frame/records/frame-records'
import { type FrameSection, sectionByKey } from '@/domain/joinery/frame-sections'

/**
 * Trusses with a flat top chord that is shorter than it is deep: a hip passes close by the middle of the truss or the
 * end of the jack, and the chord is what is left between them. Nobody can roll or plate such a piece.
 */
export function trussesWithStubs(types: readonly TrussType[], sections?: readonly FrameSection[]): string[] {
  const hasStub = ({ members }: TrussType) =>
    members.some(
      ({ role, section, length, a, b }) =>
        role === 'top-chord' && a[1] === b[1] && length < (sectionByKey(section, sections)?.depth ?? 0),
    )
  return types.filter(hasStub).map(({ mark }) => mark)
}

/**
 * Roofs whose hip is deeper than the stretch that they frame: their girder stands in the middle of the block, which is
 * over the roof that they run into.
 */
export function hipsTooShort(blocks: readonly RoofBlock[], placements: readonly TrussPlacement[]): string[] {
  const isOff = ({ id, ridge, ownU }: RoofBlock) =>
    placements.some(({ block, role, origin }) => {
      const u = origin[ridge === 'x' ? 0 : 1]
      return block === id && /girder/.test(role) && (u < ownU[0] - 1 || u > ownU[1] + 1)
    })
  return blocks.filter(isOff).map(({ id }) => id)
}
