import { digitsOnly } from '@/domain/finance/identity-numbers'
import { financeBlock } from '@/domain/finance/stored-values'
import { formatTparPhone, tparEmailValid, tparText } from '@/domain/finance/tpar/tpar-format'
import { asRecord } from '@/domain/shared/schema'

/*
 * What a firm tells the ATO about itself besides its business profile: whom to ask, and under which name and branch.
 */

/** Most characters of each, as wide as the field of the file that it fills. */
const LIMITS = {
  contact_name: 38,
  contact_phone: 40,
  contact_email: 76,
  branch_number: 3,
  legal_name: 200,
} as const

type TparSetting = keyof typeof LIMITS
export type TparSettings = Record<TparSetting, string | null>

const LEAST_PHONE_DIGITS = 6

const settingsOf = (read: (key: TparSetting) => string | null): TparSettings => ({
  contact_name: read('contact_name'),
  contact_phone: read('contact_phone'),
  contact_email: read('contact_email'),
  branch_number: read('branch_number'),
  legal_name: read('legal_name'),
})

/** Reads the settings for the ATO's report from the organisation's settings document. */
export function resolveTparSettings(settings: unknown): TparSettings {
  const stored = financeBlock(settings, 'tpar') ?? {}
  return settingsOf((key) => {
    const value = stored[key]
    return (typeof value === 'string' && value.trim()) || null
  })
}

/** The settings as they are saved. The value comes back also when there are errors: the caller decides. */
export function normaliseTparSettings(input: unknown): { value: TparSettings; errors: string[] } {
  const given = asRecord(input)
  const errors: string[] = []
  const typed = settingsOf((key) => {
    const text = tparText(given[key])
    if (text.length > LIMITS[key]) {
      errors.push(`${key.replaceAll('_', ' ')} is longer than ${LIMITS[key]} characters`)
    }
    return text.slice(0, LIMITS[key]) || null
  })

  const phone = formatTparPhone(typed.contact_phone)
  if (typed.contact_phone && digitsOnly(phone).length < LEAST_PHONE_DIGITS) {
    errors.push('contact phone does not look like a phone number')
  }
  if (typed.contact_email && !tparEmailValid(typed.contact_email)) {
    errors.push('contact email is not a valid email address')
  }
  const branch = digitsOnly(typed.branch_number)
  if (typed.branch_number && !Number(branch)) errors.push('branch number must be one to three digits, not 000')

  return {
    value: {
      ...typed,
      contact_phone: phone,
      contact_email: typed.contact_email?.toLowerCase() ?? null,
      branch_number: branch ? branch.padStart(3, '0') : null,
    },
    errors,
  }
}
