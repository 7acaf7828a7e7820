import { Download } from 'lucide-react'
import { useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { MenuItem } from '#app/kit/menu/MenuItem.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { ActionBarMenu } from '#scripts/studio/bar/ActionBarMenu.tsx'

export function BacktestExportMenu({ onExportReport }: { onExportReport: (tradesOnly: boolean) => void }) {
  const { t } = useI18n()
  const anchorRef = useRef<HTMLButtonElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const name = t('scriptStudio.backtestExport.exportTooltip')

  function choose(tradesOnly: boolean): void {
    setIsOpen(false)
    onExportReport(tradesOnly)
  }

  return (
    <>
      <Tooltip content={name}>
        <Button
          ref={anchorRef}
          variant="ghost"
          size="sm"
          icon={<Icon icon={Download} size="sm" />}
          aria-label={name}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          data-testid="backtest-export-btn"
          onClick={() => setIsOpen(!isOpen)}
        >
          {t('scriptStudio.backtestExport.exportLabel')}
        </Button>
      </Tooltip>
      {isOpen && (
        <ActionBarMenu anchorRef={anchorRef} ariaLabel={name} onClose={() => setIsOpen(false)}>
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
