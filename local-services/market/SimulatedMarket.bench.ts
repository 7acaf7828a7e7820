/*
 * Measures what the simulated market costs: the memory for 400 instruments in use, the time for a
 * page of 1,000 bars in each interval, and how much forward adjustment adds to such a page. The
 * pages are timed with their conversion to JSON.
 */
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { compareSpeed, median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { SimulatedMarket } from './SimulatedMarket.ts'

const nowMs = Date.parse('2026-12-22T10:40:07+08:00')
const FOUR_YEARS_MS = 4 * 365 * DAY_MS

function usedMegabytes(): number {
  // Node has `gc` only when started with `--expose-gc`. Without a collection first, garbage would
  // count as memory in use.
  gc!()
  const { heapUsed, arrayBuffers } = process.memoryUsage()
  return (heapUsed + arrayBuffers) / 1e6
}

const random = seededRandom(1)
/**
 * Taken before the market exists, so the figure includes its catalogue as well as the bars.
 */
const atStart = usedMegabytes()
const market = new SimulatedMarket()
const inUse = market
  .catalogueAt(nowMs)
  .instruments.filter(({ futures }) => futures?.kind !== 'dated')
  .slice(0, 400)
for (const instrument of inUse) market.bars(instrument, { interval: '5m', limit: 1000, nowMs })
reportFigure({ name: '400 instruments in use', value: usedMegabytes() - atStart, goal: 100, unit: 'MB' })

const sample = market
  .catalogueAt(nowMs)
  .instruments.filter(({ displaySymbol }) =>
    ['600519.SH', 'AAPL', 'CU9999.SHF', 'EUR/USD', 'BTC/USDT'].includes(displaySymbol),
  )
for (const interval of BAR_INTERVALS) {
  // The samples take turns, so five of them get 20 pages each, every page ending at a random
  // instant of the last four years.
  const times = Array.from({ length: 100 }, (_, i) => {
    const startMs = performance.now()
    JSON.stringify(
      market.bars(sample[i % sample.length]!, {
        interval,
        limit: 1000,
        nowMs,
        beforeMs: nowMs - random() * FOUR_YEARS_MS,
      }),
    )
    return performance.now() - startMs
  })
  reportFigure({
    name: `a page of 1,000 ${interval} bars at any depth, as JSON`,
    value: median(times),
    goal: 5,
    unit: 'ms',
  })
}

const share = sample.find(({ displaySymbol }) => displaySymbol === '600519.SH')!
for (const interval of ['1d', '1w', '5m'] as const) {
  // Returns the function to be timed. Both variants read the same page, so they differ only in the
  // adjustment.
  const readPage = (adjustment: 'qfq' | 'raw') => () =>
    JSON.stringify(market.bars(share, { interval, limit: 1000, nowMs, beforeMs: nowMs - 200 * DAY_MS, adjustment }))
  await compareSpeed({
    name: `a page of 1,000 forward-adjusted ${interval} bars, as JSON`,
    goal: 1.2,
    subject: readPage('qfq'),
    baseline: readPage('raw'),
  })
}
