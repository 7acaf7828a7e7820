/*
 * Computes where a new chart window opens, from rectangles alone. Each existing window is matched
 * to the display it shares the largest area with. The new one is centred on the first display left
 * over, or shifted from the centre of the main window's display if none is.
 */
import { DEFAULT_WINDOW_HEIGHT, DEFAULT_WINDOW_WIDTH } from '#packages/core/desktop/windowSizes.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { Bounds, Display, Size } from '#src/main/shell/Shell.ts'

/** CSS px. */
export const CHART_WINDOW_MIN_SIZE: Size = { width: 640, height: 400 }
const SHARE_OF_DISPLAY = 0.8
const CASCADE_STEP_PX = 32

interface Surroundings {
  displays: readonly Display[]
  mainWindow: Bounds | undefined
  chartWindows: readonly Bounds[]
}

/** A new window takes a display that has none yet, and otherwise lies over the main window's display. */
export function defaultBoundsForNewWindow({ displays, mainWindow, chartWindows }: Surroundings): Bounds | undefined {
  const displayOfMain = (mainWindow && displayMatching(mainWindow, displays)) ?? displays[0]
  if (!displayOfMain) return undefined
  // A window outside all displays adds undefined here, which takes no display away.
  const occupied = [displayOfMain, ...chartWindows.map((bounds) => displayMatching(bounds, displays))]
  const free = displays.find((display) => !occupied.includes(display))
  if (free) return centeredOn(free)
  const shift = CASCADE_STEP_PX * (chartWindows.length + 1)
  const { x, y, ...size } = centeredOn(displayOfMain)
  return { x: x + shift, y: y + shift, ...size }
}

export function centeredOn({ workArea }: Display): Bounds {
  const { width: minWidth, height: minHeight } = CHART_WINDOW_MIN_SIZE
  // For a work area 700 px wide, 560 is raised to the minimum of 640.
  const width = clamp(Math.round(workArea.width * SHARE_OF_DISPLAY), minWidth, DEFAULT_WINDOW_WIDTH)
  const height = clamp(Math.round(workArea.height * SHARE_OF_DISPLAY), minHeight, DEFAULT_WINDOW_HEIGHT)
  return {
    x: workArea.x + Math.round((workArea.width - width) / 2),
    y: workArea.y + Math.round((workArea.height - height) / 2),
    width,
    height,
  }
}

/** The display that shows most of a window. One that lies outside all of them matches none. */
function displayMatching(window: Bounds, displays: readonly Display[]): Display | undefined {
  // The sort is stable, so equal areas go to the earlier display.
  const [best] = displays
    .map((display) => ({ display, area: sharedArea(window, display.bounds) }))
    .toSorted((a, b) => b.area - a.area)
  return best && best.area > 0 ? best.display : undefined
}

function sharedArea(a: Bounds, b: Bounds): number {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x)
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y)
  // Each side is cut at 0 before multiplying: two negative sides, of windows apart in both
  // directions, would give a positive area.
  return Math.max(0, width) * Math.max(0, height)
}
