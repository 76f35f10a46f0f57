/*
 * Appliances and furniture that stand among the joinery as whole things. Each is drawn in any size of its ranges, in a
 * finish of the material library. Sizes in mm: width, height, and depth from the wall.
 */

export interface PrefabChoice {
  value: string
  label: string
}

export interface PrefabSizeRange {
  min: number
  def: number
  max: number
}

export interface PrefabSize {
  w: number
  h: number
  d: number
}

export interface PrefabOption {
  key: string
  label: string
  default: string
  values: readonly PrefabChoice[]
}

export interface PrefabPreset extends PrefabSize {
  label: string
  opts?: Readonly<Record<string, string>>
}

export type PrefabCategory = 'kitchen' | 'laundry' | 'living' | 'dining' | 'bedroom' | 'office'

export interface PrefabRecord {
  key: string
  label: string
  category: PrefabCategory
  group: 'fixture' | 'furniture'
  blurb: string
  size: Readonly<Record<keyof PrefabSize, PrefabSizeRange>>
  /** Materials. The first is taken when none is chosen. */
  finishes: readonly PrefabChoice[]
  options?: readonly PrefabOption[]
  presets?: readonly PrefabPreset[]
  /** How high above the floor it usually hangs. */
  elev?: number
  /** Who brings it. */
  supply: string
  /** What the trades must leave for it. */
  services?: string
  /** Other names that people look for, in lower case. */
  aliases?: readonly string[]
}

export const PREFAB_CATEGORIES: readonly { key: PrefabCategory; label: string }[] = [
  { key: 'kitchen', label: 'Kitchen appliances' },
  { key: 'laundry', label: 'Laundry' },
  { key: 'living', label: 'Living' },
  { key: 'dining', label: 'Dining' },
  { key: 'bedroom', label: 'Bedroom' },
  { key: 'office', label: 'Office' },
]

type Range = readonly [min: number, def: number, max: number]

const range = ([min, def, max]: Range): PrefabSizeRange => ({ min, def, max })

const sizes = (w: Range, h: Range, d: Range) => ({ w: range(w), h: range(h), d: range(d) })

const choices = (labels: Readonly<Record<string, string>>): PrefabChoice[] =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

/** The first value is the default. */
function option(key: string, label: string, labels: Readonly<Record<string, string>>): PrefabOption {
  const values = choices(labels)
  return { key, label, default: values[0]?.value ?? '', values }
}

const preset = (label: string, w: number, h: number, d: number, opts?: PrefabPreset['opts']): PrefabPreset => ({
  label,
  w,
  h,
  d,
  ...(opts && { opts }),
})

const APPLIANCE = choices({ stainless: 'Stainless steel', 'appliance-white': 'White', 'metal-black': 'Black steel' })
const LAUNDRY = choices({ 'appliance-white': 'White', metal: 'Silver', 'metal-black': 'Black' })
const UPHOLSTERY = choices({
  'upholstery-charcoal': 'Charcoal',
  fabric: 'Oatmeal',
  'upholstery-tan': 'Tan',
  'upholstery-green': 'Green',
  upholstery: 'Rust',
})
const TIMBER = choices({
  'woodmatt-oak': 'Oak',
  'woodmatt-walnut': 'Walnut',
  'woodmatt-blackbutt': 'Blackbutt',
  '2pac-white': 'White',
  'laminate-black': 'Black',
})

const TIMBER_OR_BLACK_LEGS = option('legs', 'Legs', { timber: 'Timber', black: 'Black metal' })
const BLACK_OR_TIMBER_LEGS = option('legs', 'Legs', { black: 'Black metal', timber: 'Timber' })

const APPLIANCE_SUPPLY = 'appliance supplier / client supply'
const FURNITURE_SUPPLY = 'client supply / furniture package'

