// The chart for ten minutes with the markets at a hundred times their speed, while symbol and timeframe change all the
// time. Run it with `npm run soak`; KESTRUNE_SOAK_MINUTES sets another length.
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Page } from 'playwright'
import { expect, onTestFinished, test } from 'vitest'
import { openPage } from '#e2e/harness/openPage.ts'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { browserArgumentsFor } from '#e2e/harness/ServicesProcess.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { findBrowser } from '#tools/browser.js'
import { expectLivingBars, openSeries } from './liveChart.ts'

declare const pendingTimers: Set<number>

const DURATION_MS = Number(process.env['KESTRUNE_SOAK_MINUTES'] ?? 10) * MINUTE_MS
const SPEED = 100
const START_MS = Date.parse('2026-03-03T09:30:00+08:00')
const STAY_MS = 1000
/** A coin comes last: its market is open whenever the page is measured. */
const SYMBOLS = ['600519.SH', '000001.SH', 'AU9999.SHF', '00700.HK', 'AAPL.US', 'BTC/USDT']
const TIMEFRAMES = ['1d', '1h', '5m', '1m']
/** Requests come and go with their timers and listeners, so the lowest of several samples counts. */
const SAMPLES = 10
/** The caches keep the bars that the seventeen hours have added, and the code is compiled further. */
const ALLOWED_HEAP_GROWTH = 1.25

const workingFolder = buildProbedProduct()

test(
  'memory, listeners, timers and workers end where they began',
  async () => {
    const services = await startTestServices({ pageFolder: join(workingFolder, 'dist/page') })
    const address = { productOrigin: services.pageOrigin, dataOrigin: services.dataOrigin, outputFile: '' }
    const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })
    onTestFinished(() => browser.close())
    const account = await services.register()
    const clock = { startMs: START_MS, speed: SPEED, realStartMs: Date.now() }
    services.clock.set(clock)
    const prepare = (opened: Page) => opened.addInitScript(speedUpAndCountTimers, clock)
    const page = await openPage({ browser, services: address }, address.productOrigin, { account, prepare })

    // The first round loads the code, starts the workers and fills the caches.
    await visitEverySeries(page)
    const before = await measure(page)
    let rounds = 0
    for (const endsAt = Date.now() + DURATION_MS; Date.now() < endsAt; rounds++) await visitEverySeries(page)
    const after = await measure(page)
    console.log(`${rounds * SYMBOLS.length * TIMEFRAMES.length} series opened`)
    console.table({ before, after })

    await expectLivingBars(page)
    expect.soft(after.heapKb, 'heap').toBeLessThan(before.heapKb * ALLOWED_HEAP_GROWTH)
    for (const count of ['listeners', 'timers', 'workers', 'elements', 'detached'] as const) {
      expect.soft(after[count], count).toBeLessThanOrEqual(before[count])
    }
  },
  DURATION_MS + 5 * MINUTE_MS,
)

async function visitEverySeries(page: Page): Promise<void> {
  for (const symbol of SYMBOLS) {
    for (const timeframe of TIMEFRAMES) {
      await openSeries(page, symbol, timeframe)
      await wait(STAY_MS)
    }
  }
}

async function measure(page: Page) {
  const session = await page.context().newCDPSession(page)
  await session.send('DOM.enable')
  const lowest = {
    heapKb: Infinity,
    listeners: Infinity,
    timers: Infinity,
    workers: Infinity,
    elements: Infinity,
    detached: Infinity,
  }
  for (let i = 0; i < SAMPLES; i++) {
    await session.send('HeapProfiler.collectGarbage')
    const { jsEventListeners: listeners } = await session.send('Memory.getDOMCounters')
    const heapKb = Math.round((await session.send('Runtime.getHeapUsage')).usedSize / 1024)
    const timers = await page.evaluate(() => pendingTimers.size)
    // A watchlist row has its flash from its first tick on, so their number depends on which markets have traded.
    const elements = await page.evaluate(() => document.querySelectorAll(':not(.watchlist-row__flash)').length)
    const detached = (await session.send('DOM.getDetachedDomNodes')).detachedNodes.length
    const sample = { heapKb, listeners, timers, workers: page.workers().length, elements, detached }
    for (const name of Object.keys(lowest) as (keyof typeof lowest)[])
      lowest[name] = Math.min(lowest[name], sample[name])
    await wait(STAY_MS)
  }
  await session.detach()
  return lowest
}

/** Runs in the page before its own code. The page judges trading hours by its own clock, so that must keep pace. */
function speedUpAndCountTimers({ startMs, speed, realStartMs }: Record<'startMs' | 'speed' | 'realStartMs', number>) {
  const realNow = Date.now
  Date.now = () => startMs + (realNow() - realStartMs) * speed

  const pending = new Set<number>()
  const [timeout, interval, clear] = [window.setTimeout, window.setInterval, window.clearTimeout].map((own) =>
    own.bind(window),
  ) as [Window['setTimeout'], Window['setInterval'], Window['clearTimeout']]
  const count = (id: number) => (pending.add(id), id)
  const forget = (id: number) => (pending.delete(id), clear(id))
  Object.assign(window, {
    pendingTimers: pending,
    setTimeout(run: (...values: unknown[]) => void, delayMs: number, ...values: unknown[]) {
      const id: number = timeout(() => (pending.delete(id), run(...values)), delayMs)
      return count(id)
    },
    setInterval: (...values: Parameters<Window['setInterval']>) => count(interval(...values)),
    clearTimeout: forget,
    clearInterval: forget,
  })
}
