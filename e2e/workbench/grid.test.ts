/*
 * Drives a grid of charts through layouts, linking, replay, the keyboard and a narrow window,
 * partly by clicks and partly by calls on `workspaceState()` in the page. Results are largely read
 * from `gridCharts`, where a chart's place is the index that `cellOf` takes. Ended charts stay in
 * that list with `isDisposed` set, so a reader has to pass them over or tell them apart. Charts
 * load and move in their own time, which is why many expectations are polled before the next step
 * builds on them.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { typeSymbol } from '#e2e/liveChart/openChart.ts'
import { closeEditor, editInStudio, openStudio, runFirstBacktest, TWO_AVERAGES } from '#e2e/scripts/studioJourney.ts'
import { NINE_INSTRUMENTS, showGrid, waitForCharts } from './grid.ts'
import { cellOf, chooseFromMenu, openWorkbench, pickInstrument } from './openWorkbench.ts'

/**
 * Taken by place, the first, fourth and fifth, so another order of the list changes what the tests
 * open.
 */
const [SHARE = '', , , BITCOIN = '', ETHER = ''] = NINE_INSTRUMENTS

const widthOf = async (page: Page, chartIndex: number) => (await cellOf(page, chartIndex).boundingBox())!.width
const activeIndexOf = (page: Page) => page.evaluate(() => workspaceState().activeChartIndex)
/**
 * The right end of what each chart shows, which serves below as the measure of whether a chart has
 * moved.
 */
const endTimesOf = (page: Page) =>
  page.evaluate(() => gridCharts.map(({ controller }) => controller.getViewport().getRange().endTime))

test('four charts get their instruments and sizes, and have them again after a single one and a reload', async () => {
  const page = await openWorkbench()
  // The handle holds on to this very chart, so that it can be asked later whether the change of
  // layout ended it.
  const mainChart = await page.evaluateHandle(() => hostedChart)
  // The instrument that a new workspace starts with is not stored: each start takes it from the watchlist anew.
  await typeSymbol(page, 'aapl', 'AAPL')
  await chooseFromMenu(page, 'layout', '2×2')
  await pickInstrument(cellOf(page, 1).locator('.chart-cell__instrument'), 'btcusdt')
  await expect.poll(() => cellOf(page, 1).locator('strong').first().textContent()).toBe('BTC/USDT')
  // What is typed on a chart opens there.
  await cellOf(page, 2).click()
  await page.keyboard.type('00700')
  await page.keyboard.press('Enter')
  await waitForCharts(page, ['AAPL', 'BTC/USDT', '00700'])
  await page.getByRole('button', { name: '1W', exact: true }).click()

  const gridWidth = (await page.locator('.chart-grid').boundingBox())!.width
  const divider = (await page.locator('.chart-grid__divider[aria-orientation="vertical"]').boundingBox())!
  await page.mouse.move(divider.x + 3, divider.y + 100)
  await page.mouse.down()
  await page.mouse.move(0, divider.y + 100, { steps: 4 })
  await page.mouse.up()
  // The pointer went to the left edge of the window, but the column stops at a fifth of the grid:
  // 200 pixels of 1000, give or take less than half a pixel.
  await expect.poll(() => widthOf(page, 0)).toBeCloseTo(gridWidth / 5, 0)
  expect(await mainChart.evaluate(({ isDisposed }) => isDisposed)).toBe(false)

  const seriesOf = () =>
    page.evaluate(() => gridCharts.map(({ session }) => `${session.symbol?.code} ${session.timeframe}`))
  // Each chart's own header changes its timeframe alone.
  await cellOf(page, 1)
    .getByRole('button', { name: /^Timeframe:/ })
    .click()
  await page.getByRole('menuitem', { name: '4 h', exact: true }).click()
  // 1W went to the chart that was typed on, and 4 h to the one whose header was used. The fourth
  // was given no instrument here, so any code will do.
  const series = ['AAPL 1d', 'BTC/USDT 4h', '00700 1w', expect.stringMatching(/^\S+ 1d$/)]
  await expect.poll(seriesOf).toEqual(series)
  const watermark = cellOf(page, 1).locator('.chart-watermark > [data-text]')
  expect(await watermark.evaluateAll((lines) => lines.map((line) => line.getAttribute('data-text')))).toEqual([
    'BTC/USDT',
    expect.stringContaining('4 h'),
  ])
  // Read once the poll has settled, this also holds the fourth chart's actual code, which has to
  // come back exactly.
  const shown = await seriesOf()
  await chooseFromMenu(page, 'layout', 'Single')
  // The cells have to be gone first, or the waits after the next choice could be met by the old
  // grid.
  await cellOf(page, 1).waitFor({ state: 'detached' })
  await chooseFromMenu(page, 'layout', '2×2')
  await waitForCharts(page, ['AAPL', 'BTC/USDT', '00700'])
  await expect.poll(seriesOf).toEqual(shown)

  await page.reload()
  await waitForCharts(page, ['AAPL', 'BTC/USDT', '00700'])
  await expect.poll(() => widthOf(page, 0)).toBeCloseTo(gridWidth / 5, 0)
  await expect.poll(seriesOf).toEqual(shown)
})

