import type { MemberSection } from '@/domain/outdoor/members/member-sections'
import type { PergolaPiece, PergolaPieceKind, Point3 } from '@/domain/outdoor/pergolas/pergola-record'

/** A member as it is cut, from one end of its centre line to the other, in mm. */
export const pieceBetween = (
  key: string,
  kind: PergolaPieceKind,
  section: MemberSection,
  label: string,
  a: Point3,
  b: Point3,
): PergolaPiece => ({
  key,
  kind,
  section,
  label,
  a,
  b,
  length: Math.round(Math.hypot(b[0] - a[0], b[1] - a[1], b[2] - a[2])),
})
