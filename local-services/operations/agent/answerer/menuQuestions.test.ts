// Every choice of every "AI" menu, as the page words it, must be answered with what it asks.
import { afterAll, expect, test } from 'vitest'
import { ASK_SCENES, presetQuestionText } from '#agent/asking/entry/askScenes.ts'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { BRANCHES } from '#local-services/market/dragon-tiger/seats.ts'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import type { EntryData } from '#packages/core/agent/TurnRequest.ts'
import { shortSeatName } from '#packages/core/markets/dragonSeats.ts'

/**
 * Opened once while the module loads, so every case below shares these services and their clock.
 */
const services = await TestServices.open()
// During the afternoon of a Friday.
services.clock.set({ startMs: Date.parse('2026-03-06T14:10:00+08:00'), speed: 0 })
/**
 * Registered after the clock has been set. All tests ask through this one client.
 */
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

/**
 * Two days before the Friday on the clock, so that the day of an object and today are different
 * dates, which the patterns below can tell apart.
 */
const WEDNESDAY = '2026-03-04'
const wednesdayMs = Date.parse(`${WEDNESDAY}T10:00:00+08:00`)
/**
 * The chart shows neither of the two instruments that most questions name. An answer about the
 * right one must therefore come from the mentions or the entry, not from the chart.
 */
const chart = chartOf(services, 'ETH/USDT', { visibleToMs: Date.parse('2026-03-06T00:00:00Z') })
const mentionOf = (symbol: string) => {
  // The assertion holds for symbols in the test catalogue. With an unknown one, the destructuring
  // throws while the module loads, before a test runs.
  const { instrumentId: id, names } = services.operations.catalogue().findBySymbol(symbol)!
  return { kind: 'instrument' as const, id, name: names.zh }
}
const [SHARE, OTHER] = [mentionOf('600519.SH'), mentionOf('AAPL')]
/** Of a stock that was on the Dragon-Tiger list on Wednesday, and again on Thursday. */
const LISTED = mentionOf('000183.SZ')

/** Each text takes the values that it needs, and their words belong to many topics. */
const VALUES = {
  symbolA: SHARE.name,
  symbolB: OTHER.name,
  time: `${WEDNESDAY} 10:00`,
  date: WEDNESDAY,
  range: '2026-02-02 ~ 2026-02-27',
  indicator: 'RSI',
  params: '7',
  tool: 'Trend line',
  reason: 'Volume and turnover',
  seat: shortSeatName(BRANCHES[0]!.name),
  buy: `${WEDNESDAY} · 2050 × 100`,
}

/** What came along from the screen. The other scenes are asked without, as when the user has switched it off. */
const DATA: Record<string, EntryData> = {
  'news.item': { kind: 'news', title: 'A headline', publishedAtMs: wednesdayMs },
  'alert.triggered': { kind: 'alert_trigger', name: 'Volume', triggeredAtMs: wednesdayMs },
  'dragon.stock': { kind: 'dragon', view: 'stock', dataDate: WEDNESDAY },
  dailyBrief: { kind: 'daily_brief', date: WEDNESDAY, session: 'noon', titles: ['Map'] },
  'review.market': { kind: 'review', view: 'step', date: WEDNESDAY },
}

/**
 * Like the other patterns with words in them, it has an English and a Chinese form, because each
 * choice is asked in both languages.
 */
const NO_MODEL = /No language model|没有设置语言模型/
const TODAY = /2026-03-06/
/**
 * The order counts: Wednesday has to come before today. The "s" flag lets the two dates stand on
 * different lines.
 */
const SINCE_WEDNESDAY = /2026-03-04.*2026-03-06/s
/** The price before the moment counts, and not that of the day's opening. */
const SINCE_NEWS = /(?:Since 2026-03-04 10:00|2026-03-04 10:00 以来).*−1\.86%/
/**
 * The lookahead scans the whole text from its start, so an answer that tells of Wednesday but also
 * mentions Thursday or Friday fails.
 */
const ON_WEDNESDAY = /^(?!.*2026-03-0[56]).*2026-03-04/s
/** Neither the days of the object nor a word about them. */
const LEVELS = /^(?!.*2026-03-04).*(?:out of 100|满分 100)/s

