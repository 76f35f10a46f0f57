import { type FastenerLine, NAIL } from '@/domain/frame/records/fasteners'
import type { MemberFamily } from '@/domain/outdoor/members/member-sections'

/*
 * The standard ways in which the members of a pergola are joined: what one joint takes, and the uplift that it carries. The
 * order within a kind is that in which they are tried, from the plainest to the strongest.
 */

export type PergolaJointKind =
  | 'sheet-purlin'
  | 'purlin-rafter'
  | 'rafter-beam'
  | 'rafter-ledger'
  | 'ledger-wall'
  | 'rafter-ridge'
  | 'tie'
  | 'beam-post'
  | 'post-base'
  | 'knee-brace'
  | 'beam-splice'
  | 'jack-hip'

export interface PergolaDetail {
  /** The mark on the drawing; "PT" stands before those of timber. */
  key: string
  kind: PergolaJointKind
  family: MemberFamily | 'any'
  label: string
  method: string
  /** kN of uplift, each joint */
  capacity: number
  /** The fasteners of one joint. */
  fasteners: readonly FastenerLine[]
  source: string
}

/** The capacity of details that hold by the way they are built or by a table of their own. */
export const NOMINAL = 999

type Fixing = Omit<FastenerLine, 'qty'>
const TEK: Fixing = { kind: 'screw', spec: '14g-20×22 hex-head self-drilling screw, Class 3' }
const BATTEN_SCREW: Fixing = { kind: 'screw', spec: '14g-10×75 Type 17 batten screw' }
const CONNECTOR_NAIL: Fixing = { kind: 'nail', spec: NAIL.n30 }
const M10: Fixing = { kind: 'bolt', spec: 'M10 grade 4.6 bolt, HDG' }
const M12: Fixing = { kind: 'bolt', spec: 'M12 grade 4.6 bolt, HDG' }
const M12_STRONG: Fixing = { kind: 'bolt', spec: 'M12 grade 8.8 bolt, HDG' }
const M12_TIMBER: Fixing = { kind: 'bolt', spec: 'M12 bolt with 50×50×3 washer, HDG' }
const FRAMING_ANCHOR: Fixing = { kind: 'bracket', spec: 'Galvanised framing anchor' }
const STRAP: Fixing = { kind: 'strap', spec: '30×0.8 galvanised strap 900' }

const fix = (qty: number, fixing: Fixing): FastenerLine => ({ ...fixing, qty })

