import { every, Turns } from '#local-services/http/turns.ts'
import type { MarketClock } from '#local-services/market/MarketClock.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import { Owner, type Release } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import type { NewsItem } from '#packages/core/wire/news.ts'

const LOOK_EVERY_MS = 1000

const log = createLogger('News')

/**
 * Tells of each news item when its time comes. It looks at the markets' clock only while somebody listens, and stores
 * nothing: a client that was away reads the news again.
 */
export class NewsWire extends Owner {
  private readonly listeners = new Listeners<[NewsItem]>('news', log)
  private readonly pulse = this.own(new Slot())
  private listenerCount = 0
  private toldUntilMs = 0
  private isLooking = false

  constructor(
    private readonly market: SimulatedMarket,
    private readonly clock: MarketClock,
  ) {
    super()
  }

  onItem(listener: (item: NewsItem) => void): Release {
    const remove = this.listeners.add(listener)
    if (this.listenerCount++ === 0) {
      this.toldUntilMs = this.clock.now()
      this.pulse.set(every(LOOK_EVERY_MS, () => void this.look()))
    }
    return () => {
      remove()
      if (--this.listenerCount === 0) this.pulse.clear()
    }
  }

  /** After a jump of the clock, only the items of the new day are told. */
  private async look(): Promise<void> {
    if (this.isLooking) return
    this.isLooking = true
    try {
      const nowMs = this.clock.now()
      const sinceMs = Math.min(this.toldUntilMs, nowMs)
      const items = await new Turns().run(this.market.news.on(zonedDay(nowMs, BEIJING_TIME_ZONE), nowMs))
      this.toldUntilMs = nowMs
      for (const item of items.toReversed()) if (item.timestamp > sinceMs) this.listeners.emit(item)
    } catch (error) {
      log.error('The news could not be read', error)
    } finally {
      this.isLooking = false
    }
  }
}
