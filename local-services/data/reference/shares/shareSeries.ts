// Datasets that need the whole life of a share. They take `ts_code`, and dates like the daily tables. They are worked out
// on prices without the steps of payouts, and each row's prices are then those of its own day.
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { toColumns } from '#local-services/data/bars/Series.ts'
import { compactDate } from '#local-services/data/dates.ts'
import {
  readDay,
  selectInstruments,
  type Dataset,
  type DatasetRequest,
} from '#local-services/data/reference/Dataset.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { ChipLadder } from '#local-services/market/chips/ChipLadder.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import type { MarketBar } from '#local-services/market/readings/MarketBar.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { dailyBasicRow } from './dailyRows.ts'

const MAX_CODES = 20
const DEFAULT_SPAN_DAYS = 365
/** More days than any share has traded. */
const WHOLE_LIFE = 10_000
const LEAST_CHIPS_PERCENT = 0.01

interface ShareLife {
  request: DatasetRequest
  share: Instrument
  /** Every day that has closed, oldest first, in backward-adjusted prices. */
  bars: MarketBar[]
  /** What a day's prices were multiplied by. */
  factorOf: (bar: MarketBar) => number
  /** The day of a bar, and whether it was asked for. */
  dayOf: (bar: MarketBar) => Day
  isAsked: (bar: MarketBar) => boolean
}

/** The indicators of the charts, with their usual parameters, beside the valuations of the same day. */
export const technicalFactors = fromWholeLife(function* ({ request, share, bars, factorOf, dayOf, isAsked }) {
  const columns = toColumns(bars)
  const valuesOf = (type: string, params = {}) =>
    indicatorEngine.calculate(type, columns, params, share.displaySymbol).values
  const [macd, kdj, boll, cci] = ['MACD', 'KDJ', 'BOLL', 'CCI'].map((type) => valuesOf(type))
  const rsi = [6, 12, 24].map((period) => ({ period, series: valuesOf('RSI', { period })['rsi'] }))
  yield undefined
  for (let i = bars.length - 1; i >= 0; i--) {
    if (!isAsked(bars[i]!)) continue
    const at = (series: ArrayLike<number> | undefined, divisor = 1) => {
      const value = (series?.[i] ?? NaN) / divisor
      return Number.isNaN(value) ? null : roundTo(value, 4)
    }
    const factor = factorOf(bars[i]!)
    yield {
      ...dailyBasicRow({ market: request.market, instrument: share, day: dayOf(bars[i]!), nowMs: request.nowMs }),
      macd_dif: at(macd!['dif'], factor),
      macd_dea: at(macd!['dea'], factor),
      macd: at(macd!['histogram'], factor),
      kdj_k: at(kdj!['k']),
      kdj_d: at(kdj!['d']),
      kdj_j: at(kdj!['j']),
      ...Object.fromEntries(rsi.map(({ period, series }) => [`rsi_${period}`, at(series)])),
      boll_upper: at(boll!['upper'], factor),
      boll_mid: at(boll!['middle'], factor),
      boll_lower: at(boll!['lower'], factor),
      cci: at(cci!['cci']),
    }
  }
})

/** At which prices the holders bought, as percentiles. `winner_rate` is the percentage that stands in profit. */
export const chipPerformance = fromWholeLife(function* (life) {
  const rows: ReferenceRow[] = []
  let [lowest, highest] = [Infinity, 0]
  for (const { bar, ladder } of climb(life)) {
    lowest = Math.min(lowest, bar.low)
    highest = Math.max(highest, bar.high)
    if (!life.isAsked(bar)) continue
    const priceOf = (adjusted: number) => roundTo(adjusted / life.factorOf(bar), 2)
    const costs = [5, 15, 50, 85, 95].map((part) => [`cost_${part}pct`, priceOf(ladder.priceBelow(part / 100))])
    rows.push({
      ts_code: life.share.displaySymbol,
      trade_date: compactDate(life.dayOf(bar)),
      his_low: priceOf(lowest),
      his_high: priceOf(highest),
      ...Object.fromEntries(costs),
      weight_avg: priceOf(ladder.average()),
      winner_rate: roundTo(100 * ladder.partBelow(bar.close), 2),
    })
    yield undefined
  }
  yield* rows.reverse()
})

/** The percentage of the shares that was bought at each price, on the last day asked for. */
export const chipDistribution = fromWholeLife(function* (life) {
  const last = life.bars.findLast(life.isAsked)
  for (const { bar, ladder } of climb(life)) {
    if (bar !== last) continue
    yield* ladder.levels().flatMap(({ price, part }) =>
      100 * part < LEAST_CHIPS_PERCENT
        ? []
        : {
            ts_code: life.share.displaySymbol,
            trade_date: compactDate(life.dayOf(bar)),
            price: roundTo(price / life.factorOf(bar), 2),
            percent: roundTo(100 * part, 2),
          },
    )
    return
  }
})

function* climb({ share, bars, dayOf }: ShareLife): Iterable<{ bar: MarketBar; ladder: ChipLadder }> {
  if (bars.length === 0) return
  const [lowest, highest] = [Math.min(...bars.map(({ low }) => low)), Math.max(...bars.map(({ high }) => high))]
  const ladder = new ChipLadder(lowest, highest)
  const books = booksOf(share)
  for (const bar of bars) {
    ladder.add({ ...bar, floatShares: books.sharesOn(dayOf(bar)).float })
    yield { bar, ladder }
  }
}

function fromWholeLife(rowsOf: (life: ShareLife) => Iterable<ReferenceRow | undefined>): Dataset {
  return (request) => {
    const { market, query, nowMs } = request
    if (!query['ts_code']) throw invalid('ts_code is needed.')
    const shares = selectInstruments(request, 'cn-stock')
    if (shares.length > MAX_CODES) throw invalid(`ts_code may list ${MAX_CODES} codes at most.`)
    const today = market.catalogueAt(nowMs).day
    const only = readDay(query, 'trade_date')
    const last = only ?? readDay(query, 'end_date') ?? today
    const first = only ?? readDay(query, 'start_date') ?? last - DEFAULT_SPAN_DAYS
    function* rows() {
      for (const share of shares) {
        const page = market.bars(share, { interval: '1d', limit: WHOLE_LIFE, nowMs, adjustment: 'hfq' })
        const exDates = market.exDates(share, nowMs)
        const factorOf = (bar: MarketBar) => exDates.findLast(({ startMs }) => startMs <= bar.startMs)?.factor ?? 1
        const dayOf = (bar: MarketBar) => MAINLAND.dayOfDailyBar(bar.startMs)
        const isAsked = (bar: MarketBar) => dayOf(bar) >= first && dayOf(bar) <= last
        yield undefined
        yield* rowsOf({ request, share, bars: page.bars.filter(({ isFinal }) => isFinal), factorOf, dayOf, isAsked })
      }
    }
    return { rows: rows(), range: { first, last } }
  }
}
