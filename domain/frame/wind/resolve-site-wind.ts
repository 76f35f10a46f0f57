import { classifySiteWind, type DerivedWind, type SiteClassification } from '@/domain/frame/wind/classify-site-wind'
import {
  DEFAULT_WIND_CLASS,
  isCyclonicClass,
  WIND_CLASSES,
  WIND_SPEEDS,
  type WindClass,
} from '@/domain/frame/wind/wind-classes'
import type { PlanSite } from '@/domain/plans/plan-record'
import { isOneOf } from '@/domain/shared/lists'
import { roundTo } from '@/domain/shared/rounding'

/*
 * The wind that a frame is designed for. The brief of the frame, its floor plan and the firm's settings may each name a
 * class or the facts of the site; the surest of them counts, and whatever speaks against it is said in the warnings.
 */

/** Factors on the dynamic pressure. */
export interface WindCoefficients {
  racking: number
  roofUplift: number
  wallPressure: number
  internal: number
}

/** What the brief of a frame says of the wind at its site. */
export interface WindBrief {
  windClass?: WindClass
  /** The basis is 'suggested' for the firm's or the state's usual class, which isn't the site's own. */
  windBasis?: string
  confirmed?: boolean
  classification?: SiteClassification
  coefficients?: Partial<WindCoefficients>
  /** The racking pressures in kPa, read from a table. */
  rackingPressure?: { x?: number; y?: number }
}

/** Pressures in kPa. */
export interface SiteWind {
  windClass: WindClass
  source: {
    basis: 'entered' | 'derived' | 'plan' | 'suggested' | 'default'
    confirmed: boolean
    /** What follows from the facts of the site, also when another source decided. */
    derived?: DerivedWind
    warnings: string[]
  }
  /** No class covers the site: the class serves the layout only. */
  outsideAs4055?: true
  qu: number
  qs: number
  cyclonic: boolean
  coefficients: WindCoefficients
  racking: { x: number; y: number; source: 'table' | 'derived' }
  upliftGross: number
  wallU: number
  wallS: number
}

export const defaultCoefficients = (windClass: string): WindCoefficients => ({
  racking: 0.9,
  roofUplift: 0.9,
  wallPressure: 0.7,
  internal: isCyclonicClass(windClass) ? 0.7 : 0.2, // debris may open a wall in a cyclone
})

export const windClassForJurisdiction = (jurisdiction: string): WindClass | null =>
  jurisdiction === 'AU-NT' ? 'C2' : null

export const suggestedRegion = (jurisdiction: string): { region: 'C'; note: string } | null =>
  jurisdiction === 'AU-NT'
    ? {
        region: 'C',
        note: 'Top End coast (Darwin, Palmerston) is Region C; Central Australia (Alice Springs, Tennant Creek) is Region A — confirm from the address.',
      }
    : null

type PlanWind = Partial<Pick<PlanSite, 'windClass' | 'wind' | 'classifiedBy'>>

function classificationOfPlan(site: PlanWind | null | undefined): SiteClassification | null {
  const { region, terrain, shielding, topography } = site?.wind ?? {}
  if (!region || !terrain || !shielding || !topography) return null
  return {
    region: region === 'B' ? 'B2' : region, // plans don't split region B
    terrain,
    shielding,
    topography,
    ...(site?.classifiedBy ? { confirmedBy: site.classifiedBy } : {}),
  }
}

const knownClass = (value: unknown): WindClass | null => (isOneOf(WIND_CLASSES, value) ? value : null)

interface Choice {
  windClass: WindClass | 'NA'
  basis: SiteWind['source']['basis']
  confirmed: boolean
}