/** By the intent, or by the scene and the intent. The first step of the answer, and what its text tells. */
const ANSWERS: Record<string, [step: string | undefined, tells: RegExp]> = {
  today: ['calculate_summary', TODAY],
  price: ['calculate_summary', TODAY],
  levels: ['calculate_summary', LEVELS],
  volume: ['calculate_summary', /lots a bar|平均每根/],
  distance: ['read_realtime_quote', /2041\.71/],
  stronger: ['compare_instruments', /2026-02-02.*2026-02-27.*\+0\.85%.*\+4\.06%/],
  now: ['calculate_summary', SINCE_NEWS],
  since: ['calculate_summary', SINCE_WEDNESDAY],
  timing: ['calculate_summary', ON_WEDNESDAY],
  sides: ['read_order_book', /2041\.70/],
  seats: ['read_stock_reference', /^(?:The seats that bought most on )?2026-03-04/],
  habits: ['read_dragon_tiger_seat', new RegExp(VALUES.seat)],
  'news.item price': ['calculate_summary', SINCE_NEWS],
  'news.item meaning': [undefined, /A headline[^]*(?:No language model|没有设置语言模型)/],
  'chart.indicator meaning': ['read_indicator', /RSI\(7\)/],
  'chart.divergence meaning': [undefined, /not on the chart|还没有这项分析/],
  'chart.resonance meaning': ['read_resonance_score', /votes?|投票/],
  'learning.lesson meaning': ['read_chart_patterns', /patterns|形态/],
  'patterns.card meaning': ['read_chart_patterns', /patterns|形态/],
  'wyckoff.card meaning': ['read_wyckoff_structure', /Phase|阶段/],
  'review.market today': ['calculate_summary', ON_WEDNESDAY],
  'review.sector today': ['read_sector', /(?:Not taken into account: |没有考虑：)2026-03-04/],
  'review.dragon today': ['read_dragon_tiger_market', ON_WEDNESDAY],
  'review.news today': ['read_market_news', ON_WEDNESDAY],
  'review.holdings today': ['read_review_workspace', /holds nothing|没有持仓/],
  'dailyBrief today': ['read_daily_brief', ON_WEDNESDAY],
  'research.financials meaning': ['read_company_financials', /2025Q3/],
  'research.valuation meaning': ['read_research_dataset', /P\/E|市盈率/],
  'research.events meaning': ['read_announcements', /filings|公告/],
}

/**
 * One case for each preset of each scene. A choice added to ASK_SCENES is tested without a change
 * here, and until ANSWERS knows it, the answer is expected to say that there is no language model.
 */
const choices = Object.entries(ASK_SCENES).flatMap(([scene, { presets }]) =>
  presets.map(({ intent }) => ({ scene, intent })),
)

test.each(choices)('$scene: $intent', async ({ scene, intent }) => {
  // The data of this scene is about the list of Wednesday, so its stock has to be one that was on
  // it.
  const subject = scene === 'dragon.stock' ? LISTED : SHARE
  const data = DATA[scene]
  // The key with the scene goes first, as in menuQuestionOf. "news.item price" expects the course
  // since the news, while "price" in a scene without its own entry expects today's. What neither
  // key finds needs a model and takes no step.
  const [step, tells] = ANSWERS[`${scene} ${intent}`] ?? ANSWERS[intent] ?? [undefined, NO_MODEL]
  for (const language of ['en', 'zh-CN'] as const) {
    // This has to come before the text is made: presetQuestionText gets no language, so it words
    // the question in the one set here.
    await speak(language)
    const { text } = presetQuestionText(scene, intent, { ...VALUES, symbol: subject.name })
    // Of the two instruments, those whose names stand in the worded text go along as mentions. The
    // entry has a data field only where DATA has something for the scene.
    const turn = await agent.answer(
      question({
        question: text,
        context: chart,
        responseLanguage: language,
        mentions: [subject, OTHER].filter(({ name }) => text.includes(name)),
        entry: { scene, intent, dispatch: 'fill', ...(data && { data }) },
      }),
    )
    // The text is on both sides just so that a failure shows which wording was asked. An answer
    // without tools has no first step, which matches an undefined one.
    expect({ text, step: turn.toolSteps?.[0]?.name, tells: turn.answer.interpretation }).toEqual({
      text,
      step,
      tells: expect.stringMatching(tells),
    })
  }
})

