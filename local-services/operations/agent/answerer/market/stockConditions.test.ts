/*
 * Runs whole questions in Chinese, English, Japanese and Korean through the reading of conditions
 * and compares the sentence that a user would be shown. Each question passes through
 * readableQuestion, then readStockConditions, and tellSearch puts the result into English. A
 * change to one rewording row can therefore break a question in another language, as all rows run
 * on every clause.
 */
import { expect, test } from 'vitest'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { readStockConditions, tellSearch } from './stockConditions.ts'

/** As traders type them. A condition is told whole, or what was typed is told as left out. */
test.each([
  ['哪些票跌破净资产了', 'P/B < 1'],
  ['想要股价5到8元，市值不到100亿的那种股票', 'Last price 5–8, Market value < 10B'],
  ['三个月跌掉四成的股票有什么', '60-day change ≤ −40%'],
  ['连续三天收红的低价股找找看', 'Days of rising in a row ≥ 3, Last price in the lowest 10%'],
  ['股息6%往上的有没有', 'Dividend yield ≥ 6%'],
  ['股息率高于3%的', 'Dividend yield > 3%'],
  ['主力净流入超过1个亿的', 'Main force net inflow > 100M'],
  ['半导体里市值小于100亿的票', 'Industry = Semiconductors, Market value < 10B'],
  ['今天在跌但5日涨幅超过20%的', 'Change < 0%, 5-day change > 20%'],
  ['站上季線、本益比又低的個股', 'Last price > 60-day average, P/E (TTM) in the lowest 20%'],
  ['跌破20日线的有多少只', 'Last price < 20-day average'],
  ['主板10元以下放量的', 'Board = Main board, Last price ≤ 10, Volume ratio ≥ 1.5'],
  ['换手5到10 市值30亿左右', 'Turnover rate 5–10%, Market value 2.7B–3.3B'],
  ['不要科技股，其他低pe的呢', 'Industry ≠ Semiconductors, Software, Telecommunications, P/E (TTM) in the lowest 20%'],
  ['which stocks under 20 yuan pay a dividend above 4%?', 'Last price < 20, Dividend yield > 4%'],
  ['stocks below 20 dollars with a dividend yield above 4%', 'Last price < 20, Dividend yield > 4%'],
  ['which stocks gained more than 20% in 60 days', '60-day change > 20%'],
  ['cheap stocks under 10 dollars', 'P/E (TTM) in the lowest 15%, P/B in the lowest 40%, Last price < 10'],
  ['companies trading at less than 12x earnings', 'P/E (TTM) < 12'],
  ['which ones are on a 4 day winning streak', 'Days of rising in a row ≥ 4'],
  ['mid caps between 2b and 10b that are green today', 'Market value 2B–10B, Change > 0%'],
  ['stocks under 5 bucks that jumped 10% today', 'Last price < 5, Change ≥ 10%'],
  ['3日続伸してる小型株ない？', 'Days of rising in a row ≥ 3, Market value in the lowest 30%'],
  ['5日で10%以上上がった株を一覧で', '5-day change ≥ 10%'],
  ['低PBR株ある？', 'P/B in the lowest 20%'],
  ['시가총액 상위 10개 회사', 'Market value in the top 10'],
  ['시총 크고 PBR 1 미만인 종목 좀 찾아 주세요', 'Market value in the top 20%, P/B < 1'],
  ['오늘 5% 넘게 빠진 종목', 'Change < −5%'],
  ['科创板里pe最低的', 'Board = STAR Market, P/E (TTM) in the lowest 5%'],
  ['连续三天放量上涨的有哪些票', 'Days of rising in a row ≥ 3, Volume ratio ≥ 1.5'],
  ['除了这只，还有哪些票也是超卖', 'RSI ≤ 32'],
  ['資金在流入但股價沒漲的個股', 'Net inflow > 0, Change ≤ 0%'],
  ['stocks with market cap over 500b that are down this month', 'Market value > 500B, 20-day change < 0%'],
  ['which are the ten largest stocks', 'Market value in the top 10'],
  ['株価が1000円台で今日上がってる銘柄', 'Last price 1000–2000, Change > 0%'],
  ['配当が一番多い会社はどこ', 'Dividend yield in the top 5%'],
  ['which company is worth the most', 'Market value in the top 5%'],
  ['어느 회사가 PBR이 제일 낮아?', 'P/B in the lowest 5%'],
  ['은행주 중에 PER 제일 낮은 거', 'Industry = Banks, P/E (TTM) in the lowest 5%'],
])('"%s"', (question, conditions) => {
  // Traditional characters depend on readableQuestion: the rule for "没涨" is written in simplified
  // ones, and "股價沒漲" is typed otherwise. An undefined result fails the row here, at the
  // destructuring.
  const { unmatched, ...spec } = readStockConditions(readableQuestion(question), { market: 'CN', language: 'en' })!
  // The empty list matters as much as the text, since a dropped clause would otherwise go
  // unnoticed.
  expect([tellSearch(spec, 'en'), unmatched]).toEqual([conditions, []])
})

// The last column is the clause as typed, without its asking words: "的" becomes a comma, "央企股票"
// stands alone, and "股票" is taken off.
test.each([
  ['i want small caps with revenue growth over 30%', 'Market value in the lowest 30%', 'revenue growth over 30%'],
  ['市净率低于1的央企股票', 'P/B < 1', '央企'],
])('what "%s" asks for beside a known condition is told by itself', (question, conditions, leftOut) => {
  // "With" after "caps" is cut like a comma, so the growth can fail without taking the small caps
  // along.
  const { unmatched, ...spec } = readStockConditions(readableQuestion(question), { market: 'CN', language: 'en' })!
  // Exactly one clause may be left over.
  expect([tellSearch(spec, 'en'), unmatched]).toEqual([conditions, [leftOut]])
})

// "多少" after "涨了" is deliberately not stripped as an asking word.
test('how much a sector has risen asks for its figure, and for no stocks', () => {
  // Undefined, and not an empty search, tells the caller that the question is about something
  // else.
  expect(readStockConditions('银行板块涨了多少', { market: 'CN', language: 'en' })).toBeUndefined()
})