function chooseClass(brief: WindBrief, plan: PlanWind, derived: DerivedWind | null): Choice {
  const entered = knownClass(brief.windClass)
  const isSuggestion = brief.windBasis === 'suggested'
  if (entered && !isSuggestion) return { windClass: entered, basis: 'entered', confirmed: brief.confirmed ?? true }

  const fromFacts: Choice | null = derived && {
    windClass: derived.windClass,
    basis: 'derived',
    confirmed: !!brief.confirmed || derived.confirmed,
  }
  if (fromFacts && brief.classification) return fromFacts

  const ofPlan = knownClass(plan.windClass)
  if (ofPlan) return { windClass: ofPlan, basis: 'plan', confirmed: !!plan.classifiedBy || !!brief.confirmed }
  if (fromFacts) return fromFacts
  if (entered) return { windClass: entered, basis: 'suggested', confirmed: !!brief.confirmed }
  return { windClass: DEFAULT_WIND_CLASS, basis: 'default', confirmed: false }
}

/**
 * Whether the derived class is worse: of a higher speed, or cyclonic when the used one isn't. A cyclone lifts a roof
 * almost half as much again.
 */
const isMoreSevere = (derived: WindClass, used: WindClass): boolean =>
  WIND_SPEEDS[derived].ultimate > WIND_SPEEDS[used].ultimate || (isCyclonicClass(derived) && !isCyclonicClass(used))

export function resolveSiteWind(frameSite?: WindBrief | null, planSite?: PlanWind | null): SiteWind {
  const brief = frameSite ?? {}
  const classification = brief.classification ?? classificationOfPlan(planSite)
  const derived = classification && classifySiteWind(classification)
  const warnings = [...(derived?.warnings ?? [])]

  const choice = chooseClass(brief, planSite ?? {}, derived)
  const isOutside = choice.windClass === 'NA'
  const windClass = choice.windClass === 'NA' ? (derived?.cyclonic ? 'C4' : 'N6') : choice.windClass
  if (isOutside) {
    warnings.push(
      `Outside AS 4055 — loads are taken at ${windClass} for the layout only; an engineer classifies and designs this site.`,
    )
  }
  const isGiven = choice.basis === 'entered' || choice.basis === 'plan'
  if (isGiven && derived && derived.windClass !== 'NA' && isMoreSevere(derived.windClass, windClass)) {
    warnings.push(
      `The site facts suggest ${derived.windClass} but ${windClass} is used — check the classification against AS 4055 Table 2.2.`,
    )
  }

  const cyclonic = isCyclonicClass(windClass)
  const defaults = defaultCoefficients(windClass)
  const coefficients: WindCoefficients = {
    racking: brief.coefficients?.racking ?? defaults.racking,
    roofUplift: brief.coefficients?.roofUplift ?? defaults.roofUplift,
    wallPressure: brief.coefficients?.wallPressure ?? defaults.wallPressure,
    internal: brief.coefficients?.internal ?? defaults.internal,
  }
  if (cyclonic && coefficients.internal < defaults.internal) {
    warnings.push(
      `Internal pressure ${coefficients.internal} ignored — a cyclonic class assumes a dominant opening (Cpi ${defaults.internal}) unless an engineer shows the openings are debris-rated.`,
    )
    coefficients.internal = defaults.internal
  }

  const { ultimate, serviceability } = WIND_SPEEDS[windClass]
  const qu = (0.6 * ultimate ** 2) / 1000
  const qs = (0.6 * serviceability ** 2) / 1000
  const { x, y } = brief.rackingPressure ?? {}
  const derivedRacking = qu * coefficients.racking
  const onWalls = coefficients.wallPressure + coefficients.internal
  return {
    windClass,
    source: { basis: choice.basis, confirmed: choice.confirmed, ...(derived ? { derived } : {}), warnings },
    ...(isOutside ? { outsideAs4055: true } : {}),
    qu: roundTo(qu, 3),
    qs: roundTo(qs, 3),
    cyclonic,
    coefficients,
    racking: {
      x: roundTo(x ?? derivedRacking, 3),
      y: roundTo(y ?? derivedRacking, 3),
      source: (x ?? y ?? null) === null ? 'derived' : 'table',
    },
    upliftGross: roundTo(qu * (coefficients.roofUplift + coefficients.internal), 3),
    wallU: roundTo(qu * onWalls, 3),
    wallS: roundTo(qs * onWalls, 3),
  }
}
