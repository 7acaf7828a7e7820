/*
 * Checks that a question about a stock of the watchlist goes to that stock's own conversation, and
 * that conversations can be left, found again, deleted and restored. `askAbout` only fills the
 * composer; the tests send the question with Enter. The number of answers in the panel then tells
 * which conversation is open.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { answersIn, ask, openAgent } from './agentJourney.ts'

/** Puts one of the questions about a stock of the watchlist into the composer. */
async function askAbout(page: Page, name: string, question: string): Promise<void> {
  // The list that a page begins with lacks the identifiers by which a stock's conversation is found again.
  await page.waitForFunction(() => workspaceState().isWatchlistLoaded)
  await page.locator('[data-row="watchlist"]').click()
  await page.locator('.watchlist-row', { hasText: name }).first().click({ button: 'right' })
  await page.getByRole('menuitem', { name: 'Ask AI about this' }).click()
  await page.getByRole('menuitem', { name: question }).click()
  // The composer is filled some time after the click, and may hold more than the bare question.
  await expect.poll(() => page.locator('.agent-panel textarea').inputValue()).toContain(question)
}

test('a stock that is asked about from the watchlist has a conversation of its own, and each is found again', async () => {
  const { page, panel } = await openAgent()
  await ask(panel, 'How does the chart stand?')
  const composer = panel.locator('textarea')
  await composer.fill('Half a question')
  await askAbout(page, 'AAPL', 'How does it stand today?')
  await composer.press('Enter')
  // One answer, not two: the question has not joined the chart's conversation. The next one about
  // AAPL makes two, as it goes on in the same conversation.
  await expect.poll(() => answersIn(panel).count()).toBe(1)
  await askAbout(page, 'AAPL', 'Where are the key levels?')
  await composer.press('Enter')
  await expect.poll(() => answersIn(panel).count()).toBe(2)

  const history = page.getByRole('dialog', { name: 'Conversations' })
  const openHistory = () => panel.getByRole('button', { name: /^Conversations/ }).click()
  await openHistory()
  // Tab goes on from here.
  await history.locator(':focus').waitFor()
  await history.getByRole('button', { name: 'How does the chart stand?', exact: true }).click()
  await expect.poll(() => answersIn(panel).count()).toBe(1)
  // The draft belongs to the conversation in which it was typed, and has outlived two questions
  // sent elsewhere.
  expect(await composer.inputValue()).toBe('Half a question')

  await openHistory()
  await history.getByRole('button', { name: 'Actions for How does the chart stand?' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await panel.getByText('The conversation was deleted').waitFor()
  await history.getByRole('button', { name: 'Recently deleted' }).click()
  await history.getByRole('button', { name: 'Restore How does the chart stand?' }).click()
  await panel.getByText('The conversation was deleted').waitFor({ state: 'detached' })
  await history.getByRole('button', { name: 'Back to the conversations' }).click()
  await history.getByRole('button', { name: 'How does the chart stand?', exact: true }).waitFor()
})

test('a question begins a new conversation when the one about its stock cannot be opened', async () => {
  const { page, panel } = await openAgent()
  await askAbout(page, 'AAPL', 'How does it stand today?')
  await panel.locator('textarea').press('Enter')
  await expect.poll(() => answersIn(panel).count()).toBe(1)
  await panel.getByRole('button', { name: 'New chat' }).click()
  // Matches an address that ends in a conversation's id, such as `chart-agent/conversations/abc`,
  // but not the bare list or anything below a conversation. It is set after the first answer,
  // which must still succeed.
  await page.route(/chart-agent\/conversations\/[^/?]+$/, (route) => route.fulfill({ status: 500, json: {} }))
  await askAbout(page, 'AAPL', 'Where are the key levels?')
  // Zero shows a new conversation, since the stock's former one would bring its answer along.
  expect(await answersIn(panel).count()).toBe(0)
})
