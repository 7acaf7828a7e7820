/*
 * Checks that the prompts shown to visitors open the account dialog and that a sign-in brings them
 * back to what they wanted. The sign-in itself is played by hand: the tests emit the login event
 * and call `leaveLogin`, then look at the app store. The second test adds the stores of the
 * signed-in user, because the settings open only after those are ready.
 */
import { Star } from 'lucide-react'
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import { speak } from '#app/i18n/speak.testing.ts'
import { openSettings } from '#features/settings/openSettings.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { LoginToViewState } from './LoginToViewState.tsx'
import { leaveLogin } from './requestLogin.ts'
import { SignInPrompt } from './SignInPrompt.tsx'

// The accessible name is matched exactly, so the second case also shows that the prompt has a
// default label when no `actionLabel` is given.
test.each([
  { name: 'Sign in to see this', prompt: <LoginToViewState /> },
  { name: 'Sign in', prompt: <SignInPrompt icon={Star} title="Yours" /> },
  { name: 'Sign in to trade', prompt: <SignInPrompt icon={Star} title="Yours" actionLabel="Sign in to trade" /> },
])('"$name" opens the account dialog, and a sign-in leads back to the screen', async ({ name, prompt }) => {
  await speak('en')
  await render(prompt)
  await page.getByRole('button', { name, exact: true }).click()
  expect(useAppStore.getState().accountModalVisible).toBe(true)
  eventBus.emit('auth:login')
  leaveLogin()
  expect(useAppStore.getState().accountModalVisible).toBe(false)
})

test('a visitor who wanted to change a setting finds it after the sign-in', async () => {
  openSettings('chart')
  // The visitor gets the account dialog in place of the settings, not both.
  expect(useAppStore.getState()).toMatchObject({ accountModalVisible: true, settingsModalVisible: false })
  adoptCredentials('ann', null)
  useAuthStore.setState({ isLoggedIn: true })
  eventBus.emit('auth:login')
  leaveLogin()
  eventBus.emit('auth:user-stores-ready', { namespace: 'ann', timestamp: 0 })
  // Polled, because the settings may open some time after the event.
  await expect.poll(() => useAppStore.getState().settingsModalVisible).toBe(true)
  expect(useAppStore.getState().settingsModalInitialTab).toBe('chart')
})
