/*
 * Implements the slider check as one accessible element that is moved by pointer or by keyboard.
 * Pointer positions are mapped to values from 0 to 300, and both ways of moving meet in
 * `releaseAt`, which either resets the handle or locks it and reports to the parent. The value and
 * the phase sit in one state object, so they change together. A new challenge id remounts the
 * component and thereby discards both.
 */
import { ArrowRight, Check } from 'lucide-react'
import { useState, type CSSProperties, type KeyboardEvent, type PointerEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { clamp } from '#packages/core/math/clamp.ts'
import type { SliderChallenge } from '#packages/core/wire/accounts.ts'
import './RegistrationSlider.css'

const SLIDER_MAX = 300
/**
 * Reaching 95 % of the track is enough (285 of 300), so the handle need not touch the very end.
 */
const SLIDER_PASS_VALUE = 285
const KEY_STEP = 50
/** From the track's end to the middle of the handle at rest: 4 px of inset and half of the handle's 40. */
const HANDLE_REACH_PX = 24

/**
 * The results may leave the range, such as 250 + 50 + 50; `pressKey` clamps them before use.
 */
const KEY_MOVES = new Map<string, (value: number) => number>([
  ['ArrowRight', (value) => value + KEY_STEP],
  ['ArrowUp', (value) => value + KEY_STEP],
  ['ArrowLeft', (value) => value - KEY_STEP],
  ['ArrowDown', (value) => value - KEY_STEP],
  ['Home', () => 0],
  ['End', () => SLIDER_MAX],
])

interface RegistrationSliderProps {
  challenge: SliderChallenge
  disabled: boolean
  onConfirm: (x: number) => void
}

type Phase = 'idle' | 'dragging' | 'failed' | 'solved'

/** The check that is passed by sliding a handle to the end. Each challenge starts it anew. */
export function RegistrationSlider(props: RegistrationSliderProps) {
  // Without the key, a solved or failed phase would carry over to the next challenge.
  return <Slider key={props.challenge.captchaId} {...props} />
}

function Slider({ challenge, disabled, onConfirm }: RegistrationSliderProps) {
  const { t } = useI18n()
  const [{ value, phase }, setState] = useState<{ value: number; phase: Phase }>({ value: 0, phase: 'idle' })
  const isLocked = disabled || phase === 'solved'
  const prompt = challenge.challenge || t('configUi.auth.sliderDefaultChallenge')
  const label =
    phase === 'solved' ? t('configUi.auth.sliderSolved') : phase === 'failed' ? t('configUi.auth.sliderFailed') : prompt

  function releaseAt(reached: number): void {
    // Falling short sends the handle back to 0, and the label shows the failure until the next
    // press or move.
    if (reached < SLIDER_PASS_VALUE) return setState({ value: 0, phase: 'failed' })
    setState({ value: SLIDER_MAX, phase: 'solved' })
    // Reports the end value and not the point of release: letting go at 290 still confirms 300.
    onConfirm(SLIDER_MAX)
  }

  function press(event: PointerEvent<HTMLElement>): void {
    if (isLocked || event.button !== 0) return
    // With the pointer captured, moves and the release still arrive here after the finger or mouse
    // has left the track. Otherwise a release outside would leave the phase at 'dragging'.
    event.currentTarget.setPointerCapture(event.pointerId)
    setState({ value: valueAt(event), phase: 'dragging' })
  }

  function pressKey(event: KeyboardEvent): void {
    const move = KEY_MOVES.get(event.key)
    if (isLocked || !move) return
    // Keeps arrows, Home and End from scrolling the page. Keys without a move have returned above,
    // so Tab still leaves the slider.
    event.preventDefault()
    const reached = clamp(move(value), 0, SLIDER_MAX)
    // From 0, the right arrow gives 50, 100 and so on up to 250, and the sixth press reaches 300
    // and passes. Below the limit the handle just rests, so the keyboard never causes a 'failed'
    // phase.
    if (reached >= SLIDER_PASS_VALUE) releaseAt(reached)
    else setState({ value: reached, phase: 'idle' })
  }

  // A pointer that goes up without having started a drag, such as one pressed while locked, is
  // ignored.
  const lift = (event: PointerEvent<HTMLElement>) => phase === 'dragging' && releaseAt(valueAt(event))
  return (
    <div
      className="auth-slider"
      data-phase={phase}
      style={{ '--share': value / SLIDER_MAX } as CSSProperties}
      role="slider"
      aria-label={t('configUi.common.securityCheck')}
      aria-valuemin={0}
      aria-valuemax={SLIDER_MAX}
      aria-valuenow={value}
      aria-valuetext={label}
      aria-disabled={disabled}
      tabIndex={disabled ? -1 : 0}
      onPointerDown={press}
      onPointerMove={(event) => phase === 'dragging' && setState({ value: valueAt(event), phase })}
      onPointerUp={lift}
      onPointerCancel={lift}
      onKeyDown={pressKey}
    >
      <span className="auth-slider__fill" />
      <span className="auth-slider__label">{label}</span>
      <span className="auth-slider__handle">
        <Icon icon={phase === 'solved' ? Check : ArrowRight} />
      </span>
    </div>
  )
}

function valueAt({ currentTarget, clientX }: PointerEvent<HTMLElement>): number {
  const { left, width } = currentTarget.getBoundingClientRect()
  // The middle of the handle travels the track's width less 24 px at each end. On a track of 348
  // px that leaves 300 px, so a pointer 174 px from the left gives (174 - 24) / 300 * 300 = 150.
  // The minimum of 1 avoids dividing by zero on a very narrow or hidden track.
  const travelPx = Math.max(1, width - 2 * HANDLE_REACH_PX)
  return clamp(Math.round(((clientX - left - HANDLE_REACH_PX) / travelPx) * SLIDER_MAX), 0, SLIDER_MAX)
}