test.each([
  { lessonId: 'macd-cross', step: undefined, tells: /MACD/ },
  { lessonId: 'engulfing', step: 'read_chart_patterns', tells: /^Recent patterns .*\n.*engulfing/ },
  { lessonId: 'double-top', step: 'read_chart_patterns', tells: /^No recent “Double top/ },
])('what the lesson $lessonId says here', async ({ lessonId, step, tells }) => {
  await speak('en')
  // All three lessons ask the same text. What tells them apart is the lessonId in the data, so the
  // answer has to be chosen by it.
  const { text } = presetQuestionText('learning.lesson', 'meaning', { ...VALUES, symbol: SHARE.name })
  const data = { kind: 'lesson' as const, lessonId, instrumentId: SHARE.id }
  const entry = { scene: 'learning.lesson', intent: 'meaning', dispatch: 'fill' as const, data }
  const turn = await agent.answer(question({ question: text, context: chart, mentions: [SHARE], entry }))
  // Three outcomes: a lesson answered without a tool, one whose pattern was found lately, and one
  // whose pattern wasn't.
  expect({ step: turn.toolSteps?.[0]?.name, tells: turn.answer.interpretation }).toEqual({
    step,
    tells: expect.stringMatching(tells),
  })
})

test('what the user asks about an object is answered, and not what describes it', async () => {
  const text = `The news of ${WEDNESDAY} 10:00 about ${SHARE.name}: RSI(7)?`
  // CHOICES has no entry for "custom", with or without the scene, so menuQuestionOf gives
  // undefined and the topic has to come from the text. The news and its date stand first in it,
  // and must not win over the RSI.
  const entry = { scene: 'news.item', intent: 'custom', dispatch: 'fill' as const }
  const { answer } = await agent.answer(question({ question: text, context: chart, mentions: [SHARE], entry }))
  expect(answer.interpretation).toMatch(/^RSI\(7\) of Lanchuan Spirits, Daily, on its last closed bar/)
})

test.each(['en', 'zh-CN', 'zh-TW', 'ja', 'ko'] as const)(
  'whoever found the first tour too technical is told the trend without its score or an indicator in %s',
  async (language) => {
    await speak(language)
    // Taken from the translations after speak, so each run asks what the page shows in that
    // language. No mention or entry goes along, which leaves the chart to say what is meant.
    const asked = t('shellUi.firstMinute.done.plainPrompt')
    const turn = await agent.answer(question({ question: asked, context: chart, responseLanguage: language }))
    // The last step counts here, not the first as above, so other tools may run before the report.
    // The answer fails if it has a number starting with 100, or either indicator's name.
    expect({ step: turn.toolSteps?.at(-1)?.name, tells: turn.answer.interpretation }).toEqual({
      step: 'read_report',
      tells: expect.not.stringMatching(/\b100|MACD|RSI/),
    })
  },
)

test('a purchase in New York is told by its day there', async () => {
  await speak('en')
  const { text } = presetQuestionText('trade.record', 'timing', { ...VALUES, symbol: OTHER.name })
  // 14:00 at -05:00 is 19:00 UTC, which is 03:00 on Thursday in Beijing. Counted by Beijing's
  // days, the purchase would move to 2026-03-05, which ON_WEDNESDAY rejects.
  const buys = [{ timeMs: Date.parse(`${WEDNESDAY}T14:00-05:00`), price: 180 }]
  // The instrumentId inside the trade is what leads daysOfObject to the time zone of the exchange.
  // The date beside it isn't used, since the purchase has a time.
  const data: EntryData = { kind: 'review', view: 'trade', date: WEDNESDAY, trade: { instrumentId: OTHER.id, buys } }
  const entry = { scene: 'trade.record', intent: 'timing', dispatch: 'fill' as const, data }
  const { answer } = await agent.answer(question({ question: text, context: chart, mentions: [OTHER], entry }))
  expect(answer.interpretation).toMatch(ON_WEDNESDAY)
})
