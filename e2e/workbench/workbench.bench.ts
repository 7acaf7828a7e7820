// The built workbench beside the chart alone, and its grid beside engines that are driven by hand.
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { gzipSync } from 'node:zlib'
import { chromium, type Page } from 'playwright'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { browserArgumentsFor, ServicesProcess } from '#e2e/harness/ServicesProcess.ts'
import { findBrowser } from '#tools/browser.js'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { exposeCharts, NINE_INSTRUMENTS, showGrid } from './grid.ts'

/**
 * Odd, so that the median is a value some round really measured.
 */
const ROUNDS = 9
/** Without a symbol it shows the workspace's, as the workbench does. */
const CHART_ALONE = '/?mode=chart'

type Pair = [subjectMs: number, baselineMs: number]

// Builds first, so the figures belong to the present sources. A failed build throws and ends the
// run.
execFileSync(process.execPath, ['tools/build.js'])
const services = new ServicesProcess()
const address = await services.start()
const browser = await chromium.launch({ executablePath: findBrowser(), args: browserArgumentsFor(address) })

try {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
  await page.addInitScript(exposeCharts)
  await page.goto(/http\S+#handoff=\S+/.exec(readFileSync(address.outputFile, 'utf8'))![0])
  await page.locator('.ks-dialog__confirm-submit').click()
  await page.locator('[data-row="account"]').waitFor()

  // Saved after the account row shows, so that the tabs opened below start out signed in.
  const storageState = await page.context().storageState()
  // `browser.newPage` makes a new context each time, so no load profits from files that an earlier
  // one cached. The tab is closed even if the timing fails.
  const open = async (path: string) => {
    const tab = await browser.newPage({ storageState })
    return timeFirstBars(tab, path).finally(() => tab.close())
  }
  let extraKb = 0
  await compare('from the address to the first bars', 1.15, async () => {
    // One after the other, since two loads at once would slow each other down.
    const [workbench, alone] = [await open('/'), await open(CHART_ALONE)]
    // Overwritten in each round, so the report below gets the difference of the last one.
    extraKb = workbench.scriptKb - alone.scriptKb
    return [workbench.ms, alone.ms]
  })
  reportFigure({ name: 'more compressed script than the chart alone', value: extraKb, goal: 40, unit: 'kB' })

  await showGrid(page, { rows: 3, cols: 3 }, NINE_INSTRUMENTS)
  await page.evaluate(() => workspaceState().setChartSyncEnabled(true))
  await compare('a pointer move over nine linked charts', 1.5, () => page.evaluate(timePointerMoves))
  await compare('from one chart to nine, bars cached', 2, () => page.evaluate(timeSplit))
} finally {
  await browser.close()
  await services.close()
}

/**
 * Measures round by round and reports the median of the ratios, so a slow moment that hits both
 * sides of a round largely cancels out.
 */
async function compare(name: string, goal: number, measure: () => Promise<Pair>): Promise<void> {
  const pairs: Pair[] = []
  for (let round = 0; round < ROUNDS; round++) pairs.push(await measure())
  const [subjectMs, baselineMs] = [0, 1].map((side) => median(pairs.map((pair) => pair[side]!)).toFixed(2))
  // Not the quotient of the two medians in the name. Rounds of 110/100, 150/120 and 200/100 ms
  // give the ratios 1.1, 1.25 and 2, so 1.25 is reported, while the name shows 150 against 100.
  const value = median(pairs.map(([subject, baseline]) => subject / baseline))
  reportFigure({ name: `${name} (${subjectMs} ms against ${baselineMs} ms)`, value, goal, unit: '×' })
}

async function timeFirstBars(page: Page, path: string) {
  await page.addInitScript(exposeCharts)
  // Returns as soon as the navigation is committed, so that the wait for the bars begins early.
  await page.goto(address.productOrigin + path, { waitUntil: 'commit' })
  // The time is read inside the page, where `performance.now()` counts from the start of the
  // navigation. The way back to this process is therefore not in it.
  const drawn = await page.waitForFunction(
    () =>
      !!globalThis.hostedChart?.controller.getViewport().getAllCandles().length && {
        ms: performance.now(),
        files: performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname),
      },
  )
  const { ms, files } = (await drawn.jsonValue()) as { ms: number; files: string[] }
  // Styles, fonts and data are left out. The scripts are compressed here from the built files, so
  // 41,200 bytes would count as 41.2 kB.
  const scripts = files.filter((file) => /^\/assets\/.+\.js$/.test(file))
  return {
    ms,
    scriptKb: scripts.reduce((sum, file) => sum + gzipSync(readFileSync(`dist/page${file}`)).length, 0) / 1000,
  }
}

