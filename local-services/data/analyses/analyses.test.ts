/*
 * Starts the data service at a chosen time and checks its pattern, Wyckoff and resonance answers
 * over its routes. Where a page can compute the same thing, the test fetches the bars from the
 * same service, runs the shared analysis code on them and expects equal results. The other tests
 * fix replies for odd timeframes, short histories, clashing symbols and bad fields. Request bodies
 * start from the two constants for a good request, and each case spreads its changes over them.
 */
import { describe, expect, test } from 'vitest'
import { recognizePatterns } from '#analysis/patterns/recognizePatterns.ts'
import { computeResonanceValues, computeResonanceVotes } from '#analysis/resonance/computeResonanceVotes.ts'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { beijing, COIN, market, SHARE, startDataService } from '#local-services/data/dataService.testing.ts'
import { buildDefaultMountedIndicators } from '#packages/core/analysis/resonance.ts'
import { resonanceVerdict } from '#packages/core/analysis/resonanceVerdict.ts'
import type { WyckoffEvent, WyckoffResult } from '#packages/core/analysis/wyckoff.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { PatternRecognitionResult, ResonanceReply, TimeframeVote } from '#packages/core/wire/analyses.ts'
import type { BarV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES, type Failure } from '#packages/core/wire/dataRoutes.ts'

const MORNING_MS = beijing('03-03 10:00:07')
/**
 * The three series differ in instrument, timeframe and time of day: a daily bar during the morning
 * session, five-minute bars in the midday break, and hourly bars of a coin.
 */
const SERIES = [
  { name: 'a share in the morning', instrumentId: SHARE, timeframe: '1d', nowMs: MORNING_MS },
  { name: 'a share over lunch', instrumentId: SHARE, timeframe: '5m', nowMs: beijing('03-03 12:10:00') },
  { name: 'a coin', instrumentId: COIN, timeframe: '1h', nowMs: MORNING_MS },
] as const
/**
 * The instrument listed last has the shortest history, which the cases for insufficient history
 * rely on. Sorting a copy leaves the catalogue's own order alone.
 */
const NEWEST = market.catalogueAt(MORNING_MS).instruments.toSorted((a, b) => b.listedDay - a.listedDay)[0]!.instrumentId
/**
 * The symbol is only a label here. The instrument is looked up by its id.
 */
const PATTERNS = { symbol: 'x', instrumentId: SHARE, timeframe: '1d', adjustment: 'qfq', lookback: 500 }
const RESONANCE = { items: [{ symbol: 'x', instrumentId: SHARE }], timeframes: ['1d'] }

/**
 * Renames the start time to the field that the columns expect and drops what the analysis does not
 * take, such as the bar's state.
 */
const columnsOf = (bars: BarV3[]) =>
  toBarColumns(
    bars.map(({ start_ms, open, high, low, close, volume }) => ({ time: start_ms, open, high, low, close, volume })),
  )

describe('patterns', () => {
  test.each(SERIES)(
    'of $name equal those that a page finds on the closed bars',
    async ({ nowMs, instrumentId, timeframe }) => {
      const service = await startDataService(nowMs)
      const body = { ...PATTERNS, instrumentId, timeframe }
      const reply = await service.read<PatternRecognitionResult>(DATA_ROUTES.patterns, { body })
      const { bars } = await service.bars(instrumentId, timeframe, { limit: 1000 })
      // The service drops the forming bar before it looks for patterns, so the page's side has to
      // do the same or the two could differ at the newest bar.
      const own = recognizePatterns(columnsOf(bars.filter(({ state }) => state !== 'forming')), { lookback: 500 })
      // Each side counts indexes in its own bars.
      const candles = reply.candles.map((signal) => ({ ...signal, endIndex: expect.any(Number) }))
      // The candle signals are compared without their end index, because the two sides load
      // different numbers of bars. The structures must match in full.
      expect(own).toEqual({ status: 'ok', asOf: reply.asOf, structures: reply.structures, candles })
      // Two empty results would be equal too, so this makes sure that there was something to
      // compare.
      expect(reply.structures.length + candles.length).toBeGreaterThan(3)
    },
  )

  // The name "constructor" exists on every plain object through its prototype, so a careless
  // lookup would take it for a known timeframe. It must be answered just like "3m".
  test.each([
    [{ timeframe: '3m' }, { unsupported: true }],
    [{ timeframe: 'constructor' }, { unsupported: true }],
    [{ instrumentId: NEWEST, timeframe: '1mo' }, { error: 'insufficient_history' }],
  ])('with %j answer %j', async (change, reply) => {
    const service = await startDataService()
    // Both routes read their bars through the same function, but each decides for itself when the
    // history is too short. That is why every case asks both.
    expect(await service.read(DATA_ROUTES.patterns, { body: { ...PATTERNS, ...change } })).toEqual(reply)
    expect(await service.read(DATA_ROUTES.wyckoff, { body: { ...PATTERNS, ...change } })).toEqual(reply)
  })
})

