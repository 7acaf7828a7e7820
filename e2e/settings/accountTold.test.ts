/*
 * Walks a signed-in user through the account dialog: nickname, password, phone number,
 * notifications, export, picture and sign-out. The helper that opens the product is given the text
 * file accountTold.txt and hands back the functions that hear a screen or walk through named
 * steps. The steps share one page and one account, so each starts from what the one before it left
 * behind. Most answers come from the running service; the refusals of the notification, export and
 * picture requests, and the partial export, are put in its place for one request.
 */
import type { Page, Request } from 'playwright'
import { test } from 'vitest'
import { printedCode } from '#e2e/harness/accounts.ts'
import { enterText } from '#e2e/harness/enterText.ts'
import { openAccountDialog } from '#e2e/start/visitor.ts'
import { openAccustomed } from '#e2e/workbench/openAccustomed.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

const PICTURE = 'features/whats-new/media/dark.jpg'
const PHONE = '13900000001'

/** Answers the next request of this kind in place of the service, which has time to read it anew afterwards. */
async function answerOnce(page: Page, method: string, path: string, reply: { status?: number; json: object }) {
  const isMeant = (request: Request) => request.method() === method
  // The pattern fits the address alone, so the method is checked in the handler. A request with
  // another method is passed on to the next handler or to the network.
  await page.route(`**${path}`, (route) => (isMeant(route.request()) ? route.fulfill(reply) : route.fallback()), {
    times: 1,
  })
}

/**
 * The message is the only part that differs between refusals; status, code and the shape of the
 * body stay the same.
 */
const refusal = (message: string) => ({ status: 400, json: { success: false, error: { code: 'REFUSED', message } } })

test('the profile tells what is written down of it, also once a refusal has been heeded', async () => {
  const { stage, page, user, hear, walk } = await openAccustomed('e2e/settings/accountTold.txt', async () => {}, {
    settings: { KESTRUNE_TEST_IDENTITIES: '1' },
    tellsLists: true,
  })
  const dialog = await openAccountDialog(page)
  // A locator is looked up anew at each use, so this is whichever dialog is last at that moment:
  // the question on top if one is open, otherwise the account dialog itself.
  const question = page.getByRole('dialog').last()
  const press = (name: string, scope = dialog) => scope.getByRole('button', { name, exact: true }).click()
  const submit = () => dialog.locator('.account-form [type=submit]').click()
  await hear('account')

  const nickname = dialog.getByRole('textbox', { name: 'Nickname' })
  await walk('nickname', {
    opened: () => press('Change nickname'),
    empty: () => enterText(nickname, ''),
    changed: () => enterText(nickname, 'Ann Trader'),
    'opened again': () => press('Change nickname'),
    closed: () => press('Change nickname'),
    canceled: async () => {
      await press('Change nickname')
      await press('Cancel')
    },
  })

  const passwords = dialog.locator('.account-form [type=password]')
  // Fills the fields in the order of the form: the current password, the new one, the new one
  // repeated.
  const enterPasswords = async (...typed: string[]) => {
    for (const [index, text] of typed.entries()) await passwords.nth(index).fill(text)
    await submit()
  }
  await walk('password', {
    canceled: async () => {
      await press('Change password')
      await press('Cancel')
    },
    opened: () => press('Change password'),
    empty: submit,
    weak: () => passwords.nth(1).fill('abc'),
    medium: () => passwords.nth(1).fill('another1'),
    strong: () => passwords.nth(1).fill('another-1234'),
    // The repetition differs here. In the next step it matches, so that the wrong current password
    // is what remains to be refused.
    mismatch: () => enterPasswords('wrong-password-1', 'another-1234', 'another'),
    wrong: () => enterPasswords('wrong-password-1', 'another-1234', 'another-1234'),
    changed: async () => {
      await enterPasswords(user.password, 'another-1234', 'another-1234')
      // The click returns before the service has answered. The form going away is the sign that
      // the change went through.
      await passwords.first().waitFor({ state: 'detached' })
    },
  })

  const phone = question.getByRole('textbox', { name: 'Phone number' })
  const enterCode = (code: string) => enterText(question.getByRole('textbox', { name: 'Verification code' }), code)
  await press('Link a phone number')
  await walk('phone', {
    'not a number': async () => {
      await phone.fill('138')
      await press('Send code', question)
    },
    'code sent': async () => {
      await phone.fill(PHONE)
      await press('Send code', question)
      // The code has to be issued before a later step can look it up, and the button for sending
      // again shows that it was.
      await question.getByRole('button', { name: /^Resend/ }).waitFor()
    },
    'wrong code': () => enterCode('000000'),
    linked: async () => {
      // Looked up when the step runs and not when the steps are listed, since no code exists by
      // then.
      await enterCode(printedCode(PHONE, stage.address))
      await phone.waitFor({ state: 'detached' })
    },
    'opened again': () => press('Change phone number'),
    canceled: () => press('Cancel', question),
  })

  const notices = dialog.getByRole('switch')
  await walk('notifications', {
    off: () => notices.click(),
    'not saved': async () => {
      // The answer has to be in place before the click that sends the request. It serves once, so
      // the click of the next step reaches the service.
      await answerOnce(page, 'PUT', ROUTES.notificationPreference, refusal('Too many changes.'))
      await notices.click()
    },
    on: () => notices.click(),
  })

  const failures = ['alerts', 'drawings'].map((section) => ({ section, reason: 'busy' }))
  await walk('export', {
    whole: () => press('Export'),
    partial: async () => {
      // No status is given, so it is 200: an export that succeeds while two sections, alerts and
      // drawings, are reported as busy.
      await answerOnce(page, 'POST', ROUTES.dataExport, { json: { success: true, data: { partial: true, failures } } })
      await press('Export')
    },
    refused: async () => {
      await answerOnce(page, 'POST', ROUTES.dataExport, refusal('Too many exports.'))
      await press('Export')
    },
    again: () => press('Export'),
  })

  // Hands the file straight to the input, so no file chooser opens. The path is relative to the
  // folder the tests are run from.
  const choosePicture = () => dialog.locator('[type=file]').setInputFiles(PICTURE)
  await walk('picture', {
    refused: async () => {
      await answerOnce(page, 'POST', ROUTES.uploadAvatar, refusal('The picture is too large.'))
      await choosePicture()
    },
    changed: async () => {
      await choosePicture()
      await dialog.locator('.avatar-uploader img').waitFor()
    },
  })
  await walk('sign-out', {
    asked: () => press('Sign out'),
    // The question is canceled, so the user is still signed in at the end.
    canceled: () => press('Cancel', question),
  })
})
