/** The word for what a company is to the firm. */
export const ROLE_LABEL: Readonly<Partial<Record<string, string>>> = {
  client: 'Client',
  subcontractor: 'Subbie',
  supplier: 'Supplier',
  consultant: 'Consultant',
  head_contractor: 'Head contractor',
  other: 'Other',
}

/** The one or two letters of an avatar. Only plain letters and digits count: any other character parts two words. */
export function initials(name: string | null | undefined): string {
  const words = (name ?? '').match(/[a-z0-9]+/gi) ?? []
  const [first] = words
  if (!first) return '#'
  const last = words.length > 1 ? (words.at(-1) ?? '') : ''
  return (first.charAt(0) + last.charAt(0)).toUpperCase()
}

/** An Australian mobile number as people write it; any other text as it stands. */
export const prettyNumber = (number: string): string => number.replace(/^\+61(4\d\d)(\d{3})(\d{3})$/, '0$1 $2 $3')

/** The digits to look for in numbers. "0412" also finds "+61 412 345 678", and "+61 412" also "0412 345 678". */
export const searchedDigits = (typed: string): string => typed.replace(/\D/g, '').replace(/^(?:61|0)(?=\d{3})/, '')
