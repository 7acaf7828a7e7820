/*
 * Puts questions to the agent over running services and checks the answers that it gives without a
 * language model: their wording, facts, evidence, follow-ups and clarifications. The tests share
 * one set of services with one clock, which stands still so that two answers can be compared. Most
 * of them ask through one common member; those that store scripts or alerts register their own.
 * Some move the clock, and not each of them puts it back, so the order of the tests counts.
 */
import { requestReading } from '#local-services/operations/agent/requests/requestReading.ts'
// Imports are evaluated before this line, wherever they stand, but the services are opened after
// it. The flag sits on a shared object and so holds for all tests below.
requestReading.isNew = true
import { afterAll, expect, onTestFinished, test } from 'vitest'
import { AgentClient, CHART_DISPLAY, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { priceText, volumeText } from '#local-services/operations/agent/wording/figures.ts'
import type { Language } from '#local-services/operations/api/languages.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import type { BarInterval } from '#packages/core/wire/bars.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * Opened once for the file. What a test stores under a member, and any change of the clock,
 * outlives that test.
 */
const services = await TestServices.open()
// Two questions about a living market would get different prices.
services.clock.set({ speed: 0 })
/**
 * The common member, who stores neither scripts nor alerts. The answer "No alert is running"
 * further down depends on that.
 */
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

test.each([
  { symbol: 'BTC/USDT', interval: '1h' },
  { symbol: 'BTC/USDT', interval: '1w' },
  { symbol: '600519.SH', interval: '15m' },
  { symbol: '600519.SH', interval: '1d' },
  { symbol: 'RB9999.SHF', interval: '30m' },
] as const)(
  'at each step of a replay of $symbol on $interval the answer knows the shown bars alone',
  async ({ symbol, interval }) => {
    // These bars are the yardstick: the expected facts are worked out from them, apart from the
    // answer.
    const { bars, instrument } = barsOf(symbol, interval)
    // With twelve bars the replay is asked about at 2, 3 and so on up to 12 shown bars, which
    // makes eleven questions for a row.
    for (let shown = 2; shown <= bars.length; shown++) {
      const visible = bars.slice(0, shown)
      const last = visible.at(-1)!
      // The end of the view and the cutoff disagree on purpose. With 5 of 12 bars shown, the view
      // reaches to the twelfth while the cutoff is the end of the fifth, and the cutoff has to
      // win.
      const context = chartOf(services, symbol, {
        interval,
        visibleFromMs: visible[0]!.startMs,
        // The view reaches further than the replay, as at its right edge.
        visibleToMs: bars.at(-1)!.startMs,
        replayCutoffMs: last.endMs,
      })
      const turn = await agent.answer(question({ context }))
      // High, low and volume run over all shown bars, so one bar too many would show in them even
      // if the close were right. Facts beyond these four are allowed.
      expect(factsOf(turn)).toMatchObject({
        Close: priceText(instrument, last.close),
        'Range high': priceText(instrument, Math.max(...visible.map(({ high }) => high))),
        'Range low': priceText(instrument, Math.min(...visible.map(({ low }) => low))),
        Volume: volumeText(
          instrument,
          visible.reduce((sum, { volume }) => sum + volume, 0),
          'en',
        ),
      })
      // The evidence carries the end of the last shown bar, not its start.
      expect(turn.evidence.latestBarMs).toBe(last.endMs)
      // The report reads the bars before these too, and none after them.
      expect(turn.analysisEvidence).toMatchObject([{ latestBarMs: last.endMs }])
    }
  },
)

test('whoever has several strategies is offered each by its name, which leads to that one', async () => {
  // A member of its own, so that these two strategies are the only ones stored and the common
  // member stays without any.
  const owner = new AgentClient(services, await services.register())
  const scripts = ['Weekly stop', '嵐川均線策略'].map((title) => ({
    localId: title,
    title,
    code: `strategy("${title}")\nif close > open\n    strategy.entry("L", strategy.long)`,
    kind: 'strategy',
  }))
  const body = { scripts, deletedCloudIds: [] }
  // Has to be awaited before the first question, which can offer only strategies that are already
  // stored.
  await services.call(OPERATIONS_ROUTES.scriptsSync, { token: owner.token, body })
  const ask = async (text: string) => {
    const context = chartOf(services, '600519.SH')
    return owner.answer(question({ question: text, origin: 'follow_up', responseLanguage: 'zh-TW', context }))
  }
  // Without follow-ups the default is an empty list, which then fails against the two names below
  // instead of throwing here.
  const { followUps = [] } = await ask('回測我的策略')
  // Sends each offer back word for word, as a question of the same owner, and keeps what the
  // answer says.
  const told = await Promise.all(followUps.map(async (offer) => (await ask(offer)).answer.interpretation))
  // The one that was stored last stands first, and both may fall into the same millisecond.
  const named = new Set(told.map((text) => /^「(.+?)」/.exec(text)?.[1]))
  // Sets are compared because the order may vary. Two offers that led to the same strategy would
  // leave one name, and an answer that does not open with a name in 「」 would add undefined; both
  // fail.
  expect(named).toEqual(new Set(['Weekly stop', '嵐川均線策略']))
  // The answers must not say that a part of the offered question was left out.
  expect(told.join()).not.toContain('沒有考慮')
})

test('a replay that has ended in the future knows what is known now', async () => {
  const context = chartOf(services, 'BTC/USDT', { visibleToMs: Date.now() })
  // 1e12 milliseconds are almost 32 years, so this cutoff lies far behind any bar. The two
  // contexts differ in nothing else, and the standing clock keeps the prices the same between both
  // questions.
  const [ahead, live] = [{ ...context, replayCutoffMs: Date.now() + 1e12 }, context]
  expect(factsOf(await agent.answer(question({ context: ahead })))).toEqual(
    factsOf(await agent.answer(question({ context: live }))),
  )
})

test.each([
  { asked: 'How do I use this workspace?', told: '**Open an instrument**: Search by name or code' },
  { asked: 'How do I draw a trend line?', told: '**Trend line** (Alt+T)' },
  { asked: 'How do I brew coffee?', told: 'The help has nothing on this.' },
  { asked: 'How do I add a friend?', told: 'The help has nothing on this.' },
])('"$asked" is answered from the help', async ({ asked, told }) => {
  // The chart of Ether is sent along although the questions are about the program, so the answer
  // must come from the help in spite of it.
  const turn = await agent.answer(question({ question: asked, context: chartOf(services, 'ETH/USDT') }))
  expect(turn.answer.interpretation).toContain(told)
})

test.each([
  { asked: 'Write a strategy that buys when the 5-day average crosses above the 20-day one', script: 'Moving Average' },
  { asked: '帮我写一个策略，MACD金叉买入，死叉卖出', script: 'MACD' },
  { asked: 'Write a script that reads my mind', script: undefined },
  { asked: 'How do I write a strategy with RSI?', script: undefined },
])('"$asked" is given the ready script: $script', async ({ asked, script }) => {
  const turn = await agent.answer(question({ question: asked, context: chartOf(services, 'ETH/USDT') }))
  // Looks for the line that declares the strategy, since its title tells which script was given.
  // For rows without a script the expected value is undefined, which holds when there is no draft
  // at all.
  expect(turn.pineDraft?.source.split('\n').find((line) => line.startsWith('strategy('))).toEqual(
    script && expect.stringContaining(script),
  )
  // A draft that was checked must come without errors. Where no draft is given the chain ends in
  // undefined and the line holds too.
  expect(turn.pineDraft?.check?.errors).toBeUndefined()
})

test('selected bars are told instead of the visible ones', async () => {
  const { bars } = barsOf('BTC/USDT', '1d')
  // Both ends count: the bars at 3 to 7 are the five that the answer has to name. Twelve bars are
  // visible, so an answer about the view would give another number.
  const [first, last] = [bars[3]!, bars[7]!]
  const context = chartOf(services, 'BTC/USDT', {
    visibleFromMs: bars[0]!.startMs,
    visibleToMs: bars.at(-1)!.startMs,
    selectedRange: { fromMs: first.startMs, toMs: last.startMs },
  })
  const turn = await agent.answer(question({ context }))
  expect(turn.answer.interpretation).toContain('over the 5 daily bars you selected')
  // The close is that of the bar at 7, where the selection ends, not that of the newest visible
  // bar.
  expect(factsOf(turn)['Close']).toBe(last.close.toFixed(2))
})

test.each([
  { asked: 'How does 600519.SH stand?', about: ['Lanchuan Spirits'] },
  { asked: '岚川怎么样？', about: ['Lanchuan Spirits'] },
  { asked: '嵐川怎麼樣？', about: ['Lanchuan Spirits'] },
  { asked: '嵐川酒業和比特幣走勢如何', about: ['Lanchuan Spirits', 'Bitcoin'] },
  { asked: 'Volume of AAPL and BTC', about: ['Qiaomo Software', 'Bitcoin'] },
  { asked: '沪深300ETF和沪深300走势如何', about: ['CSI 300 ETF', 'CSI 300'] },
  { asked: 'Is there a golden cross?', about: ['Ether'] },
  { asked: 'Mark the key levels', about: ['Ether'] },
  { asked: 'Are there new announcements?', about: ['Ether'] },
  { asked: '出现黄金交叉了吗', about: ['Ether'] },
  { asked: 'Will it be above 4000 in 2030?', about: ['Ether'] },
  { asked: '为什么涨？', about: ['Ether'] },
  { asked: '技术面怎么样', about: ['Ether'] },
  { asked: '和上个月比成交量怎样', about: ['Ether'] },
  { asked: '成交量比前几天大吗', about: ['Ether'] },
  { asked: '量比是多少', about: ['Ether'] },
  { asked: '今天有什么新闻？走势如何？', about: ['Ether'] },
])('"$asked" is about $about', async ({ asked, about }) => {
  // The chart shows Ether. A question that names an instrument is about that one, and the rows
  // that name none fall back to the chart.
  const turn = await agent.answer(question({ question: asked, context: chartOf(services, 'ETH/USDT') }))
  // An instrument may have several results, so the names are made unique. A set keeps the order of
  // insertion, so the instruments must also come in the order of the question.
  expect([...new Set(turn.researchResults!.map(({ target }) => target.name))]).toEqual(about)
})

// An instrument that is named but cannot be settled must not be replaced by that of the chart.
// Gold fits three listings and is ambiguous; the others fit none and leave an empty list of
// candidates. The last two rows name the unknown one merely as the other side of a comparison.
test.each([
  { asked: 'How is gold doing?', state: 'ambiguous', symbols: ['518880.SH', 'XAU/USD', 'GC1'] },
  { asked: 'How does 600999.SH stand?', state: 'not_found', symbols: [] },
  { asked: 'How is Tesla doing?', state: 'not_found', symbols: [] },
  { asked: '平安银行现在怎么样', state: 'not_found', symbols: [] },
  { asked: '平安银行分红多少', state: 'not_found', symbols: [] },
  { asked: '和平安银行比，市盈率谁更低？', state: 'not_found', symbols: [] },
  { asked: 'Is its P/E lower than Tesla?', state: 'not_found', symbols: [] },
])('"$asked" is asked back about, and no figure of the chart is told', async ({ asked, state, symbols }) => {
  const turn = await agent.answer(question({ question: asked, context: chartOf(services, 'ETH/USDT') }))
  const [clarification] = turn.targetClarifications!
  expect(clarification).toMatchObject({ state })
  // The order of the candidates counts here, not just which ones they are.
  expect(clarification!.candidates.map(({ symbol }) => symbol)).toEqual(symbols)
  // Without any results, no figure of Ether can slip in beside the question back.
  expect(turn.researchResults).toBeUndefined()
})

// Seen from Sunday, 27 December 2026, "this week" runs from Monday 21 to Friday 25, the last day
// with trading. 52 weeks back is Sunday, 28 December 2025, so the first bar is that of Monday 29.
test.each([
  { asked: 'How has it done this week?', dates: ['2026-12-21', '2026-12-25'] },
  { asked: '今年涨了多少？', dates: ['2026-01-05', '2026-12-25'] },
  { asked: '52周最高价是多少？', dates: ['2025-12-29', '2026-12-25'] },
  { asked: '12月1日收盘价是多少？', dates: ['2026-12-01', '2026-12-01'] },
  { asked: 'How did it do from 2026-11-02 to 2026-11-06?', dates: ['2026-11-02', '2026-11-06'] },
  // A Sunday, and the day before it.
  { asked: 'How does it stand today?', dates: ['2026-12-25', '2026-12-25'] },
  { asked: 'What was the close yesterday?', dates: ['2026-12-25', '2026-12-25'] },
])('"$asked" is about the days from $dates.0 to $dates.1', async ({ asked, dates }) => {
  const nowMs = services.clock.now()
  // Registered before the clock is moved, so the time is put back even when an expectation fails.
  onTestFinished(() => services.clock.set({ startMs: nowMs }))
  services.clock.set({ startMs: Date.parse('2026-12-27T20:00:00+08:00') })
  const context = chartOf(services, '600519.SH')
  const { answer } = await agent.answer(question({ question: asked, context }))
  // Takes the dates in the order in which the answer tells them. The first and the last are
  // compared, so an answer about one day may name it once or several times.
  const told = answer.interpretation.match(/\d{4}-\d\d-\d\d/g)!
  expect([told[0], told.at(-1)]).toEqual(dates)
})

test.each([
  { asked: 'What is the market cap?', tells: 'Market cap USD' },
  { asked: 'What is the P/E ratio?', tells: 'P/E TTM' },
  { asked: '和岚川比，市盈率谁更低？', tells: /Qiaomo Software · Valuation.*Lanchuan Spirits · Valuation/s },
  { asked: '市盈率比同行低吗？', tells: 'P/E TTM' },
  { asked: 'What was the revenue in 2025?', tells: 'In 2025, Qiaomo Software had a revenue of USD' },
  { asked: 'Is the net income higher than last year?', tells: /In \d{4}Q\d, Qiaomo Software/ },
  { asked: 'How is the Hong Kong market?', tells: 'HKD' },
  { asked: 'How is the software industry?', tells: /^Software: [+−][\d.]+%, number \d+ of \d+/ },
  { asked: 'What alerts do I have?', tells: 'No alert is running' },
  { asked: 'How do I set an alert?', tells: /^(?!No alert)/ },
])('"$asked" beside the chart of a US share tells: $tells', async ({ asked, tells }) => {
  const turn = await agent.answer(question({ question: asked, context: chartOf(services, 'AAPL') }))
  // A string has to occur somewhere in the answer, while a pattern can ask for more. The last one
  // only demands that the answer does not open with "No alert": asking how to set an alert is no
  // question about one's own.
  expect(turn.answer.interpretation).toMatch(tells)
})

test('a running alert is told with what it waits for', async () => {
  const member = new AgentClient(services, await services.register())
  // One alert for each way of wording: a price, a change, an indicator, a cross of two lines and
  // several conditions at once. The threshold of "fall" is stored as 5 without a sign and is told
  // as −5.00%, because the kind is `change_below`.
  const alerts = [
    ruleOf('dip', 'price_below', { threshold: 4.2, operator: 'crossing_down' }),
    ruleOf('fall', 'change_below', { threshold: 5, operator: 'crossing_down' }),
    ruleOf('average', 'indicator', {
      indicatorType: 'MA',
      indicatorKey: 'ma20',
      indicatorParams: { periods: [20] },
      operator: 'crossing_up',
      subject: 'close',
      threshold: 0,
      timeframe: '1d',
    }),
    ruleOf('cross', 'indicator_cross', {
      crossConfig: { pair: 'macd_dif_dea', direction: 'golden' },
      threshold: 0,
      timeframe: '1d',
    }),
    ruleOf('both', 'price_above', {
      threshold: 5,
      conditions: [
        { type: 'price_above', value: 5, operator: 'crossing_up' },
        { type: 'volume_above', value: 900, operator: 'crossing_up' },
      ],
    }),
  ]
  await services.call(OPERATIONS_ROUTES.alertsSync, { token: member.token, body: { alerts, deletedClientIds: [] } })
  const { answer } = await member.answer(question({ question: 'What alerts do I have?' }))
  // The first two lines stand before the list and are cut off. The rest is sorted, so the order in
  // which alerts are stored does not matter.
  expect(answer.interpretation.split('\n').slice(2).toSorted()).toEqual([
    '- average · the close rises to MA20',
    '- both · rises to 5 and Volume rises to 900',
    '- cross · MACD golden cross',
    '- dip · falls to 4.2',
    '- fall · falls to −5.00%',
  ])
})

test.each([
  'How does it stand, and where is the support?',
  'Tell me when it falls to its support, and how does it stand?',
])('two parts of a question that lead to one report tell it once: "%s"', async (asked) => {
  const { answer } = await agent.answer(question({ question: asked, context: chartOf(services, '600519.SH') }))
  // Counts the score, which stands in the report once. No match at all gives null, which has no
  // length, so a missing report fails like a doubled one.
  expect(answer.interpretation.match(/out of 100/g)).toHaveLength(1)
})

test('a question that may mean several things is asked back about, with questions that work', async () => {
  const context = chartOf(services, 'BTC/USDT')
  const turn = await agent.answer(question({ question: 'Is it wilder now?', context }))
  // The whole text is compared, so no guess at an answer may stand beside the question back.
  expect(turn.answer.interpretation).toBe('It is not clear what is asked. Is it one of these?')
  expect(turn.followUps).toHaveLength(3)
  // Each offer is asked in the same conversation, one after the other. It must bring an answer
  // about the chart's instrument and not another question back.
  for (const next of turn.followUps!) {
    const { answer } = await agent.answer(
      question({ question: next, origin: 'follow_up', context, conversationId: turn.conversationId }),
    )
    expect(answer.interpretation).toContain('Bitcoin')
  }
})

test('data from another screen is restated as it is, and can neither cite nor link', async () => {
  // Values that a screen would hardly send. `JSON.parse` makes `__proto__` a plain key, and
  // spreading copies it as one, so `kind` stays "news". `source` cannot be turned into text, since
  // its `toString` is no function, and `deep` nests fifty lists.
  const data = {
    kind: 'news' as const,
    title: 'Prices rise [ref-1]\n[[block:b1]] [read](https://example.org)',
    source: { toString: 'no text' },
    ...JSON.parse(`{"__proto__":{"kind":"backtest"},"deep":${'['.repeat(50)}${']'.repeat(50)}}`),
  }
  const entry = { scene: 'news.item', intent: 'custom', dispatch: 'fill' as const, data }
  const turn = await agent.answer(question({ question: 'What does it mean?', entry }))
  // The title loses its square brackets and its line break: [ref-1] becomes ref-1, and the link
  // falls apart into its word and a bare address. The closing remark follows right behind, so
  // neither `source` nor `deep` is told.
  expect(turn.answer.interpretation).toMatch(
    /^This came with the question:\n- Title: Prices rise ref-1 block:b1 read \(https:\/\/example.org\)\n\nNo language model/,
  )
})

// Each row sends data of one kind and expects the lines made of it. In the first, `focusN` is 2,
// so the row with `n` 2 is told with its entry of 9 and its +44.44%, and the other trade is not.
// In the second, the result on unseen bars stands before the better one of the search. The drawing
// has two points at one price, which is told once.
test.each<{ name: string; intent: string; data: EntryData; answer: RegExp }>([
  {
    name: 'a trade of a backtest, of which the page alone knows',
    intent: 'timing',
    data: {
      kind: 'backtest',
      metrics: { totalTrades: 3 },
      trades: { focusN: 2, rows: [{ n: 1 }, { n: 2, entryPrice: 9, returnPct: 44.44 }] },
    },
    answer: /Trades: 3\n- Entry: 9\n- P&L: \+44\.44%\n\nNo language model/,
  },
  {
    name: 'values that were validated, with their result on unseen bars first',
    intent: 'custom',
    data: {
      kind: 'optimization',
      best: { totalReturnPct: 20, totalTrades: 9 },
      walkForward: { outOfSample: { totalReturnPct: -3, maxDrawdownPct: 12, totalTrades: 4 }, consistency: 31 },
    },
    answer:
      /question:\n- On unseen bars: Return −3\.00% · Max drawdown 12% · Trades 4\n.*: 31\n- On the bars .*: Return \+20\.00% · Trades 9\n/,
  },
  {
    name: 'values that were not validated',
    intent: 'custom',
    data: { kind: 'optimization', best: { totalReturnPct: 20 } },
    answer: /question:\n- Note: .*"Validate".*\n- On the bars that were searched: Return \+20\.00%\n/,
  },
  {
    name: 'an error of a script',
    intent: 'fix',
    data: { kind: 'script', script: { title: 'Cross' }, errors: [{ line: 3, message: 'Unknown name' }] },
    answer: /Script: Cross\n- Line: 3\n- Error: Unknown name\n\nNo language model/,
  },
  {
    name: 'a drawing, by its distance from the price',
    intent: 'distance',
    data: {
      kind: 'chart_object',
      object: 'drawing',
      drawing: { points: [{ price: 50_000 }, { price: 50_000 }] },
    },
    answer: /^Bitcoin is at [\d.]+\. Measured from the prices of the drawing: 50000\.00 \(\+[\d.]+%\) \[ref-1\]\./,
  },
])('without a model an answer tells of $name', async ({ intent, data, answer }) => {
  const context = chartOf(services, 'BTC/USDT')
  // The id is known only once the services run, so it cannot stand in the table. It ties the
  // drawing to the instrument from whose price the distance is measured.
  if (data.kind === 'chart_object') data['instrumentId'] = context.instrumentId
  const entry = { scene: 'backtest.trade', intent, dispatch: 'fill' as const, data }
  // The question opens like a request to add an indicator. With data attached it has to be read as
  // a question, so no action may come back.
  const turn = await agent.answer(question({ question: 'Add MACD: What does it say?', context, entry }))
  expect(turn.answer.interpretation).toMatch(answer)
  expect(turn.action).toBeUndefined()
})

test('a question about a daily brief is answered from the one that it came from', async () => {
  // The clock is not put back here, so the tests below start from this time until one sets
  // another.
  services.clock.set({ startMs: Date.parse('2026-03-06T15:30:00+08:00'), speed: 0 })
  // The brief is of the day before the one on the clock. An answer from the newest brief would
  // therefore carry the wrong date.
  const data = { kind: 'daily_brief' as const, date: '2026-03-05', session: 'noon', titles: ['Map'] }
  const entry = { scene: 'dailyBrief', intent: 'today', dispatch: 'fill' as const, data }
  const turn = await agent.answer(question({ question: 'The market brief of Thu 3/5, Noon: What stands out?', entry }))
  expect(turn.answer.interpretation).toMatch(/^The brief of 2026-03-05, noon: \d+ shares rose/)
  expect(turn.analysisEvidence).toMatchObject([{ kind: 'daily_brief', items: [{ briefDate: '2026-03-05' }] }])
})

test('all six steps of a saved question are answered, and the instruments that are too many for one are named', async () => {
  const context = chartOf(services, '600519.SH')
  const steps = [
    'How does it stand?',
    'What is the P/E?',
    'Where is support?',
    'Any news?',
    'What is its RSI?',
    'Who owns it?',
  ]
  // A greeting and six numbered lines make one text, which has to be taken apart again. The
  // greeting must not use up the place of a step.
  const text = ['Good morning!', ...steps.map((step, index) => `${index + 1}. ${step}`)].join('\n')
  const { answer } = await agent.answer(question({ question: text, context }))
  // One telling phrase for each step, in the order of the steps. Together they show that none was
  // dropped.
  for (const told of ['37 daily bars', 'P/E', 'nearest support', 'recent items', 'RSI of ', 'Largest shareholders']) {
    expect(answer.interpretation).toContain(told)
  }
  const many = await agent.answer(
    question({ question: 'What is the volume of AAPL, BTC, ETH and 600519.SH?', context }),
  )
  // Of the four instruments the last words of the answer name what was left out, and the pattern
  // leaves room for just one name without spaces.
  expect(many.answer.interpretation).toMatch(/Not taken into account: \S+\.$/)
})

// Each of these would change a chart: its range, its marks or its replay. With no context sent
// there is none to change, and the answer has to say so.
test.each(['显示最近三个月', 'Mark the current price', 'Start a replay from last month'])(
  'without a chart, "%s" is refused with the reason',
  async (asked) => {
    const { answer } = await agent.answer(question({ question: asked, origin: 'typed' }))
    expect(answer.interpretation).toMatch(/since no chart came with this request/)
  },
)

test('on the morning before its first trade, a new share is told with the time at which that begins', async () => {
  // 09:05 is 25 minutes before the share's first trade, so it has no bars of its own yet.
  services.clock.set({ startMs: Date.parse('2026-02-10T09:05+08:00'), speed: 0 })
  onTestFinished(() => services.clock.set({ startMs: Date.now(), speed: 0 }))
  const context = chartOf(services, '688602.SH')
  const asked = ['What is the latest price?', 'How does the chart stand?', 'Do the timeframes agree?']
  // A comparison and a request to mark the price join the plain questions, since they too need a
  // price that does not exist yet.
  for (const text of [...asked, 'Compare it with AAPL', 'Mark the current price']) {
    const { answer, followUps = [] } = await agent.answer(
      question({ question: text, context, chartDisplay: CHART_DISPLAY }),
    )
    // The pattern is anchored at the start, so this sentence must come first. The second argument
    // names the question when the check fails.
    expect(answer.interpretation, text).toMatch(/^Zhuchen Machinery begins to trade on 2026-02-10 09:30\./)
    // There is no day yet that could have risen, so this must not be offered.
    expect(followUps, text).not.toContain('Which day rose the most?')
  }
})

test('without a chart, the questions that are offered name an instrument', async () => {
  const turn = await agent.answer(question({ question: 'What now?' }))
  for (const next of turn.followUps!) {
    // Asked again without a chart, an offer finds its instrument only through its own words.
    // Exactly one result shows that it names one.
    expect((await agent.answer(question({ question: next }))).researchResults).toHaveLength(1)
  }
})

test.each([
  { language: 'zh-CN', text: /^图中 \d+ 根日K线里，比特币.*。$/s },
  { language: 'zh-TW', text: /^圖中 \d+ 根日K棒裡，比特幣.*。$/s },
  { language: 'ja', text: /^チャート上の日足\d+本で、Bitcoinは.*。$/s },
  { language: 'ko', text: /^차트의 일봉 \d+개 동안 Bitcoin 종목은 .*\.$/s },
] satisfies { language: Language; text: RegExp }[])('the answer speaks $language', async ({ language, text }) => {
  const context = chartOf(services, 'BTC/USDT')
  const turn = await agent.answer(question({ responseLanguage: language, context }))
  expect(turn.answer.interpretation).toMatch(text)
  // Catches a wording whose places were not filled, which would leave braces, and values that were
  // missing or could not be worked out.
  expect(turn.answer.interpretation).not.toMatch(/[{}]|undefined|NaN/)
})

/** The newest twelve closed bars. */
function barsOf(symbol: string, interval: BarInterval) {
  const nowMs = services.clock.now()
  const instrument = services.operations.catalogue().findBySymbol(symbol)!
  const { bars } = services.surroundings.market!.bars(instrument, { interval, nowMs, limit: 13 })
  // Thirteen bars are asked for because the newest may still be open. If it is, dropping it leaves
  // twelve; if all are closed, the slice drops the oldest.
  return { instrument, bars: bars.filter(({ isFinal }) => isFinal).slice(-12) }
}

function factsOf({ researchResults }: Turn): Record<string, string> {
  // Reads the first result alone, so it suits questions about one instrument. Should a label occur
  // twice, the later value stays.
  return Object.fromEntries(researchResults![0]!.facts.map(({ label, value }) => [label, value]))
}
