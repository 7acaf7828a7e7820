/*
 * Holds the rows for prices, price limits, names and dates, with the helpers that are too long to
 * stand in a row. Each reader gets a StockDay and takes the current price from its quote, the
 * history from its bars, and limits and reports from its market. The moment atMs is handed on to
 * the market and the books, so that a reader works from what was out at that time. Numbers and
 * states are read for the day itself, while events are asked about a span of days before or after
 * it.
 */
import { text } from '#local-services/operations/api/languages.ts'
import { dateOfDay } from '#packages/core/markets/zones/days.ts'
import { isSpecialTreatment } from '#packages/core/markets/priceLimits.ts'
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { MAINLAND, percent, PERCENT, type StockField } from './Field.ts'
import { tradingDaysFrom } from './tradingDaysFrom.ts'

const YEAR_DAYS = 250

const extreme =
  (pick: 'high' | 'low') =>
  ({ bars }: StockDay) => {
    // The bars are kept in columns, and subarray gives a view without copying. A stock with fewer
    // bars is measured over those it has.
    const prices = bars[pick].subarray(-YEAR_DAYS)
    const reached = pick === 'high' ? Math.max(...prices) : Math.min(...prices)
    // Zero at the extreme itself. A low of 8 and a close of 10 give 25.
    return percent(bars.close.at(-1)! - reached, reached)
  }

function risingDays({ bars: { close, length } }: StockDay): number {
  let days = 0
  // The first test keeps both bars of the pair inside the column. Closes of 12, 11.5, 12, 13 give
  // 2, as the fall to 11.5 ends the run. An equal close ends it too.
  while (days + 1 < length && close.at(-1 - days)! > close.at(-2 - days)!) days++
  return days
}

/** Zero on a day without one. Before the close, the days up to yesterday and today's price count. */
function limitUpDays({ market, instrument, day, atMs, quote }: StockDay): number {
  // Undefined when there is no report for that day, which differs from a count of 0.
  const countUntil = (last: number) => {
    const report = market.day(instrument, last, atMs)
    return report && market.days.limitUpsUntil({ share: instrument, report }, atMs)
  }
  const closed = countUntil(day)
  // A count of 0 has to return here as well. With a plain truth test, a finished day without a
  // limit-up would go on to the live price below.
  if (closed !== undefined) return closed
  // Without any volume, the last price is no sign of trading today, so it can't extend a run.
  if (quote.volume === 0 || quote.last !== market.limits(instrument, atMs)?.up) return 0
  // After a run of 2 up to the previous trading day, the result is 3. Without a report for that
  // day it is 1.
  return 1 + (countUntil(instrument.schedule.previousTradingDay(day)) ?? 0)
}

/**
 * The order decides between states. With an upper limit of 11, a last price of 11 is 'up', and a
 * high of 11 with a last price of 10.6 is 'opened'. A stock that touched the upper limit and now
 * stands at the lower one is 'down'.
 */
function limitState({ market, instrument, atMs, quote }: StockDay): string {
  const limits = quote.volume > 0 ? market.limits(instrument, atMs) : undefined
  if (!limits) return 'none'
  if (quote.last === limits.up) return 'up'
  if (quote.last === limits.down) return 'down'
  return quote.high === limits.up ? 'opened' : 'none'
}

