/*
 * Renders the form in a browser and uses it as a visitor would, by label, role and visible text,
 * while the requests get prepared answers. A test that needs a refusal replaces the answer of one
 * route in `answers` before it renders. The first table fixes what each view contains. The other
 * tests follow the links, the steps of a registration, the reactions to refusals and the switch
 * that shows a password.
 */
import { beforeEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page, userEvent } from 'vitest/browser'
import { contentsOf, prepareAnswers } from '#features/account/account.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { LoginWallAuthForm } from './LoginWallAuthForm.tsx'

let answers: Awaited<ReturnType<typeof prepareAnswers>>

// The answers are prepared again before each test, so that a refusal set up in one test is not
// meant for the next.
beforeEach(async () => {
  answers = await prepareAnswers()
  // Turning to the single-page registration asks for a challenge at once, so an answer must be
  // ready even where a test isn't about the slider.
  answers[`GET ${ROUTES.captcha}`] = { captchaId: 'c', challenge: '' }
})

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Reads the page when it is called, so `expect.poll` can call it again until the view has changed.
 */
const form = () => contentsOf(document.querySelector('form')!)

const AGREEMENT = ['By signing in you agree to the terms and privacy policy.', 'terms', 'privacy policy']
const CONSENT = [
  'I have read and agree to the terms, privacy policy and risk disclaimer. Nothing here is investment advice.',
  'terms',
  'privacy policy',
  'risk disclaimer',
]
const NEW_PASSWORD = ['Show password', 'At least 8 characters, with a letter and a digit.']

// `way` lists the texts to click, in order, and an empty one means the view that the form opens
// with. The whole list of contents is compared, so order and repetition count: "Create an account"
// stands twice because it is found twice.
test.each<{ way: string[]; contents: string[] }>([
  {
    way: [],
    contents: [
      'Sign in',
      'With password',
      'With code',
      'Username, phone or email',
      'Password',
      'Show password',
      'Remember password',
      'Forgot password',
      'Sign in',
      'Create an account',
      'Create an account',
      ...AGREEMENT,
    ],
  },
  {
    way: ['With code'],
    contents: [
      'Sign in',
      'With password',
      'With code',
      'Phone or email',
      'Verification code',
      'Send code',
      'Sign in',
      'Create an account',
      'Create an account',
      ...AGREEMENT,
    ],
  },
  {
    way: ['Forgot password'],
    contents: [
      'Reset password',
      'Phone or email',
      'Verification code',
      'Send code',
      'New password',
      ...NEW_PASSWORD,
      'Reset password',
      'Back to sign-in',
      'Back to sign-in',
    ],
  },
  {
    way: ['Create an account', 'By email'],
    contents: [
      'Sign up',
      'By phone',
      'By email',
      'Username',
      'Email address',
      'Verification code',
      'Send code',
      'Password',
      ...NEW_PASSWORD,
      'Confirm password',
      'Show password',
      'Invitation code (optional)',
      ...CONSENT,
      'Security check',
      'Sign up',
      'Back to sign-in',
      'Back to sign-in',
    ],
  },
])('the form after $way', async ({ way, contents }) => {
  await render(<LoginWallAuthForm layout="single-page" isLoading={false} />)
  for (const name of way) await page.getByText(name, { exact: true }).click()
  await expect.poll(form).toEqual(contents)
})

test('the links of the consent lead to what they name', async () => {
  await render(<LoginWallAuthForm layout="single-page" isLoading={false} />)
  await press('Create an account')
  // `querySelectorAll` below reads the page once and doesn't wait, so the registration must be
  // visible first.
  await expect.element(page.getByRole('link', { name: 'terms' })).toBeVisible()
  const links = [...document.querySelectorAll<HTMLAnchorElement>('form a')]
  // Only the path is compared, as the origin depends on where the tests are served. The slash at
  // the end of the last path counts.
  expect(links.map(({ textContent, href }) => [textContent, new URL(href).pathname])).toEqual([
    ['terms', '/terms'],
    ['privacy policy', '/privacy'],
    ['risk disclaimer', '/legal-disclaimer/'],
  ])
})

