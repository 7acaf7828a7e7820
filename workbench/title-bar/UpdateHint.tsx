/*
 * Shows the running version as a small button whose title, text and action come from the update
 * check. A dot marks the states in NEWS, and nothing is drawn while no version is known.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import {
  isUpdateUnderWay,
  updateButtonTitle,
  updateVersionHint,
  useDesktopUpdateCheck,
} from '#features/updates/useDesktopUpdateCheck.ts'

const NEWS = ['manual', 'downloading', 'downloaded']

/** The program's version beside its name. It turns into the news of a newer one. */
export function UpdateHint() {
  const { t } = useI18n()
  const { version, state, onAction } = useDesktopUpdateCheck()
  if (!version) return null
  const title = updateButtonTitle(state, version, t)
  // aria-disabled leaves the button focusable and does not stop clicks by itself, so the handler
  // is taken away as well while an update is under way.
  const isBusy = isUpdateUnderWay(state)
  return (
    <Tooltip content={title} placement="bottom">
      <Button
        variant="ghost"
        size="xs"
        className="bar-button update-hint"
        data-status={state.status}
        aria-label={title}
        aria-disabled={isBusy}
        icon={NEWS.includes(state.status) && <Badge dot tone="accent" />}
        onClick={isBusy ? undefined : onAction}
      >
        {updateVersionHint(state, version, t)}
      </Button>
    </Tooltip>
  )
}
