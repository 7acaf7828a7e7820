// The built product on a slowed processor: what the phone's frame adds to a chart, and what a long list costs a scroll.
import type { BrowserContextOptions, Page } from 'playwright'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import { shareCodes } from '#e2e/watchlist/locate.ts'
import { exposeCharts } from '#e2e/workbench/grid.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

const PHONE: BrowserContextOptions = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true }
/**
 * Set in `open` after the page has loaded and shown its rows, so it slows what is measured and not
 * the start.
 */
const SLOWDOWN = 4
/** Of the list that a new account has, all but the shown instrument. */
const ROUNDS = 5
const WATCHED = 200
const SCROLL_MS = 10_000
/** Until the new rows stand and have their prices. */
const FIRST_QUOTES_MS = 10_000
const START_MS = Date.parse('2026-03-03T09:35:00+08:00')

/**
 * Whatever happens in a measurement, the `finally` below closes the product, and with it what the
 * pages run on.
 */
const product = await openBenchProduct()
/**
 * Taken just before the services' clock is set, because the difference to `START_MS` becomes the
 * pages' offset. Both clocks run at normal speed, so a page that asks 3 s later gets `START_MS`
 * plus 3 s, much as the services do.
 */
const openedAtMs = Date.now()
try {
  product.services.clock.set({ startMs: START_MS, speed: 1 })
  const phone = await open(PHONE)
  const workbench = await open({ viewport: { width: 1440, height: 900 } })
  // The order matters. `open` leaves the phone on its list, where the rows are timed, and the long
  // list comes last, as its 200 stocks would weigh on the other two figures.
  await timeRows(phone, workbench)
  await timeReturn(phone)
  await timeScroll(phone)
} finally {
  await product.close()
}

async function open(options: BrowserContextOptions): Promise<Page> {
  const context = await product.browser.newContext({ ...options, storageState: await product.signIn() })
  const page = await context.newPage()
  await page.addInitScript(shiftClock, START_MS - openedAtMs)
  await page.addInitScript(exposeCharts)
  await page.goto(product.origin)
  await page.waitForFunction(() => globalThis.hostedChart?.session.freshness === 'fresh')
  // The workbench begins with the list open.
  if (options.isMobile) await press(page, 'watchlist')
  // Counted from 0, this is the sixth row. The first is the instrument already shown, and
  // `timeRow` clicks those from 1 to `ROUNDS`, so all of them must stand before the timing starts.
  await page.locator('.watchlist-row').nth(ROUNDS).waitFor()
  const session = await context.newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  return page
}

/** Runs in the page, whose prices would all count as old by its own clock. */
function shiftClock(offsetMs: number): void {
  // Runs before the page's own scripts and is sent there as text, so it can use nothing from
  // outside itself but its argument. Only a date made without arguments is shifted: with an offset
  // of 60,000, `new Date()` is a minute ahead, while `new Date(0)` stays where it was.
  const RealDate = Date
  globalThis.Date = class extends RealDate {
    constructor(...parts: [] | [number]) {
      super(...((parts.length === 0 ? [RealDate.now() + offsetMs] : parts) as [number]))
    }
    static override now = () => RealDate.now() + offsetMs
  } as DateConstructor
}

function press(page: Page, row: string): Promise<void> {
  return page.locator(`[data-row="${row}"]`).first().click()
}

async function timeRows(phone: Page, workbench: Page): Promise<void> {
  const times: [number, number][] = []
  for (let row = 1; row <= ROUNDS; row++) {
    // The two pages take turns on the same row, so they don't compete for the machine, and a slow
    // moment is more likely to touch both sides of a pair.
    times.push([await phone.evaluate(timeRow, row), await workbench.evaluate(timeRow, row)])
    await press(phone, 'watchlist')
  }
  reportRatio('from a tap on a row to its bars, against the workbench', 1.3, times)
}

/**
 * The value is the median of the ratios, not the ratio of the medians in the name. The pairs
 * 300/100, 200/200 and 400/250 give 3, 1 and 1.6, so the value is 1.6, although the name shows 300
 * ms and 200 ms.
 */
