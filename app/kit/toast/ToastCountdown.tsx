/*
 * Shows a toast's remaining time as a shrinking bar and reports when it has run out. A
 * `setTimeout` decides the end and a browser animation draws it, both started by one effect with
 * the same `remainingMs`. A pause runs the effect's cleanup, which stores the time left for the
 * next run.
 */
import { useEffect, useEffectEvent, useRef } from 'react'

interface ToastCountdownProps {
  durationMs: number
  isPaused: boolean
  onEnd: () => void
}

/** One timer and one animation of the browser: nothing renders while it runs. A new `key` starts it again. */
export function ToastCountdown({ durationMs, isPaused, onEnd }: ToastCountdownProps) {
  const barRef = useRef<HTMLDivElement>(null)
  const remainingMs = useRef(durationMs)
  // The timer calls the newest `onEnd`, and a new callback does not restart the effect.
  const end = useEffectEvent(onEnd)

  useEffect(() => {
    if (isPaused) return undefined
    const bar = barRef.current!
    const showRemaining = () => (bar.style.transform = `scaleX(${remainingMs.current / durationMs})`)
    showRemaining()
    const startMs = performance.now()
    const shrinking = bar.animate({ transform: 'scaleX(0)' }, { duration: remainingMs.current, fill: 'forwards' })
    const timer = setTimeout(() => end(), remainingMs.current)
    return () => {
      clearTimeout(timer)
      shrinking.cancel()
      // Paused after 2000 of 5000 ms, this keeps 3000, and the bar rests at `scaleX(0.6)`. A
      // cleanup that comes late gives 0, not a negative duration.
      remainingMs.current = Math.max(0, remainingMs.current - (performance.now() - startMs))
      showRemaining()
    }
  }, [isPaused, durationMs])

  return (
    <div className="ks-toast__progress" aria-hidden>
      <div ref={barRef} className="ks-toast__progress-bar" />
    </div>
  )
}
