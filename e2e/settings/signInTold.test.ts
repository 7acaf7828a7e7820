/*
 * Takes a visitor without a session through signing in, registering and replacing a forgotten
 * password. Two people are involved: a newcomer, who has no account until a code and the agreement
 * to the terms create one, and the existing user, whose password is replaced. Codes are looked up
 * from the running service, so each must have been sent before it is read. Signing out between the
 * parts brings the sign-in form back, and the last part checks that it remembers the account and
 * the password.
 */
import { expect, test } from 'vitest'
import { printedCode } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccountDialog, signOut, untilSignedIn } from '#e2e/start/visitor.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'

const PASSWORD = 'a-new-one-42'
const NEWCOMER = 'newcomer@kestrune.example'

test('the sign-in tells what is written down of it, also once a refusal has been heeded', async () => {
  const { stage, page, user, hear, walk } = await openAccustomed('e2e/settings/signInTold.txt', async () => {}, {
    account: undefined,
    hovered: '[data-row="settings"]',
    tellsLists: true,
  })
  const dialog = await openAccountDialog(page)
  // Matches the whole name, so "password" finds neither "newPassword" nor "confirmPassword".
  const field = (name: string) => dialog.locator(`[name=${name}]`)
  const press = (name: string) => dialog.getByRole('button', { name, exact: true }).click()
  const send = () => dialog.locator('.auth-form > [type=submit]').click()
  const fill = async (values: Record<string, string>) => {
    for (const [name, text] of Object.entries(values)) await field(name).fill(text)
  }
  const sendCode = async (target: string) => {
    await field('account').fill(target)
    await press('Send code')
    // The text names the target, so a message about a code sent to someone else does not end the
    // wait.
    await dialog.getByText(`The code for ${target} appears`).waitFor()
  }
  await hear('sign-in')
  await send()
  await hear('sign-in > empty')

  await press('Create an account')
  await hear('registration')
  await walk('registration', {
    empty: send,
    wrong: async () => {
      await fill({ username: 'a b', account: '12', password: 'short', confirmPassword: 'other' })
      await send()
    },
    shown: () => dialog.getByRole('button', { name: 'Show password' }).first().click(),
    'by email': () => dialog.getByText('By email').click(),
    'not an address': send,
    'no name': async () => {
      // The address is now a good one and only the name is missing, so the message awaited below
      // is about that.
      await fill({ username: '', account: NEWCOMER })
      await press('Send code')
      await dialog.locator('.auth-form__message').waitFor()
    },
    named: () => field('username').fill('newcomer'),
  })
  // The registration is left without being sent, so the newcomer still has no account in the steps
  // that follow.
  await press('Back to sign-in')

  await walk('sign-in', {
    'by code': async () => {
      await dialog.getByRole('radio', { name: 'With code' }).click()
      await send()
    },
    'a code for nobody': () => sendCode(NEWCOMER),
    'wrong code': async () => {
      await field('verifyCode').fill('000000')
      await send()
    },
    'a registration instead': () => press('Create an account'),
    'back again': () => press('Back to sign-in'),
    'no account yet': async () => {
      // Takes the place of the wrong code. It is still the one sent for this address a few steps
      // earlier.
      await fill({ account: NEWCOMER, verifyCode: printedCode(NEWCOMER, stage.address) })
      await send()
      // The code is right but there is no account, so the terms appear. They have to be accepted
      // and the slider moved to its end before sending signs in.
      await field('terms').waitFor()
    },
    'not agreed': send,
    agreed: () => field('terms').check(),
    checked: () => dialog.getByRole('slider').press('End'),
    'signed in': async () => {
      await send()
      await dialog.getByRole('button', { name: 'Sign out' }).waitFor()
    },
  })
  await page.keyboard.press('Escape')
  await dialog.waitFor({ state: 'detached' })
  // The newcomer is signed in by now, and the forgotten password can only be reached from the
  // sign-in form.
  await signOut(page)

  await openAccountDialog(page)
  await press('Forgot password')
  await walk('forgotten password', {
    empty: send,
    'code sent': () => sendCode(user.email),
    'another address': () => field('account').fill(NEWCOMER),
    'weak password': async () => {
      // Puts back the address that the code was sent to, as the step before had changed it. What
      // is left to object to is the short password.
      await fill({ account: user.email, verifyCode: printedCode(user.email, stage.address), newPassword: 'short' })
      await send()
    },
    replaced: async () => {
      await enterText(field('newPassword'), PASSWORD)
      // This field belongs to the sign-in form, so its return shows that the new password was
      // accepted.
      await field('password').waitFor()
    },
  })

  await fill({ account: user.username, password: 'wrong-password-1' })
  await send()
  // Waits for the refusal to be marked on a field, so that it is heard and not the form before the
  // answer.
  await dialog.locator('.auth-form [aria-invalid="true"]').first().waitFor()
  await hear('sign-in > wrong')
  await field('password').fill(PASSWORD)
  await hear('sign-in > corrected')
  // Has to be ticked before sending; the check at the end depends on it.
  await dialog.getByRole('checkbox').first().check()
  await send()
  await untilSignedIn(page, user.username)
  await signOut(page)
  await openAccountDialog(page)
  const remembered = async () => ({
    account: await field('account').inputValue(),
    password: await field('password').inputValue(),
    isTicked: await dialog.getByRole('checkbox').first().isChecked(),
  })
  // Reads the three values again until they agree, as the fields may be filled a moment after the
  // dialog opens. The password is the replaced one, not the one that was refused.
  await expect.poll(remembered).toEqual({ account: user.username, password: PASSWORD, isTicked: true })
})
