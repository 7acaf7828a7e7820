/*
 * Plays one official question on a Sunday, moves the stage's clock to Monday, and reads in the
 * page what the closed week has brought. The player acts through the operations client first, and
 * the browser opens only after the week has closed, so the notifications are already waiting when
 * the page loads.
 */
import { expect, test } from 'vitest'
import { operationsClient, settleIn } from '#e2e/harness/accounts.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { Player } from '#local-services/operations/drills/Player.testing.ts'

const SUNDAY_MS = Date.parse('2027-02-28T12:00:00+08:00')
const MONDAY_MS = Date.parse('2027-03-01T12:00:00+08:00')

test('when the week has ended, the bell tells how the league has closed, and leads there', async () => {
  const stage = await OwnStage.open({ timeMs: SUNDAY_MS })
  const client = operationsClient(stage.address)
  const ada = await Player.register(client, 'Ada')
  await settleIn(client, ada.account)
  await ada.playOfficial()
  // The play must be finished before the clock moves, or it would not count for the week that ends
  // on Sunday.
  await stage.setTime(MONDAY_MS)
  await ada.signIn()
  // The first request of a day closes what ended before it.
  await ada.today()

  const page = await stage.openProduct('/', { account: ada.account, language: 'en' })
  await page.getByRole('button', { name: 'Notifications, 2 unread' }).click()
  // Ada is the only one who has played, hence 1 of 1.
  await page.getByText('Feb 22 – Feb 28, 1 of 1').waitFor()
  await page.getByRole('button', { name: 'Stayed in Bronze' }).click()
  const hub = page.getByRole('dialog', { name: 'Training' })
  await hub.getByText('2027 Q1, week 9 of 13').waitFor()
  expect(await hub.getByRole('tab', { name: 'Leaderboard' }).getAttribute('aria-selected')).toBe('true')
})
