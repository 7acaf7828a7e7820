// Each field that stocks can be searched by, and how it is read. The review's canvases read the same table.
import { boardOf } from '#local-services/data/reference/shares/listings.ts'
import { limitRow } from '#local-services/data/reference/shares/limitRow.ts'
import { isPublished, PUBLISHED_AT } from '#local-services/market/days/MarketDays.ts'
import { netFlowOf } from '#local-services/market/readings/netFlowOf.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { ScreenGroupId } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenMarket } from '#packages/core/screen/ScreenSpec.ts'
import type { StockDay } from './StockDay.ts'

/**
 * What both kinds of field share. The id is the key of BY_ID, so it has to be unique over the
 * whole table, including the rows that are generated from lists.
 */
interface FieldFacts {
  id: string
  label: Texts
  group: ScreenGroupId
  unit?: Texts
  note?: Texts
  /** All unless given. */
  markets?: readonly ScreenMarket[]
}

/** A number, or in percent. A stock without a value never matches. */
export interface NumberField extends FieldFacts {
  /**
   * For 'percent', read returns percentage points: 5 stands for 5%, not 0.05.
   */
  kind: 'number' | 'percent'
  read: (stock: StockDay) => number | undefined
}

/** One of a few names, or several of them. */
export interface NameField extends FieldFacts {
  kind: 'category'
  /**
   * Returns a list even for a field with a single name, and an empty one where the stock has none.
   */
  read: (stock: StockDay) => readonly string[]
}

export type ScreenField = NumberField | NameField

/**
 * Counted in bars, not in calendar days.
 */
const YEAR_DAYS = 250
const USUAL_DAYS = 5
/**
 * Amounts are divided by this to fit the unit HUNDRED_MILLION: 2,500,000,000 is shown as 25.
 */
const YI = 1e8
/**
 * Each length becomes a field of its own, from ma5 to ma250.
 */
const AVERAGES = [5, 10, 20, 30, 60, 120, 250]
const MAINLAND = ['CN'] as const

const HUNDRED_MILLION: Texts = { 'zh-CN': '亿', 'zh-TW': '億', en: '×100M', ja: '億', ko: '억' }
const PERCENT: Texts = { 'zh-CN': '%', 'zh-TW': '%', en: '%', ja: '%', ko: '%' }

const text = (zhCN: string, zhTW: string, en: string, ja: string, ko: string): Texts => ({
  'zh-CN': zhCN,
  'zh-TW': zhTW,
  en,
  ja,
  ko,
})

/**
 * A whole of zero or NaN gives undefined instead of a division by zero. A part that is NaN passes
 * through as NaN, which some rows below use for a missing figure. For example, 3 of 60 gives 5.
 */
const percent = (part: number, whole: number) => (whole ? (100 * part) / whole : undefined)

/** The volume of the day against the usual one of the days before. */
function volumeRatio({ bars }: StockDay): number | undefined {
  // From the sixth bar from the end up to the one before the newest, so the day itself doesn't
  // raise the mean that it is measured against. A younger stock simply has fewer bars here.
  const before = bars.slice(-1 - USUAL_DAYS, -1)
  // Divided by the number of bars found, not by USUAL_DAYS. With only the newest bar there is
  // nothing before it, and 0 / 0 gives NaN, which the next line turns into undefined.
  const usual = before.reduce((sum, { volume }) => sum + volume, 0) / before.length
  return usual ? bars.at(-1)!.volume / usual : undefined
}

/**
 * Given a side, returns the read function of a row. The newest bar belongs to the window, so a
 * close at a new extreme gives 0. With a high of 20 and a close of 15, the result is -25.
 */
const extreme = (pick: 'high' | 'low') => (stock: StockDay) => {
  const prices = stock.bars.slice(-YEAR_DAYS).map((bar) => bar[pick])
  const reached = pick === 'high' ? Math.max(...prices) : Math.min(...prices)
  return percent(stock.bars.at(-1)!.close - reached, reached)
}

