import { describe, expect, it } from 'vitest'
import { evaluateAbn, parseAbrJsonp, toAbrDetails } from '@/domain/finance/identity/identity-abn'
import { evaluateAcn } from '@/domain/finance/identity/identity-acn'
import {
  abnLookupUrl,
  type IdentityCheck,
  isoDay,
  longDay,
  namesMatch,
  onLookupError,
} from '@/domain/finance/identity/identity-checks'
import {
  applyLicenceExpiry,
  applyManualConfirmation,
  evaluateQbcc,
  type QbccOptions,
  qbccFactsKey,
} from '@/domain/finance/identity/identity-qbcc'

const ABN = '53 004 085 616'
const SOLE_TRADER = '51 824 753 556'
const NOW = new Date('2024-04-04T23:00:00Z')
const brief = ({ status, headline }: IdentityCheck) => [status, headline]

it.each([
  ['2024-03-05T23:10:00Z', '2024-03-05', '5 March 2024'],
  [' 5/3/2024 ', '2024-03-05', '5 March 2024'],
  ['2024-13-05', '2024-13-05', '5 13 2024'],
  ['5 March', null, '5 March'],
  [null, null, ''],
])('the day of %j', (text, iso, long) => expect([isoDay(text), longDay(text)]).toEqual([iso, long]))

it.each([
  ['The Smith & Sons Pty. Ltd.', 'smith and sons', true],
  ['Harbour Tiling Group', 'HARBOUR TILING', true],
  ['Ace', 'Ace Tiling', false], // too short to stand for the longer name
  ['Bay Street Joinery Works', 'Joinery Works of Bay', true],
  ['Bay Street Joinery', 'Hill Road Joinery', false],
  ['Pty Ltd', 'Pty Ltd', false],
  [null, 'Ace', false],
])('%j and %j: %s', (a, b, same) => expect([namesMatch(a, b), namesMatch(b, a)]).toEqual([same, same]))

describe('the ABN register', () => {
  const answer = {
    Abn: '53004085616',
    AbnStatus: 'Active',
    AbnStatusEffectiveFrom: '2000-07-01',
    EntityName: 'HARBOUR TILING PTY LTD',
    Gst: '2000-07-01',
    AddressState: '',
    BusinessName: ['Bay Tiles', '', 'Bay Stone', 'Third'],
  }

  it('answers in a callback', () => {
    const details = toAbrDetails(parseAbrJsonp(`callback(${JSON.stringify({ ...answer, EntityName: 'A (B)' })})`))
    expect(details).toMatchObject({ abn: '53004085616', entity_name: 'A (B)', state: null, acn: null })
    expect(details?.business_names).toEqual(['Bay Tiles', 'Bay Stone', 'Third'])
    expect(toAbrDetails(parseAbrJsonp('c({"Abn":"","Message":"no"})'))).toBeNull()
    for (const text of ['{}', ')(', '']) expect(() => parseAbrJsonp(text)).toThrow('Unexpected response from the ABN')
    expect(abnLookupUrl(ABN)).toMatch(/\/ABN\/View\?abn=53004085616$/)
  })

  it.each<[object | null, object, string, string]>([
    [answer, { abn: ' ' }, 'missing', 'No ABN recorded.'],
    [
      answer,
      { abn: '53 004 085 617' },
      'problem',
      "53 004 085 617 isn't a valid ABN — its check digits don't add up, so it's probably mistyped.",
    ],
    [null, {}, 'problem', "ABN 53 004 085 616 isn't on the Australian Business Register."],
    [
      { AbnStatus: 'CANCELLED', AbnStatusEffectiveFrom: '2023-11-09' },
      {},
      'problem',
      'ABN 53 004 085 616 (HARBOUR TILING PTY LTD) was cancelled on 9 November 2023.',
    ],
    [
      { AbnStatus: '', EntityName: null },
      {},
      'attention',
      'ABN 53 004 085 616 (an unnamed entity) shows as "unknown" on the ABN register, not active.',
    ],
    [
      {},
      { name: 'Ace', aliases: ['Ace Stone'] },
      'attention',
      "ABN 53 004 085 616 is active but registered to HARBOUR TILING PTY LTD (trading as Bay Tiles, Bay Stone), not Ace — check it's the right number.",
    ],
    [
      {},
      { name: 'Ace', aliases: ['Bay Stone'] },
      'verified',
      'ABN 53 004 085 616 is active — HARBOUR TILING PTY LTD, registered for GST from 1 July 2000.',
    ],
    [
      { AbnStatus: 'active', Gst: '' },
      { name: ' ' },
      'verified',
      'ABN 53 004 085 616 is active — HARBOUR TILING PTY LTD, not registered for GST.',
    ],
  ])('%j for %j is %s', (change, subject, status, headline) => {
    const details = change && toAbrDetails({ ...answer, ...change })
    expect(brief(evaluateAbn(details, { abn: ABN, ...subject }))).toEqual([status, headline])
  })

  it('keeps the facts', () => {
    const check = evaluateAbn(toAbrDetails(answer), { abn: ABN, name: 'Ace' })
    expect(check).toMatchObject({ kind: 'abn', identifier: '53004085616', source: 'abr', source_as_at: null })
    expect(check.detail).toMatchObject({ found: true, abn_status: 'Active', gst_registered: true, name_mismatch: true })
  })
})

