// Who bought and who sold: by share, over the whole market, and through the channel to Hong Kong. All come out in the
// evening, and all are sums of the same trades.
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import { marketRows, type PublishedDay } from '#local-services/data/reference/marketRows.ts'
import type { InstrumentDay } from '#local-services/data/reference/rowsByDay.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { connectTradesOf, isInConnect } from '#local-services/market/days/connectTrades.ts'
import {
  isPublished,
  MAINLAND,
  PUBLISHED_AT,
  type ShareDay,
  type Steps,
} from '#local-services/market/days/MarketDays.ts'
import { flowBySize } from '#local-services/market/days/orderSizes.ts'
import { netFlowOf } from '#local-services/market/readings/netFlowOf.ts'
import { northboundMetricOf } from '#packages/core/markets/northboundMetricOf.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { changePercent, keyOf, reportOf } from './dailyRows.ts'

const TEN_THOUSAND = 1e4
const MILLION = 1e6
const YI = 1e8
/** The days of fund flows that the daily summary brings. */
const SUMMARY_DAYS = 20
const TOP_COUNT = 10
/** The mainland's exchanges, with the codes under which their totals and their connect channels are listed. */
const EXCHANGES = [
  { market: 'SH', exchange: 'SSE', code: 'SH_MARKET', name: '上海市场', channel: '1' },
  { market: 'SZ', exchange: 'SZSE', code: 'SZ_MARKET', name: '深圳市场', channel: '3' },
] as const

/** Volumes are in lots, and amounts in 万元. */
export function moneyFlowRow(at: InstrumentDay): ReferenceRow | undefined {
  const report = isPublished(at.day, PUBLISHED_AT.moneyFlow, at.nowMs) ? reportOf(at) : undefined
  if (!report) return undefined
  const sizes = flowBySize({ share: at.instrument, report }).flatMap(
    ({ size, boughtLots, soldLots, boughtTurnover, soldTurnover }) => [
      [`buy_${size}_vol`, boughtLots],
      [`buy_${size}_amount`, boughtTurnover / TEN_THOUSAND],
      [`sell_${size}_vol`, soldLots],
      [`sell_${size}_amount`, soldTurnover / TEN_THOUSAND],
    ],
  )
  return {
    ...keyOf(at),
    ...Object.fromEntries(sizes),
    net_mf_vol: (2 * report.boughtVolume - report.volume) / at.instrument.lotSize,
    net_mf_amount: netFlowOf(report) / TEN_THOUSAND,
  }
}

/**
 * Amounts are in yuan: what was bought, less what was sold. `net_amount` is that of the main force, and rates are
 * shares of the turnover, in percent.
 */
export const marketFlow = marketRows(PUBLISHED_AT.moneyFlow, ({ day, shares }) => {
  const { net, turnover, bySize } = sumFlows(shares)
  const rateOf = (amount: number) => roundTo((100 * amount) / turnover, 2)
  const sizes = Object.entries(bySize).flatMap(([size, amount]) => [
    [`buy_${size}_amount`, amount],
    [`buy_${size}_amount_rate`, rateOf(amount)],
  ])
  return [{ trade_date: compactDate(day), net_amount: net, net_amount_rate: rateOf(net), ...Object.fromEntries(sizes) }]
})

/** The breadth of a day, its float market value in 亿元, and the money flows of the last days. */
export const marketDaily = marketRows(MAINLAND.profile.weeklySchedule.mon.at(-1)!.endMinute, dailySummary)

function* dailySummary({ market, day, nowMs, shares }: PublishedDay): Steps<ReferenceRow[]> {
  const flows: ReferenceRow[] = []
  for (let back = day, i = 0; i < SUMMARY_DAYS; i++, back = MAINLAND.previousTradingDay(back)) {
    if (!isPublished(back, PUBLISHED_AT.moneyFlow, nowMs)) continue
    const { net, bySize } = sumFlows(yield* market.days.on(back, nowMs))
    flows.unshift({ trade_date: compactDate(back), net_yi: net / YI, buy_elg_yi: bySize['elg']! / YI })
    yield
  }
  return [
    {
      trade_date: compactDate(day),
      ...countMoves(shares),
      float_mv: roundTo(floatValueOf(shares) / YI, 4),
      fund_flows: flows,
    },
  ]
}

