/*
 * Checks how questions about market holidays are answered, mostly end to end: a question is put to
 * an agent with the chart of 600519.SH as context, and the interpretation in its answer is
 * compared with known dates. The tests share one set of services and its clock, which is set anew
 * before each question, so they must run one after another. The reading of "since" is checked
 * directly on `spanNamed`, without the agent.
 */
import { afterAll, expect, test } from 'vitest'
import { AgentClient, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { dateKeyOfDay, DAY_MS, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { spanNamed } from './datesInQuestion.ts'

/** From its first day on, the market has opened again by then. */
const LONGEST_HOLIDAY_MS = 10 * DAY_MS

const services = await TestServices.open()
const agent = new AgentClient(services, await services.register())
const context = chartOf(services, '600519.SH')
afterAll(() => services.close())

async function ask(text: string, atMs: number): Promise<string> {
  services.clock.set({ startMs: atMs, speed: 0 })
  const { answer } = await agent.answer(question({ question: text, context }))
  return answer.interpretation
}

// The dates run from 2027 to 2031 without a gap, because the test finds a year by its distance
// from 2027. They are the days of the holidays themselves, and a closure may begin earlier: 春节 is
// 2027-02-06 here, but the closure below starts on 2027-02-05.
test.each([
  { holiday: '元旦', dates: ['2027-01-01', '2028-01-01', '2029-01-01', '2030-01-01', '2031-01-01'] },
  { holiday: '春节', dates: ['2027-02-06', '2028-01-26', '2029-02-13', '2030-02-03', '2031-01-23'] },
  { holiday: '耶稣受难日', dates: ['2027-03-26', '2028-04-14', '2029-03-30', '2030-04-19', '2031-04-11'] },
  { holiday: '复活节', dates: ['2027-03-28', '2028-04-16', '2029-04-01', '2030-04-21', '2031-04-13'] },
  { holiday: '清明', dates: ['2027-04-05', '2028-04-04', '2029-04-04', '2030-04-05', '2031-04-05'] },
  { holiday: '五一', dates: ['2027-05-01', '2028-05-01', '2029-05-01', '2030-05-01', '2031-05-01'] },
  { holiday: '端午', dates: ['2027-06-09', '2028-05-28', '2029-06-16', '2030-06-05', '2031-06-24'] },
  { holiday: '中秋', dates: ['2027-09-15', '2028-10-03', '2029-09-22', '2030-09-12', '2031-10-01'] },
  { holiday: '国庆', dates: ['2027-10-01', '2028-10-01', '2029-10-01', '2030-10-01', '2031-10-01'] },
  { holiday: '感恩节', dates: ['2027-11-25', '2028-11-23', '2029-11-22', '2030-11-28', '2031-11-27'] },
  { holiday: '圣诞节', dates: ['2027-12-25', '2028-12-25', '2029-12-25', '2030-12-25', '2031-12-25'] },
])(
  'once $holiday is over, the next one is a year ahead, and "since" counts from the last',
  async ({ holiday, dates }) => {
    for (const year of [2027, 2028, 2030]) {
      // For 2028 the slice starts at index 1, so `last` is the date in 2028 and `next` the one in
      // 2029.
      const [last, next] = dates.slice(year - 2027) as [string, string]
      const answer = await ask(`${holiday}开盘吗？`, Date.parse(`${last}T10:00+08:00`) + LONGEST_HOLIDAY_MS)
      // The day after the holiday is the earliest "today" for which it already lies in the past.
      const since = spanNamed(`${holiday}以来`, dayOfDateKey(last) + 1)!.from
      expect({ since: dateKeyOfDay(since), answer }).toEqual({ since: last, answer: expect.stringContaining(next) })
    }
  },
)

// The third case asks during one closure and expects the one after it, in April.
test.each([
  { at: '2027-02-08', text: '春节休市几天', closed: '2027-02-05 – 2027-02-14', next: '2027-02-15' },
  { at: '2027-10-04', text: '国庆开盘吗', closed: '2027-10-01 – 2027-10-07', next: '2027-10-08' },
  { at: '2027-02-08', text: '下一次休市是什么时候', closed: '2027-04-03 – 2027-04-05', next: '2027-04-06' },
  { at: '2027-06-08', text: '端午节开盘吗', closed: '2027-06-09', next: '2027-06-10' },
])('on $at, "$text" is about $closed', async ({ at, text, closed, next }) => {
  expect(await ask(text, Date.parse(`${at}T10:00+08:00`))).toContain(
    `doesn't trade on ${closed}. Its next trading day is ${next}:`,
  )
})

test('a date that no calendar has is named as left out', async () => {
  const answer = await ask('Is it open on June 31?', Date.parse('2027-01-05T10:00+08:00'))
  // The hours fall back to the day of asking. `[^]*` also matches across line breaks, which a dot
  // would not.
  expect(answer).toMatch(/Its hours on 2027-01-05: [^]*Not taken into account: June 31\./)
})