/** Runs in the page. Each move reaches another bar, and the frames that it asks for run at once. */
async function timePointerMoves(): Promise<Pair> {
  const moves = 200
  // A frame that is already due would keep its chart from asking for another.
  await new Promise(requestAnimationFrame).then(() => new Promise((resolve) => setTimeout(resolve)))
  const controllers = gridCharts.map(({ controller }) => controller)
  const viewport = hostedChart.controller.getViewport()
  const { canvas } = hostedChart.controller.getContext().canvasManager.overlay
  const { left, top } = canvas.getBoundingClientRect()
  const texts = [0, 1].map(() => document.body.appendChild(document.createElement('span')))
  const frames: FrameRequestCallback[] = []
  const requestFrame = requestAnimationFrame
  // Collects the callbacks instead of scheduling them. `push` returns the new length, so the
  // handles are -1, -2 and so on, which can't be mistaken for a real frame's.
  globalThis.requestAnimationFrame = (callback) => -frames.push(callback)
  // The list is emptied before the callbacks run, so a frame requested by one of them waits for
  // the next call.
  const runFrames = () => frames.splice(0).forEach((callback) => callback(performance.now()))
  const time = async (move: (index: number) => void) => {
    const startMs = performance.now()
    for (let step = 0; step < moves; step++) {
      // Goes through twenty bars, from start + 2 to start + 21, and begins again. Neighbouring
      // steps never share a bar.
      move(viewport.getStartIndex() + 2 + (step % 20))
      runFrames()
      // The second run takes the frames that the first one asked for.
      runFrames()
      // React renders in a microtask.
      await Promise.resolve()
    }
    return (performance.now() - startMs) / moves
  }
  const subjectMs = await time((index) => {
    const place = { clientX: left + viewport.indexToX(index), clientY: top + 100, bubbles: true }
    // Sent to the topmost element and left to bubble, so it takes the path of a real pointer move.
    document.elementFromPoint(place.clientX, place.clientY)!.dispatchEvent(new MouseEvent('mousemove', place))
  })
  // Guards the figure: had the ninth chart not followed, the time would be that of moves without
  // linked work.
  if (!controllers[8]!.getContext().mousePosition) throw new Error('The pointer did not reach the linked charts.')
  const baselineMs = await time((index) => {
    // The result is not needed. The lookup is here because the other side pays for one too.
    document.elementFromPoint(left + viewport.indexToX(index), top + 100)
    for (const controller of controllers) controller.setExternalCrosshairByTime(viewport.indexToTime(index))
    for (const text of texts) text.textContent = String(index)
  })
  for (const text of texts) text.remove()
  // Restored before the last run, so that frames requested from now on go to the browser again.
  globalThis.requestAnimationFrame = requestFrame
  runFrames()
  return [subjectMs, baselineMs]
}

/** Runs in the page, which shows nine charts before and after. */
async function timeSplit(): Promise<Pair> {
  const frame = () => new Promise(requestAnimationFrame)
  // Kept before the grid shrinks, since both the baseline and the split need the nine instruments
  // afterwards.
  const sessions = gridCharts.map(({ session }) => session)
  workspaceState().setChartLayout({ rows: 1, cols: 1 })
  // Lets the removal of the eight other charts settle outside both timings.
  await new Promise((resolve) => setTimeout(resolve, 500))

  const baselineStartMs = performance.now()
  // Functions that run in the page can't use the file's imports, so the class is taken from a
  // living chart.
  const Engine = hostedChart.controller.constructor as typeof ChartController
  const engines = sessions.map(({ candles }) => {
    const container = document.body.appendChild(document.createElement('div'))
    container.style.cssText = 'position: fixed; top: 0; width: 480px; height: 240px'
    const engine = new Engine({ container, theme: hostedChart.controller.getContext().theme })
    engine.setCandles(candles)
    return { engine, container }
  })
  // A frame's callback runs before its painting, so the second frame shows that the first has been
  // painted.
  await frame().then(frame)
  const baselineMs = performance.now() - baselineStartMs
  for (const { engine, container } of engines) {
    engine.destroy()
    container.remove()
  }
  await frame()

  const startMs = performance.now()
  workspaceState().setChartLayout({ rows: 3, cols: 3 })
  for (const [index, { symbol }] of sessions.entries()) workspaceState().setChartSymbolAt(index, symbol!)
  // A chart counts once it is alive and has bars, whether or not they are fresh yet.
  while (gridCharts.some((chart) => chart.isDisposed || chart.controller.getViewport().getAllCandles().length === 0))
    await frame()
  await frame()
  const subjectMs = performance.now() - startMs
  // Not part of the time, but the next round must start from nine charts that have settled.
  while (gridCharts.some(({ session }) => session.freshness !== 'fresh')) await frame()
  return [subjectMs, baselineMs]
}
