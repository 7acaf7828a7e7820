import { t } from '#app/i18n/i18n.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { guardedClose } from '#features/account/exit/guardedExit.ts'
import { isNativeShell } from '#services/config/shell.ts'
import { PENDING_VERSION } from '#services/updates/upgradeEvents.ts'
import { performAppUpgrade } from './startUpdates.ts'

const UPDATE_ACTION = {
  /** The key of the button's text. */
  label: 'shellUi.updatePrompt.apply',
  /** Asks about unsaved work first. */
  run: () => {
    guardedClose(() => performAppUpgrade({ newVersion: PENDING_VERSION })).catch(() => {
      notify.warning(t('shellUi.updatePrompt.failed'))
    })
  },
}

/** Brings the page up to date when a screen can't go on without that. Undefined on a phone, whose app store does it. */
export function useAppUpdateAction(): typeof UPDATE_ACTION | undefined {
  return isNativeShell() ? undefined : UPDATE_ACTION
}
