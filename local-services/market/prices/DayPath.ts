import { mix } from '#local-services/market/random.ts'
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { cutBar } from './cutBar.ts'
import { easeBetween, type Neighbours, type Stretch } from './easeBetween.ts'
import { extend, type Figures } from './Figures.ts'

export const TICK_MS = 3000

/** A day is cut into blocks, blocks into minutes, minutes into ticks. */
const LENGTHS_MS = {
  session: [15 * MINUTE_MS, MINUTE_MS, TICK_MS],
  continuous: [60 * MINUTE_MS, MINUTE_MS, TICK_MS],
}

/** The extra activity at the open and, less so, at the close. It applies at every level: blocks, minutes and ticks. */
const RUSH = { opening: 2.5, closing: 0.9, average: 1.4 }

/** The children of one bar, and when each of them trades. */
interface Cut {
  startsMs: number[]
  endsMs: number[]
  children: Figures[]
  key: number
  /** The child that was last cut further. Readers go through time in order, so caching one is enough. */
  opened: { index: number; cut: Cut } | undefined
}

interface Uncut {
  figures: Figures
  windows: readonly SessionWindow[]
  neighbours: Neighbours
  key: number
}

interface DayPlan extends Uncut {
  /** Trades around the clock: blocks of an hour, and no rush at open and close. */
  isContinuous: boolean
  tickValue: number
}

/**
 * The intraday prices of one trading day. The daily bar is cut into blocks, those into minutes and those into ticks,
 * each only when a reader needs it. Every intraday bar is a sum of these pieces, so all timeframes agree.
 */
export class DayPath {
  private blocks: Cut | undefined

  constructor(private readonly plan: DayPlan) {}

  /** The ticks from one instant up to another, both on the tick grid; undefined when the market was closed throughout. */
  between(fromMs: number, untilMs: number): Figures | undefined {
    const { figures, windows, neighbours, key } = this.plan
    if (fromMs <= windows[0]!.startMs && untilMs >= windows.at(-1)!.endMs) return figures
    this.blocks ??= this.cut({ figures, windows, neighbours, key }, 0)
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
      const windows = [{ startMs: parent.startsMs[index]!, endMs: parent.endsMs[index]! }]
      const neighbours = { before: childOf(parent, index - 1), after: childOf(parent, index + 1) }
      const bar = { figures: parent.children[index]!, windows, neighbours, key: mix(parent.key, 10 + index) }
      parent.opened = { index, cut: this.cut(bar, depth) }
    }
    return parent.opened.cut
  }

  private cut({ figures, windows, neighbours, key }: Uncut, depth: number): Cut {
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
    const count = startsMs.length
    const eased = easeBetween(stretchOf(figures, windows), neighbours, count)
    const opens = !isContinuous && windows[0]!.startMs === this.plan.windows[0]!.startMs
    const closes = !isContinuous && windows.at(-1)!.endMs === this.plan.windows.at(-1)!.endMs
    const rushAt = (i: number) =>
      1 + (opens ? RUSH.opening / (1 + i * i) : 0) + (closes ? RUSH.closing / (count - i) : 0)
    const weightOf = (i: number) => (endsMs[i]! - startsMs[i]!) * eased.volumeAt(i) * rushAt(i)
    const paceOf = opens || closes ? (i: number) => eased.paceAt(i) * Math.sqrt(rushAt(i) / RUSH.average) : eased.paceAt
    const children = cutBar(figures, { count, weightOf, paceOf, key, tickValue })
    return { startsMs, endsMs, children, key, opened: undefined }
  }
}

export function ticksBetween(windows: readonly SessionWindow[], fromMs: number, untilMs: number): number {
  let openMs = 0
  for (const { startMs, endMs } of windows) openMs += Math.max(0, Math.min(endMs, untilMs) - Math.max(startMs, fromMs))
  return openMs / TICK_MS
}

export function stretchOf(figures: Figures, windows: readonly SessionWindow[]): Stretch {
  return { figures, lengthMs: ticksBetween(windows, -Infinity, Infinity) * TICK_MS }
}

function childOf({ children, startsMs, endsMs }: Cut, index: number): Stretch | undefined {
  const figures = children[index]
  return figures && { figures, lengthMs: endsMs[index]! - startsMs[index]! }
}
