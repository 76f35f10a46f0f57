import type { ProductionRules } from '@/domain/workshop/stage-records'

/** What a firm asks of its workshop, until it has settings of its own. */
export const PRODUCTION_RULES: ProductionRules = {
  over_hours_pct: 110,
  stall_days: 3,
  stages: {
    machining: { photo_required: false, min_photos: 0, required_files: ['machine_files'] },
    assembly: { photo_required: false, min_photos: 0, required_files: ['assembly_pack'] },
    finishing: { photo_required: false, min_photos: 0, required_files: [] },
    qa: { photo_required: true, min_photos: 1, required_files: [] },
  },
}
