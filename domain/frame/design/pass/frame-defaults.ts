import type { FrameSpec, RoofSpec } from '@/domain/frame/records/house-frame-design'

/** The roof of a house whose brief says nothing of it. */
export const DEFAULT_ROOF: RoofSpec = {
  kind: 'gable-truss',
  pitchDeg: 22.5,
  overhang: 450,
  spacing: 900,
  cladding: 'sheet',
}

/** The weight in kN/m of a wall of unknown height, and of partitions over a wall that carries a floor but no wall. */
export const PARTITION_ALLOWANCE_KNM = 0.4

/** Steel trusses are rolled by the firm itself unless somebody says otherwise, timber ones are bought. */
export const makesTrusses = ({ trussSupply, material }: Pick<FrameSpec, 'trussSupply' | 'material'>): boolean =>
  (trussSupply ?? (material === 'steel' ? 'in-house' : 'plant')) === 'in-house'
