/*
 * Runs written questions in several languages through the date reader, with one fixed day as
 * today. Questions about the past must give the first and last day of a span, and some rows also
 * pin the exact words it was read from. Phrases that merely look like dates must give no words,
 * and questions about opening days are read forwards from the same day.
 */
import { expect, test } from 'vitest'
import { dateKeyOfDay, dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { dateWordsIn, dayAheadIn, lastDaysIn, spanNamed } from './datesInQuestion.ts'

/**
 * A Friday early in March. Changing it shifts the expected dates: January without a year now means
 * 2026, but November means 2025.
 */
const today = dayOfDateKey('2026-03-06')

// In "November to February 2026" the end is read first, as 2026-02-28, and November then becomes
// the latest one before it, 2025-11-01. "After January 12" starts on the 13th, while "自1月12日"
// keeps the 12th.
test.each<[written: string, from: string, to: string, words?: string]>([
  // Both ends, whichever of them names the year
  ['How much did it rise from March to June 2025?', '2025-03-01', '2025-06-30', 'March to June 2025'],
  ['November to February 2026', '2025-11-01', '2026-02-28'],
  ['显示2025年3月到6月', '2025-03-01', '2025-06-30', '2025年3月到6月'],
  ['1月到2月涨了多少', '2026-01-01', '2026-02-28'],
  ['2023年到2025年', '2023-01-01', '2025-12-31'],
  ['1/10 to 2/20', '2026-01-10', '2026-02-20'],
  ['between May and July', '2025-05-01', '2025-07-31'],
  ['3月から6月まで', '2025-03-01', '2025-06-30'],
  ['March 3 and 5', '2026-03-03', '2026-03-05'],
  ['2026-02-05到2026-01-05', '2026-01-05', '2026-02-05'],
  // Until today
  ['After January 12', '2026-01-13', '2026-03-06'],
  ['1月12日之后涨了多少', '2026-01-13', '2026-03-06'],
  ['自1月12日', '2026-01-12', '2026-03-06'],
  ['看看瀚辰银行一年的走势', '2025-03-07', '2026-03-06'],
  ['how did AAPL do over three months', '2025-12-07', '2026-03-06'],
  ['일주일 동안 얼마나 올랐어', '2026-02-28', '2026-03-06'],
  ['最近半个月跌了多少', '2026-02-20', '2026-03-06'],
  ['俩月跌了多少', '2026-01-07', '2026-03-06'],
  ['两个礼拜涨多少', '2026-02-21', '2026-03-06'],
  ['上个礼拜五', '2026-02-27', '2026-02-27'],
  ['how much did it drop last wk', '2026-02-23', '2026-03-01'],
  ['past 3 mos', '2025-12-07', '2026-03-06'],
  ['1y return', '2025-03-07', '2026-03-06'],
  ['52wk high', '2025-03-07', '2026-03-06'],
  ['last fri close', '2026-02-27', '2026-02-27'],
  ['price 6mo ago', '2025-09-06', '2025-09-06'],
  ['3ヶ月前の株価', '2025-12-06', '2025-12-06'],
  ['1년 전 주가', '2025-03-06', '2025-03-06'],
  ['半年前价格', '2025-09-06', '2025-09-06'],
  ['去年今天', '2025-03-06', '2025-03-06'],
  ['价格比三个月前高多少', '2025-12-06', '2026-03-06'],
  ['2023到2025年涨了多少', '2023-01-01', '2025-12-31'],
  ['春节以来', '2026-02-17', '2026-03-06'],
  ['since christmas', '2025-12-25', '2026-03-06'],
  ['2週間でどれくらい上がった', '2026-02-21', '2026-03-06'],
  ['what did it do in feb', '2026-02-01', '2026-02-28'],
  ['high of day', '2026-03-06', '2026-03-06'],
  ['1년 최고가', '2025-03-07', '2026-03-06'],
  ['3개월 수익률', '2025-12-07', '2026-03-06'],
  ['今年前三季度', '2026-01-01', '2026-09-30', '今年前三季度'],
  ['去年の3月から', '2025-03-01', '2025-03-31'],
  // One day alone
  ['去年年底', '2025-12-31', '2025-12-31', '去年年底'],
  ['三月三日涨了多少', '2026-03-03', '2026-03-03'],
  ['2月13日涨了多少', '2026-02-13', '2026-02-13'],
  ['9月30日和10月10日', '2025-09-30', '2025-09-30', '9月30日'],
  ['the structure after yesterday’s drop', '2026-03-05', '2026-03-05'],
])('%s', (asked, from, to, words) => {
  // Not `datesInQuestion`, which would cut the end of a span off at today.
  const span = spanNamed(asked, today)!
  // Both ends count, so three months back from March 6 begin on December 7.
  expect([span.from, span.to].map(dateKeyOfDay)).toEqual([from, to])
  if (words) expect(dateWordsIn(asked)).toBe(words)
  // The 13 in "2月13日涨了多少" must not be taken for a count of trading days; the 月 before it prevents
  // that.
  expect(lastDaysIn(asked)).toBeUndefined()
})

test.each(['5日均线', '周线怎么样', '哪一天涨得最多', '半年报', 'what may happen', '下半月'])(
  '%s names no day',
  (asked) => {
    expect(dateWordsIn(asked)).toBeUndefined()
  },
)

// "下周一" counts from the Monday of the current week, March 2, plus seven days. "Next Monday" takes
// the nearest Monday from today on, three days ahead.
test.each([
  ['下周一开盘吗', '2026-03-09'],
  ['来週の月曜は開いてる？', '2026-03-09'],
  ['다음 주 월요일에 열려요?', '2026-03-09'],
  ['Is it open next Monday?', '2026-03-09'],
  ['is it open on thanksgiving', '2026-11-26'],
  ['清明节休市吗', '2026-04-05'],
])('%s asks about a day to come', (asked, day) => {
  expect(dateKeyOfDay(dayAheadIn(asked, today)!)).toBe(day)
})
