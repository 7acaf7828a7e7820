import type { Locator, Page } from 'playwright'
import type { openProduct, PageOptions } from '#e2e/harness/openPage.ts'
import { openWorkbench } from '#e2e/workbench/openWorkbench.ts'

export const BITCOIN = '/?symbol=BTC/USDT'

/** Opens the workbench on bitcoin, with the agent's panel beside it. `open` may be that of an `OwnStage`. */
export async function openAgent(
  options: PageOptions = {},
  open?: typeof openProduct,
): Promise<{ page: Page; panel: Locator }> {
  const page = await openWorkbench(BITCOIN, options, open)
  await page.waitForFunction(() => hostedChart.session.symbol?.code === 'BTC/USDT')
  await page.locator('[data-row="agent"]').click()
  const panel = page.locator('.agent-panel')
  await panel.waitFor()
  return { page, panel }
}

/** Sends the question with Enter, and returns its answer once it is complete. */
export async function ask(panel: Locator, question: string): Promise<Locator> {
  const earlier = await answersIn(panel).count()
  await panel.locator('textarea').fill(question)
  await panel.locator('textarea').press('Enter')
  const answer = answersIn(panel).nth(earlier)
  await answer.waitFor()
  return answer
}

export function answersIn(panel: Locator): Locator {
  return panel.locator('[data-turn-id]')
}

/** The prices of the ladder under an answer, by their names. */
export async function levelsOf(answer: Locator): Promise<Record<string, number>> {
  const rows = await answer.locator('.key-levels__rows > li').evaluateAll((items) =>
    items.map((item) => [
      item.querySelector('.key-levels__label')!.textContent,
      // A screen reader's word may stand before the price.
      Number(/[\d.]+$/.exec(item.querySelector('.key-levels__price')!.textContent)?.[0]),
    ]),
  )
  return Object.fromEntries(rows)
}

/** The extremes of the bars from one index to another, as the chart shows them. */
export function extremesOf(page: Page, from: number, to: number) {
  return page.evaluate(
    ([start, end]) => {
      const { high, low } = hostedChart.controller.getViewport().getAllCandles()
      return { high: Math.max(...high.slice(start, end! + 1)), low: Math.min(...low.slice(start, end! + 1)) }
    },
    [from, to],
  )
}

export function visibleBars(page: Page) {
  return page.evaluate(() => {
    const { start, end } = hostedChart.controller.getViewport().getVisibleRange()
    return { start, end }
  })
}

/** Chooses these bars, once the panel has asked for that. */
export async function dragOver(page: Page, from: number, to: number): Promise<void> {
  const at = (index: number) =>
    page.evaluate((bar) => {
      const { left, top, height } = hostedChart.container.getBoundingClientRect()
      return { x: left + hostedChart.controller.getContext().viewport.indexToX(bar), y: top + height / 3 }
    }, index)
  const [start, end] = [await at(from), await at(to)]
  await page.mouse.move(start.x, start.y)
  await page.mouse.down()
  await page.mouse.move(end.x, end.y, { steps: 5 })
  await page.mouse.up()
}

/** Waits until something has been recorded. A busy page may skip a second of the clock. */
export function untilRecorded(panel: Locator): Promise<void> {
  return panel.getByText(/^0:(?!00)\d\d \/ 1:00$/).waitFor()
}
