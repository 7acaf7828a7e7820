import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { chartCountOf } from '#state/workspace/symbols/chartSlots.ts'
import { inspectSymbolSwitch, symbolSwitchSummary } from './symbolSwitch.ts'

/** Shows another instrument on a chart, and the former one again. */
export function SymbolSwitchCard(props: ActionCardProps) {
  const { t } = useI18n()
  const hasOneChart = useAppStore(({ chartLayout }) => chartCountOf(chartLayout) === 1)
  const view = inspectSymbolSwitch(props.turn)
  const { symbolSwitch } = view
  if (!symbolSwitch) return null
  const { name, chartId } = symbolSwitch
  const summary = symbolSwitchSummary(props.turn)
  const chart = t('chartAgent.symbolSwitch.onChart', { number: Number(chartId.slice('chart-'.length)) + 1 })
  return (
    <ManagedCard
      {...props}
      kind="symbol_switch"
      ariaLabel={t('chartAgent.symbolSwitch.aria')}
      view={view}
      summary={hasOneChart ? summary : `${summary} · ${chart}`}
      apply={t('agentCards.symbolSwitch.apply', { name })}
      undoTitle={t('chartAgent.symbolSwitch.undo')}
    />
  )
}
