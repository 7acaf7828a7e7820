/*
 * Draws the studio's run button and, beside it, a small menu that leads to the capital settings.
 * Whether a script is running comes from the script store, and what a click does comes from the
 * caller's three callbacks, so nothing here starts or stops a run itself. The kind of the editor's
 * script decides the wording of the button.
 */
import { ChevronDown, Play, SlidersHorizontal, Square } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { getScriptRunLabel, useEditorScriptKind, useRunShortcutText } from '#scripts/studio/editorScript.ts'
import { ActionBarMenu } from './ActionBarMenu.tsx'

/**
 * The callbacks that the action bar passes through unchanged. RunOptions gets just the last of
 * them.
 */
export interface RunControls {
  onRunClick: () => void
  onStop: () => void
  onOpenCapitalSettings: () => void
}

/** One button runs and stops, so that it keeps the focus and its neighbours their place. */
export function RunButtonGroup({ flashing, ...controls }: RunControls & { flashing?: boolean }) {
  const { t } = useI18n()
  const isRunning = useScriptStore((state) => state.isRunning)
  // Names the action for an idle button, both as its text and in its tooltip. During a run the
  // button reads "Stop" and the tooltip has no content, since the shortcut text belongs to
  // running.
  const label = getScriptRunLabel(useEditorScriptKind(), t)
  const runShortcut = useRunShortcutText()
  return (
    <div className="studio-run">
      <Tooltip content={isRunning ? undefined : `${label} (${runShortcut})`}>
        <Button
          variant={isRunning ? 'secondary' : 'primary'}
          size="sm"
          className="studio-run__button"
          icon={<Icon icon={isRunning ? Square : Play} size="sm" />}
          data-guide-target="run-btn"
          data-flashing={flashing || undefined}
          onClick={({ detail: clickCount }) => {
            // The second click of a double click would land on "Stop", which has just taken the place of "Run".
            if (clickCount > 1) return
            // A click made with the keyboard reports a count of 0 and a single mouse click reports
            // 1, so both get this far.
            if (isRunning) controls.onStop()
            else controls.onRunClick()
          }}
        >
          {isRunning ? t('scriptStudio.actionBar.stop') : label}
        </Button>
      </Tooltip>
      <RunOptions onOpenCapitalSettings={controls.onOpenCapitalSettings} />
    </div>
  )
}

/**
 * Keeps its own dropdown state, so opening the menu does not re-render the run button.
 */
function RunOptions({ onOpenCapitalSettings }: Pick<RunControls, 'onOpenCapitalSettings'>) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const label = t('scriptStudio.backtestExport.runOptions')

  function openSettings(): void {
    // The menu is closed before the caller opens the settings, so the two are not left open
    // together.
    dropdown.onClose()
    onOpenCapitalSettings()
  }

  return (
    <>
      <IconButton
        {...button}
        size="sm"
        icon={<Icon icon={ChevronDown} size="sm" />}
        aria-label={label}
        aria-haspopup="menu"
      />
      {dropdown.isOpen && (
        <ActionBarMenu {...dropdown} ariaLabel={label}>
          <MenuItem
            icon={<Icon icon={SlidersHorizontal} />}
            label={t('scriptStudio.backtestExport.capitalSettings')}
            aria-label={t('scriptStudio.backtestExport.openCapitalSettings')}
            onClick={openSettings}
          />
        </ActionBarMenu>
      )}
    </>
  )
}
