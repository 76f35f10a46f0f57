import { type DesignPass, requiredSection } from '@/domain/frame/design/design-pass'
import { roofBlockStage } from '@/domain/frame/design/storey-roof-blocks'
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
  const { roof } = pass
  if (!roof) return
  const usual = trussSections(pass)
  pass.chord = requiredSection(pass, roof.chord ?? usual.chord)
  pass.web = requiredSection(pass, roof.web ?? usual.web)
  roofBlockStage(pass)
}
