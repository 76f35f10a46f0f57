import { expect, test } from 'vitest'
import {
  captureButton,
  captureModeOf,
  jobChosenAtOnce,
  jobsToPick,
  paperCaption,
} from '@/components/capture/capture-model'
import { captionOf } from '@/components/projects/diary-model'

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

test('a note of up to 300 characters is the caption of its photos', () => {
  const photos = [{ uri: 'file:///1', name: '1', type: 'image/jpeg' }]
  expect(captionOf('x'.repeat(300), photos)).toHaveLength(300)
  expect([captionOf('x'.repeat(301), photos), captionOf('', photos), captionOf('Deck', [])]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

test('the words of the main button, and of what comes next', () => {
  expect(captureModeOf('nonsense')).toBe('progress')
  expect(captureButton('progress', false, true).label).toBe('Add note to the diary')
  expect(captureButton('progress', true, true).label).toBe("Add to today's diary")
  expect(captureButton('supplier_invoice', true, true).label).toBe('Read the bill')
  expect(captureButton('supplier_invoice', true, false).label).toBe('Type the bill in')
  expect(paperCaption('receipt', false, true)).toBe('No photo? Type the receipt in on the next screen.')
})
