import { useAppStore } from '#state/workspace/AppStore.ts'

/** Opens the account dialog, which shows the sign-in form while nobody is signed in. `entry` names its first tab. */
export function requestLogin(entry = 'account'): void {
  useAppStore.getState().openAccountModal(entry)
}
