import { mix } from '#local-services/market/random.ts'
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { cutBar } from './cutBar.ts'
import { extend, type Figures } from './Figures.ts'

export const TICK_MS = 3000

/** A day is cut into blocks, blocks into minutes, minutes into ticks. */
const LENGTHS_MS = {
  session: [15 * MINUTE_MS, MINUTE_MS, TICK_MS],
  continuous: [60 * MINUTE_MS, MINUTE_MS, TICK_MS],
}

/** The children of one bar, and when each of them trades. */
interface Cut {
  startsMs: number[]
  endsMs: number[]
  children: Figures[]
  key: number
  /** The child that was last looked into. Readers walk through time in order, so one is enough. */
  opened: { index: number; cut: Cut } | undefined
}

export interface DayPlan {
  figures: Figures
  windows: readonly SessionWindow[]
  /** Trades around the clock: blocks of an hour, and no rush at open and close. */
  isContinuous: boolean
  key: number
  tickValue: number
}

/** The whole course of one trading day, fixed in advance. Every intraday figure is a sum over a part of it. */
export class DayPath {
  private blocks: Cut | undefined

  constructor(private readonly plan: DayPlan) {}

  /** The ticks from one instant up to another, both on the tick grid; undefined when the market was closed throughout. */
  between(fromMs: number, untilMs: number): Figures | undefined {
    const { figures, windows, key } = this.plan
    if (fromMs <= windows[0]!.startMs && untilMs >= windows.at(-1)!.endMs) return figures
    this.blocks ??= this.cut(figures, windows, key, 0)
    return this.sum(this.blocks, 0, fromMs, untilMs, undefined)
  }

  private sum(
    cut: Cut,
    depth: number,
    fromMs: number,
    untilMs: number,
    before: Figures | undefined,
  ): Figures | undefined {
    const { startsMs, endsMs, children } = cut
    let sum = before
    for (let i = 0; i < children.length && startsMs[i]! < untilMs; i++) {
      if (endsMs[i]! <= fromMs) continue
      if (startsMs[i]! >= fromMs && endsMs[i]! <= untilMs) sum = extend(sum, children[i]!)
      else sum = this.sum(this.open(cut, i, depth + 1), depth + 1, fromMs, untilMs, sum)
    }
    return sum
  }

  private open(parent: Cut, index: number, depth: number): Cut {
    if (parent.opened?.index !== index) {
      const span = { startMs: parent.startsMs[index]!, endMs: parent.endsMs[index]! }
      parent.opened = { index, cut: this.cut(parent.children[index]!, [span], mix(parent.key, 10 + index), depth) }
    }
    return parent.opened.cut
  }

  private cut(figures: Figures, windows: readonly SessionWindow[], key: number, depth: number): Cut {
    const { isContinuous, tickValue } = this.plan
    const lengthMs = LENGTHS_MS[isContinuous ? 'continuous' : 'session'][depth]!
    const startsMs: number[] = []
    const endsMs: number[] = []
    for (const window of windows) {
      for (let startMs = window.startMs; startMs < window.endMs; startMs += lengthMs) {
        startsMs.push(startMs)
        endsMs.push(Math.min(window.endMs, startMs + lengthMs))
      }
    }
    const hasRush = depth === 0 && !isContinuous
    const weightOf = (i: number) => (endsMs[i]! - startsMs[i]!) * (hasRush ? rushAt(i, startsMs.length) : 1)
    const children = cutBar(figures, { count: startsMs.length, weightOf, key, tickValue })
    return { startsMs, endsMs, children, key, opened: undefined }
  }
}

export function ticksBetween(windows: readonly SessionWindow[], fromMs: number, untilMs: number): number {
  let openMs = 0
  for (const { startMs, endMs } of windows) openMs += Math.max(0, Math.min(endMs, untilMs) - Math.max(startMs, fromMs))
  return openMs / TICK_MS
}

/** Most trades come at the open, many at the close. */
function rushAt(block: number, count: number): number {
  return 1 + 2.5 / (1 + block * block) + 0.9 / (count - block)
}
