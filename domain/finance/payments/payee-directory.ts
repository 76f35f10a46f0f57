import { digitsOnly, isValidAbn, type TypedNumber } from '@/domain/finance/identity-numbers'
import { type BankAccount, validatePayeeBank } from '@/domain/finance/payments/aba-file'
import { dayOf } from '@/domain/shared/days'
import { compareCodes, groupBy } from '@/domain/shared/lists'
import { primaryRecipient } from '@/domain/shared/recipients'
import type { Row } from '@/domain/shared/tables'

/*
 * The firm's companies as people to pay: where the money goes, where the remittance advice goes, and what tax rules
 * ask.
 */

export interface PayeeBank extends BankAccount {
  /** The time at which the details changed, while they wait for somebody to confirm them by phone. */
  confirm_pending_since?: string | null
}

export type PayeeAbnStatus = 'valid' | 'invalid' | 'missing'

export interface Payee {
  id: string
  name: string
  email: string | null
  bank: PayeeBank
  abn: string | null
  abn_status: PayeeAbnStatus
  /** What HMRC found when it verified the subcontractor: "gross", "registered" or "unregistered". */
  cis_status?: string
}

export type PayeeCompany = Pick<Row<'companies'>, 'id' | 'name'> &
  Partial<
    Pick<
      Row<'companies'>,
      | 'email'
      | 'abn'
      | 'roles'
      | 'created_at'
      | 'cis_status'
      | 'bank_bsb'
      | 'bank_account_number'
      | 'bank_account_name'
      | 'bank_confirm_pending_at'
    >
  >

export type PayeeContact = Pick<Row<'contacts'>, 'id' | 'company_id' | 'name' | 'email' | 'is_primary'>

export const payeeNameKey = (name: string | null | undefined): string => (name ?? '').trim().toLowerCase()

export function payeeAbnStatus(abn: TypedNumber): PayeeAbnStatus {
  const digits = digitsOnly(abn)
  if (!digits) return 'missing'
  return isValidAbn(digits) ? 'valid' : 'invalid'
}

export function bankUnconfirmedReason(payeeName: string | null | undefined, since?: string | null): string {
  const changed = since ? ` (changed ${dayOf(since)})` : ''
  return `new bank details for ${payeeName?.trim() || 'payee'}${changed} are waiting for someone to confirm them by phone — on the company's Bank details, or Money → Decide`
}

/** What is wrong with a payee's bank details, to show beside the payee before there is a run. */
export function payeeBankProblems(bank: PayeeBank | null | undefined, payeeName: string | null | undefined): string[] {
  if (!bank) return ['no bank details on file']
  const problems = validatePayeeBank(bank)
  if (bank.confirm_pending_since) problems.push(bankUnconfirmedReason(payeeName, bank.confirm_pending_since))
  return problems
}

function payeeOf(company: PayeeCompany, contacts: readonly PayeeContact[]): Payee {
  const pendingSince = company.bank_confirm_pending_at
  return {
    id: company.id,
    name: (company.name ?? '').trim(),
    email: primaryRecipient(company, contacts).email,
    bank: {
      bsb: company.bank_bsb ?? null,
      account_number: company.bank_account_number ?? null,
      account_name: company.bank_account_name ?? null,
      ...(pendingSince && { confirm_pending_since: pendingSince }),
    },
    abn: company.abn ?? null,
    abn_status: payeeAbnStatus(company.abn),
    ...(company.cis_status && { cis_status: company.cis_status }),
  }
}

const hasBank = (company: PayeeCompany): boolean =>
  !!(company.bank_bsb || company.bank_account_number || company.bank_account_name)
const isSupplier = (company: PayeeCompany): boolean => company.roles?.includes('supplier') ?? false
// "~" comes after every time stamp, so a company without one comes last.
const since = (company: PayeeCompany): string => company.created_at || '~'

/** A name that several companies share leads to the one with bank details, then to the supplier, then to the oldest. */
export function payeeDirectory(
  companies: readonly PayeeCompany[],
  contacts?: readonly PayeeContact[] | null,
): { byId: Map<string, Payee>; byName: Map<string, Payee> } {
  const contactsOf = groupBy(contacts ?? [], (contact) => contact.company_id || null)
  const bestFirst = [...companies].sort(
    (a, b) =>
      Number(hasBank(b)) - Number(hasBank(a)) ||
      Number(isSupplier(b)) - Number(isSupplier(a)) ||
      compareCodes(since(a), since(b)),
  )
  const byId = new Map<string, Payee>()
  const byName = new Map<string, Payee>()
  for (const company of bestFirst) {
    const payee = payeeOf(company, contactsOf.get(company.id) ?? [])
    const key = payeeNameKey(payee.name)
    byId.set(payee.id, payee)
    if (key && !byName.has(key)) byName.set(key, payee)
  }
  return { byId, byName }
}
