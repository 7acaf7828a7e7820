/*
 * Checks the evaluator through the alert services: rules are synced, the simulated clock is moved
 * on, and the stored hit times are compared with times worked out separately from the market's own
 * quotes and bars. Four tests share one set of cases, which pairs each rule with the times at
 * which its condition begins to hold. The others cover first checks, expiry, rule statuses,
 * divergences, strategies and ex-dates. Each test opens its own services, and the rules must be
 * synced before the clock moves, because a rule reports nothing from before it was armed unless it
 * is already met at the first check.
 */
import { expect, test, vi } from 'vitest'
import { detectDivergences } from '#analysis/divergence/detectDivergences.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import { market } from '#local-services/data/dataService.testing.ts'
import { statusOn } from '#local-services/market/catalogue/Instrument.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import type { ExDate } from '#local-services/market/readings/readExDates.ts'
import {
  instrumentOf,
  openAlerts,
  priceAt,
  ruleOf,
  START_MS,
} from '#local-services/operations/alerts/alerts.testing.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { findFills } from './findFills.ts'
import { StrategyThread } from './StrategyThread.ts'

const END_MS = START_MS + 3 * HOUR_MS
/**
 * The start is left out and the end included: from 0 until three ticks gives ticks 1, 2 and 3. The
 * span should be a whole number of ticks.
 */
const ticks = (fromMs: number, untilMs: number) =>
  Array.from({ length: (untilMs - fromMs) / TICK_MS }, (_, index) => fromMs + (index + 1) * TICK_MS)
/**
 * Times at which a condition begins to hold, one for each unbroken stretch. If it already holds at
 * START_MS, that stretch does not count, just as a crossing needs a tick on the other side first.
 */
const beginnings = (holds: (atMs: number) => boolean, untilMs = END_MS) =>
  ticks(START_MS, untilMs).filter((atMs) => holds(atMs) && !holds(atMs - TICK_MS))
/**
 * The limit counts bars, not minutes. At END_MS at most 180 one-minute bars lie after START_MS,
 * which leaves room for more than 1200 earlier ones as history for the indicators.
 */
const closedBars = (symbol: string, nowMs: number) =>
  market.bars(instrumentOf(symbol), { interval: '1m', nowMs, limit: 1400 }).bars.filter(({ isFinal }) => isFinal)
const MACD_CROSS = { timeframe: '1m', crossConfig: { pair: 'macd_dif_dea', direction: 'both' } }