test('in a window with room for one chart, whatever is opened comes into view', async () => {
  const page = await openWorkbench()
  await typeSymbol(page, 'aapl', 'AAPL')
  await showGrid(page, { rows: 2, cols: 2 }, ['AAPL US stock', BITCOIN, ETHER])
  await cellOf(page, 2).click()
  await page.setViewportSize({ width: 700, height: 900 })
  const codeInView = () =>
    page.evaluate(() => {
      // Ended charts are passed over. While more than one is alive the answer is "several", which
      // keeps a poll for a code going until the narrow window has settled on one.
      const [shown, ...others] = gridCharts.filter(({ isDisposed }) => !isDisposed)
      return others.length > 0 ? 'several' : shown?.session.symbol?.code
    })
  await expect.poll(codeInView).toBe('ETH/USDT')
  await page.reload()
  await expect.poll(codeInView).toBe('ETH/USDT')

  // Going back leaves the chart that was opened, and the first one becomes active again.
  await page.goBack()
  await expect.poll(codeInView).not.toBe('ETH/USDT')
  expect(await activeIndexOf(page)).toBe(0)

  // Set from the state and not by a click, the active chart has to come into view all the same.
  await page.evaluate(() => workspaceState().setActiveChartIndex(2))
  await expect.poll(codeInView).toBe('ETH/USDT')
  await page.evaluate(() => workspaceState().openStockPicker('select'))
  const picker = page.locator('.picker')
  await picker.getByRole('combobox').first().fill('00700')
  // The list has to be done with its search, or the first option could still be one from before
  // the text was filled in.
  await picker.locator('[role="listbox"][aria-busy="false"]').getByRole('option').first().click()
  await expect.poll(codeInView).toBe('00700')
})