function reportRatio(name: string, goal: number, times: [subjectMs: number, baselineMs: number][]): void {
  const value = median(times.map(([subject, baseline]) => subject / baseline))
  const [subjectMs, baselineMs] = [0, 1].map((side) => median(times.map((pair) => pair[side]!)).toFixed(0))
  reportFigure({ name: `${name} (${subjectMs} ms, ${baselineMs} ms)`, value, goal, unit: '×' })
}

/** Runs in the page. */
async function timeRow(index: number): Promise<number> {
  // The row must be of another instrument, or the loop would never end. It waits for the new
  // symbol, for its bars and for the frozen picture to go, and the capture then waits for the
  // worker.
  const before = hostedChart.session.symbol
  const startMs = performance.now()
  document.querySelectorAll<HTMLElement>('.watchlist-row')[index]!.click()
  while (
    hostedChart.session.symbol === before ||
    hostedChart.session.candles.length === 0 ||
    document.querySelector('.chart-freeze')
  )
    await new Promise(requestAnimationFrame)
  await hostedChart.controller.getContext().workerBridge?.capture()
  return performance.now() - startMs
}

async function timeReturn(page: Page): Promise<void> {
  const times: [number, number][] = []
  for (let round = 0; round < ROUNDS; round++) {
    await press(page, 'watchlist')
    await page.waitForTimeout(500)
    times.push(await page.evaluate(compareReturn))
  }
  reportRatio('back on the chart, against one repaint of it', 1.5, times)
}

/** Runs in the page. Both times end when the worker has painted. */
async function compareReturn(): Promise<[number, number]> {
  const time = async (act: () => void) => {
    await new Promise(requestAnimationFrame)
    const startMs = performance.now()
    act()
    await new Promise(requestAnimationFrame)
    await hostedChart.controller.getContext().workerBridge?.capture()
    return performance.now() - startMs
  }
  // Both acts start right after a frame, so neither gains by its place within one. The pause
  // between them keeps what the return leaves behind out of the repaint.
  const returnMs = await time(() => document.querySelector<HTMLElement>('[data-row="chart"]')!.click())
  await new Promise((resolve) => setTimeout(resolve, 500))
  return [returnMs, await time(() => hostedChart.controller.forceRedraw())]
}

async function timeScroll(page: Page): Promise<void> {
  // The market follows from comparing the codes as text: "000001" sorts before "600000" and goes
  // to SZ, "600519" goes to SH.
  const codes = shareCodes(WATCHED)
  await page.evaluate(
    (wanted) =>
      workspaceState().addManyToWatchlist(
        wanted.map((code) => ({ code, market: code < '600000' ? 'SZ' : 'SH', type: 'stock', name: code })),
      ),
    codes,
  )
  await press(page, 'watchlist')
  await page.waitForTimeout(FIRST_QUOTES_MS)
  const longestMs = await page.evaluate(async (durationMs) => {
    const list = document.querySelector('.watchlist-row')!.closest<HTMLElement>('.m-pull__content')!
    const frames: number[] = []
    const startMs = performance.now()
    for (let lastMs = startMs; lastMs - startMs < durationMs;) {
      // Moves the list along a cosine, from the top to the end in about 3.1 s and back in the same
      // time, so it crosses the list about three times in 10 s, fastest in the middle.
      list.scrollTop = (list.scrollHeight - list.clientHeight) * (0.5 - 0.5 * Math.cos((lastMs - startMs) / 1000))
      await new Promise(requestAnimationFrame)
      frames.push(performance.now() - lastMs)
      lastMs = performance.now()
    }
    // The maximum and not a median, so a single stalled frame shows in the figure.
    return Math.max(...frames)
  }, SCROLL_MS)
  const name = `the longest frame while a list of ${WATCHED} stocks ticks and scrolls`
  reportFigure({ name, value: longestMs, goal: 50, unit: 'ms' })
}
