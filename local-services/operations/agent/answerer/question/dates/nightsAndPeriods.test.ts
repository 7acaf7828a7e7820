// Questions about a future whose nights belong to the next trading day, and about results of a named period.
import { afterAll, expect, test } from 'vitest'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'

/**
 * All tests here share these services and their one clock, which each call of ask sets anew before
 * it asks. Tests that ran side by side would move each other's time.
 */
const services = await TestServices.open()
const agent = new AgentClient(services, await services.register())
afterAll(() => services.close())

async function ask(time: string, symbol: string, text: string): Promise<string> {
  // Times are written as in Shanghai, whatever zone the test machine has, and speed 0 holds the
  // clock still while the answer is made.
  services.clock.set({ startMs: Date.parse(`${time}+08:00`), speed: 0 })
  // One Han character is enough for a Chinese answer, so the patterns below are Chinese or English
  // as their question is.
  const responseLanguage = /\p{Script=Han}/u.test(text) ? 'zh-CN' : 'en'
  const context = chartOf(services, symbol)
  const { answer } = await agent.answer(question({ question: text, origin: 'typed', context, responseLanguage }))
  return answer!.interpretation
}

// 2026-03-10 is a Tuesday.
test.each([
  { time: '2026-03-10T16:00', today: '03-10', yesterday: '03-09', week: '03-10', opening: '03-10：21:00–23:00' },
  { time: '2026-03-10T22:10', today: '03-11', yesterday: '03-10', week: '03-11' },
  { time: '2026-03-10T23:01', today: '03-11', yesterday: '03-10', week: '03-11', opening: '03-11：09:00' },
  { time: '2026-03-11T00:30', today: '03-11', yesterday: '03-10', week: '03-11', opening: '03-11：09:00' },
  { time: '2026-03-13T22:10', today: '03-16', yesterday: '03-13', week: '03-13' },
  { time: '2026-03-14T12:00', today: '03-16', yesterday: '03-13', week: '03-13', opening: '03-16：09:00' },
])('at $time, rebar tells of the days that are meant', async ({ time, today, yesterday, week, opening }) => {
  const tell = (text: string) => ask(time, 'RB9999.SHF', text)
  expect(await tell('今天涨了多少')).toMatch(`2026-${today}，`)
  expect(await tell('昨天涨了多少')).toMatch(`2026-${yesterday}，`)
  expect(await tell('3月10日涨了多少')).toMatch('2026-03-10，')
  // On Friday 03-13 at 22:10, "today" is already Monday 03-16, yet the week still ends on 03-13.
  expect(await tell('本周涨了多少')).toMatch(`2026-03-09 至 2026-${week} `)
  // Rows without an opening are those at 22:10, within the night from 21:00 to 23:00. One minute
  // after its end, at 23:01, the next opening is 09:00.
  expect(await tell('什么时候开盘')).toMatch(opening ? `2026-${opening}` : '现在正在交易')
})

test("a night that goes on after midnight has its own evening's hours", async () => {
  // This is a Saturday by the calendar, but Friday's night lasts until 01:00, so the answer has to
  // carry Friday's date.
  expect(await ask('2026-03-14T00:30', 'CU9999.SHF', '什么时候收盘')).toMatch(/现在正在交易。2026-03-13 .+21:00–01:00/)
})

/**
 * Without the s flag, ".+" stays on the first line, so the newest quarter has to open the second.
 */
const LATEST = /^There are no results for .+\nIn 2026Q3,/

// All are asked on 2026-12-29. Without a year, H1 means 2026, while 年报 means 2025, the last full
// year.
test.each([
  ['First quarter 2026 results', /^In 2026Q1,/],
  ['Results for the third quarter of 2025', /^In 2025Q3,/],
  ['Net income in Q2 2023', /^In 2023Q2,/],
  ['Earnings in the first half of 2025?', /^In the first half of 2025,/],
  ['H1 2025 revenue', /^In the first half of 2025,/],
  ['H1 results', /^In the first half of 2026,/],
  ['H2 results', /^There are no results for the second half of 2026 here/],
  ['2025年年中业绩', /^岚川酒业2025年上半年/],
  ['annual revenue 2016', /^In 2016,/],
  ['中报净利润', /^岚川酒业2026年上半年/],
  ['去年年报业绩', /^岚川酒业2025年营/],
  ['年报业绩', /^岚川酒业2025年营/],
  ['2025年三季报', /^岚川酒业2025Q3/],
  ['岚川酒业2023年报', /^岚川酒业2023年营/],
  ['岚川酒业2024年一季报', /^岚川酒业2024Q1/],
  ['岚川酒业2025年度报告', /^岚川酒业2025年营/],
  ['What was the close on March 3, 2025?', /^(?!.*2026-03-03).+ on 2025-03-03/s],
  ['Revenue in 2017?', /^In 2017,.+ of CNY [\d.]+B, \+/],
  ['Results of Q4 2026', LATEST],
  ['Revenue in 2001', LATEST],
  ['本季度涨了多少', /^2026-10-08 至 2026-12-29 /],
])('%s', async (text, told) => {
  expect(await ask('2026-12-29T14:00', '600519.SH', text)).toMatch(told)
})

// 2027-01-01 is a Friday. Its week has had trading since Monday 12-28, so that answer must end
// without a note, which "[^N]*$" checks.
test.each([
  ['今年涨了多少', /2026-12-31.*没有考虑：今年。$/s],
  ['How did it do this month?', /2026-12-31.*Not taken into account: this month\.$/s],
  ['How did it do this week?', /from 2026-12-28 to 2026-12-31 [^N]*$/],
  ['今天涨了多少', /2026-12-31[^没]*$/],
])('on the morning of a new year, "%s" names a period without any trading', async (text, told) => {
  expect(await ask('2027-01-01T10:00', '600519.SH', text)).toMatch(told)
})

// On Monday 01-04 the newest day is the whole week so far. On Tuesday it no longer is, and the
// note is expected.
test.each([
  ['2027-01-01T10:00', 'How did the market do this year?', /Not taken into account: this year\.$/],
  ['2027-01-04T10:30', 'How did the market do this week?', /^(?!.*Not taken into account)/s],
  ['2027-01-05T10:30', 'How did the market do this week?', /Not taken into account: this week\.$/],
])('at %s, "%s" is told by the newest day if that is all of it', async (time, text, told) => {
  expect(await ask(time, '600519.SH', text)).toMatch(told)
})

// In New York these are 15:30 and 19:00 on 12-31, before and after the close at 16:00.
test.each([
  ['2027-01-01T04:30', '2026-12-30'],
  ['2027-01-01T08:00', '2026-12-31'],
])('at %s, the trading day before is over in New York', async (time, day) => {
  expect(await ask(time, 'AAPL', '前一交易日收盘价')).toMatch(`${day}，`)
})