export const PRICE_FIELDS: readonly StockField[] = [
  {
    id: 'price',
    label: text('最新价', '最新價', 'Last price', '現在値', '현재가'),
    aliases: '价格|價格|收盘价|收盤價|收盘|收盤|股价|股價|现价|現價|close|closing price|price|終値|株価|종가|주가',
    place: 'price',
    kind: 'number',
    isPrice: true,
    read: ({ quote }) => quote.last,
    line: ({ columns }) => columns.close,
  },
  {
    id: 'pctChg',
    label: text('涨跌幅', '漲跌幅', 'Change', '騰落率', '등락률'),
    aliases: '涨幅|漲幅|当日涨幅|當日漲幅|今日涨幅|今日漲幅|涨了|漲了|change today|rise|gain|上昇率|상승률',
    unit: PERCENT,
    place: 'price',
    kind: 'percent',
    read: ({ quote: { last, previousClose } }) => percent(last - previousClose, previousClose),
  },
  {
    id: 'pctChgDays',
    label: text('区间涨跌幅', '區間漲跌幅', 'Period change', '期間騰落率', '기간 등락률'),
    aliases:
      '{n}日涨跌幅|{n}日漲跌幅|{n}日涨幅|{n}日漲幅|近{n}日涨幅|近{n}日漲幅|{n}-day change|{n}日騰落率|{n}일 등락률',
    unit: PERCENT,
    place: 'price',
    kind: 'percent',
    parameters: [{ label: text('天数', '天數', 'Days', '日数', '일수'), usual: 5, min: 1, max: 250 }],
    screened: {
      prefix: 'pctChg',
      values: [5, 20, 60],
      label: text('{n} 日涨跌幅', '{n} 日漲跌幅', '{n}-day change', '{n}日騰落率', '{n}일 등락률'),
    },
    // The assertion needs a caller that passes the one parameter. The screener's fields carry it
    // in ref.args, such as [20] for pctChg20.
    read: (stock, [days]) => stock.changeOver(days!),
  },
  {
    id: 'amplitude',
    label: text('振幅', '振幅', 'Amplitude', '振幅', '진폭'),
    unit: PERCENT,
    place: 'price',
    kind: 'percent',
    read: ({ quote: { high, low, previousClose } }) => percent((high ?? NaN) - (low ?? NaN), previousClose),
  },
  {
    id: 'risingDays',
    label: text('连涨天数', '連漲天數', 'Days of rising in a row', '続伸日数', '연속 상승일수'),
    aliases: '连续上涨天数|連續上漲天數|连续上涨|連續上漲|连涨|連漲|rising days',
    place: 'price',
    kind: 'number',
    isCount: true,
    // Without trading there is no value at all, so a condition such as "at most 0" doesn't catch a
    // suspended stock.
    read: (stock) => (stock.isTraded ? risingDays(stock) : undefined),
  },
  {
    id: 'fromHigh',
    label: text('距一年高点', '距一年高點', "From the year's high", '1年高値との差', '1년 고점 대비'),
    aliases: '距离一年高点|距離一年高點|距52周高点|距52週高點|距年内高点|距年內高點',
    unit: PERCENT,
    place: 'price',
    kind: 'percent',
    read: extreme('high'),
  },
  {
    id: 'fromLow',
    label: text('距一年低点', '距一年低點', "From the year's low", '1年安値との差', '1년 저점 대비'),
    unit: PERCENT,
    place: 'price',
    kind: 'percent',
    read: extreme('low'),
  },
  {
    id: 'limitUpDays',
    label: text('连板天数', '連續漲停天數', 'Limit-up days in a row', '連続ストップ高日数', '연속 상한가 일수'),
    aliases: '连板|连板数|连续涨停|連續漲停|limit-ups in a row',
    markets: MAINLAND,
    place: 'limits',
    kind: 'number',
    isCount: true,
    read: limitUpDays,
  },
  {
    id: 'limitState',
    label: text('涨跌停', '漲跌停', 'Price limit', '値幅制限', '가격제한폭'),
    markets: MAINLAND,
    place: 'limits',
    kind: 'state',
    states: {
      up: text('涨停', '漲停', 'At the limit up', 'ストップ高', '상한가'),
      opened: text('炸板', '漲停打開', 'Fell back from the limit up', 'ストップ高から反落', '상한가 이탈'),
      down: text('跌停', '跌停', 'At the limit down', 'ストップ安', '하한가'),
      none: text('未触及', '未觸及', 'Neither', 'なし', '해당 없음'),
    },
    read: limitState,
  },
  {
    id: 'limitUpEvent',
    label: text('出现涨停', '出現漲停', 'Closed at the limit up', 'ストップ高を記録', '상한가 기록'),
    aliases: '有过涨停|有過漲停|曾涨停|曾漲停|hit the limit up',
    markets: MAINLAND,
    place: 'limits',
    kind: 'event',
    happens({ market, instrument, day, atMs }, days) {
      // The day itself is the first of the days, so 3 covers it and the two trading days before. A
      // day without a report uses up one of them.
      for (let at = day, left = days; left > 0; left--, at = instrument.schedule.previousTradingDay(at)) {
        const report = market.day(instrument, at, atMs)
        // The close has to equal the limit. Touching it during the day isn't enough.
        if (report?.limits && report.close === report.limits.up) return true
      }
      return false
    },
  },
  {
    id: 'name',
    label: text('股票名称', '股票名稱', 'Name', '銘柄名', '종목명'),
    aliases: '名称|名稱|名字',
    place: 'company',
    kind: 'text',
    read: ({ instrument }) => writtenNamesOf(instrument).join(' '),
  },
  {
    id: 'isSpecialTreatment',
    label: text('风险警示（ST）', '風險警示（ST）', 'Under risk warning (ST)', 'リスク警告（ST）', '위험 경고(ST)'),
    aliases: 'ST股|ST 股|ST|special treatment',
    markets: MAINLAND,
    place: 'company',
    kind: 'flag',
    read: ({ instrument }) => isSpecialTreatment(nameOf(instrument)),
  },
  {
    id: 'listedDays',
    label: text('上市天数', '上市天數', 'Trading days since the listing', '上場後の取引日数', '상장 후 거래일수'),
    note: text('最多数到 500 天', '最多數到 500 天', 'Counted up to 500', '最大500日', '최대 500일'),
    aliases: '上市|上市时间|上市時間',
    place: 'dates',
    kind: 'number',
    isCount: true,
    // Nothing caps the count here, so the limit in the note depends on how many bars the stock
    // carries.
    read: ({ bars }) => bars.length,
  },
  {
    id: 'exDividend',
    label: text('除权除息', '除權除息', 'Ex-dividend day', '権利落ち日', '배당락일'),
    aliases: '除权|除息|除权息|除權|分红|分紅|dividend',
    markets: MAINLAND,
    place: 'dates',
    kind: 'event',
    isAnnounced: true,
    happens(stock, days, side) {
      const { day, atMs, instrument } = stock
      const books = booksOf(instrument)
      const { first, last } = tradingDaysFrom(day, days, side)
      // Asks for the year of the day and the two before it, and flatMap drops the years without a
      // payout. For a day in 2024 these are 2024, 2023 and 2022.
      const payouts = [0, 1, 2].flatMap((yearsBack) => books.payoutFor(dateOfDay(day).year - yearsBack) ?? [])
      // An ex-day up to the stock's day counts by its date alone. A later one counts only if it
      // had been announced by atMs, so a search for a past day doesn't know the future.
      return payouts.some(
        ({ exDay, datedDay }) => exDay >= first && exDay <= last && (exDay <= day || books.isAnnounced(datedDay, atMs)),
      )
    },
  },
  {
    id: 'unlock',
    label: text('限售解禁', '限售解禁', 'Locked shares released', '売却制限の解除', '보호예수 해제'),
    aliases: '解禁|lock-up',
    markets: MAINLAND,
    place: 'dates',
    kind: 'event',
    isAnnounced: true,
    happens({ instrument, day }, days, side) {
      const { first, last } = tradingDaysFrom(day, days, side)
      // Both ends of the span belong to it, and one release inside is enough.
      return booksOf(instrument).unlocks.some((unlock) => unlock.day >= first && unlock.day <= last)
    },
  },
]
