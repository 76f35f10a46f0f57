import { drawBed, drawBedside, drawDesk } from '@/domain/joinery/prefab-bedroom-office'
import type { PrefabKey } from '@/domain/joinery/prefab-data'
import { drawBarStool, drawDiningChair, drawDiningTable } from '@/domain/joinery/prefab-dining'
import {
  drawCooktop,
  drawDishwasher,
  drawFridge,
  drawMicrowave,
  drawRangehood,
  drawWallOven,
} from '@/domain/joinery/prefab-kitchen'
import { drawDryer, drawWasher } from '@/domain/joinery/prefab-laundry'
import { drawCoffeeTable, drawSofa, drawTelevision } from '@/domain/joinery/prefab-living'
import type { PrefabDrawing } from '@/domain/joinery/prefab-parts'

export const PREFAB_DRAWINGS: Readonly<Record<PrefabKey, PrefabDrawing>> = {
  fridge: drawFridge,
  'wall-oven': drawWallOven,
  microwave: drawMicrowave,
  cooktop: drawCooktop,
  rangehood: drawRangehood,
  dishwasher: drawDishwasher,
  washer: drawWasher,
  dryer: drawDryer,
  sofa: drawSofa,
  armchair: drawSofa,
  'coffee-table': drawCoffeeTable,
  tv: drawTelevision,
  'dining-table': drawDiningTable,
  'dining-chair': drawDiningChair,
  'bar-stool': drawBarStool,
  bed: drawBed,
  bedside: drawBedside,
  desk: drawDesk,
}