test.each(SERIES)(
  'the Wyckoff events of $name stand at the extremes of closed bars',
  async ({ nowMs, instrumentId, timeframe }) => {
    const service = await startDataService(nowMs)
    const { structures } = await service.read<WyckoffResult>(DATA_ROUTES.wyckoff, {
      body: { ...PATTERNS, instrumentId, timeframe },
    })
    const { bars } = await service.bars(instrumentId, timeframe, { limit: 1000 })
    // An event is real if a closed bar starts at its time and has its price as the exact high or
    // low.
    const isReal = ({ t, p }: WyckoffEvent) =>
      bars.some((bar) => bar.start_ms === t && bar.state !== 'forming' && [bar.high, bar.low].includes(p))
    const events = structures.flatMap((structure) => structure.events)
    // Without any events the next check would pass on an empty list.
    expect(events.length).toBeGreaterThan(0)
    // Comparing the leftovers with an empty list makes a failure print the events that are wrong.
    expect(events.filter((event) => !isReal(event))).toEqual([])
  },
)

describe('resonance', () => {
  test.each(SERIES)('of $name equals a page’s own vote', async ({ nowMs, instrumentId, timeframe }) => {
    const service = await startDataService(nowMs)
    // The forming bar stays in here, unlike for the patterns, because the service votes on the
    // newest bar even before it closes.
    const candles = columnsOf((await service.bars(instrumentId, timeframe, { limit: 300 })).bars)
    const defaults = buildDefaultMountedIndicators()
    // The first round names no indicators, so the service must fall back to the defaults. The
    // second sends the same defaults with each one enabled.
    for (const mountedIndicators of [undefined, defaults.map((mounted) => ({ ...mounted, enabled: true }))]) {
      const body = { items: [{ symbol: 'x', instrumentId }], timeframes: [timeframe], mountedIndicators }
      const { results } = await service.read<ResonanceReply>(DATA_ROUTES.resonance, { body })

      const config = { enabled: true, threshold: 0.7, mountedIndicators: mountedIndicators ?? defaults }
      // The page's side goes through the indicator engine while the service calls the calculators
      // directly, so this also checks that both paths give the same values.
      const indicatorValues = computeResonanceValues(config, (type, params) =>
        indicatorEngine.calculate(type, candles, params),
      )
      const own = computeResonanceVotes({ config, candles, indicatorValues }).bars.at(-1)!
      expect(results['x']!.timeframes[timeframe]).toMatchObject({
        indicatorCounts: { bullish: own.longVotes, bearish: own.shortVotes, neutral: own.neutralVotes },
        signal: { bull: 'bullish', bear: 'bearish', mixed: 'neutral' }[own.state],
        close: candles.close.at(-1),
      })
    }
  })

  // RSI and MFI stay between 0 and 100. A long threshold of -1 is therefore passed on every bar,
  // and thresholds of 101 are never reached, which makes each voter's side certain whatever the
  // prices are.
  const long = { type: 'RSI', ruleOverrides: { longThreshold: -1 } }
  const short = { type: 'MFI', ruleOverrides: { longThreshold: 101, shortThreshold: 101 } }
  // With three short votes and one long, the score is 50 + 50 * (1 - 3) / 4 = 25, and three of
  // four is enough for a signal. Two of three is not, so that case stays neutral although its
  // score rounds to 67. A type mounted twice votes twice.
  test.each([
    { voters: [long, long], signal: 'bullish', score: 100, confluence: 'high' },
    { voters: [short, short, short, long], signal: 'bearish', score: 25, confluence: 'medium' },
    { voters: [long, long, short], signal: 'neutral', score: 67, confluence: 'low' },
    { voters: [], signal: 'neutral', score: 50, confluence: 'low' },
  ])('grades a score of $score as $signal and $confluence', async ({ voters, ...grade }) => {
    const service = await startDataService()
    const body = { ...RESONANCE, mountedIndicators: voters }
    const { results } = await service.read<ResonanceReply>(DATA_ROUTES.resonance, { body })
    expect(results['x']!.timeframes['1d']).toMatchObject(grade)
  })

  test('answers under each symbol as it was sent, and fails only what it cannot vote on', async () => {
    const service = await startDataService()
    // The first two symbols are names that plain objects treat specially, so they would get lost
    // or clash if the results were built by simple assignment. "twice" stands for two different
    // instruments.
    const items = [
      ['__proto__', SHARE],
      ['constructor', 'nothing'],
      ['new', NEWEST],
      ['twice', SHARE],
      ['twice', COIN],
    ]
    // The second timeframe is not a bar interval, so each symbol also shows which failure wins
    // when several apply.
    const body = {
      items: items.map(([symbol, instrumentId]) => ({ symbol, instrumentId })),
      timeframes: ['1w', '__proto__'],
      mountedIndicators: [long],
    }
    const { results } = await service.read<ResonanceReply>(DATA_ROUTES.resonance, { body })
    // Reduces each entry to its signal, or keeps the whole entry if it holds a failure.
    const outcomes = Object.entries(results).map(([symbol, { timeframes, verdict }]) => [
      symbol,
      verdict,
      ...Object.values(timeframes).map((entry) => (entry as Partial<TimeframeVote>).signal ?? entry),
    ])
    // A symbol that is unknown or ambiguous fails on both timeframes with that reason, even on the
    // unsupported one. The first symbol keeps its verdict, because a failed timeframe does not
    // count against it.
    expect(outcomes).toEqual([
      ['__proto__', 'bullish-strong', 'bullish', { unsupported: true }],
      ['constructor', 'unknown', { error: 'not_found' }, { error: 'not_found' }],
      ['new', 'unknown', { error: 'insufficient_history' }, { unsupported: true }],
      ['twice', 'unknown', { error: 'ambiguous_symbol' }, { error: 'ambiguous_symbol' }],
    ])
  })

  // A neutral beside two bullish signals only weakens the verdict, but one bearish signal against
  // three bullish makes it mixed.
  test.each([
    [['bearish', 'bearish'], 'bearish-strong'],
    [['bullish', 'bullish', 'neutral'], 'bullish'],
    [['bullish', 'neutral'], 'mixed'],
    [['bullish', 'bullish', 'bullish', 'bearish'], 'mixed'],
  ] as const)('sums up %j as %s', (signals, verdict) => {
    // The score is the same throughout, so only the signals can make the difference.
    expect(resonanceVerdict(signals.map((signal) => ({ signal, score: 50 }))).verdict).toBe(verdict)
  })
})

