// The three ways to find the bar that holds an open instant among the windows of a trading day. Each gives the bar's
// first open instant and the end of its last, so neither lies inside a break.
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'

type Windows = readonly SessionWindow[]

/** Bars count from the window's start, and the last ends with it. */
export function cutWithinWindow(window: SessionWindow, timeMs: number, lengthMs: number): SessionWindow {
  const startMs = timeMs - ((timeMs - window.startMs) % lengthMs)
  return { startMs, endMs: Math.min(startMs + lengthMs, window.endMs) }
}

/** Bars count trading time, breaks left out. `leadMs` counts as traded before the first window. */
export function cutAcrossBreaks(windows: Windows, timeMs: number, lengthMs: number, leadMs = 0): SessionWindow {
  let tradedMs = 0
  for (const { startMs, endMs } of windows) tradedMs += Math.max(0, Math.min(timeMs, endMs) - startMs)
  const fromMs = tradedMs - ((tradedMs + leadMs) % lengthMs)
  // An offset that falls between two windows starts a bar in the later one and ends a bar in the earlier one.
  return {
    startMs: instantAfterTrading(windows, Math.max(0, fromMs) + 1) - 1,
    endMs: instantAfterTrading(windows, fromMs + lengthMs),
  }
}

/** Bars follow the clock from `originMs`, whatever the breaks. */
export function cutByClock(windows: Windows, timeMs: number, lengthMs: number, originMs: number): SessionWindow {
  const fromMs = timeMs - ((timeMs - originMs) % lengthMs)
  const untilMs = fromMs + lengthMs
  let startMs = Infinity
  let endMs = -Infinity
  for (const window of windows) {
    if (window.endMs <= fromMs || window.startMs >= untilMs) continue
    startMs = Math.min(startMs, Math.max(window.startMs, fromMs))
    endMs = Math.min(window.endMs, untilMs)
  }
  return { startMs, endMs }
}

function instantAfterTrading(windows: Windows, tradedMs: number): number {
  let leftMs = tradedMs
  for (const { startMs, endMs } of windows) {
    if (leftMs <= endMs - startMs) return startMs + leftMs
    leftMs -= endMs - startMs
  }
  return windows.at(-1)!.endMs
}
