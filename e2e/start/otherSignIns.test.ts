/*
 * Signs in by ways other than a password: WeChat's test identities, a QR code confirmed in another
 * browser, and a Google button drawn by a script of the test's own. Each test opens its own stage,
 * because the settings that enable these ways differ and accounts must exist on the same stage as
 * the page. The WeChat helpers stop once the page is open, leaving any question that follows to
 * the test.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { PHONE, photograph } from '#e2e/harness/openPage.ts'
import { OwnStage } from '#e2e/harness/OwnStage.ts'
import { ENGLISH, expectUser, openAccountDialog, signOut, untilOpen } from './visitor.ts'

const SETTINGS = { KESTRUNE_TEST_IDENTITIES: '1' }

async function chooseIdentity(page: Page, name: string): Promise<void> {
  await page.getByRole('heading', { name: 'Test sign-in. This is not WeChat.' }).waitFor()
  await page.getByRole('link', { name }).click()
}

/**
 * Does not wait for the question about an existing account, because the third sign-in of the first
 * test must come without one.
 */
async function signInWithWechat(page: Page, identity: string): Promise<void> {
  await (await openAccountDialog(page)).getByRole('button', { name: 'Continue with WeChat' }).click()
  await chooseIdentity(page, identity)
  await untilOpen(page)
}

test('a newcomer keeps a new account, and later moves it into the one they had', async () => {
  const stage = await OwnStage.open({ settings: SETTINGS })
  const ada = await stage.registerAccount()
  const page = await stage.openProduct('/', { ...ENGLISH, locale: 'en-US' })
  const question = page.getByRole('dialog', { name: 'Do you have an account already?' })
  await signInWithWechat(page, 'A new test identity')
  await question.waitFor()
  await photograph(page, 'account/wechat-claim')
  // Declining keeps the separate account, so the identity meets the same question at its next
  // sign-in.
  await question.getByRole('button', { name: 'No, keep the new account' }).click()
  await question.waitFor({ state: 'detached' })
  await expectUser(page, 'Test 1')
  await signOut(page)

  // The identity created above is now listed under the name of its account, "Test 1".
  await signInWithWechat(page, 'Test 1')
  await question.locator('[name=account]').fill(ada.username)
  await question.locator('[name=password]').fill(ada.password)
  await photograph(page, 'account/wechat-binding')
  // Filling the password left the focus in its field, so Enter submits the form from there.
  await page.keyboard.press('Enter')
  await question.waitFor({ state: 'detached' })
  await expectUser(page, ada.username)
  await signOut(page)

  await signInWithWechat(page, 'Test 1')
  await expectUser(page, ada.username)
  // The identity now leads to ada's account, so there is nothing left to ask.
  await expect.poll(() => question.count()).toBe(0)
})

test('a phone signs in once a browser that is in WeChat has confirmed its QR code', async () => {
  const stage = await OwnStage.open({ settings: SETTINGS })
  const ada = await stage.registerAccount()
  // The confirming page reads this string as "Safari · iPhone", the device name expected further
  // down.
  const userAgent = 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X) Safari/604.1'
  const phone = await stage.openProduct('/', { ...ENGLISH, ...PHONE, userAgent })
  await (await openAccountDialog(phone)).getByRole('button', { name: 'Continue with WeChat' }).click()
  await phone.getByRole('img', { name: 'QR code to confirm the sign-in' }).waitFor()
  await photograph(phone, 'account/wechat-relay')
  // The code has to come back after a reload, so the pending sign-in must outlast the page that
  // began it.
  await phone.reload()
  await phone.getByRole('img', { name: 'QR code to confirm the sign-in' }).waitFor()
  // Reading the stored ticket takes the place of scanning the picture. Only path and query are
  // kept, so that the stage opens them on its own origin.
  const ticket = await phone.evaluate(() => localStorage.getItem('ks_wechat_relay_ticket')!)
  const { pathname, search } = new URL((JSON.parse(ticket) as { url: string }).url)

  // This browser is already signed in as ada, and it is her account that the phone receives.
  const other = await stage.openProduct(pathname + search, { ...ENGLISH, account: ada })
  await other.getByText(`Sign Safari · iPhone in as ${ada.email}?`).waitFor()
  await photograph(other, 'account/wechat-confirm')
  await other.getByRole('button', { name: 'Confirm' }).click()
  await other.getByText('Safari · iPhone is signed in now.').waitFor()
  // Nothing is pressed on the phone after the code appears, so it has to notice the confirmation
  // by itself.
  await expectUser(phone, ada.username)
})

/** Draws the button that Google's own script would, and signs in with a token for the nonce that it was given. */
const PROVIDER_SCRIPT = `
  let given
  globalThis.google = { accounts: { id: {
    initialize: (options) => (given = options),
    renderButton: (host) => {
      const button = host.appendChild(document.createElement('button'))
      button.textContent = 'Provider'
      button.onclick = () => given.callback({ credential: ['', btoa(JSON.stringify({ nonce: given.nonce })), ''].join('.') })
    },
  } } }`

test('a newcomer from Google reads what they agree to, and the same token then goes out again', async () => {
  const stage = await OwnStage.open({ settings: { KESTRUNE_GOOGLE_CLIENT_ID: 'our-client' } })
  const sent: Record<string, unknown>[] = []
  // Uses the code as the message too, which is enough because the page is expected to show its own
  // wording.
  const refuse = (code: string) => ({ status: 400, json: { success: false, error: { code, message: code } } })
  const page = await stage.openProduct('/', {
    ...ENGLISH,
    // The routes have to be in place before the page loads, or it could ask for the real provider
    // script.
    prepare: async (fresh) => {
      const script = { contentType: 'text/javascript', body: PROVIDER_SCRIPT }
      await fresh.route('https://accounts.google.com/**', (route) => route.fulfill(script))
      // Answers in place of the service and keeps each body. The push comes before the count is
      // read, so the first request sees a length of 1 and is asked for consent, while later ones
      // are told that the token is invalid.
      await fresh.route('**/api/v1/users/login/google', (route) => {
        sent.push(route.request().postDataJSON() as Record<string, unknown>)
        return route.fulfill(refuse(sent.length === 1 ? 'LEGAL_CONSENT_REQUIRED' : 'SOCIAL_TOKEN_INVALID'))
      })
    },
  })
  const dialog = await openAccountDialog(page)
  await dialog.getByRole('button', { name: 'Provider' }).click()
  const consent = dialog.getByRole('group', { name: 'Create an account' })
  await consent.getByText('Your Google sign-in has no account here yet.').waitFor()
  // Pressed with the box unticked, which has to be stopped in the page. A request sent here would
  // become the second entry in `sent` and fail the comparison below for lack of consents.
  await consent.getByRole('button', { name: 'Agree and create' }).click()
  await consent.getByText('Agree to the terms to continue').waitFor()
  await consent.getByRole('checkbox').check()
  await consent.getByRole('button', { name: 'Agree and create' }).click()
  await dialog.getByText('The sign-in was open for too long.').waitFor()
  const [first, second] = sent
  // The empty object matches any object, so this asks that consents are present without fixing
  // their content. Token and nonce must equal those of the first request.
  expect(second).toMatchObject({ idToken: first!['idToken'], nonce: first!['nonce'], legalConsents: {} })
  expect(first!['nonce']).toMatch(/^[\w-]{40,}$/)
})
