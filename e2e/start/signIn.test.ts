/*
 * Signs up, signs in and recovers a password through the account dialog, as a visitor would by
 * mouse or by keyboard. The helpers find fields by their name attribute and take codes from where
 * the harness finds them printed. Usernames and phone numbers are made anew for each run, so that
 * a registration does not meet an account left by an earlier one.
 */
import { randomInt } from 'node:crypto'
import type { Locator, Page } from 'playwright'
import { expect, test } from 'vitest'
import { printedCode, registerAccount } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openProduct, PHONE } from '#e2e/harness/openPage.ts'
import { newUsername } from '#local-services/operations/client.testing.ts'
import { ENGLISH, expectUser, openAccountDialog, signIn, signOut, untilSignedIn } from './visitor.ts'

const PASSWORD = 'a-new-one-42'

/**
 * Builds a locator without searching yet, so it also finds fields that appear after a change of
 * view.
 */
const field = (dialog: Locator, name: string) => dialog.locator(`[name=${name}]`)
const press = (dialog: Locator, name: string) => dialog.getByRole('button', { name, exact: true }).click()

/**
 * The text has to appear first, as it shows that the code was sent and can be looked up.
 */
async function enterCode(dialog: Locator, target: string): Promise<void> {
  await dialog.getByText(`The code for ${target} appears`).waitFor()
  await field(dialog, 'verifyCode').fill(printedCode(target))
}

/**
 * Starts 24 pixels inside the left edge and travels a share of the width less 48. On a slider 300
 * wide, a share of 1 moves 252 pixels and ends 24 before the right edge, while 0.9 moves 226.8 and
 * falls short.
 */
async function dragSlider(page: Page, share: number): Promise<void> {
  const slider = page.getByRole('slider', { name: 'Security check' })
  // Has to come before measuring, because scrolling changes the coordinates that the mouse needs.
  await slider.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await slider.boundingBox())!
  await page.mouse.move(x + 24, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + 24 + share * (width - 48), y + height / 2, { steps: 3 })
  await page.mouse.up()
}

/** The toast that says so goes by itself, so the wait for it begins before the registration. */
async function untilCreated(page: Page, register: () => Promise<void>): Promise<void> {
  await Promise.all([page.getByText('Account created').waitFor(), register()])
}

test('a visitor registers on one page, stays signed in through a reload, and signs out and in again', async () => {
  const page = await openProduct('/', ENGLISH)
  const username = newUsername()
  const email = `${username}@kestrune.example`
  const dialog = await openAccountDialog(page)
  await press(dialog, 'Create an account')
  await dialog.getByText('By email').click()
  await field(dialog, 'username').fill(username)
  await field(dialog, 'account').fill(email)
  // A double click stands for an impatient visitor. The code read next must still be accepted.
  await dialog.getByRole('button', { name: 'Send code' }).dblclick()
  await enterCode(dialog, email)
  await field(dialog, 'password').fill(PASSWORD)
  await field(dialog, 'confirmPassword').fill(PASSWORD)
  await field(dialog, 'terms').check()

  // The link opens another page, so the wait for it starts along with the click.
  const [terms] = await Promise.all([page.context().waitForEvent('page'), dialog.getByRole('link').first().click()])
  await terms.getByRole('heading').first().waitFor()
  expect(terms.url()).toBe(new URL('/terms?lang=en', page.url()).href)
  await terms.close()

  // Stops short on purpose. The sign-up that follows must be refused until the slider has reached
  // the end.
  await dragSlider(page, 0.9)
  await dialog.getByText('Slide all the way to the end').waitFor()
  await press(dialog, 'Sign up')
  await dialog.getByText('Complete the slider check').waitFor()
  await dragSlider(page, 1)
  // Two quick presses must still end in a created account and a closed dialog.
  await untilCreated(page, () => dialog.getByRole('button', { name: 'Sign up', exact: true }).dblclick())
  await dialog.waitFor({ state: 'detached' })

  await page.reload()
  await expectUser(page, username)
  await signOut(page)
  await signIn(page, { username, password: PASSWORD })
})

test('a phone registers in three steps, by keyboard alone', async () => {
  const page = await openProduct('/', { ...ENGLISH, ...PHONE })
  const username = newUsername()
  // The upper bound is exclusive, so the random part runs from 10000000 to 99999999. It has eight
  // digits each time, eleven with the prefix.
  const phone = `139${randomInt(10_000_000, 100_000_000)}`
  const dialog = await openAccountDialog(page)
  // Waits for the field to receive the focus by itself, since the keys go to whatever has it. A
  // form that fails to move the focus on stops the test here.
  const typeIn = async (name: string, text: string) => {
    await dialog.locator(`[name=${name}]:focus`).waitFor()
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  await dialog.getByRole('button', { name: 'Create an account' }).press('Enter')
  await typeIn('account', phone)
  // Not done with typeIn, because the code is sent without Enter.
  await dialog.locator('[name=verifyCode]:focus').waitFor()
  // The last digit sends the code.
  await page.keyboard.type(printedCode(phone))
  // Enter leads on to the first field that is still wrong.
  await typeIn('username', username)
  await typeIn('password', PASSWORD)
  await typeIn('confirmPassword', PASSWORD)
  // The space ticks the checkbox, and the Enter that follows moves on from it.
  await typeIn('terms', ' ')
  // Bringing the slider to its end is the last input, so it must submit the registration by
  // itself.
  await untilCreated(page, () => dialog.getByRole('slider').press('End'))
  await expectUser(page, username)
})

test('a code for an unknown address creates the account once its owner has agreed', async () => {
  const page = await openProduct('/', ENGLISH)
  const email = `${newUsername()}@kestrune.example`
  const dialog = await openAccountDialog(page)
  await dialog.getByText('With code').click()
  await field(dialog, 'account').fill(email)
  await press(dialog, 'Send code')
  await enterCode(dialog, email)
  // The address has no account yet, so this press does not sign in but leads to the terms and the
  // slider. The second press completes it.
  await press(dialog, 'Sign in')
  await field(dialog, 'terms').check()
  await dialog.getByRole('slider').press('End')
  await press(dialog, 'Sign in')
  await untilSignedIn(page, email)
})

test('a forgotten password is replaced, and the new one is remembered on request', async () => {
  const { username, email } = await registerAccount()
  const page = await openProduct('/', ENGLISH)
  const dialog = await openAccountDialog(page)
  await field(dialog, 'account').fill(email)
  // PASSWORD is not yet the password of this account, so the sign-in has to be refused. The same
  // text becomes valid after the reset.
  await enterText(field(dialog, 'password'), PASSWORD)
  await press(dialog, 'Sign in')
  await dialog.getByText('The account or password is incorrect').waitFor()
  await press(dialog, 'Forgot password')
  await field(dialog, 'account').fill(email)
  await press(dialog, 'Send code')
  await enterCode(dialog, email)
  await enterText(field(dialog, 'newPassword'), PASSWORD)
  // The exact name does not match "newPassword", so this waits until the sign-in form is back.
  await field(dialog, 'password').fill(PASSWORD)
  await dialog.getByLabel('Remember password').check()
  await press(dialog, 'Sign in')
  await untilSignedIn(page, username)

  await signOut(page)
  await openAccountDialog(page)
  // The locator finds the newly opened dialog as well. Polling allows for the password being
  // filled in after the field appears.
  await expect.poll(() => field(dialog, 'password').inputValue()).toBe(PASSWORD)
  // Remembering must not leave the password as plain text under any key of localStorage.
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain(PASSWORD)
})
