import { Owner } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { INFOWAY_MARKETS } from '#packages/core/markets/calendars/infowayMarkets.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import { COUNTRY_MARKETS, type OverseasMarket } from '#packages/core/markets/marketCode.ts'
import { dateOfDay, DAY_MS, dayOfDate } from '#packages/core/markets/zones/days.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { ReturnRetry } from '#services/http/readThroughOutage.ts'
import { applyExchangeCalendar, type CalendarExchange } from './applyExchangeCalendar.ts'
import { injectInfowayCalendar, type InfowayCoverage } from './injectInfowayCalendar.ts'

const FRESH_FOR_MS = DAY_MS
const CHECK_INTERVAL_MS = DAY_MS / 2

/** These markets are refreshed along with Hong Kong. Their failures are ignored. */
const OTHER_MARKETS = byEdition<OverseasMarket[]>({ cn: ['US', 'KR'], global: ['US', ...COUNTRY_MARKETS] })

const CALENDARS = ['cn', 'hk'] as const
type Calendar = (typeof CALENDARS)[number]

const logger = createLogger('TradingCalendarBootstrap')

export interface CalendarServices {
  now(): number
  isSignedIn(): boolean
  onLogin(listener: () => void): () => void
  startVisibilityAwarePoll(task: () => void, intervalMs: number): () => void
  /** The dates are written YYYYMMDD. */
  fetchTradeCal(
    exchange: CalendarExchange,
    startDate: string,
    endDate: string,
  ): Promise<readonly { calDate: string; isOpen: boolean }[]>
  fetchInfowayReference(type: 'infoway_trading_days', parameters: Record<string, string>): Promise<readonly unknown[]>
  readInfowayCoverage(rows: readonly unknown[]): InfowayCoverage | undefined
}

/**
 * Replaces the built-in holiday calendars with the exchanges' own from the data service. It checks after each sign-in,
 * on a timer, and when the service is back, and reloads the calendars that are stale. No failure reaches a caller: the
 * previous calendar stays in force.
 */
export class TradingCalendarRefresh extends Owner {
  private readonly refreshedAtMs = new Map<Calendar, number>()
  private readonly returnRetry = this.own(new ReturnRetry(() => void this.completeAfterReturn()))
  private inFlight: Promise<void> | undefined
  private isStarted = false

  constructor(private readonly services: CalendarServices) {
    super()
  }

  async initTradingCalendarHydration(): Promise<void> {
    if (this.isStarted) return
    this.isStarted = true
    this.own(this.services.startVisibilityAwarePoll(() => void this.refreshIfSignedIn(), CHECK_INTERVAL_MS))
    this.own(this.services.onLogin(() => void this.ensureTradingCalendarHydrated()))
    await this.refreshIfSignedIn()
  }

  /** Refreshes what is stale. Callers share the refresh that is under way. */
  async ensureTradingCalendarHydrated(): Promise<void> {
    const nowMs = this.services.now()
    const stale = CALENDARS.filter(
      (calendar) => nowMs - (this.refreshedAtMs.get(calendar) ?? -Infinity) >= FRESH_FOR_MS,
    )
    if (stale.length === 0) return
    this.inFlight ??= this.hydrate(stale).then(() => (this.inFlight = undefined))
    await this.inFlight
  }

  /** Reads everything, stale or not. True when the mainland and Hong Kong both loaded. */
  hydrateRuntimeTradingCalendars(): Promise<boolean> {
    return this.hydrate(CALENDARS)
  }

  private async refreshIfSignedIn(): Promise<void> {
    if (this.services.isSignedIn()) await this.ensureTradingCalendarHydrated()
  }

  /** A refresh that began during the outage may still end without some calendars, so it is awaited and not joined. */
  private async completeAfterReturn(): Promise<void> {
    await this.inFlight
    await this.refreshIfSignedIn()
  }

  private async hydrate(asked: readonly Calendar[]): Promise<boolean> {
    const [loaded] = await Promise.all([
      Promise.all(asked.map((calendar) => this.load(calendar))),
      ...(asked.includes('hk') ? OTHER_MARKETS : []).map((market) => this.attempt(this.loadVendorList(market))),
    ])
    const failures = loaded.filter((isLoaded) => !isLoaded).length
    if (failures > 0)
      logger.warn(`[TradingCalendar] ${failures} runtime calendars unavailable; static fallback remains active`)
    else this.returnRetry.reset()
    return failures === 0
  }

  private async load(calendar: Calendar): Promise<boolean> {
    const isLoaded =
      calendar === 'cn'
        ? await this.attempt(this.loadExchangeCalendar('SSE'))
        : (await this.attempt(this.loadVendorList('HK'))) || (await this.attempt(this.loadExchangeCalendar('HKEX')))
    if (isLoaded) this.refreshedAtMs.set(calendar, this.services.now())
    return isLoaded
  }

  private async loadExchangeCalendar(exchange: CalendarExchange): Promise<boolean> {
    const year = this.yearIn(exchange)
    const rows = await this.services.fetchTradeCal(exchange, `${year - 1}0101`, `${year + 1}1231`)
    return applyExchangeCalendar(exchange, rows, {
      first: dayOfDate(year - 1, 1, 1),
      last: dayOfDate(year + 1, 12, 31),
    })
  }

  private async loadVendorList(market: OverseasMarket): Promise<boolean> {
    const year = this.yearIn(market)
    const infowayMarket = INFOWAY_MARKETS[market]
    const rows = await this.services.fetchInfowayReference('infoway_trading_days', {
      market: infowayMarket,
      beginDay: `${year}0101`,
      endDay: `${year}1231`,
      cache_only: 'true',
      lang: 'en',
    })
    return injectInfowayCalendar(infowayMarket, rows, this.services.readInfowayCoverage(rows))
  }

  private attempt(load: Promise<boolean>): Promise<boolean> {
    return load.catch((error: unknown) => {
      this.returnRetry.after(error)
      logger.debug('A calendar could not be read', error)
      return false
    })
  }

  /** Pages ask this as they start. The first question about a zone costs tens of milliseconds, and only New Year needs it. */
  private yearIn(market: string): number {
    const nowMs = this.services.now()
    const [yesterday, tomorrow] = [nowMs - DAY_MS, nowMs + DAY_MS].map((timeMs) => new Date(timeMs).getUTCFullYear())
    if (yesterday === tomorrow) return yesterday!
    return dateOfDay(zonedDay(nowMs, marketTimeZoneForMarket(market))).year
  }
}
