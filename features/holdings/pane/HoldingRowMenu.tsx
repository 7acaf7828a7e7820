/*
 * Builds the menu of one holding's row and passes the chosen action to its caller, changing
 * nothing itself. The holding's state picks the items: a deleted one can only be restored, and any
 * other gets the records, its trades and note, the hiding switch and deletion.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { MenuItem, MenuSeparator } from '#app/kit/menu/MenuItem.tsx'
import { RowMenu } from '#app/kit/menu/RowMenu.tsx'
import type { HoldingAction } from '#features/holdings/useHoldingDialogs.tsx'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'

/**
 * The order here is the order in the menu. At a quantity of 0 or less only the sale is disabled.
 */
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
  return (
    <RowMenu size="xs" className="holding-menu" label={t('holdingDay.view.menuAria', { name })}>
      {(after) => {
        // The action runs through `after`, which RowMenu passes in, and is never called directly
        // from the click.
        const item = (action: HoldingAction, labelKey: string) => ({
          label: t(labelKey),
          onClick: after(() => onAction(action)),
        })
        if (holding.deletedAt) return <MenuItem {...item('restore', 'reviewFlow.holdingsStep.action.restore')} />
        // Only the label changes. The action is `toggleHidden` both ways, so its receiver has to
        // tell the direction.
        const toggleLabel = holding.status === 'hidden' ? 'unhide' : 'hide'
        return (
          <>
            {RECORDS.map(([action, labelKey]) => (
              <MenuItem
                key={action}
                disabled={action === 'sell' && holding.quantity <= 0}
                {...item(action, labelKey)}
              />
            ))}
            <MenuSeparator />
            <MenuItem {...item('trades', 'holdingDay.view.menu.trades')} />
            <MenuItem {...item('note', 'holdingDay.view.menu.note')} />
            <MenuItem {...item('toggleHidden', `reviewFlow.holdingsStep.row.${toggleLabel}`)} />
            <MenuItem danger {...item('delete', 'reviewFlow.holdingsStep.delete.title')} />
          </>
        )
      }}
    </RowMenu>
  )
}
