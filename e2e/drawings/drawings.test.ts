/*
 * Draws trend lines with mouse, keyboard or finger and checks what the drawing manager exports,
 * not how the chart looks. Points on the canvas go through the function from untilDrawable to
 * become clicks, and drawingsOf reads the result back. The tests cover undo and redo, reloads,
 * text that is still being typed, and a second tab. Where a result may come late, as after a
 * reload or in the other tab, it is polled.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE } from '#e2e/harness/openPage.ts'
import { exposeChart, openChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { drawingsOf, middleOfLine, pickTool, untilDrawable } from './drawingJourney.ts'

const [A, B] = [
  { x: 100, y: 320 },
  { x: 260, y: 240 },
]

/**
 * When this resolves, the series is there but the drawings may not be, so callers poll for them.
 */
async function reload(page: Page): Promise<void> {
  await page.reload()
  await waitForSeries(page)
}

test('a line is drawn, restyled, written on and locked; each step is undone and redone; a reload keeps it', async () => {
  const page = await openChart()
  const at = await untilDrawable(page)
  await pickTool(page, 'Lines', 'Trend line')
  for (const place of [A, B]) await page.mouse.click(...at(place))
  await page.getByRole('button', { name: 'Line color' }).click()
  await page.getByRole('button', { name: '#eab308' }).click()
  // The middle is asked for again before each click. Working it out once from A and B, as (180,
  // 280), would hold only while the scale stands still.
  await page.mouse.dblclick(...at(await middleOfLine(page)))
  await page.getByRole('textbox', { name: 'Text of the drawing' }).fill('Support')
  await page.keyboard.press('Control+Enter')
  await page.mouse.click(...at(await middleOfLine(page)), { button: 'right' })
  await page.getByRole('menuitem', { name: 'Lock' }).click()
  const drawn = await drawingsOf(page)
  expect(drawn).toMatchObject([{ text: 'Support', locked: true, style: { lineColor: '#eab308' } }])

  // Four presses for four edits: line, colour, text and lock. If one of them took two steps of the
  // history, a line would be left after the fourth press.
  for (let step = 0; step < 4; step++) await page.keyboard.press('Control+z')
  expect(await drawingsOf(page)).toEqual([])
  for (let step = 0; step < 4; step++) await page.keyboard.press('Control+y')
  await reload(page)
  // The redone drawing has to match in full what was exported before the undo, not just in text,
  // lock and colour.
  await expect.poll(() => drawingsOf(page)).toEqual(drawn)
})

test('what is being typed when the page closes is kept', async () => {
  const page = await openChart()
  const at = await untilDrawable(page)
  // The keys of the tools work from when the bar does, which may load after the drawings.
  await page.getByRole('button', { name: 'Lines', exact: true, disabled: false }).waitFor()
  await page.keyboard.press('Alt+t')
  for (const place of [A, B]) await page.mouse.click(...at(place))
  await page.getByRole('button', { name: 'Edit text' }).click()
  await page.getByRole('textbox', { name: 'Text of the drawing' }).fill('Half a thou')
  // The text was never confirmed with Control+Enter, so the page itself has to keep it as it goes
  // away.
  await reload(page)
  await expect.poll(() => drawingsOf(page)).toMatchObject([{ text: 'Half a thou' }])
})

test('a finger finds a tool in the sheet, draws, and undoes there', async () => {
  const page = await openChart('/', PHONE)
  const at = await untilDrawable(page)
  await page.getByRole('button', { name: 'Drawing tools' }).tap()
  await page.getByRole('button', { name: 'All drawing tools' }).tap()
  await page.getByRole('textbox', { name: 'Search drawing tools' }).fill('trend l')
  await page.getByRole('region', { name: 'Results' }).getByRole('button', { name: 'Trend line' }).tap()
  // Taps would land on the sheet while it is still closing.
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  for (const place of [A, B]) await page.touchscreen.tap(...at(place))
  await expect.poll(() => drawingsOf(page)).toHaveLength(1)
  // The drawing's own tools stand in place of the tabs.
  await page.getByRole('button', { name: 'Done' }).tap()
  await page.locator('[data-row="watchlist"]').waitFor()
  await page.getByRole('button', { name: 'Drawing tools' }).tap()
  await page.getByRole('button', { name: 'Undo' }).tap()
  // The browser makes a click of a tap, and sends it to the page a little later.
  await expect.poll(() => drawingsOf(page)).toEqual([])
})

test.each([
  { who: 'a guest', account: undefined },
  { who: 'an account', account: 'fresh' as const },
])('a line that $who draws and deletes in one tab comes and goes in the other', async ({ account }) => {
  const page = await openChart('/', { account })
  // A page of the same context shares cookies and local storage with the first, so it acts as a
  // second tab of the same visitor.
  const other = await page.context().newPage()
  // This page isn't opened by openChart, so the script that exposes its chart is added here, and
  // before goto, as it runs only on loads that follow.
  await other.addInitScript(exposeChart)
  await other.goto(page.url())
  await waitForSeries(other)
  // The other tab has its drawings ready before the line is drawn, so the line must reach it while
  // it is open and can't merely be read on loading.
  await untilDrawable(other)
  await page.bringToFront()
  const at = await untilDrawable(page)
  await pickTool(page, 'Lines', 'Trend line')
  for (const place of [A, B]) await page.mouse.click(...at(place))
  await expect.poll(() => drawingsOf(other)).toHaveLength(1)
  // The new line is still selected after its second click, so the key needs no click on it first.
  await page.keyboard.press('Delete')
  await expect.poll(() => drawingsOf(other)).toEqual([])
})
