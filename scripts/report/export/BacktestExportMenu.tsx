/*
 * Offers a button that opens a menu with two exports, the full report or the trades alone. The
 * dropdown hook supplies the props for both the button and the menu, and the export itself is left
 * to the caller through a single callback.
 */
import { Download } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { ActionBarMenu } from '#scripts/studio/bar/ActionBarMenu.tsx'

/**
 * `onExportReport` receives true for the trades alone and false for the whole report.
 */
export function BacktestExportMenu({ onExportReport }: { onExportReport: (tradesOnly: boolean) => void }) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const name = t('scriptStudio.backtestExport.exportTooltip')

  function choose(tradesOnly: boolean): void {
    // The menu closes before the export starts, so it does not stay open while the caller works or
    // if the callback throws.
    dropdown.onClose()
    onExportReport(tradesOnly)
  }

  // The menu is mounted only while it is open. One translated name serves as tooltip, button label
  // for screen readers and menu label.
  return (
    <>
      <Tooltip content={name}>
        <Button
          {...button}
          variant="ghost"
          size="sm"
          icon={<Icon icon={Download} size="sm" />}
          aria-label={name}
          aria-haspopup="menu"
          data-testid="backtest-export-btn"
        >
          {t('scriptStudio.backtestExport.exportLabel')}
        </Button>
      </Tooltip>
      {dropdown.isOpen && (
        <ActionBarMenu {...dropdown} ariaLabel={name}>
          <MenuItem
            label={t('scriptStudio.backtestExport.exportReport')}
            data-testid="backtest-export-report"
            onClick={() => choose(false)}
          />
          <MenuItem
            label={t('scriptStudio.backtestExport.exportTrades')}
            data-testid="backtest-export-trades"
            onClick={() => choose(true)}
          />
        </ActionBarMenu>
      )}
    </>
  )
}
