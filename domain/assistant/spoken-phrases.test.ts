import { expect, test } from 'vitest'
import { BUILDER_TERMS, buildVocabulary, COMMAND_PHRASES, spokenPhrases } from '@/domain/assistant/spoken-phrases'

test.each([
  ['Example Joinery Pty Ltd', ['Example Joinery']],
  ['Oak & Sons, Pty. Limited', ['Oak & Sons']],
  ['Nolte P/L', ['Nolte']],
  ['Unlimited', ['Unlimited']],
  ['PRJ-0042 – Harbour  Café fitout', ['Harbour Café fitout']],
  ['Stage 2: Foyer | Lifts', ['Stage 2', 'Foyer', 'Lifts']],
  ['Smith-Jones', ['Smith-Jones']],
  ['AB-123', []],
  ['one two three four five six', []],
  ['Pty Ltd', []],
  ['X', []],
])('%s is said as %j', (name, phrases) => {
  expect(spokenPhrases(name)).toEqual(phrases)
})

test('a firm’s own names come first, each once, and crowd out the rest', () => {
  expect(buildVocabulary({})).toHaveLength(BUILDER_TERMS.length + COMMAND_PHRASES.length)
  const words = buildVocabulary({
    contacts: ['EXAMPLE JOINERY'],
    companies: ['Example Joinery Pty Ltd'],
    people: ['Kim'],
  })
  expect(words.slice(0, 3)).toEqual(['Kim', 'Example Joinery', 'RFI'])
  const people = Array.from({ length: 120 }, (_, index) => `Person ${index}`)
  expect(buildVocabulary({ people })).toEqual(people.slice(0, 100))
})
