/*
 * Renders the account tab, and once the whole account modal, in a real browser and checks what a
 * user would read there. Server replies come from the shared answers table, keyed by method and
 * route, where an HttpError stands for a refusal. Each test starts with a fresh table and Ann
 * signed in, then overrides what it needs before the action that sends the request. Toasts and the
 * auth store are reached directly where the page alone cannot show or cause the state.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import '#app/kit/theme/theme.testing.ts'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import { AccountModal } from '#features/account/AccountModal.tsx'
import { contentsOf, prepareAnswers, signInAnn } from '#features/account/account.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { WECHAT_PLACEHOLDER_EMAIL_SUFFIX } from '#packages/core/wire/identities.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { AuthUser } from '#services/auth/api/authReplies.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useSignInMethods } from '#services/config/signInMethods.ts'
import { AccountTab } from './AccountTab.tsx'

let answers: Awaited<ReturnType<typeof prepareAnswers>>

beforeEach(async () => {
  answers = await prepareAnswers()
  // The services group asks for this as soon as it mounts, so a usual reply has to be there even
  // for tests about something else.
  answers[`GET ${ROUTES.notificationPreference}`] = { pushEnabled: true }
  answers[`GET ${ROUTES.distributor}`] = null
  signInAnn()
})

/**
 * The match is exact because some names contain others, such as "Change password" and "Save
 * password" beside shorter labels.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

// The three accounts cover the branches of the profile: nothing linked, everything linked, and a
// placeholder address. The placeholder must not appear among the names, which is why the last case
// expects only "ann". An entry such as "Link: Link WeChat" pairs a button's text with its
// accessible name.
test.each<{ name: string; user: Partial<AuthUser>; names: string; phone: string[]; wechat: string[] }>([
  {
    name: 'a new account',
    user: { email: 'ann@kestrune.example', phone: '' },
    names: 'ann · ann@kestrune.example',
    phone: ['Not linked', 'Link: Link a phone number'],
    wechat: ['Link it to sign in with WeChat.', 'Link: Link WeChat'],
  },
  {
    name: 'one that is linked with all there is',
    user: { username: 'Ann', email: 'ann@kestrune.example', phone: '13800138000', wechatBound: true },
    names: 'ann@kestrune.example',
    phone: ['13800138000', 'Change: Change phone number'],
    wechat: ['This account has a linked WeChat.'],
  },
  {
    name: 'one that a WeChat sign-in has made',
    user: { email: `1${WECHAT_PLACEHOLDER_EMAIL_SUFFIX}`, phone: '', wechatBound: true },
    names: 'ann',
    phone: ['Not linked', 'Link: Link a phone number'],
    wechat: ['This account has a linked WeChat.', 'Sign in to that account'],
  },
])('the profile of $name', async ({ user, names, phone, wechat }) => {
  signInAnn(user)
  // The WeChat row is rendered only when this sign-in method is on.
  useSignInMethods.setState({ wechat: true })
  await render(<AccountTab />)
  await expect.element(page.getByText('Profile and sign-in')).toBeVisible()
  const rowOf = (label: string) => {
    // Matches the start of the text, since a description further on in another row may mention the
    // same word.
    const row = [...document.querySelectorAll('.ks-setting')].find(({ textContent }) => textContent.startsWith(label))
    return contentsOf(row!)
  }
  // One comparison of all three parts shows every difference in a single failure.
  expect({
    names: document.querySelector('strong + p')!.textContent,
    phone: rowOf('Phone number'),
    wechat: rowOf('WeChat'),
  }).toEqual({ names, phone, wechat })
})

test('the account has the community beside it, and a visitor only the form', async () => {
  const names = () =>
    page
      .getByRole('tab')
      .elements()
      .map(({ textContent }) => textContent)
  await render(<AccountModal />)
  await expect.poll(names).toEqual(['Account', 'Community'])
  await expect.element(page.getByText(/^v\S+ · Web$/)).toBeVisible()
  await page.getByRole('tab', { name: 'Community' }).click()
  await expect.element(page.getByText('support@')).toBeVisible()
  await page.getByRole('tab', { name: 'Account' }).click()
  // Changes the store directly, so the switch to the form is tested apart from the sign-out
  // dialogue.
  useAuthStore.setState({ isLoggedIn: false, user: null })
  await expect.element(page.getByRole('button', { name: 'Create an account' })).toBeVisible()
  // The form is already visible by now, so one reading without polling is enough.
  expect(names()).toEqual([])
})

test('a picture that is gone gives way to the initial, until there is another one', async () => {
  const picture = () => document.querySelector('.avatar-uploader img')
  signInAnn({ avatar: '/gone.png' })
  await render(<AccountTab />)
  await expect.poll(picture).toBeNull()
  // The initial "A" and the caption "Change" are neighbours in the button, so their texts run
  // together.
  await expect.element(page.getByRole('button', { name: 'Change picture' })).toHaveTextContent('AChange')
  // A data URL loads without a server, and the new address has to undo the fallback left by the
  // broken one.
  signInAnn({ avatar: 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>' })
  await expect.poll(picture).not.toBeNull()
})

test('a refused nickname says why, and an accepted one closes the field', async () => {
  await render(<AccountTab />)
  await press('Change nickname')
  const field = page.getByRole('textbox', { name: 'Nickname' })
  // Set before Save is pressed, because the reply is looked up when the request is made.
  answers[`PATCH ${ROUTES.me}`] = new HttpError('Choose another name')
  await field.fill('Admin')
  await press('Save')
  await expect.element(field).toHaveAccessibleDescription('Choose another name')
  answers[`PATCH ${ROUTES.me}`] = { id: 'ann', username: 'ann', name: 'Bea' }
  await field.fill('Bea')
  await press('Save')
  await expect.element(field).not.toBeInTheDocument()
  // The heading takes its text from the user in the store, so this shows that the reply has
  // arrived there.
  expect(document.querySelector('strong')?.textContent).toBe('Bea')
})

test('new passwords that differ are not sent, and settings that were not read can be read again', async () => {
  const preference = `GET ${ROUTES.notificationPreference}`
  // Has to precede the render, as the preference is read on mount.
  answers[preference] = new HttpError('No room')
  await render(<AccountTab />)
  await expect.element(page.getByText('Could not sync: No room')).toBeVisible()
  const allowed = page.getByRole('switch', { name: 'Allow service notifications' })
  expect(allowed.element()).toBeDisabled()
  // Only the second reading succeeds, so a checked switch proves that the button has really asked
  // again.
  answers[preference] = { pushEnabled: true }
  await press('Try again')
  await expect.element(allowed).toBeChecked()

  await press('Change password')
  const next = page.getByLabelText('New password', { exact: true })
  // The expected bars follow the strength: one for weak, two for medium, three for strong.
  for (const [password, strength, litBars] of [
    ['new', 'Weak', 1],
    ['new12345', 'Medium', 2],
    ['new-1234-5678', 'Strong', 3],
  ] as const) {
    await next.fill(password)
    await expect.element(page.getByText(strength, { exact: true })).toBeVisible()
    expect(document.querySelectorAll('.password-strength [data-lit="true"]')).toHaveLength(litBars)
  }
  // The new password still holds "new-1234-5678" from the last round, while the other two fields
  // are empty.
  await press('Save password')
  await expect.element(page.getByText('Fill in all three fields')).toBeVisible()
  await page.getByLabelText('Current password', { exact: true }).fill('old-1234')
  await page.getByLabelText('Repeat the new password', { exact: true }).fill('new-4321')
  await press('Save password')
  const mismatch = page.getByText('The new passwords do not match')
  await expect.element(mismatch).toBeVisible()

  // The form says for a moment that it has worked, and closes.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Registered at once, so that real timers return even if a later expectation fails.
  onTestFinished(() => void vi.useRealTimers())
  answers[`PUT ${ROUTES.password}`] = null
  // Now equal to the new password left by the loop, which lets the form send it.
  await page.getByLabelText('Repeat the new password', { exact: true }).fill('new-1234-5678')
  await press('Save password')
  await expect.element(page.getByText('Password changed')).toBeVisible()
  expect(mismatch.query()).toBeNull()
})

test('an export says which of its parts are missing', async () => {
  // Makes clicks on links do nothing during the test, which keeps a download from starting.
  const save = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue()
  onTestFinished(() => save.mockRestore())
  await render(<AccountTab />)
  const failures = [{ section: 'alerts', reason: 'timeout' }]
  // The order matters: the failure comes right after a full success, so the check below can tell
  // that the old success line was cleared.
  for (const [answer, told] of [
    [{ partial: true, failures }, 'Exported, but some data is missing: alerts (timeout)'],
    [{ partial: true, failures: [] }, 'Exported, but some data is missing: no details'],
    [{ partial: false, failures: [] }, 'Your data has been exported'],
    [new HttpError('Too many exports'), 'Could not export: Too many exports'],
  ] as const) {
    answers[`POST ${ROUTES.dataExport}`] = answer
    await press('Export')
    const line = page.getByText(told)
    await expect.element(line).toBeVisible()
    // Only the two partial exports contain "missing", so the expected class follows from the text
    // itself.
    expect(line.element().matches('.account-export-warning')).toBe(told.includes('missing'))
  }
  await expect.element(page.getByText('Your data has been exported')).not.toBeInTheDocument()
})

test('an export that fails after the settings were closed is told in a notice', async () => {
  const { unmount } = await render(<AccountTab />)
  let answer: (failure: HttpError) => void
  // The promise stays open until the test calls answer. Its executor runs at once, which is why
  // answer is already assigned when it is used below.
  answers[`POST ${ROUTES.dataExport}`] = new Promise((resolve) => (answer = resolve))
  await press('Export')
  // The row must be gone before the reply comes, or it would show the error itself and raise no
  // notice.
  await unmount()
  answer!(new HttpError('Too many exports'))
  await expect
    .poll(() => toastStore.getState().toasts.map(({ title }) => title))
    .toContain('Could not export: Too many exports')
})

test('a phone number that belongs to somebody else says so at the number, and a wrong code at the code', async () => {
  // The placeholder address is what makes the profile offer the claim. With an ordinary one the
  // button expected below would not appear.
  signInAnn({ email: `1${WECHAT_PLACEHOLDER_EMAIL_SUFFIX}` })
  await render(<AccountTab />)
  await press('Link a phone number')
  const dialog = page.getByRole('dialog', { name: 'Link a phone number' })
  const [phone, code] = [dialog.getByLabelText('Phone number'), dialog.getByLabelText('Verification code')]
  await phone.fill('138 0013 8000')
  await dialog.getByRole('button', { name: 'Send code' }).click()
  await expect.element(dialog.getByRole('button', { name: /^Resend in \d+ s$/ })).toBeDisabled()
  // The wrong code comes first, so that the second round also has to clear its message from the
  // code field.
  for (const [refusal, field, told] of [
    [new HttpError('The code is wrong'), code, 'The code is wrong'],
    [new HttpError('Taken', { code: 'PHONE_ALREADY_BOUND' }), phone, 'This number belongs to another account'],
  ] as const) {
    answers[`POST ${ROUTES.bindPhone}`] = refusal
    await code.fill('123456')
    await userEvent.keyboard('{Enter}')
    await expect.element(field).toHaveAccessibleDescription(told)
  }
  await expect.element(code).not.toHaveAccessibleDescription('The code is wrong')

  // Whoever owns that account can take this one into it.
  const claim = dialog.getByRole('button', { name: 'Sign in to that account' })
  await expect.element(claim).toBeVisible()
  // A refusal for another reason has to withdraw the claim again, since it no longer concerns a
  // taken number.
  answers[`POST ${ROUTES.bindPhone}`] = new HttpError('The code is wrong')
  await phone.fill('13800138001')
  await code.fill('654321')
  await userEvent.keyboard('{Enter}')
  await expect.element(claim).not.toBeInTheDocument()
})
