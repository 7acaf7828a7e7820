/*
 * Shows the speed of the replay on a button and offers others in a menu. The speed lives in the
 * workspace store: the button subscribes to it, a choice writes it there, and the new value comes
 * back as a render. `ReplayPlayback` reads the same value whenever it begins a wait, so a choice
 * made while playing counts from the next wait on.
 */
import { Check } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useAppStore } from '#state/workspace/AppStore.ts'
import './replayBar.css'

/**
 * The check goes to the entry that equals the stored speed exactly, so a stored speed that is not
 * in this list would leave the menu without one.
 */
const REPLAY_SPEEDS = [0.5, 1, 2, 3, 5, 10]
/**
 * Spread after the dropdown's own props, so these win where both set the same one.
 */
export const ABOVE_BUTTON = { placement: 'top-end', offsetPx: 6, autoFocus: true } as const

/** How fast a replay plays, and a question with it. */
export function SpeedButton() {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const speed = useAppStore((state) => state.replaySpeed)
  const label = t('chartUi.replay.speed')
  const choose = (chosen: number) => {
    useAppStore.getState().setReplaySpeed(chosen)
    dropdown.onClose()
  }
  return (
    <>
      <Tooltip content={label} disabled={dropdown.isOpen}>
        <Button
          {...button}
          variant="ghost"
          className="replay-controls__speed"
          aria-haspopup="menu"
          aria-label={`${label} ${speed}×`}
        >
          {speed}×
        </Button>
      </Tooltip>
      <DropdownPortal {...dropdown} {...ABOVE_BUTTON} className="ks-menu replay-controls__speed-menu" ariaLabel={label}>
        {REPLAY_SPEEDS.map((offered) => (
          <MenuItem
            key={offered}
            role="menuitemradio"
            aria-checked={offered === speed}
            label={`${offered}×`}
            trailing={offered === speed && <Icon icon={Check} size="sm" />}
            onClick={() => choose(offered)}
          />
        ))}
      </DropdownPortal>
    </>
  )
}
