import type { Page } from 'playwright'
import { expect } from 'vitest'

/** A point on the plot between the last close, 0, and the plot's upper or lower edge, 1 and −1. */
export function pointAt(page: Page, share: number) {
  return page.evaluate((wanted) => {
    const { controller, container } = hostedChart
    const viewport = controller.getViewport()
    const { close, length } = viewport.getAllCandles()
    const { left, top } = container.getBoundingClientRect()
    const { width, height, padding } = viewport.getConfig()
    const closeY = viewport.priceToY(close[length - 1]!)
    const edgeY = wanted > 0 ? padding.top : height - padding.bottom
    return { x: left + (width - padding.right) / 2, y: top + closeY + (edgeY - closeY) * Math.abs(wanted) }
  }, share)
}

/** Gives the plan the price at such a point. The chart takes one as soon as a tip follows the pointer. */
export async function pickPrice(page: Page, share: number): Promise<void> {
  const { x, y } = await pointAt(page, share)
  const isAsked = async () => {
    await page.mouse.move(x, y - 1)
    await page.mouse.move(x, y)
    return page.locator('.training-pick-tip').isVisible()
  }
  await expect.poll(isAsked).toBe(true)
  await page.mouse.click(x, y)
}
