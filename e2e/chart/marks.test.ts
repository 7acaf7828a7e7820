/*
 * Clicks a pattern's label and expects its id in the page's readout, with the bars drawn on either
 * thread. The label can move while findings are remade, so the click waits until it rests.
 */
import { expect, test } from 'vitest'
import { openChartPage } from './openChartPage.ts'

test.each(['page', 'worker'])('a click on a label reports its id, with the bars drawn by the %s', async (thread) => {
  const { page, chart, canvas, drawn } = await openChartPage({ thread, prepared: 'on', patterns: 'on' })
  const findLabel = () =>
    chart.evaluate((chart) => chart.getContext().barMarkHitAreas.find(({ id }) => id === 'pattern-structure-1')?.rect)
  const waitInPage = (ms: number) => page.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), ms)

  // The page makes its findings anew when another panel has come, for which it looks ten times a second.
  await expect
    .poll(async () => {
      const before = await findLabel()
      // The wait spans about three of those looks. A missing label gives undefined, so the poll
      // goes on.
      await waitInPage(300)
      await drawn()
      return before && JSON.stringify(before) === JSON.stringify(await findLabel())
    })
    .toBe(true)
  const { x, y, w, h } = (await findLabel())!
  await canvas.click({ position: { x: x + w / 2, y: y + h / 2 } })
  // The hit area's id carries the prefix 'pattern-', which the reported id lacks.
  await expect.poll(() => page.getByLabel('Clicked label').textContent()).toBe('structure-1')
})
