/*
 * Asks the agent in plain sentences to change the chart, its instrument and its drawings, then
 * checks what changed and what an undo takes back. The helpers read the page's live state through
 * `workspaceState()` and `hostedChart`, while the cards under an answer are found by their
 * `data-state`. Waits stand between an action and the reading of its result, because a click
 * returns before the workspace has followed.
 */
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { ask, openAgent } from './agentJourney.ts'

/** What the workspace shows. */
function look(page: Page) {
  // This function runs in the browser: it can use the page's globals but no import of this module,
  // and hands back plain data. `VOL` is dropped, so the lists compared below hold the other
  // indicators alone.
  return page.evaluate(() => {
    const { indicators, timeframe, chartLayout } = workspaceState()
    return {
      symbol: hostedChart.session.symbol!.code,
      indicators: indicators.map(({ type }) => type).filter((type) => type !== 'VOL'),
      timeframe,
      charts: chartLayout.rows * chartLayout.cols,
    }
  })
}

function rightChart(page: Page) {
  return page.evaluate(() => {
    // Overrides are kept by the index of the chart, and 1 is the right one of two. Without an
    // override the fields are undefined, so the comparison fails instead of throwing here.
    const { chartOverrides, chartTimeframeOverrides } = workspaceState()
    return { symbol: chartOverrides[1]?.code, timeframe: chartTimeframeOverrides[1] }
  })
}

const cardIn = (place: Locator, state: string) => place.locator(`.action-card[data-state="${state}"]`)
const undoIn = (answer: Locator) => answer.getByRole('button', { name: 'Undo' })

test('what is asked for in a sentence is done at once, and an undo leaves what the user has added since', async () => {
  const { page, panel } = await openAgent()
  const before = await look(page)
  const answer = await ask(panel, 'Add MACD and go to hourly bars')
  await undoIn(answer).waitFor()
  expect(await look(page)).toEqual({ ...before, indicators: [...before.indicators, 'MACD'], timeframe: '1h' })
  const split = await ask(panel, 'Two charts, ETH on the right in 4h')
  await undoIn(split).waitFor()
  expect(await rightChart(page)).toEqual({ symbol: 'ETH/USDT', timeframe: '4h' })

  // The indicator is built in the test and passed as an argument, since the page function can't
  // reach the import.
  await page.evaluate((rsi) => workspaceState().addIndicator(rsi), createIndicatorInstance('RSI'))
  await undoIn(answer).click()
  await cardIn(answer, 'undone').waitFor()
  // Undone out of order: the first answer takes back MACD and the hourly bars, but neither the RSI
  // added later nor the second chart of the other answer.
  expect(await look(page)).toEqual({ ...before, indicators: [...before.indicators, 'RSI'], charts: 2 })
  await undoIn(split).click()
  await expect.poll(async () => (await look(page)).charts).toBe(1)
})

test('another instrument comes at once, and the former one with one button after a reload', async () => {
  const { page, panel } = await openAgent()
  const { symbol } = await look(page)
  await undoIn(await ask(panel, 'Open AAPL')).waitFor()
  expect((await look(page)).symbol).toBe('AAPL')
  await page.reload()
  // The button is sought in the whole panel, and a click fails if several match, so this also
  // holds the reloaded page to one Undo.
  await undoIn(panel).click()
  await page.waitForFunction((code) => hostedChart.session.symbol?.code === code, symbol)
  await cardIn(panel, 'undone').waitFor()
})

async function drawTrendLine(page: Page, id: string): Promise<void> {
  await page.waitForFunction(() => hostedChart.status.getState().drawings)
  await page.evaluate((name) => {
    const { manager } = hostedChart.status.getState().drawings!
    const { time, close, length } = hostedChart.controller.getViewport().getAllCandles()
    // Counted back from the newest candle: with 500 candles the line runs from bar 470 to bar 490.
    // Fewer than 30 would give a negative index and no point.
    const points = [length - 30, length - 10].map((bar) => ({ time: time[bar]!, price: close[bar]! }))
    manager.addExternalDrawing({ id: name, type: 'trendLine', points })
  }, id)
}

function drawings(page: Page) {
  return page.evaluate(() => {
    const all = hostedChart.status
      .getState()
      .drawings!.manager.getDrawings()
      .map(({ id }) => id)
    // The prefix of the id tells the agent's drawings from the user's: `my-line`, `ai-1` and
    // `ai-2` give one own line and two marks.
    return { own: all.filter((id) => !id.startsWith('ai-')), marks: all.filter((id) => id.startsWith('ai-')).length }
  })
}

test("the agent marks levels at once, and deletes the user's lines after a click in one of two tabs", async () => {
  const { page, panel } = await openAgent()
  await drawTrendLine(page, 'my-line')
  const marking = await ask(panel, 'Mark the key levels')
  await expect.poll(async () => (await drawings(page)).marks).toBeGreaterThan(2)
  expect((await drawings(page)).own).toEqual(['my-line'])
  await photograph(page, 'agent-marks')

  const answer = await ask(panel, 'Delete my trend lines')
  await cardIn(answer, 'awaiting_confirmation').getByText('Delete: Trend line').waitFor()
  // The second tab has to open the same conversation from the history before it shows the waiting
  // card.
  const tab = await page.context().newPage()
  await tab.goto(page.url())
  await tab.getByRole('button', { name: /Conversations|History/ }).click()
  await tab.getByRole('dialog').getByText('Mark the key levels').click()
  const there = cardIn(tab.locator('.agent-panel'), 'awaiting_confirmation')
  await there.waitFor()

  await cardIn(answer, 'awaiting_confirmation').getByRole('button', { name: 'Delete' }).click()
  await cardIn(answer, 'applied').waitFor()
  // The other tab hears of it, so its button is gone.
  await there.waitFor({ state: 'detached' })
  expect((await drawings(page)).own).toEqual([])
  await tab.close()

  await marking.getByRole('button', { name: 'Undo' }).first().click()
  await expect.poll(async () => (await drawings(page)).marks).toBe(0)
})
