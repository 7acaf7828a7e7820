/*
 * Wraps TradeHistory in a titled dialog for one holding. It keeps no open state of its own: it is
 * open while rendered, so the parent has to stop rendering it when onClose is called.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { holdingInstrument } from '#features/holdings/holdingInstrument.ts'
import { TradeHistory, type FormRequest } from './TradeHistory.tsx'

interface TradeHistoryDialogProps {
  holding: Holding
  initialRequest?: FormRequest | undefined
  /** The holding's current price, as a text. */
  currentQuote?: string | undefined
  onAsked?: (() => void) | undefined
  onClose: () => void
}

/**
 * The rest props go to TradeHistory unchanged. Empty parts drop out of the title: name A, symbol
 * 600519.SH and no account give "A · 600519.SH".
 */
export function TradeHistoryDialog({ holding, onClose, ...history }: TradeHistoryDialogProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  return (
    <TitledDialog
      open
      onOpenChange={onClose}
      size="lg"
      fillsNarrowWindow
      title={[nameOf(holdingInstrument(holding)), holding.symbol, holding.accountName].filter(Boolean).join(' · ')}
      closeLabel={t('reviewFlow.common.close')}
    >
      <DialogBody>
        <TradeHistory holding={holding} {...history} />
      </DialogBody>
    </TitledDialog>
  )
}
