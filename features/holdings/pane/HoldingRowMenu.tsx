import { Ellipsis } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { MenuOrSheet } from '#app/kit/menu/MenuOrSheet.tsx'
import { useDropdown } from '#app/kit/menu/useDropdown.ts'
import type { HoldingAction } from '#features/holdings/useHoldingDialogs.tsx'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'

const RECORDS: [HoldingAction, labelKey: string][] = [
  ['buy', 'reviewFlow.tradeHistory.recordBuy'],
  ['sell', 'reviewFlow.tradeHistory.recordSell'],
  ['dividend', 'reviewFlow.tradeHistory.recordDividend'],
]

interface HoldingRowMenuProps {
  name: string
  holding: Holding
  onAction: (action: HoldingAction) => void
}

export function HoldingRowMenu({ name, holding, onAction }: HoldingRowMenuProps) {
  const { t } = useI18n()
  const { button, dropdown } = useDropdown()
  const label = t('holdingDay.view.menuAria', { name })
  const item = (action: HoldingAction, labelKey: string) => ({
    label: t(labelKey),
    onClick() {
      dropdown.onClose()
      onAction(action)
    },
  })
  return (
    <>
      <IconButton
        {...button}
        size="xs"
        className="holding-menu"
        icon={<Icon icon={Ellipsis} size="sm" />}
        aria-label={label}
        aria-haspopup="menu"
      />
      <MenuOrSheet {...dropdown} label={label} placement="bottom-end">
        {holding.deletedAt ? (
          <MenuItem {...item('restore', 'reviewFlow.holdingsStep.action.restore')} />
        ) : (
          <>
            {RECORDS.map(([action, labelKey]) => (
              <MenuItem key={action} {...item(action, labelKey)} />
            ))}
            <MenuSeparator />
            <MenuItem {...item('trades', 'holdingDay.view.menu.trades')} />
            <MenuItem {...item('note', 'holdingDay.view.menu.note')} />
            <MenuItem
              {...item(
                'toggleHidden',
                holding.status === 'hidden' ? 'reviewFlow.holdingsStep.row.unhide' : 'reviewFlow.holdingsStep.row.hide',
              )}
            />
            <MenuItem danger {...item('delete', 'reviewFlow.holdingsStep.delete.title')} />
          </>
        )}
      </MenuOrSheet>
    </>
  )
}