export const PERGOLA_DETAILS: readonly PergolaDetail[] = [
  {
    key: 'P0',
    kind: 'sheet-purlin',
    family: 'any',
    label: 'Roofing screws per the sheet schedule',
    method:
      'Crest-fixed roofing screws at every support the sheet crosses, count per the roofing schedule (end / internal supports); cyclone washers in C regions',
    capacity: NOMINAL,
    fasteners: [],
    source: "Roofing schedule (sheet maker's fixing table governs)",
  },
  {
    key: 'P1',
    kind: 'purlin-rafter',
    family: 'steel',
    label: 'Purlin cleat, 2 Teks',
    method:
      'Folded 3 mm cleat welded or screwed to the rafter, purlin fixed with 2 × 14g-20 hex Teks through the cleat',
    capacity: 3,
    fasteners: [fix(2, TEK)],
    source: 'Nominal — 2 Teks in 2 mm, supplier table governs',
  },
  {
    key: 'P1A',
    kind: 'purlin-rafter',
    family: 'steel',
    label: 'Purlin cleat, 4 Teks',
    method: 'Cleat as P1 with 4 × 14g-20 hex Teks',
    capacity: 6,
    fasteners: [fix(4, TEK)],
    source: 'Nominal',
  },
  {
    key: 'P1B',
    kind: 'purlin-rafter',
    family: 'steel',
    label: 'Purlin cleat, M12 bolt',
    method: '6 mm cleat welded to the rafter, purlin bolted 1 × M12 grade 4.6 through both webs',
    capacity: 12,
    fasteners: [{ kind: 'plate', spec: '6 mm purlin cleat, welded', qty: 1 }, fix(1, M12)],
    source: 'Nominal — engineer to confirm',
  },
  {
    key: 'PT1',
    kind: 'purlin-rafter',
    family: 'timber',
    label: 'Batten screw',
    method: '1 × 75 No.14 Type 17 batten screw through the batten into the rafter (TQ TDS 19 batten fixing)',
    capacity: 1.8,
    fasteners: [fix(1, BATTEN_SCREW)],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'PT1A',
    kind: 'purlin-rafter',
    family: 'timber',
    label: 'Batten screws ×2',
    method: '2 × 75 No.14 Type 17 batten screws',
    capacity: 3.4,
    fasteners: [fix(2, BATTEN_SCREW)],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'PT1B',
    kind: 'purlin-rafter',
    family: 'timber',
    label: 'Framing anchor',
    method: 'Framing anchor batten-to-rafter, 4 / 30×2.8 nails each leg',
    capacity: 4.5,
    fasteners: [fix(1, FRAMING_ANCHOR), fix(8, CONNECTOR_NAIL)],
    source: 'Nominal (generic framing anchor)',
  },
  {
    key: 'P2',
    kind: 'rafter-beam',
    family: 'steel',
    label: 'Rafter bracket, M10 + 2 Teks',
    method:
      'Universal rafter bracket screwed to the beam, rafter bolted through with 1 × M10 grade 4.6 and 2 × 14g Teks',
    capacity: 6,
    fasteners: [
      { kind: 'bracket', spec: 'Universal rafter bracket, galvanised', qty: 1 },
      { kind: 'bolt', spec: 'M10 grade 4.6 bolt, HDG, nyloc in cyclonic', qty: 1 },
      fix(2, TEK),
    ],
    source: 'Nominal — Lysaght Firmlok style (M8 + 1–2 Teks)',
  },
  {
    key: 'P2A',
    kind: 'rafter-beam',
    family: 'steel',
    label: 'Welded cleat, 2 × M12',
    method: '6 mm cleat welded to the beam, rafter through-bolted 2 × M12 grade 8.8',
    capacity: 18,
    fasteners: [{ kind: 'plate', spec: '6 mm cleat plate, welded', qty: 1 }, fix(2, M12_STRONG)],
    source: 'Nominal — engineer to confirm weld and plate',
  },
  {
    key: 'PT2',
    kind: 'rafter-beam',
    family: 'timber',
    label: 'Framing anchor',
    method: '1 galvanised framing anchor, 4 / 30×2.8 each leg (TQ R1)',
    capacity: 4.5,
    fasteners: [fix(1, FRAMING_ANCHOR), fix(8, CONNECTOR_NAIL)],
    source: 'MFR:TimberQld TDS 19 R1 (nominal)',
  },
  {
    key: 'PT2A',
    kind: 'rafter-beam',
    family: 'timber',
    label: 'Strap over, 30×0.8',
    method: '30×0.8 galvanised strap over the rafter, 4 / 30×2.8 nails each end into the beam (TQ R4)',
    capacity: 6,
    fasteners: [fix(1, STRAP), fix(8, CONNECTOR_NAIL)],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'PT2B',
    kind: 'rafter-beam',
    family: 'timber',
    label: 'MS angle, 2 × M10',
    method: '75×50×5 MS angle, 2 × M10 bolts (TQ R8 — N4/C2)',
    capacity: 12,
    fasteners: [
      { kind: 'bracket', spec: '75×50×5 MS angle 100 long, HDG', qty: 1 },
      { kind: 'bolt', spec: 'M10 bolt with 38×38×2 washer, HDG', qty: 2 },
    ],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'P3',
    kind: 'rafter-ledger',
    family: 'steel',
    label: 'Wall bracket per rafter',
    method: 'Wall-beam bracket at each rafter, rafter bolted 1 × M10',
    capacity: 6,
    fasteners: [{ kind: 'bracket', spec: 'Wall beam / back channel bracket, galvanised', qty: 1 }, fix(1, M10)],
    source: 'Nominal',
  },
  {
    key: 'PT3',
    kind: 'rafter-ledger',
    family: 'timber',
    label: 'Joist hanger',
    method: 'Galvanised joist hanger to the ledger, nailed per the hanger maker (TQ F1)',
    capacity: 5,
    fasteners: [{ kind: 'bracket', spec: 'Galvanised joist hanger', qty: 1 }, fix(10, CONNECTOR_NAIL)],
    source: 'MFR:TimberQld TDS 19 F1 (nominal)',
  },
  {
    key: 'P4',
    kind: 'ledger-wall',
    family: 'any',
    label: 'M12 coach screw / bolt into the frame',
    method:
      '1 × M12 HDG coach screw (or bolt) through the ledger into each stud / the top plate, 75 min penetration (never into brick veneer)',
    capacity: 4,
    fasteners: [{ kind: 'bolt', spec: 'M12×150 HDG coach screw with 50×50×3 washer', qty: 1 }],
    source: 'Nominal — TQ W1 / Stratco wall bracket',
  },
  {
    key: 'P4A',
    kind: 'ledger-wall',
    family: 'any',
    label: 'M12 chemical anchors to solid masonry',
    method: '2 × M12 chemical anchors, 110 embed into SOLID masonry units (not perpends, not veneer)',
    capacity: 8,
    fasteners: [{ kind: 'anchor', spec: 'M12 chemical anchor, 110 embed, HDG rod', qty: 2 }],
    source: 'Nominal — anchor maker table governs',
  },
  {
    key: 'P4F',
    kind: 'ledger-wall',
    family: 'any',
    label: 'Fascia bracket bolted to the rafter',
    method:
      'Fascia-strengthening bracket at each house rafter (≤ 1200 c/c), bolted to the rafter M10 (Stratco); timber fascia ≥ 190×25',
    capacity: 4,
    fasteners: [{ kind: 'bracket', spec: 'Fascia strengthening bracket, galvanised', qty: 1 }, fix(2, M10)],
    source: 'MFR:Stratco (nominal)',
  },
  {
    key: 'P4R',
    kind: 'ledger-wall',
    family: 'any',
    label: 'Fly-over riser bracket',
    method:
      'Riser bracket on the top plate beside a rafter / truss: 2 × M10 coach screws ≥ 38 into the plate (pre-drilled) + 1 × M12 bolt through the upright and the truss; ≤ 600 high (Stratco)',
    capacity: 5,
    fasteners: [
      { kind: 'bracket', spec: 'Fly-over riser bracket ≤ 600, galvanised', qty: 1 },
      { kind: 'bolt', spec: 'M10×65 HDG coach screw', qty: 2 },
      fix(1, M12),
    ],
    source: 'MFR:Stratco Outback fly-over (nominal)',
  },
  {
    key: 'P5',
    kind: 'rafter-ridge',
    family: 'steel',
    label: 'Apex bracket',
    method: 'Apex bracket, each rafter bolted 1 × M12',
    capacity: 10,
    fasteners: [{ kind: 'bracket', spec: 'Apex bracket, galvanised', qty: 1 }, fix(2, M12)],
    source: 'Nominal',
  },
  {
    key: 'PT5',
    kind: 'rafter-ridge',
    family: 'timber',
    label: 'Ridge plates, 2 × M12',
    method: 'Galvanised nail plates both faces + 1 × M12 through the pair',
    capacity: 8,
    fasteners: [{ kind: 'plate', spec: 'Galvanised nail plate 100×150', qty: 2 }, fix(1, M12_TIMBER)],
    source: 'Nominal',
  },
  {
    key: 'P10',
    kind: 'tie',
    family: 'any',
    label: 'Collar / ceiling tie',
    method: 'Tie at heel level, 2 × M12 each end (resists the rafter thrust)',
    capacity: 10,
    fasteners: [fix(4, M12_TIMBER)],
    source: 'Nominal',
  },
  {
    key: 'P6',
    kind: 'beam-post',
    family: 'steel',
    label: 'Cap plate, 2 × M12',
    method: '6 mm cap plate welded to the post, beam bolted down through it 2 × M12 grade 8.8',
    capacity: 20,
    fasteners: [{ kind: 'plate', spec: '6 mm post cap plate, welded', qty: 1 }, fix(2, M12_STRONG)],
    source: 'Nominal',
  },
  {
    key: 'P6A',
    kind: 'beam-post',
    family: 'steel',
    label: 'Side plates, 4 × M12',
    method: 'Two 8 mm side plates welded to the post, beam through-bolted 4 × M12 grade 8.8',
    capacity: 40,
    fasteners: [{ kind: 'plate', spec: '8 mm side plate, welded', qty: 2 }, fix(4, M12_STRONG)],
    source: 'Nominal — engineer to confirm',
  },
  {
    key: 'PT6',
    kind: 'beam-post',
    family: 'timber',
    label: '1 × M12 through-bolt',
    method: 'Beam housed on the post (≥ 35 of post left), 1 × M12 through-bolt (TQ P2)',
    capacity: 5,
    fasteners: [fix(1, M12_TIMBER)],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'PT6A',
    kind: 'beam-post',
    family: 'timber',
    label: '2 × M12 through-bolts',
    method: 'Beam housed on the post, 2 × M12 through-bolts (TQ P4)',
    capacity: 12,
    fasteners: [fix(2, M12_TIMBER)],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'PT6B',
    kind: 'beam-post',
    family: 'timber',
    label: '2 × M16 through-bolts',
    method: 'Beam housed on the post, 2 × M16 through-bolts (TQ P6/P7 — N4/C2)',
    capacity: 20,
    fasteners: [{ kind: 'bolt', spec: 'M16 bolt with 65×65×5 washer, HDG', qty: 2 }],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'P7',
    kind: 'post-base',
    family: 'steel',
    label: 'Post embedded 450 in the pier',
    method: 'Post set ≥ 450 into the pier on half a brick, concrete in 150 lifts, top sloped away (Stratco)',
    capacity: NOMINAL,
    fasteners: [],
    source: 'MFR:Stratco footing detail',
  },
  {
    key: 'P7A',
    kind: 'post-base',
    family: 'steel',
    label: 'Base plate, 4 × M12 chemical',
    method: '200×200×10 base plate welded to the post, 4 × M12 chemical anchors 70 embed, 75 edge, into N20+ concrete',
    capacity: 24,
    fasteners: [
      { kind: 'plate', spec: '200×200×10 base plate, welded', qty: 1 },
      { kind: 'anchor', spec: 'M12 chemical anchor, 70 embed', qty: 4 },
    ],
    source: 'MFR:Stratco base detail (nominal anchor value)',
  },
  {
    key: 'PT7',
    kind: 'post-base',
    family: 'timber',
    label: 'Stirrup cast in, 2 × M12',
    method: 'HDG post stirrup cast into the pier, 75 clear above the concrete, post bolted 2 × M12',
    capacity: 15,
    fasteners: [{ kind: 'bracket', spec: 'HDG post stirrup, cast-in', qty: 1 }, fix(2, M12_TIMBER)],
    source: 'MFR:TimberQld (nominal)',
  },
  {
    key: 'P8',
    kind: 'knee-brace',
    family: 'any',
    label: 'Knee brace, 2 × M12 each end',
    method: 'Brace at 45°, ≥ 600 along each member, 2 × M12 HDG each end (TQ — at least 300)',
    capacity: 15,
    fasteners: [fix(4, M12_TIMBER)],
    source: 'MFR:TimberQld TDS 19 (nominal)',
  },
  {
    key: 'P9',
    kind: 'beam-splice',
    family: 'any',
    label: 'Splice over a post',
    method: 'Beam joins only over a post: butt on the cap, each side bolted per the beam-post detail',
    capacity: NOMINAL,
    fasteners: [],
    source: 'MFR:Stratco (in-line joins over posts)',
  },
  {
    key: 'P11',
    kind: 'jack-hip',
    family: 'steel',
    label: 'Jack cleat, 1 × M10',
    method:
      'Folded 3 mm cleat cut to the hip angle, screwed to the hip with 2 × 14g Teks, jack bolted through 1 × M10 grade 4.6',
    capacity: 4,
    fasteners: [
      { kind: 'bracket', spec: 'Hip / jack cleat, folded 3 mm, galvanised', qty: 1 },
      fix(1, M10),
      fix(2, TEK),
    ],
    source: 'Nominal — engineer to confirm',
  },
  {
    key: 'P11A',
    kind: 'jack-hip',
    family: 'steel',
    label: 'Welded jack cleat, 2 × M12',
    method: '6 mm cleat welded to the hip at the jack angle, jack through-bolted 2 × M12 grade 8.8',
    capacity: 12,
    fasteners: [{ kind: 'plate', spec: '6 mm jack cleat, welded', qty: 1 }, fix(2, M12_STRONG)],
    source: 'Nominal — engineer to confirm weld and plate',
  },
  {
    key: 'PT11',
    kind: 'jack-hip',
    family: 'timber',
    label: 'Skew-nailed + framing anchor',
    method: 'Jack cut to the hip, 2 / 75×3.05 skew nails and a galvanised framing anchor, 4 / 30×2.8 each leg',
    capacity: 3.5,
    fasteners: [
      fix(1, FRAMING_ANCHOR),
      fix(8, CONNECTOR_NAIL),
      { kind: 'nail', spec: '75×3.05 galvanised nail', qty: 2 },
    ],
    source: 'Nominal (AS 1684-style hip connection)',
  },
  {
    key: 'PT11A',
    kind: 'jack-hip',
    family: 'timber',
    label: 'Strap over, 30×0.8',
    method: '30×0.8 galvanised strap over the jack into the hip, 4 / 30×2.8 nails each end',
    capacity: 6,
    fasteners: [fix(1, STRAP), fix(8, CONNECTOR_NAIL)],
    source: 'Nominal',
  },
]
