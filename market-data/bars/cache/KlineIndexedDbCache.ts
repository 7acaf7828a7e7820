import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { KlineDatabase } from './KlineDatabase.ts'

const DEFAULT_MAX_AGE_MS = 5 * MINUTE_MS
const FRONT_SIZE = 100
const KLINE_FRONT_LIFETIME_MS = MINUTE_MS
const STOCK_FRONT_LIFETIME_MS = 10 * MINUTE_MS
/** Writing 10,000 bars blocks the page for about 15 ms. By this time the bars have been drawn. */
const WRITE_DELAY_MS = 250
const MAX_IDLE_WAIT_MS = 2000
const CANDLE_FIELDS = ['time', 'open', 'high', 'low', 'close', 'volume']

export interface KlineDimensions {
  dataSource?: string | undefined
  prepost?: boolean | undefined
  adjust?: string | undefined
  instrumentKind?: string | undefined
}

interface KlineCacheRecord {
  key: string
  symbol: string
  period: string
  data: Candle[]
  updatedAt: number
}

/** An instrument, filed under the text in `symbol`. */
type StockRecord = StockInfo & { symbol: string }

const log = createLogger('KlineIndexedDbCache')

let instance: KlineIndexedDbCache | undefined

onStartFresh(() => {
  instance?.dispose()
  instance = undefined
})

/**
 * Keeps bar series across page loads. A small front in memory serves what was read or written within the last minute,
 * also while the database is out of order. Series are written when the page is idle, or when it is being left.
 */
export class KlineIndexedDbCache extends Owner {
  private readonly database: KlineDatabase
  private readonly front = new LruMap<string, { data: unknown; expiry: number }>(FRONT_SIZE)
  private readonly unwritten = new Map<string, KlineCacheRecord>()

  constructor(factory: IDBFactory | undefined = pageDatabases()) {
    super()
    this.database = this.own(new KlineDatabase(factory))
    if (typeof window === 'undefined') return
    this.own(listen(window, 'pagehide', () => this.leave()))
    this.own(listen(window, 'pageshow', ({ persisted }: PageTransitionEvent) => persisted && this.database.initDB()))
  }

  static getInstance(): KlineIndexedDbCache {
    return (instance ??= new KlineIndexedDbCache())
  }

  isMemoryFallback(): boolean {
    return this.database.isMemoryFallback
  }

  ready(): Promise<void> {
    return this.database.ready()
  }

  /** The front answers first, whatever `maxAgeMs` says. */
  async getKline(
    symbol: string,
    period: string,
    maxAgeMs = DEFAULT_MAX_AGE_MS,
    dimensions?: KlineDimensions,
  ): Promise<Candle[] | null> {
    const key = buildKlineKey(symbol, period, dimensions)
    const recent = this.fromFront<Candle[]>(key)
    if (recent) return recent
    const record = await this.read<KlineCacheRecord>('getKline', 'klines', key)
    // A write may have come in during the read, and is newer than the record.
    const written = this.fromFront<Candle[]>(key)
    if (written || !record || Date.now() - (record.updatedAt ?? 0) > maxAgeMs) return written ?? null
    if (!isValidCandleArray(record.data)) {
      log.warn(`Invalid candle data in IndexedDB for ${key}`)
      return null
    }
    this.front.set(key, { data: record.data, expiry: Date.now() + KLINE_FRONT_LIFETIME_MS })
    return record.data
  }

  /** Resolves when the series is written or could not be. It rejects only for data that is no series. */
  async setKline(symbol: string, period: string, data: Candle[], dimensions?: KlineDimensions): Promise<void> {
    if (!Array.isArray(data)) throw new TypeError('data must be an array')
    if (!isValidCandleArray(data)) throw new TypeError('Invalid candle data: missing required fields')
    const key = buildKlineKey(symbol, period, dimensions)
    this.front.set(key, { data, expiry: Date.now() + KLINE_FRONT_LIFETIME_MS })
    if (this.database.isMemoryFallback) return
    this.unwritten.set(key, { key, symbol, period, data, updatedAt: Date.now() })
    await pageIdle()
    await this.write(key)
  }

  async deleteKline(symbol: string, period: string, dimensions?: KlineDimensions): Promise<void> {
    const key = buildKlineKey(symbol, period, dimensions)
    this.front.delete(key)
    this.unwritten.delete(key)
    await this.database.run('deleteKline', 'klines', 'readwrite', (store) => store.delete(key))
  }

  async getStock(symbol: string): Promise<StockRecord | null> {
    return this.fromFront(`stock:${symbol}`) ?? (await this.read<StockRecord>('getStock', 'stocks', symbol)) ?? null
  }

  async setStock(stock: StockRecord): Promise<void> {
    this.front.set(`stock:${stock.symbol}`, { data: stock, expiry: Date.now() + STOCK_FRONT_LIFETIME_MS })
    await this.database.run('setStock', 'stocks', 'readwrite', (store) =>
      store.put({ ...stock, updatedAt: Date.now() }),
    )
  }

  /** The store "userData" stays as it is. */
  async clearCache(): Promise<void> {
    this.front.clear()
    this.unwritten.clear()
    for (const name of ['klines', 'stocks', 'quotes'] as const) {
      await this.database.run('clearCache', name, 'readwrite', (store) => store.clear())
    }
  }

  private fromFront<Data>(key: string): Data | undefined {
    const entry = this.front.get(key)
    return entry && entry.expiry > Date.now() ? (entry.data as Data) : undefined
  }

  private read<Stored>(operation: string, storeName: 'klines' | 'stocks', key: string): Promise<Stored | undefined> {
    return this.database.run(operation, storeName, 'readonly', (store) => store.get(key) as IDBRequest<Stored>)
  }

  /** When several writes of one series are waiting, only the last is made. */
  private async write(key: string): Promise<void> {
    const record = this.unwritten.get(key)
    this.unwritten.delete(key)
    if (record) await this.database.run('setKline', 'klines', 'readwrite', (store) => store.put(record))
  }

  private leave(): void {
    for (const key of this.unwritten.keys()) void this.write(key)
    this.database.close()
  }
}

export function buildKlineKey(symbol: string, period: string, dimensions: KlineDimensions = {}): string {
  if (Object.values(dimensions).every((value) => value === undefined)) return `${symbol}:${period}`
  const { dataSource = 'auto', prepost, adjust = 'qfq', instrumentKind = 'kind-unknown' } = dimensions
  return `${symbol}:${period}:src=${dataSource}:pp=${prepost ? 1 : 0}:adj=${adjust}:kind=${instrumentKind}`
}

/** Looks at the first bar only. Whoever reads a series from here cleans it. */
export function isValidCandleArray(value: unknown): value is Candle[] {
  if (!Array.isArray(value)) return false
  const first: unknown = value[0]
  return value.length === 0 || (isRecord(first) && CANDLE_FIELDS.every((field) => typeof first[field] === 'number'))
}

/** A page that may not store anything throws at the mere mention of the database. */
function pageDatabases(): IDBFactory | undefined {
  try {
    return globalThis.indexedDB
  } catch {
    return undefined
  }
}

async function pageIdle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, WRITE_DELAY_MS))
  if (typeof requestIdleCallback !== 'function') return
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: MAX_IDLE_WAIT_MS }))
}
