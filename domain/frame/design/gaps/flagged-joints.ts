import type { DesignGap } from '@/domain/frame/design/gaps/design-gap'
import type { FrameJoint } from '@/domain/frame/records/frame-connections'
import { JOINT_LABEL } from '@/domain/frame/records/joint-kinds'
import { groupBy } from '@/domain/shared/lists'

/** What the connections leave to others. Each joint has its own figures and advice; here they are kinds and places. */
export function jointGaps(joints: readonly FrameJoint[]): DesignGap[] {
  const flagged = joints.filter(({ status, note }) => note && (status === 'check' || status === 'fail'))
  const kinds = [...groupBy(flagged, ({ kind }) => kind)].map(
    ([kind, ofKind]) => `${JOINT_LABEL[kind]} (${[...new Set(ofKind.map(({ ref }) => ref))].join(', ')})`,
  )
  if (kinds.length === 0) return []
  const matter = 'Some connections need more than the fixings to order — the engineer or the truss plant details them'
  return [{ matter, members: kinds }]
}
