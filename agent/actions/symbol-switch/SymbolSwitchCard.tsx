/*
 * Draws the card for a switch of a chart's instrument. The journal's view of the turn decides the
 * state that `ManagedCard` shows, and the apply button carries the instrument's name.
 */
import { ManagedCard } from '#agent/actions/cards/ManagedCard.tsx'
import type { ActionCardProps } from '#agent/actions/kinds/ActionKindSpec.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { inspectSymbolSwitch, symbolSwitchSummary } from './symbolSwitch.ts'

/** Shows another instrument on a chart, and the former one again. */
export function SymbolSwitchCard(props: ActionCardProps) {
  const { t } = useI18n()
  const view = inspectSymbolSwitch(props.turn)
  const { symbolSwitch } = view
  // The view lacks `symbolSwitch` when the turn proposes no switch, and then there is nothing to
  // draw.
  if (!symbolSwitch) return null
  return (
    <ManagedCard
      {...props}
      kind="symbol_switch"
      ariaLabel={t('chartAgent.symbolSwitch.aria')}
      view={view}
      summary={symbolSwitchSummary(props.turn)}
      apply={t('agentCards.symbolSwitch.apply', { name: symbolSwitch.name })}
      undoTitle={t('chartAgent.symbolSwitch.undo')}
    />
  )
}
