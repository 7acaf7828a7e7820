/*
 * Puts `quote:stale` notices on the page's event bus, at most one for a symbol within 30 seconds.
 * A notice starts either from the state of a quote or from a business message, and both are
 * reduced to the same few values before the throttle decides.
 */
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { fieldsOf, scalarText } from '#packages/core/records/readFields.ts'
import type { QuoteV3 } from '#packages/core/wire/quotes.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { qualityOfState } from './streamRecords.ts'

export const QUOTE_STALE_THROTTLE_MS = 30_000

/** Announces stale quotes on the bus. Both streams report them, and a symbol's notices share one throttle. */
export class StaleQuotes {
  private readonly quoteStaleLastEmitAt = new Map<string, number>()

  maybeEmitQuoteStaleFromQuality(symbol: string, { state, asOfMs }: QuoteV3, serverTime: number): void {
    // A quote time of 0 counts as unknown and becomes null.
    if (qualityOfState(state) === 'stale') this.announce(symbol, asOfMs || null, serverTime)
  }

  emitQuoteStaleFromBusiness(payload: unknown): void {
    const { symbol, code, lastQuoteAt, staleSinceMs, serverTime } = fieldsOf(payload)
    // A blank symbol falls back to the code. With neither, the notice is dropped.
    const name = scalarText(symbol)?.trim() || scalarText(code)?.trim()
    if (name) this.announce(name, numberOrNull(lastQuoteAt), serverTime, staleSinceMs)
  }

  clear(): void {
    this.quoteStaleLastEmitAt.clear()
  }

  private announce(symbol: string, lastQuoteAt: number | null, serverTime: unknown, staleSinceMs?: unknown): void {
    const now = Date.now()
    // The first notice passes because the difference is then infinite. Later ones wait until
    // 30,000 ms after the last one sent, and those held back do not extend the wait.
    if (now - (this.quoteStaleLastEmitAt.get(symbol) ?? -Infinity) < QUOTE_STALE_THROTTLE_MS) return
    this.quoteStaleLastEmitAt.set(symbol, now)
    // -1 stands for an unknown age. A quote time ahead of the page's clock gives 0 instead of a
    // negative age.
    const sinceLastQuoteMs = lastQuoteAt === null ? -1 : Math.max(0, now - lastQuoteAt)
    eventBus.emit('quote:stale', {
      symbol,
      staleSinceMs: isFiniteNumber(staleSinceMs) ? staleSinceMs : sinceLastQuoteMs,
      lastQuoteAt,
      serverTime: isFiniteNumber(serverTime) && serverTime > 0 ? serverTime : now,
    })
  }
}
