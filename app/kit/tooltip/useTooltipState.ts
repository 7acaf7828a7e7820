import { useEffect, useState } from 'react'
import { isFocusReachedByKey } from '#app/kit/interaction/newestInput.ts'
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

/**
 * A tooltip gets a new object each time it enters a phase. A timer can run out after the mouse has left or come back, but
 * before React has rendered that and cleared the timer. It then finds another object than its own, and changes nothing.
 */
interface Stage {
  phase: 'closed' | 'waiting' | 'open' | 'closing'
}

export function useTooltipState({ delayMs, isEnabled }: { delayMs: number; isEnabled: boolean }) {
  const [stage, setStage] = useState<Stage>({ phase: 'closed' })
  const { phase } = stage
  /** The anchor, if a key has moved the focus to it and the tooltip shows for that. */
  const [keyAnchor, setKeyAnchor] = useState<Element | null>(null)
  if (!isEnabled && phase !== 'closed') setPhase('closed')

  useEffect(() => {
    if (stage.phase === 'open') return countOpenTooltip()
    if (stage.phase === 'closed') return undefined
    const isWaiting = stage.phase === 'waiting'
    const next: Stage = { phase: isWaiting ? 'open' : 'closed' }
    const timer = setTimeout(
      () => setStage((current) => (current === stage ? next : current)),
      isWaiting ? delayMs : CLOSING_MS,
    )
    return () => clearTimeout(timer)
  }, [stage, delayMs])

  const isPresent = phase === 'open' || phase === 'closing'
  useEffect(() => {
    if (!isPresent) return undefined
    // The listener captures on the window, so that an overlay cannot swallow the key first. It lets the key pass on, so
    // the overlay still closes.
    return listen(window, 'keydown', (event: KeyboardEvent) => event.key === 'Escape' && setPhase('closed'), {
      capture: true,
    })
  }, [isPresent])

  const isOpen = phase === 'open'
  useEffect(() => {
    if (!isOpen || !keyAnchor) return undefined
    return listen(window, 'pointermove', ({ pointerType, movementX, movementY, target }: PointerEvent) => {
      // The browser also sends this event when the page has moved under a resting mouse.
      const hasMoved = pointerType === 'mouse' && (movementX !== 0 || movementY !== 0)
      if (hasMoved && !keyAnchor.contains(target as Node)) hide()
    })
  }, [isOpen, keyAnchor])

  function setPhase(next: Stage['phase'] | ((current: Stage['phase']) => Stage['phase'])): void {
    setStage((current) => {
      const entered = typeof next === 'function' ? next(current.phase) : next
      return entered === current.phase ? current : { phase: entered }
    })
  }

  function hide(): void {
    setPhase((current) => (current === 'open' || current === 'closing' ? 'closing' : 'closed'))
  }

  function show(): void {
    setKeyAnchor(null)
    const isAtOnce = delayMs <= 0 || isTooltipWarm()
    // One that has just opened must not wait again: its timer has run, and no other would start.
    setPhase((current) => (isAtOnce || current === 'open' || current === 'closing' ? 'open' : 'waiting'))
  }

  return {
    isPresent,
    isOpen,
    show,
    /** Opens it for a focus that a key has moved, until the mouse moves elsewhere. */
    showForKey(anchor: Element): void {
      if (!isFocusReachedByKey()) return
      setKeyAnchor(anchor)
      setPhase('open')
    },
    hide,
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
