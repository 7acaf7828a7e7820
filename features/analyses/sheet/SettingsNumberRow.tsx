import { Minus, Plus } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState, type MouseEvent, type PointerEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { NumberInput } from '#app/kit/form/field/NumberInput.tsx'
import { Slider } from '#app/kit/form/value/Slider.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { triggerHaptic } from '#app/platform/phone/triggerHaptic.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { SettingsRow, type RowTexts } from './controls.tsx'

const HOLD_REPEAT_DELAY_MS = 420
const HOLD_REPEAT_INTERVAL_MS = 70

interface NumberProps extends RowTexts {
  value: number
  min: number
  max: number
  step?: number
  /** What a field that is left empty goes back to. The number that was there before when absent. */
  initial?: number
  /** Stands after the number, such as "%". */
  unit?: string
  /** Replaces the number and its unit in a stepper or beside a slider. */
  formatValue?: (value: number) => string
  /** The desktop shows a slider in place of a field. */
  slider?: boolean
  /** A sheet shows a field too, where a stepper would take too long. */
  typed?: boolean
  onChange: (value: number) => void
}

/** A field or a slider on the desktop, a stepper or a field in a sheet. */
export function SettingsNumberRow(props: NumberProps) {
  const { label, hint, value, min, max, step = 1, unit = '', formatValue, onChange } = props
  const isTouch = useUsesSheets()
  const valueText = formatValue?.(value) ?? value + unit
  if (isTouch && props.typed) return <TypedRow {...props} />
  const slider = <Slider aria-label={label} {...{ value, min, max, step, onChange }} valueText={valueText} />
  return (
    <SettingsRow label={label} hint={hint}>
      {isTouch ? <Stepper {...props} valueText={valueText} /> : props.slider ? slider : <NumberField {...props} />}
    </SettingsRow>
  )
}

/** A number in range applies at once. Other text stays until the field is left, so that 120 can be typed where the least is 3. */
function NumberField({ label, value, min, max, step = 1, initial, unit, onChange }: NumberProps) {
  return (
    <span className="analysis-form__number">
      <NumberInput
        size="sm"
        fullWidth
        aria-label={label}
        suffix={unit}
        {...{ value, min, max, step }}
        onType={(number) => number !== null && number >= min && number <= max && onChange(number)}
        onSettle={(number) => isFiniteNumber(number ?? initial) && onChange(clamp(number ?? initial!, min, max))}
      />
    </span>
  )
}

/** Refuses what is out of range, since a keyboard may hide the number that would take its place. */
function TypedRow({ label, hint, value, min, max, step = 1, unit, onChange }: NumberProps) {
  const { t } = useI18n()
  const [isRefused, setRefused] = useState(false)
  function type(number: number | null): void {
    const isInRange = number !== null && number >= min && number <= max
    setRefused(number !== null && !isInRange)
    if (isInRange) onChange(number)
  }

  return (
    <>
      <SettingsRow label={label} hint={hint}>
        <span className="analysis-form__number">
          <NumberInput
            fullWidth
            aria-label={label}
            aria-invalid={isRefused}
            suffix={unit}
            {...{ value, min, max, step }}
            onType={type}
            onSettle={() => setRefused(false)}
          />
        </span>
      </SettingsRow>
      {isRefused && <ErrorLine>{t('chartUi.indicator.paramRangeError', { min, max })}</ErrorLine>}
    </>
  )
}

function Stepper({ label, value, valueText, min, max, step = 1, onChange }: NumberProps & { valueText: string }) {
  const { t } = useI18n()
  // Repeats may come faster than the row renders, so they count from here.
  const latest = useRef({ value, onChange })
  const stopHolding = useRef<Release>(undefined)
  useLayoutEffect(() => void (latest.current = { value, onChange }))
  useEffect(() => () => stopHolding.current?.(), [])

  function stepBy(delta: number): boolean {
    const next = clamp(roundTo(latest.current.value + delta, 3), min, max)
    if (next === latest.current.value) return false
    latest.current.value = next
    latest.current.onChange(next)
    return true
  }

  function hold(event: PointerEvent, delta: number): void {
    stopHolding.current?.()
    if (event.button > 0 || !stepBy(delta)) return
    triggerHaptic('tap')
    const timer = new Timer()
    const stop = () => stopHolding.current?.()
    const repeat = () => (stepBy(delta) ? timer.start(HOLD_REPEAT_INTERVAL_MS, repeat) : stop())
    timer.start(HOLD_REPEAT_DELAY_MS, repeat)
    stopHolding.current = releaseAll(listen(window, 'pointerup', stop), listen(window, 'pointercancel', stop), () =>
      timer.clear(),
    )
  }

  const handlersOf = (delta: number) => ({
    onPointerDown: (event: PointerEvent) => hold(event, delta),
    // A click without detail comes from the keyboard. Any other follows a press, which has stepped already.
    onClick: (event: MouseEvent) => event.detail === 0 && stepBy(delta),
    onContextMenu: (event: MouseEvent) => event.preventDefault(),
  })
  return (
    <span className="analysis-form__stepper" role="group" aria-label={label}>
      <IconButton
        size="lg"
        icon={<Icon icon={Minus} />}
        aria-label={t('shellUi.indicatorSettings.stepperDecrease')}
        disabled={value <= min}
        {...handlersOf(-step)}
      />
      <output>{valueText}</output>
      <IconButton
        size="lg"
        icon={<Icon icon={Plus} />}
        aria-label={t('shellUi.indicatorSettings.stepperIncrease')}
        disabled={value >= max}
        {...handlersOf(step)}
      />
    </span>
  )
}