/** What each rule should do, worked out from the served quotes and bars. */
function casesOn(symbol: string) {
  const bars = closedBars(symbol, END_MS)
  const columns = toColumns(bars)
  // The same idea as `beginnings`, but on bars, and dated by their close. The time is tested
  // first, so `holds` is not asked about the bar before the first one as long as the series
  // reaches back past START_MS.
  const closes = (holds: (index: number) => boolean) =>
    bars.filter(({ endMs }, index) => endMs > START_MS && holds(index) && !holds(index - 1)).map(({ endMs }) => endMs)
  const { dif, dea } = indicatorEngine.calculate('MACD', columns, {}).values
  const { rsi } = indicatorEngine.calculate('RSI', columns, { period: 14 }).values
  const { ma20 } = indicatorEngine.calculate('MA', columns, { periods: [20] }).values
  const price = (atMs: number) => priceAt(symbol, atMs)
  // A price that is really reached two hours in, so the price rules have a level that the market
  // touches within the three hours.
  const level = price(START_MS + 2 * HOUR_MS)
  const { previousClose } = market.quote(instrumentOf(symbol), START_MS)
  // The margin puts the threshold just beyond the level. With a previous close of 100 and a level
  // of 102 it is 2.00001 percent, which a price of exactly 102 does not reach. That is why the
  // expected times below compare strictly with the level, unlike those of the two price rules.
  const percent = Math.abs(level / previousClose - 1) * 100 + 1e-5
  const isUp = level > previousClose
  const line = { timeframe: '1m', operator: 'crossing_up' }
  // Each case holds the rule's id, its type, its parameters and the expected hit times. The MACD
  // case must stay last, because two tests pick it out with `slice(-1)`.
  const cases: [string, string, object, number[]][] = [
    ['up', 'price_above', { price: level }, beginnings((at) => price(at) >= level)],
    ['down', 'price_below', { price: level }, beginnings((at) => price(at) <= level)],
    [
      'change',
      isUp ? 'change_above' : 'change_below',
      { changePercent: percent },
      beginnings((at) => (isUp ? price(at) > level : price(at) < level)),
    ],
    [
      'rsi',
      'indicator',
      { ...line, indicatorType: 'RSI', indicatorKey: 'rsi14', indicatorParams: { period: 14 }, threshold: 50 },
      closes((index) => rsi![index]! >= 50),
    ],
    [
      'average',
      'indicator',
      { ...line, indicatorType: 'MA', indicatorKey: 'ma20', indicatorParams: { periods: [20] }, subject: 'close' },
      closes((index) => bars[index]!.close >= ma20![index]!),
    ],
    [
      'macd',
      'indicator_cross',
      MACD_CROSS,
      [...closes((i) => dif![i]! > dea![i]!), ...closes((i) => dif![i]! < dea![i]!)].sort((a, b) => a - b),
    ],
  ]
  return {
    rules: cases.map(([id, type, params]) => ruleOf(id, type, { ...params }, { symbol })),
    expected: Object.fromEntries(cases.map(([id, , , times]) => [id, times])),
  }
}

test.each(['BTC/USDT', '600519.SH'])('on %s the hits are those of the served bars, across restarts', async (symbol) => {
  const { rules, expected } = casesOn(symbol)
  const alerts = await openAlerts()
  const { data } = await alerts.sync(rules)
  expect(data.filter(({ lastEvaluatedAt }) => !lastEvaluatedAt)).toEqual([])
  // Each restart makes the evaluator go on from the time up to which it had checked. A gap there
  // would lose hits, and an overlap would double them.
  for (let hour = 1; hour <= 3; hour++) {
    await alerts.tickUntil(START_MS + hour * HOUR_MS)
    await alerts.services.restart()
  }
  // Each case must expect at least one hit, or two empty lists would agree without proving
  // anything.
  expect(Object.keys(expected).filter((id) => expected[id]!.length === 0)).toEqual([])
  expect(await alerts.hitTimes()).toEqual(expected)
})

test('after a stop each rule hits once, at the time when it would have', async () => {
  const { rules, expected } = casesOn('BTC/USDT')
  const alerts = await openAlerts()
  await alerts.sync(rules)
  await alerts.services.stop()
  // The clock moves while the services are down, so the restart finds two days to catch up on.
  // That is within the evaluator's limit of seven; after a stop of eight days, checking would
  // begin a day past START_MS and miss the three hours in which the expected hits lie.
  alerts.services.clock.set({ startMs: START_MS + 2 * DAY_MS })
  await alerts.services.restart()
  await alerts.jumpTo(START_MS + 2 * DAY_MS)
  const firsts = Object.entries(expected).map(([id, times]) => [id, times.slice(0, 1)])
  expect(await alerts.hitTimes()).toEqual(Object.fromEntries(firsts))
})

test('a hit that cannot be stored leaves nothing behind and is found again; a clock set back doubles none', async () => {
  const { rules, expected } = casesOn('BTC/USDT')
  const [hitMs] = expected['macd']!
  const alerts = await openAlerts()
  await alerts.sync(rules.slice(-1))
  await alerts.tickUntil(hitMs! - TICK_MS)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Only the first attempt fails. The evaluator then renews the rule from a tick before the point
  // it had reached, so the next tick finds the crossing again and dates it by the bar's close, not
  // by the time of the second attempt.
  vi.spyOn(alerts.services.operations.events, 'publish').mockImplementationOnce(() => {
    throw new Error('The disk is full.')
  })
  await alerts.tickUntil(hitMs! + TICK_MS)
  expect(await alerts.hitTimes()).toEqual({ macd: [hitMs] })
  // Going back renews the rule at START_MS, so the same crossing is met a second time on the way
  // forward. Neither the hit nor its notification may appear twice.
  await alerts.jumpTo(START_MS)
  await alerts.tickUntil(hitMs! + TICK_MS)
  expect(await alerts.hitTimes()).toEqual({ macd: [hitMs] })
  expect(await alerts.call('/api/v1/notifications/unread-count')).toEqual({ count: 1 })
})

