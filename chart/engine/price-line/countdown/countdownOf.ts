import { instrumentOf } from '#chart/engine/bars/instrumentOf.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import type { BarCountdown } from './BarCountdown.ts'
import { computeBarCountdown } from './computeBarCountdown.ts'

/** What a chart's pill shows now. The engine keeps no timer for it: the host asks for a frame when the text changes. */
export function countdownOf(context: PassContext): BarCountdown {
  const { currentTimeframe: timeframe, isReplay, hideBarCountdown, clock } = context
  return computeBarCountdown(
    { ...instrumentOf(context), timeframe, isReplay: isReplay || hideBarCountdown },
    clock.dateNow(),
  )
}