/** Market values and the turnover are in 亿元, and the volume in 亿 shares. */
export const exchangeTotals = marketRows(MAINLAND.profile.weeklySchedule.mon.at(-1)!.endMinute, ({ day, shares }) =>
  EXCHANGES.map(({ market, exchange, code, name }) => {
    const listed = shares.filter(({ share }) => share.market === market)
    const total = (valueOf: (at: ShareDay) => number) =>
      roundTo(listed.reduce((sum, at) => sum + valueOf(at), 0) / YI, 4)
    return {
      trade_date: compactDate(day),
      ts_code: code,
      ts_name: name,
      exchange,
      com_count: listed.length,
      total_mv: total(({ share, report }) => report.close * booksOf(share).sharesOn(report.day).total),
      float_mv: roundTo(floatValueOf(listed) / YI, 4),
      amount: total(({ report }) => report.turnover),
      vol: total(({ report }) => report.volume),
      ...countMoves(listed),
    }
  }),
)

/**
 * Amounts are in millions: yuan for the northbound ones, and the turnover of Hong Kong's shares for the southbound. The
 * northbound figures are net flows or turnovers, as `northboundMetricOf` says.
 */
export const connectFlows = marketRows(PUBLISHED_AT.moneyFlow, function* ({ market, day, nowMs, shares }): Steps<
  ReferenceRow[]
> {
  const isNet = northboundMetricOf(compactDate(day)) === 'net_flow'
  const north = EXCHANGES.map((exchange) =>
    shares
      .filter(({ share }) => share.market === exchange.market)
      .map(connectTradesOf)
      .reduce((sum, { buy, sell }) => sum + (isNet ? buy - sell : buy + sell), 0),
  )
  let southbound = 0
  for (const share of market.catalogueAt(nowMs).ofClass('hk-stock')) {
    const report = market.day(share, day, nowMs)
    if (report) southbound += isNet ? netFlowOf(report) : report.turnover
    yield
  }
  const [hgt, sgt] = north.map((amount) => roundTo(amount / MILLION, 2))
  const [ggtSs, ggtSz] = [0.12, 0.08].map((part) => roundTo((part * southbound) / MILLION, 2))
  return [
    {
      trade_date: compactDate(day),
      ggt_ss: ggtSs,
      ggt_sz: ggtSz,
      hgt,
      sgt,
      north_money: roundTo(hgt! + sgt!, 2),
      south_money: roundTo(ggtSs! + ggtSz!, 2),
    },
  ]
})

/** The ten shares of each exchange that the channel traded most, in yuan. */
export const connectTop10 = marketRows(PUBLISHED_AT.moneyFlow, ({ day, shares }) => {
  const isNet = northboundMetricOf(compactDate(day)) === 'net_flow'
  return EXCHANGES.flatMap(({ market, channel }) =>
    shares
      .filter(({ share }) => share.market === market && isInConnect(share))
      .map((at) => ({ ...at, ...connectTradesOf(at) }))
      .sort((a, b) => b.buy + b.sell - a.buy - a.sell)
      .slice(0, TOP_COUNT)
      .map(({ share, report, buy, sell }, i) => ({
        trade_date: compactDate(day),
        ts_code: share.displaySymbol,
        name: nameOf(share),
        close: report.close,
        change: changePercent(report),
        rank: i + 1,
        market_type: channel,
        amount: buy + sell,
        net_amount: isNet ? buy - sell : null,
        buy: isNet ? buy : null,
        sell: isNet ? sell : null,
      })),
  )
})

/** `net` is the flow of the main force: of the large and the very large orders. */
function sumFlows(shares: readonly ShareDay[]): { net: number; turnover: number; bySize: Record<string, number> } {
  const bySize: Record<string, number> = {}
  let turnover = 0
  for (const at of shares) {
    turnover += at.report.turnover
    for (const { size, boughtTurnover, soldTurnover } of flowBySize(at))
      bySize[size] = (bySize[size] ?? 0) + boughtTurnover - soldTurnover
  }
  return { net: (bySize['lg'] ?? 0) + (bySize['elg'] ?? 0), turnover, bySize }
}

function countMoves(shares: readonly ShareDay[]) {
  const count = (sign: number) =>
    shares.filter(({ report }) => Math.sign(report.close - report.previousClose) === sign).length
  return { up_count: count(1), down_count: count(-1), flat_count: count(0) }
}

function floatValueOf(shares: readonly ShareDay[]): number {
  return shares.reduce((sum, { share, report }) => sum + report.close * booksOf(share).sharesOn(report.day).float, 0)
}
