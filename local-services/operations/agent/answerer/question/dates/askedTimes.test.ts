// An answer is about exactly the time that the question names. It is Thursday, 24 December 2026, just before 14:00 in Shanghai.
import { afterAll, expect, test } from 'vitest'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { answerBlockToTable } from '#agent/answers/turns/answerBlockToTable.ts'

/**
 * Asks an agent questions in English and Chinese against test services and checks which days,
 * figures and rows its answers name. The services, the agent and the chart context are opened once
 * while the module loads and shared by the tests. The clock has to be set before any question is
 * put, since words such as "yesterday" are read from it. Expected price changes aren't written
 * down but computed from the same market's quotes.
 */
const services = await TestServices.open()
// Speed 0 holds the clock still, so that "now" is the same moment in every test. The millisecond
// less matches the one that changeBetween takes off, so its "14:00" on this day is exactly now.
services.clock.set({ startMs: Date.parse('2026-12-24T14:00+08:00') - 1, speed: 0 })
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

const context = chartOf(services, '600519.SH')
const [SHARE, OTHER] = ['600519.SH', '000001.SZ'].map((symbol) => chartOf(services, symbol).instrumentId) as [
  string,
  string,
]

/**
 * Each time is Shanghai's and stands for the last quote before it. A day's change therefore starts
 * at 16:00 of the trading day before: for Monday, December 21, that is Friday the 18th. From 100
 * to 98.5 gives "−1.50%", with the true minus sign rather than a hyphen, and no change gives
 * "+0.00%".
 */
function changeBetween(instrumentId: string, from: string, to: string): string {
  const instrument = services.operations.catalogue().find(instrumentId)!
  const priceAt = (time: string) => services.surroundings.market!.quote(instrument, Date.parse(`${time}+08:00`) - 1)
  const change = 100 * (priceAt(to).last / priceAt(from).last - 1)
  return `${change < 0 ? '−' : '+'}${Math.abs(change).toFixed(2)}%`
}

test.each([
  { asked: 'today', span: 'On 2026-12-24', from: '2026-12-23T16:00', to: '2026-12-24T14:00' },
  { asked: 'yesterday', span: 'On 2026-12-23', from: '2026-12-22T16:00', to: '2026-12-23T16:00' },
  { asked: 'on December 21', span: 'On 2026-12-21', from: '2026-12-18T16:00', to: '2026-12-21T16:00' },
  { asked: 'over the last three years', span: /^From 2023-12-2\d to 2026-12-24/ },
])('which rose more $asked', async ({ asked, span, from, to }) => {
  const { answer } = await agent.answer(
    question({ question: `Which rose more ${asked}, 600519.SH or 000001.SZ?`, context }),
  )
  expect(answer.interpretation).toMatch(span)
  expect(answer.interpretation).not.toContain('Not taken into account')
  // The row of three years has no times, so its loop runs over nothing and only its span is
  // checked.
  for (const instrumentId of from ? [SHARE, OTHER] : [])
    expect(answer.interpretation).toContain(changeBetween(instrumentId, from!, to!))
})

test('the comparison of an afternoon on the chart has the figures of its question', async () => {
  // These are the starts of the first and the last five-minute bar. The answer names their ends,
  // 13:05 and 15:00, and the change counts from the first bar's end.
  const [fromMs, toMs] = ['2026-12-23T13:00', '2026-12-23T14:55'].map((time) => Date.parse(`${time}+08:00`))
  const { answer } = await agent.answer(
    question({
      question: 'A +1.00%, B −2.00% over 2026-12-23 13:05 ~ 15:00: How do they compare?',
      context: { ...context, interval: '5m' },
      mentions: [SHARE, OTHER].map((id) => ({ kind: 'instrument' as const, id, name: id })),
      entry: {
        scene: 'chart.compare',
        intent: 'stronger',
        dispatch: 'fill',
        data: {
          kind: 'chart_object',
          object: 'compare',
          instrumentId: SHARE,
          interval: '5m',
          adjustment: 'raw',
          compare: { instrumentIds: [SHARE, OTHER], fromMs, toMs },
        },
      },
    }),
  )
  expect(answer.interpretation).toContain('From 2026-12-23 13:05 to 2026-12-23 15:00')
  for (const instrumentId of [SHARE, OTHER])
    expect(answer.interpretation).toContain(changeBetween(instrumentId, '2026-12-23T13:05', '2026-12-23T15:00'))
})