test('the steps of a registration are counted, and lead back to what was typed', async () => {
  await render(<LoginWallAuthForm layout="stepped" isLoading={false} />)
  await press('Create an account')
  await page.getByLabelText('Phone number').fill('13800138000')
  await expect.element(page.getByText('Step 1 of 3')).toBeVisible()
  // Continue has a code sent to the number, and the next step names that number.
  await press('Continue')
  await expect.element(page.getByText('Step 2 of 3')).toBeVisible()
  await expect.element(page.getByText('The code for 13800138000 appears')).toBeVisible()
  await press('Previous step')
  const phone = page.getByLabelText('Phone number')
  await expect.element(phone).toHaveValue('13800138000')
  await phone.fill('13800138001')
  // Another number would need a code of its own, which has to wait for the countdown. So the
  // button counts the seconds in place of Continue.
  await expect.element(page.getByRole('button', { name: /^Resend in \d+ s$/ })).toBeDisabled()
  // With the number that already has a code, Continue is back at once and leads on despite the
  // countdown.
  await phone.fill('13800138000')
  await press('Continue')
  // Nothing is pressed after this: the sixth digit alone leads to the last step.
  await page.getByLabelText('Verification code').fill('123456')
  await expect.element(page.getByText('Step 3 of 3')).toBeVisible()
  // The username and the confirmation stay empty on purpose, so that the submit has two fields to
  // complain about.
  await page.getByLabelText('Password', { exact: true }).fill('new-1234')
  await press('Sign up')
  // The message is tied to its input as the accessible description, so a screen reader announces
  // it with the field. Both are marked by one submit, not just the first.
  await expect.element(page.getByLabelText('Username')).toHaveAccessibleDescription('Enter a username')
  await expect.element(page.getByLabelText('Confirm password')).toHaveAccessibleDescription('Enter the password again')
})

// Both refusals bring up the slider, but only the missing consent brings the checkbox as well.
test.each([
  ['LEGAL_CONSENT_REQUIRED', 'There is no account with these details yet.', true],
  ['CAPTCHA_REQUIRED', 'Pass the security check, then sign in again.', false],
])('a code that is refused with %s asks for what is missing', async (code, hint, asksConsent) => {
  answers[`POST ${ROUTES.loginWithCode}`] = new HttpError('Refused', { status: 400, code })
  await render(<LoginWallAuthForm layout="single-page" isLoading={false} />)
  await page.getByText('With code').click()
  await page.getByLabelText('Phone or email').fill('13800138000')
  await page.getByLabelText('Verification code').fill('123456')
  await press('Sign in')
  await expect.element(page.getByText(hint)).toBeVisible()
  await expect.element(page.getByRole('slider', { name: 'Security check' })).toBeVisible()
  // `Number` turns the flag into the count expected: 1 checkbox for true, 0 for false.
  expect(document.querySelectorAll('[name="terms"]')).toHaveLength(Number(asksConsent))
})

test('a number that has an account offers the sign-in, until another one is typed', async () => {
  // The name has to be free, or the registration would stop at this check and never reach the
  // refusal of the phone number.
  answers[`GET ${ROUTES.checkUsername}`] = { available: true }
  answers[`POST ${ROUTES.registerByPhone}`] = new HttpError('Taken', { status: 400, code: 'PHONE_ALREADY_REGISTERED' })
  await render(<LoginWallAuthForm layout="single-page" isLoading={false} />)
  await press('Create an account')
  const entries = { username: 'ann', account: '13800138000', verifyCode: '123456', password: 'new-1234' }
  // The keys are the `name` attributes of the inputs, which avoids labels that resemble each
  // other, such as the two for passwords.
  for (const [name, text] of Object.entries({ ...entries, confirmPassword: 'new-1234' }))
    await userEvent.fill(document.querySelector(`[name="${name}"]`)!, text)
  await page.getByRole('checkbox').click()
  // The slider is solved by keyboard: it needs the focus first, and then End moves it to its end.
  document.querySelector<HTMLElement>('[role="slider"]')!.focus()
  await userEvent.keyboard('{End}')
  await press('Sign up')
  const signIn = page.getByRole('button', { name: 'Sign in with this account' })
  await expect.element(signIn).toBeVisible()
  // The offer holds for the refused number only, so 13800138001 in place of 13800138000 removes it
  // without another request.
  await page.getByLabelText('Phone number').fill('13800138001')
  await expect.element(signIn).not.toBeInTheDocument()
})

test('a password shows on request', async () => {
  await render(<LoginWallAuthForm layout="single-page" isLoading={false} />)
  // `exact` is needed because "Remember password" and "Show password" contain the word too.
  const password = page.getByLabelText('Password', { exact: true })
  await press('Show password')
  await expect.element(password).toHaveAttribute('type', 'text')
  // The button changes its name with the state, so finding it as "Hide password" already shows
  // that the switch was taken.
  await press('Hide password')
  await expect.element(password).toHaveAttribute('type', 'password')
})
