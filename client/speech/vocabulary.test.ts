import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { forgetVocabulary, vocabulary, warmVocabulary } from '@/client/speech/vocabulary'
import { supabase } from '@/client/supabase'

type Answer = { data: unknown[] | null; error: unknown }
const FIXED_WORDS = 58
let tables: Record<string, Answer>

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  forgetVocabulary()
  vi.spyOn(supabase, 'from').mockImplementation(((table: string) => {
    const answer = tables[table]
    if (!answer) throw new Error('No connection')
    const query: object = new Proxy(Promise.resolve(answer), {
      get: (target, name) => (name === 'then' ? target.then.bind(target) : () => query),
    })
    return query
  }) as never)
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('the names of people, jobs, companies and contacts come first', async () => {
  tables = {
    profiles: {
      data: [{ full_name: 'Kim Lee' }, { full_name: 'Deleted user' }, { full_name: ' ' }, null],
      error: null,
    },
    projects: { data: [{ name: 'EX-12 - Milton fitout' }], error: null },
    companies: { data: [{ name: 'Example Joinery Pty Ltd' }, { name: null }], error: null },
    contacts: { data: [{ name: 'EXAMPLE JOINERY' }, { name: 7 }, { name: 'Ana' }], error: null },
  }
  expect(vocabulary()).toHaveLength(FIXED_WORDS)
  await warmVocabulary()
  expect(vocabulary().slice(0, 5)).toEqual(['Kim Lee', 'Milton fitout', 'Example Joinery', 'Ana', 'RFI'])
})

test('what cannot be read gives no names, and is asked for again after ten minutes', async () => {
  tables = { profiles: { data: [{ full_name: 'Kim Lee' }], error: { message: 'No' } } }
  await warmVocabulary()
  tables = { ...tables, contacts: { data: [{ name: 'Ana' }], error: null } }
  await warmVocabulary()
  expect(vocabulary()).toHaveLength(FIXED_WORDS)
  vi.setSystemTime(Date.now() + 600_000)
  await warmVocabulary()
  expect(vocabulary()[0]).toBe('Ana')
})

test('names that were being read for whoever signed out are thrown away', async () => {
  tables = { profiles: { data: [{ full_name: 'Kim Lee' }], error: null } }
  const building = warmVocabulary()
  expect(warmVocabulary()).toBe(building)
  forgetVocabulary()
  await building
  expect(vocabulary()).toHaveLength(FIXED_WORDS)
})
