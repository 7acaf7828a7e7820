// What a trader does with one chart all day.
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { indicatorEngine } from '#chart/indicators/engine/IndicatorEngine.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { registerAccount } from '#e2e/harness/accounts.ts'
import { signIn, signOut } from '#e2e/start/visitor.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { openChart, photographChart, showTimeframe, typeSymbol, viewOf, waitForSeries } from './openChart.ts'

/** Its market never closes. */
const COIN = 'BTC/USDT'
/** Its surface has the chart's own timeframe selector. */
const ONE_CHART = '/?mode=chart&symbol=600519.SH&tf=1d'

test('the bars live, and a reload brings back instrument, timeframe and settings', async () => {
  const page = await openChart()
  await typeSymbol(page, 'btcusdt', COIN)
  await showTimeframe(page, '5m')
  await page.getByRole('button', { name: 'Log scale' }).click()
  const { lastClose } = await viewOf(page)
  // The close was read once beforehand, so only a price that arrives afterwards can end this poll.
  await expect.poll(async () => (await viewOf(page)).lastClose).not.toBe(lastClose)
  await photographChart(page, 'living')

  await page.reload()
  // Neither symbol nor timeframe is chosen again after the reload, so both must come from what the
  // product has kept.
  await waitForSeries(page, { code: COIN, timeframe: '5m' })
  expect(await page.getByRole('button', { name: 'Log scale' }).getAttribute('aria-pressed')).toBe('true')
  expect(await page.evaluate(() => hostedChart.controller.getRenderDiagnostics().workerMode)).toBe(true)
})

test('the keyboard alone finds an instrument by its code or its pinyin, and nothing by nonsense', async () => {
  const page = await openChart(ONE_CHART)
  const { keyboard } = page
  // Matches the search list only once it is no longer busy, which means that its rows are final.
  const complete = page.locator('.quick-search[aria-busy="false"]')

  // Enter comes before the catalogue has answered.
  await keyboard.type('00700')
  await keyboard.press('Enter')
  // The early Enter must be remembered until the answer is there, since no second one is sent.
  await waitForSeries(page, { code: '00700' })

  await chooseByTyping(page, 'lcjy', { firstRow: 'Lanchuan Spirits', keys: ['Enter'] })
  await waitForSeries(page, { code: '600519' })

  // The wait starts together with the typing, because the list may be gone again if the wait began
  // afterwards.
  await Promise.all([page.getByText('No instrument matches').waitFor(), keyboard.type('qqzzx')])
  await keyboard.press('Escape')

  await Promise.all([complete.waitFor(), keyboard.type('000001')])
  await photographChart(page, 'quick-search')
  await keyboard.press('Escape')
  // The same code belongs to two instruments. The first row is one of them, and a single ArrowDown
  // must lead to the index.
  await chooseByTyping(page, '000001', { firstRow: '000001', keys: ['ArrowDown', 'Enter'] })
  // The code alone could not tell the index from the other instrument, so market and type are
  // compared.
  await expect
    .poll(() => page.evaluate(() => hostedChart.session.symbol))
    .toMatchObject({ market: 'SH', type: 'index' })
})

test('five earlier pages arrive without a jump, and the moment there outlasts a change of timeframe', async () => {
  const page = await openChart('/?mode=chart&symbol=600519.SH&tf=5m')
  for (let pages = 0; pages < 5; pages++) {
    // Taken anew for each page, since both the count of bars and the right edge are compared with
    // the state just before the request.
    const before = await scrollToOldestBar(page)
    // The engine does not ask twice in quick succession. A drag would make it look again with each move.
    await page.waitForFunction(({ barCount }) => {
      // This function runs again and again until the list has grown, so a request that the engine
      // declines is followed by another.
      const { controller } = hostedChart
      controller.ensureEarlierHistory()
      return controller.getViewport().getAllCandles().length > barCount
    }, before)
    // Bars put in front shift every index, so an unmoved view shows in the time at its edge and
    // not in its position.
    expect((await viewOf(page)).rightEdgeTime).toBe(before.rightEdgeTime)
  }
  const { rightEdgeTime: moment } = await viewOf(page)

  await chooseTimeframe(page, 'Daily', '1d')
  const { rightEdgeTime: day } = await viewOf(page)
  // The daily bar at the edge must be the one that holds the moment: it starts no later than that,
  // and less than 24 hours before.
  expect(moment - day).toBeGreaterThanOrEqual(0)
  expect(moment - day).toBeLessThan(DAY_MS)
  await photographChart(page, 'scrolled-back')

  await chooseTimeframe(page, '5 min', '5m')
  const { rightEdgeTime: returned } = await viewOf(page)
  // The way back is measured against the day and not against the exact moment, because a daily bar
  // no longer tells which five minutes were shown.
  expect(returned - day).toBeGreaterThanOrEqual(0)
  expect(returned - day).toBeLessThan(DAY_MS)
})

