import { useEffect, useEffectEvent } from 'react'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import type { VoiceState } from './VoiceRecorder.ts'

/** A longer press is a hand that rests on the key. */
const LONGEST_TAP_MS = 300
const KEY = 'ControlLeft'
const TEXT_FIELD = 'input, textarea, [contenteditable]'

interface VoiceTapOptions {
  enabled: boolean
  panel: Element | null
  input: HTMLTextAreaElement | null
  voice: { state: VoiceState; start: () => void; finish: () => void }
}

/** A short tap of the left Control key alone begins a spoken question, and the next one ends it. */
export function useVoiceTapToggle({ enabled, panel, input, voice }: VoiceTapOptions): void {
  /** While a dialog is open or another field has the focus, the key belongs to that. */
  const isSuppressed = useEffectEvent(() => {
    const focused = document.activeElement
    const writesElsewhere = focused !== input && focused?.matches(TEXT_FIELD) === true
    return !enabled || !panel?.checkVisibility() || dialogStack.getState().stack.length > 0 || writesElsewhere
  })
  const toggle = useEffectEvent(() => {
    const { state, start, finish } = voice
    if (state === 'recording') finish()
    else if (state === 'idle' || state === 'error') {
      start()
      input?.focus({ preventScroll: true })
    }
  })
  useEffect(() => {
    let pressedAt: number | undefined
    const forget = () => void (pressedAt = undefined)
    const onKeyDown = (event: KeyboardEvent) => {
      const { code, repeat, shiftKey, altKey, metaKey, timeStamp } = event
      const isTap = code === KEY && !repeat && !shiftKey && !altKey && !metaKey && !isComposingKeyEvent(event)
      pressedAt = isTap && !isSuppressed() ? timeStamp : undefined
    }
    const onKeyUp = ({ code, timeStamp }: KeyboardEvent) => {
      if (code !== KEY) return
      const isShort = pressedAt !== undefined && timeStamp - pressedAt < LONGEST_TAP_MS
      forget()
      if (isShort && !isSuppressed()) toggle()
    }
    const first = { capture: true, passive: true }
    return releaseAll(
      listen(window, 'keydown', onKeyDown, first),
      listen(window, 'keyup', onKeyUp, first),
      ...['mousedown', 'pointerdown', 'wheel', 'compositionstart', 'blur'].map((type) =>
        listen(window, type, forget, first),
      ),
    )
  }, [])
}
