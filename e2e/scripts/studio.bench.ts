// The built product in a browser: what the studio adds to a backtest, from the press on Run to the painted report.
import type { Page } from 'playwright'
import { openBenchProduct } from '#e2e/harness/openBenchProduct.ts'
import { untilOpen } from '#e2e/start/visitor.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { openStudio, runFirstBacktest, studioOf } from './studioJourney.ts'

const RUNS = 15
/**
 * At 60 frames a second, two frames take about 33 ms.
 */
const TWO_FRAMES_MS = 33

const product = await openBenchProduct()
try {
  const page = await openTemplate()
  const runs = []
  for (let i = 0; i < RUNS; i++) runs.push(await page.evaluate(timeRun))
  // The two medians are taken separately and may stem from different runs. A pool median of 40 ms
  // gives a goal of 2 * 40 + 33 = 113 ms.
  const poolMs = median(runs.map((run) => run.poolMs))
  reportFigure({
    name: `from Run to the painted report, a template on all cached day bars (${poolMs.toFixed(0)} ms in the pool)`,
    value: median(runs.map((run) => run.totalMs)),
    goal: Math.round(2 * poolMs + TWO_FRAMES_MS),
    unit: 'ms',
  })
} finally {
  await product.close()
}

async function openTemplate(): Promise<Page> {
  const storageState = await product.signIn()
  const page = await product.browser.newPage({ viewport: { width: 1440, height: 900 }, storageState })
  await page.goto(product.origin)
  await untilOpen(page)
  await openStudio(page)
  await studioOf(page).locator('.script-studio__empty button').last().click()
  await page.locator('.gallery-row', { hasText: 'MACD' }).first().getByRole('button').last().click()
  await studioOf(page).locator('.studio-script-name', { hasText: 'MACD' }).waitFor()
  await runFirstBacktest(page)
  return page
}

/** Runs in the page. The pool's time is that from the message to a worker until its answer. */
async function timeRun(): Promise<{ totalMs: number; poolMs: number }> {
  // Starts from an idle page, so that work left over from the previous run is not counted in this
  // one.
  await new Promise((resolve) => requestIdleCallback(resolve))
  // The method is replaced on the prototype because the page's own workers are not at hand here.
  const post = Reflect.get(Worker.prototype, 'postMessage')
  const poolTime = new Promise<number>((resolve) => {
    Worker.prototype.postMessage = function (this: Worker, ...parts: [{ type?: string }]) {
      const sentMs = performance.now()
      // Other messages pass through untimed. The listener is added before the message goes out, so
      // the answer cannot be missed, and the event's timestamp shares its time origin with
      // performance.now().
      if (parts[0].type === 'execute')
        this.addEventListener('message', ({ timeStamp }) => resolve(timeStamp - sentMs), { once: true })
      Reflect.apply(post, this, parts)
    }
  })
  const startMs = performance.now()
  document.querySelector<HTMLElement>('[data-guide-target="run-btn"]')!.click()
  const poolMs = await poolTime
  // Lets a frame pass before the first look at the status, because the click may not have set it
  // to running yet.
  do await new Promise(requestAnimationFrame)
  while (document.querySelector('.script-status[data-status="running"]'))
  // A timeout set after the last frame callback normally fires once that frame is painted, so the
  // total includes the painting.
  await new Promise((resolve) => setTimeout(resolve))
  // Without this the next run would wrap the wrapper.
  Worker.prototype.postMessage = post
  return { totalMs: performance.now() - startMs, poolMs }
}