test('a resumed rule says nothing of what happened during its pause', async () => {
  const { rules, expected } = casesOn('BTC/USDT')
  const [missedMs, nextMs] = expected['macd']!
  const alerts = await openAlerts()
  const { data } = await alerts.sync(rules.slice(-1))
  const setEnabled = (enabled: boolean) =>
    alerts.call(`/api/v1/alerts/${data[0]!.id}`, { ruleVersion: 1, enabled }, 'PATCH')
  await setEnabled(false)
  // The first crossing passes while the rule is off. If the rule went on from where it was paused,
  // it would report this one as well.
  await alerts.tickUntil(missedMs! + TICK_MS)
  await setEnabled(true)
  await alerts.tickUntil(nextMs!)
  expect(await alerts.hitTimes()).toEqual({ macd: [nextMs] })
})

test('first check, once, cooldown, expiry and levels that are passed at different times', async () => {
  const endMs = START_MS + 30 * MINUTE_MS
  const price = (atMs: number) => priceAt('BTC/USDT', atMs)
  // The price ten minutes in serves as the level, while a price of 1 lies below the whole market.
  // The rules at 1 therefore show what happens when a condition is already met at the first check:
  // `past` waits for a crossing and stays silent, whereas `greater` hits at once. In `both`, the
  // first condition has long been met, so the hits follow the second.
  const level = price(START_MS + 10 * MINUTE_MS)
  const rises = beginnings((atMs) => price(atMs) >= level, endMs)
  const alerts = await openAlerts()
  await alerts.sync([
    ruleOf('past', 'price_above', { price: 1 }),
    ruleOf('greater', 'price_above', { price: 1, operator: 'greater_than' }),
    ruleOf('once', 'price_above', { price: level, frequency: 'once' }),
    ruleOf('cooling', 'price_above', { price: level, cooldownMs: HOUR_MS }),
    ruleOf('ending', 'price_above', { price: level, expiresAt: rises[0]! - 1 }),
    ruleOf('ended', 'price_above', { price: 1, operator: 'greater_than', expiresAt: START_MS - 1 }),
    ruleOf('both', 'price_above', { conditions: [1, level].map((value) => ({ type: 'price_above', value })) }),
  ])
  await alerts.tickUntil(endMs)
  // With a single rise, `once` and `cooling` would look the same as a rule that hits every time.
  // The cooldown of an hour outlasts the thirty minutes of this test.
  expect(rises.length).toBeGreaterThan(1)
  const first = rises.slice(0, 1)
  expect(await alerts.hitTimes()).toEqual({
    past: [],
    greater: [START_MS],
    once: first,
    cooling: first,
    ending: [],
    ended: [],
    both: rises,
  })
  const ended = (await alerts.rules()).filter(({ enabled }) => !enabled)
  expect(ended.map(({ clientId, status }) => `${clientId} ${status}`)).toEqual([
    'once stopped',
    'ending expired',
    'ended expired',
  ])
})

