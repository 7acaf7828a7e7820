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

await compareSpeed({
  name: 'ta.barssince of something long past, against something recent',
  goal: 3,
  subject: repeat('ta.barssince(bar_index < 1)'),
  baseline: repeat('ta.barssince(bar_index > 1)'),
})
