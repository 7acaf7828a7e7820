import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useNowTicker } from '#app/kit/useNowTicker.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { officialMoneyFlowHintState } from './officialMoneyFlow.ts'

interface OfficialMoneyFlowUpdateHintProps {
  /** That of the newest figures shown. */
  tradeDate: string | null | undefined
  className?: string
}

/** Says how current the official money flow is, or counts down to its next update. */
export function OfficialMoneyFlowUpdateHint({ tradeDate, className }: OfficialMoneyFlowUpdateHintProps) {
  const { label, title } = officialMoneyFlowHintState(tradeDate, useNowTicker(SECOND_MS))
  return (
    <Tooltip content={title}>
      <span className={className}>{label}</span>
    </Tooltip>
  )
}
