/*
 * Declares the screener's conditions on volume, money flow, the dragon-tiger list and the opening
 * auction, with the helpers that fetch their figures. The moment `atMs` decides which day counts
 * for flows and lists: until those of the day are out, the previous trading day stands in. The
 * dragon-tiger fields work in two phases, `readLists` first and the lookup through `listingOn`
 * after it, both over the days that `listDays` gives. A report, listing or auction that is absent
 * leads to undefined, not to zero.
 */
import { text } from '#local-services/operations/api/languages.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import {
  isPublished,
  MAINLAND as MAINLAND_DAYS,
  PUBLISHED_AT,
  type Steps,
} from '#local-services/market/days/MarketDays.ts'
import { mainFlowOf } from '#local-services/market/days/orderSizes.ts'
import { ticksBetween } from '#local-services/market/prices/DayPath.ts'
import type { DragonListing } from '#local-services/market/dragon-tiger/DragonLists.ts'
import { sumOfSeats } from '#local-services/data/dragon-tiger/toListing.ts'
import { netFlowOf } from '#local-services/market/readings/netFlowOf.ts'
import { SHARES_PER_LOT } from '#packages/core/instruments/volumeUnitOf.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { HUNDRED_MILLION, MAINLAND, percent, PERCENT, YI, type MarketAt, type StockField } from './Field.ts'

const USUAL_DAYS = 5

/** Lists and money flows come out hours after the close. */
const LAST_PUBLISHED = text(
  '最近一个已公布数据的交易日',
  '最近一個已公布資料的交易日',
  'Of the last day whose figures are out',
  '数値が公表済みの直近取引日',
  '수치가 공개된 최근 거래일',
)

/**
 * The volume of the day's minutes so far against that of a usual minute. A suspended share has no volume of the day, and
 * neither has any share before the first minute.
 */
export function volumeRatio({
  instrument,
  day,
  atMs,
  bars: { volume },
  quote,
  isTraded,
}: StockDay): number | undefined {
  const windows = instrument.schedule.windowsOf(day)
  // The share of the day's trading time that has passed, from 0 to 1. After 60 of 240 trading
  // minutes it is 0.25.
  const traded = ticksBetween(windows, 0, atMs) / ticksBetween(windows, 0, Infinity)
  // Takes up to five bars before the newest, which is left out because it belongs to the day being
  // measured. Of seven bars these are the second to the sixth. A younger share simply has fewer.
  const before = volume.subarray(-1 - USUAL_DAYS, -1)
  // With no earlier bar this is 0 / 0, so NaN, which the test `usual > 0` below turns into
  // undefined.
  const usual = before.reduce((sum, shares) => sum + shares, 0) / before.length
  // The usual volume is scaled to the time passed, so a morning compares fairly with whole days.
  // With a usual 1,000,000 shares, a quarter of the day gone and 500,000 traded, the ratio is
  // 500,000 / 250,000 = 2. The tests come first to keep a zero out of the divisor.
  return isTraded && traded > 0 && usual > 0 ? quote.volume / (usual * traded) : undefined
}

/** Of the last day whose flows are out. */
function flowReport({ market, instrument, day, atMs }: StockDay) {
  // The choice of day follows the publishing time of money flows, not the close, so a reading in
  // between still uses the flows of the trading day before.
  const isOut = isPublished(day, PUBLISHED_AT.moneyFlow, atMs)
  return market.day(instrument, isOut ? day : instrument.schedule.previousTradingDay(day), atMs)
}

/**
 * Measured against the floating shares, as `turnoverRate` is, so the two rates can be compared
 * directly.
 */
function auctionRatio(stock: StockDay): number | undefined {
  const { market, instrument, day, atMs } = stock
  const auction = market.auction(instrument, day, atMs)
  return auction && percent(auction.volume, stock.company.shares.float)
}

