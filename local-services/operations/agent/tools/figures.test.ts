/*
 * Asks the agent questions in plain words and checks the figures of its answers, mostly against
 * what the data routes give for the same instrument at the same moment. The tests share one set of
 * services, a clock that stands still and one registered agent, whose saved script and watchlist
 * outlast a single test. Those that need a clean watchlist or settings of their own take another
 * user. Answers are checked at three places: the text, the evidence behind it and the blocks shown
 * with it.
 */
import { afterAll, expect, test } from 'vitest'
import { AgentClient, CHART_DISPLAY, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { answerBlockToTable } from '#agent/answers/turns/answerBlockToTable.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { AgentChartContext } from '#packages/core/agent/AgentChartContext.ts'
import type { AnswerTableData } from '#packages/core/agent/blocks/answerData.ts'
import type { EvidenceKind, EvidenceOf } from '#packages/core/agent/evidence/analysisEvidence.ts'
import { RESEARCH_EVIDENCE_FIELDS } from '#packages/core/agent/evidenceChecks.ts'
import { toolTextKey } from '#packages/core/agent/toolTexts.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { EntryData, TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import type { WyckoffResult } from '#packages/core/analysis/wyckoff.ts'
import type { PatternRecognitionResult } from '#packages/core/wire/analyses.ts'
import type { MarketOverviewReply } from '#packages/core/wire/marketBoards.ts'
import type { BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES, type Success } from '#packages/core/wire/dataRoutes.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { QuoteSnapshotResponseV3 } from '#packages/core/wire/quotes.ts'
import type { ReferenceReply } from '#packages/core/wire/reference.ts'
import { alertsTopic } from '#local-services/operations/agent/answerer/member/alertsTopic.ts'
import { analysesTopic } from '#local-services/operations/agent/answerer/analyses/analysesTopic.ts'
import { helpTopic } from '#local-services/operations/agent/answerer/help/helpTopic.ts'
import { hoursTopic, profileTopic } from '#local-services/operations/agent/answerer/instrument/instrumentFacts.ts'
import {
  greetingTopic,
  holdingsTopic,
  reviewTopic,
  scriptsTopic,
  trainingTopic,
} from '#local-services/operations/agent/answerer/member/memberTopics.ts'
import { TOPICS } from '#local-services/operations/agent/answerer/topics.ts'
import { AGENT_TOOLS } from './agentTools.ts'

/**
 * Opened once for the whole file, at the top level, because the clock, the member and the script
 * below must be ready before the first test.
 */
const services = await TestServices.open()
// A Thursday morning. Two questions about a living market would get different figures.
services.clock.set({ startMs: Date.parse('2026-12-24T10:31:07+08:00'), speed: 0 })
/**
 * The token of this member also authorizes the direct reads in readData.
 */
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

// Saves one strategy for the shared agent. It goes long after a rising bar and closes after any
// other, so it trades often enough to pass the limit of 500 trades tested further down. It is also
// what "my strategy" means there.
await services.call(OPERATIONS_ROUTES.scriptsSync, {
  token: agent.token,
  body: {
    scripts: [
      {
        localId: 'rising',
        title: 'Rising',
        description: '',
        code: 'strategy("Rising")\nif close > open\n    strategy.entry("L", strategy.long)\nelse\n    strategy.close("L")',
        kind: 'strategy',
        language: 'pine',
        tags: [],
        updatedAt: '2026-12-24T00:00:00Z',
      },
    ],
    deletedCloudIds: [],
  },
})

/**
 * The catalogue's id of 600519.SH. Questions use the symbol, and the data routes want the id.
 */
const SHARE = 'cn.stock.sse.600519'

/**
 * Reads a data route past the agent, to have something to compare with. A body makes it a POST.
 * The type argument is taken on trust: nothing checks the reply's shape or its status.
 */
async function readData<Reply>(path: string, body?: object): Promise<Reply> {
  const response = await fetch(services.dataOrigin + path, {
    method: body ? 'POST' : 'GET',
    headers: { Authorization: `Bearer ${agent.token}` },
    ...(body && { body: JSON.stringify(body) }),
  })
  return (await response.json()) as Reply
}

/**
 * Gives the first evidence of a kind. If the turn has none the result is undefined in spite of its
 * type, and the test then fails where it reads a field.
 */
function evidenceOf<Kind extends EvidenceKind>(turn: Turn, kind: Kind): EvidenceOf<Kind> {
  return turn.analysisEvidence!.find((item) => item.kind === kind) as unknown as EvidenceOf<Kind>
}

test('a price is that of the quotes, in the text, in its evidence and on its card', async () => {
  const turn = await agent.answer(question({ question: 'What is the price of 600519.SH?' }))
  const { quotes } = await readData<QuoteSnapshotResponseV3>(DATA_ROUTES.quotes, { instrumentIds: [SHARE] })
  const { last, open, high, low, previousClose } = quotes[0]!
  const [row] = evidenceOf(turn, 'realtime_quote').quotes
  // The change is computed anew from the close before: a last price of 105 after 100 must give 5.
  // closeTo allows for the rounding of floating point numbers.
  expect(row).toMatchObject({ last, open, high, low, changePct: expect.closeTo(100 * (last! / previousClose! - 1), 6) })
  // The text rounds to two decimals, the evidence and the card keep the number as it is.
  expect(turn.answer.interpretation).toContain(`is at ${last!.toFixed(2)}`)
  // Rows of this card are pairs of a name and a value, which makes an object of them easy to
  // match.
  const card = Object.fromEntries(answerBlockToTable(turn.answerBlocks![0]!).rows)
  expect(card).toMatchObject({ last, open, high, low, prevClose: previousClose })
})

// A future is measured from its settlement, so two differently worded questions must arrive at the
// same percentage.
test("a future's day has the change of its quote, from the settlement", async () => {
  const context = chartOf(services, 'RB9999.SHF')
  const ask = (asked: string) => agent.answer(question({ question: asked, context }))
  const quoted = await ask('What is the price?')
  // Takes the figure without its sign. The minus in the pattern is the typographic one that the
  // answers use, not a hyphen.
  const [, percent] = /[+−]([\d.]+%) on the day/.exec(quoted.answer.interpretation)!
  expect((await ask('How did it do today?')).answer.interpretation).toContain(` ${percent} to `)
  const card = new Map(answerBlockToTable(quoted.answerBlocks![0]!).rows.map(([name, value]) => [name, Number(value)]))
  // The card has to agree with itself: the last price less the change is the price that the change
  // is counted from.
  expect(card.get('prevClose')).toBeCloseTo(card.get('last')! - card.get('change')!, 6)
})

// The ratio sets today's volume against what is usual by this time of day, not against whole days.
test('the volume ratio of a watched share is that of this morning, and a suspended one has none', async () => {
  for (const symbol of ['600519.SH', '600666.SH'])
    await services.call(OPERATIONS_ROUTES.watchlist, {
      token: agent.token,
      body: { symbol, stockName: symbol, stockMarket: 'SH', stockType: 'stock' },
    })
  const turn = await agent.answer(question({ question: 'Check my watchlist' }))
  // Six daily bars are today's and the five before it. They are unadjusted, so the volumes are
  // those that were traded.
  const query = new URLSearchParams({
    instrument_id: SHARE,
    interval: '1d',
    adjustment: 'raw',
    prepost: 'false',
    limit: '6',
  })
  const { bars } = await readData<BarsResponseV3>(`${DATA_ROUTES.bars}?${query.toString()}`)
  // The bars come oldest first. Reversed, the first is today's unfinished one, which must stay out
  // of the average.
  const [today, ...before] = bars.map(({ volume }) => volume).toReversed()
  const usual = before.reduce((sum, volume) => sum + volume, 0) / before.length
  const { rows } = answerBlockToTable(turn.answerBlocks![0]!)
  // After 61 of the day's 240 minutes.
  expect(rows.map((row) => row.at(-1))).toEqual([expect.closeTo(today! / (usual * (61 / 240)), 1), null])
})

// A move too small for two decimals must not be counted as a rise or a fall beside a figure of
// 0.00%. Another user is asked so that the coin is alone on the watchlist, and the replay's cutoff
// fixes the moment.
test('a watched coin that shows 0.00% has neither risen nor fallen', async () => {
  const user = await agent.other()
  const body = { symbol: 'BTC/USDT', stockName: 'Bitcoin', stockMarket: 'FX', stockType: 'crypto' }
  await services.call(OPERATIONS_ROUTES.watchlist, { token: user.token, body })
  const context = chartOf(services, 'BTC/USDT', { replayCutoffMs: Date.parse('2026-12-21T09:37:00Z') })
  const { answer } = await user.answer(question({ question: 'Check my watchlist', context }))
  expect(answer.interpretation).toContain('0 rose and 0 fell. The largest moves: Bitcoin 0.00%')
})

// Covers a replay with forward adjusted bars, a chart with backward adjusted ones, and long spans
// on raw bars. In each the price told has to fit the bars it is set beside.
test('beside adjusted bars, the present price is in their terms, and no payout is a loss', async () => {
  const atMs = Date.parse('2026-05-08T15:00+08:00')
  // Returns just the text of an answer, as the expectations below are about its wording and
  // figures.
  const told = async (text: string, context: AgentChartContext, fields: Partial<TurnRequest> = {}) => {
    const { answer } = await agent.answer(question({ question: text, context, ...fields }))
    return answer.interpretation
  }
  // The visible end and the cutoff are the same moment, the close of that day, so nothing later
  // can enter the answers.
  const replay = chartOf(services, '000064.SZ', { adjustment: 'qfq', visibleToMs: atMs, replayCutoffMs: atMs })
  const back = chartOf(services, '600519.SH', { adjustment: 'hfq', visibleToMs: services.clock.now() })
  // The last close is taken from the agent's own answer about the chart, and is thus in backward
  // adjusted terms.
  const [, close] = / to ([\d.]+) over /.exec(await told('How does the chart stand?', back))!
  // A line drawn at exactly that price. Its distance must be 0.00% below, which fails if the
  // present price is left as traded while the line is adjusted.
  const drawing = { points: [{ price: Number(close) }] }
  const data: EntryData = { kind: 'chart_object', object: 'drawing', instrumentId: SHARE, drawing }
  const entry = { scene: 'chart.drawing', intent: 'distance', dispatch: 'fill' as const, data }
  const raw = chartOf(services, '000064.SZ', { adjustment: 'raw' })
  // The year and the month are each asked on raw and on adjusted bars, and the expected figures
  // are the same for both. A fall that came from a payout would show as a difference between the
  // two.
  expect({
    replayed: await told('What is the latest price?', replay),
    bars: await told('How does the chart stand?', replay),
    limits: await told('What are the limit prices?', replay),
    costs: await told('What did the holders pay?', replay),
    book: await told('How does the order book look?', replay),
    fromLine: await told('How far is it?', back, { entry }),
    year: await told('How much did it move this year?', raw),
    yearAdjusted: await told('How much did it move this year?', { ...raw, adjustment: 'qfq' }),
    month: await told('Which month fell the most?', raw),
    monthAdjusted: await told('Which month fell the most?', { ...raw, adjustment: 'qfq' }),
  }).toEqual({
    replayed: expect.stringContaining(' 2.38, +4.33%') as string,
    bars: expect.stringContaining(' to 2.38 over ') as string,
    limits: expect.stringContaining(' 2.51 (+5.43%') as string,
    costs: expect.stringContaining(' average cost is 2.33 ') as string,
    book: expect.stringContaining('Those on the chart are adjusted.') as string,
    fromLine: expect.stringContaining('(0.00%)') as string,
    year: expect.stringContaining('fell 0.32% to 2.18') as string,
    yearAdjusted: expect.stringContaining('fell 0.32% to 2.18') as string,
    month: expect.stringContaining(': −32.73% (2023-01-01') as string,
    monthAdjusted: expect.stringContaining(': −32.73% (2023-01-01') as string,
  })
})

// A price read off an adjusted chart may lie far from what is traded, and an alert set there would
// fire at the wrong time or not at all.
test('an alert waits for prices as they are traded now, however the chart shows them', async () => {
  // Collects the prices of the alerts that the turn proposes. Actions without a proposal or a
  // price add nothing, so an answer without an alert gives an empty list.
  const alertsOf = async (text: string, context: AgentChartContext) => {
    const turn = await agent.answer(question({ question: text, context, origin: 'typed', chartDisplay: CHART_DISPLAY }))
    return turnActions(turn).flatMap(({ alertProposal }) => alertProposal?.price ?? [])
  }
  const atMs = Date.parse('2026-05-08T15:00+08:00')
  // The support is the same level in all three adjustments, so the alert must be at 2.18 each
  // time. The adjustment is passed as a message to tell which one failed.
  for (const adjustment of ['qfq', 'raw', 'hfq'] as const) {
    const replay = chartOf(services, '000064.SZ', { adjustment, visibleToMs: atMs, replayCutoffMs: atMs })
    expect(await alertsOf('Alert me at the support', replay), adjustment).toEqual([2.18])
  }
  const back = chartOf(services, '600519.SH', { adjustment: 'hfq' })
  const [price] = await alertsOf('Draw a line at 2000 and alert me there', back)
  // The line is at 2000 in the chart's backward adjusted terms. An alert below 1800 shows that the
  // price was converted and not copied from the question.
  expect(price).toBeLessThan(1800)
})

test('results are those of the company’s accounts', async () => {
  const turn = await agent.answer(question({ question: 'What were the latest earnings of 600519.SH?' }))
  const { data } = await readData<Success<ReferenceReply>>(`${DATA_ROUTES.reference}/income?ts_code=600519.SH&limit=5`)
  // The accounts come newest first, so the first row is the one that the evidence has to describe.
  const [latest] = data.rows
  // Both metrics are compared with the raw columns of that row, under the names the evidence gives
  // them. Others may stand beside them.
  expect(turn.researchResults![0]!.companyFinancialEvidence).toMatchObject({
    reportPeriod: '2026Q3',
    reportCurrency: 'CNY',
    metrics: expect.arrayContaining([
      expect.objectContaining({ key: 'netIncome', value: latest!['n_income'] }),
      expect.objectContaining({ key: 'earningsPerShare', value: latest!['basic_eps'] }),
    ]),
  })
  const { rows } = answerBlockToTable(turn.answerBlocks![0]!)
  // The whole column of revenues is compared, which also fixes the number of periods and their
  // order.
  expect(rows.map(([, revenue]) => revenue)).toEqual(data.rows.map((row) => row['revenue']))
})

// One question about two things gives two blocks, and their order follows the question: breadth
// first, then the boards.
test('breadth and boards are those of the market overview', async () => {
  const turn = await agent.answer(question({ question: 'How is the market today, and which industries gain?' }))
  const overview = await readData<MarketOverviewReply>(`${DATA_ROUTES.marketOverview}?market=CN&lang=en`)
  const [breadth, boards] = turn.answerBlocks!.map((block) => answerBlockToTable(block).rows)
  // Other rows may stand beside these three.
  expect(breadth).toEqual(
    expect.arrayContaining([
      ['up', overview.breadth.rise],
      ['down', overview.breadth.fall],
      ['flat', overview.breadth.flat],
    ]),
  )
  // Both sides are rounded to two decimals before they are compared, so a difference further down
  // doesn't matter. The order of the boards does.
  const changesOf = (changes: number[]) => changes.map((change) => change.toFixed(2))
  expect(changesOf(boards!.map(([, change]) => change as number))).toEqual(
    changesOf(overview.industries.map(({ change_pct: change }) => change)),
  )
})

// Mixes a mainland share, an American one and a coin, which differ in trading days and in
// currency.
test('instruments are compared on the days that they share, in whatever market', async () => {
  const turn = await agent.answer(question({ question: 'Compare 600519.SH, AAPL and BTC' }))
  const { rows, benchmarkInstrumentId, scopeNote } = evidenceOf(turn, 'symbol_comparison')
  expect(rows).toHaveLength(3)
  // The first instrument is the benchmark, so its strength is its own growth divided by itself,
  // exactly 1.
  expect(rows[0]).toMatchObject({ instrumentId: benchmarkInstrumentId, relativeStrength: 1 })
  expect(scopeNote).toContain('currency')
  // The second block is the growth chart. As a table it has one column for the day and one for
  // each of the three instruments.
  const { header, rows: days } = answerBlockToTable(turn.answerBlocks![1]!)
  expect(header).toHaveLength(4)
  // The coin trades at weekends and the shares don't, so a Saturday or Sunday here would mean that
  // days weren't shared. The weekday is taken in UTC, to not depend on the machine's time zone.
  expect(days.every(([date]) => ![0, 6].includes(new Date(date as string).getUTCDay()))).toBe(true)
})

// The tool must tell what the service finds and compute nothing of its own. Two analyses in one
// question give two pieces of evidence, in the order asked.
test('patterns and trading ranges are those that the data service finds', async () => {
  const context = chartOf(services, '600519.SH')
  const turn = await agent.answer(question({ question: 'Which patterns are there? What does Wyckoff say?', context }))
  const [patterns, wyckoff] = turn.analysisEvidence as unknown as EvidenceOf<'reference'>[]
  // Has to name the same series and the same number of bars as the tool reads, or the service
  // would find other structures.
  const body = { symbol: '', instrumentId: SHARE, timeframe: '1d', adjustment: 'raw', lookback: 500 }
  const found = await readData<PatternRecognitionResult>(DATA_ROUTES.patterns, body)
  const targets = patterns!.sections[0]!.rows.map((row) => row[4]).filter((target) => target !== null)
  // As exact as the share is quoted.
  const foundTargets = found.structures.map(({ levels }) => Number(levels.target.toFixed(2)))
  // The tool may show fewer patterns than the service finds, so each shown target must be among
  // the found ones and not the other way round.
  expect(foundTargets).toEqual(expect.arrayContaining(targets))
  // An empty list would satisfy the check above, so this one makes sure that there was something
  // to compare.
  expect(targets.length).toBeGreaterThan(0)
  const { structures } = await readData<WyckoffResult>(DATA_ROUTES.wyckoff, body)
  // The prices of the range are picked by the ending of their keys, in the order resistance,
  // support. The pair below has to match in that order.
  const edges = wyckoff!.sections[0]!.metrics.flatMap(({ key, value }) => (key.endsWith('_price') ? value : []))
  expect(structures.map(({ range }) => [range.resistance, range.support])).toContainEqual(edges)
})

// Three sources meet here: the tool's defaults, the member's stored settings and the words of the
// question, of which the last wins.
test('a strategy is tested as the studio would, unless the question says how', async () => {
  const member = await agent.other()
  // The fields listed as explicit are those that the member has set. Another user is used so that
  // these settings don't reach the other backtests in this file.
  const stored = {
    backtestConfig: { initialCapital: 50_000, commission: 0.002 },
    explicitBacktestConfigFields: ['initialCapital', 'commission'],
    tradeDirection: 'long_only',
    backtestComputeRange: '1y',
  }
  // The sync route wants each store wrapped in an object with data.
  const stores = Object.fromEntries(Object.entries(stored).map(([key, data]) => [key, { data }]))
  await services.call(OPERATIONS_ROUTES.sync, { token: member.token, body: { stores } })
  const configOf = async (asked: string) => {
    const turn = await member.answer(question({ question: asked, context: chartOf(services, '600519.SH') }))
    const { config, dataRange } = evidenceOf(turn, 'strategy_backtest')
    // A year has fewer than 260 trading days, so the number of bars tells whether the stored range
    // of one year was kept.
    return { ...config, isYear: dataRange.bars < 260 }
  }
  // The stored commission is a fraction and the evidence has a percentage: 0.002 becomes 0.2.
  const own = { initialCapital: 50_000, commissionPct: 0.2, isYear: true }
  expect(await configOf('Backtest MACD')).toMatchObject({ ...own, tradeDirection: 'long_only' })
  // The direction in the question replaces the stored one, while capital, commission and range
  // stay the member's.
  expect(await configOf('Backtest MACD, short only')).toMatchObject({ ...own, tradeDirection: 'short_only' })
  expect(await configOf('只做空回测MACD')).toMatchObject({ ...own, tradeDirection: 'short_only' })
})

test.each(['en', 'zh-CN', 'zh-TW', 'ja', 'ko'] as const)(
  'in %s the title of a backtest is whole, and names the instrument',
  async (responseLanguage) => {
    const context = chartOf(services, '600519.SH')
    const turn = await agent.answer(question({ question: 'Backtest MACD', responseLanguage, context }))
    // Two parts around a dot, neither with an ellipsis. A title that was cut to its limit would
    // end in one and fail, which is why each language is tried.
    expect(turn.answerBlocks![0]!.title).toMatch(/^[^…]+ · [^…]+$/)
  },
)

test('a backtest lists its newest 500 trades, and says that there were more', async () => {
  const context = chartOf(services, '600519.SH')
  const turn = await agent.answer(question({ question: 'Backtest my strategy', context }))
  const [block] = turn.answerBlocks!
  // The data model isn't typed in detail, hence the cast to the one table that is needed.
  const { trades } = block!.a2ui['dataModel'] as { trades: AnswerTableData }
  const { rowsTotal } = trades
  // The first of the recent trades must also be the first row, which shows that both begin with
  // the same trade.
  const { entryPrice, exitPrice, pnlPct } = evidenceOf(turn, 'strategy_backtest').recentTrades![0]!
  // The first two columns are left out of the comparison, and the rest must be in this order.
  expect(trades.rows[0]!.slice(2)).toEqual([pnlPct, 'Long', entryPrice, exitPrice])
  // The note carries the full number of trades beside the 500 shown, so a reader knows that the
  // list isn't complete.
  expect({ shown: trades.rows.length, hasMore: rowsTotal > 500, notes: block!.serverNotes }).toEqual({
    shown: 500,
    hasMore: true,
    notes: [{ code: 'rows_truncated', rowsShown: 500, rowsTotal }],
  })
})

// Running a similar strategy without saying so would pass off its results as those of the rules
// described.
test('rules that are only described run no other strategy, and a strategy by another name than the saved one is that one', async () => {
  const context = chartOf(services, '600519.SH')
  const ask = (text: string) => agent.answer(question({ question: text, context, responseLanguage: 'zh-CN' }))
  const described = await ask('回测：RSI低于20买入，高于80卖出，止损5%')
  // The first follow-up is the offer of the closest strategy. It falls back to an empty string, so
  // a missing offer fails at the question asked with it below.
  const [closest = ''] = described.followUps ?? []
  // The answer names the closest strategy and its setting, and no evidence may exist, as nothing
  // was run.
  expect({ told: described.answer.interpretation, ran: described.analysisEvidence ?? [] }).toEqual({
    told: expect.stringMatching(/不能按描述的规则回测。最接近的是「RSI[^」]*」（.*14.*）。$/) as string,
    ran: [],
  })
  // The offer has to work when it is sent back word for word as a question.
  expect((await ask(closest)).answer.interpretation).toMatch(/^「RSI/)
  // This member has saved a strategy with another name. Asking for MACD must not run that one.
  expect((await ask('Backtest MACD')).answer.interpretation).toMatch(/^「MACD/)
})

test('what is compared with two others is compared too', async () => {
  const context = chartOf(services, 'BTC/USDT')
  const asked = 'How does it compare with 600519.SH and AAPL?'
  const { symbols } = evidenceOf(await agent.answer(question({ question: asked, context })), 'symbol_comparison')
  // "It" is the chart's instrument. It comes first, which makes it the benchmark, and the two
  // named ones follow in the order of the question.
  expect(symbols.map(({ displaySymbol }) => displaySymbol)).toEqual(['BTC/USDT', '600519.SH', 'AAPL'])
})

test('three questions in one sentence get three answers, the second about what the first has named', async () => {
  const asked = 'How does 600519.SH stand today, how does it compare with 000001.SZ, and which industries gain?'
  const context = chartOf(services, 'BTC/USDT')
  const turn = await agent.answer(question({ question: asked, context }))
  // The chart shows a coin, yet "it" in the second part means the share that the first part has
  // named. The chart's instrument must not appear.
  expect(evidenceOf(turn, 'symbol_comparison').symbols.map(({ displaySymbol }) => displaySymbol)).toEqual([
    '600519.SH',
    '000001.SZ',
  ])
  // Each block has a slot, a mark in the text where it is placed. A block whose slot is missing
  // from the text would have no place.
  expect(turn.answerBlocks!.every(({ slot }) => turn.answer.interpretation.includes(slot))).toBe(true)
})

/** What the open analyses show comes with the question, and the others tell no figures of the markets. */
const OTHERS = [
  analysesTopic,
  helpTopic,
  alertsTopic,
  holdingsTopic,
  reviewTopic,
  scriptsTopic,
  trainingTopic,
  greetingTopic,
  hoursTopic,
  profileTopic,
]
/**
 * Leaves out by list, so a topic added to TOPICS is tested here unless it is named above.
 */
const SERVED_TOPICS = TOPICS.filter((topic) => !OTHERS.includes(topic))

// Each topic's own example is asked in each language it is written in, so an example that can't be
// answered is found too.
test.each(SERVED_TOPICS.map(({ example }) => example))(
  '"$en" is answered with sources that are there',
  async (example) => {
    // Gives the questions about the watchlist something to tell, whichever test ran before.
    const stock = { symbol: '600519.SH', stockName: 'A', stockMarket: 'SH', stockType: 'stock' }
    await services.call(OPERATIONS_ROUTES.watchlist, { token: agent.token, body: stock })
    for (const [language, asked] of Object.entries(example)) {
      const context = chartOf(services, '300022.SZ', { visibleToMs: services.clock.now() })
      const turn = await agent.answer(question({ question: asked, responseLanguage: language, context }))
      const { toolSteps, researchResults = [], analysisEvidence = [], datasetEvidence = [], answerBlocks = [] } = turn
      const text = turn.answer.interpretation
      // Ids of evidence lie in three places of a turn. The fields of research results that are
      // absent add undefined, which doesn't match any cited id.
      const known = new Set([
        ...[...analysisEvidence, ...datasetEvidence].map(({ id }) => id),
        ...researchResults.flatMap((result) => RESEARCH_EVIDENCE_FIELDS.map((field) => result[field]?.id)),
      ])
      // Takes the ids out of the marks in the text, such as ref-3 from [ref-3].
      const cited = [...text.matchAll(/\[(ref-\d+)\]/g)].map(([, id]) => id)
      // Gathers the faults in one object, so a failure shows all of them at once together with the
      // language. Steps must have succeeded, sources must be known, blocks must have their place,
      // and the text must have no unfilled braces, undefined or NaN.
      expect({
        language,
        steps: toolSteps!.filter(({ state }) => state !== 'succeeded'),
        unfounded: [...cited, ...answerBlocks.map(({ sources }) => sources[0]!.evidenceId)].filter(
          (id) => !known.has(id),
        ),
        unplaced: answerBlocks.filter(({ slot }) => !text.includes(slot)),
        gaps: /[{}]|undefined|NaN/.exec(text),
      }).toEqual({ language, steps: [], unfounded: [], unplaced: [], gaps: null })
      // A text without any citation would pass the checks above, so at least one is required.
      expect(cited.length).toBeGreaterThan(0)
    }
  },
)

// A missing text comes back as its own key, which is how a tool without a name is recognized. The
// language has to be loaded first.
test('every tool has its name on the page', async () => {
  await speak('en')
  const nameless = Object.keys(AGENT_TOOLS).filter((name) => t(toolTextKey(name)) === toolTextKey(name))
  expect(nameless).toEqual([])
})
