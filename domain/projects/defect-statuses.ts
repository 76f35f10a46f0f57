/** A defect's way from the first look to the sign-off. */
export const DEFECT_STATUSES = ['open', 'assigned', 'rectified', 'verified', 'closed'] as const
export type DefectStatus = (typeof DEFECT_STATUSES)[number]

export const DEFECT_STATUS_LABEL: Readonly<Record<DefectStatus, string> & Partial<Record<string, string>>> = {
  open: 'Open',
  assigned: 'Assigned',
  rectified: 'Rectified',
  verified: 'Verified',
  closed: 'Closed',
}

/** The one step forward that a defect is offered; a closed one has none. */
export const DEFECT_NEXT: Readonly<Partial<Record<string, DefectStatus>>> = {
  open: 'rectified',
  assigned: 'rectified',
  rectified: 'verified',
  verified: 'closed',
}
