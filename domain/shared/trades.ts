/*
 * Trades are typed freely all over the system. Every text is reduced to one of twenty keys, so that "Sparky" and
 * "Electrical contractor" are the same trade.
 */

export const TRADE_OPTIONS = [
  'Carpentry',
  'Joinery',
  'Plastering',
  'Painting',
  'Electrical',
  'Plumbing',
  'HVAC',
  'Fire Services',
  'Tiling',
  'Flooring',
  'Glazing',
  'Demolition',
  'Concrete',
  'Roofing',
  'Stainless Steel',
  'Stone & Benchtops',
  'Signage',
  'Waterproofing',
  'Cleaning',
  'Labourer',
  'Site Supervisor',
  'Project Management',
] as const

/** The first rule that matches wins, so their order matters: "Window cleaning" is glazing. */
const TRADE_RULES = [
  ['waterproofing', /waterproof/],
  ['tiling', /\b(?:tiles?|tilers?|tiling)\b|splashback/],
  ['electrical', /electric|\b(?:sparky|sparkies)\b|data ?cabl|\bcomms? cabl/],
  ['plumbing', /plumb|hydraulic|drainage|drainer|\bgas ?fit|\bgas\b/],
  ['hvac', /hvac|mechanical|refrigerat|ventilat|exhaust|ductwork|air ?-? ?con|\b(?:ducting|mua)\b|make ?-? ?up air/],
  ['fire', /fire|sprinkler|ewis/],
  ['steel', /stainless|welder|boilermaker|structural steel|(?:metal|steel) ?fab|\b(?:s\/s|ss|steel)\b/],
  ['stone', /\bstone\b|benchtop.*stone|caesarstone|granite|marble/s],
  ['joinery', /joiner|cabinet|shopfit/],
  ['carpentry', /carpent|framing|framer|noggin|formwork|\b(?:chippy|chippie|stud)\b/],
  ['plastering', /plaster|gyprock|drywall|lining|ceiling|partition|setter|stopping|\bsheeting\b/],
  ['painting', /paint|decorat|render ?coat/],
  ['flooring', /floor|vinyl|carpet|epoxy|screed|self ?-? ?level/],
  ['glazing', /glaz|glass|shopfront|window/],
  ['demolition', /demoli|strip ?-? ?out|make ?good/],
  ['concrete', /concret|slab|footing|groundwork|excavat/],
  ['roofing', /roof|gutter|fascia|cladding/],
  ['signage', /(?:sign|signage|signwriter|signs)\b|branding/],
  ['cleaning', /clean/],
  [
    'general',
    /labou?r|builder|general|supervis|leading hand|foreman|project manag|preliminar|handyman|maintenance|site (?:set ?up|establish)/,
  ],
] as const

export type TradeKey = (typeof TRADE_RULES)[number][0]

const NUMBERING = /^\s*\d+[.)\-–—]?\s*/

export function tradeKey(trade: string | null | undefined): TradeKey | null {
  const text = (trade ?? '').toLowerCase().replace(NUMBERING, '').trim()
  if (!text) return null
  return TRADE_RULES.find(([, pattern]) => pattern.test(text))?.[0] ?? null
}

export function sameTrade(one: string | null | undefined, other: string | null | undefined): boolean {
  const key = tradeKey(one)
  return key !== null && key === tradeKey(other)
}

export const tradeMissing = (trade: string | null | undefined): boolean => !trade?.trim()
