import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { openProduct } from '#e2e/harness/openPage.ts'
import { exposeChart, waitForSeries } from '#e2e/liveChart/openChart.ts'
import { button, endQuestion, finishQuestion } from './finishQuestion.ts'

/** Chooses a timeframe, and returns how many bars the chart then shows after the bar that the user has reached. */
async function laterBarsIn(page: Page, timeframe: string): Promise<number> {
  await page.evaluate((id) => workspaceState().setTimeframe(id), timeframe)
  const count = () =>
    page.evaluate((id) => {
      const { replaySnapshot, replayCursorTime } = workspaceState()
      if (replaySnapshot?.timeframe !== id || hostedChart.session.timeframe !== id) return null
      const { time, length } = hostedChart.controller.getViewport().getAllCandles()
      return length - 1 - time.subarray(0, length).lastIndexOf(replayCursorTime!)
    }, timeframe)
  await expect.poll(count).not.toBeNull()
  return (await count())!
}

test.each([
  { player: 'somebody with an account', account: 'fresh' as const, timeframes: ['1h', '1w', '1d'] },
  { player: 'a visitor', account: undefined, timeframes: ['1w', '1d'] },
])('what a finished question offers $player can be seen in every timeframe', async ({ account, timeframes }) => {
  const page = await openProduct('/', {
    language: 'en',
    ...(account && { account }),
    prepare: (opened) => opened.addInitScript(exposeChart),
  })
  await waitForSeries(page)
  await finishQuestion(page)
  await button(page, 'Reveal').click()
  await button(page, 'Hide again').waitFor()
  for (const timeframe of timeframes) await expect.poll(() => laterBarsIn(page, timeframe)).toBeGreaterThan(0)

  for (const offer of ['Go on', 'Try again']) {
    const reachedDay = await page.evaluate(() => workspaceState().replayCursorTime)
    // The week of that day may not be over.
    await laterBarsIn(page, '1w')
    await button(page, offer).click()
    await button(page, 'End question').waitFor()
    for (const timeframe of timeframes) expect(await laterBarsIn(page, timeframe)).toBe(0)
    const day = await page.evaluate(() => workspaceState().replayCursorTime)
    if (offer === 'Go on') expect(day).toBe(reachedDay)
    else expect(day).toBeLessThan(reachedDay!)
    // Whoever goes on keeps what they have traded in view, and whoever begins anew is not to see it.
    const hasMarks = async () => (await page.locator('.training-trade-overlay__mark').count()) > 0
    await expect.poll(hasMarks).toBe(offer === 'Go on')
    await button(page, 'Step forward').click()
    await endQuestion(page)
  }
})