test.each([
  { asked: 'What was the news today?', days: ['2026-12-24'] },
  { asked: '昨天有什么新闻', days: ['2026-12-23'] },
  { asked: 'What was the news on December 21?', days: ['2026-12-21'] },
  { asked: 'Is there any news about banks?', about: 'Banks' },
  { asked: '银行板块有什么新闻', about: '银行' },
  { asked: 'Global news', about: 'global markets' },
  { asked: 'What was the news about banks on December 21?', about: '2026-12-21 · Banks' },
])('$asked', async ({ asked, days, about = days![0]! }) => {
  const turn = await agent.answer(question({ question: asked, context }))
  expect(turn.answer.interpretation).toContain(about)
  expect(turn.answer.interpretation).not.toMatch(/Not taken into account|没有考虑/)
  // A table's first column begins with the date, and ten characters keep just "2026-12-24".
  // Without any blocks the set is empty, which fails where days are expected.
  const dates = turn.answerBlocks?.flatMap((block) =>
    answerBlockToTable(block).rows.map(([date]) => String(date).slice(0, 10)),
  )
  if (days) expect([...new Set(dates)]).toEqual(days)
})

test.each([
  { asked: 'When is the next CPI release?', dates: ['2027-01-09'] },
  { asked: '下周有什么经济数据公布', dates: ['2027-01-09', '2027-01-17'] },
])('$asked', async ({ asked, dates }) => {
  const { answer } = await agent.answer(question({ question: asked }))
  // Every date in the text counts, in its order, so naming even today's would fail. The week after
  // this Thursday ends on January 3, before both dates of the second row.
  expect(answer.interpretation.match(/20\d\d-\d\d-\d\d/g)).toEqual(dates)
})

test.each([
  { asked: 'CPI for October', rows: ['2026-10'], leavesOut: false },
  { asked: '2026年二季度的GDP', rows: ['2026Q2'], leavesOut: false },
  // The table begins later.
  { asked: '12月的北向资金', rows: expect.arrayContaining(['2026-12-23']), leavesOut: true },
])('$asked', async ({ asked, rows, leavesOut }) => {
  const { interpretation: told } = (await agent.answer(question({ question: asked }))).answer
  // A row's time is the first word behind "- " at the start of a line. Comparing both parts at
  // once also fails an answer that wrongly says it left something out.
  expect({
    rows: Array.from(told.matchAll(/^- (\S+)/gm), ([, time]) => time),
    leavesOut: /Not taken into account|没有考虑/.test(told),
  }).toEqual({ rows, leavesOut })
})

test('what an item of the news says is its text', async () => {
  const { market } = services.surroundings
  const steps = market!.news.on(dayOfDateKey('2026-12-23'), services.clock.now())
  let step = steps.next()
  // The items are what the iterator returns when it is done, which a for-of loop would drop, so it
  // is stepped by hand.
  while (!step.done) step = steps.next()
  const { id: newsId, title, content, timestamp: publishedAtMs } = step.value[0]!
  const data = { kind: 'news' as const, newsId, title, publishedAtMs }
  const entry = { scene: 'news.item', intent: 'meaning', dispatch: 'fill' as const, data }
  const { answer } = await agent.answer(question({ question: `“${title}”: What does it say?`, context, entry }))
  expect(answer.interpretation).toContain(content.slice(0, 20))
  expect(answer.interpretation).not.toContain('No language model')
})

// The first row calls changeBetween while the tests are still being collected, which needs the
// services already open. The third is 19:00 in New York, after the close, and the clock stands at
// 01:00 there, before the next regular session.
test.each([
  { published: '2026-12-23T14:43', told: changeBetween(SHARE, '2026-12-23T14:43', '2026-12-24T14:00') },
  { published: '2026-12-24T13:59', seconds: ':30', told: 'Since 2026-12-24 13:59' },
  { published: '2026-12-24T08:00', symbol: 'AAPL', told: 'has not traded since' },
])(
  'how the price has moved since news of $published',
  async ({ published, seconds = '', symbol = '600519.SH', told }) => {
    // The seconds go only into the timestamp, while the question and the expected text stay at the
    // minute.
    const publishedAtMs = Date.parse(`${published}${seconds}+08:00`)
    // The chart in the context stays on 600519.SH, so only this list tells that the news is about
    // another share.
    const instrumentIds = [chartOf(services, symbol).instrumentId]
    const { answer } = await agent.answer(
      question({
        question: `The news of ${published.replace('T', ' ')}: How has the price moved since?`,
        context,
        entry: {
          scene: 'news.item',
          intent: 'price',
          dispatch: 'fill',
          data: { kind: 'news', title: 'A', publishedAtMs, instrumentIds },
        },
      }),
    )
    expect(answer.interpretation).toContain(told)
    expect(answer.interpretation).toContain(published.replace('T', ' '))
  },
)
