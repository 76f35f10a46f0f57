import { isOneOf } from '@/domain/shared/lists'

/** The paperwork that is recorded from site, in the order in which it is offered. */
export const CAPTURE_ENTRY_KINDS = [
  'receipt',
  'supplier_invoice',
  'delivery_docket',
  'incident_report',
  'defect_list',
] as const
export type CaptureEntryKind = (typeof CAPTURE_ENTRY_KINDS)[number]

/** `done` heads the view of a recorded entry; `noun` stands in running text. */
export const CAPTURE_ENTRY_TILE = {
  receipt: {
    label: 'Receipt',
    sub: 'Already paid',
    icon: 'receipt-outline',
    done: 'Receipt recorded',
    noun: 'receipt',
  },
  supplier_invoice: {
    label: 'Bill',
    sub: 'To pay',
    icon: 'document-text-outline',
    done: 'Bill recorded',
    noun: 'bill',
  },
  delivery_docket: {
    label: 'Docket',
    sub: 'What arrived',
    icon: 'cube-outline',
    done: 'Delivery recorded',
    noun: 'docket',
  },
  incident_report: {
    label: 'Incident',
    sub: 'Injury, near miss',
    icon: 'medkit-outline',
    done: 'Incident recorded',
    noun: 'incident report',
  },
  defect_list: {
    label: 'Defect list',
    sub: 'Many at once',
    icon: 'list-outline',
    done: 'Defects recorded',
    noun: 'defect list',
  },
} as const satisfies Record<CaptureEntryKind, Record<'label' | 'sub' | 'icon' | 'done' | 'noun', string>>

export const isCaptureEntryKind = (value: unknown): value is CaptureEntryKind => isOneOf(CAPTURE_ENTRY_KINDS, value)
