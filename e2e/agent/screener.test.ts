/*
 * Builds stock searches from ready-made and added conditions, and follows the result through a
 * reload, a change of conditions, the watchlist and a question to the agent. The number of stocks
 * found is the common thread: it shows that a search has run, and that dropping a condition has
 * had an effect. The first test is one long journey whose later steps need the group and the
 * result made earlier. The second checks the wording of a result after the page has changed its
 * language.
 */
import { expect, test } from 'vitest'
import { changeLanguage, findWordingFaults, followBrowserLanguage } from '#e2e/everyScreen/wording.ts'
import { answersIn, ask, openAgent } from './agentJourney.ts'

test('a search is put together from conditions, kept over a reload, changed, and sent with a question', async () => {
  const { page, panel } = await openAgent()
  const openLauncher = async () => {
    await panel.getByRole('button', { name: 'Screen stocks' }).click()
  }
  await openLauncher()
  const launcher = page.getByRole('dialog', { name: 'Screen stocks' })
  await launcher.getByRole('button', { name: 'Above the 20-day average, widely traded' }).click()
  await launcher.getByRole('button', { name: 'Add', exact: true }).click()
  await launcher.getByRole('button', { name: 'P/B', exact: true }).click()
  // The keys go to whatever has the focus, so choosing P/B must have put it into the field for the
  // limit. Enter then accepts 0.1.
  await page.keyboard.type('0.1')
  await page.keyboard.press('Enter')
  await launcher.getByRole('button', { name: 'Find stocks' }).click()

  const result = panel.getByRole('region', { name: 'Stocks found' })
  // A locator is looked up afresh at each use, so this one stays valid over the reload and the
  // change of conditions. The pattern spans the whole text and needs a number.
  const count = result.getByText(/^\d+ stocks$/)
  await count.waitFor()
  await page.reload()
  // The search is kept, not what it found: in an open market that changes from minute to minute.
  await result.getByText(/Turnover rate: market percentile/).waitFor()
  await count.waitFor()
  // The count is read after the reload, because the search has run again and the earlier number
  // may no longer hold.
  const before = await count.textContent()

  await result.getByRole('button', { name: 'Change conditions' }).click()
  await result.getByRole('button', { name: /^Remove "Turnover rate: market percentile/ }).click()
  await expect.poll(() => count.textContent()).not.toBe(before)
  await result.getByRole('button', { name: 'Add to watchlist' }).click()
  await page.getByRole('menuitem', { name: 'Watchlist' }).click()
  await result.getByText(/^Added \d+$/).waitFor()
  // The group is added straight through the page's state, as only its place in the menu matters
  // here.
  await page.evaluate(() => workspaceState().addWatchlistGroup('Found'))
  await result.getByRole('button', { name: 'Add to watchlist' }).click()
  await page.getByRole('menuitem', { name: 'Found' }).click()

  // The question is written first and not sent. The launcher then sends it together with the
  // chosen conditions.
  await panel.locator('textarea').fill('What do these have in common?')
  await openLauncher()
  await launcher.getByRole('button', { name: 'Oversold by RSI' }).click()
  await launcher.getByRole('button', { name: 'Send with the question' }).click()
  // Exactly one answer is expected, so the searches before must not have counted as answers.
  await expect.poll(() => answersIn(panel).count()).toBe(1)
  expect(await answersIn(panel).textContent()).toMatch(/\d+ of \d+ stocks meet the conditions/)
  // A question in words, without the launcher, must lead to a search as well.
  expect(
    await ask(panel, 'Which small companies rose on heavy volume?').then((answer) => answer.textContent()),
  ).toMatch(/\d+ of \d+ stocks meet the conditions/)

  await panel.getByRole('button', { name: 'More tools' }).click()
  await page.getByRole('menuitem', { name: 'Check my watchlist' }).click()
  await page.getByRole('menuitem', { name: /^Found/ }).click()
  // Several answers stand in the panel by now, and the check of the group is the last of them.
  await answersIn(panel).last().getByText('Check the watchlist group "Found"').waitFor()
})

test('what a search has found follows the language of the page', async () => {
  // The script is added before the page loads, and so runs ahead of the page's own code.
  const { page, panel } = await openAgent({ prepare: (page) => page.addInitScript(followBrowserLanguage) })
  await panel.getByRole('button', { name: 'Screen stocks' }).click()
  const launcher = page.getByRole('dialog', { name: 'Screen stocks' })
  await launcher.getByRole('button', { name: 'Above the 20-day average, widely traded' }).click()
  await launcher.getByRole('button', { name: 'Find stocks' }).click()
  await panel
    .getByRole('region', { name: 'Stocks found' })
    .getByText(/^\d+ stocks$/)
    .waitFor()
  await changeLanguage(page, 'zh-CN')
  // Waiting for a column title in the new language keeps the wording check from running halfway
  // through the change.
  await panel.getByRole('columnheader', { name: '涨跌幅' }).waitFor()
  expect(await findWordingFaults(page)).toEqual([])
})
