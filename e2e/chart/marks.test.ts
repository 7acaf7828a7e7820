import { expect, test } from 'vitest'
import { openChartPage } from './openChartPage.ts'

test.each(['page', 'worker'])('a click on a label reports its id, with the bars drawn by the %s', async (thread) => {
  const { page, chart, canvas, drawn } = await openChartPage({ thread, prepared: 'on', patterns: 'on' })
  const findLabel = () =>
    chart.evaluate((chart) => chart.getContext().barMarkHitAreas.find(({ id }) => id === 'pattern-structure-1')?.rect)

  await expect.poll(findLabel).toBeDefined()
  await page.evaluate('document.fonts.ready')
  await drawn()
  const { x, y, w, h } = (await findLabel())!
  await canvas.click({ position: { x: x + w / 2, y: y + h / 2 } })
  await expect.poll(() => page.getByLabel('Clicked label').textContent()).toBe('structure-1')
})
