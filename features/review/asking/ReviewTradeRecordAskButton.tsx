import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { tradeLabelKey, type Holding, type LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { buildTradeAskRecord, isTradeAskable } from './buildTradeAskRecord.ts'

const SCENE = 'trade.record'

interface ReviewTradeRecordAskButtonProps {
  holding: Holding
  trade: LedgerTrade
  /** All entries of the holding. */
  trades: readonly LedgerTrade[]
  /** The question is on its way to the agent's panel, which nothing should cover. */
  onAsked?: (() => void) | undefined
}

/** Asks the agent about one purchase or sale. */
export function ReviewTradeRecordAskButton({ holding, trade, trades, onAsked }: ReviewTradeRecordAskButtonProps) {
  const { t } = useI18n()
  if (!isTradeAskable(trade, trades)) return null
  const onDone = () => {
    useReviewWorkspaceStore.getState().minimize()
    onAsked?.()
  }
  return (
    <AskAiButton
      mark
      scene={SCENE}
      target={`${trade.date} ${t(tradeLabelKey(trade))}`}
      onAsk={() => openAskAi({ scene: SCENE, ...buildTradeAskRecord(holding, trade, trades), onDone })}
    />
  )
}
