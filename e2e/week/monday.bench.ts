// How long the clicks and keys of a trader's day wait for their first paint, beside four living charts.
// One user goes through the day to load its code, and the next one in the same page is timed.
import { execFileSync } from 'node:child_process'
import { chromium } from 'playwright'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { browserArgumentsFor, ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { exposeCharts } from '#e2e/workbench/grid.ts'
import { findBrowser } from '#tools/browser.js'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { signIn, signOut } from './anyDay.ts'
import * as day from './mondaySteps.ts'
import { Trader } from './Trader.ts'

const GOAL_MS = 100
/** A click that is slow by its own work is slow in every round, and one that met a busy machine is not. */
const TIMED_ROUNDS = 3
const STEPS = [
  day.splitIntoFour,
  day.buildWatchlist,
  day.layOutCharts,
  day.addIndicators,
  day.drawAndAnalyse,
  day.undoAndRedo,
  day.setAlerts,
  day.backtestOwnStrategy,
  day.goToTrade,
  day.sweepTwoInputs,
  day.publish,
  day.startReplay,
  day.stepThroughMonth,
  day.leaveReplay,
  signOut,
]

interface Wait {
  input: string
  /** From the input to the next paint, as the browser reports it: in steps of 8 ms, and not below 16. */
  ms: number
  /** The part of it that the page's listeners took. */
  listenersMs: number
}

declare global {
  /** In the page: the waits since they were last taken. */
  var inputWaits: Wait[]
}

execFileSync(process.execPath, ['tools/build.js'])
const services = new ServicesProcess()
await services.setTime(day.MORNING_MS)
const address = await services.start()
const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })

try {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 }, locale: 'en-US' })
  await page.addInitScript(exposeCharts)
  await page.addInitScript(observeInputs, services.now() - Date.now())
  await page.goto(address.productOrigin)
  const trader = new Trader(page, 'en')
  const longest = STEPS.map((): Wait[] => [])
  for (let round = 0; round <= TIMED_ROUNDS; round++) {
    await signIn(trader, await registerAccount(address))
    await page.evaluate(takeLongestWait)
    for (const [index, step] of STEPS.entries()) {
      await step(trader)
      const wait = await page.evaluate(takeLongestWait)
      if (round > 0) longest[index]!.push(wait)
    }
  }
  for (const [index, waits] of longest.entries()) {
    const value = median(waits.map(({ ms }) => ms))
    const { input, listenersMs } = waits.find(({ ms }) => ms === value)!
    const name = `${STEPS[index]!.name}: ${input} (listeners ${listenersMs.toFixed(0)} ms)`
    reportFigure({ name, value, goal: GOAL_MS, unit: 'ms' })
  }
} finally {
  await browser.close()
  await services.close()
}

/** An init script. It moves the date alone, because a faked clock would also replace the frames that are timed here. */
function observeInputs(dateOffsetMs: number): void {
  const { now } = Date
  Date.now = () => now() + dateOffsetMs
  localStorage['ks_locale_preference'] = JSON.stringify({ locale: 'en' })
  globalThis.inputWaits = []
  // The browser's entry has lost its target when that has left the page.
  const names = new Map<number, string>()
  for (const type of ['pointerdown', 'pointerup', 'click', 'keydown', 'keyup']) {
    const note = (event: Event) => {
      const target = event.target as Element
      const name = event instanceof KeyboardEvent ? event.key : target.closest('[aria-label]')?.ariaLabel
      names.set(event.timeStamp, `${type} ${(target.closest('button')?.textContent || name || '').slice(0, 40)}`)
    }
    addEventListener(type, note, true)
  }
  new PerformanceObserver((list) => {
    for (const entry of list.getEntries() as PerformanceEventTiming[]) {
      if (!/^(pointer(down|up)|click|key(down|up))$/.test(entry.name)) continue
      const listenersMs = entry.processingEnd - entry.processingStart
      inputWaits.push({ input: names.get(entry.startTime) ?? entry.name, ms: entry.duration, listenersMs })
    }
  }).observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit)
}

/** Runs in the page. The entries come a few frames after their paint. */
async function takeLongestWait(): Promise<Wait> {
  for (let frame = 0; frame < 10; frame++) await new Promise(requestAnimationFrame)
  const waits = inputWaits.splice(0).sort((a, b) => b.ms - a.ms || b.listenersMs - a.listenersMs)
  return waits[0] ?? { input: 'all within a frame', ms: 16, listenersMs: 0 }
}
