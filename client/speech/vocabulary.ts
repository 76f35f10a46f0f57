import { fieldOf } from '@/client/requests/api-error'
import { supabase } from '@/client/requests/supabase'
import { buildVocabulary } from '@/domain/assistant/spoken-phrases'

/*
 * The words to expect while the person speaks, kept for ten minutes. Asking for them never waits: what is there is
 * given, and a new list is built in the background.
 */

const FRESH_MS = 600_000

let cache: { at: number; words: string[] } | null = null
let building: Promise<void> | null = null
/** Raised when the person changes, so that a list still being built for the last one is thrown away. */
let generation = 0

const isFresh = () => cache !== null && Date.now() - cache.at < FRESH_MS

/** The words that people are likely to say now. */
export function vocabulary(): string[] {
  if (!isFresh() && !building) build()
  return cache?.words ?? buildVocabulary({})
}

/** Settles when the words are there. */
export const warmVocabulary = (): Promise<void> => (isFresh() ? Promise.resolve() : (building ?? build()))

/** Forgets the words that are likely to be said. To be called on sign-in and sign-out. */
export function forgetVocabulary(): void {
  generation++
  cache = null
  building = null
}

function build(): Promise<void> {
  const mine = generation
  const running = loadNames()
    .then((names) => {
      if (mine === generation) cache = { at: Date.now(), words: buildVocabulary(names) }
    })
    .finally(() => {
      if (building === running) building = null
    })
  building = running
  return running
}

const LIVE = ['quoting', 'pre-construction', 'awarded', 'in_progress', 'on_hold']

async function loadNames() {
  const projects = () => supabase.from('projects').select('name').order('updated_at', { ascending: false })
  const [people, live, finished, companies, contacts] = await Promise.all([
    names('full_name', () => supabase.from('profiles').select('full_name').is('deleted_at', null).limit(40)),
    names('name', () => projects().in('status', LIVE).limit(30)),
    names('name', () => projects().eq('status', 'completed').limit(5)),
    names('name', () => supabase.from('companies').select('name').order('updated_at', { ascending: false }).limit(25)),
    names('name', () => supabase.from('contacts').select('name').order('updated_at', { ascending: false }).limit(20)),
  ])
  return { people, projects: [...live, ...finished], companies, contacts }
}

type Read = () => PromiseLike<{ data: unknown[] | null; error: unknown }>

const isName = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '' && value !== 'Deleted user'

/** A read that fails only means fewer words. */
async function names(column: string, read: Read): Promise<string[]> {
  try {
    const { data, error } = await read()
    return error ? [] : (data ?? []).map((row) => fieldOf(row, column)).filter(isName)
  } catch {
    return []
  }
}
