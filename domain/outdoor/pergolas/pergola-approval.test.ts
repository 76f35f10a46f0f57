import { expect, test } from 'vitest'
import { type ApprovalFacts, approvalHint } from '@/domain/outdoor/pergolas/pergola-approval'

const CONFIRM =
  'Confirm with the compliance lookup or the certifier — overlays, heritage, easements and cumulative area are not visible to this read.'

const SMALL: ApprovalFacts = {
  areaM2: 9.5,
  heightMax: 2400,
  longestSide: 5000,
  attached: false,
  roofed: false,
  windRegionC: false,
}

const UNTIL_BUILT = /^Cumulative area of all such structures/

test.each<[string, Partial<ApprovalFacts>, string, unknown[]]>([
  ['au-qld', {}, 'likely-exempt', ['Boundary clearances follow QDC MP1.1/1.2.']],
  [
    'AU-QLD',
    { areaM2: 12.34, heightMax: 2600.4, longestSide: 6300, windRegionC: true },
    'permit',
    [
      '12.3 m² > 10 m²',
      '2600 mm high > 2400',
      'a side of 6300 > 5 m',
      'Wind Region C',
      'Boundary clearances follow QDC MP1.1/1.2.',
    ],
  ],
  [
    'AU-NSW',
    { attached: true },
    'likely-exempt',
    [
      'boundary setback not given — exempt needs ≥ 900 mm (5 m in RU1–RU6, R5)',
      'an attached roof must sit no higher than the dwelling gutter line',
      expect.stringMatching(UNTIL_BUILT),
    ],
  ],
  [
    'AU-NSW',
    { setback: 500, forward: true },
    'check',
    ['500 mm from a boundary < 900', 'forward of the building line', expect.stringMatching(UNTIL_BUILT)],
  ],
  ['AU-VIC', {}, 'likely-exempt', []],
  ['AU-VIC', { roofed: true }, 'permit', ['any roof makes it a verandah — a permit']],
  ['AU-WA', { areaM2: 20 }, 'likely-exempt', []],
  ['AU-WA', { areaM2: 20, roofed: true }, 'permit', ['20 m² > 10 m²']],
  ['AU-WA', { attached: true }, 'permit', []],
  ['AU-WA', { attached: true, roofed: true }, 'permit', ['an attached patio always needs a permit']],
  [
    'UK-WLS',
    { areaM2: 25 },
    'check',
    [
      expect.any(String),
      expect.stringContaining('(this one 2400 mm)'),
      'UK-WLS has its own permitted-development order and building standards.',
    ],
  ],
  ['UK-ENG', { areaM2: 31 }, 'permit', ['31 m² > 30 m²', expect.any(String), expect.any(String)]],
  ['AU-SA', { windRegionC: true }, 'check', ['Wind Region C — the structural design is engineer-certified']],
])('%s %j: %s', (jurisdiction, facts, pathway, reasons) => {
  const hint = approvalHint({ ...SMALL, ...facts, jurisdiction })
  expect(hint).toMatchObject({ jurisdiction: jurisdiction.toUpperCase(), pathway, reasons: [...reasons, CONFIRM] })
})

test('a pergola that stands nowhere yet', () => {
  expect(approvalHint({ ...SMALL, jurisdiction: '' })).toMatchObject({
    jurisdiction: 'unknown',
    pathway: 'check',
    reasons: [CONFIRM],
    source: '—',
  })
})
