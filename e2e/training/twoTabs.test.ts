/*
 * Opens one question in two tabs of the same browser context and checks that trades, steps and a
 * withdrawn plan reach both. The first tab trades twice and sets a plan, the second joins, and the
 * plan is cleared in the first before the second plays on. A reload then shows the first tab the
 * days played in the other.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { exposeChart, openChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { pickPrice } from './chartPrices.ts'
import { button, endQuestion, playTo, tradeHalf } from './finishQuestion.ts'

async function openQuestion(page: Page): Promise<void> {
  await waitForSeries(page)
  await pressRow(page, 'training')
  await button(page, 'Start').click()
  await page.getByText(/^Day \d+ of 20$/).waitFor()
}

const marksOf = (page: Page) => page.locator('.training-trade-overlay__mark').allTextContents()

test('two tabs of a question have the same trades, and a plan that one withdraws buys in neither', async () => {
  const page = await openChart()
  await openQuestion(page)
  const firstDay = await tradeHalf(page, { days: 1 })
  const day = await tradeHalf(page, { days: 1, presentDay: firstDay })
  const marks = await marksOf(page)
  // Without this check, two empty lists would pass as the same trades.
  expect(marks.length).toBeGreaterThan(1)

  await page.getByRole('radio', { name: 'Plan' }).click()
  // It takes three picked prices to complete the plan; the text below appears after the last.
  for (const share of [-0.1, -0.6, 0.5]) await pickPrice(page, share)
  const isPlanned = 'The plan is set. Play to begin.'
  await page.getByText(isPlanned).waitFor()
  // A page of the same context shares cookies and storage with the first one, so the second tab
  // finds the same question.
  const tab = await page.context().newPage()
  await tab.addInitScript(exposeChart)
  await tab.goto(page.url())
  await openQuestion(tab)
  await tab.getByText(isPlanned).waitFor()
  await expect.poll(() => marksOf(tab)).toEqual(marks)

  // The page takes the plan away before the service has heard of it, which the other tab could forestall with a step.
  const withdrawn = page.waitForResponse((answer) => !!answer.request().postData()?.includes('clear_plan'))
  // Listening for the answer began before this click, as an answer that came earlier would be
  // missed.
  await button(page, 'Clear').click()
  await page.getByText(isPlanned).waitFor({ state: 'detached' })
  await withdrawn
  await playTo(tab, day + 1)
  await tab.getByText('The plan was withdrawn in another window').waitFor()
  await playTo(tab, day + 2)
  expect(await tab.locator('.training-line').count()).toBe(0)

  await page.reload()
  await openQuestion(page)
  // If `day` is 2, the other tab has played to 4, and this tab must show day 4 although it made
  // neither step.
  await page.getByText(`Day ${day + 2} of 20`).waitFor()
  await expect.poll(() => marksOf(page)).toEqual(marks)
  await tab.close()
  await endQuestion(page)
  await button(page, 'My records').click()
  await page.locator('.session-records button').first().click()
  await page.getByText(/2 trades, /).waitFor()
})
