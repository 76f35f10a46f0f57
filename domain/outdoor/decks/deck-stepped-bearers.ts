import {
  type BearerTerms,
  bearerChord,
  bearerRanges,
  bearerTerms,
  checkBearer,
  maxSpanFor,
  postsBetween,
} from '@/domain/outdoor/decks/deck-bearer-layout'
import { addEngineer, type DeckDraft } from '@/domain/outdoor/decks/deck-draft'
import { FREE_OVERHANG, heldPieces, isHeldTwice } from '@/domain/outdoor/decks/deck-held-joists'
import type { BearerLine } from '@/domain/outdoor/decks/deck-record'
import type { LaidOutZone } from '@/domain/outdoor/decks/deck-zone-frame'
import { counted } from '@/domain/shared/texts'

/**
 * An arc or an opening cuts joists short, and some ends then lie too far from the main bearer lines. Neighbouring ends
 * that lie about level get a short bearer of their own, a step back from the ends that it carries.
 */

type Side = 'front' | 'back'
type Stretch = readonly [number, number]

/** A joist's end that nothing holds. */
interface FreeEnd {
  /** Of the joist line. */
  index: number
  v: number
  end: number
  /** The support next to it, or the joist's other end. */
  inner: number
  side: Side
  cause: NonNullable<BearerLine['step']>
}

// Ends without support

function freeEnds(zone: LaidOutZone): FreeEnd[] {
  const { L, b0, bN, houseSupport } = zone
  const frontAllowance = Math.max(FREE_OVERHANG, L - bN) + 1
  const backAllowance = houseSupport === 'ledger' ? FREE_OVERHANG : Math.max(FREE_OVERHANG, b0) + 1
  return heldPieces(zone, zone.joistLines).flatMap((held): FreeEnd[] => {
    const { index, v, piece, supports } = held
    const { ua, ub, hA, hB, atOutlineA, atOutlineB } = piece
    const [first, last] = [supports[0], supports.at(-1)]
    const frontFree = hB ? 0 : ub - (last ?? Number.NEGATIVE_INFINITY)
    const backFree = hA ? 0 : (first ?? Number.POSITIVE_INFINITY) - ua
    let needsFront = frontFree > frontAllowance
    let needsBack = backFree > backAllowance
    if (!isHeldTwice(held, Number(needsFront) + Number(needsBack))) {
      if (frontFree >= backFree) needsFront = true
      else needsBack = true
    }
    return [
      ...(needsFront
        ? [{ index, v, end: ub, inner: last ?? ua, side: 'front', cause: atOutlineB ? 'arc' : 'cut-out' } as const]
        : []),
      ...(needsBack
        ? [{ index, v, end: ua, inner: first ?? ub, side: 'back', cause: atOutlineA ? 'arc' : 'cut-out' } as const]
        : []),
    ]
  })
}

// Groups

const MOST_STAGGER = 300

/** Ends on neighbouring joists that one bearer can hold. */
function groupEnds(ends: readonly FreeEnd[], side: Side): FreeEnd[][] {
  const groups: FreeEnd[][] = []
  for (const end of ends.filter((one) => one.side === side).sort((one, other) => one.v - other.v)) {
    const group = groups.at(-1)
    const positions = [...(group ?? []), end].map((one) => one.end)
    const joins =
      end.index === (group?.at(-1)?.index ?? Number.NaN) + 1 &&
      Math.max(...positions) - Math.min(...positions) <= MOST_STAGGER
    if (group && joins) group.push(end)
    else groups.push([end])
  }
  return groups
}

// Bearers

const LEAST_LENGTH = 300
const TOO_SHORT = 150
/** Beyond the joists that it carries. */
const PAST_JOIST = 40
const POST_INSET = 60
const USUAL_SPACING = 600

/** The line on which a group's bearer stands. */
function standsAt(group: readonly FreeEnd[], width: number): number {
  const ends = group.map(({ end }) => end)
  const inner = group.map((one) => one.inner)
  return group[0]?.side === 'front'
    ? Math.max(Math.min(...ends) - width / 2 - PAST_JOIST, Math.max(...inner) + width + 50)
    : Math.min(Math.max(...ends) + width / 2 + PAST_JOIST, Math.min(...inner) - width - 50)
}

