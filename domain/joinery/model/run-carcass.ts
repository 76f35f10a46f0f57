import type { CabinetRunModel } from '@/domain/joinery/model/build-model'
import type { BuildExpansion } from '@/domain/joinery/model/build-part'

/** Runs of cabinets are not built yet: they have no parts. */
export const expandCabinetRun = (_model: CabinetRunModel): BuildExpansion | null => null
