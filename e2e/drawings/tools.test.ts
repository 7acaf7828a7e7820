/*
 * Takes one drawing tool from the search to a stored composition, and checks in a second test that
 * a half-typed name isn't lost. The steps go through the interface; the results are read with
 * drawingsOf or counted in the list of objects. In the first test each stage feeds the next: the
 * search gives a favourite, the favourite places the drawing, and that drawing is edited, saved as
 * a set and put back.
 */
import { expect, test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'
import { drawingsOf, untilDrawable } from './drawingJourney.ts'

test('a tool is found, starred, placed and edited; its drawing is renamed, kept as a composition, and survives a reload', async () => {
  const page = await openChart('/', { language: 'en' })
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  // A locator is looked up anew at each use, so this one follows the list as rows come and go.
  const rows = page.locator('[aria-label="Objects"] .drawing-objects__name')
  const at = await untilDrawable(page)

  await button('Search drawing tools').click()
  await page.keyboard.type('fibRetr')
  await page.getByRole('menuitemcheckbox', { name: /to favorites$/ }).click()
  await page.keyboard.press('Escape')
  // One tool has been starred, so the group has a single button. With a second one this click
  // would fail, as it allows just one match.
  await page.getByRole('group', { name: 'Favorite drawing tools' }).getByRole('button').click()
  await page.mouse.click(...at({ x: 450, y: 330 }))
  // The guide must have counted the first point before the second is clicked.
  await page.locator('.drawing-guide').getByText('1/2').waitFor()
  await page.mouse.click(...at({ x: 700, y: 150 }))

  await button('Properties').click()
  await enterText(page.getByRole('textbox', { name: 'Ratio of level 2' }), '0.25')
  await button('Drawing objects').click()
  await rows.dblclick()
  await page.keyboard.type('Swing')
  await page.keyboard.press('Enter')
  await button('Rename Swing').click()
  await page.keyboard.type('Dropped')
  // Escape drops the new name, so the export below must still say Swing.
  await page.keyboard.press('Escape')
  const edited = await drawingsOf(page)
  expect(edited).toMatchObject([{ type: 'fibRetracement', metadata: { name: 'Swing' } }])
  expect(edited![0]!['fibLevels']).toContainEqual(expect.objectContaining({ value: 0.25 }))

  await page.getByRole('tab', { name: 'Sets' }).click()
  await button('Save').click()
  await button('Add to chart').click()
  // The set holds a copy of the one drawing, so adding it makes 1 + 1 = 2. Replacing then leaves
  // 1, and a single undo has to bring both back.
  await expect.poll(() => rows.count()).toBe(2)
  await page.getByRole('tab', { name: 'Sets' }).click()
  await button('Replace drawings').click()
  // This confirms the question asked by the click before. The names are matched exactly, or
  // 'Replace' would also find 'Replace drawings'.
  await button('Replace').click()
  await expect.poll(() => rows.count()).toBe(1)
  await page.keyboard.press('Control+z')
  await expect.poll(() => rows.count()).toBe(2)

  const before = await drawingsOf(page)
  await page.reload()
  // Right after the reload the chart may not be exposed yet. Read through window it is just
  // undefined, where the bare name would throw.
  await page.waitForFunction(() => window.hostedChart?.status.getState().drawings?.manager.getDrawings().length === 2)
  expect(await drawingsOf(page)).toEqual(before)
})

test('a name that is being typed is kept when a click makes another chart the active one', async () => {
  const page = await openChart()
  await page.evaluate(() => workspaceState().setChartLayout({ rows: 1, cols: 2 }))
  const otherChart = page.locator('.chart-container[data-chart-index="1"]')
  await otherChart.waitFor()
  await untilDrawable(page)
  await page.evaluate(() => {
    const { manager } = hostedChart.status.getState().drawings!
    const points = [manager.scene.pointUnder({ x: 100, y: 200 })]
    manager.addExternalDrawing({ id: 'level', type: 'horizontalLine', points })
  })
  await page.getByRole('button', { name: 'Drawing objects' }).click()
  await page.locator('.drawing-objects__name').dblclick()
  await page.getByRole('textbox', { name: /^Rename/ }).fill('Support')
  // Enter is never pressed. The click alone ends the typing and makes the other chart active, and
  // the name must still go to the drawing it was typed for.
  await otherChart.click()
  await expect.poll(() => drawingsOf(page)).toMatchObject([{ metadata: { name: 'Support' } }])
})
