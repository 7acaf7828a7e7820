/*
 * Makes a series of edits on two charts, records the state after each, and then walks back and
 * forward through the records with the keyboard. look reads the lines of both charts and the
 * indicators, and note waits for a change and adds it to states. The loops at the end expect one
 * press for one entry. An edit that stays in the history therefore needs its own note, and one
 * without it must be undone at once, as in the intraday view.
 */
import { expect, test } from 'vitest'
import { addAndEdit } from '#e2e/indicators/indicatorJourney.ts'
import { showGrid, NINE_INSTRUMENTS, waitForCharts } from '#e2e/workbench/grid.ts'
import { cellOf, openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { middleOfLine, pickTool, untilDrawable } from './drawingJourney.ts'

const [SHARE = ''] = NINE_INSTRUMENTS

test('undo goes back through the edits on two charts and in the intraday view, and redo forward, one a press', async () => {
  const page = await openWorkbench()
  // Both cells show the same instrument, so a line drawn in one has to appear in the other.
  await showGrid(page, { rows: 1, cols: 2 }, [SHARE, SHARE])
  await untilDrawable(page)
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const look = () =>
    page.evaluate(() => ({
      lines: gridCharts.map(({ status }) => status.getState().drawings?.manager.exportDrawings()),
      indicators: workspaceState().indicators.map(({ type, params }) => ({ type, params })),
    }))
  const states = [await look()]
  /** Waits until the edit shows, on both charts if it is one of a drawing. */
  const note = async () => {
    await expect.poll(look).not.toEqual(states.at(-1))
    // After an edit of an indicator the lines are equal already, so this holds up only the edits
    // of a drawing.
    await expect.poll(async () => (await look()).lines[1]).toEqual((await look()).lines[0])
    states.push(await look())
  }
  const drag = async (from: Point, by: Point) => {
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    await page.mouse.move(from.x + by.x, from.y + by.y, { steps: 5 })
    await page.mouse.up()
  }
  /** Takes the line beside its middle, which is a handle. */
  const moveLine = async (chartIndex: number, by: Point) => {
    const { x, y } = (await cellOf(page, chartIndex).locator('.chart-container').boundingBox())!
    // The middle is measured on one chart and used in either cell. That works as long as both have
    // the same size and show the same range.
    const middle = await middleOfLine(page)
    await drag({ x: x + middle.x, y: y + middle.y }, by)
    await note()
  }
  const addIndicator = async (text: string) => {
    // Adding the indicator and dragging its slider are noted apart and count as two edits. The
    // drag sends several moves, which must still be undone by one press.
    const settings = await addAndEdit(page, text)
    await note()
    const slider = settings.getByRole('slider').first()
    await slider.hover()
    const track = (await slider.boundingBox())!
    await drag({ x: track.x + 20, y: track.y + track.height / 2 }, { x: 60, y: 0 })
    await note()
    for (let press = 0; press < 2; press++) await page.keyboard.press('Escape')
    // The dialog has to be gone before the next line is dragged, or it would catch the pointer.
    await page.locator('.indicator-modal').waitFor({ state: 'detached' })
  }

  const { x, y } = (await cellOf(page, 0).locator('.chart-container').boundingBox())!
  await pickTool(page, 'Lines', 'Trend line')
  for (const place of [
    [100, 250],
    [300, 250],
  ])
    await page.mouse.click(x + place[0]!, y + place[1]!)
  await note()
  await moveLine(0, { x: 0, y: 40 })
  await addIndicator('boll')
  await moveLine(1, { x: 0, y: -60 })
  await addIndicator('volume profile')
  await moveLine(0, { x: 40, y: 0 })

  await page.evaluate(() => workspaceState().setTimeframe('intraday'))
  await cellOf(page, 0).locator('.intraday').click()
  // The drawing tools are off in the intraday view, so this also shows that the view has changed
  // before the next edit.
  await expect.poll(() => button('Lines').isDisabled()).toBe(true)
  const { indicators } = states.at(-1)!
  await page.evaluate(() => workspaceState().removeIndicator('BOLL'))
  // The removal isn't noted, because this press takes it back at once and the indicators must
  // match the last entry again.
  await page.keyboard.press('Control+z')
  await expect.poll(async () => (await look()).indicators).toEqual(indicators)
  await page.evaluate(() => workspaceState().setTimeframe('1d'))
  await waitForCharts(page, ['600519', '600519'])
  await expect.poll(look).toEqual(states.at(-1))

  // There are 9 states: the first one and 8 edits, of which each indicator makes two. The newest
  // is what the page shows already, so it is left out and 8 presses lead back to the start.
  for (const state of states.toReversed().slice(1)) {
    await page.keyboard.press('Control+z')
    await expect.poll(look).toEqual(state)
  }
  // The oldest state is left out here, as the page has just returned to it.
  for (const state of states.slice(1)) {
    await page.keyboard.press('Control+y')
    await expect.poll(look).toEqual(state)
  }
})
