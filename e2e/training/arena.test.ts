/*
 * Plays one day's official question as two fresh accounts on a single stage, then walks the hub
 * from one of them. The stage's clock stands at noon, so both players meet the same day and the
 * same boards. A player's first play goes through playAs, which also gives the board name, while a
 * further try calls playOfficialQuestion alone. Ada has to finish before Bob opens the
 * leaderboard, because he searches for her by name there and follows her.
 */
import type { Page } from 'playwright'
import { test } from 'vitest'
import { photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { button } from './finishQuestion.ts'

const SCREEN = { viewport: { width: 1440, height: 900 }, language: 'en' }
/** Far from midnight, when the day's questions change. */
const NOON_MS = Date.parse('2027-03-03T12:00:00+08:00')

/** Buys with half the account, plays a day and ends the question. */
async function playOfficialQuestion(page: Page): Promise<void> {
  // The count must stand at 0 before anything is bought, so that the single step below ends on day
  // 1.
  await page.getByText('Day 0 of 10').waitFor()
  // The share is picked from the slider's labels, and the last label reading 50 is the one meant.
  // The name of the buy button then confirms the choice.
  await page.locator('.training-slider__ticks').getByText('50').last().click()
  await button(page, 'Buy 50%').click()
  await page.getByText(/^Long 50% · /).waitFor()
  await page.keyboard.press('ArrowRight')
  // The step has to arrive before the question is ended, or the question could close on day 0 with
  // no day played.
  await page.getByText('Day 1 of 10').waitFor()
  await button(page, 'End question').click()
  // The first press only asks, and the second confirms. The search stays inside the dialog because
  // the button behind it has the same name, and either dialog role will do.
  await page.getByRole('alertdialog').or(page.getByRole('dialog')).getByRole('button', { name: 'End question' }).click()
}

/**
 * Returns the page at the result, with the board name saved and a rank for today shown. Each call
 * opens a fresh account, so two calls on one stage give two separate players.
 */
async function playAs(stage: OwnStage, boardName: string): Promise<Page> {
  const page = await stage.openProduct('/', { ...SCREEN, account: 'fresh' })
  const training = page.locator('[data-row="training"]')
  await training.getByText('New').waitFor()
  await training.click()
  await page.getByRole('button', { name: /^Today's Arena/ }).click()
  // The way in can carry either label, and both lead to the first day of the question.
  await button(page, 'Start Arena').or(button(page, 'Start question 1')).click()
  await playOfficialQuestion(page)
  // The name is asked for after an account's first finished question. Ada's second try therefore
  // repeats only the play and not this form.
  const name = page.getByRole('textbox', { name: 'Board name' })
  await name.fill(boardName)
  await button(page, 'Save').click()
  await page.getByText(/^#\d+ today/).waitFor()
  return page
}

test('two people play the same question, see each other on the podium, and one follows the other', async () => {
  const stage = await OwnStage.open({ timeMs: NOON_MS })
  const ada = await playAs(stage, 'Ada')
  // The first play has used one try of three, so 2 are left here, and 1 is left once the second
  // play has ended.
  await button(ada, 'Try again, 2 left').click()
  await button(ada, 'Start question').click()
  await playOfficialQuestion(ada)
  await button(ada, 'Try again, 1 left').waitFor()
  await photograph(ada, 'hub/result')
  await button(ada, 'Poster').click()
  // The photograph has to wait for the image, which appears some time after the press.
  await ada.getByRole('img', { name: 'Poster preview' }).waitFor()
  await photograph(ada, 'hub/poster')

  const bob = await playAs(stage, 'Bob')
  await button(bob, 'Leaderboard').click()
  const hub = bob.getByRole('dialog', { name: 'Training' })
  await hub.getByText(/^#\d+ for now$/).waitFor()
  await photograph(bob, 'hub/two-players')
  await hub.getByRole('button', { name: 'Find a player' }).click()
  await hub.getByRole('textbox', { name: 'Board name' }).fill('Ada')
  await hub.locator('[data-board-item]').getByText('Ada').click()
  await hub.getByRole('button', { name: 'Follow Ada' }).waitFor()
  await hub.getByRole('button', { name: 'Open profile' }).click()
  await hub.getByRole('heading', { name: 'Questions' }).waitFor()
  await hub.getByRole('button', { name: 'Follow Ada' }).click()
  await hub.getByText('1 follower').last().waitFor()
  await hub.getByRole('button', { name: 'Back' }).click()
  // The keyboard goes on where it was.
  await hub.getByRole('button', { name: 'Open profile' }).and(bob.locator(':focus')).waitFor()
  // The follow was made on the profile, so the changed label shows that the leaderboard has taken
  // it over.
  await hub.getByRole('button', { name: 'Unfollow Ada' }).waitFor()
  await hub.getByRole('tab', { name: 'Mine' }).click()
  await hub.getByRole('heading', { name: 'Following' }).waitFor()
  await photograph(bob, 'hub/mine')
  // Limited to the list of follows, so that the press lands on Ada's entry under Mine.
  await hub.locator('.follows').getByRole('button', { name: 'Unfollow Ada' }).click()
  await hub.getByRole('tab', { name: 'Leaderboard' }).click()
  // The label is back to Follow, which shows that an unfollow under Mine reaches the leaderboard
  // too.
  await hub.getByRole('button', { name: 'Follow Ada' }).waitFor()

  await hub.getByRole('button', { name: 'Board settings' }).click()
  await bob.getByRole('switch', { name: 'Take part in the boards' }).click()
  await photograph(bob, 'hub/settings')
  await button(bob, 'Close').last().click()
  await hub.getByRole('radio', { name: 'League' }).click()
  await hub.getByRole('heading', { name: 'You have left the boards' }).waitFor()
})
