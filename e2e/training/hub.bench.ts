// The training hub in the built product: how long its first view takes, beside the slowest request that it waits for.
import type { Page } from 'playwright'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import { exposeChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { addCrowd, addResult } from '#local-services/operations/drills/official/crowd.testing.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

const ROUNDS = 9
const PLAYERS = 200
/** Without a way to the service, a view that asks for one thing after another would cost no more than any other. */
const LATENCY_MS = 100
const UNLIMITED = -1

const product = await openBenchProduct()
try {
  const { services, browser, origin } = product
  const today = zonedDay(Date.now(), drillEditionTimeZone())
  for (const [index, userId] of addCrowd(services, PLAYERS).entries()) {
    addResult(services, today, userId, { equityReturn: Math.sin(index) / 20, durationMs: index })
  }
  const context = await browser.newContext({
    storageState: await product.signIn(),
    viewport: { width: 1440, height: 900 },
  })
  const page = await context.newPage()
  await page.addInitScript(exposeChart)
  await page.goto(origin)
  await waitForSeries(page)
  const network = await context.newCDPSession(page)
  await network.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: LATENCY_MS,
    downloadThroughput: UNLIMITED,
    uploadThroughput: UNLIMITED,
  })
  await page.locator('[data-row="training"]').click()
  await compare(page, 'the board', { entry: 3, shown: '[data-board-item]' })
  await compare(page, "the user's own page", { entry: 4, shown: '.arena-card' })
} finally {
  await product.close()
}

interface View {
  /** The lobby's entry that leads there. */
  entry: number
  shown: string
}

/** The first round also loads the code. */
async function compare(page: Page, name: string, view: View): Promise<void> {
  const pairs: [viewMs: number, requestMs: number][] = []
  for (let round = 0; round <= ROUNDS; round++) {
    await page.locator('.lobby-entry').first().waitFor()
    const pair = await page.evaluate(timeView, { ...view, route: OPERATIONS_ROUTES.drills })
    if (round > 0) pairs.push(pair)
    await page.keyboard.press('Escape')
    await page.locator('.training-hub').waitFor({ state: 'hidden' })
  }
  const [viewMs, requestMs] = [0, 1].map((side) => median(pairs.map((pair) => pair[side]!)).toFixed(0))
  const value = median(pairs.map(([whole, slowest]) => whole / slowest))
  reportFigure({
    name: `${name}, from the click to the paint, beside its slowest request (${viewMs} ms against ${requestMs} ms)`,
    value,
    goal: 1.5,
    unit: '×',
  })
}

/** Runs in the page. The view is there once nothing in it waits any more. */
async function timeView({ entry, shown, route }: View & { route: string }): Promise<[number, number]> {
  const nextFrame = () => new Promise(requestAnimationFrame)
  const startMs = performance.now()
  document.querySelector<HTMLElement>(`.lobby-entry:nth-child(${entry}) > button`)!.click()
  const hub = () => document.querySelector('.training-hub')
  do await nextFrame()
  while (!hub()?.querySelector(shown) || hub()?.querySelector('.ks-skeleton, [aria-busy="true"]'))
  await nextFrame()
  const viewMs = performance.now() - startMs
  const requests = performance
    .getEntriesByType('resource')
    .filter(({ name, startTime }) => startTime >= startMs && new URL(name).pathname.startsWith(route))
  performance.clearResourceTimings()
  return [viewMs, Math.max(...requests.map(({ duration }) => duration))]
}
