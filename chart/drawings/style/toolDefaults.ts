// What the user has made the default of a tool. The manager gives it to every new drawing.
import type { DrawingType } from '#chart/drawings/catalogue/drawingTypes.ts'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import {
  readFibLevels,
  sanitizeDrawingStyle,
  type DrawingStyle,
  type FibLevel,
} from '#chart/drawings/model/DrawingStyle.ts'
import { SavedByType, type DrawingSettings } from './SavedByType.ts'

/**
 * What the user sets for these tools are fields of their own. A saved style would hold none of them, so the tools have no
 * saved looks.
 */
const TOOLS_WITHOUT_SAVED_LOOKS: ReadonlySet<string> = new Set<DrawingType>([
  'longPosition',
  'shortPosition',
  'volumeProfileRegion',
])

export function canSaveLook(type: string): boolean {
  return !TOOLS_WITHOUT_SAVED_LOOKS.has(type)
}

export class DrawingStyleDefaultsStore extends SavedByType<Partial<DrawingStyle>> {
  constructor(settings: DrawingSettings) {
    super(settings, 'drawing-style-defaults')
  }

  /** An older version may have stored a default for a tool that has none any more, and nobody could reset it. */
  applyTo(drawing: DrawingObject): void {
    if (canSaveLook(drawing.type)) drawing.style = { ...drawing.style, ...this.get(drawing.type) }
  }

  save(type: string, style: unknown): void {
    const usable = sanitizeDrawingStyle(style)
    if (usable) this.set(type, usable)
  }

  protected readValue(stored: unknown): Partial<DrawingStyle> | null {
    return sanitizeDrawingStyle(stored)
  }
}

export class FibLevelDefaultsStore extends SavedByType<FibLevel[]> {
  constructor(settings: DrawingSettings) {
    super(settings, 'drawing-fib-level-defaults')
  }

  applyTo(drawing: DrawingObject): void {
    if (drawing.fibLevels && this.has(drawing.type)) drawing.fibLevels = readFibLevels(this.get(drawing.type))
  }

  save(type: string, levels: readonly FibLevel[]): void {
    const usable = this.readValue(levels)
    if (usable) this.set(type, usable)
    else this.clear(type)
  }

  protected readValue(stored: unknown): FibLevel[] | null {
    const levels = readFibLevels(stored)
    return levels.length > 0 ? levels : null
  }
}
