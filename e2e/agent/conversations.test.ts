import { expect, test } from 'vitest'
import { answersIn, ask, openAgent } from './agentJourney.ts'

test('a stock that is asked about from the watchlist has a conversation of its own, and each is found again', async () => {
  const { page, panel } = await openAgent()
  await ask(panel, 'How does the chart stand?')
  const composer = panel.locator('textarea')
  await composer.fill('Half a question')
  const askAbout = async (name: string, question: string) => {
    await page.locator('[data-row="watchlist"]').click()
    await page.locator('.watchlist-row', { hasText: name }).first().click({ button: 'right' })
    await page.getByRole('menuitem', { name: 'Ask AI about this' }).click()
    await page.getByRole('menuitem', { name: question }).click()
    await expect.poll(() => composer.inputValue()).toContain(question)
    await composer.press('Enter')
  }
  await askAbout('AAPL', 'How does it stand today?')
  await expect.poll(() => answersIn(panel).count()).toBe(1)
  await askAbout('AAPL', 'Where are the key levels?')
  await expect.poll(() => answersIn(panel).count()).toBe(2)

  const history = page.getByRole('dialog', { name: 'Conversations' })
  const openHistory = () => panel.getByRole('button', { name: /^Conversations/ }).click()
  await openHistory()
  await history.getByRole('button', { name: 'How does the chart stand?', exact: true }).click()
  await expect.poll(() => answersIn(panel).count()).toBe(1)
  expect(await composer.inputValue()).toBe('Half a question')

  await openHistory()
  await history.getByRole('button', { name: 'Actions for How does the chart stand?' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await panel.getByText('The conversation was deleted').waitFor()
  await panel.getByRole('button', { name: 'Restore' }).click()
  await openHistory()
  await history.getByRole('button', { name: 'How does the chart stand?', exact: true }).waitFor()
})
