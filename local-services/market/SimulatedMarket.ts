import type { Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { Catalogue } from './catalogue/Catalogue.ts'
import { isTraded, type Instrument } from './catalogue/Instrument.ts'
import { MarketDays } from './days/MarketDays.ts'
import { DragonLists } from './dragon-tiger/DragonLists.ts'
import { NewsDesk } from './news/NewsDesk.ts'
import { PriceHistory } from './prices/PriceHistory.ts'
import { registerKoreanHolidays } from './registerKoreanHolidays.ts'
import { readBars, type BarPage, type BarQuery } from './readings/readBars.ts'
import { readBook, type OrderBook } from './readings/readBook.ts'
import { readAuction, readDay, type AuctionReport, type DayReport } from './readings/readDay.ts'
import { readDeltas, readFlow, readTrades, type DeltaPoint, type OrderFlow } from './readings/readFlow.ts'
import { readExDates, type ExDate } from './readings/readExDates.ts'
import { readLimits, readQuote, type MarketQuote } from './readings/readQuote.ts'
import type { MarketTrade } from './readings/readTrades.ts'

const DEFAULT_SEED = 20_260_105

/** Today's, and those of the days that replays have reached. Making one takes some 30 ms. */
const MAX_CATALOGUES = 8
/** This is more than the catalogue holds. The bound exists for expired contracts, whose number is unlimited. */
const MAX_HISTORIES = 2000

/**
 * Simulates markets that open, trade and close by the real calendars. Every bar and quote is a function of seed,
 * instrument and time, so nothing is stored; the histories kept here are only a cache. A reading never reveals prices
 * later than its `nowMs`. `prices/README.md` explains the model.
 */
export class SimulatedMarket {
  private readonly catalogues = new LruMap<Day, Catalogue>(MAX_CATALOGUES)
  private readonly histories = new LruMap<string, PriceHistory>(MAX_HISTORIES)

  /** The A-shares' closed days, and the dragon-tiger lists made of them. */
  readonly days = new MarketDays(this)
  readonly dragonLists: DragonLists
  readonly news = new NewsDesk(this)

  constructor(readonly seed = DEFAULT_SEED) {
    registerKoreanHolidays()
    this.dragonLists = new DragonLists(this.days, seed)
  }

  /** Listings and expiries happen on the mainland, so the catalogue changes at midnight in Beijing. */
  catalogueAt(nowMs: number): Catalogue {
    const day = zonedDay(nowMs, BEIJING_TIME_ZONE)
    let catalogue = this.catalogues.get(day)
    if (!catalogue) this.catalogues.set(day, (catalogue = new Catalogue(day)))
    return catalogue
  }

  bars(instrument: Instrument, query: BarQuery): BarPage {
    return readBars(this.historyOf(instrument), query)
  }

  /** The payouts whose ex-dates have opened by now, oldest first. */
  exDates(instrument: Instrument, nowMs: number): ExDate[] {
    return readExDates(this.historyOf(instrument), nowMs)
  }

  quote(instrument: Instrument, nowMs: number): MarketQuote {
    return readQuote(this.historyOf(instrument), nowMs)
  }

  limits(instrument: Instrument, nowMs: number): { up: number; down: number } | undefined {
    return readLimits(this.historyOf(instrument), nowMs)
  }

  day(instrument: Instrument, day: Day, nowMs: number): DayReport | undefined {
    return readDay(this.historyOf(instrument), day, nowMs)
  }

  auction(instrument: Instrument, day: Day, nowMs: number): AuctionReport | undefined {
    return readAuction(this.historyOf(instrument), day, nowMs)
  }

  /** The order book, the trades and the order flow. Indices have none, and others only as `openBookDay` says. */
  book(instrument: Instrument, nowMs: number): OrderBook | undefined {
    return isTraded(instrument) ? readBook(this.historyOf(instrument), nowMs) : undefined
  }

  trades(instrument: Instrument, nowMs: number, range: { sinceMs: number; maxTicks: number }): MarketTrade[] {
    return isTraded(instrument) ? readTrades(this.historyOf(instrument), nowMs, range) : []
  }

  flow(instrument: Instrument, nowMs: number): OrderFlow | undefined {
    return isTraded(instrument) ? readFlow(this.historyOf(instrument), nowMs) : undefined
  }

  deltas(instrument: Instrument, nowMs: number, before?: DeltaPoint): DeltaPoint[] {
    return isTraded(instrument) ? readDeltas(this.historyOf(instrument), nowMs, before) : []
  }

  private historyOf(instrument: Instrument): PriceHistory {
    let history = this.histories.get(instrument.instrumentId)
    if (!history) {
      history = new PriceHistory(instrument, this.seed)
      this.histories.set(instrument.instrumentId, history)
    }
    return history
  }
}