test('indicators are added, hidden, recoloured and removed, with the results of their functions', async () => {
  // Without quotes the bars stand still while they are compared.
  const stopQuotes = (page: Page) => page.route(`**${DATA_ROUTES.stream}*`, () => undefined)
  const page = await openChart(ONE_CHART, { prepare: stopQuotes })
  const entries = ['MA', 'MACD', 'RSI'].map((type) => createIndicatorInstance(type))
  // The entries are made here and copied into the page, so both sides calculate with the same
  // parameters.
  await page.evaluate((added) => added.forEach(workspaceState().addIndicator), entries)

  const read = () =>
    page.evaluate(() => {
      const { overlayIndicators, subIndicators, viewport } = hostedChart.controller.getContext()
      const bars = viewport.getAllCandles()
      // Each bar is turned into a plain object, because only serialisable values come back from
      // the page.
      return {
        bars: Array.from({ length: bars.length }, (_, i) => bars.at(i)!),
        shown: [...overlayIndicators, ...subIndicators].map(({ result, colors }) => ({ ...result, colors })),
      }
    })
  // Calculates the results a second time in the test's process, from the very bars that the page
  // returned. Overlays come before the lower panels, so MA, MACD and RSI stand in the order of the
  // entries, and an indicator too many or too few fails as well.
  const expectResults = async () => {
    const { bars, shown } = await read()
    expect(shown).toMatchObject(
      entries.map(({ type, params }) => indicatorEngine.calculate(type, toBarColumns(bars), params)),
    )
  }
  // The page may still be calculating just after the indicators were added, so the comparison is
  // repeated until it holds.
  await eventually(expectResults)
  await photographChart(page, 'indicators')

  await page.evaluate(() => {
    const { updateIndicator, removeIndicator } = workspaceState()
    updateIndicator('MA', { visible: false })
    updateIndicator('RSI', { style: { colors: ['#ff6d00'], lineWidth: 1 } })
    removeIndicator('MACD')
  })
  // The hidden MA keeps its place in the list but has no values, and RSI moves up into the place
  // of the removed MACD. Anything left in `others` would be an indicator that was not removed.
  const [average, strength, ...others] = (await read()).shown
  expect({ average: average?.values, strength: strength?.colors, others }).toEqual({
    average: {},
    strength: ['#ff6d00'],
    others: [],
  })
})

test("nothing of one user's chart remains for the next", async () => {
  const page = await openChart()
  // A fixed day: the market may open meanwhile, and add a bar.
  const earlier = Date.now() - 150 * DAY_MS
  const look = () =>
    page.evaluate((since) => {
      const { session, controller } = hostedChart
      const { subIndicators, viewport, currentTimeframe } = controller.getContext()
      const { time, open } = viewport.getAllCandles()
      // Takes the opening price of the first bar at or after the fixed day. It differs from one
      // instrument to another, so it also shows whose bars are loaded.
      const [earlierOpen, { scaleType }] = [open[time.findIndex((at) => at >= since)], workspaceState().chartSettings]
      return { code: session.symbol?.code, currentTimeframe, panels: subIndicators.length, scaleType, earlierOpen }
    }, earlier)
  const untouched = await look()
  await typeSymbol(page, 'btcusdt', COIN)
  await showTimeframe(page, '15m')
  await page.getByRole('button', { name: 'Percent scale' }).click()
  await page.evaluate((entry) => workspaceState().addIndicator(entry), createIndicatorInstance('RSI'))
  // Makes sure that the first user's changes have taken effect. Without this, the comparison at
  // the end could pass although nothing had been changed.
  expect(await look()).toMatchObject({ panels: 1, scaleType: 'percent' })

  await signOut(page)
  await signIn(page, await registerAccount())
  // The new account must see every field as it was before the first change, the price of the old
  // bar included.
  await expect.poll(look).toEqual(untouched)
  await photographChart(page, 'next-user')
})

/**
 * Types on the chart, and presses the keys once the list is complete and begins with this row. It closes by itself after
 * three seconds, and on a busy machine a key from outside the page may come later than that.
 */
async function chooseByTyping(
  page: Page,
  text: string,
  list: { firstRow: string; keys: readonly string[] },
): Promise<void> {
  // Not awaited here: the page has to be watching before the first letter is typed.
  const chosen = page.evaluate(
    async ({ typed, firstRow, keys }) => {
      const nextFrame = () => new Promise(requestAnimationFrame)
      const textOf = (part: string) => document.querySelector(`.quick-search[aria-busy="false"] ${part}`)?.textContent
      // The typed text is compared in capitals, so `lcjy` is awaited as `LCJY`. While the list is
      // busy both texts are undefined, and the loop goes on.
      const isComplete = () => textOf('.quick-search__query') === typed && textOf('[role="option"]')?.includes(firstRow)
      while (!isComplete()) await nextFrame()
      for (const key of keys) {
        // The event goes to the focused element and bubbles, so listeners further up receive it as
        // they would a real key.
        document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
        // A frame between the keys lets the page act on ArrowDown before Enter picks the row.
        await nextFrame()
      }
    },
    { typed: text.toUpperCase(), ...list },
  )
  await Promise.all([chosen, page.keyboard.type(text)])
}

/** Returns the view as it is before any earlier page can have come. */
function scrollToOldestBar(page: Page) {
  // Scrolling and reading happen in one synchronous call, so no answer from the network can be
  // handled between them.
  return page.evaluate(() => {
    const { controller } = hostedChart
    controller.scrollToIndex(0)
    const { candles, end } = controller.getViewport().getVisibleRange()
    return { barCount: candles.length, rightEdgeTime: candles.time[end]! }
  })
}

async function chooseTimeframe(page: Page, label: string, timeframe: string): Promise<void> {
  await page.getByRole('button', { name: /^Timeframe:/ }).click()
  // Without `exact`, the label `5 min` would also match one such as `15 min`.
  await page.getByRole('menuitem', { name: label, exact: true }).click()
  await waitForSeries(page, { timeframe })
}
