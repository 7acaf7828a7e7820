import type { Page } from 'playwright'
import type { Point } from '#packages/core/math/Point.ts'

/** Waits until the main chart can be drawn on, and returns a function from its canvas to the window. */
export async function untilDrawable(page: Page): Promise<(place: Point) => [x: number, y: number]> {
  await page.waitForFunction(() => hostedChart.status.getState().drawings?.manager.scene.viewport != null)
  const box = (await page.locator('.chart-container[data-chart-index="0"]').boundingBox())!
  return ({ x, y }) => [box.x + x, box.y + y]
}

export async function pickTool(page: Page, group: string, tool: string): Promise<void> {
  await page.getByRole('button', { name: group, exact: true }).click()
  await page.getByRole('menuitemradio', { name: tool }).click()
  await page.getByRole('menu').waitFor({ state: 'detached' })
}

export function drawingsOf(page: Page) {
  return page.evaluate(() => hostedChart.status.getState().drawings?.manager.exportDrawings())
}
