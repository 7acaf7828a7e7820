import { isDeepStrictEqual } from 'node:util'
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import type { PageOptions } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { showTimeframe, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'
import { settle } from '#e2e/everyScreen/tours.ts'

/** The markets follow from the time alone. At this one, ETH/USDT has a ChanLun point, patterns and a Wyckoff range. */
export const SATURDAY_MS = Date.parse('2026-03-07T10:00+08:00')

interface Place {
  x: number
  y: number
}

/** Opens a market that trades at every hour, on services of its own. */
export async function openEther(options: PageOptions = {}): Promise<Page> {
  const stage = await OwnStage.open({ timeMs: SATURDAY_MS })
  const viewport = { width: 1440, height: 900 }
  const page = await openWorkbench('/?symbol=ETH/USDT', { viewport, ...options }, stage.openProduct.bind(stage))
  await waitForSeries(page, { code: 'ETH/USDT' })
  await showTimeframe(page, '4h')
  return page
}

/** Switches analyses on without opening their settings. */
export async function addAnalyses(page: Page, ...types: string[]): Promise<void> {
  const entries = types.map((type) => createIndicatorInstance(type))
  await page.evaluate((all) => all.forEach((entry) => workspaceState().addIndicator(entry)), entries)
}

/** Scrolls to ChanLun's latest point, and clicks it, which explains it in a panel or a sheet. */
export async function clickChanLunPoint(page: Page): Promise<void> {
  await page.evaluate(() => workspaceState().updateChanLunParams({ signalMode: 'assisted', simplifyDisplay: false }))
  const findPoint = () =>
    page.evaluate(() => {
      const { controller } = hostedChart
      const { viewport, container, chanlunResult, renderers, host } = controller.getContext()
      const point = chanlunResult?.activeSignalMode === 'assisted' && chanlunResult.buySellPoints.at(-1)
      if (!point) return undefined
      const { start, end } = viewport.getVisibleRange()
      if (point.index < start + 10 || point.index > end) {
        controller.scrollToIndex(point.index)
        return undefined
      }
      const pointX = viewport.indexToX(point.index)
      // The chart has yet to follow a window that has become narrower.
      if (pointX > container.clientWidth) return undefined
      // What finds the point under a click, and what explains it, load after the result.
      const place = { x: pointX, y: viewport.priceToY(point.price) }
      if (!host.onChanLunSignalClick || !renderers.analysesRenderer?.chanLunSignalAt(place)) return undefined
      const { x, y } = container.getBoundingClientRect()
      return { x: x + place.x, y: y + place.y }
    })
  const { x, y } = await whereItRests(page, findPoint)
  await page.mouse.move(x, y, { steps: 10 })
  expect(await page.locator('.chanlun-explain').count()).toBe(0)
  await page.mouse.click(x, y)
  await page.locator('.chanlun-explain__meaning').waitFor()
}

/** Clicks the first label of the patterns or of the Wyckoff ranges that is in view, which opens its card. */
export async function clickMark(page: Page, overlay: 'patternOverlay' | 'wyckoffOverlay'): Promise<void> {
  const findLabel = () =>
    page.evaluate((name) => {
      const context = hostedChart.controller.getContext()
      const ids = context[name]?.structures.map(({ id }) => id) ?? []
      const area = context.barMarkHitAreas.find((each) => ids.some((id) => each.id?.includes(id)))
      const { x, y } = context.container.getBoundingClientRect()
      return area && { x: x + area.rect.x + area.rect.w / 2, y: y + area.rect.y + area.rect.h / 2 }
    }, overlay)
  const { x, y } = await whereItRests(page, findLabel)
  await page.mouse.click(x, y)
}

/** A new row of the legend moves the bars, and all that is drawn on them, once the legend's code has loaded. */
async function whereItRests(page: Page, find: () => Promise<Place | undefined>): Promise<Place> {
  await page.locator('.indicator-panel').first().waitFor()
  let place = await find()
  const standsStill = async () => {
    const before = place
    // The legend is measured at the end of one frame, and the bars move in the next.
    await settle(page)
    place = await find()
    return !!place && isDeepStrictEqual(place, before)
  }
  await expect.poll(standsStill).toBe(true)
  return place!
}
