// A question in the built product: how long one is dealt, and how long a step takes from the key to the painted bar.
import type { Page } from 'playwright'
import { openBrowserSession } from '#e2e/harness/accounts.ts'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import { exposeChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import type { DrillReview, DrillSessionView } from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

const SESSIONS = `${OPERATIONS_ROUTES.drills}/sessions`
/**
 * The loops run from 0 up to and including these counts and drop round 0 as a warm-up. So 10
 * questions are dealt for 9 pairs, and a key is pressed 16 times for 15 times.
 */
const DEALS = 9
const STEPS = 15

/**
 * Opened outside the `try`, so `finally` has a product to close whenever it runs. The comparisons
 * wait for each other, which keeps the load of one out of the times of the other.
 */
const product = await openBenchProduct()
try {
  await compareDealing()
  await compareSteps()
} finally {
  await product.close()
}

/** The same bars are read from a data service whose market has not worked them out yet either. */
async function compareDealing(): Promise<void> {
  const dealing = await TestServices.open({}, new SimulatedMarket())
  const reading = await TestServices.open({}, new SimulatedMarket())
  const [{ token }, reader] = [await dealing.register(), await reading.register()]
  const pairs: [number, number][] = []
  for (let deal = 0; deal <= DEALS; deal++) {
    // Only this call counts as dealing. Finishing the question and reading its review come after
    // the clock has stopped; they supply the instrument and the bars for the baseline.
    const [view, dealMs] = await time(() => dealing.call<DrillSessionView>(SESSIONS, { token, body: {} }))
    await dealing.call(`${SESSIONS}/${view.id}/finish`, { token, body: { reason: 'manual' } })
    const { symbol, bars } = await dealing.call<DrillReview>(`${SESSIONS}/${view.id}`, { token })
    // A market of SH with a code that begins with 600519 gives `cn.stock.sse.600519`; any other
    // market becomes szse.
    const venue = symbol.market === 'SH' ? 'sse' : 'szse'
    // Asks for as many bars as the question held, up to the end of its last one, so both sides
    // deal with the same stretch. The question must have at least one bar.
    const query = new URLSearchParams({
      instrument_id: `cn.stock.${venue}.${symbol.code.slice(0, 6)}`,
      interval: '15m',
      limit: String(bars.items.length),
      before_ms: String(bars.items.at(-1)!.endTime),
    })
    const headers = { authorization: `Bearer ${reader.token}` }
    // The body is read inside the timed work, so its transfer counts as well as the wait for the
    // headers.
    const [answer, readMs] = await time(async () => {
      const response = await fetch(`${reading.dataOrigin}${DATA_ROUTES.bars}?${query}`, { headers })
      return { status: response.status, text: await response.text() }
    })
    // A refusal may come quickly, and as a baseline it would distort the ratio, so it stops the
    // run.
    if (answer.status !== 200) throw new Error(answer.text)
    if (deal > 0) pairs.push([dealMs, readMs])
  }
  report('dealing a question, beside reading its bars', 3, pairs)
  await Promise.all([dealing.close(), reading.close()])
}

/** A plain replay steps through the same kind of bars, and one request reads the session. */
async function compareSteps(): Promise<void> {
  const account = await product.services.register()
  const address = { productOrigin: product.origin, dataOrigin: product.services.dataOrigin, outputFile: '' }
  const { cookies, localStorage } = await openBrowserSession(account, address)
  const storageState = { cookies, origins: [{ origin: product.origin, localStorage }] }
  const context = await product.browser.newContext({ storageState, viewport: { width: 1440, height: 900 } })
  const page = await context.newPage()
  // Has to be registered before `goto`, because an init script runs only in documents that load
  // after it.
  await page.addInitScript(exposeChart)
  await page.goto(product.origin)
  await waitForSeries(page)

  await page.evaluate(() => {
    // The replay has to be on before its index is set. Starting 40 bars from the end leaves 39 to
    // come, more than the 16 presses of `timeSteps`.
    workspaceState().setReplayMode(true)
    workspaceState().setReplayIndex(workspaceState().getChartSession('chart-0').candles.length - 40)
  })
  await page.locator('.replay-controls').waitFor()
  const plain = await timeSteps(page, { shiftKey: true })
  await page.evaluate(() => workspaceState().setReplayMode(false))

  // Not with the mouse: the first steps of a new account may lie over the buttons.
  await page.locator('[data-row="training"]').dispatchEvent('click')
  await page.locator('.training-setup [type="submit"]').dispatchEvent('click')
  await page.locator('.training-dock').waitFor()
  const { token } = account
  // The page started the question, so its id is asked of the service with the same account's
  // token.
  const { id } = await product.services.call<DrillSessionView>(`${SESSIONS}/active`, { token })
  const drill = await timeSteps(page, { shiftKey: false })
  const requests = await timeRequests(page, `${SESSIONS}/${id}/state`, token)
  // The three lists have the same length and are joined by position. With a step of 60 ms, a plain
  // step of 25 and a request of 15, the pair is [60, 40], a ratio of 1.5.
  const pairs = drill.map((drillMs, index): [number, number] => [drillMs, plain[index]! + requests[index]!])
  report('a step from the key to the painted bar, beside a plain replay and a request', 1.5, pairs)
}

/** From the key's event to the frame after which the engine has the next bar. */
function timeSteps(page: Page, { shiftKey }: { shiftKey: boolean }): Promise<number[]> {
  // The function is sent to the page and cannot reach this module's constants, so the count and
  // the Shift key go along as an argument.
  return page.evaluate(
    async ({ steps, shiftKey: isShifted }) => {
      const nextFrame = () => new Promise(requestAnimationFrame)
      const lastTime = () => hostedChart.controller.getViewport().getAllCandles().time[workspaceState().replayIndex]
      const times: number[] = []
      for (let step = 0; step <= steps; step++) {
        // A rest outside the measured span, which lets the work of the step before settle.
        await new Promise((resolve) => setTimeout(resolve, 150))
        const before = lastTime()
        const startMs = performance.now()
        const key = { key: 'ArrowRight', shiftKey: isShifted, bubbles: true, cancelable: true }
        document.body.dispatchEvent(new KeyboardEvent('keydown', key))
        document.body.dispatchEvent(new KeyboardEvent('keyup', key))
        // At least one frame passes before the first comparison, and more follow until the time at
        // the replay index differs. A result therefore includes the wait for a frame, even if the
        // bar came sooner.
        do await nextFrame()
        while (lastTime() === before)
        if (step > 0) times.push(performance.now() - startMs)
      }
      return times
    },
    { steps: STEPS, shiftKey },
  )
}

/** The page has to ask too, since an answer reaches it later than a process without a screen. */
function timeRequests(page: Page, path: string, token: string): Promise<number[]> {
  return page.evaluate(
    async ({ steps, ...request }) => {
      const times: number[] = []
      for (let step = 0; step <= steps; step++) {
        await new Promise((resolve) => setTimeout(resolve, 150))
        const startMs = performance.now()
        const headers = { authorization: `Bearer ${request.token}` }
        // `no-store` keeps the browser's cache from answering, which would leave the service out
        // of the time.
        const response = await fetch(request.path, { headers, cache: 'no-store' })
        await response.json()
        if (!response.ok) throw new Error(`The session was not read: ${response.status}`)
        if (step > 0) times.push(performance.now() - startMs)
      }
      return times
    },
    { steps: STEPS, path, token },
  )
}

/**
 * Returns the result beside the milliseconds. When the work fails, its error passes through and
 * there is no time.
 */
async function time<Result>(work: () => Promise<Result>): Promise<[Result, number]> {
  const startMs = performance.now()
  const result = await work()
  return [result, performance.now() - startMs]
}

function report(name: string, goal: number, pairs: readonly [subjectMs: number, baselineMs: number][]): void {
  const [subjectMs, baselineMs] = [0, 1].map((side) => median(pairs.map((pair) => pair[side]!)).toFixed(1))
  // The figure is the median of the ratios, pair by pair, not the ratio of the two medians in the
  // name. For [10, 10], [20, 5] and [30, 20] the ratios are 1, 4 and 1.5, so the value is 1.5,
  // while the name shows 20.0 against 10.0.
  const value = median(pairs.map(([subject, baseline]) => subject / baseline))
  reportFigure({ name: `${name} (${subjectMs} ms against ${baselineMs} ms)`, value, goal, unit: '×' })
}
