// A day away from the desk, with the page on the phone's home screen, a tunnel on the way, and two lessons.
import { expect, test } from 'vitest'
import { ask } from '#e2e/agent/agentJourney.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { waitForSeries } from '#e2e/liveChart/openChart.ts'
import { dragFinger } from '#e2e/phone/gestures.ts'
import { untilKept } from '#e2e/phone/untilKept.ts'
import { rowOf } from '#e2e/watchlist/locate.ts'
import { pressRow } from '#e2e/workbench/openWorkbench.ts'
import { arrive, DAY_TIMEOUT_MS, HOME_SCREEN_PATH } from './anyDay.ts'
import { expectFigures, readChart, type Figures } from './figures.ts'
import type { Trader } from './Trader.ts'

/**
 * In New York it is still Friday, nine in the evening. The regular session is over, so the share's
 * figures can be compared from screen to screen.
 */
const MORNING_MS = Date.parse('2026-03-07T10:00+08:00')
const SHARE = 'AAPL'
/** Not worth watching any longer. */
const DROPPED = 'XAU/USD'

test('Saturday: what a phone has of the week, also without a network', { timeout: DAY_TIMEOUT_MS }, async () => {
  const stage = await OwnStage.open({ timeMs: MORNING_MS })
  const account = await stage.registerAccount()
  const onPhone = await arrive(stage, {
    day: 'saturday',
    language: 'en',
    device: 'phone',
    account,
    isInstalled: true,
  })
  const { page } = onPhone
  // The figures read here are also the measure for the agent's answer.
  const figures = await readShare(onPhone)
  await askAgent(onPhone, figures)
  await findPattern(onPhone, 'Engulfing')

  // Has to come before the network goes, because what the phone hasn't kept by then can't be
  // fetched any more.
  await untilKept(page)
  // The browser goes offline and the services stop as well, so nothing can answer a request.
  await page.context().setOffline(true)
  await stage.stop()
  await page.locator('.network-banner').waitFor()
  // A full load without a network: the page, its code and its bars must all come from the phone.
  await page.goto(new URL(HOME_SCREEN_PATH, page.url()).href)
  await page.waitForFunction(() => globalThis.hostedChart?.controller.getViewport().getAllCandles().length > 0)
  // A lesson that wasn't opened while there was a network, so it can't lean on the earlier visit.
  await findPattern(onPhone, 'Doji')
  await dropShare(onPhone)

  // The services come back before the network does, so the page's first new attempt finds them
  // running.
  await stage.start()
  await page.context().setOffline(false)
  await page.locator('.network-banner').waitFor({ state: 'detached' })
  await pressRow(page, 'chart')
  await waitForSeries(page, { code: SHARE })
})

/** From the list to the chart and the full quote, which all have the same figures. */
async function readShare(trader: Trader): Promise<Figures> {
  const { page } = trader
  await pressRow(page, 'watchlist')
  const row = rowOf(page, SHARE)
  // The percent sign shows that the quote has arrived. Without this wait the text below could be
  // read from a row with no figures.
  await row.getByText('%').waitFor()
  await trader.look('watchlist')
  // Kept as text, because the tap leads away from the list before the chart's figures are known.
  const listed = await row.innerText()
  await row.tap()
  await waitForSeries(page, { code: SHARE })
  const figures = await readChart(trader)
  await expectFigures(listed, figures)
  const headline = trader.row('market')
  await expectFigures(headline, figures)
  await headline.tap()
  await expectFigures(page.getByRole('dialog'), figures)
  await trader.look('quote')
  await page.goBack()
  return figures
}

async function askAgent(trader: Trader, { price }: Figures): Promise<void> {
  await pressRow(trader.page, 'agent')
  const answer = await ask(trader.page.locator('.agent-panel'), 'How does the chart stand?')
  // Only the price is compared, as the answer needn't repeat the other figures.
  await expectFigures(answer, { price })
  await trader.look('answer')
}

/** Takes a lesson, looks at a place on the chart that has its pattern, and comes back to the next one. */
async function findPattern(trader: Trader, lesson: string): Promise<void> {
  const { page } = trader
  const matches = page.getByTitle('Show it on the chart')
  await pressRow(page, 'me')
  await pressRow(page, 'education')
  // The button's name only has to begin with the lesson's, and may go on with more text.
  await page.getByRole('button', { name: new RegExp(`^${lesson}`) }).tap()
  await page.getByRole('img', { name: lesson }).waitFor()
  await trader.press('Find it on this chart')
  await matches.first().tap()
  // The page changes its address without a new load, so the path is polled.
  await expect.poll(() => new URL(page.url()).pathname).toBe('/chart')
  await trader.look(lesson)
  await page.goBack()
  // Going back must return to the same matches, with the one that was tapped marked as the current
  // one.
  await expect.poll(() => matches.first().getAttribute('aria-current')).toBe('true')
}

async function dropShare(trader: Trader): Promise<void> {
  const { page } = trader
  await pressRow(page, 'watchlist')
  // The row is removed while the network is still away, so the list has to change without an
  // answer from the services.
  const row = rowOf(page, DROPPED)
  // The list may still slide into place.
  await row.tap({ trial: true })
  const { x, y } = (await row.boundingBox())!
  // Starts 300 to the right of the row's corner and goes 200 to the left, which uncovers the
  // button to remove it.
  await dragFinger(page, { x: x + 300, y: y + 20 }, { x: -200 })
  await page.getByRole('button', { name: 'Remove', exact: true }).tap()
  await row.waitFor({ state: 'detached' })
  await trader.look('dropped')
}
