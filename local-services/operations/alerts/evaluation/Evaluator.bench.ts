/*
 * Measures how fast the alert evaluator completes a round, set against the least reading that
 * could answer the same rules: one quote per instrument, or one read of the bars and one
 * computation per indicator. Two comparisons run one after the other, each with its own clock and
 * evaluator on one shared simulated market. A measured step moves the clock on by a tick or a
 * minute and checks the rules, while the baseline reads the market at the same sequence of times.
 */
import { indicatorCalculators } from '#chart/indicators/calculators/indicatorCalculators.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { MarketClock } from '#local-services/market/MarketClock.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { StoredRule } from '#local-services/operations/alerts/storedAlerts.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { Evaluator } from './Evaluator.ts'
import { HISTORY_BARS } from './Feed.ts'

const START_MS = Date.parse('2026-03-02T09:30:00+08:00')
const INDICATORS = ['RSI', 'CCI', 'KDJ', 'BIAS', 'BOLL']

const market = new SimulatedMarket()
/**
 * Stocks with a last day are left out: the evaluator expires rules on an instrument that is no
 * longer listed, and no outcome may be stored here.
 */
const stocks = market
  .catalogueAt(START_MS)
  .instruments.filter(({ assetClass, lastDay }) => assetClass === 'cn-stock' && lastDay === Infinity)

await compare({
  name: 'a tick with 500 price rules on 200 instruments, against reading the quotes',
  goal: 2,
  instruments: stocks.slice(0, 200),
  rules: Array.from({ length: 500 }, () => ({ type: 'price_above', params: { price: 1e9 } })),
  stepMs: TICK_MS,
  steps: 1000,
  least: (instrument, nowMs) => market.quote(instrument, nowMs),
})

await compare({
  name: 'a bar close with 200 indicator rules on 20 series, against reading and computing each once',
  goal: 1.5,
  instruments: stocks.slice(0, 20),
  rules: Array.from({ length: 200 }, (_, index) => ({
    type: 'indicator',
    params: {
      timeframe: '1m',
      indicatorType: INDICATORS[Math.floor(index / 40)],
      indicatorParams: { period: 14 },
      threshold: 1e9,
    },
  })),
  stepMs: MINUTE_MS,
  steps: 100,
  // Rules are dealt out in turn, so instrument 0 gets rules 0 and 20 (RSI), 40 and 60 (CCI) and so
  // on. Each of the 20 series carries all five indicators twice, and 100 computations are enough
  // for 200 rules.
  least(instrument, nowMs) {
    const columns = toColumns(market.bars(instrument, { interval: '1m', nowMs, limit: HISTORY_BARS + 1 }).bars)
    return INDICATORS.map((type) => indicatorCalculators.get(type)!(columns, { period: 14 }))
  },
})

interface Comparison {
  name: string
  goal: number
  instruments: Instrument[]
  rules: { type: string; params: object }[]
  stepMs: number
  /** After so many the clock starts over, to stay within the morning's session. */
  steps: number
  least: (instrument: Instrument, nowMs: number) => unknown
}

async function compare({ name, goal, instruments, rules, stepMs, steps, least }: Comparison): Promise<void> {
  const clock = new MarketClock()
  clock.set({ startMs: START_MS, speed: 0 })
  const refuse = (): never => {
    throw new Error('A check without a hit must store nothing.')
  }
  const evaluator = new Evaluator({ market, clock }, { recordHit: refuse, expire: refuse })
  for (const [index, content] of rules.entries()) {
    const { instrumentId } = instruments[index % instruments.length]!
    const rule = { id: String(index), instrumentId, status: 'active', armedAtMs: START_MS }
    evaluator.follow({ ...rule, content: { ...content, targetScope: 'symbol' } } as StoredRule)
  }
  // With 1000 steps, step 1000 is START_MS again. The evaluator then sees a clock set back and
  // renews its watches from that time.
  const timeOf = (step: number) => START_MS + (step % steps) * stepMs
  // Each side counts its own steps, so both pass through the same times however their calls are
  // interleaved.
  let [subjectStep, baselineStep] = [0, 0]
  await compareSpeed({
    name,
    goal,
    subject() {
      clock.set({ startMs: timeOf(++subjectStep) })
      return evaluator.check()
    },
    baseline() {
      const nowMs = timeOf(++baselineStep)
      return instruments.map((instrument) => least(instrument, nowMs))
    },
  })
  evaluator.dispose()
}
