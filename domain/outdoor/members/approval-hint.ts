/** A first read of which approval a structure needs. It decides nothing: the certifier does. */
export interface ApprovalHint {
  /** Its code in capitals, or "unknown". */
  jurisdiction: string
  pathway: 'likely-exempt' | 'permit' | 'check'
  summary: string
  /** What speaks against an exemption, then what to mind in any case. */
  reasons: string[]
  /** The law that it was read from, or "—". */
  source: string
}
