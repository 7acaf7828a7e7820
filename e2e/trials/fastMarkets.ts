// What the trials about leaks share: markets at a hundred times their speed, and a count of what a page holds.
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type CDPSession, type Page } from 'playwright'
import { onTestFinished } from 'vitest'
import { openPage, type PageOptions } from '#e2e/harness/openPage.ts'
import { browserArgumentsFor } from '#e2e/harness/ServicesProcess.ts'
import type { Settings } from '#local-services/readSettings.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { findBrowser } from '#tools/browser.js'
import type { Trial } from './trial.ts'

/** By its id, what each pending timer counts as. */
declare const pendingTimers: Map<number, number>

const SPEED = 100
const START_MS = Date.parse('2026-03-03T09:30:00+08:00')
/**
 * Requests come and go with their listeners, so the lowest of several samples counts, and only the timers that are in each
 * of them. Of the workers it is the highest, since one that is being replaced is missing for a moment.
 */
const SAMPLES = 10
const SAMPLE_PAUSE_MS = 500
const HOLDINGS = ['heapKb', 'workersKb', 'listeners', 'timers', 'workers', 'elements', 'detached'] as const

export type Holdings = Record<(typeof HOLDINGS)[number], number>

/** In bytes. Bars and results lie in typed arrays, which the heap itself does not hold. */
interface HeapUsage {
  usedSize: number
  backingStorageSize: number
}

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

/** Memory is measured after a garbage collection: that of the page's own thread, and that of all its workers. */
export async function measureHoldings(page: Page): Promise<Holdings> {
  const session = await page.context().newCDPSession(page)
  const workers = await WorkerSessions.open(session)
  await session.send('DOM.enable')
  const samples: Holdings[] = []
  let lastingTimers: number[] | undefined
  while (samples.length < SAMPLES) {
    await session.send('HeapProfiler.collectGarbage')
    const heapKb = heldKb(await session.send('Runtime.getHeapUsage'))
    const workersKb = await workers.measureKb()
    const { jsEventListeners: listeners } = await session.send('Memory.getDOMCounters')
    const pending = await page.evaluate(() => [...pendingTimers.values()])
    lastingTimers = lastingTimers?.filter((timer) => pending.includes(timer)) ?? pending
    const elements = await page.evaluate(() => document.querySelectorAll('*').length)
    const detached = (await session.send('DOM.getDetachedDomNodes')).detachedNodes.length
    const counts = { timers: lastingTimers.length, workers: page.workers().length }
    samples.push({ heapKb, workersKb, listeners, elements, detached, ...counts })
    await wait(SAMPLE_PAUSE_MS)
  }
  await session.detach()
  const lasting = HOLDINGS.map((name) => {
    const counts = samples.map((sample) => sample[name])
    return [name, name === 'workers' ? Math.max(...counts) : Math.min(...counts)]
  })
  return Object.fromEntries(lasting) as Holdings
}

/** Asks a page's workers through a session of the page, since Playwright opens none to a worker. */
class WorkerSessions {
  private readonly workers = new Set<string>()
  private readonly questions = new Map<number, { worker: string; resolve: (result?: HeapUsage) => void }>()
  private lastId = 0

  private constructor(private readonly page: CDPSession) {
    page.on('Target.attachedToTarget', ({ sessionId }) => this.workers.add(sessionId))
    page.on('Target.detachedFromTarget', ({ sessionId }) => {
      this.workers.delete(sessionId)
      // A worker that has ended holds nothing, and answers no more.
      for (const { worker, resolve } of this.questions.values()) if (worker === sessionId) resolve()
    })
    page.on('Target.receivedMessageFromTarget', ({ message }) => {
      const { id, result } = JSON.parse(message) as { id: number; result?: HeapUsage }
      this.questions.get(id)?.resolve(result)
    })
  }

  static async open(page: CDPSession): Promise<WorkerSessions> {
    const sessions = new WorkerSessions(page)
    await page.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: false })
    return sessions
  }

  async measureKb(): Promise<number> {
    const sizes = [...this.workers].map(async (worker) => {
      await this.ask(worker, 'HeapProfiler.collectGarbage')
      const usage = await this.ask(worker, 'Runtime.getHeapUsage')
      return usage ? heldKb(usage) : 0
    })
    return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
  }

  private ask(worker: string, method: string): Promise<HeapUsage | undefined> {
    const id = ++this.lastId
    const message = JSON.stringify({ id, method })
    return new Promise((resolve) => {
      this.questions.set(id, { worker, resolve })
      this.page.send('Target.sendMessageToTarget', { sessionId: worker, message }).catch(() => resolve(undefined))
    })
  }
}

function heldKb({ usedSize, backingStorageSize }: HeapUsage): number {
  return Math.round((usedSize + backingStorageSize) / 1024)
}

export function compareHoldings(before: Holdings, after: Holdings): Trial['figures'] {
  return Object.fromEntries(HOLDINGS.map((name) => [`${name} at the end, from ${before[name]}`, after[name]]))
}

/** Runs in the page before its own code. The page judges trading hours by its own clock, so that must keep pace. */
function speedUpAndCountTimers({ startMs, speed, realStartMs }: Record<'startMs' | 'speed' | 'realStartMs', number>) {
  const realNow = Date.now
  Date.now = () => startMs + (realNow() - realStartMs) * speed

  const pending = new Map<number, number>()
  const [timeout, interval, clear] = [window.setTimeout, window.setInterval, window.clearTimeout].map((own) =>
    own.bind(window),
  ) as [Window['setTimeout'], Window['setInterval'], Window['clearTimeout']]
  const forget = (id: number) => (pending.delete(id), clear(id))
  let running: { countsAs: number; delayMs: number } | undefined
  Object.assign(window, {
    pendingTimers: pending,
    setTimeout(run: (...values: unknown[]) => void, delayMs: number, ...values: unknown[]) {
      // A poll starts its next timer while it runs, and stays one. Otherwise one that runs between two samples would be missed.
      const last = running?.delayMs === delayMs ? running : undefined
      if (last) running = undefined
      const id: number = timeout(() => {
        running = { countsAs: pending.get(id)!, delayMs }
        pending.delete(id)
        run(...values)
        running = undefined
      }, delayMs)
      pending.set(id, last?.countsAs ?? id)
      return id
    },
    setInterval(...values: Parameters<Window['setInterval']>) {
      const id = interval(...values)
      pending.set(id, id)
      return id
    },
    clearTimeout: forget,
    clearInterval: forget,
  })
}
