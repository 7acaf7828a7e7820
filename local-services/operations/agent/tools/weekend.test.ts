/*
 * Asks the agent questions at fixed times, at first on a Saturday, and checks that its answers
 * take their figures from the right trading day and name that day. The tests share one set of
 * services and one clock, and all but the last share one client. The last two tests move the
 * clock, so they have to stay behind those that need the Saturday. Several expected values are
 * read from a second answer, so that two ways to the same figure are compared.
 */
import { afterAll, expect, test } from 'vitest'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { answerBlockToTable } from '#agent/answers/turns/answerBlockToTable.ts'
import type { AnswerKlineData, AnswerQuoteData } from '#packages/core/agent/blocks/answerData.ts'

const services = await TestServices.open()
// A Saturday, on which only coins are traded.
services.clock.set({ startMs: Date.parse('2026-12-26T10:31:07+08:00'), speed: 0 })
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

const [FRIDAY, SATURDAY] = ['2026-12-25', '2026-12-26']

/** Every number with a fraction, but for shortened ones such as 31.81K. */
const figuresOf = (text: string) =>
  (text.replaceAll('−', '-').match(/-?\d+\.\d+(?:e-\d+)?(?![\dA-Z])/g) ?? []).map(Number)

// The coin's analyses are dated Friday too, as its Saturday is still running at 10:31. Only its
// order book has Saturday's date.
test.each([
  { symbol: 'SHIB/USDT', bookDay: SATURDAY },
  { symbol: 'EUR/USD', bookDay: FRIDAY },
  { symbol: '600519.SH', bookDay: FRIDAY },
])('the figures and days of $symbol are the same in the text, the sources, the block and its file', async (row) => {
  for (const { asked, day } of [
    { asked: 'What does Wyckoff say?', day: FRIDAY },
    { asked: 'What does BOLL say?', day: FRIDAY },
    { asked: 'What does MACD say?', day: FRIDAY },
    { asked: 'What is the order book?', day: row.bookDay },
  ]) {
    const turn = await agent.answer(question({ question: asked, context: chartOf(services, row.symbol) }))
    const { analysisEvidence, answerBlocks = [], answer } = turn
    const [block] = answerBlocks
    // The point is required, so days and whole numbers are not compared. The digit in the
    // lookahead keeps 31.81K from being read as 31.8. The long minus is replaced first, because
    // Number would turn it into NaN.
    const told = figuresOf(answer.interpretation)
    const shown = block!.exportable ? answerBlockToTable(block!) : block!.a2ui
    // Compares numbers and not spellings, so 1.50 in the text matches 1.5 in the data. It looks
    // one way only: a place may hold more figures than the text tells.
    const missingIn = (place: unknown) => told.filter((figure) => !figuresOf(JSON.stringify(place)).includes(figure))
    // Without the check of `tells`, an answer with no figures would pass, since nothing could be
    // missing then.
    expect({
      asked,
      tells: told.length > 1,
      notInSources: missingIn(analysisEvidence),
      notInBlock: missingIn(shown),
      day: block!.sources[0]!.asOf,
    }).toEqual({ asked, tells: true, notInSources: [], notInBlock: [], day })
  }
})

// Profit comes from a report, so its day is a quarter's end and not the last trading day.
test.each([
  { asked: '各周期评分', day: FRIDAY },
  { asked: '净利润多少', day: '2026-09-30' },
])('the file of "$asked" names the day of its figures', async ({ asked, day }) => {
  const turn = await agent.answer(question({ question: asked, context: chartOf(services, '600519.SH') }))
  expect(turn.answerBlocks![0]!.sources[0]!.asOf).toBe(day)
})

test('a book whose trading is over is that of its day', async () => {
  const turn = await agent.answer(question({ question: 'What is the order book of 600519.SH?' }))
  expect(turn.answer.interpretation).toMatch(/^On 2026-12-25, .* that day/)
  expect(turn.answerBlocks![0]!.serverNotes).toContainEqual({ code: 'stale_source' })
})

// AAPL's last session is Thursday's, because the American exchanges are closed on Friday,
// Christmas Day. The question's own symbol counts here, not the chart's.
test.each([
  { asked: 'How is the market today?', told: /at the close of 2026-12-25\.$/m },
  { asked: '半导体板块怎么样', told: /2026-12-25/ },
  { asked: 'How did AAPL do last night?', told: /on 2026-12-24 / },
  // The week of 11-30 had not ended by then.
  { asked: 'What was the weekly RSI last month?', told: /at the close of 2026-11-27/ },
])('"$asked" is answered with the day of its figures', async ({ asked, told }) => {
  const turn = await agent.answer(question({ question: asked, context: chartOf(services, '600519.SH') }))
  expect(turn.answer.interpretation).toMatch(told)
})

test('the candles of a mainland share count its volume in lots, as its quote does', async () => {
  const context = chartOf(services, '600519.SH')
  const read = async (asked: string) =>
    (await agent.answer(question({ question: asked, context }))).answerBlocks![0]!.a2ui['dataModel']
  const { quote } = (await read('What is the price?')) as { quote: AnswerQuoteData }
  const { kline } = (await read('What does Wyckoff say?')) as { kline: AnswerKlineData }
  // A lot is 100 shares, so a volume left in shares would be 100 times the quote's.
  expect(kline.bars.at(-1)!.volume).toBe(quote.volume.value)
})

test("a year's range ends with Friday's night session, which belongs to Monday", async () => {
  const read = async (asked: string) =>
    (await agent.answer(question({ question: asked, context: chartOf(services, 'RB9999.SHF') }))).answer.interpretation
  const [, price] = / is at (\d+),/.exec(await read('What is the price?'))!
  expect(await read('52-week high')).toContain(`The last price of ${price} is`)
})

test("on Monday morning before the open, today's price limits are told, and not Friday's", async () => {
  services.clock.set({ startMs: Date.parse('2026-12-28T08:40:07+08:00'), speed: 0 })
  const read = async (asked: string) =>
    (await agent.answer(question({ question: asked, context: chartOf(services, '600519.SH') }))).answer.interpretation
  const [, price] = / is at ([\d.]+),/.exec(await read('What is the price?'))!
  // The price times 110 is the limit in hundredths, which is rounded before it is divided: 10.04
  // gives 1104.4, then 1104, then 11.04.
  const limit = (Math.round(Number(price) * 110) / 100).toFixed(2)
  expect(await read("What are today's limit prices?")).toContain(`are ${limit} (+10.00% `)
})

// With a close of 100 and a dividend of 2, the day's change counts from 98. A price of 99 is then
// up 1.02%, while unadjusted closes alone would show a fall of 1.00%.
test("an ex-dividend day has its quote's change, also on a chart of unadjusted prices", async () => {
  services.clock.set({ startMs: Date.parse('2026-06-15T16:30:07+08:00'), speed: 0 })
  const reader = new AgentClient(services, await services.register())
  const context = chartOf(services, '600519.SH', { adjustment: 'raw' })
  const read = async (asked: string) =>
    (await reader.answer(question({ question: asked, context }))).answer.interpretation
  const [, percent] = /[+−]([\d.]+%) on the day/.exec(await read('What is the price?'))!
  expect(await read('How did it do today?')).toContain(` ${percent} to `)
})