const ITEMS = [
  {
    key: 'fridge',
    label: 'Fridge / freezer',
    category: 'kitchen',
    group: 'fixture',
    blurb: 'Freestanding fridge — French door, top-mount, side-by-side or a single door / bar fridge.',
    size: sizes([450, 900, 1100], [800, 1780, 2000], [520, 700, 800]),
    finishes: APPLIANCE,
    options: [
      option('style', 'Doors', {
        french: 'French door',
        'top-freezer': 'Top-mount freezer',
        'side-by-side': 'Side by side',
        single: 'Single door',
      }),
    ],
    presets: [
      preset('French door 900', 900, 1780, 700, { style: 'french' }),
      preset('Top-mount 700', 700, 1720, 700, { style: 'top-freezer' }),
      preset('Side by side 910', 910, 1790, 720, { style: 'side-by-side' }),
      preset('Bar fridge 500', 500, 850, 560, { style: 'single' }),
    ],
    supply: APPLIANCE_SUPPLY,
    services:
      'Fridge: dedicated GPO behind it; a cold-water point for a plumbed dispenser. Leave 25–50 mm each side and above for air.',
    aliases: ['refrigerator', 'freezer', 'bar fridge'],
  },
  {
    key: 'wall-oven',
    label: 'Wall oven',
    category: 'kitchen',
    group: 'fixture',
    blurb: 'Built-in oven — 600 single, compact 450 or a 900 wide.',
    size: sizes([450, 595, 900], [360, 595, 900], [450, 560, 620]),
    finishes: APPLIANCE,
    presets: [
      preset('600 single', 595, 595, 560),
      preset('Compact 450', 595, 455, 560),
      preset('900 wide', 895, 480, 560),
    ],
    supply: APPLIANCE_SUPPLY,
    services: 'Oven: dedicated 32 A circuit (most 600 ovens), isolator accessible.',
    aliases: ['oven', 'built-in oven'],
  },
  {
    key: 'microwave',
    label: 'Microwave',
    category: 'kitchen',
    group: 'fixture',
    blurb: 'Built-in or benchtop microwave.',
    size: sizes([400, 595, 760], [250, 390, 460], [300, 400, 560]),
    finishes: APPLIANCE,
    supply: APPLIANCE_SUPPLY,
    services: 'Microwave: GPO in the cavity or the cabinet beside it.',
    aliases: ['micro'],
  },
  {
    key: 'cooktop',
    label: 'Cooktop',
    category: 'kitchen',
    group: 'fixture',
    blurb: 'Induction (glass) or gas hob — 300 to 1200 wide; zones re-space with the width.',
    size: sizes([300, 600, 1200], [30, 50, 120], [400, 520, 600]),
    finishes: choices({ stainless: 'Stainless (gas)', 'metal-black': 'Black (gas)' }),
    options: [option('type', 'Type', { induction: 'Induction', gas: 'Gas' })],
    presets: [
      preset('Induction 600', 590, 50, 520, { type: 'induction' }),
      preset('Induction 900', 890, 50, 520, { type: 'induction' }),
      preset('Gas 900', 900, 60, 520, { type: 'gas' }),
    ],
    supply: APPLIANCE_SUPPLY,
    services:
      'Cooktop: induction needs a dedicated 32–40 A circuit; gas needs a bayonet or hard connection by a licensed gasfitter.',
    aliases: ['hob', 'stove top', 'induction', 'gas'],
  },
  {
    key: 'rangehood',
    label: 'Rangehood',
    category: 'kitchen',
    group: 'fixture',
    blurb: 'Canopy (chimney) hood or an undermount / integrated one.',
    size: sizes([500, 900, 1500], [150, 900, 1400], [280, 500, 650]),
    finishes: APPLIANCE,
    options: [option('style', 'Style', { canopy: 'Canopy', undermount: 'Undermount' })],
    presets: [
      preset('Canopy 900', 900, 900, 500, { style: 'canopy' }),
      preset('Canopy 600', 600, 850, 480, { style: 'canopy' }),
      preset('Undermount 900', 860, 220, 300, { style: 'undermount' }),
    ],
    elev: 1550,
    supply: APPLIANCE_SUPPLY,
    services: 'Rangehood: GPO above, ducted out (AS/NZS 5601: ≥600 mm over electric, ≥650 over gas).',
    aliases: ['range hood', 'exhaust', 'extractor', 'hood'],
  },
  {
    key: 'dishwasher',
    label: 'Dishwasher',
    category: 'kitchen',
    group: 'fixture',
    blurb: 'Under-bench dishwasher — freestanding front or fully integrated behind a cabinet door.',
    size: sizes([440, 600, 650], [780, 820, 900], [540, 570, 620]),
    finishes: [...APPLIANCE, { value: '2pac-white', label: 'Cabinet door (integrated)' }],
    options: [option('style', 'Style', { freestanding: 'Freestanding front', integrated: 'Integrated' })],
    presets: [preset('600', 596, 815, 570), preset('Slimline 450', 446, 815, 560)],
    supply: APPLIANCE_SUPPLY,
    services: 'Dishwasher: GPO in the adjoining cabinet, cold or hot water, waste to the sink trap.',
  },
  {
    key: 'washer',
    label: 'Washing machine',
    category: 'laundry',
    group: 'fixture',
    blurb: 'Front-loading washer.',
    size: sizes([550, 600, 700], [800, 850, 1000], [450, 600, 720]),
    finishes: LAUNDRY,
    supply: APPLIANCE_SUPPLY,
    services: 'Washer: hot + cold taps and a standpipe waste beside it, GPO at ~1200 AFFL.',
    aliases: ['washing machine', 'front loader'],
  },
  {
    key: 'dryer',
    label: 'Clothes dryer',
    category: 'laundry',
    group: 'fixture',
    blurb: 'Front-loading dryer — floor standing or stacked / bracketed over the washer.',
    size: sizes([550, 600, 700], [650, 850, 1000], [450, 600, 720]),
    finishes: LAUNDRY,
    supply: APPLIANCE_SUPPLY,
    services: 'Dryer: GPO; a vented dryer ducted outside, a condenser or heat-pump dryer needs none.',
    aliases: ['tumble dryer', 'drier'],
  },
  {
    key: 'sofa',
    label: 'Sofa',
    category: 'living',
    group: 'furniture',
    blurb: 'Upholstered sofa — the seat cushions re-divide with the width.',
    size: sizes([1200, 2100, 3600], [650, 820, 1000], [750, 920, 1150]),
    finishes: UPHOLSTERY,
    options: [TIMBER_OR_BLACK_LEGS],
    presets: [
      preset('2-seat 1700', 1700, 820, 900),
      preset('3-seat 2100', 2100, 820, 920),
      preset('4-seat 2700', 2700, 820, 950),
    ],
    supply: FURNITURE_SUPPLY,
    aliases: ['couch', 'lounge', 'settee'],
  },
  {
    key: 'armchair',
    label: 'Armchair',
    category: 'living',
    group: 'furniture',
    blurb: 'One-seat upholstered armchair.',
    size: sizes([600, 850, 1200], [650, 800, 1000], [650, 850, 1050]),
    finishes: UPHOLSTERY,
    options: [TIMBER_OR_BLACK_LEGS],
    supply: FURNITURE_SUPPLY,
    aliases: ['lounge chair', 'tub chair'],
  },
  {
    key: 'coffee-table',
    label: 'Coffee table',
    category: 'living',
    group: 'furniture',
    blurb: 'Low table with an optional lower shelf.',
    size: sizes([450, 1100, 1800], [300, 400, 550], [400, 600, 1200]),
    finishes: TIMBER,
    options: [
      option('shelf', 'Lower shelf', { shelf: 'Shelf', none: 'None' }),
      option('legs', 'Legs', { timber: 'Match the top', black: 'Black metal' }),
    ],
    supply: FURNITURE_SUPPLY,
  },
  {
    key: 'tv',
    label: 'Television',
    category: 'living',
    group: 'furniture',
    blurb: 'Flat screen, wall-mounted or on its stand. 55″ ≈ 1230 × 710.',
    size: sizes([550, 1230, 2500], [330, 710, 1500], [30, 60, 350]),
    finishes: choices({ 'metal-black': 'Black' }),
    options: [option('mount', 'Mount', { wall: 'Wall', stand: 'Stand' })],
    presets: [
      preset('43″ wall', 970, 570, 60, { mount: 'wall' }),
      preset('55″ wall', 1230, 710, 60, { mount: 'wall' }),
      preset('65″ wall', 1450, 840, 60, { mount: 'wall' }),
      preset('75″ wall', 1680, 970, 60, { mount: 'wall' }),
      preset('65″ on stand', 1450, 900, 280, { mount: 'stand' }),
    ],
    elev: 1000,
    supply: 'client supply',
    services: 'TV: recessed GPO + antenna/data behind the screen.',
    aliases: ['television', 'screen', 'telly'],
  },
  {
    key: 'dining-table',
    label: 'Dining table',
    category: 'dining',
    group: 'furniture',
    blurb: 'Four legs with aprons, or a trestle base. Bar height to 1100.',
    size: sizes([700, 1800, 3600], [680, 750, 1100], [600, 900, 1300]),
    finishes: TIMBER,
    options: [
      option('base', 'Base', { legs: 'Four legs', trestle: 'Trestle' }),
      option('legs', 'Base finish', { timber: 'Match the top', black: 'Black metal' }),
    ],
    presets: [
      preset('4 seats 1200', 1200, 750, 800),
      preset('6 seats 1800', 1800, 750, 900),
      preset('8 seats 2400', 2400, 750, 1000),
    ],
    supply: FURNITURE_SUPPLY,
    aliases: ['table', 'kitchen table'],
  },
  {
    key: 'dining-chair',
    label: 'Dining chair',
    category: 'dining',
    group: 'furniture',
    blurb: 'Upholstered or timber seat. Its back is at the rear (z = 0).',
    size: sizes([380, 460, 600], [700, 830, 1100], [420, 520, 650]),
    finishes: UPHOLSTERY,
    options: [option('seat', 'Seat', { upholstered: 'Upholstered', timber: 'Timber' }), TIMBER_OR_BLACK_LEGS],
    supply: FURNITURE_SUPPLY,
    aliases: ['chair'],
  },
  {
    key: 'bar-stool',
    label: 'Bar stool',
    category: 'dining',
    group: 'furniture',
    blurb: 'Round-seat stool for an island or a bar — 650 seat for a 900 bench, 750 for 1050.',
    size: sizes([320, 400, 520], [550, 650, 850], [320, 400, 520]),
    finishes: [...UPHOLSTERY, ...TIMBER],
    options: [BLACK_OR_TIMBER_LEGS],
    presets: [preset('Bench height 650', 400, 650, 400), preset('Bar height 750', 400, 750, 400)],
    supply: FURNITURE_SUPPLY,
    aliases: ['stool', 'counter stool'],
  },
  {
    key: 'bed',
    label: 'Bed',
    category: 'bedroom',
    group: 'furniture',
    blurb: 'Upholstered bed with headboard, mattress and pillows. Head at the rear (z = 0).',
    size: sizes([900, 1530, 2100], [700, 1050, 1500], [1800, 2130, 2350]),
    finishes: UPHOLSTERY,
    options: [option('throw', 'Throw', { throw: 'Throw at the foot', none: 'None' }), BLACK_OR_TIMBER_LEGS],
    presets: [
      preset('Single', 990, 1000, 1980),
      preset('King single', 1140, 1000, 2130),
      preset('Double', 1440, 1050, 1980),
      preset('Queen', 1600, 1050, 2130),
      preset('King', 1930, 1100, 2130),
    ],
    supply: FURNITURE_SUPPLY,
    aliases: ['queen bed', 'king bed', 'double bed'],
  },
  {
    key: 'bedside',
    label: 'Bedside table',
    category: 'bedroom',
    group: 'furniture',
    blurb: 'Two drawers, on short legs.',
    size: sizes([350, 480, 700], [400, 550, 750], [300, 420, 520]),
    finishes: TIMBER,
    supply: FURNITURE_SUPPLY,
    aliases: ['nightstand', 'side table'],
  },
  {
    key: 'desk',
    label: 'Desk',
    category: 'office',
    group: 'furniture',
    blurb: 'Desk on four legs with a modesty panel. Standing height to 1200.',
    size: sizes([800, 1500, 2400], [680, 740, 1200], [500, 700, 900]),
    finishes: TIMBER,
    options: [BLACK_OR_TIMBER_LEGS, option('modesty', 'Modesty panel', { panel: 'Panel', none: 'None' })],
    supply: FURNITURE_SUPPLY,
    aliases: ['workstation', 'study desk'],
  },
] as const satisfies readonly PrefabRecord[]

export type PrefabKey = (typeof ITEMS)[number]['key']

/** The items in the order in which they are listed, which is also that of the search. */
export const PREFAB_DATA: readonly (PrefabRecord & { key: PrefabKey })[] = ITEMS
