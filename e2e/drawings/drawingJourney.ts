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

/**
 * Returns the middle of the first drawing's line, on the canvas. The price range may still glide after the first bars,
 * and takes the line with it.
 */
export function middleOfLine(page: Page): Promise<Point> {
  return page.evaluate(() => {
    const viewport = hostedChart.controller.getViewport()
    const [from, to] = hostedChart.status.getState().drawings!.manager.exportDrawings()[0]!.points
    const xOf = (time: number) => viewport.indexToX(viewport.timeToIndex(time))
    return {
      x: (xOf(from!.time) + xOf(to!.time)) / 2,
      y: (viewport.priceToY(from!.price) + viewport.priceToY(to!.price)) / 2,
    }
  })
}