// The last column is a text that the error message must contain, mostly the name of the field at
// fault. The threshold "0.7" is refused because it is a string: numbers are not converted.
test.each([
  ['patterns', { lookback: 2001 }, 400, 'lookback'],
  ['patterns', { adjustment: 'sideways' }, 400, 'adjustment'],
  ['patterns', { instrumentId: 'nothing' }, 404, 'nothing'],
  ['resonance', { items: Array(101).fill(RESONANCE.items[0]) }, 400, 'items'],
  ['resonance', { items: [{ symbol: 7 }] }, 400, 'items[0].symbol'],
  ['resonance', { timeframes: Array(9).fill('1d') }, 400, 'timeframes'],
  ['resonance', { threshold: '0.7' }, 400, 'threshold'],
  ['resonance', { mountedIndicators: [{ type: 'MA', ruleOverrides: { fastPeriod: 'x' } }] }, 400, 'ruleOverrides'],
] as const)('%s refuses a bad request (%#)', async (route, change, status, field) => {
  const service = await startDataService()
  // One body serves both routes, since each reads only its own fields. The change comes last so
  // that it replaces the good value.
  const response = await service.ask(DATA_ROUTES[route], { body: { ...PATTERNS, ...RESONANCE, ...change } })
  expect(response.status).toBe(status)
  expect(((await response.json()) as Failure).error.message).toContain(field)
})

// The body is the good one from above, which leaves the token as the reason for the refusal.
test.each(['patterns', 'resonance'] as const)('%s needs a token', async (route) => {
  const service = await startDataService()
  const response = await service.ask(DATA_ROUTES[route], { body: { ...PATTERNS, ...RESONANCE }, token: null })
  expect(response.status).toBe(401)
})
