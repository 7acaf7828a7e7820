import type { JSHandle, Locator, Page } from 'playwright'
import type { ChartController } from '#chart/engine/ChartController.ts'
import { openShowcase } from '#e2e/harness/openPage.ts'

export interface ChartPage {
  page: Page
  /** For `chart.evaluate((chart) => …)`. */
  chart: JSHandle<ChartController>
  /** The chart's container, to point at or to photograph. */
  canvas: Locator
  press: (button: string) => Promise<void>
  choose: (label: string, option: string) => Promise<void>
  /** Resolves when what has been asked for so far is drawn. */
  drawn: () => Promise<void>
}

/** The charts' test page with these query settings. Unless they say otherwise, the last bar and the clock stand still. */
export async function openChartPage(
  settings: Record<string, string> = {},
  options?: Parameters<typeof openShowcase>[1],
): Promise<ChartPage> {
  const page = await openShowcase(
    `chart?${new URLSearchParams({ live: 'off', countdown: 'off', ...settings }).toString()}`,
    options,
  )
  const drawn = () =>
    page.evaluate(
      () => new Promise<void>((resolve) => requestAnimationFrame(() => requestAnimationFrame(() => resolve()))),
    )

  await page.getByRole('region', { name: 'Bars' }).waitFor()
  await drawn()
  return {
    page,
    chart: await page.evaluateHandle<ChartController>('window.chart'),
    canvas: page.locator('#chart'),
    drawn,
    async press(button) {
      await page.getByRole('button', { name: button, exact: true }).click()
      await drawn()
    },
    async choose(label, option) {
      await page.getByLabel(label, { exact: true }).selectOption(option)
      await drawn()
    },
  }
}
