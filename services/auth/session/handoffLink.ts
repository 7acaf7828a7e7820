// A hand-off link signs its opener in to the account that made it. A stranger's link would therefore put a person, and
// their anonymous workspace with them, into the stranger's account, so the page asks unless it expected the link.
import { startLocaleCatalogLoad, t } from '#app/i18n/i18n.ts'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { deviceStore } from '#app/platform/browserStores.ts'
import { HANDOFF_FRAGMENT_KEY } from '#packages/core/wire/accounts.ts'

const SIGN_IN_STARTED_KEY = 'ks_sign_in_started_at'
const EXPECTED_FOR_MS = 10 * 60_000

/** Call it before sending the user to a sign-in that comes back as a hand-off link. */
export function noteSignInStarted(): void {
  deviceStore.set(SIGN_IN_STARTED_KEY, String(Date.now()))
}

export function forgetSignInStarted(): void {
  deviceStore.remove(SIGN_IN_STARTED_KEY)
}

export function isHandoffExpected(): boolean {
  const ageMs = Date.now() - Number(deviceStore.get(SIGN_IN_STARTED_KEY))
  return ageMs >= 0 && ageMs <= EXPECTED_FOR_MS
}

/** Resolves to whether the user wants to sign in with a link that this device did not expect. */
export async function askAboutHandoff(): Promise<boolean> {
  // The question comes at the very start of the page, where its texts may not have loaded yet.
  await startLocaleCatalogLoad()
  return confirmDialog({
    title: t('stateUi.auth.handoff.title'),
    message: t('stateUi.auth.handoff.message'),
    detail: t('stateUi.auth.handoff.detail'),
    confirmText: t('stateUi.auth.handoff.confirm'),
    variant: 'warning',
    initialFocus: 'cancel',
  })
}

/** Returns the token that the page's address carries, and takes it out of the address and the history. */
export function takeHandoffToken(): string | undefined {
  const address = new URL(location.href)
  const fields = address.hash.slice(1).split('&')
  const isToken = (field: string) => field.startsWith(`${HANDOFF_FRAGMENT_KEY}=`)
  const tokenField = fields.find(isToken)
  if (!tokenField) return undefined
  address.hash = fields.filter((field) => !isToken(field)).join('&')
  history.replaceState(history.state, '', address.href)
  return tokenField.slice(HANDOFF_FRAGMENT_KEY.length + 1) || undefined
}
