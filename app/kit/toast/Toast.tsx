/*
 * Shows one toast and closes it by button, by a swipe to the right or when its time is up. Each
 * way goes through `closeToast` with its own reason, and the store's `isClosing` then starts the
 * exit style. The countdown is mounted for a finite duration above 0 and pauses under a mouse,
 * with visible keyboard focus or while closing. Its key holds the creation time and duration, so a
 * change of either starts a fresh count.
 */
import { CircleAlert, CircleCheck, Info, TriangleAlert } from 'lucide-react'
import { memo, useEffect, useEffectEvent, useRef, useState, type PointerEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { classNames } from '#app/kit/classNames.ts'
import { isPressOnGrip, usePointerDrag } from '#app/kit/interaction/usePointerDrag.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { closeToast, type ToastRecord } from './toastStore.ts'

const GLYPHS = { success: CircleCheck, error: CircleAlert, warning: TriangleAlert, info: Info }
/**
 * A toast let go at 80 px stays and one at 81 px closes. At 80 px its opacity is 1 - 80 / 200 =
 * 0.6.
 */
const CLOSING_TRAVEL_PX = 80
const INVISIBLE_TRAVEL_PX = 200
/** The most that a page which is held up can take from the time of a toast. */
const STEP_MS = 250

interface ToastCountdownProps {
  durationMs: number
  isPaused: boolean
  onEnd: () => void
}

export const Toast = memo(function Toast({ toast }: { toast: ToastRecord }) {
  const { id, type, title, description, duration, createdAt, action, isClosing = false } = toast
  const { t } = useI18n()
  const [isHovered, setHovered] = useState(false)
  // Set for visible focus only, so a click that focuses a button need not hold the toast open.
  const [hasKeyboard, setHasKeyboard] = useState(false)
  const startSwipe = useToastSwipe(() => closeToast(id, 'swipe'))

  return (
    <div
      role={type === 'error' ? 'alert' : 'status'}
      aria-live={type === 'error' ? 'assertive' : 'polite'}
      className={classNames('ks-toast', `ks-toast--${type}`, isClosing && 'ks-toast--exit')}
      onPointerEnter={(event) => setHovered(event.pointerType === 'mouse')}
      onPointerLeave={() => setHovered(false)}
      onPointerDown={startSwipe}
      onFocus={(event) => setHasKeyboard(event.target.matches(':focus-visible'))}
      onBlur={() => setHasKeyboard(false)}
    >
      <span className="ks-toast__icon" aria-hidden>
        {type === 'loading' ? (
          <Spinner size="sm" decorative className="ks-toast__spinner" />
        ) : (
          <Icon icon={GLYPHS[type]} />
        )}
      </span>
      <div className="ks-toast__content">
        <div className="ks-toast__title">{title}</div>
        {description && <div className="ks-toast__desc">{description}</div>}
      </div>
      {action && (
        <Button
          size="xs"
          variant="ghost"
          className="ks-toast__action"
          onClick={() => closeToast(id, 'manual', action.onClick)}
        >
          {action.label}
        </Button>
      )}
      <IconButton
        size="xs"
        className="ks-toast__close"
        aria-label={t('common.close')}
        icon={<CloseIcon size="sm" />}
        onClick={() => closeToast(id, 'manual')}
      />
      {duration > 0 && duration < Infinity && (
        <ToastCountdown
          key={`${createdAt} ${duration}`}
          durationMs={duration}
          isPaused={isHovered || hasKeyboard || isClosing}
          onEnd={() => closeToast(id, 'auto')}
        />
      )}
    </div>
  )
})

/** Closes a toast that is swiped to the right. Returns the toast's pointer-down handler. */
function useToastSwipe(onSwipe: () => void) {
  const drag = usePointerDrag()
  return (event: PointerEvent<HTMLElement>) => {
    // Presses on a button start no swipe: with the pointer captured, the button would never get its click.
    if (drag.isDragging() || !isPressOnGrip(event, 'button')) return
    // React clears `currentTarget` once the handler returns, so the element is kept for the later
    // callbacks.
    const toast = event.currentTarget
    let travelPx = 0
    // With capture, moves still arrive after the pointer has left the toast.
    toast.setPointerCapture(event.pointerId)
    drag.start(event, {
      onMove({ x }) {
        // A pull to the left counts as 0, so the toast stays in its place. The styles are written
        // directly to the element, without a render per move.
        travelPx = Math.max(0, x)
        toast.style.transform = `translateX(${travelPx}px)`
        toast.style.opacity = String(Math.max(0, 1 - travelPx / INVISIBLE_TRAVEL_PX))
      },
      onEnd(end) {
        toast.style.opacity = ''
        // An end other than a release never closes, however far the toast was moved. A closing
        // toast keeps its offset; otherwise it returns to its place.
        if (end === 'released' && travelPx > CLOSING_TRAVEL_PX) onSwipe()
        else toast.style.transform = ''
      },
    })
  }
}

/**
 * One timer and one animation of the browser: nothing renders while it runs. A new `key` starts it again.
 *
 * Time is counted in short steps, and a step that ends late counts as one in time. While the page is held up, nobody can
 * press "Undo".
 */
function ToastCountdown({ durationMs, isPaused, onEnd }: ToastCountdownProps) {
  const barRef = useRef<HTMLDivElement>(null)
  // Outlives the effect, which is torn down at each pause, so the count resumes where it stopped.
  const remainingMs = useRef(durationMs)
  // The parent passes a new function at each render. As an effect event it stays out of the
  // dependencies, so a render does not restart the timer.
  const end = useEffectEvent(onEnd)

  useEffect(() => {
    if (isPaused) return undefined
    const bar = barRef.current!
    const showRemaining = () => (bar.style.transform = `scaleX(${remainingMs.current / durationMs})`)
    // The animation has no starting keyframe and begins at this inline scale, so after a pause it
    // goes on from the remaining share.
    showRemaining()
    const startingMs = remainingMs.current
    const shrinking = bar.animate({ transform: 'scaleX(0)' }, { duration: startingMs, fill: 'forwards' })
    let stepMs = 0
    let stepStartMs = 0
    let timer = 0
    const begin = () => {
      // The last step is the remainder: 600 ms run as 250, 250 and 100.
      stepMs = Math.min(STEP_MS, remainingMs.current)
      stepStartMs = performance.now()
      timer = window.setTimeout(() => {
        // Takes off the planned length, not the time that passed: a 250 ms step that fires after 2
        // seconds still costs 250.
        remainingMs.current -= stepMs
        if (remainingMs.current <= 0) return end()
        // The animation follows real time and may have run ahead. With 600 ms at the start and 350
        // left, it is set back to 250.
        shrinking.currentTime = startingMs - remainingMs.current
        begin()
      }, stepMs)
    }
    begin()
    return () => {
      clearTimeout(timer)
      shrinking.cancel()
      // A pause 100 ms into a step costs 100, and a late one at most the whole step. After the end
      // the last step is taken off a second time here, hence the floor of 0 below.
      const passedMs = Math.min(stepMs, performance.now() - stepStartMs)
      remainingMs.current = Math.max(0, remainingMs.current - passedMs)
      // Cancelling removes the animated scale, so the inline one must show where the bar stopped.
      showRemaining()
    }
  }, [isPaused, durationMs])

  return (
    <div className="ks-toast__progress" aria-hidden>
      <div ref={barRef} className="ks-toast__progress-bar" />
    </div>
  )
}
