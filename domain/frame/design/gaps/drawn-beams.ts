import type { DesignPass } from '@/domain/frame/design/pass/design-pass'
import { distToSeg } from '@/domain/frame/design/pass/segment-distance'
import type { BearingLine, FrameMember, FrameStorey, PlanPoint } from '@/domain/frame/records/frame-records'

/** The beams that a plan drew, as the searches for gaps look for them. */

export const isBearer = ({ planRole }: FrameMember): boolean => planRole === 'floor-bearer'

/** Whether a `frameKey` is that of a drawn beam, and not of a wall. */
export const isOnBeam = (key: string): boolean => key.includes('/beam:')

/** Whether a point lies on a line, or beside it by no more than `reach`. */
export const isNear = (point: PlanPoint, { a, b, ft }: BearingLine, reach: number): boolean =>
  distToSeg(point, a, b) - ft / 2 <= reach

/** How the design calls a beam of the plan: in a list, which is empty when the beam was left out. */
export const labelOf = ({ beams }: DesignPass, { index }: FrameStorey, id: string): string[] =>
  beams.filter((beam) => beam.id === `beam:${index}:${id}`).map(({ label }) => label)
