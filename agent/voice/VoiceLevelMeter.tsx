/*
 * Draws a running recording as moving bars with the time spent and the time allowed, and lets the
 * user cancel or finish it. A timer polls `meter` and shifts each level into a window of fixed
 * length in React state, from which the bars are rendered. The component doesn't stop the
 * recording itself: the buttons and Escape only call back.
 */
import { Check, X } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import './voice.css'

const READ_INTERVAL_MS = 100
/**
 * At one reading per 100 ms, 20 bars show the last two seconds.
 */
const BAR_COUNT = 20
/**
 * Level 0 gives 2 px, 0.5 gives 9 px and 1 gives 16 px, so silence still leaves a visible bar.
 */
const [LOWEST_BAR_PX, HIGHEST_BAR_PX] = [2, 16]

interface VoiceLevelMeterProps {
  /**
   * In `VoiceRecorder`, a reading returns the peak since the previous one and resets it, so a
   * second reader would take levels away from this one.
   */
  meter: { read(): { level: number; elapsedMs: number } }
  maxSeconds: number
  onCancel: () => void
  onFinish: () => void
}

/** Stands where the composer's tools are, while it listens. */
export function VoiceLevelMeter({ meter, maxSeconds, onCancel, onFinish }: VoiceLevelMeterProps) {
  const { t } = useI18n()
  const [{ levels, elapsedMs }, setReading] = useState({ levels: Array<number>(BAR_COUNT).fill(0), elapsedMs: 0 })
  useEffect(() => {
    const timer = setInterval(() => {
      const { level, elapsedMs: elapsed } = meter.read()
      // One level leaves as one enters, which keeps the number of bars constant.
      setReading((last) => ({ levels: [...last.levels.slice(1), level], elapsedMs: elapsed }))
    }, READ_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [meter])
  // As an effect event it sees the latest `onCancel`, though the listener is attached only once.
  const cancelWithEscape = useEffectEvent((event: KeyboardEvent) => {
    // While an input method is composing, Escape belongs to the composition and must not end the
    // recording.
    if (event.key !== 'Escape' || isComposingKeyEvent(event)) return
    event.preventDefault()
    event.stopPropagation()
    onCancel()
  })
  // Capturing on the window comes before the handlers of inner elements, so a stopped Escape
  // doesn't reach them as well.
  useEffect(() => listen(window, 'keydown', cancelWithEscape, { capture: true }), [])
  return (
    <div className="voice-bar" role="group" aria-label={t('chartAgentVoice.bar.label')} data-voice="recording">
      <span className="voice-bar__dot" />
      <span className="voice-bar__levels" aria-hidden>
        {levels.map((level, index) => (
          <span key={index} style={{ height: Math.round(LOWEST_BAR_PX + level * (HIGHEST_BAR_PX - LOWEST_BAR_PX)) }} />
        ))}
      </span>
      <span className="sr-only">{t('chartAgentVoice.barHint')}</span>
      <span className="voice-bar__time">{[elapsedMs / SECOND_MS, maxSeconds].map(clockText).join(' / ')}</span>
      <IconButton
        icon={<Icon icon={X} />}
        aria-label={t('chartAgentVoice.bar.cancel')}
        aria-keyshortcuts="Escape"
        onClick={onCancel}
      />
      <IconButton
        variant="subtle"
        icon={<Icon icon={Check} />}
        aria-label={t('chartAgentVoice.bar.finish')}
        onClick={onFinish}
      />
    </div>
  )
}

/**
 * Fractions are cut off, not rounded: 65.9 seconds read "1:05".
 */
function clockText(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`
}
