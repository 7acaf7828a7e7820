/*
 * Walks one visitor through the Apple sign-in in a single long test, where each part starts from
 * what the last one left. The provider's `init` and `signIn` are mocks and the service's answers
 * are set by route, so every failure can be chosen. The number of `init` calls shows when the
 * button has been prepared with a new nonce, and the next press has to wait for that.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { contentsOf, prepareAnswers } from '#features/account/account.testing.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { useSignInMethods } from '#services/config/signInMethods.ts'
import { SocialLoginSection } from './SocialLoginSection.tsx'

const CONSENT =
  'I have read and agree to the terms, privacy policy and risk disclaimer. Nothing here is investment advice.'

test('whoever signs in with Apple reads what has gone wrong, and a newcomer what they agree to', async () => {
  const answers = await prepareAnswers()
  const apple = { init: vi.fn(), signIn: vi.fn() }
  // With the global in place the script counts as loaded, so none is fetched.
  vi.stubGlobal('AppleID', { auth: apple })
  useSignInMethods.setState({ apple: { clientId: 'us', redirectUri: 'https://us.example' } })
  // The first nonce fails, so `init` is not called before the retry.
  answers[`POST ${ROUTES.loginNonce}`] = new HttpError('Busy')
  const { container } = await render(<SocialLoginSection onSuccess={() => {}} />)
  const told = () => contentsOf(container)
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const prepared = (times: number) => expect.poll(() => apple.init.mock.calls.length).toBe(times)

  await expect.element(page.getByText('This sign-in could not be prepared.')).toBeVisible()
  answers[`POST ${ROUTES.loginNonce}`] = { nonce: 'n' }
  await press('Try again')
  await prepared(1)
  expect(told()).toEqual(['Continue with Apple'])

  // An unknown code is a failure: it shows a message and takes a new nonce, hence the second
  // `init`.
  apple.signIn.mockRejectedValueOnce({ error: 'other' })
  await press('Continue with Apple')
  await expect.element(page.getByText('The sign-in failed. Please try again.')).toBeVisible()
  await prepared(2)
  // A closed window is no failure. The earlier message goes, and nonce and `init` count stay as
  // they are.
  apple.signIn.mockRejectedValueOnce({ error: 'popup_closed_by_user' })
  await press('Continue with Apple')
  await expect.poll(told).toEqual(['Continue with Apple'])

  apple.signIn.mockResolvedValueOnce({ authorization: { id_token: 't' } })
  answers[`POST ${ROUTES.login}/apple`] = new HttpError('Agree first', { status: 400, code: 'LEGAL_CONSENT_REQUIRED' })
  await press('Continue with Apple')
  await expect
    .poll(told)
    .toEqual([
      'Your Apple sign-in has no account here yet. Agree to the terms to create one.',
      CONSENT,
      'terms',
      'privacy policy',
      'risk disclaimer',
      'Agree and create',
      'Cancel',
    ])
  // Pressed without the tick, to see that it is asked for.
  await press('Agree and create')
  await expect.element(page.getByText('Agree to the terms to continue')).toBeVisible()
  const consent = page.getByRole('checkbox')
  await consent.click()
  await press('Cancel')
  await expect.poll(told).toEqual(['Continue with Apple'])

  // The third `init` came from the new nonce after the sign-in, the fourth from the button being
  // mounted again after the cancel.
  await prepared(4)
  apple.signIn.mockResolvedValueOnce({ authorization: { id_token: 't' } })
  await press('Continue with Apple')
  // The tick given before the cancel must not carry over to a new consent.
  await expect.element(consent).not.toBeChecked()
})
