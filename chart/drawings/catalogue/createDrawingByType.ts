import { TrendLineDrawing } from '#chart/drawings/lines/TrendLineDrawing.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import { drawingRegistry, type DrawingFactory } from '#chart/drawings/model/DrawingRegistry.ts'
import { isPointerTool } from '#packages/core/drawings/DrawingRecord.ts'
import { BUILTIN_DRAWING_TYPES, type DrawingType } from './drawingTypes.ts'

/** A type without a row is greyed in the drawing bar, and its stored drawings are kept but not painted. */
const FACTORIES: Partial<Record<DrawingType | 'priceLabel' | 'balloon', DrawingFactory>> = {
  trendLine: () => new TrendLineDrawing(),
}

let isRegistered = false

export function registerBuiltinDrawingTypes(): void {
  if (isRegistered) return
  isRegistered = true
  for (const [category, names] of Object.entries(BUILTIN_DRAWING_TYPES)) {
    for (const [type, name] of Object.entries(names)) {
      const factory = FACTORIES[type as DrawingType]
      if (factory) drawingRegistry.register(type, factory, { category, name })
    }
  }
}

/** Returns a new drawing in its factory style, or null. Two retired types can still be made, so that stored ones show. */
export function createDrawingByType(type: string): DrawingObject | null {
  registerBuiltinDrawingTypes()
  if (type === 'priceLabel' || type === 'balloon') return FACTORIES[type]?.() ?? null
  return drawingRegistry.create(type)
}

export function isDrawingToolAvailable(tool: string): boolean {
  registerBuiltinDrawingTypes()
  return isPointerTool(tool) || drawingRegistry.has(tool)
}
