/*
 * Shows the running version with one button beside it. The button's class, spinner, label, title
 * and disabled state are derived from the one update state that the hook returns, so they change
 * together, and a press goes back to the hook's onAction.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import {
  isUpdateUnderWay,
  updateButtonClassName,
  updateButtonLabel,
  updateButtonTitle,
  useDesktopUpdateCheck,
} from './useDesktopUpdateCheck.ts'
import './VersionCheck.css'

/** The running version, and the button that looks for a newer one. */
export function VersionCheck() {
  const { t } = useI18n()
  const { version, state, onAction } = useDesktopUpdateCheck()
  return (
    <>
      v{version}
      <Button
        size="xs"
        className={updateButtonClassName(state)}
        loading={state.status === 'checking'}
        disabled={isUpdateUnderWay(state)}
        title={updateButtonTitle(state, version, t)}
        onClick={onAction}
      >
        {updateButtonLabel(state, t)}
      </Button>
    </>
  )
}