describe('the company register', () => {
  const row = {
    'Company Name': 'HARBOUR TILING PTY LTD',
    'Current Name Indicator': 'y',
    Status: 'REGD',
    'Date of Registration': '01/02/1999',
    'Date of Deregistration': '',
    ABN: '53004085616',
  }
  const company = 'HARBOUR TILING PTY LTD (ACN 004 085 616)'

  it.each<[object | null, object, string, string]>([
    [row, { acn: '' }, 'missing', 'No ACN recorded.'],
    [
      row,
      { acn: '004085617' },
      'problem',
      "004 085 617 isn't a valid ACN — its check digit doesn't add up, so it's probably mistyped.",
    ],
    [
      null,
      {},
      'attention',
      "ACN 004 085 616 isn't in ASIC's company dataset as at 5 March 2024. A company registered since then won't be listed yet — confirm it on ASIC Connect.",
    ],
    [
      { Status: 'drgd', 'Date of Deregistration': '3/4/2020' },
      {},
      'problem',
      `${company} was deregistered by ASIC on 3 April 2020 — it no longer exists as a company.`,
    ],
    [
      { Status: 'EXAD' },
      {},
      'problem',
      `${company} is under external administration — liquidation, receivership or voluntary administration.`,
    ],
    [
      { Status: 'SOFF' },
      {},
      'problem',
      `ASIC has started strike-off action against ${company} — it may be deregistered soon.`,
    ],
    [{ Status: 'NOAC' }, {}, 'problem', `${company} is shown as not active on ASIC's register.`],
    [{ Status: null }, {}, 'problem', `${company} has ASIC status "unknown", not registered.`],
    [
      { ABN: '51824753556' },
      {},
      'attention',
      `${company} is registered with ASIC, but its ABN is 51 824 753 556, not the 53 004 085 616 on record.`,
    ],
    [{}, {}, 'verified', `${company} is registered with ASIC since 1 February 1999.`],
  ])('%j with %j is %s', (change, options, status, headline) => {
    const rows = change ? [{ ...row, ...change }] : []
    const check = evaluateAcn(rows, { abn: ABN }, { acn: '004085616', asOf: '2024-03-05', ...options })
    expect(brief(check)).toEqual([status, headline])
  })

  it('knows the names that a company has had', () => {
    const former = ['Old', 'Old', ' ', ...'abcdefghijkl'].map((name) => ({ 'Company Name': name }))
    const { detail } = evaluateAcn([...former, row], {}, { acn: '004085616', fromAbr: true })
    expect(detail).toMatchObject({ company_name: 'HARBOUR TILING PTY LTD', status_label: 'registered', from_abr: true })
    expect(detail.former_names).toEqual(['Old', ...'abcdefghi'])
    expect(evaluateAcn(former, {}, { acn: '004085616' }).detail.company_name).toBe('Old')
  })
})

