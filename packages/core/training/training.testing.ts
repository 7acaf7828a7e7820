import type { Candle } from '#packages/core/bars/Candle.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { applyTrainingCommand } from './applyTrainingCommand.ts'
import { createTrainingRun, type TrainingRunOptions } from './createTrainingRun.ts'
import type { DrillCommand } from './DrillCommand.ts'
import type { TrainingRun } from './TrainingRun.ts'

/** Open, high, low and close; one price alone is a bar locked at its limit, up when positive and down when negative. */
export type TestBar = [open: number, high: number, low: number, close: number] | number

type Action = DrillCommand extends infer Command
  ? Command extends DrillCommand
    ? Omit<Command, 'id' | 'expectedSequence'>
    : never
  : never

/** A round that begins at the first bar, on a stock priced in cents. */
export function openTestRun(bars: TestBar[], options?: TrainingRunOptions): TrainingRun {
  const symbol = { code: '600000', name: '', market: 'SH', type: 'stock' } as const
  const source = { symbol, timeframe: '1d', candles: bars.map(candleOf), dataRevision: '1', adjust: 'none' }
  return createTrainingRun('run', 'ada', source, 0, options)
}

/** Applies actions in order, each made on the run as it then is. */
export function play(run: TrainingRun, ...actions: Action[]): TrainingRun {
  return actions.reduce((current, action) => {
    const { sequence } = current
    const command = { ...action, id: `${action.type}-${sequence}`, expectedSequence: sequence } as DrillCommand
    return applyTrainingCommand(current, command).run
  }, run)
}

function candleOf(bar: TestBar, index: number): Candle {
  const time = (index + 1) * DAY_MS
  const endTime = time + DAY_MS
  if (typeof bar === 'number') {
    const price = Math.abs(bar)
    const limitFlag = bar > 0 ? 'up' : 'down'
    return { time, endTime, open: price, high: price, low: price, close: price, volume: 1, limitFlag }
  }
  const [open, high, low, close] = bar
  return { time, endTime, open, high, low, close, volume: 1 }
}
