/** One check of a frame: of a member, of a storey's bracing, of a tie or of what stands under something. */
export interface FrameCheck {
  /** Unique within the design, such as 'stud:0/w3' or 'tie:T1'. */
  id: string
  application:
    | 'floor-joist'
    | 'bearer'
    | 'beam'
    | 'post'
    | 'support'
    | 'lintel'
    | 'stud'
    | 'bracing'
    | 'tie-down'
    | 'ceiling-joist'
    | 'machine'
  subject: string
  /** A section's key, for a truss tie the connector's, '—' when neither applies. */
  section: string
  /** Whole mm; 0 when it doesn't apply. */
  span: number
  status: 'pass' | 'fail' | 'unchecked'
  /** 'table' when a verified row of a span table decided. */
  basis: 'calc' | 'table' | 'derived' | 'deflection-only'
  /** Demand over capacity, not rounded. */
  ratio: number | null
  detail: string
  suggestion?: string
}
