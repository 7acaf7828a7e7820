// What the market tab costs in the built product: each tick, and from its opening until its panels are filled.
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import { exposeCharts, waitForCharts } from '#e2e/workbench/grid.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

const START_MS = Date.parse('2026-03-03T09:35:00+08:00')
/** At its own speed a market has too few ticks to measure. */
const SPEED = 20
const COMPANIES = 5
const ROUNDS = 7
const ROUND_MS = 6000
/** After a pane has opened and its data has come. */
const REST_MS = 2000

const product = await openBenchProduct()
try {
  await timeFilling()
  await timeTicks()
} finally {
  await product.close()
}

/** The other pane shows no prices, and leaves the chart equally wide. */
async function timeTicks(): Promise<void> {
  const clock = { startMs: START_MS, speed: SPEED, realStartMs: Date.now() }
  product.services.clock.set(clock)
  const page = await openPage('600519.SH', (opened) =>
    opened.addInitScript(({ startMs, speed, realStartMs }) => {
      const realNow = Date.now
      Date.now = () => startMs + (realNow() - realStartMs) * speed
    }, clock),
  )
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const open = await cpuSecondsBeside(page, 'market')
    const closed = await cpuSecondsBeside(page, 'alerts')
    ratios.push(open / closed)
  }
  const name = 'the page with its workers at each tick, with the market tab open, against the chart alone'
  reportFigure({ name, value: median(ratios), goal: 1.1, unit: '×' })
  await page.context().close()
}

/** Each company is on the chart before the tab opens, whose code is there already. */
async function timeFilling(): Promise<void> {
  const companies = product.services.surroundings
    .market!.catalogueAt(Date.now())
    .instruments.filter(({ assetClass }) => assetClass === 'cn-stock')
    .slice(0, COMPANIES)
  const page = await openPage('BTC/USDT')
  const tab = page.locator('[data-row="market"]')
  await tab.click()
  const ratios: number[] = []
  for (const { displaySymbol, market } of companies) {
    await tab.click()
    const code = displaySymbol.split('.')[0]!
    const stock = { code, market, type: 'stock', name: code }
    await page.evaluate((shown) => workspaceState().setChartSymbolAt(0, shown as never), stock)
    await waitForCharts(page, [code])
    await wait(REST_MS)
    ratios.push(await page.evaluate(fillMarketTab))
  }
  const name = 'the market tab opens and fills its first scene, against the slowest of its requests'
  reportFigure({ name, value: median(ratios), goal: 1.5, unit: '×' })
  await page.context().close()
}

/** Runs in the page, whose clock nothing delays. */
async function fillMarketTab(): Promise<number> {
  performance.clearResourceTimings()
  const startMs = performance.now()
  document.querySelector<HTMLElement>('[data-row="market"]')!.click()
  const isFilled = () =>
    document.querySelectorAll('.market-section').length > 3 &&
    !document.querySelector('.market-tab :is([aria-busy="true"], [class*="ks-skeleton"])')
  while (!isFilled()) await new Promise(requestAnimationFrame)
  const tookMs = performance.now() - startMs
  return tookMs / Math.max(...performance.getEntriesByType('resource').map(({ duration }) => duration))
}

async function openPage(symbol: string, prepare?: (page: Page) => Promise<unknown>): Promise<Page> {
  const storageState = await product.signIn()
  storageState.origins[0]!.localStorage.push({ name: 'ks_locale_preference', value: JSON.stringify({ locale: 'en' }) })
  const page = await (await product.browser.newContext({ storageState })).newPage()
  await prepare?.(page)
  await page.addInitScript(exposeCharts)
  await page.goto(`${product.origin}/?symbol=${symbol}`)
  await waitForCharts(page, [symbol])
  return page
}

async function cpuSecondsBeside(page: Page, pane: string): Promise<number> {
  await page.locator(`[data-row="${pane}"]`).click()
  await wait(REST_MS)
  const before = await product.rendererCpuSeconds()
  await wait(ROUND_MS)
  return (await product.rendererCpuSeconds()) - before
}