/** Zero on a day without one. Before the close, the days up to yesterday and today's price count. */
function limitUpDays(stock: StockDay): number {
  const { market, instrument, day, atMs } = stock
  const row = limitRow({ market, instrument, day, nowMs: atMs })
  // A row for the day settles the count, even when it says that the stock didn't end at its upper
  // limit. The live price below matters only while there is no such row.
  if (row) return row['limit'] === 'U' ? Number(row['limit_times']) : 0
  const limits = market.limits(instrument, atMs)
  // The price has to equal the limit exactly. A stock without limits can't have a run either.
  if (!limits || stock.quote.last !== limits.up) return 0
  const before = limitRow({ market, instrument, day: instrument.schedule.previousTradingDay(day), nowMs: atMs })
  // Today adds one to the run that stood on the previous trading day: after a count of 2 it is 3,
  // and after a day without a limit-up it is 1.
  return 1 + (before?.['limit'] === 'U' ? Number(before['limit_times']) : 0)
}

/** In the currency's hundred millions, of the last day whose flows are out. */
function netInflow({ market, instrument, day, atMs }: StockDay): number | undefined {
  // Until the day's flows are published, the figure is that of the previous trading day, so early
  // in the day the field still has a value.
  const isOut = isPublished(day, PUBLISHED_AT.moneyFlow, atMs)
  const report = market.day(instrument, isOut ? day : instrument.schedule.previousTradingDay(day), atMs)
  return report && netFlowOf(report) / YI
}

function auctionRatio(stock: StockDay): number | undefined {
  const { market, instrument, day, atMs } = stock
  const auction = market.auction(instrument, day, atMs)
  // The auction's volume as a share of the free float: 500,000 of 100,000,000 shares gives 0.5.
  // Without an auction the result is undefined.
  return auction && percent(auction.volume, stock.company.shares.float)
}

/**
 * Rows that differ only in a length or an indicator line are spread in from short lists. A
 * condition names its field by id, so renaming an id makes findField miss the conditions that
 * still use the old one.
 */
