import { useEffect, useState } from 'react'
import { listen } from '#packages/core/lifetime/listen.ts'

/**
 * For this long after a tooltip has closed, the next opens without delay, so that moving along a toolbar needs no
 * waiting.
 */
const STAYS_WARM_MS = 400

let openCount = 0
let lastClosedAtMs = -Infinity

/** This must match the duration of the fade in Tooltip.css. */
const CLOSING_MS = 80

type Phase = 'closed' | 'waiting' | 'open' | 'closing'

export function useTooltipState({ delayMs, isEnabled }: { delayMs: number; isEnabled: boolean }) {
  const [phase, setPhase] = useState<Phase>('closed')
  if (!isEnabled && phase !== 'closed') setPhase('closed')

  useEffect(() => {
    if (phase === 'open') return countOpenTooltip()
    if (phase === 'closed') return undefined
    const timer =
      phase === 'waiting'
        ? setTimeout(() => setPhase('open'), delayMs)
        : setTimeout(() => setPhase('closed'), CLOSING_MS)
    return () => clearTimeout(timer)
  }, [phase, delayMs])

  const isPresent = phase === 'open' || phase === 'closing'
  useEffect(() => {
    if (!isPresent) return undefined
    // The listener captures on the window, so that an overlay cannot swallow the key first. It lets the key pass on, so
    // the overlay still closes.
    return listen(window, 'keydown', (event: KeyboardEvent) => event.key === 'Escape' && setPhase('closed'), {
      capture: true,
    })
  }, [isPresent])

  return {
    isPresent,
    isOpen: phase === 'open',
    show: () => setPhase(delayMs <= 0 || isTooltipWarm() ? 'open' : 'waiting'),
    showNow: () => setPhase('open'),
    hide: () => setPhase((current) => (current === 'open' || current === 'closing' ? 'closing' : 'closed')),
    closeNow: () => setPhase('closed'),
  }
}

function isTooltipWarm(): boolean {
  return openCount > 0 || performance.now() - lastClosedAtMs < STAYS_WARM_MS
}

/** Counts a tooltip as open until the returned function is called. */
function countOpenTooltip(): () => void {
  openCount++
  return () => {
    openCount--
    lastClosedAtMs = performance.now()
  }
}