/** The newest days whose lists are out, so many of them. */
function* listDays({ day, atMs }: Pick<MarketAt, 'day' | 'atMs'>, days: number): Iterable<Day> {
  // Asked for three days on a Friday whose list is not out yet, in a week without holidays, this
  // starts at Thursday and goes on to Wednesday and Tuesday. The count stays the same either way;
  // only the start moves.
  let at = isPublished(day, PUBLISHED_AT.dragonTiger, atMs) ? day : MAINLAND_DAYS.previousTradingDay(day)
  for (let left = days; left > 0; left--, at = MAINLAND_DAYS.previousTradingDay(at)) yield at
}

/** The market remembers its lists, so `listingOn` finds them ready. */
function* readLists(at: MarketAt, days: number): Steps<void> {
  // `yield*` passes the steps of each reading on to whoever runs the preparation, so any waiting
  // happens there and not in the lookup.
  for (const day of listDays(at, days)) yield* at.market.dragonLists.on(day, at.atMs)
}

function listingOn({ market, atMs }: MarketAt, day: Day, share: Instrument): DragonListing | undefined {
  // This runs the steps to their end without waiting for anything they yield. It therefore relies
  // on `readLists` having finished for the same day and moment. Only the value returned at the end
  // is used.
  const steps = market.dragonLists.on(day, atMs)
  let step = steps.next()
  while (!step.done) step = steps.next()
  return step.value.find((listing) => listing.share.instrumentId === share.instrumentId)
}

