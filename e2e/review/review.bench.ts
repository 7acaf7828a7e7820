// How soon the review shows the day's market in the built product, when it opens for the first time and again.
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'

const EVENING_MS = Date.parse('2026-03-03T20:30:00+08:00')
const ROUNDS = 7
const DRAG_STEPS = 60
/** After the start, so that the charts have their data. */
const REST_MS = 3000

const product = await openBenchProduct()
try {
  // Sets the services to the evening. The pages get the same time through shiftDate, so both sides
  // agree on the day.
  product.services.clock.set({ startMs: EVENING_MS })
  // The first page lets the services prepare the day, which the others then read.
  await (await openPage()).evaluate(openMarketStep)
  const openings: Awaited<ReturnType<typeof openMarketStep>>[] = []
  const reopenings: Awaited<ReturnType<typeof reopenMarketStep>>[] = []
  // Each round has a browser context of its own, so no cache is carried over from the last. The
  // first opening must come before the reopening, which expects the review to be open at its
  // market step.
  for (let round = 0; round < ROUNDS; round++) {
    const page = await openPage()
    openings.push(await page.evaluate(openMarketStep))
    reopenings.push(await page.evaluate(reopenMarketStep))
    // Dragging is counted once, in the last round, as long as its page is still open and shows the
    // step.
    if (round === ROUNDS - 1) reportFigure(await countChangesWhileDragged(page))
    await page.context().close()
  }
  const first = 'the review opens and fills its market step, against its code and the slowest request after it'
  // A ratio depends less on the speed of the machine than milliseconds do. An opening of 900 ms
  // against a chain of 600 ms gives 1.5, which just meets the goal.
  reportFigure({
    name: first,
    value: median(openings.map(({ tookMs, chainMs }) => tookMs / chainMs)),
    goal: 1.5,
    unit: '×',
  })
  const again = 'the review opens again, against a change to the same step'
  reportFigure({ name: again, value: median(reopenings.map(({ ratio }) => ratio)), goal: 2, unit: '×' })
  // The largest count is taken, not the median, so that a single round with a request is enough to
  // show.
  const requests = Math.max(...reopenings.map(({ requestCount }) => requestCount))
  reportFigure({ name: 'requests for market figures when the review opens again', value: requests, goal: 0, unit: '' })
} finally {
  await product.close()
}

/** Runs in the page, whose clock nothing delays. */
async function openMarketStep() {
  // Drops the requests of the page's start, so that the entries read below belong to this opening.
  performance.clearResourceTimings()
  const startMs = performance.now()
  document.querySelector<HTMLElement>('[data-row="review"]')!.click()
  // More than three indices must be listed, and nothing in the window may be busy or a skeleton.
  // The rows alone could stand there while other parts still load.
  const isFilled = () =>
    document.querySelectorAll('.review-indices li').length > 3 &&
    !document.querySelector('#review-floating-window :is([aria-busy="true"], [class*="ks-skeleton"])')
  // Looks once a frame, so the measured time is exact to about one frame.
  while (!isFilled()) await new Promise(requestAnimationFrame)
  const tookMs = performance.now() - startMs
  const entries = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
  // Splits the requests by their address into data and everything else, code included. The 0 keeps
  // Math.max from giving -Infinity when a group is empty. With 300 ms for the slowest of the rest
  // and 200 ms for the slowest data, the chain is 500 ms.
  const slowest = (isData: boolean) =>
    Math.max(0, ...entries.filter(({ name }) => name.includes('/v5/k/') === isData).map(({ duration }) => duration))
  return { tookMs, chainMs: slowest(false) + slowest(true) }
}

/**
 * Goes to the second step and times the way back to the first, then closes the review and times
 * its opening. The helpers are declared inside because evaluate sends just this function's own
 * text into the page.
 */
