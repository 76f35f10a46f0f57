import { asRecord } from '@/domain/shared/schema'
import { typedText } from '@/domain/shared/texts'

function crewText(row: unknown): string {
  const { company_name, company, trade, kind, headcount, workers } = asRecord(row)
  const name =
    typedText(company_name) || typedText(company) || typedText(trade) || (kind === 'own' ? 'Our crew' : 'Crew')
  const heads = Number(headcount || workers)
  return Number.isFinite(heads) && heads > 1 ? `${name} ×${heads}` : name
}

/** Who was on site, in one line: the crews of a day's diary, or else the people who signed in. */
export function labourLine(labour: unknown, people: unknown): string {
  if (Array.isArray(labour) && labour.length > 0) return labour.map(crewText).join(', ')
  return (Array.isArray(people) ? people : [])
    .map((person) => typedText(asRecord(person).name))
    .filter(Boolean)
    .join(', ')
}
