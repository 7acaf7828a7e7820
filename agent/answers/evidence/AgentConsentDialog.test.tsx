/*
 * Tests how the consent dialog sends its documents one after another, and what it reports when
 * pressed twice, when a request fails and when the user signs out midway. The service calls are
 * spied on and given results per test, and the dialog is rendered anew for a signed-in user each
 * time.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { consentApi } from '#agent/service/consentApi.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { AgentConsentDialog } from './AgentConsentDialog.tsx'

const consent = {
  required: true,
  documents: ['1', '2'].map((version) => ({ kind: `D${version}`, version, url: '/legal/ai' })),
}
const accept = vi.spyOn(consentApi, 'accept')
const capability = vi.spyOn(chartAgentApi, 'capability')
const [onClose, onAccepted] = [vi.fn(), vi.fn()]
const button = (name: string) => page.getByRole('button', { name })

beforeEach(async () => {
  await speak('en')
  adoptCredentials('ada', 'token')
  for (const mock of [accept, capability, onClose, onAccepted]) mock.mockReset()
  await render(<AgentConsentDialog consent={consent} open {...{ onClose, onAccepted }} />)
})

test('every document is accepted once, however often the button is pressed', async () => {
  let finish = () => {}
  // The first request hangs until `finish` is called, which keeps the dialog busy while both
  // presses arrive.
  accept.mockReturnValueOnce(new Promise((resolve) => (finish = resolve))).mockResolvedValue()
  ;(button('Accept').element() as HTMLElement).click()
  ;(button('Accept').element() as HTMLElement).click()
  // A disabled "Not now" shows that the request is still pending before it is let go.
  await expect.element(button('Not now')).toBeDisabled()
  finish()
  await expect.poll(() => onAccepted.mock.calls.length).toBe(1)
  expect(accept.mock.calls).toEqual([
    ['D1', '1'],
    ['D2', '2'],
  ])
})

test('a failure leaves the dialog open and asks for the present documents, and the next attempt begins anew', async () => {
  // The first document succeeds and the second fails. All later requests succeed.
  accept.mockResolvedValueOnce().mockRejectedValueOnce(new Error('offline')).mockResolvedValue()
  await button('Accept').click()
  await expect.element(page.getByRole('alert')).toBeVisible()
  expect({ accepted: onAccepted.mock.calls.length, read: capability.mock.calls.length }).toEqual({
    accepted: 0,
    read: 1,
  })
  await button('Accept').click()
  await expect.poll(() => onAccepted.mock.calls.length).toBe(1)
  // Two requests from the failed attempt and two from the next: the document that had succeeded is
  // sent again.
  expect(accept).toHaveBeenCalledTimes(4)
})

test('a user who signs out meanwhile has accepted nothing for the next', async () => {
  accept.mockImplementationOnce(async () => clearInMemoryCredentials())
  await button('Accept').click()
  // The button is enabled again once the attempt has ended. Counting earlier could pass before
  // anything wrong had happened.
  await expect.element(button('Accept')).toBeEnabled()
  // One request means that the second document was not sent after the sign-out.
  expect({ accepted: onAccepted.mock.calls.length, sent: accept.mock.calls.length }).toEqual({ accepted: 0, sent: 1 })
})