export const VOLUME_FIELDS: readonly StockField[] = [
  {
    id: 'turnover',
    label: text('成交额', '成交額', 'Turnover', '売買代金', '거래대금'),
    aliases: '成交金额|成交金額|amount|traded value',
    unit: HUNDRED_MILLION,
    place: 'volume',
    kind: 'number',
    read: ({ quote }) => quote.turnover / YI,
  },
  {
    id: 'volume',
    label: text('成交量', '成交量', 'Volume', '出来高', '거래량'),
    unit: text('手', '手', 'lots', 'ロット', '랏'),
    markets: MAINLAND,
    place: 'volume',
    kind: 'number',
    // The newest bar of a suspended share is of an earlier day.
    read: ({ quote }) => quote.volume / SHARES_PER_LOT,
    // Divided as in `read`, so the series and the single figure are both in lots.
    line: ({ columns }) => columns.volume.map((shares) => shares / SHARES_PER_LOT),
  },
  {
    id: 'turnoverRate',
    label: text('换手率', '週轉率', 'Turnover rate', '売買回転率', '회전율'),
    aliases: '换手|換手率|換手|周转率|週轉率|回転率|turnover ratio',
    unit: PERCENT,
    place: 'volume',
    kind: 'percent',
    read: ({ quote, company }) => percent(quote.volume, company.shares.float),
  },
  {
    id: 'volumeRatio',
    label: text('量比', '量比', 'Volume ratio', '出来高倍率', '거래량 비율'),
    note: text(
      '当日每分钟成交量与前 5 日均值之比',
      '當日每分鐘成交量與前 5 日均值之比',
      "The day's volume a minute against the mean of the five days before",
      '当日1分あたりの出来高と直前5日平均の比',
      '당일 분당 거래량과 직전 5일 평균의 비율',
    ),
    place: 'volume',
    kind: 'number',
    read: volumeRatio,
  },
  {
    id: 'netInflow',
    label: text('净流入', '淨流入', 'Net inflow', '純流入額', '순유입액'),
    note: LAST_PUBLISHED,
    aliases: '资金净流入|淨流入額|净流入额|money flow',
    unit: HUNDRED_MILLION,
    markets: MAINLAND,
    place: 'flow',
    kind: 'number',
    // An absent report stays undefined. Turning it into 0 would let the stock match a condition
    // such as "less than 1".
    read(stock) {
      const report = flowReport(stock)
      return report && netFlowOf(report) / YI
    },
  },
  {
    id: 'mainNetInflow',
    label: text('主力净流入', '主力淨流入', 'Main force net inflow', '大口資金の純流入額', '주력자금 순유입액'),
    note: LAST_PUBLISHED,
    aliases: '主力资金净流入',
    unit: HUNDRED_MILLION,
    markets: MAINLAND,
    place: 'flow',
    kind: 'number',
    read(stock) {
      const report = flowReport(stock)
      return report && mainFlowOf({ share: stock.instrument, report }) / YI
    },
  },
  {
    id: 'netInflowRate',
    label: text(
      '净流入占成交额',
      '淨流入占成交額',
      'Net inflow of turnover',
      '売買代金に占める純流入',
      '거래대금 대비 순유입',
    ),
    note: LAST_PUBLISHED,
    aliases: '净流入占比|淨流入占比',
    unit: PERCENT,
    markets: MAINLAND,
    place: 'flow',
    kind: 'percent',
    read(stock) {
      const report = flowReport(stock)
      // The flow and the turnover come from the same report. The turnover of the quote could
      // belong to a later day while the flows are still those of the day before.
      return report && percent(netFlowOf(report), report.turnover)
    },
  },
  {
    id: 'dragonTiger',
    label: text('登上龙虎榜', '登上龍虎榜', 'On the dragon-tiger list', '龍虎榜入り', '용호방 등재'),
    aliases: '龙虎榜|龍虎榜|上榜|dragon tiger',
    markets: MAINLAND,
    place: 'dragonTiger',
    kind: 'event',
    prepare: readLists,
    // One appearance within the days is enough. `prepare` must have been run for at least as many
    // days, since `listingOn` does not wait for a list.
    happens: (stock, days) => [...listDays(stock, days)].some((day) => listingOn(stock, day, stock.instrument)),
  },
  {
    id: 'dragonNet',
    label: text(
      '龙虎榜净买入',
      '龍虎榜淨買超',
      'Net buying on the dragon-tiger list',
      '龍虎榜の買い越し',
      '용호방 순매수',
    ),
    note: text(
      '只有最近一期榜单上的股票才有',
      '只有最近一期榜單上的股票才有',
      'Only of the stocks on the last list that is out',
      '公表済みの直近の龍虎榜に載った銘柄のみ',
      '가장 최근에 공개된 용호방에 오른 종목만',
    ),
    aliases: '榜单净买入|龙虎榜买入',
    unit: HUNDRED_MILLION,
    markets: MAINLAND,
    place: 'dragonTiger',
    kind: 'number',
    prepare: readLists,
    read(stock) {
      // `listDays` yields exactly one day when asked for one, so `day` is present.
      const [day] = listDays(stock, 1)
      const listing = listingOn(stock, day!, stock.instrument)
      if (!listing) return undefined
      // Seats from both sides of the listing are summed together, since the net needs all buying
      // and all selling. Sums of 300 million bought and 180 million sold give 1.2 in the field's
      // unit.
      const { buy, sell } = sumOfSeats([...listing.buyers, ...listing.sellers])
      return (buy - sell) / YI
    },
  },
  {
    id: 'auctionGap',
    label: text('竞价涨幅', '競價漲幅', 'Opening auction change', '寄付騰落率', '시가 단일가 등락률'),
    aliases: '高开|高開|opening gap',
    unit: PERCENT,
    markets: MAINLAND,
    place: 'auction',
    kind: 'percent',
    read({ market, instrument, day, atMs }) {
      const auction = market.auction(instrument, day, atMs)
      // The gap is taken from the previous close that comes with the auction: 10.50 after a close
      // of 10.00 is 5 percent.
      return auction && percent(auction.price - auction.previousClose, auction.previousClose)
    },
  },
  {
    id: 'auctionRate',
    label: text('竞价换手率', '競價週轉率', 'Opening auction turnover rate', '寄付売買回転率', '시가 단일가 회전율'),
    unit: PERCENT,
    markets: MAINLAND,
    place: 'auction',
    kind: 'percent',
    read: auctionRatio,
  },
]
