import {
  DEFAULT_WINDOW_HEIGHT,
  DEFAULT_WINDOW_WIDTH,
  MIN_WINDOW_HEIGHT,
  MIN_WINDOW_WIDTH,
} from '#packages/core/desktop/windowSizes.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { Bounds, Display } from '#src/main/shell/Shell.ts'

export const WINDOW_STATE_KEY = 'windowState'

/** The main window's place, as it is saved. Without a position the system chooses one. */
export interface WindowState {
  x?: number
  y?: number
  width: number
  height: number
  isMaximized: boolean
}

const DEFAULT_STATE: WindowState = { width: DEFAULT_WINDOW_WIDTH, height: DEFAULT_WINDOW_HEIGHT, isMaximized: false }

/** A place that no display shows any more gives way to the default. The first display is the primary one. */
export function normalizeWindowState(saved: unknown, displays: readonly Display[]): WindowState {
  if (!isRecord(saved)) return DEFAULT_STATE
  const { x, y, width, height, isMaximized } = saved
  if (!isFiniteNumber(x) || !isFiniteNumber(y) || !isFiniteNumber(width) || !isFiniteNumber(height))
    return DEFAULT_STATE
  const [primary] = displays
  if (!primary || !displays.some(({ bounds }) => isWithin(x, y, bounds))) return DEFAULT_STATE
  return {
    x: Math.round(x),
    y: Math.round(y),
    width: fit(width, MIN_WINDOW_WIDTH, primary.workArea.width),
    height: fit(height, MIN_WINDOW_HEIGHT, primary.workArea.height),
    isMaximized: isMaximized === true,
  }
}

function isWithin(x: number, y: number, bounds: Bounds): boolean {
  return x >= bounds.x && x < bounds.x + bounds.width && y >= bounds.y && y < bounds.y + bounds.height
}

function fit(length: number, smallest: number, largest: number): number {
  return clamp(Math.round(length), smallest, Math.max(smallest, largest))
}
