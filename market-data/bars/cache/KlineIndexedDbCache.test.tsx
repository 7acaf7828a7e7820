/*
 * Runs the persistent cache against the page's IndexedDB, with each cache instance standing for a
 * browser tab. The tabs share one database but not their memory, so a series that a second tab can
 * read must have been stored. Raw connections of other versions play older and newer tabs, and a
 * throwing factory or aborted transactions play a database that refuses. The clock is fake, so
 * delays and limits pass only when a test moves it.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { KlineIndexedDbCache } from './KlineIndexedDbCache.ts'

const NAME = 'KestruneDB'
const BARS = [{ time: 1, open: 1, high: 1, low: 1, close: 1, volume: 1 }]
const QFQ = { adjust: 'qfq' }

/** The cache's patience runs on the fake clock, so a busy machine cannot use it up. */
beforeEach(async () => {
  // The deletion waits until no connection is open, so a connection left open by one test would
  // hold up the next.
  await outcomeOf(indexedDB.deleteDatabase(NAME))
  // Only these are faked. The idle callback that a write also waits for stays real.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  return () => void vi.useRealTimers().restoreAllMocks()
})

function outcomeOf<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result))
    request.addEventListener('error', () => reject(request.error!))
  })
}

/**
 * Without a factory the cache falls back on the page's own database.
 */
function openTab(factory?: IDBFactory): KlineIndexedDbCache {
  const cache = new KlineIndexedDbCache(factory)
  onTestFinished(() => cache.dispose())
  return cache
}

async function write(cache: KlineIndexedDbCache, symbol: string): Promise<void> {
  await cache.ready()
  // Not awaited yet: the write sits behind a timer of 250 ms, which fires only when the next line
  // moves the clock.
  const written = cache.setKline(symbol, '1d', BARS, QFQ)
  await vi.advanceTimersByTimeAsync(250)
  await written
}

/** A tab of an older version, which holds the database open. */
function openOldTab(version: number, keys: string[]): Promise<IDBDatabase> {
  const request = indexedDB.open(NAME, version)
  request.addEventListener('upgradeneeded', () => {
    const klines = request.result.createObjectStore('klines', { keyPath: 'key' })
    klines.createIndex('by-updated', 'updatedAt')
    for (const key of keys) klines.put({ key, data: BARS, updatedAt: Date.now() })
  })
  return outcomeOf(request)
}

/**
 * Has to match what buildKlineKey makes of QFQ. With another key the upgrade test would find
 * nothing and pass without proving anything.
 */
const keyOf = (symbol: string) => `${symbol}:1d:src=auto:pp=0:adj=qfq:kind=kind-unknown`

test('a series outlives the page, for as long as some read would accept it', async () => {
  await write(openTab(), 'A')
  vi.setSystemTime(Date.now() + 10 * MINUTE_MS)
  const tab = openTab()
  expect(await tab.getKline('A', '1d', MINUTE_MS, QFQ)).toBeNull()
  expect(await tab.getKline('A', '1d', DAY_MS, { adjust: 'hfq' })).toBeNull()
  expect(await tab.getKline('A', '1d', DAY_MS, QFQ)).toEqual(BARS)

  vi.setSystemTime(Date.now() + 4 * DAY_MS)
  // Opening a tab sweeps out records older than three days. The next read accepts any age, so its
  // null shows that the record is gone and not merely too old.
  await openTab().getStock('anything')
  expect(await openTab().getKline('A', '1d', Infinity, QFQ)).toBeNull()
})

test('a series is written later, but before the page is left', async () => {
  const tab = openTab()
  await tab.ready()
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  void tab.setKline('A', '1d', BARS, QFQ)
  expect({ bars: await tab.getKline('A', '1d', 0, QFQ), writes: put.mock.calls }).toEqual({ bars: BARS, writes: [] })
  // The clock has not moved, so the delayed write is still waiting, and leaving the page is what
  // stores the series.
  window.dispatchEvent(new PageTransitionEvent('pagehide'))
  expect(await openTab().getKline('A', '1d', DAY_MS, QFQ)).toEqual(BARS)
})

test.each([3, 8])('an upgrade from version %i drops the series, which lack what newer ones tell', async (version) => {
  const old = await openOldTab(version, [keyOf('A')])
  old.close()
  const tab = openTab()
  expect(await tab.getKline('A', '1d', DAY_MS, QFQ)).toBeNull()
})

test('a database that an old tab holds open is given up after a second, and taken when that tab closes', async () => {
  const old = await openOldTab(7, [keyOf('A')])
  const tab = openTab()
  const read = tab.getKline('A', '1d', DAY_MS, QFQ)
  await vi.advanceTimersByTimeAsync(1000)
  expect([await read, tab.isMemoryFallback()]).toEqual([null, true])
  // The blocked opening was never cancelled. It succeeds once this connection is closed, and the
  // tab then adopts it.
  old.close()
  await expect.poll(() => tab.isMemoryFallback()).toBe(false)
})

test('a tab lets go when a newer version asks', async () => {
  const tab = openTab()
  await tab.ready()
  // This opening would stay blocked if the tab kept its connection, so getting past this line is
  // part of the test.
  const newer = await outcomeOf(indexedDB.open(NAME, 10))
  newer.close()
  expect(tab.isMemoryFallback()).toBe(true)
})

test('a refused database leaves the front', async () => {
  const refusing = {
    open: () => {
      throw new DOMException('Denied', 'SecurityError')
    },
  }
  const tab = openTab(refusing as unknown as IDBFactory)
  await write(tab, 'A')
  expect({ isMemoryFallback: tab.isMemoryFallback(), bars: await tab.getKline('A', '1d', 0, QFQ) }).toEqual({
    isMemoryFallback: true,
    bars: BARS,
  })
})

test('a full database is left alone after three failed writes, and tried again later', async () => {
  const tab = openTab()
  const commit = vi.spyOn(IDBTransaction.prototype, 'commit').mockImplementation(function (this: IDBTransaction) {
    if (this.mode === 'readwrite') this.abort()
  })
  // Lets the opening and the read that it starts with get done first, because any success between
  // the failed writes would set their count back to zero.
  await tab.getStock('anything')
  for (const symbol of ['A', 'B', 'C']) await write(tab, symbol)
  expect({ isMemoryFallback: tab.isMemoryFallback(), bars: await tab.getKline('C', '1d', 0, QFQ) }).toEqual({
    isMemoryFallback: true,
    bars: BARS,
  })
  commit.mockRestore()
  await vi.advanceTimersByTimeAsync(30_000)
  await expect.poll(() => tab.isMemoryFallback()).toBe(false)
})