async function reopenMarketStep() {
  const query = (selector: string) => document.querySelector<HTMLElement>(selector)
  const timeOf = async (act: () => void, isShown: () => boolean) => {
    const startMs = performance.now()
    act()
    while (!isShown()) await new Promise(requestAnimationFrame)
    return performance.now() - startMs
  }
  const isMarketShown = () => query('.review-indices li') !== null
  const stops = document.querySelectorAll<HTMLElement>('.review-nav__stop')
  await timeOf(
    () => stops[1]!.click(),
    () => !isMarketShown(),
  )
  const changeMs = await timeOf(() => stops[0]!.click(), isMarketShown)
  await timeOf(
    () => query('.review-header__actions > button:last-of-type')!.click(),
    () => !isMarketShown(),
  )
  // Taken before the click, on the same clock as the entries' startTime, so that a request begun
  // earlier is left out.
  const reopenedMs = performance.now()
  const openMs = await timeOf(() => query('[data-row="review"]')!.click(), isMarketShown)
  // The step that was shown in between may still have requests of its own under way.
  const requests = performance
    .getEntriesByType('resource')
    .filter(({ name, startTime }) => startTime >= reopenedMs && /\/v5\/k\/(reference|dragon)/.test(name))
  // 80 ms for the opening against 50 ms for the change of step gives 1.6, within the goal of 2.
  return { ratio: openMs / changeMs, requestCount: requests.length }
}

async function countChangesWhileDragged(page: Page) {
  await page.evaluate(() => {
    // The count is kept on the body, which lies outside the observed step. Kept within the step,
    // each count would itself be a change and set off the next one.
    const counter = new MutationObserver((changes) => {
      document.body.dataset['changes'] = String(Number(document.body.dataset['changes'] ?? 0) + changes.length)
    })
    counter.observe(document.querySelector('.market-step')!, {
      subtree: true,
      childList: true,
      attributes: true,
      characterData: true,
    })
  })
  const header = (await page.locator('.review-header').boundingBox())!
  const from = { x: header.x + header.width / 2, y: header.y + header.height / 2 }
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(from.x - 200, from.y + 40, { steps: DRAG_STEPS })
  await page.mouse.up()
  // The attribute doesn't exist until something has changed, so its absence means 0, which is the
  // goal.
  const changes = Number((await page.locator('body').getAttribute('data-changes')) ?? 0)
  return { name: 'changes within the step while the window is dragged', value: changes, goal: 0, unit: '' }
}

/** Only the date is of another day. The clock that measures stays as it is. */
function shiftDate(shiftMs: number): void {
  // The real class is held on to, because `Date` means the new one after the next statement and
  // `now` would then call itself. Without arguments the constructor takes the shifted time, and
  // with arguments it passes them on unshifted. What isn't overridden, such as Date.parse, is
  // inherited.
  const RealDate = Date
  globalThis.Date = class extends RealDate {
    static override now = () => RealDate.now() + shiftMs
    constructor(...parts: []) {
      super(...(parts.length > 0 ? parts : ([RealDate.now() + shiftMs] as unknown as [])))
    }
  } as DateConstructor
}

async function openPage(): Promise<Page> {
  const storageState = await product.signIn()
  storageState.origins[0]!.localStorage.push({ name: 'ks_locale_preference', value: JSON.stringify({ locale: 'en' }) })
  const page = await (await product.browser.newContext({ storageState })).newPage()
  // An init script runs before the page's own scripts on every load, so the shift also holds after
  // the reload below.
  await page.addInitScript(shiftDate, EVENING_MS - Date.now())
  await page.goto(product.origin)
  await page.locator('[data-row="review"]').click()
  await page.locator('.review-header').getByRole('radio', { name: 'Steps' }).click()
  // Choosing the steps has opened the review once. The reload gives the measurement a page that
  // hasn't shown it since loading.
  await page.reload()
  await page.locator('[data-row="review"]').waitFor()
  await wait(REST_MS)
  return page
}