test('a rule that cannot hit does not claim to be running', async () => {
  const { instruments, day } = market.catalogueAt(START_MS)
  const suspended = instruments.find((instrument) => statusOn(instrument, day) === 'suspended')!
  const young = instruments.find(({ isNewListing }) => isNewListing)!
  // The last day lies at most 29 days ahead, so the jump of 31 days at the end is certain to pass
  // it.
  const contract = instruments.find(({ lastDay, futures }) => futures && lastDay > day && lastDay < day + 30)!
  const alerts = await openAlerts()
  // An average over 500 weeks needs more than nine years of bars, which a new listing cannot have.
  const longAverage = { timeframe: '1w', indicatorType: 'MA', indicatorParams: { periods: [500] }, subject: 'close' }
  const { data } = await alerts.sync([
    ruleOf('suspended', 'price_above', { price: 1e9 }, { symbol: suspended.displaySymbol }),
    ruleOf('young', 'indicator', longAverage, { symbol: young.displaySymbol }),
    ruleOf('drawing', 'drawing', {}),
    ruleOf('contract', 'price_above', { price: 1e9 }, { symbol: contract.displaySymbol }),
  ])
  expect(data.map((rule) => rule.lastEvaluationStatus)).toEqual([
    'stale',
    'warming',
    'pending_capability',
    'ready_unmatched',
  ])
  await alerts.jumpTo(START_MS + 31 * DAY_MS)
  expect((await alerts.rules()).at(-1)).toMatchObject({ status: 'expired', statusReason: 'instrument_expired' })
})

test('each divergence hits once, at the bar from which a chart shows it confirmed', async () => {
  const bars = closedBars('BTC/USDT', END_MS)
  const seen = new Set<string>()
  // The last 240 bars reach back an hour before START_MS. Those first 60 produce no expected hit
  // but fill `seen`, so a divergence confirmed before the rule was armed is not taken for a new
  // one.
  const expected = bars.slice(-240).flatMap(({ endMs }) => {
    const candles = toColumns(bars.filter((bar) => bar.endMs <= endMs))
    const indicatorValues = { RSI: indicatorEngine.calculate('RSI', candles, {}).values }
    const { records } = detectDivergences({ config: { enabledIndicatorTypes: ['RSI'] }, candles, indicatorValues })
    // `endIndex` counts from the same first bar in every cut, so direction and index together
    // identify a divergence from one cut to the next. Several that are confirmed at the same bar
    // give a single time.
    const known = seen.size
    for (const record of records) if (record.confirmation === 'confirmed') seen.add(record.direction + record.endIndex)
    return seen.size > known && endMs > START_MS ? [endMs] : []
  })
  const alerts = await openAlerts()
  const types = ['bullish', 'bearish', 'hidden_bullish', 'hidden_bearish']
  await alerts.sync([
    ruleOf('rsi', 'indicator_divergence', { timeframe: '1m', divergenceConfig: { indicator: 'rsi', types } }),
  ])
  await alerts.tickUntil(END_MS)
  expect(expected.length).toBeGreaterThan(0)
  expect(await alerts.hitTimes()).toEqual({ rsi: expected })
})

test('a strategy hits where its orders fill, and a broken one troubles no other', async () => {
  // An order given on one bar fills at the open of the next. The bar that opens at minute 0 enters
  // at minute 1, the one at minute 2 closes at minute 3, and the one at minute 5 enters at minute
  // 6. The next close would fill at minute 8, after the test has ended.
  const scriptCode = `//@version=5
strategy("Clock")
if time % 300000 == 0
    strategy.entry("L", strategy.long, qty = 1)
if time % 300000 == 120000
    strategy.close("L")`
  const alerts = await openAlerts()
  // The broken rule comes first, so an error that ended the round would also silence the two after
  // it.
  await alerts.sync([
    ruleOf('broken', 'script', { timeframe: '1m', scriptCode: 'strategy(' }),
    ruleOf('entries', 'script', { timeframe: '1m', scriptCode, triggerSources: ['strategy_entry'] }),
    ruleOf('both', 'script', { timeframe: '1m', scriptCode }),
  ])
  await alerts.tickUntil(START_MS + 7 * MINUTE_MS)
  const minutes = (...counts: number[]) => counts.map((count) => START_MS + count * MINUTE_MS)
  expect(await alerts.hitTimes()).toEqual({ broken: [], entries: minutes(1, 6), both: minutes(1, 3, 6) })
  // The bar that closes at minute 2 opened at minute 1, and its open is the price at which the
  // first entry fills.
  expect((await alerts.hits())[0]).toMatchObject({
    currentValue: closedBars('BTC/USDT', START_MS + 2 * MINUTE_MS).at(-1)!.open,
    source: 'strategy_entry',
    direction: 'long',
  })
  expect((await alerts.rules())[0]!.lastEvaluationStatus).toBe('error')
})

