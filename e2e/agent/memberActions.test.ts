/*
 * Lets the agent change things that belong to the user, namely alerts, watchlist, theme, groups
 * and holdings, and checks the result in the page's own state or in its lists. The first two tests
 * ask in plain sentences without setting up a model, while the last one scripts the model's tool
 * call. In all three the Undo button is the sign that an action has been carried out, so the
 * checks wait for it.
 */
import { expect, test } from 'vitest'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { openModelServer } from '#local-services/operations/agent/modelServer.testing.ts'
import { ask, openAgent } from './agentJourney.ts'

test('several things in one sentence are one card, one click and one undo', async () => {
  const { page, panel } = await openAgent()
  // Holds the theme and the watched codes, the two effects that can be compared as values. The
  // alert is not in it and is checked through the answer's buttons further down.
  const look = async () => ({
    theme: await page.getAttribute('html', 'data-theme-id'),
    watched: await page.evaluate(() => workspaceState().watchlist.map(({ code }) => code)),
  })
  // The list that a page begins with spells its codes in another way than the service's.
  await page.waitForFunction(() => workspaceState().isWatchlistLoaded)
  const before = await look()
  const question = 'Tell me when BTC/USDT rises above 900,000, add EUR/USD to my watchlist and use the light theme'
  const answer = await ask(panel, question)
  expect(await answer.locator('.action-card ol > li').count()).toBe(3)
  // Nothing may have changed while the card only proposes its three steps.
  expect(await look()).toEqual(before)
  await answer.getByRole('button', { name: /^Do all/ }).click()
  const undo = answer.getByRole('button', { name: 'Undo' })
  await undo.waitFor()
  // The new code must stand at the end of the list, since the order counts in this comparison.
  expect(await look()).toEqual({ theme: 'classic-light', watched: [...before.watched, 'EUR/USD'] })

  await answer.getByRole('button', { name: 'Show alerts' }).click()
  await answer.getByText('Alerts on BTC/USDT: 1').waitFor()
  // The exact name matters: without it, Pause would match Pause it as well, because names are
  // otherwise compared as parts. Pausing and resuming each take a second click to confirm.
  await answer.getByRole('button', { name: 'Pause', exact: true }).click()
  await answer.getByRole('button', { name: 'Pause it' }).click()
  await answer.getByRole('button', { name: 'Resume', exact: true }).click()
  await answer.getByRole('button', { name: 'Resume it' }).click()
  await answer.getByRole('button', { name: 'Pause', exact: true }).waitFor()

  // The alert has been paused and resumed since, and the undo of the whole card must still work.
  await undo.click()
  await expect.poll(look).toEqual(before)
})

test('a group that an answer has just made can be filled at once', async () => {
  const { page, panel } = await openAgent()
  await page.waitForFunction(() => workspaceState().isWatchlistLoaded)
  // Waiting for Undo makes sure that the group exists before the next sentence names it.
  await (await ask(panel, 'Create a group called Coal and steel')).getByRole('button', { name: 'Undo' }).waitFor()
  await (await ask(panel, 'Add AAPL to Coal and steel')).getByRole('button', { name: 'Undo' }).waitFor()
  const filed = () =>
    page.evaluate(() => {
      const { watchlistGroups, watchlistGroupAssign } = workspaceState()
      // A code without any group has no entry, and then no group passes the filter, so the result
      // is an empty list instead of an error.
      return watchlistGroups.filter(({ id }) => watchlistGroupAssign['AAPL']?.includes(id)).map(({ name }) => name)
    })
  expect(await filed()).toEqual(['Coal and steel'])
})

test('what somebody has bought is corrected on the card, and stands among the holdings', async () => {
  const model = await openModelServer()
  const settings = { KESTRUNE_MODEL_URL: model.url.href, KESTRUNE_MODEL_NAME: 'Oracle' }
  const stage = await OwnStage.open({ settings })
  const { page, panel } = await openAgent({}, (path, options) => stage.openProduct(path, options))
  const quote = 'I bought 10 AAPL'
  // The price of 180 comes from the model alone, for the user's sentence names none. That is the
  // value which is corrected on the card before anything is written.
  const rows = [{ op: 'add_holding', instrument: 'AAPL', quantity: 10, avgCost: 180 }]
  model.follow({ calls: [['update_review', { quote, rows }]] }, { text: 'Check it first.' })
  const answer = await ask(panel, `${quote} today`)
  await answer.getByText('Please check').waitFor()
  await answer.getByLabel('Avg cost').fill('181.5')
  await answer.getByRole('button', { name: 'Write 1 row' }).click()
  await answer.getByRole('button', { name: 'Undo' }).waitFor()
  await page.locator('[data-row="watchlist"]').click()
  await page.getByRole('tab', { name: 'Holdings' }).click()
  // The row is looked up by the instrument's name, not by the code that was given in the question.
  await page.locator('.holding-row').filter({ hasText: 'Qiaomo Software' }).waitFor()
})
