// The stocks from which a visitor's questions are drawn. The list is long, so the page keeps it for a day.
import { fetchAShareUniverse, fetchUsStockUniverse } from '#market-data/instruments/stockUniverses.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { TrainingPickError } from './startFailures.ts'

/**
 * Both the copy in memory and the one in the browser's database have this form. `fetchedAt` is in
 * milliseconds and decides whether the list is still fresh.
 */
interface UniverseRecord {
  fetchedAt: number
  stocks: readonly StockInfo[]
}

interface Universe {
  key: string
  fetch: () => Promise<StockInfo[]>
  isEligible: (stock: StockInfo) => boolean
}

const DATABASE = 'kestrune-training'
const STORE = 'universe'
/** Special treatment, or about to be delisted. */
const UNUSUAL_NAME = /^\*?ST|退/

/**
 * Spaces and letter case are evened out before the name is tested, so "* st Abc" is read as
 * "*STABC" and refused. ST counts only at the beginning of a name.
 */
const A_SHARES: Universe = {
  key: 'a_share_v1',
  fetch: fetchAShareUniverse,
  isEligible: ({ market, name }) =>
    (market === 'SH' || market === 'SZ') && !UNUSUAL_NAME.test(name.replace(/\s/g, '').toUpperCase()),
}
const US_STOCKS: Universe = {
  key: 'global_us_v1',
  fetch: fetchUsStockUniverse,
  isEligible: ({ market }) => market === 'US',
}

const log = createLogger('trainingUniverse')

/**
 * `held` outlives a load and also serves as the fallback; `loading` exists only while a load runs.
 */
let held: UniverseRecord | undefined
let loading: Promise<readonly StockInfo[]> | undefined

onStartFresh(() => (held = loading = undefined))

export function loadTrainingUniverse(): Promise<readonly StockInfo[]> {
  // Callers that come during a load share its promise. It is dropped at the end even after a
  // failure, so the next call tries again.
  loading ??= load(hasEditionFeature('a-share-training') ? A_SHARES : US_STOCKS).finally(() => (loading = undefined))
  return loading
}

/** An old list serves when no new one can be had. */
async function load({ key, fetch, isEligible }: Universe): Promise<readonly StockInfo[]> {
  // The database is asked only while memory holds nothing.
  held ??= await readRecord(key)
  if (held && held.stocks.length > 0 && Date.now() - held.fetchedAt < DAY_MS) return held.stocks
  try {
    const stocks = (await fetch()).filter(
      (stock) => stock.type === 'stock' && stock.availabilityStatus !== 'unsupported' && isEligible(stock),
    )
    // Thrown inside the try on purpose: an empty answer is treated like a failed one, so an older
    // list can still step in.
    if (stocks.length === 0) throw new TrainingPickError('empty')
    held = { fetchedAt: Date.now(), stocks }
    // Not awaited, since the list can be used whether or not it could be stored. `writeRecord`
    // handles its own failures.
    void writeRecord(key, held)
    return stocks
  } catch (failure) {
    // Age does not matter here. `fetchedAt` stays as it was, so the next call asks the service
    // again.
    if (held && held.stocks.length > 0) return held.stocks
    log.warn('The list of stocks could not be read.', failure)
    throw failure instanceof TrainingPickError ? failure : new TrainingPickError('network')
  }
}

async function readRecord(key: string): Promise<UniverseRecord | undefined> {
  // A database that cannot be opened or read counts as having no record, and the list is then
  // fetched.
  const record = await useStore('readonly', (store) => store.get(key)).catch(() => undefined)
  if (!isRecord(record)) return undefined
  const { fetchedAt, stocks } = record
  return typeof fetchedAt === 'number' && Array.isArray(stocks) ? { fetchedAt, stocks } : undefined
}

async function writeRecord(key: string, record: UniverseRecord): Promise<void> {
  await useStore('readwrite', (store) => store.put(record, key)).catch((error) => log.info('Not kept.', error))
}

async function useStore(mode: IDBTransactionMode, use: (store: IDBObjectStore) => IDBRequest): Promise<unknown> {
  const opening = indexedDB.open(DATABASE, 1)
  // Runs when the database is first created. The store has no key path, which is why `put` is
  // given the key separately.
  opening.onupgradeneeded = () => void opening.result.createObjectStore(STORE)
  const database = (await answerOf(opening)) as IDBDatabase
  try {
    // The await keeps `finally` from closing the database before the request has its answer.
    return await answerOf(use(database.transaction(STORE, mode).objectStore(STORE)))
  } finally {
    // A connection left open would block a later upgrade or deletion of the database.
    database.close()
  }
}

function answerOf(request: IDBRequest | IDBOpenDBRequest): Promise<unknown> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error ?? new Error('The request failed.'))
    // Only a request to open has this event. Rejecting keeps the caller from waiting for as long
    // as another page holds on.
    if ('onblocked' in request) request.onblocked = () => reject(new Error('Another page holds the database.'))
  })
}
