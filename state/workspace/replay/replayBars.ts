import type { Candle } from '#packages/core/bars/Candle.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'

const STEP_MS_AT_NORMAL_SPEED = 1000

/** The step inside the current bar: 0 open, 1 high, 2 low, 3 close, and -1 for the whole bar at once. */
export type ReplayPhase = -1 | 0 | 1 | 2 | 3

export function toReplayPhase(value: number): ReplayPhase {
  return value === 0 || value === 1 || value === 2 || value === 3 ? value : -1
}

export function replayStepDelayMs(speed: number): number {
  return STEP_MS_AT_NORMAL_SPEED / speed
}

/** Returns the bars up to and including the index. Before its close, the last one shows only what is known by then. */
export function buildReplayPartialBar(bars: readonly Candle[], index: number, step = -1): Candle[] {
  const shown = bars.slice(0, Math.max(0, index + 1))
  const last = shown.pop()
  if (!last) return shown
  shown.push(isBeforeClose(step) ? partialBar(last, step) : last)
  return shown
}

/** Returns the time up to which the replay has shown the market. A bar that is still forming has not been shown. */
export function replayCutoffTime(snapshot: ChartSession, index: number, phase: ReplayPhase): number | undefined {
  const bar = snapshot.candles[index]
  return bar && (isBeforeClose(phase) ? (bar.startTime ?? bar.time) : barEndTime(snapshot, bar))
}

export function barEndTime({ symbol, timeframe }: Pick<ChartSession, 'symbol' | 'timeframe'>, bar: Candle): number {
  return bar.endTime ?? (symbol ? barCloseTime(symbol, timeframe, bar.time) : bar.time)
}

function isBeforeClose(step: number): step is 0 | 1 | 2 {
  return step === 0 || step === 1 || step === 2
}

function partialBar(bar: Candle & { turnoverRate?: number; oiChg?: number }, step: 0 | 1 | 2): Candle {
  const { oi: _oi, oiChg: _oiChg, settle: _settle, turnoverRate: _turnoverRate, ...known } = bar
  const { open, high, low } = bar
  return {
    ...known,
    high: step === 0 ? open : high,
    low: step === 2 ? low : open,
    close: [open, high, low][step]!,
    volume: 0,
    ...(bar.turnover !== undefined && { turnover: 0 }),
    ...(bar.tradeCount !== undefined && { tradeCount: 0 }),
  }
}