function floorLoadWidth(group: readonly FreeEnd[], u: number): number {
  const ends = group.map(({ end }) => end)
  const inner = group.map((one) => one.inner)
  return Math.round(
    group[0]?.side === 'front'
      ? (u - Math.max(...inner)) / 2 + (Math.max(...ends) - u)
      : (Math.min(...inner) - u) / 2 + (u - Math.min(...ends)),
  )
}

/** From the first joist to the last and a little beyond, never past the chord. Null when that leaves too little. */
function reachOf(group: readonly FreeEnd[], joistWidth: number, [c0, c1]: Stretch): Stretch | null {
  const positions = group.map(({ v }) => v)
  const s = Math.max(c0, Math.min(...positions) - joistWidth / 2 - PAST_JOIST)
  const e = Math.min(c1, Math.max(...positions) + joistWidth / 2 + PAST_JOIST)
  const missing = LEAST_LENGTH - (e - s)
  if (missing <= 0) return [s, e]
  const before = Math.min(missing / 2, s - c0)
  const end = Math.min(c1, e + (missing - before))
  const start = Math.max(c0, Math.min(s - before, end - LEAST_LENGTH))
  return end - start < TOO_SHORT ? null : [start, end]
}

function layStep(terms: BearerTerms, zone: LaidOutZone, group: readonly FreeEnd[]): BearerLine | null {
  const { bearer, joist, L } = zone
  const u = standsAt(group, bearer.b)
  if (u <= bearer.b / 2 || u >= L - bearer.b / 2) return null
  const chord = bearerChord(zone, u)
  const reach = chord && reachOf(group, joist.b, chord)
  if (!reach) return null
  const ranges = bearerRanges(zone, u, bearer.b, ...reach) ?? [[...reach]]
  if (ranges.length === 0) return null
  const flw = floorLoadWidth(group, u)
  const ends = ranges.map(([from, to]): [number, number] => [
    from + POST_INSET,
    Math.max(from + POST_INSET, to - POST_INSET),
  ])
  return {
    u,
    ...postsBetween(ends, maxSpanFor(terms, bearer, checkedWidth(flw), false) || USUAL_SPACING),
    flw,
    continuous: false,
    ranges,
    step: group.some(({ cause }) => cause === 'cut-out') ? 'cut-out' : 'arc',
  }
}

const checkedWidth = (flw: number): number => Math.max(flw, 100)

function leftShortBy({ arc, openings }: LaidOutZone): string {
  if (!arc) return 'the opening leaves'
  return openings.length > 0 ? 'the arc and the opening leave' : 'the arc leaves'
}

/**
 * Ends for which no bearer was found, and joists that all the same rest on one support: a bearer between two openings
 * may end short of them.
 */
function reportUnheld(draft: DeckDraft, zone: LaidOutZone, unplaced: readonly FreeEnd[]): void {
  const tipping = heldPieces(zone, zone.joistLines).filter((held) => !isHeldTwice(held))
  const count = new Set([...unplaced, ...tipping].map(({ index }) => index)).size
  if (count === 0) return
  addEngineer(
    draft,
    `Zone ${zone.settled.key}: no room for a stepped bearer under ${counted(count, 'joist')} that ${leftShortBy(zone)} short — the engineer details the support.`,
  )
}

export function addSteppedBearers(draft: DeckDraft, zone: LaidOutZone): void {
  const { key } = zone.settled
  const terms = bearerTerms(draft, zone)
  const ends = freeEnds(zone)
  const steps: BearerLine[] = []
  const unplaced: FreeEnd[] = []
  for (const group of [...groupEnds(ends, 'front'), ...groupEnds(ends, 'back')]) {
    const line = layStep(terms, zone, group)
    if (line) steps.push(line)
    else unplaced.push(...group)
  }
  for (const [index, line] of steps.entries()) {
    const number = index + 1
    const where = line.step === 'cut-out' ? 'at the opening' : 'to the arc'
    draft.checks.push(
      checkBearer(terms, {
        id: `${key}-step-${number}`,
        subject: `Zone ${key} stepped bearer ${number} (${where})`,
        section: zone.bearer,
        span: Math.max(LEAST_LENGTH, ...line.spans),
        flw: checkedWidth(line.flw),
        continuous: false,
      }),
    )
  }
  zone.lines.push(...steps)
  reportUnheld(draft, zone, unplaced)
  if (steps.length === 0) return
  draft.notes.push(
    `Zone ${key}: ${steps.length} stepped bearer${steps.length === 1 ? '' : 's'} under the joists ${leftShortBy(zone)} short of the main bearer lines — each on its own posts, sized from the same tables.`,
  )
}