test('linked charts follow the user, also back to where the leader was, and keep their plots full', async () => {
  const page = await openWorkbench()
  await showGrid(page, { rows: 1, cols: 3 }, [BITCOIN, ETHER, SHARE])
  await page.evaluate(() => workspaceState().setChartTimeframeOverride(2, '1m'))
  await waitForCharts(page, ['BTC/USDT', 'ETH/USDT', '600519'])
  await chooseFromMenu(page, 'display', 'Link charts')
  // The bars are counted back from the last one of now, since a new day may begin on the way.
  const lastTimes = await page.evaluate(() => gridCharts.map(({ session }) => session.candles.at(-1)!.time))
  const scroll = (chartIndex: number, barsBack: number) =>
    page.evaluate(
      (move) => {
        const { controller } = gridCharts[move.chartIndex]!
        // The index is looked up anew at each call, since earlier bars that load in front push all
        // indexes up. With the remembered bar at 999, 100 bars back means index 900.
        const lastIndex = controller.getViewport().getAllCandles().time.indexOf(move.lastTime)
        controller.scrollToIndex(lastIndex + 1 - move.barsBack)
      },
      { chartIndex, barsBack, lastTime: lastTimes[chartIndex]! },
    )

  const minuteBars = await page.evaluateHandle(() => gridCharts[2]!.controller.getViewport())
  const barCount = () => minuteBars.evaluate((view) => view.getAllCandles().length)
  const countBefore = await barCount()
  await scroll(0, 100)
  const [ledTo] = await endTimesOf(page)
  await scroll(1, 200)
  // The second chart leads here and takes the first one further into the past.
  expect((await endTimesOf(page))[0]).toBeLessThan(ledTo!)
  await scroll(0, 100)
  // The first chart has led to this place before, and must lead there again although the other has
  // moved it since.
  expect((await endTimesOf(page)).slice(0, 2)).toEqual([ledTo, ledTo])

  // The chart of minutes has come to its oldest bar, and loads earlier ones while the user goes on. That moves nobody.
  await expect
    .poll(() =>
      scroll(0, 101)
        .then(() => scroll(0, 100))
        .then(barCount),
    )
    .toBeGreaterThan(countBefore)
  // Each round of the poll ended at 100 bars back, so both charts must show the same end as before
  // the minute bars arrived.
  expect((await endTimesOf(page)).slice(0, 2)).toEqual([ledTo, ledTo])
  // A chart pushed past its oldest bar would show a few bars at the edge and an empty plot beside
  // them.
  expect(await minuteBars.evaluate((view) => view.getEndIndex() - view.getStartIndex())).toBeGreaterThan(20)

  const crosshairTimes = () =>
    page.evaluate(() => gridCharts.slice(0, 2).map(({ controller }) => controller.getContext().mousePosition?.time))
  await cellOf(page, 0).hover()
  // Two equal times shrink to one member. A time beside an undefined one leaves two, and the poll
  // goes on.
  await expect.poll(async () => new Set(await crosshairTimes())).toEqual(new Set([expect.any(Number)]))
  // The status bar reads the chart under the pointer, and the active one shows days.
  await cellOf(page, 2).locator('.chart-container').hover()
  await expect.poll(() => page.locator('.status-bar__readout').innerText()).toMatch(/\d\d:\d\d/)
  await page.mouse.move(600, 10)
  await expect.poll(crosshairTimes).toEqual([undefined, undefined])
})

test('after ten layouts while bars load, each chart has its own bars, and those that went have ended', async () => {
  const page = await openWorkbench()
  await showGrid(page, { rows: 3, cols: 3 }, NINE_INSTRUMENTS)
  // The ninth chart is made active because the layouts below take it away, and the active index
  // then has to fall back to 0.
  await cellOf(page, 8).click()
  await page.evaluate(async () => {
    for (const [rows, cols] of [
      [1, 1],
      [3, 3],
      [1, 2],
      [2, 3],
      [1, 1],
      [3, 2],
      [2, 1],
      [3, 3],
      [1, 1],
      [2, 2],
    ] as const) {
      workspaceState().setChartLayout({ rows, cols })
      // One frame lets the page take up a layout, without waiting for the bars of its charts.
      await new Promise(requestAnimationFrame)
    }
  })
  await showGrid(page, { rows: 2, cols: 2 }, NINE_INSTRUMENTS.slice(0, 4))
  const charts = await page.evaluate(() =>
    gridCharts.map(({ isDisposed, controller, session }) =>
      isDisposed ? 'ended' : controller.getViewport().getAllCandles().close[0] === session.candles[0]?.close,
    ),
  )
  expect(charts).toEqual([true, true, true, true, 'ended', 'ended', 'ended', 'ended', 'ended'])
  expect(await activeIndexOf(page)).toBe(0)
})

