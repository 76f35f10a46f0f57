import { type DesignPass, requiredSection } from '@/domain/frame/design/pass/design-pass'
import type { RoofContext } from '@/domain/frame/design/roof/roof-blocks'
import { layoutRoof } from '@/domain/frame/design/roof/truss-layout'
import { roofBlockStage } from '@/domain/frame/design/stages/storey-roof-blocks'
import { gaugeAtLeast, machineSectionKey } from '@/domain/joinery/roll-formers'

const CHORD_BMT = 0.95

/** What trusses are made of unless the brief says otherwise. */
function trussSections({ machine, spec }: DesignPass): { chord: string; web: string } {
  if (machine) {
    const web = machine.webs.includes(89) ? 89 : (machine.webs[0] ?? 0)
    const flange = machine.flanges[0] ?? 0
    return {
      chord: machineSectionKey(web, flange, gaugeAtLeast(machine, CHORD_BMT)),
      web: machineSectionKey(web, flange, machine.gauges[0] ?? 0),
    }
  }
  return spec.material === 'steel'
    ? { chord: 'lgs-c89-095', web: 'lgs-c89-075' }
    : { chord: 'mgp10-90x35', web: 'mgp10-70x35' }
}

/** The roof of all storeys: its blocks, and the trusses on them. */
export function roofStage(pass: DesignPass): void {
  const { roof: spec, storeys, loads, warnings, assumptions } = pass
  if (!spec) return
  const usual = trussSections(pass)
  const chord = requiredSection(pass, spec.chord ?? usual.chord)
  const web = requiredSection(pass, spec.web ?? usual.web)
  const loadKPa = loads.roofG[spec.cladding] + loads.roofQ
  const context: RoofContext = { spec, chord, web, loadKPa, edits: pass.spec.overrides?.roof }
  roofBlockStage(pass, context)

  const layout = layoutRoof(
    pass.roofBlocks,
    storeys.map(({ fp }) => fp),
    context,
  )
  Object.assign(pass, {
    chord,
    web,
    trussTypes: layout.types,
    placements: layout.placements,
    loose: layout.loose,
    battenAreas: layout.battens,
  } satisfies Partial<DesignPass>)
  warnings.push(...layout.warnings)
  assumptions.push(...layout.assumptions)
  if (pass.roofBlocks.length === 0) return
  const blocks = pass.roofBlocks.map(({ id, kind, pitchDeg }) => `${id} ${kind} ${pitchDeg}°`).join(', ')
  assumptions.push(
    `Roof: ${blocks}; ${spec.overhang}mm eaves, trusses at ≤ ${spec.spacing}mm centres. Member and plate design, and each truss's own tie-down detail, are the truss plant's.`,
  )
}
