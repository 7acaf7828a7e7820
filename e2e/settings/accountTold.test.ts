import { expect, test } from 'vitest'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccountDialog, untilSignedIn } from '#e2e/start/visitor.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { chooseFromMenu } from '#e2e/workbench/openWorkbench.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { PAYOUTS, prepareHostedAnswers } from './preparedAnswers.ts'

/** A contract in each of its states. */
const CONTRACTS = [
  { status: 'pending' },
  { status: 'signing', signUrl: 'https://sign.example/1' },
  { status: 'signed', name: 'Lin Wei', idCardMasked: '110***********002X', phoneMasked: '138****8000' },
  { status: 'failed', name: 'Lin Wei', bankAccountId: 'c', errorMsg: 'The ID card has expired.' },
  { status: 'terminated', name: 'Lin Wei' },
]

test('the account and the sign-in tell what is written down of them', async () => {
  const { page, user, hear } = await openAccustomed('e2e/settings/accountTold.txt', async () => {}, {
    prepare: prepareHostedAnswers,
    settings: { KESTRUNE_TEST_IDENTITIES: '1' },
    tellsLists: true,
  })
  await page.evaluate(() => {
    navigator.clipboard.writeText = async () => {}
  })
  const dialog = await openAccountDialog(page)
  const button = (name: string | RegExp) => dialog.getByRole('button', { name, exact: true })
  const question = page.getByRole('dialog').last()
  const submit = () => dialog.locator('.account-form [type=submit]').first().click()
  /** Confirms the sign-out, and opens the sign-in. */
  async function leave(): Promise<void> {
    await question.getByRole('button', { name: 'Sign out' }).click()
    await dialog.waitFor({ state: 'detached' })
    await openAccountDialog(page)
    await dialog.locator('.auth-form').waitFor()
  }
  await hear('account')

  await button('Change nickname').click()
  await dialog.getByRole('textbox', { name: 'Nickname' }).fill('')
  await submit()
  await hear('nickname > empty')
  await enterText(dialog.getByRole('textbox', { name: 'Nickname' }), 'Ann Trader')
  await hear('nickname > changed')

  await button('Change password').click()
  await submit()
  await hear('password > empty')
  const passwords = dialog.locator('.account-form [type=password]')
  for (const [name, typed] of Object.entries({ weak: 'abc', medium: 'another1', strong: 'another-1234' })) {
    await passwords.nth(1).fill(typed)
    await hear(`password > ${name}`)
  }
  await passwords.nth(0).fill('wrong-password-1')
  await passwords.nth(2).fill('another')
  await submit()
  await hear('password > mismatch')
  await passwords.nth(2).fill('another-1234')
  await submit()
  await hear('password > wrong')
  await button('Change password').click()

  await button('Link a phone number').click()
  await question.getByLabel('Phone number').fill('138')
  await question.getByRole('button', { name: 'Send code' }).click()
  await hear('phone > not a number')
  await question.getByRole('button', { name: 'Cancel' }).click()

  await dialog.getByRole('switch').click()
  await hear('notifications off')
  await button('Export').click()
  await hear('export')
  const partial = { partial: true, failures: ['alerts', 'drawings'].map((section) => ({ section, reason: 'busy' })) }
  await page.route(`**${ROUTES.dataExport}`, (route) => route.fulfill({ json: { success: true, data: partial } }))
  await button('Export').click()
  await hear('export > partial')

  await button('Delete').first().click()
  await hear('payout account > delete')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await button('Add account').click()
  await hear('payout account > add')
  await button('Cancel').first().click()
  for (const amount of ['5000', '6000', 'x']) {
    await dialog.getByLabel('Amount to estimate').fill(amount)
    await hear(`estimate > ${amount}`)
  }
  for (const contract of CONTRACTS) {
    await page.route(`**${ROUTES.distributor}/payouts`, (route) =>
      route.fulfill({ json: { success: true, data: { ...PAYOUTS, contract } } }),
    )
    await page.keyboard.press('Escape')
    await dialog.waitFor({ state: 'detached' })
    await openAccountDialog(page)
    await hear(`contract > ${contract.status}`)
  }
  await dialog.getByRole('tab', { name: 'Community' }).click()
  await hear('community')
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  await page.getByRole('button', { name: 'Join the community' }).click()
  await hear('chat group')
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })
  await chooseFromMenu(page, 'help', 'Invite friends')
  await hear('invitation')
  for (const subject of ['code', 'link']) {
    await question.getByRole('button', { name: `Copy ${subject}` }).click()
    await hear(`invitation > ${subject} copied`)
  }
  await page.keyboard.press('Escape')
  await question.waitFor({ state: 'detached' })

  await openAccountDialog(page)
  await button('Sign out').click()
  await hear('sign out')
  await leave()
  const send = () => dialog.locator('.auth-form > [type=submit]').click()
  await hear('sign-in')
  await send()
  await hear('sign-in > empty')
  await dialog.getByRole('radio', { name: 'With code' }).click()
  await send()
  await hear('sign-in > code')
  await button('Create an account').click()
  await hear('registration')
  await send()
  await hear('registration > empty')
  await dialog.locator('[name=username]').fill('a b')
  await dialog.locator('[name=account]').fill('12')
  await dialog.locator('[name=password]').fill('short')
  await dialog.locator('[name=confirmPassword]').fill('other')
  await send()
  await hear('registration > wrong')
  await button('Back to sign-in').click()
  await dialog.getByRole('radio', { name: 'With password' }).click()
  await button('Forgot password').click()
  await send()
  await hear('forgotten password')
  await button('Back to sign-in').click()

  await dialog.locator('[name=account]').fill(user.username)
  await dialog.locator('[name=password]').fill('wrong-password-1')
  await send()
  await dialog.locator('.auth-form [aria-invalid="true"]').first().waitFor()
  await hear('sign-in > wrong')
  await dialog.getByRole('checkbox').first().check()
  await enterText(dialog.locator('[name=password]'), user.password)
  await untilSignedIn(page, 'Ann Trader')
  await openAccountDialog(page)
  await button('Sign out').click()
  await leave()
  const remembered = async () => ({
    account: await dialog.locator('[name=account]').inputValue(),
    password: await dialog.locator('[name=password]').inputValue(),
    isTicked: await dialog.getByRole('checkbox').first().isChecked(),
  })
  await expect.poll(remembered).toEqual({ account: user.username, password: user.password, isTicked: true })
})
