import type { Page } from 'playwright'

/** Where a price lies on the page, given as a multiple of the last close. */
export function pointAt(page: Page, ofClose: number) {
  return page.evaluate((factor) => {
    const { controller, container } = hostedChart
    const viewport = controller.getViewport()
    const { close, length } = viewport.getAllCandles()
    const { left, top } = container.getBoundingClientRect()
    const { width, padding } = viewport.getConfig()
    return { x: left + (width - padding.right) / 2, y: top + viewport.priceToY(close[length - 1]! * factor) }
  }, ofClose)
}
