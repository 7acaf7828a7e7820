/*
 * Takes one page through three walks that sign in with, or link, a test identity in place of
 * WeChat. The order matters: the first walk creates an identity that later steps pick as "Test 1",
 * so by the last walk it is taken and only a further new identity can be linked. Between walks the
 * question about an existing account is answered or closed and the page signs out, so each walk
 * starts from a known state.
 */
import { test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccountDialog, signIn, signOut, untilOpen } from '#e2e/start/visitor.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { WECHAT_PATHS } from '#packages/core/wire/identities.ts'

test('a sign-in with WeChat tells what is written down of it', async () => {
  const { page, user, walk } = await openAccustomed('e2e/settings/wechatTold.txt', async () => {}, {
    account: undefined,
    locale: 'en-US',
    settings: { KESTRUNE_TEST_IDENTITIES: '1' },
  })
  const dialog = page.locator('.account-modal')
  const question = page.getByRole('dialog', { name: 'Do you have an account already?' })
  // Waits for the heading first, so that the link is looked for on the test page and not on the
  // page being left.
  const choose = async (identity: string) => {
    await page.getByRole('heading', { name: 'Test sign-in. This is not WeChat.' }).waitFor()
    await page.getByRole('link', { name: identity }).click()
  }
  // Returns with the question already open, so the steps that follow can fill it in at once.
  const signInWithWechat = async (identity: string) => {
    await openAccountDialog(page)
    await dialog.getByRole('button', { name: 'Continue with WeChat' }).click()
    await choose(identity)
    await untilOpen(page)
    await question.waitFor()
  }
  const press = (name: string) => question.getByRole('button', { name, exact: true }).click()

  await walk('a new account', {
    made: () => signInWithWechat('A new test identity'),
    'wrong password': async () => {
      await question.getByLabel('Account', { exact: true }).fill(user.email)
      await enterText(question.locator('[type=password]'), 'wrong-password-1')
    },
    'by code': () => question.getByRole('radio', { name: 'Code' }).click(),
    'code sent': () => press('Send code'),
    kept: async () => {
      await press('No, keep the new account')
      // The question has to be gone before the tour can show the button that the next step
      // presses.
      await question.waitFor({ state: 'detached' })
      // The tour opens for a new account as soon as nothing else is open.
      await page.locator('.first-minute').getByRole('button', { name: 'Not now' }).click()
      await openAccountDialog(page)
    },
    'asked again': () => dialog.getByRole('button', { name: 'Sign in to that account' }).click(),
  })
  // The last step of the walk opened the question again, so it needs a second answer before
  // signing out.
  await press('No, keep the new account')
  await signOut(page)
  await walk('back again', {
    asked: () => signInWithWechat('Test 1'),
    'wrong password': async () => {
      await question.locator('[name=account]').fill(user.username)
      await enterText(question.locator('[name=password]'), 'wrong-password-1')
      await question.locator('[aria-invalid="true"]').first().waitFor()
    },
  })
  await question.locator('.ks-dialog__close').click()
  await question.waitFor({ state: 'detached' })
  await signOut(page)

  await signIn(page, user)
  const link = async (identity: string, outcome: string) => {
    await page.getByRole('button', { name: 'Go to WeChat' }).click()
    await choose(identity)
    await page.getByText(outcome).waitFor()
  }
  await walk('link', {
    // Resolves the path against the current address, which keeps the origin that this page was
    // opened on.
    offered: () => page.goto(new URL(WECHAT_PATHS.link, page.url()).href),
    // Expected to fail, because "Test 1" already belongs to the account from the first walk.
    taken: () => link('Test 1', 'WeChat could not be linked'),
    'offered again': () => page.getByRole('link', { name: 'Link WeChat' }).click(),
    done: () => link('A new test identity', 'This account has a linked WeChat.'),
  })
})
