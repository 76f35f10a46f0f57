import type { FrameParams } from '@/domain/joinery/model/build-model'
import type { BuildExpansion, BuildPart } from '@/domain/joinery/model/build-part'
import {
  framingPositions,
  nogginRowCentres,
  numbered,
  type PanelFrame,
  partAdder,
  SHORTEST_NOGGIN,
} from '@/domain/joinery/model/frames/assembly-members'

/*
 * A floor or a ceiling: joists between two headers, with blocking, sheets under them and sheets on top. x runs along the
 * panel, z from header to header, y up from the underside of the lowest sheet. Lengths in mm.
 */

const BLOCKING_FROM = 1800

export function expandDeck(frame: PanelFrame, params: FrameParams): BuildExpansion {
  const { w, h, depth, member, memberT, layersA, layersB, liningA, liningB } = frame
  const parts: BuildPart[] = []
  const add = partAdder(parts)
  const addMember = (
    part: Pick<BuildPart, 'label' | 'role' | 'step' | 'w' | 'd'>,
    [x, z]: readonly [x: number, z: number],
  ) => add({ ...part, h: depth, pos: [x, liningB, z], material: member, group: 'frame' })

  addMember({ label: 'Header — near', role: 'plate', step: 1, w, d: memberT }, [0, 0])
  addMember({ label: 'Header — far', role: 'plate', step: 1, w, d: memberT }, [0, h - memberT])

  const joistL = h - 2 * memberT
  const joists = framingPositions(frame)
  joists.forEach((x, index) => {
    addMember({ label: `Joist ${index + 1}`, role: 'joist', step: 2, w: memberT, d: joistL }, [x, memberT])
  })

  const rows = nogginRowCentres(params.noggins, memberT, joistL, BLOCKING_FROM)
  rows.forEach((centre, row) => {
    const label = rows.length > 1 ? `Blocking row ${row + 1}` : 'Blocking'
    joists.slice(1).forEach((next, index) => {
      const from = (joists[index] ?? 0) + memberT
      if (next - from < SHORTEST_NOGGIN) return
      addMember({ label, role: 'noggin', step: 3, w: next - from, d: memberT }, [from, centre - memberT / 2])
    })
  })

  const sheet = { w, d: h, group: 'lining' } as const
  let y = liningB
  layersB.forEach(({ material, t }, index) => {
    y -= t
    const label = numbered('Lining under', index + 1, layersB.length)
    add({ label, ...sheet, h: t, pos: [0, y, 0], material, step: 4, role: 'lining', facing: 'bottom' })
  })
  y = liningB + depth
  layersA.forEach(({ material, t }, index) => {
    const label = numbered('Deck', index + 1, layersA.length)
    add({ label, ...sheet, h: t, pos: [0, y, 0], material, step: 5, role: 'sheathing', facing: 'top' })
    y += t
  })

  return { bounding: { w, d: h, h: liningB + depth + liningA }, parts }
}