test('an endless script fails, and then leaves the thread to the others for a while', async () => {
  const scriptCode = `//@version=5
strategy("Endless")
x = 0
for i = 1 to 900000
    for j = 1 to 900000
        x += 1`
  const runs = vi.spyOn(StrategyThread.prototype, 'run').mockImplementation(async (_, request) => {
    // The thread would compute for ten seconds. Here each look at the clock finds that another one has passed.
    let nowMs = 0
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (nowMs += 1000))
    try {
      return findFills(request)
    } finally {
      // Restored even when the script fails, or code outside the script would go on seeing a clock
      // that leaps a second at each look.
      clock.mockRestore()
    }
  })
  const alerts = await openAlerts()
  await alerts.sync([ruleOf('endless', 'script', { timeframe: '1m', scriptCode })])
  await alerts.tickUntil(START_MS + 3 * MINUTE_MS)
  expect((await alerts.rules())[0]!.lastEvaluationStatus).toBe('error')
  // Two more bars close after the first failure, yet the script is not started again.
  expect(runs).toHaveBeenCalledOnce()
})

test.each([
  { name: 'live', steps: 1 },
  { name: 'caught up in one go', steps: 0 },
])('over an ex-date, an alert on an average sees no fall, $name', async ({ steps }) => {
  const symbol = '000001.SZ'
  const instrument = instrumentOf(symbol)
  const [{ openingMs }] = market.exDates(instrument, Date.parse('2026-12-01T00:00:00Z')).slice(-1) as [ExDate]
  // Counted back from an opening at 09:30, 18.7 hours give 14:48 on the day before. For the first
  // minutes after the opening, the average over 20 bars still includes bars from before the
  // ex-date, which is where unadjusted prices would show a false fall.
  const [fromMs, untilMs] = [openingMs - 18.7 * HOUR_MS, openingMs + 20 * MINUTE_MS]
  // Forward-adjusted like the bars in `Feed.closedBars`, so that both sides see the same series.
  const { bars } = market.bars(instrument, { interval: '1m', nowMs: untilMs, limit: 1400, adjustment: 'qfq' })
  const closed = bars.filter(({ isFinal }) => isFinal)
  const { ma20 } = indicatorEngine.calculate('MA', toColumns(closed), { periods: [20] }).values
  const isBelow = (index: number) => closed[index]!.close <= ma20![index]!
  const crossings = closed
    .filter(({ endMs }, index) => endMs > fromMs && isBelow(index) && !isBelow(index - 1))
    .map(({ endMs }) => endMs)
  // In traded prices, the first minute lies far below the average of the evening before.
  expect(crossings).not.toContain(openingMs + MINUTE_MS)

  const alerts = await openAlerts(fromMs)
  const params = { indicatorType: 'MA', indicatorKey: 'ma20', indicatorParams: { periods: [20] }, subject: 'close' }
  await alerts.sync([
    ruleOf('below', 'indicator', { timeframe: '1m', operator: 'crossing_down', ...params }, { symbol }),
  ])
  // Live, the clock stops at each bar's close. Otherwise this loop is empty and the jump below
  // covers the whole span at once, in which case a rule reports just its first crossing, as it
  // does after a stop.
  for (const { endMs } of steps ? closed.filter((bar) => bar.endMs > fromMs) : []) await alerts.jumpTo(endMs)
  await alerts.jumpTo(untilMs)
  const expected = steps ? crossings : crossings.slice(0, 1)
  expect(await alerts.hitTimes()).toEqual({ below: expected })
})
