import { MarketInstrumentResolutionError, type InstrumentResolver } from '#market-data/instruments/resolveInstrument.ts'
import { canonicalSymbolKey, symbolCodeKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { InstrumentId, StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { baseTimeframeOf } from '#packages/core/markets/timeframes/baseTimeframeOf.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import type { MarketStreamSubscription } from '#packages/core/stream/market/SubscribeRequests.ts'
import { isBarInterval, type BarInterval } from '#packages/core/wire/bars.ts'
import { SCOPED_CHANNEL_KEYS } from '#packages/core/wire/stream.ts'

const RESOLVE_RETRY_MS = { first: 5000, max: 60_000 }

const log = createLogger('RealtimeDataManager')

/** The channels that are streamed only for the instruments that ask for them. */
export type ScopedChannel = (typeof SCOPED_CHANNEL_KEYS)[number]

export interface RealtimeSubscriptionRecord {
  /** The instrument's `canonicalSymbolKey`. */
  readonly key: string
  /** The instrument as the first subscriber gave it. */
  readonly stock: StockInfo
  /** The instrument's `symbolCodeKey`, by which quotes, bars and notices name it. */
  readonly displayCode: string
  refs: number
  /** The references to each of the page's timeframes. Several of them may share one interval of the stream. */
  readonly timeframes: Map<string, number>
  readonly channelRefs: Map<ScopedChannel, number>
  instrumentId?: InstrumentId
  /** Pending while a resolution that failed for a passing reason waits for its next try. */
  readonly resolveRetry: Timer
}

interface SubscriptionsOptions {
  resolveInstrumentId: InstrumentResolver
  /** The demand may have changed. */
  onChange(): void
  /** The last record of this instrument is gone. */
  onRelease(instrumentId: InstrumentId): void
  onError(error: Error): void
}

/**
 * The instruments that the page's screens have subscribed, with counted references. A record joins the demand once
 * its identifier is resolved. A record with an identifier and one without may name the same instrument.
 */
export class Subscriptions {
  private readonly records = new Map<string, RealtimeSubscriptionRecord>()
  /** Every event looks its instrument up here. */
  private readonly recordsById = new Map<InstrumentId, RealtimeSubscriptionRecord[]>()

  constructor(private readonly options: SubscriptionsOptions) {}

  /** Returns the records in the order in which they were first subscribed. */
  get all(): RealtimeSubscriptionRecord[] {
    return [...this.records.values()]
  }

  withId(instrumentId: InstrumentId): readonly RealtimeSubscriptionRecord[] {
    return this.recordsById.get(instrumentId) ?? []
  }

  /** Returns the identifier itself for an instrument that nobody has subscribed. */
  displayCodeOf(instrumentId: InstrumentId): string {
    return this.recordsById.get(instrumentId)?.[0]?.displayCode || instrumentId
  }

  add(stock: StockInfo, timeframe?: string): void {
    const key = canonicalSymbolKey(stock)
    if (!key) return
    const record = this.records.get(key) ?? this.createRecord(key, stock)
    record.refs++
    if (timeframe) count(record.timeframes, normalizeTimeframe(timeframe), 1)
    this.options.onChange()
  }

  remove(stock: StockInfo, timeframe?: string): void {
    const record = this.records.get(canonicalSymbolKey(stock))
    if (!record) return
    if (timeframe) count(record.timeframes, normalizeTimeframe(timeframe), -1)
    if (--record.refs <= 0) this.drop(record)
    this.options.onChange()
  }

  /** Does nothing for an instrument that is not subscribed. */
  countChannel(stock: StockInfo, channel: ScopedChannel, step: 1 | -1): void {
    const record = this.records.get(canonicalSymbolKey(stock))
    if (!record) return
    count(record.channelRefs, channel, step)
    this.options.onChange()
  }

  clear(): void {
    for (const record of this.records.values()) this.drop(record)
  }

  /** Tries at once the resolutions that are waiting for their next try. */
  retryUnresolved(): void {
    for (const record of this.records.values()) if (record.resolveRetry.isPending) void this.resolve(record, 0)
  }

  /** Returns null while no record has an identifier. */
  buildSubscription(): MarketStreamSubscription | null {
    const instrumentIds = [...this.recordsById.keys()].sort()
    if (instrumentIds.length === 0) return null
    const series = instrumentIds.map((id) => [id, this.intervalsOf(id)] as const).filter(([, list]) => list.length > 0)
    const scoped = SCOPED_CHANNEL_KEYS.map(
      (channel) => [channel, instrumentIds.filter((id) => this.wantsChannel(id, channel))] as const,
    ).filter(([, ids]) => ids.length > 0)
    return {
      instrumentIds,
      channels: ['quote', ...(series.length > 0 ? ['bar'] : []), ...scoped.map(([channel]) => channel)],
      channelInstrumentIds: Object.fromEntries(scoped),
      intervals: [...new Set(series.flatMap(([, intervals]) => intervals))],
      // Without this the service would send every row of a watchlist the bars of every chart.
      instrumentIntervals: Object.fromEntries(series),
    }
  }

  wantsChannel(instrumentId: InstrumentId, channel: ScopedChannel): boolean {
    return this.withId(instrumentId).some(({ channelRefs }) => channelRefs.has(channel))
  }

  private intervalsOf(instrumentId: InstrumentId): BarInterval[] {
    const timeframes = this.withId(instrumentId).flatMap((record) => [...record.timeframes.keys()])
    return [...new Set(timeframes.flatMap((timeframe) => streamIntervalOf(timeframe) ?? []))].sort()
  }

  private createRecord(key: string, stock: StockInfo): RealtimeSubscriptionRecord {
    const record: RealtimeSubscriptionRecord = {
      key,
      stock,
      displayCode: symbolCodeKey(stock),
      refs: 0,
      timeframes: new Map(),
      channelRefs: new Map(),
      resolveRetry: new Timer(),
    }
    this.records.set(key, record)
    void this.resolve(record, 0)
    return record
  }

  private async resolve(record: RealtimeSubscriptionRecord, attempt: number): Promise<void> {
    // The record may be dropped, and its key subscribed anew, while the service is being asked.
    const isCurrent = () => this.records.get(record.key) === record
    record.resolveRetry.clear()
    try {
      const instrumentId = await this.options.resolveInstrumentId(record.stock)
      if (!isCurrent()) return
      record.instrumentId = instrumentId
      this.recordsById.set(instrumentId, [...this.withId(instrumentId), record])
      this.options.onChange()
    } catch (failure) {
      if (!isCurrent()) return
      log.warn(`instrument resolution failed: ${record.key}`, failure)
      if (!(failure instanceof MarketInstrumentResolutionError)) {
        const delayMs = Math.min(RESOLVE_RETRY_MS.first * 2 ** attempt, RESOLVE_RETRY_MS.max)
        record.resolveRetry.start(delayMs, () => void this.resolve(record, attempt + 1))
      }
      this.options.onError(failure instanceof Error ? failure : new Error(String(failure)))
    }
  }

  private drop(record: RealtimeSubscriptionRecord): void {
    const { key, instrumentId, resolveRetry } = record
    resolveRetry.clear()
    this.records.delete(key)
    if (!instrumentId) return
    const others = this.withId(instrumentId).filter((other) => other !== record)
    if (others.length > 0) return void this.recordsById.set(instrumentId, others)
    this.recordsById.delete(instrumentId)
    this.options.onRelease(instrumentId)
  }
}

/**
 * Returns the interval whose streamed bars keep a timeframe live: the timeframe itself, minutes for the intraday
 * view, and the base of a custom timeframe. Seconds and the call auction have none, and get quotes only.
 */
export function streamIntervalOf(timeframe: string): BarInterval | undefined {
  const id = normalizeTimeframe(timeframe)
  if (isBarInterval(id)) return id
  const base = id === 'intraday' ? '1m' : baseTimeframeOf(id)
  return isBarInterval(base) ? base : undefined
}

function count<Key>(counts: Map<Key, number>, key: Key, step: 1 | -1): void {
  const next = (counts.get(key) ?? 0) + step
  if (next > 0) counts.set(key, next)
  else counts.delete(key)
}
