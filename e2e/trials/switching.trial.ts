import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { buildProbedProduct } from '#e2e/harness/probedProduct.ts'
import { expectLivingBars, openSeries } from '#e2e/liveChart/liveChart.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { compareHoldings, measureHoldings, startFastMarkets } from './fastMarkets.ts'
import { trial } from './trial.ts'

const DURATION_MS = 10 * MINUTE_MS
const STAY_MS = 1000
/** A coin comes last: its market is open whenever the page is measured. */
const SYMBOLS = ['600519.SH', '000001.SH', 'AU9999.SHF', '00700.HK', 'AAPL.US', 'BTC/USDT']
const TIMEFRAMES = ['1d', '1h', '5m', '1m']
/** The caches keep the bars that the seventeen hours have added, and the code is compiled further. */
const ALLOWED_HEAP_GROWTH = 1.25

const workingFolder = buildProbedProduct()

trial('One chart changes its symbol and timeframe all the time, in fast markets', async ({ scaled, figures }) => {
  const { account, openProduct } = await startFastMarkets(join(workingFolder, 'dist/page'))
  const page = await openProduct('/', { account })

  // The first round loads the code, starts the workers and fills the caches.
  await visitEverySeries(page)
  const before = await measureHoldings(page)
  const endsAtMs = Date.now() + scaled(DURATION_MS)
  let rounds = 1
  do {
    await visitEverySeries(page)
    rounds++
  } while (Date.now() < endsAtMs)
  const after = await measureHoldings(page)
  Object.assign(figures, compareHoldings(before, after))
  figures['series opened'] = rounds * SYMBOLS.length * TIMEFRAMES.length

  await expectLivingBars(page)
  for (const heap of ['heapKb', 'workersKb'] as const) {
    expect.soft(after[heap], heap).toBeLessThan(before[heap] * ALLOWED_HEAP_GROWTH)
  }
  for (const count of ['listeners', 'timers', 'workers', 'elements', 'detached'] as const) {
    expect.soft(after[count], count).toBeLessThanOrEqual(before[count])
  }
})

async function visitEverySeries(page: Page): Promise<void> {
  for (const symbol of SYMBOLS) {
    for (const timeframe of TIMEFRAMES) {
      await openSeries(page, symbol, timeframe)
      await wait(STAY_MS)
    }
  }
}
