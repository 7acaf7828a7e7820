import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { photograph } from '#e2e/harness/openPage.ts'
import { openChart } from '#e2e/liveChart/openChart.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { pickPrice } from './chartPrices.ts'

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true })

const line = (page: Page, kind: string) => page.locator(`.training-line[data-line="${kind}"]`)
/** The middle of a line, once it stands still. The price range may still glide, and takes the line with it. */
async function placeOf(page: Page, kind: string) {
  const look = async () => {
    // Within one frame, a line that glides has the same place twice.
    await page.evaluate(() => new Promise(requestAnimationFrame))
    return (await line(page, kind).boundingBox())!
  }
  let place = await look()
  const standsStill = async () => {
    const before = place
    place = await look()
    return place.y === before.y
  }
  await expect.poll(standsStill).toBe(true)
  return { x: place.x + place.width / 2, y: place.y }
}

const priceOf = async (page: Page, kind: string) => Number(await line(page, kind).locator('span').nth(1).textContent())

test('a plan is drawn on the chart, moved, typed and played', async () => {
  const page = await openChart('/', { viewport: { width: 1440, height: 900 }, deviceScaleFactor: 2 })
  await pressRow(page, 'training')
  await button(page, '40 days').click()
  await button(page, 'Start').click()
  await page.getByText(/of 40$/).waitFor()
  await page.getByRole('radio', { name: 'Plan' }).click()
  await pickPrice(page, -0.1)
  await line(page, 'entry').waitFor()
  await pickPrice(page, -0.6)
  await pickPrice(page, 0.5)
  await page.getByText('The plan is set. Play to begin.').waitFor()
  await photograph(page, 'plan/set')

  const stop = await priceOf(page, 'stop')
  const from = await placeOf(page, 'stop')
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(from.x, from.y + 10)
  await page.mouse.move(from.x, from.y + 25)
  await page.mouse.up()
  await expect.poll(() => priceOf(page, 'stop')).toBeLessThan(stop)

  const target = await placeOf(page, 'target')
  await page.mouse.dblclick(target.x, target.y)
  // Both exits lie further off than a day can move, so that the next open is between them in every question.
  const entry = await priceOf(page, 'entry')
  const typed = (entry * 1.5).toFixed(2)
  await enterText(page.getByRole('textbox', { name: 'Price: Target' }), typed)
  await button(page, `Target ${typed}`).waitFor()
  await button(page, /^Stop \d/).click()
  const risk = Number((entry * 0.4).toFixed(2))
  await enterText(page.getByRole('textbox', { name: 'Price: Stop' }), (entry - risk).toFixed(2))
  await button(page, `Stop ${(entry - risk).toFixed(2)}`).waitFor()
  await button(page, 'Target at 1:1').click()
  await button(page, `Target ${(entry + risk).toFixed(2)}`).waitFor()
  await page.locator('.training-slider__ticks').getByText('50%').click()
  await photograph(page, 'plan/typed')

  await page.getByRole('radio', { name: 'Next open' }).click()
  await page.getByRole('radio', { name: 'Next open', checked: true }).waitFor()
  // On a day that is locked at its limit, the order waits for the next.
  const held = page.getByText(/^Long 50% · Held/)
  for (let day = 1; !(await held.isVisible()); day++) {
    await button(page, 'Step forward').click()
    await page.getByText(`Day ${day} of 40`).waitFor()
  }
  await page.locator('.training-trade-overlay__mark--B').waitFor()
  await photograph(page, 'plan/filled')
})
