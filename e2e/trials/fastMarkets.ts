// What the trials about leaks share: markets at a hundred times their speed, and a count of what a page holds.
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Page } from 'playwright'
import { onTestFinished } from 'vitest'
import { openPage, type PageOptions } from '#e2e/harness/openPage.ts'
import { browserArgumentsFor } from '#e2e/harness/ServicesProcess.ts'
import type { Settings } from '#local-services/readSettings.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { findBrowser } from '#tools/browser.js'
import type { Trial } from './trial.ts'

declare const pendingTimers: Set<number>

const SPEED = 100
const START_MS = Date.parse('2026-03-03T09:30:00+08:00')
/** Requests come and go with their timers and listeners, so the lowest of several samples counts. */
const SAMPLES = 10
const SAMPLE_PAUSE_MS = 500
const HOLDINGS = ['heapKb', 'listeners', 'timers', 'workers', 'elements', 'detached'] as const

export type Holdings = Record<(typeof HOLDINGS)[number], number>

/** Starts services that serve the page in `pageFolder`, and a browser. Both end with the trial. */
export async function startFastMarkets(pageFolder: string, settings: Partial<Settings> = {}) {
  const services = await startTestServices({ pageFolder, ...settings })
  const address = { productOrigin: services.pageOrigin, dataOrigin: services.dataOrigin, outputFile: '' }
  const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })
  onTestFinished(() => browser.close())
  const account = await services.register()
  const clock = { startMs: START_MS, speed: SPEED, realStartMs: Date.now() }
  services.clock.set(clock)

  function openProduct(path = '/', options: PageOptions = {}): Promise<Page> {
    const prepare = async (page: Page) => {
      await page.addInitScript(speedUpAndCountTimers, clock)
      await options.prepare?.(page)
    }
    return openPage({ browser, services: address }, address.productOrigin + path, { ...options, prepare })
  }
  return { account, openProduct }
}

/** The heap is that of the page's own thread, after a garbage collection. */
export async function measureHoldings(page: Page): Promise<Holdings> {
  const session = await page.context().newCDPSession(page)
  await session.send('DOM.enable')
  const samples: Holdings[] = []
  while (samples.length < SAMPLES) {
    await session.send('HeapProfiler.collectGarbage')
    const heapKb = Math.round((await session.send('Runtime.getHeapUsage')).usedSize / 1024)
    const { jsEventListeners: listeners } = await session.send('Memory.getDOMCounters')
    const timers = await page.evaluate(() => pendingTimers.size)
    const elements = await page.evaluate(() => document.querySelectorAll('*').length)
    const detached = (await session.send('DOM.getDetachedDomNodes')).detachedNodes.length
    samples.push({ heapKb, listeners, timers, workers: page.workers().length, elements, detached })
    await wait(SAMPLE_PAUSE_MS)
  }
  await session.detach()
  const lowest = HOLDINGS.map((name) => [name, Math.min(...samples.map((sample) => sample[name]))])
  return Object.fromEntries(lowest) as Holdings
}

export function compareHoldings(before: Holdings, after: Holdings): Trial['figures'] {
  return Object.fromEntries(HOLDINGS.map((name) => [`${name} at the end, from ${before[name]}`, after[name]]))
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