test('the arrow keys choose a cell only when it was reached by Tab, and Enter hands the keys to its chart', async () => {
  const page = await openWorkbench()
  await chooseFromMenu(page, 'layout', '2×2')
  await cellOf(page, 0).click()
  // The click gave the keys to the chart, so the arrow must not choose the next cell.
  await page.keyboard.press('ArrowRight')
  expect(await activeIndexOf(page)).toBe(0)

  await page.locator('[data-row="display"]').focus()
  // Tab is pressed until the cell has the focus, since a fixed number would change with the
  // controls on the way.
  while (!(await cellOf(page, 0).evaluate((cell) => cell === document.activeElement))) await page.keyboard.press('Tab')
  // From cell 0 the first step right leads to 1, the second finds no further column, and down
  // leads to 3.
  for (const key of ['ArrowRight', 'ArrowRight', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  expect(await activeIndexOf(page)).toBe(3)
  await page.keyboard.type('6005')
  await cellOf(page, 3).locator('.quick-search').waitFor()
})

test('ticks and a moving pointer change nothing in the bars around the charts', async () => {
  const page = await openWorkbench()
  await showGrid(page, { rows: 1, cols: 2 }, [BITCOIN, ETHER])
  const changesDuringTick = async () => {
    // The handle refers to the array inside the page, which the observer goes on filling until
    // `jsonValue` reads it. Each round of the poll has a list of its own.
    const changes = await page.evaluateHandle(() => {
      const seen: string[] = []
      const observer = new MutationObserver((records) =>
        seen.push(...records.map(({ target }) => target.textContent ?? '')),
      )
      for (const part of document.querySelectorAll('.title-bar, .top-toolbar, .chart-cell__header')) {
        observer.observe(part, { subtree: true, childList: true, attributes: true, characterData: true })
      }
      return seen
    })
    const close = await page.evaluate(() => hostedChart.session.candles.at(-1)!.close)
    await page.mouse.move(100, 300)
    await page.mouse.move(1100, 400, { steps: 20 })
    // A tick at the same price does not end the wait, so the bars are watched until a price has
    // really changed.
    await page.waitForFunction((before) => hostedChart.session.candles.at(-1)!.close !== before, close)
    return changes.jsonValue()
  }
  // The first answers of a page, such as the one about a new daily brief, put their dots there at any time.
  await expect.poll(changesDuringTick).toEqual([])
})

test('with the second chart active, it is replayed on another timeframe, a trade of a report moves the first, and linking both', async () => {
  const page = await openWorkbench('/', { viewport: { width: 1600, height: 900 } })
  await showGrid(page, { rows: 1, cols: 2 }, [SHARE, BITCOIN])
  await cellOf(page, 1).locator('.chart-container').click()
  await expect.poll(() => activeIndexOf(page)).toBe(1)
  expect(await page.locator('.instrument-button').innerText()).toContain('BTC/USDT')
  // Being attached is enough, as a text for screen readers need not be visible.
  await page.locator('.status-bar [aria-live]', { hasText: /^(BTC|Bitcoin)/ }).waitFor({ state: 'attached' })
  const barWidths = () =>
    page.evaluate(() => gridCharts.map(({ controller }) => controller.getViewport().getCandleWidth()))
  const widths = await barWidths()
  await page.evaluate(() => gridCharts.forEach(({ controller }) => controller.zoomByDelta(2)))
  const [zoomed] = await barWidths()
  await page.getByRole('button', { name: /Reset the view/ }).click()
  // Both charts were zoomed, but the button resets the active one alone: the first keeps its new
  // width, and the second has its old one back.
  await expect.poll(barWidths).toEqual([zoomed, widths[1]])

  const replay = page.locator('[data-row="replay"]')
  await replay.click()
  await page.getByText('Choose the bar to start from').waitFor()
  await cellOf(page, 1)
    .locator('.chart-container')
    .click({ position: { x: 100, y: 250 } })
  await page.locator('.replay-controls').waitFor()
  await page.getByRole('button', { name: '15m', exact: true }).click()
  await page.waitForFunction(() => workspaceState().replaySnapshot?.timeframe === '15m')
  // The second press ends the replay, and both charts need their usual bars again before the
  // script runs.
  await replay.click()
  await page.locator('.replay-bar').waitFor({ state: 'detached' })
  await waitForCharts(page, ['600519', 'BTC/USDT'])

  await openStudio(page)
  await editInStudio(page, TWO_AVERAGES)
  await closeEditor(page)
  await runFirstBacktest(page)
  const [first, second] = await endTimesOf(page)
  await page.locator('.report-trades tbody tr[tabindex]').first().click()
  await expect.poll(async () => (await endTimesOf(page))[0]).toBeLessThan(first!)
  // Read after the first chart has moved, so that a second one that went along would be noticed.
  expect({ active: await activeIndexOf(page), moved: (await endTimesOf(page))[1]! < second! }).toEqual({
    active: 1,
    moved: false,
  })

  const [ofTrade] = await endTimesOf(page)
  await chooseFromMenu(page, 'display', 'Link charts')
  await page.evaluate(() => {
    const { controller, session } = gridCharts[1]!
    // The second chart leads to 50 bars before its end. The first still stands at the trade, so it
    // has to come forward if linking works from the active chart.
    controller.scrollToIndex(session.candles.length - 50)
  })
  await expect.poll(async () => (await endTimesOf(page))[0]).toBeGreaterThan(ofTrade!)
})
