import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { AVAILABLE_INDICATORS } from '#packages/core/indicators/indicatorMeta.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { compareSpeed, median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { walkingCandles } from './bars.testing.ts'
import { indicatorCalculators } from './indicatorCalculators.ts'

const bars = toBarColumns(walkingCandles(100_000, { spacingMs: 5 * MINUTE_MS }))
const { length, high, low, close } = bars
const column = () => new Float64Array(length)
const run = (type: string, params = {}) => indicatorCalculators.get(type)!(bars, params)
const runAll = () => AVAILABLE_INDICATORS.map(({ type }) => run(type).type)

// The bare loops have plain running sums, no warm-up and no care for empty values.
const BARE_LOOPS: Record<string, () => unknown> = {
  MA: () => [5, 10, 20, 60].map(bareSma),
  EMA: () => [5, 10, 20, 60].map(bareEma),
  MACD: bareMacd,
  RSI: bareRsi,
  KDJ: bareKdj,
  BOLL: bareBoll,
  ATR: bareAtr,
}

// As in a long session, the shared helpers have met every caller before they are timed.
runAll()
for (const [type, baseline] of Object.entries(BARE_LOOPS)) {
  await compareSpeed({ name: `${type} against a bare loop`, goal: 3, subject: () => run(type), baseline })
}
await compareSpeed({
  name: 'MA with period 9,999 against period 5',
  goal: 2,
  subject: () => run('MA', { periods: [9999] }),
  baseline: () => run('MA', { periods: [5] }),
})

const pass = () => bareEma(20)
const slowestFirst = [...indicatorCalculators.keys()]
  .map((type) => ({ type, ms: medianMs(() => run(type), 3) }))
  .toSorted((a, b) => b.ms - a.ms)
const passMs = medianMs(pass, 101)
for (const { type, ms } of slowestFirst.slice(0, 5)) {
  reportFigure({ name: `${type}, among the five slowest`, value: ms / passMs, goal: 1000, unit: 'passes' })
}
await compareSpeed({ name: 'the whole catalogue against one pass', goal: 3000, subject: runAll, baseline: pass })

function medianMs(work: () => unknown, rounds: number): number {
  const times = Array.from({ length: rounds }, () => {
    const startMs = performance.now()
    work()
    return performance.now() - startMs
  })
  return median(times)
}

function bareSma(period: number) {
  const means = column()
  let sum = 0
  for (let i = 0; i < length; i++) {
    sum += close[i]! - (i >= period ? close[i - period]! : 0)
    means[i] = sum / period
  }
  return means
}

function bareEma(period: number) {
  const averages = column()
  const factor = 2 / (period + 1)
  let average = close[0]!
  for (let i = 0; i < length; i++) averages[i] = average += (close[i]! - average) * factor
  return averages
}

function bareMacd() {
  const [dif, dea, histogram] = [column(), column(), column()]
  let fast = close[0]!
  let slow = fast
  let signal = 0
  for (let i = 0; i < length; i++) {
    fast += (close[i]! - fast) * (2 / 13)
    slow += (close[i]! - slow) * (2 / 27)
    dif[i] = fast - slow
    dea[i] = signal += (fast - slow - signal) * 0.2
    histogram[i] = (fast - slow - signal) * 2
  }
  return [dif, dea, histogram]
}

function bareRsi() {
  const rsi = column()
  let gain = 0
  let loss = 0
  for (let i = 1; i < length; i++) {
    const move = close[i]! - close[i - 1]!
    gain += (Math.max(move, 0) - gain) / 14
    loss += (Math.max(-move, 0) - loss) / 14
    rsi[i] = 100 - 100 / (1 + gain / loss)
  }
  return rsi
}

function bareKdj() {
  const [k, d, j] = [column().fill(50, 0, 8), column().fill(50, 0, 8), column()]
  for (let i = 8; i < length; i++) {
    let highest = high[i]!
    let lowest = low[i]!
    for (let back = i - 8; back < i; back++) {
      if (high[back]! > highest) highest = high[back]!
      if (low[back]! < lowest) lowest = low[back]!
    }
    k[i] = (k[i - 1]! * 2 + ((close[i]! - lowest) / (highest - lowest)) * 100) / 3
    d[i] = (d[i - 1]! * 2 + k[i]!) / 3
    j[i] = 3 * k[i]! - 2 * d[i]!
  }
  return [k, d, j]
}

function bareBoll() {
  const [middle, upper, lower] = [column(), column(), column()]
  let sum = 0
  let squares = 0
  for (let i = 0; i < length; i++) {
    const leaving = i >= 20 ? close[i - 20]! : 0
    sum += close[i]! - leaving
    squares += close[i]! * close[i]! - leaving * leaving
    const mean = sum / 20
    const width = 2 * Math.sqrt(squares / 20 - mean * mean)
    middle[i] = mean
    upper[i] = mean + width
    lower[i] = mean - width
  }
  return [middle, upper, lower]
}

function bareAtr() {
  const atr = column()
  let average = 0
  for (let i = 1; i < length; i++) {
    const range = Math.max(high[i]! - low[i]!, Math.abs(high[i]! - close[i - 1]!), Math.abs(low[i]! - close[i - 1]!))
    atr[i] = average += (range - average) / 14
  }
  return atr
}