export const SCREEN_FIELDS: readonly ScreenField[] = [
  {
    id: 'price',
    label: text('最新价', '最新價', 'Last price', '現在値', '현재가'),
    group: 'price',
    kind: 'number',
    read: ({ quote }) => quote.last,
  },
  {
    id: 'pctChg',
    label: text('涨跌幅', '漲跌幅', 'Change', '騰落率', '등락률'),
    unit: PERCENT,
    group: 'price',
    kind: 'percent',
    // A last price of 11 after a close of 10 gives 10. A previous close of zero gives undefined.
    read: ({ quote: { last, previousClose } }) => percent(last - previousClose, previousClose),
  },
  ...[5, 20, 60].map((days): ScreenField => ({
    id: `pctChg${days}`,
    label: text(`${days} 日涨跌幅`, `${days} 日漲跌幅`, `${days}-day change`, `${days}日騰落率`, `${days}일 등락률`),
    unit: PERCENT,
    group: 'price',
    kind: 'percent',
    read: (stock) => stock.changeOver(days),
  })),
  {
    id: 'amplitude',
    label: text('振幅', '振幅', 'Amplitude', '振幅', '진폭'),
    unit: PERCENT,
    group: 'price',
    kind: 'percent',
    // A missing high or low becomes NaN and makes the whole result NaN, which fails each
    // comparison with a number. With ?? 0 a stock without a range would look like one with a huge
    // or negative swing.
    read: ({ quote: { high, low, previousClose } }) => percent((high ?? NaN) - (low ?? NaN), previousClose),
  },
  {
    id: 'fromHigh',
    label: text('距一年高点', '距一年高點', 'From the year’s high', '1年高値との差', '1년 고점 대비'),
    unit: PERCENT,
    group: 'price',
    kind: 'percent',
    read: extreme('high'),
  },
  {
    id: 'fromLow',
    label: text('距一年低点', '距一年低點', 'From the year’s low', '1年安値との差', '1년 저점 대비'),
    unit: PERCENT,
    group: 'price',
    kind: 'percent',
    read: extreme('low'),
  },
  {
    id: 'turnover',
    label: text('成交额', '成交額', 'Turnover', '売買代金', '거래대금'),
    unit: HUNDRED_MILLION,
    group: 'volume',
    kind: 'number',
    read: ({ quote }) => quote.turnover / YI,
  },
  {
    id: 'turnoverRate',
    label: text('换手率', '換手率', 'Turnover rate', '回転率', '회전율'),
    unit: PERCENT,
    group: 'volume',
    kind: 'percent',
    // Both figures have to count the same thing, single shares, or the rate is off by the size of
    // a lot.
    read: ({ quote, company }) => percent(quote.volume, company.shares.float),
  },
  {
    id: 'volumeRatio',
    label: text('量比', '量比', 'Volume ratio', '出来高比', '거래량비'),
    note: text(
      '当日成交量与前 5 日均量之比',
      '當日成交量與前 5 日均量之比',
      'The day’s volume against the mean of the five days before',
      '当日の出来高と直前5日平均の比',
      '당일 거래량과 직전 5일 평균의 비율',
    ),
    group: 'volume',
    kind: 'number',
    read: volumeRatio,
  },
  {
    id: 'netInflow',
    label: text('净流入', '淨流入', 'Net inflow', '純流入額', '순유입액'),
    unit: HUNDRED_MILLION,
    markets: MAINLAND,
    group: 'volume',
    kind: 'number',
    read: netInflow,
  },
  ...AVERAGES.map((days): ScreenField => ({
    id: `ma${days}`,
    label: text(`${days} 日均线`, `${days} 日均線`, `${days}-day average`, `${days}日移動平均`, `${days}일 이동평균`),
    group: 'trend',
    kind: 'number',
    read: (stock) => stock.average(days),
  })),
  ...(
    [
      ['macdDif', 'MACD DIF', 'MACD', 'dif'],
      ['macdDea', 'MACD DEA', 'MACD', 'dea'],
      ['macdHist', 'MACD', 'MACD', 'histogram'],
      ['rsi', 'RSI', 'RSI', 'rsi'],
      ['kdjK', 'KDJ K', 'KDJ', 'k'],
      ['kdjD', 'KDJ D', 'KDJ', 'd'],
      ['kdjJ', 'KDJ J', 'KDJ', 'j'],
    ] as const
  ).map(([id, name, type, line]): ScreenField => ({
    id,
    label: text(name, name, name, name, name),
    group: 'trend',
    kind: 'number',
    // The "as const" on the list keeps type and line as literal types, so this call is checked
    // against the names that indicator accepts.
    read: (stock) => stock.indicator(type, line),
  })),
  ...(
    [
      ['bollUpper', text('布林上轨', '布林上軌', 'Upper Bollinger band', 'ボリンジャー上限', '볼린저 상단'), 'upper'],
      [
        'bollMiddle',
        text('布林中轨', '布林中軌', 'Middle Bollinger band', 'ボリンジャー中央', '볼린저 중단'),
        'middle',
      ],
      ['bollLower', text('布林下轨', '布林下軌', 'Lower Bollinger band', 'ボリンジャー下限', '볼린저 하단'), 'lower'],
    ] as const
  ).map(([id, label, line]): ScreenField => ({
    id,
    label,
    group: 'trend',
    kind: 'number',
    read: (stock) => stock.indicator('BOLL', line),
  })),
  {
    id: 'atrPct',
    label: text('ATR 占价格', 'ATR 占價格', 'ATR of the price', '価格に対するATR', '가격 대비 ATR'),
    unit: PERCENT,
    group: 'trend',
    kind: 'percent',
    // The range is put in relation to the price so that cheap and dear stocks compare: an ATR of 2
    // at a price of 50 gives 4. Without an ATR the result is NaN.
    read: (stock) => percent(stock.indicator('ATR', 'atr') ?? NaN, stock.quote.last),
  },
  {
    id: 'marketValue',
    label: text('总市值', '總市值', 'Market value', '時価総額', '시가총액'),
    unit: HUNDRED_MILLION,
    group: 'company',
    kind: 'number',
    read: ({ company }) => company.marketValue / YI,
  },
  {
    id: 'floatValue',
    label: text('流通市值', '流通市值', 'Free-float value', '浮動株時価総額', '유통 시가총액'),
    unit: HUNDRED_MILLION,
    group: 'company',
    kind: 'number',
    // Worked out from the quote, so it moves with the last price, whereas marketValue above is
    // taken from the company as it stands.
    read: ({ quote, company }) => (quote.last * company.shares.float) / YI,
  },
  {
    id: 'pe',
    label: text('市盈率 TTM', '本益比 TTM', 'P/E (TTM)', 'PER（TTM）', 'PER(TTM)'),
    note: text(
      '亏损的公司没有市盈率',
      '虧損的公司沒有本益比',
      'A company with losses has none',
      '赤字企業にはありません',
      '적자 기업에는 없습니다',
    ),
    group: 'company',
    kind: 'number',
    // Passed on as the company holds it. The note's rule about losses isn't applied here.
    read: ({ company }) => company.priceEarningsTtm,
  },
  {
    id: 'pb',
    label: text('市净率', '股價淨值比', 'P/B', 'PBR', 'PBR'),
    group: 'company',
    kind: 'number',
    read: ({ company }) => company.priceBook,
  },
  {
    id: 'ps',
    label: text('市销率 TTM', '股價營收比 TTM', 'P/S (TTM)', 'PSR（TTM）', 'PSR(TTM)'),
    group: 'company',
    kind: 'number',
    read: ({ company }) => company.priceSalesTtm,
  },
  {
    id: 'industry',
    label: text('行业', '產業', 'Industry', '業種', '업종'),
    group: 'company',
    kind: 'category',
    // Wrapped in a list because a category is read as a list of names. No industry gives an empty
    // list, not a list with an empty entry.
    read: ({ instrument }) => (instrument.industry ? [instrument.industry] : []),
  },
  {
    id: 'concept',
    label: text('概念', '概念', 'Concept', 'テーマ', '테마'),
    group: 'company',
    kind: 'category',
    read: ({ instrument }) => instrument.concepts ?? [],
  },
  {
    id: 'board',
    label: text('板块', '板塊', 'Board', '市場区分', '시장 구분'),
    markets: MAINLAND,
    group: 'company',
    kind: 'category',
    // The key of the board, not its label, so a condition has to name the key as well.
    read: ({ instrument }) => [boardOf(instrument).key],
  },
  {
    id: 'limitUpDays',
    label: text('连板天数', '連續漲停天數', 'Limit-up days in a row', '連続ストップ高日数', '연속 상한가 일수'),
    markets: MAINLAND,
    group: 'price',
    kind: 'number',
    read: limitUpDays,
  },
  {
    id: 'auctionGap',
    label: text('竞价涨幅', '競價漲幅', 'Opening auction change', '寄付騰落率', '시가 단일가 등락률'),
    unit: PERCENT,
    markets: MAINLAND,
    group: 'auction',
    kind: 'percent',
    read({ market, instrument, day, atMs }) {
      const auction = market.auction(instrument, day, atMs)
      // The guard passes on undefined when there was no auction. A price of 10.5 against a
      // previous close of 10 gives 5.
      return auction && percent(auction.price - auction.previousClose, auction.previousClose)
    },
  },
  {
    id: 'auctionRate',
    label: text('竞价换手率', '競價換手率', 'Opening auction turnover rate', '寄付回転率', '시가 단일가 회전율'),
    unit: PERCENT,
    markets: MAINLAND,
    group: 'auction',
    kind: 'percent',
    read: auctionRatio,
  },
]

/**
 * Built once, when the module loads. If two rows shared an id, the later one would replace the
 * earlier without an error.
 */
const BY_ID = new Map(SCREEN_FIELDS.map((field) => [field.id, field]))

/**
 * Gives undefined both for an unknown id and for a field that the market doesn't have, so a caller
 * can't tell the two apart. netInflow, for instance, is found for CN only.
 */
export function findField(id: string, market: ScreenMarket): ScreenField | undefined {
  const field = BY_ID.get(id)
  return field && isOffered(field, market) ? field : undefined
}

export function isOffered({ markets }: ScreenField, market: ScreenMarket): boolean {
  // Without a list of markets, the optional call gives undefined and the field is offered
  // everywhere. An empty list would offer it nowhere.
  return markets?.includes(market) ?? true
}
