/*
 * Photographs the account dialog and the connection limit notice once per look. A visitor's page
 * goes through sign-in, reset and registration in order, each picture relying on the view that the
 * clicks before it left open. A second page with a fresh account then supplies the two signed-in
 * pictures.
 */
import { test } from 'vitest'
import { openProduct, PHONE, photograph } from '#e2e/harness/openPage.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { openAccountDialog } from './visitor.ts'

/**
 * Six chosen rows cover five languages, four themes and both devices, where every combination
 * would take 5 × 4 × 2 = 40 runs.
 */
const LOOKS = [
  { language: 'zh-CN', theme: 'classic-dark', device: 'desktop' },
  { language: 'en', theme: 'classic-light', device: 'desktop' },
  { language: 'ja', theme: 'eye-light', device: 'desktop' },
  { language: 'ko', theme: 'eye-dark', device: 'phone' },
  { language: 'zh-TW', theme: 'classic-light', device: 'phone' },
  { language: 'en', theme: 'classic-dark', device: 'phone' },
]

const LIMIT_REFUSAL = {
  error: 'sse_connection_limit',
  limit: 2,
  connections: [
    { client: 'web', clientIp: '127.0.0.1', connectedAtMs: 2, connectedForMs: 42_000 },
    { client: 'desktop', clientIp: '127.0.0.1', connectedAtMs: 1, connectedForMs: 4_000_000 },
  ],
}

test.each(LOOKS)('the account dialog in $language, $theme, on a $device', async ({ language, theme, device }) => {
  const choice = JSON.stringify({ state: { currentTheme: theme }, version: 0 })
  const options = { language, ...(device === 'phone' && PHONE) }
  const page = await openProduct('/', {
    ...options,
    prepare: (page) => page.addInitScript((text) => localStorage.setItem('kestrune___web__:theme-store', text), choice),
  })
  // Language and device are part of the name, as in start/reset-ko-phone, so the looks do not
  // overwrite each other.
  const shoot = (name: string, subject = page) =>
    photograph(subject, `start/${name}-${language}-${device}`, { animations: 'disabled' })
  const dialog = await openAccountDialog(page)
  await shoot('sign-in')
  await dialog.locator('.auth-form__row .auth-form__link').click()
  await dialog.locator('[type=submit]').click()
  await shoot('reset')
  // The locator is resolved anew at each click: the first leaves the reset view, the second goes
  // on to registration.
  await dialog.locator('.auth-form__links button').click()
  await dialog.locator('.auth-form__links button').click()
  await shoot('register')
  await dialog.locator('[type=submit]').click()
  await shoot('register-refused')

  const signedIn = await openProduct('/', { ...options, account: 'fresh' })
  await openAccountDialog(signedIn)
  await shoot('account', signedIn)
  // Registered after the first load, so the refusal takes effect with the reload below. Comparing
  // the pathname alone lets any query through.
  await signedIn.route(
    ({ pathname }) => pathname === DATA_ROUTES.stream,
    (route) => route.fulfill({ status: 429, json: LIMIT_REFUSAL }),
  )
  await signedIn.reload()
  await signedIn.getByRole('alertdialog').waitFor()
  await shoot('connection-limit', signedIn)
})
