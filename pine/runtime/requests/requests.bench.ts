/*
 * Times pairs of scripts on the Pine engine, each pair with its own goal for the subject against
 * the baseline. Two pairs repeat a single call many times on every daily bar, and the last
 * evaluates an expression on supplied five-minute bars. The comparisons are awaited in turn, so
 * that they don't disturb each other.
 */
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { PineEngine } from '#pine/engine/PineEngine.ts'
import { barsOf } from '#pine/samples/sampleCharts.testing.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'

/** Each call is made this often on a bar, so that the one evaluation of a request and the bar loop don't count. */
const CALLS_PER_BAR = 50

const bars = barsOf(Array.from({ length: 20_000 }, (_, index) => 100 + (index % 37)))
const engine = new PineEngine()
const repeat = (call: string) => () =>
  engine.execute(`for i = 1 to ${CALLS_PER_BAR}\n    x = ${call}`, bars, { timeframe: '1d' })

await compareSpeed({
  name: 'request.security on a bar, against ta.sma(close, 20)',
  goal: 2,
  subject: repeat('request.security("", "W", close)'),
  baseline: repeat('ta.sma(close, 20)'),
})

// The first condition holds on bar 0 alone, so its distance grows to 19,999 bars. The second holds
// from bar 2 on, so its distance stays 0.
await compareSpeed({
  name: 'ta.barssince of something long past, against something recent',
  goal: 3,
  subject: repeat('ta.barssince(bar_index < 1)'),
  baseline: repeat('ta.barssince(bar_index > 1)'),
})

const DAY_COUNT = 2000
const BARS_PER_DAY = 78
const FIVE_MINUTES_MS = 300_000
const fiveMinuteCount = DAY_COUNT * BARS_PER_DAY
/**
 * Each day's bars start at midnight UTC: index 79 is the second bar of the second day, at 00:05.
 */
const fiveMinuteTimes = Array.from({ length: fiveMinuteCount }, (_, index) => {
  return Math.floor(index / BARS_PER_DAY) * DAY_MS + (index % BARS_PER_DAY) * FIVE_MINUTES_MS
})
const fiveMinuteBars = barsOf(
  fiveMinuteTimes.map((_, index) => 100 + (index % 37)),
  fiveMinuteTimes,
)
const days = barsOf(Array.from({ length: DAY_COUNT }, (_, index) => 100 + (index % 37)))
const coin = { symbol: 'BTC/USDT', market: 'FX', type: 'crypto' } as const

const steps = Array.from({ length: 10 }, (_, index) => index + 1)
const inputs = steps.map((step) => `w${step} = input.float(${step / 8}, "Weight ${step}")`)
const parameters = steps.map((step) => `p${step}`).join(', ')
/**
 * Every step needs the result of the one before, beginning with the parameter `x0`.
 */
const body = steps.map((step) => `    x${step} = x${step - 1} * p${step} + ${step % 2 ? 'high' : 'low'} - p${step}`)
const weighted = `${inputs.join('\n')}
f(x0, ${parameters}) =>
${body.join('\n')}
`
const requestOf = (expression: string) => () => {
  const source = `${weighted}plot(request.security_lower_tf(syminfo.tickerid, "5", ${expression}).size())`
  const result = engine.execute(source, days, {
    timeframe: '1d',
    symbolInfo: { ticker: coin.symbol, tickerId: coin.symbol, market: coin.market, type: coin.type },
    lowerTimeframeCandles: { 5: { bars: fiveMinuteBars, timeframe: '5', instrument: coin } },
  })
  // The second day must have found all of its 78 bars, or the timing would be of a request that
  // did less work.
  if (result.plots[0]?.values[1] !== BARS_PER_DAY) throw new Error(JSON.stringify([result.errors, result.logs]))
}

await compareSpeed({
  name: 'a function of ten steps with ten inputs on 156,000 five-minute bars, against `close` there',
  goal: 2,
  subject: requestOf(`f(close, ${steps.map((step) => `w${step}`).join(', ')})`),
  baseline: requestOf('close'),
})
