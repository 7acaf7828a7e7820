// The built product in a browser: how soon it shows its first bars, and what a busy market costs it.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import type { Page, Request } from 'playwright'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import type { Probe } from '#e2e/harness/probe.ts'
import { buildProbedPage } from '#e2e/harness/probedProduct.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

declare const probe: Probe
declare const firstBarsAt: Promise<number>

const STARTS = 7
const START_MS = Date.parse('2026-03-03T09:35:00+08:00')
/** The first view is complete when no script has been asked for in this time. */
const QUIET_MS = 5 * SECOND_MS
const LOAD = { instruments: 100, ticksPerSecond: 500, durationMs: 20 * SECOND_MS }

const product = await openBenchProduct()
try {
  await timeStarts()
  await countScriptsOfFirstView()
  await buildProbedPage(product.pageFolder)
  await timeBusyMarket()
} finally {
  await product.close()
}

async function openSignedIn(): Promise<Page> {
  const storageState = await product.signIn()
  return (await product.browser.newContext({ viewport: { width: 1440, height: 900 }, storageState })).newPage()
}

async function timeStarts(): Promise<void> {
  const [coldMs, warmMs, sizesKb, counts] = [[], [], [], []] as [number[], number[], number[], number[]]
  for (let i = 0; i < STARTS; i++) {
    const page = await openSignedIn()
    await page.addInitScript(timeFirstBars)
    const requests: Request[] = []
    page.context().on('request', (request) => requests.push(request))
    const open = () => page.goto(product.origin).then(() => page.evaluate(() => firstBarsAt))
    const drawnMs = await open()
    coldMs.push(drawnMs)
    // The rest of the page begins to load with the first bars, before this process hears of them. A request that has no
    // answer yet has no start time either.
    const drawnAt = drawnMs + (await page.evaluate(() => performance.timeOrigin))
    const isBefore = ({ startTime }: { startTime: number }) => startTime > 0 && startTime <= drawnAt
    const before = requests.filter((request) => isBefore(request.timing()))
    const scripts = scriptsOf(before)
    counts.push(scripts.length)
    sizesKb.push(compressedKb(scripts))
    // The page writes its caches a moment after it has drawn.
    await wait(SECOND_MS)
    warmMs.push(await open())
    await page.context().close()
  }
  reportFigure({ name: 'first bars drawn, with an empty cache', value: median(coldMs), goal: 1200, unit: 'ms' })
  reportFigure({ name: 'first bars drawn, with a filled cache', value: median(warmMs), goal: 600, unit: 'ms' })
  reportFigure({ name: 'script and texts until then, compressed', value: median(sizesKb), goal: 400, unit: 'kB' })
  reportFigure({ name: 'script files until then', value: median(counts), goal: 15, unit: '' })
}

/** Each file costs a phone on a weak line a journey there and back, however small the file is. */
async function countScriptsOfFirstView(): Promise<void> {
  const page = await openSignedIn()
  const requests: Request[] = []
  page.context().on('request', (request) => requests.push(request))
  await page.goto(product.origin)
  for (let count = 0; count === 0 || count < scriptsOf(requests).length; await wait(QUIET_MS))
    count = scriptsOf(requests).length
  const scripts = scriptsOf(requests)
  await page.context().close()
  reportFigure({ name: 'script files of the whole first view', value: scripts.length, goal: 65, unit: '' })
  reportFigure({ name: 'all of these, compressed', value: compressedKb(scripts), goal: 880, unit: 'kB' })
}

function scriptsOf(requests: readonly Request[]): string[] {
  const paths = requests.map((request) => new URL(request.url()).pathname)
  return [...new Set(paths)].filter((path) => path.endsWith('.js'))
}

function compressedKb(paths: readonly string[]): number {
  return paths.reduce((sum, path) => sum + gzipSync(readFileSync(join(product.pageFolder, path))).length / 1000, 0)
}

/** Runs in the page. The bars count as drawn when the worker has painted them, not when it has been given them. */
function timeFirstBars(): void {
  const drawn = new Promise<number>((resolve) => {
    globalThis.onChartCreated = ({ controller, barsChanged }) =>
      barsChanged.add(async () => {
        if (controller.getViewport().getAllCandles().length === 0) return
        await new Promise(requestAnimationFrame)
        await controller.getContext().workerBridge?.capture()
        resolve(performance.now())
      })
  })
  Object.assign(window, { firstBarsAt: drawn })
}

async function timeBusyMarket(): Promise<void> {
  const page = await openSignedIn()
  const speed = (LOAD.ticksPerSecond / LOAD.instruments) * (TICK_MS / SECOND_MS)
  const clock = { startMs: START_MS, speed, realStartMs: Date.now() }
  product.services.clock.set(clock)
  await page.addInitScript(({ startMs, speed, realStartMs }) => {
    const realNow = Date.now
    Date.now = () => startMs + (realNow() - realStartMs) * speed
  }, clock)
  await page.goto(product.origin)
  await page.waitForFunction(() => 'probe' in window && probe.mainChart().freshness === 'fresh')
  await page.evaluate(() => probe.open('600519.SH', '1m'))
  const counter = await page.evaluateHandle((count) => probe.watchStocks(count), LOAD.instruments)
  await page.waitForFunction((received) => received() > 1000, counter)

  const sample = async () => ({
    cpuSeconds: await product.rendererCpuSeconds(),
    ticks: await counter.evaluate((received) => received()),
    seconds: performance.now() / SECOND_MS,
  })
  const before = await sample()
  await wait(LOAD.durationMs)
  const after = await sample()
  const perSecond = (name: 'cpuSeconds' | 'ticks') => (after[name] - before[name]) / (after.seconds - before.seconds)
  const name = `the page with its workers, at ${Math.round(perSecond('ticks'))} ticks a second`
  reportFigure({ name, value: 100 * perSecond('cpuSeconds'), goal: 25, unit: '% of a core' })
}
