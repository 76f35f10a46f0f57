import { expect, test } from 'vitest'
import {
  captureButton,
  captureModeOf,
  jobChosenAtOnce,
  jobsToPick,
  paperCaption,
  planDiaryAddition,
} from '@/components/capture/capture-model'

const job = (id: string, status: string, created_at: string, updated_at: string | null = null) => ({
  id,
  status,
  created_at,
  updated_at,
})

test('live jobs: the last one used, then what changed last', () => {
  const jobs = [
    job('old', 'awarded', '2026-01-01'),
    job('busy', 'in_progress', '2025-01-01', '2026-03-01'),
    job('quote', 'quoting', '2026-03-09'),
    job('new', 'pre-construction', '2026-02-01'),
  ]
  expect(jobsToPick(jobs, null).map(({ id }) => id)).toEqual(['busy', 'new', 'old'])
  const live = jobsToPick(jobs, 'old')
  expect(live.map(({ id }) => id)).toEqual(['old', 'busy', 'new'])
  expect([jobChosenAtOnce(live, 'old'), jobChosenAtOnce(live, 'quote'), jobChosenAtOnce(live, null)]).toEqual([
    'old',
    null,
    null,
  ])
  expect(jobChosenAtOnce(live.slice(1, 2), 'quote')).toBe('busy')
})

const photo = (name: string) => ({ uri: `file:///${name}`, name, type: 'image/jpeg' })
const [one, two] = [photo('1'), photo('2')]
const sent = (...photos: { uri: string }[]) => new Set(photos.map(({ uri }) => uri))

test('what goes into the diary, on a first and on a second try', () => {
  const short = 'x'.repeat(300)
  const long = 'x'.repeat(301)
  expect(planDiaryAddition([one, two], short, sent())).toEqual({ photos: [one, two], caption: short, note: null })
  expect(planDiaryAddition([one, two], long, sent())).toEqual({ photos: [one, two], note: long })
  expect(planDiaryAddition([one], '', sent())).toEqual({ photos: [one], note: null })
  expect(planDiaryAddition([], short, sent())).toEqual({ photos: [], note: short })
  // The photos went up, the note didn't; since then the note was cut, or a photo was added.
  expect(planDiaryAddition([one, two], long, sent(one, two))).toEqual({ photos: [], note: long })
  expect(planDiaryAddition([one], short, sent(one))).toEqual({ photos: [], note: short })
  expect(planDiaryAddition([one, two], long, sent(one))).toEqual({ photos: [two], note: long })
})

test('the words of the main button, and of what comes next', () => {
  expect(captureModeOf('nonsense')).toBe('progress')
  expect(captureButton('progress', false, true).label).toBe('Add note to the diary')
  expect(captureButton('progress', true, true).label).toBe("Add to today's diary")
  expect(captureButton('supplier_invoice', true, true).label).toBe('Read the bill')
  expect(captureButton('supplier_invoice', true, false).label).toBe('Type the bill in')
  expect(paperCaption('receipt', false, true)).toBe('No photo? Type the receipt in on the next screen.')
})
