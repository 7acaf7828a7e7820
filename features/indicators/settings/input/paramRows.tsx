// The rows of the parameters that the catalogue describes.
import { Info, Minus, Plus, X } from 'lucide-react'
import { useState, type ChangeEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Slider } from '#app/kit/form/value/Slider.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { decimalsOf, snapToGrid } from '#chart/indicators/engine/normalizeIndicatorParams.ts'
import { translateWording } from '#features/indicators/settings/texts/translateWording.ts'
import type { IndicatorParamMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { readNumber, suggestPeriod } from './paramRules.ts'

/** What the user has typed into a field. It counts only while the value is the one that it left behind. */
interface Typed {
  /**
   * Absent after a field has been left with an invalid text: the entry then carries just the
   * message, and the field shows the formatted value.
   */
  text?: string
  issue?: 'out-of-range' | 'reverted'
  value: number
}

interface RowProps<Value> {
  meta: IndicatorParamMeta
  value: Value
  onChange: (value: Value) => void
}

/**
 * One number with three ways to edit it: typing, the step buttons and the slider. All three pass
 * through snapToGrid before onChange, so they follow the same step rule.
 */
export function NumberRow({ meta, value, onChange }: RowProps<number>) {
  const { t } = useI18n()
  const { min, max, step, unit } = meta
  const label = translateWording(meta.label, t)
  // The hook works on a list, so the single value becomes a list of one and the index is ignored.
  // The fresh array on each render does no harm, since the hook compares its elements.
  const fields = useNumberFields(meta, [value], (_, next) => onChange(next))
  // Adding steps can leave a floating-point remainder: 0.2 + 1 * 0.1 gives 0.30000000000000004, so
  // the sum is snapped. The buttons are disabled once the value has reached the limit on their
  // side.
  const stepBy = (steps: number) => onChange(snapToGrid(value + steps * step, meta))
  return (
    <div className="indicator-param">
      <div className="indicator-param__line">
        <ParamLabel meta={meta} />
        {unit && <span className="indicator-param__unit">{translateWording(unit, t)}</span>}
        <IconButton
          size="sm"
          icon={<Icon icon={Minus} size="sm" />}
          aria-label={t('chartUi.indicator.decreaseAria', { label })}
          disabled={value <= min}
          onClick={() => stepBy(-1)}
        />
        <Input {...fields.propsAt(0)} aria-label={label} />
        <IconButton
          size="sm"
          icon={<Icon icon={Plus} size="sm" />}
          aria-label={t('chartUi.indicator.increaseAria', { label })}
          disabled={value >= max}
          onClick={() => stepBy(1)}
        />
      </div>
      <Slider
        {...{ value, min, max, step }}
        aria-label={t('chartUi.indicator.sliderAria', { label })}
        data-sheet-no-drag
        onChange={(next) => onChange(snapToGrid(next, meta))}
      />
      {fields.alert}
    </div>
  )
}

/**
 * Shows one field for each period and a button that adds another. The edits use with, toSpliced
 * and spreading, which return new arrays and leave the one in the props unchanged.
 */
export function PeriodListRow({
  meta,
  value: periods,
  onChange,
  availableBars,
}: RowProps<number[]> & { availableBars: number }) {
  const { t } = useI18n()
  const label = translateWording(meta.label, t)
  // Math.trunc cuts fractions before the range check: '14.7' counts as 14, and '0.9' becomes 0,
  // which a minimum of 1 rejects.
  const fields = useNumberFields(meta, periods, (index, period) => onChange(periods.with(index, period)), Math.trunc)
  // May be undefined, in which case a click on the add button does nothing.
  const next = suggestPeriod(periods, meta.max)
  // With no bars at hand there is nothing to compare, so no warning appears. With 300 bars and the
  // periods 20, 300 and 500, just 500 is named. The note is a hint: the period stays applied.
  const tooLong = availableBars > 0 ? periods.filter((period) => period > availableBars) : []
  // The remove button is missing when one period is left, so the list cannot be emptied here.
  return (
    <div className="indicator-param">
      <div className="indicator-param__line">
        <ParamLabel meta={meta} />
      </div>
      <div className="indicator-param__periods">
        {periods.map((_, index) => (
          <Input
            key={index}
            {...fields.propsAt(index)}
            aria-label={t('chartUi.indicator.periodIndexAria', { label, index: index + 1 })}
            suffix={
              periods.length > 1 && (
                <IconButton
                  size="xs"
                  icon={<Icon icon={X} size="sm" />}
                  aria-label={t('chartUi.indicator.removePeriodAria')}
                  onClick={() => onChange(periods.toSpliced(index, 1))}
                />
              )
            }
          />
        ))}
        <Tooltip content={t('chartUi.indicator.addPeriodHint')}>
          <IconButton
            size="sm"
            icon={<Icon icon={Plus} size="sm" />}
            aria-label={t('chartUi.indicator.addPeriodAria')}
            onClick={() => next !== undefined && onChange([...periods, next])}
          />
        </Tooltip>
      </div>
      {fields.alert}
      {tooLong.length > 0 && (
        <p className="indicator-settings__note" role="status">
          {t('chartUi.indicator.periodInsufficientData', {
            bars: availableBars,
            periods: tooLong.join(t('configUi.common.listSeparator')),
          })}
        </p>
      )}
    </div>
  )
}

function ParamLabel({ meta: { label, description } }: { meta: IndicatorParamMeta }) {
  const { t } = useI18n()
  // Without a description there is no hint and no icon. With one, the icon can take the focus, so
  // the tooltip's text can be reached by keyboard too.
  const hint = description && translateWording(description, t)
  return (
    <span className="indicator-param__label">
      <span>{translateWording(label, t)}</span>
      {hint && (
        <Tooltip content={hint}>
          <span className="indicator-param__info" role="img" aria-label={hint} tabIndex={0}>
            <Icon icon={Info} size="sm" />
          </span>
        </Tooltip>
      )}
    </span>
  )
}

/**
 * The fields of one row, and its one message. A valid text is applied at once and stays as typed; any other is never
 * applied. Leaving a field, or a change from elsewhere, shows the value again.
 */
function useNumberFields(
  meta: IndicatorParamMeta,
  values: readonly number[],
  apply: (index: number, value: number) => void,
  cut = (value: number) => value,
) {
  const { t } = useI18n()
  const { min, max } = meta
  // Keyed by the field's index, so several fields of one row can hold typed text at the same time.
  const [typed, setTyped] = useState<Record<number, Typed | undefined>>({})
  // Cleared entries are undefined and are skipped. If a period is removed and a different value
  // moves under a typed text, the values no longer match and the text counts as overtaken.
  const isOvertaken = ([index, entry]: [string, Typed | undefined]) => entry && entry.value !== values[Number(index)]
  // Done during render so that outdated text is not painted first. One overtaken field clears the
  // whole row, and the empty record ends the repetition.
  if (Object.entries(typed).some(isOvertaken)) setTyped({})

  // Shows as many decimals as the parameter's metadata calls for: with two, 2.5 appears as 2.50.
  const format = (index: number) => values[index]!.toFixed(decimalsOf(meta))
  const note = (index: number, entry: Typed | undefined) => setTyped({ ...typed, [index]: entry })

  function validValueOf(text: string): number | undefined {
    // Unreadable text becomes NaN, for which both comparisons below are false, so the range check
    // rejects it as well.
    const value = cut(readNumber(text) ?? NaN)
    // Both limits are allowed values. The range is tested before snapping, so a number outside it
    // is refused rather than pulled to the nearest limit.
    return value >= min && value <= max ? snapToGrid(value, meta) : undefined
  }

  function type(index: number, text: string): void {
    const value = validValueOf(text)
    // An empty field gets no message while the user is still typing, since a new number may be
    // about to follow.
    const issue = value === undefined && text.trim() ? 'out-of-range' : undefined
    // The entry must hold the value that the row will have after this event. If 14 is current and
    // '20' is typed, it records 20; with 14 it would be overtaken as soon as 20 arrived, and the
    // text would vanish. For invalid text the current value is the right one, as nothing is
    // applied.
    note(index, { text, issue, value: value ?? values[index]! })
    if (value !== undefined) apply(index, value)
  }

  function leave(index: number): void {
    const text = typed[index]?.text
    // No text means that the field is untouched or was already reverted; returning here keeps the
    // message of a reverted field when it is left again.
    if (text === undefined) return
    // Valid text was applied while typing, so its entry can go and the formatted value returns.
    // After invalid text the value returns too, but the entry stays without text to explain why.
    note(index, validValueOf(text) === undefined ? { issue: 'reverted', value: values[index]! } : undefined)
  }

  // The first field with an issue supplies the row's message. Without one the index is -1 and
  // alert is false, which React renders as nothing.
  const faulty = values.findIndex((_, index) => typed[index]?.issue)
  return {
    propsAt: (index: number) => ({
      size: 'sm' as const,
      className: 'indicator-param__field',
      // The numeric keyboards have no minus.
      inputMode: min < 0 ? undefined : ('decimal' as const),
      value: typed[index]?.text ?? format(index),
      'aria-invalid': typed[index]?.issue ? true : undefined,
      onChange: (event: ChangeEvent<HTMLInputElement>) => type(index, event.target.value),
      onBlur: () => leave(index),
    }),
    alert: faulty >= 0 && (
      <ErrorLine>
        {typed[faulty]!.issue === 'reverted'
          ? t('chartUi.indicator.paramRangeReverted', { min, max, value: format(faulty) })
          : t('chartUi.indicator.paramRangeError', { min, max })}
      </ErrorLine>
    ),
  }
}
