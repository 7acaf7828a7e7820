import { ActionCard } from '#agent/actions/cards/ActionCard.tsx'
import { cancelButton, cardError, recoveryButton, undoButton } from '#agent/actions/cards/cardButtons.ts'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCountOf } from '#state/workspace/symbols/chartSlots.ts'
import { inspectSymbolSwitch, symbolSwitchSummary } from './symbolSwitch.ts'

/** Shows another instrument on a chart, and the former one again. */
export function SymbolSwitchCard({ turn, busy, disabled, onCommand, status, sync, error }: ActionCardProps) {
  const { t } = useI18n()
  const hasOneChart = useAppStore(({ chartLayout }) => chartCountOf(chartLayout) === 1)
  const view = inspectSymbolSwitch(turn)
  const { symbolSwitch, needsConfirmation, recoveryRequired, receiptPending } = view
  if (view.state === 'unavailable' || !symbolSwitch) return null
  const { name, chartId } = symbolSwitch
  const isRecovering = recoveryRequired || receiptPending
  const blocked = disabled || busy
  const awaiting = needsConfirmation && !isRecovering && !busy
  const resume = () => onCommand('resume')
  const apply = {
    label: t('agentCards.symbolSwitch.apply', { name }),
    onClick: () => onCommand('confirm'),
    disabled: blocked,
  }
  const proposal = symbolSwitchSummary(turn)
  const chart = t('chartAgent.symbolSwitch.onChart', { number: Number(chartId.slice('chart-'.length)) + 1 })
  const summary = hasOneChart ? proposal : `${proposal} · ${chart}`
  return (
    <ActionCard
      kind="symbol_switch"
      ariaLabel={t('chartAgent.symbolSwitch.aria')}
      status={status}
      sync={receiptPending ? sync : undefined}
      action={turn.action!}
      awaiting={awaiting}
      busy={busy}
      summary={summary}
      error={cardError(error, view)}
      notes={[recoveryRequired && t('agentCards.sync.recovery')]}
      primary={
        recoveryButton(view, sync, blocked, resume, () => onCommand('discard')) ?? (awaiting ? apply : undefined)
      }
      secondary={awaiting ? cancelButton(blocked, () => onCommand('cancel')) : undefined}
      receiptAction={
        isRecovering ? undefined : undoButton(view, blocked, () => onCommand('undo'), t('chartAgent.symbolSwitch.undo'))
      }
    />
  )
}
