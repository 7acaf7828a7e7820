/*
 * Follows a session across tabs, devices and links: who is signed in, and what ends or replaces
 * that. Tabs share one browser context, so a change in one has to reach the other without a
 * reload. Changes from outside go through the operations client, and the links carry a handoff
 * token that must not sign anyone in before a question is answered.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { operationsClient, registerAccount } from '#e2e/harness/accounts.ts'
import { openProduct, photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { ENGLISH, expectUser, openTabBeside, signIn, signOut, untilOpen } from './visitor.ts'

const handoffQuestion = (page: Page) => page.getByRole('dialog', { name: 'Sign in with this link?' })

test('a second tab follows a sign-in, a change of user and a sign-out', async () => {
  const [ada, bob] = await Promise.all([registerAccount(), registerAccount()])
  const first = await openProduct('/', ENGLISH)
  const second = await openTabBeside(first)
  await expectUser(second, null)
  await signIn(first, ada)
  await expectUser(second, ada.username)
  // Goes the other way on purpose: the tab that only followed so far now leads.
  await signOut(second)
  await expectUser(first, null)
  await signIn(second, bob)
  await expectUser(first, bob.username)
})

test('a tab that is still starting follows a sign-out in the other', async () => {
  const first = await openProduct('/', { ...ENGLISH, account: 'fresh' })
  await untilOpen(first)
  const second = await first.context().newPage()
  const answers: (() => Promise<void>)[] = []
  // Fetches the real answer while the session is still valid but holds it back. Released after the
  // sign-out, it tells the second tab about a user who is already gone.
  await second.route(`**${OPERATIONS_ROUTES.me}`, async (route) => {
    const response = await route.fetch()
    answers.push(() => route.fulfill({ response }))
  })
  await second.goto(first.url())
  // At least one answer must be held before the sign-out, or the race would not take place.
  await expect.poll(() => answers.length).toBeGreaterThan(0)
  await signOut(first)
  // Tolerates failures, because the page may have dropped some of these requests by now.
  await Promise.allSettled(answers.map((answer) => answer()))
  // A request that is still held when the page closes would fail the whole run.
  await second.unrouteAll({ behavior: 'ignoreErrors' })
  await expectUser(second, null)
  // A reload shows that the late answer left nothing stored that would sign the tab in again.
  await second.reload()
  await expectUser(second, null)
})

test('a password changed on another device signs the page out, and says why', async () => {
  const account = await registerAccount()
  let listening: Promise<unknown> | undefined
  const page = await openProduct('/', {
    ...ENGLISH,
    account,
    prepare: async (page) => {
      // Without the shared worker the page opens the event stream itself, where the journey can see it.
      await page.addInitScript(() => Reflect.deleteProperty(window, 'SharedWorker'))
      // Begins before the page is opened, so a quick answer cannot be missed. The promise is kept
      // outside and awaited once the page exists.
      listening = page.waitForResponse((response) => response.url().includes(OPERATIONS_ROUTES.events) && response.ok())
    },
  })
  // The password may change only after the stream is open, otherwise the page might not hear of
  // it.
  await listening
  const body = { currentPassword: account.password, newPassword: 'another-one-42' }
  // Uses the account's token outside the browser, which plays the part of the other device.
  await operationsClient().call(OPERATIONS_ROUTES.password, { method: 'PUT', token: account.token, body })

  const notice = page.getByRole('dialog', { name: 'Password changed' })
  await notice.waitFor()
  await photograph(page, 'start/forced-sign-out')
  await notice.getByRole('button', { name: 'Got it' }).click()
  await expectUser(page, null)
})

test('the address that the first start prints signs in after a question, and only once', async () => {
  const stage = await OwnStage.open()
  // Takes the link from what the stage printed, from "/#handoff=" up to the next white space.
  const link = /\/#handoff=\S+/.exec(stage.output)![0]
  const page = await stage.openProduct(link, ENGLISH)
  await handoffQuestion(page).waitFor()
  await page.locator('#app-skeleton').waitFor({ state: 'detached' })
  await photograph(page, 'start/handoff')
  // The token has to leave the address while the question is still open, not only after an answer.
  expect(page.url()).not.toContain('handoff')
  await handoffQuestion(page).getByRole('button', { name: 'Sign in' }).click()
  await expectUser(page, 'owner@kestrune.example')

  // The same link still brings up the question. That it was used shows only after the answer, and
  // the page stays signed out.
  const late = await stage.openProduct(link, ENGLISH)
  await handoffQuestion(late).getByRole('button', { name: 'Sign in' }).click()
  await late.getByText('The sign-in link has expired or was already used').waitFor()
  await expectUser(late, null)
})

test('somebody who declines a stranger’s link stays in their own account', async () => {
  const [own, stranger] = await Promise.all([registerAccount(), registerAccount()])
  const asking = { method: 'POST', token: stranger.token }
  const { token } = await operationsClient().call<{ token: string }>(OPERATIONS_ROUTES.ssoHandoff, asking)
  // The token is the stranger's while the page already belongs to `own`, so accepting it would
  // switch accounts.
  const page = await openProduct(`/#handoff=${token}`, { ...ENGLISH, account: own })
  await handoffQuestion(page).getByRole('button', { name: 'Cancel' }).click()
  await expectUser(page, own.username)
})

test('a link into the pages around WeChat asks the same question, and goes on after the answer', async () => {
  const own = await registerAccount()
  const asking = { method: 'POST', token: own.token }
  const { token } = await operationsClient().call<{ token: string }>(OPERATIONS_ROUTES.ssoHandoff, asking)
  const page = await openProduct(`${WECHAT_PATHS.link}#handoff=${token}`, ENGLISH)
  await handoffQuestion(page).getByRole('button', { name: 'Sign in' }).click()
  // Reaching this button shows that the page continued to the linking step instead of the start
  // page.
  await page.getByRole('button', { name: 'Go to WeChat' }).waitFor()
})
