import { expect, test } from 'vitest'
import { type DeckApprovalFacts, deckApprovalHint } from '@/domain/outdoor/decks/deck-approval'

const CONFIRM =
  'Confirm with the compliance lookup or the certifier — overlays, heritage, easements, pools and cumulative area are not visible to this read. Exempt never means exempt from the NCC.'

const SMALL: DeckApprovalFacts = {
  areaM2: 8,
  heightMax: 600,
  attached: false,
  roofed: false,
  maxSpan: 2600,
  longestSide: 4000,
  windRegionC: false,
}

const NSW_NOTE = expect.stringMatching(/^Total of such structures ≤ 15 %/)
const QLD_NOTE = 'QDC MP1.1 / 1.2 boundary clearances apply.'
const VIC_NOTE = expect.stringMatching(/^Planning permit where the lot is < 300 m²/)
const TAS_NOTE = expect.stringMatching(/^Standard limitations:/)
const ACT_NOTE = expect.stringMatching(/^DA-exempt only if/)

test.each<[string, Partial<DeckApprovalFacts>, string, unknown[]]>([
  [
    'au-nsw',
    { areaM2: 30.04, heightMax: 800 },
    'check',
    ['30 m² > 25 m²', 'boundary setback not given — exempt needs ≥ 900 mm (5 m in RU1–RU4, RU6, R5)', NSW_NOTE],
  ],
  ['AU-NSW', { setback: 900 }, 'likely-exempt', [NSW_NOTE]],
  ['AU-NSW', {}, 'likely-exempt', [expect.stringMatching(/^boundary setback not given/), NSW_NOTE]],
  [
    'AU-NSW',
    { setback: 500, heightMax: 1200, forward: true, roofed: true },
    'check',
    [
      'floor 1200 mm above ground > 1 m',
      '500 mm from a boundary < 900',
      'forward of the building line',
      'roofed — the roof is assessed with it',
      NSW_NOTE,
    ],
  ],
  ['AU-QLD', {}, 'likely-exempt', [QLD_NOTE]],
  ['AU-QLD', { windRegionC: true }, 'permit', ['Wind Region C', QLD_NOTE]],
  [
    'AU-QLD',
    { areaM2: 12.34, heightMax: 1100, attached: true, longestSide: 5200 },
    'permit',
    ['12.3 m² > 10 m²', 'floor 1100 mm > 1 m above ground', 'attached to the house', 'a side of 5200 > 5 m', QLD_NOTE],
  ],
  ['AU-VIC', { areaM2: 12, heightMax: 150 }, 'likely-exempt', [VIC_NOTE]],
  [
    'AU-VIC',
    { areaM2: 12, heightMax: 150, attached: true },
    'permit',
    ['attached to the dwelling — always a building permit', VIC_NOTE],
  ],
  [
    'AU-VIC',
    { areaM2: 12, heightMax: 900 },
    'permit',
    ['12 m² > 10 m²', 'floor 900 mm > 800 mm above ground', VIC_NOTE],
  ],
  [
    'AU-WA',
    {},
    'permit',
    [expect.stringMatching(/^no deck exemption/), expect.stringMatching(/^over 500 mm \(600 mm\)/)],
  ],
  ['AU-SA', { heightMax: 500 }, 'likely-exempt', [expect.stringContaining('[VERIFY]')]],
  ['AU-SA', {}, 'permit', ['floor 600 mm > 500 mm above ground', expect.stringContaining('[VERIFY]')]],
  ['AU-TAS', { heightMax: 1000 }, 'permit', ['floor 1000 mm ≥ 1 m above the surface beneath', TAS_NOTE]],
  ['AU-ACT', { heightMax: 1000, maxSpan: 4000 }, 'likely-exempt', [ACT_NOTE]],
  ['AU-ACT', { maxSpan: 4100 }, 'permit', ['an unsupported span of 4100 > 4 m', ACT_NOTE]],
  ['AU-NT', {}, 'check', ['NT deck exemption criteria not confirmed (Building Note 114) [VERIFY]']],
  [
    'UK-SCT',
    { heightMax: 250 },
    'likely-exempt',
    ['UK-SCT has its own permitted-development order and building standards.'],
  ],
  ['UK-ENG', {}, 'permit', ['600 mm above ground > 0.3 m — planning permission']],
])('%s %j: %s', (jurisdiction, facts, pathway, reasons) => {
  const hint = deckApprovalHint({ ...SMALL, ...facts, jurisdiction })
  expect(hint).toMatchObject({ jurisdiction: jurisdiction.toUpperCase(), pathway, reasons: [...reasons, CONFIRM] })
})

test('the summary says what the pathway is, but in the UK what the height allows', () => {
  const summaryOf = (facts: Partial<DeckApprovalFacts>) => deckApprovalHint({ ...SMALL, ...facts }).summary
  expect(summaryOf({ jurisdiction: 'AU-VIC' })).toMatch(/^Exempt from a building permit/)
  expect(summaryOf({ jurisdiction: 'AU-VIC', attached: true })).toMatch(/^Building permit from/)
  expect(deckApprovalHint({ ...SMALL, jurisdiction: 'UK-ENG', heightMax: 300, forward: true })).toMatchObject({
    pathway: 'permit',
    summary: expect.stringMatching(/^Permitted development/),
    reasons: ['forward of the principal elevation', CONFIRM],
  })
})

test.each(['AU-XYZ', '', undefined, 7, ' AU-NSW'])('%j is no jurisdiction', (jurisdiction) => {
  expect(deckApprovalHint({ ...SMALL, jurisdiction })).toEqual({
    jurisdiction: 'unknown',
    pathway: 'check',
    summary: 'Jurisdiction not set — set the project address (or the jurisdiction) to read the deck rules.',
    reasons: [CONFIRM],
    source: '—',
  })
})