describe('the licence register', () => {
  const row = { 'Licensee Name': 'HARBOUR TILING PTY LTD', ABN: '53004085616', 'Licence Class Type': 'Tiling' }
  const evaluate = (rows: object[], subject: object = { abn: ABN }, options: Partial<QbccOptions> = {}) =>
    evaluateQbcc(rows as Record<string, unknown>[], subject, {
      licence: '00123-45',
      asOf: '2024-03-05',
      now: NOW,
      ...options,
    })
  const found = evaluate([row])

  it.each<[string, object[], object, Partial<QbccOptions>, string, string]>([
    ['none recorded', [row], {}, { licence: ' ' }, 'missing', 'No QBCC licence number recorded.'],
    [
      'letters',
      [row],
      {},
      { licence: ' QB 12 ' },
      'problem',
      '"QB 12" doesn\'t look like a QBCC licence number — they are all digits.',
    ],
    [
      'gone from the register',
      [],
      {},
      { previous: found },
      'problem',
      "Licence 12345 is no longer on QBCC's register of active licensees (as at 5 March 2024) — it may be suspended, cancelled or lapsed. Confirm it on QBCC's site.",
    ],
    [
      'never there',
      [],
      {},
      { previous: { ...found, identifier: '999' }, asOf: null },
      'problem',
      "Licence 12345 isn't on QBCC's register of active licensees (date unknown).",
    ],
    [
      'there',
      [row, row, ...['Stone', 'Paving', 'Walls', 'Floors'].map((name) => ({ 'Licence Class Type': name }))],
      { abn: ABN },
      {},
      'verified',
      "Licence 12345 is on QBCC's register of active licensees as at 5 March 2024 — HARBOUR TILING PTY LTD, Tiling, Stone, Paving and 2 more.",
    ],
    [
      'somebody else’s',
      [{ ...row, ABN: '' }, { 'Licence Type DESC': 'Individual' }],
      { name: 'Ace' },
      {},
      'attention',
      "Licence 12345 is on QBCC's register as at 5 March 2024, but it's held by HARBOUR TILING PTY LTD — not matched to Ace. Check it's their licence.",
    ],
    [
      'a person’s',
      [{ 'Licensee Name': 'Jo Li', 'Licence Type DESC': 'INDIVIDUAL' }],
      { type: 'organisation' },
      {},
      'attention',
      "Licence 12345 is on QBCC's register as at 5 March 2024, but it's held by Jo Li (an individual) — not matched to your business. Check it's their licence.",
    ],
  ])('%s', (_, rows, subject, options, status, headline) => {
    expect(brief(evaluate(rows, subject, options))).toEqual([status, headline])
  })

  it.each<[string, object, object, Partial<QbccOptions>, boolean]>([
    ['another ABN, though the name agrees', {}, { abn: SOLE_TRADER, name: 'Harbour Tiling' }, {}, false],
    [
      'another ACN, though the name agrees',
      { ABN: '', ACN: '010499966' },
      { abn: ABN, name: 'Harbour Tiling' },
      {},
      false,
    ],
    ['another ACN, but the same ABN', { ACN: '010499966' }, { abn: ABN }, {}, true],
    ['the ACN inside the ABN', { ABN: '', ACN: '004085616' }, { abn: ABN }, {}, true],
    ['the name alone', { ABN: '' }, { abn: SOLE_TRADER, aliases: ['Harbour Tiling'] }, {}, true],
    ['a name that the ABN register gives', { ABN: '' }, { name: 'Jo' }, { registeredNames: ['Harbour Tiling'] }, true],
    ['nothing in common', { ABN: '' }, { abn: ABN, name: 'Jo' }, {}, false],
  ])('the holder: %s', (_, change, subject, options, isMatch) => {
    expect(evaluate([{ ...row, ...change }], subject, options).status).toBe(isMatch ? 'verified' : 'attention')
  })

  it('a copy of the register is stale after 30 days', () => {
    expect(found.detail).toMatchObject({ register_days_old: 30, register_stale: false, ever_found: true })
    expect(evaluate([], {}, { asOf: '2024-03-04' }).detail).toMatchObject({
      register_days_old: 31,
      register_stale: true,
    })
  })

  it('a person’s confirmation holds until the register says another thing', () => {
    const doubtful = evaluate([row], { name: 'Ace' })
    const confirmation = {
      confirmed_at: '2024-03-06T01:00:00Z',
      facts_key: qbccFactsKey(doubtful),
      by_label: 'Max',
      note: ' rang them ',
    }
    const { evaluation, manualValid } = applyManualConfirmation(doubtful, confirmation)
    expect([manualValid, ...brief(evaluation)]).toEqual([
      true,
      'verified',
      `Confirmed on QBCC's site by Max on 6 March 2024 — "rang them". The register snapshot says: ${doubtful.headline}`,
    ])
    expect(evaluation.detail).toMatchObject({ confirmed_manually: true, register_status: 'attention' })
    const next = evaluate([row], { name: 'Ace' }, { asOf: '2024-03-06' })
    expect(applyManualConfirmation(next, confirmation)).toEqual({ evaluation: next, manualValid: false })
    const sure = applyManualConfirmation(found, { ...confirmation, facts_key: qbccFactsKey(found) })
    expect(sure.evaluation).toEqual({ ...found, detail: { ...found.detail, confirmed_manually: true } })
  })

  it.each([
    ['2024-04-03', 'problem', 'The licence expiry recorded for 12345 (3 April 2024) has passed'],
    ['4/4/2024', 'attention', 'Licence 12345 expires on 4 April 2024 (0 days). Licence 12345 is on'],
    ['2024-04-05', 'attention', 'Licence 12345 expires on 5 April 2024 (1 day). Licence 12345 is on'],
    ['2024-05-04', 'attention', 'Licence 12345 expires on 4 May 2024 (30 days). Licence 12345 is on'],
    ['2024-05-05', 'verified', 'Licence 12345 is on'],
    ['soon', 'verified', 'Licence 12345 is on'],
  ])('a licence that expires on %s', (expiry, status, start) => {
    const check = applyLicenceExpiry(found, expiry, NOW)
    expect([check.status, check.headline.slice(0, start.length)]).toEqual([status, start])
  })
})

describe('a register that can’t be reached', () => {
  const previous = {
    kind: 'abn',
    identifier: '53004085616',
    status: 'problem',
    headline: 'Cancelled.',
    detail: { found: true },
  }
  const fail = (message: string, change?: object) =>
    onLookupError('abn', ABN, message, change && { ...previous, ...change }, NOW)

  it('never wipes a doubtful finding about the same number', () => {
    const check = fail(' timed\n out ', {})
    expect(brief(check)).toEqual(['problem', 'Cancelled.'])
    expect(check.detail).toEqual({ found: true, last_error: 'timed out', last_error_at: '2024-04-04T23:00:00.000Z' })
    expect(fail('x', { identifier: '1' }).status).toBe('error')
  })

  it('says what it was told, and the last good result', () => {
    expect(fail(' ').headline).toBe(
      "Couldn't check with the ABN register just now (no answer). It will be tried again.",
    )
    const check = fail('x'.repeat(500), { status: 'verified', headline: 'All good.' })
    expect(check.headline).toContain(`(${'x'.repeat(160)}). It will be tried again. Last good result: All good.`)
    expect(check.detail.last_verified_headline).toBe('All good.')
  })
})
