/*
 * Holds the number inputs of the condition form: `ScreenValueEditor` for a plain value, a range or
 * a percentile, and `DaysInput` for a count of trading days. Both are controlled by the form that
 * `ScreenConditionEditor` keeps, and pass on what is typed as text. Checking is left to
 * `screenInputError`, whose findings appear only once `showsErrors` is set.
 */
import { OPERATOR_SYMBOLS } from '#agent/screener/screenChips.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { SCREEN_LIMITS, type ScreenOperator } from '#packages/core/screen/ScreenSpec.ts'
import { RANK_OPERATORS, screenInputError, VALUE_OPERATORS, type ScreenForm } from './screenForm.ts'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

export interface FormEditing {
  form: ScreenForm
  /**
   * Takes only the parts that change; the rest of the form stays.
   */
  update: (changes: Partial<ScreenForm>) => void
  /** After the first try to apply the form. */
  showsErrors: boolean
}

/** A number to compare with, a range, or a place among the others. */
export function ScreenValueEditor({ form, update, showsErrors, unit }: FormEditing & { unit?: string | undefined }) {
  const { t } = useI18n()
  // In the industry and market modes the number is a percentile within that group, so operators,
  // suffix and check all change with the mode.
  const isRank = form.mode !== 'value'
  const operators = isRank ? RANK_OPERATORS : VALUE_OPERATORS
  // An operator that the present mode lacks is shown as `>=`. `form.op` itself is not touched, so
  // switching back to the former mode brings the earlier choice back.
  const op = operators.includes(form.op) ? form.op : '>='
  // The check returns a message key, which is translated here; undefined means there is nothing to
  // show.
  const errorOf = (text: string) => {
    const error = showsErrors ? screenInputError(text, isRank ? 'percentile' : 'value') : undefined
    return error && t(error)
  }
  // Asked only when both ends are valid numbers, so an unfinished input gets its own message
  // first. From 20 to 5 is upside down; from 5 to 5 is not.
  const isUpsideDown =
    !screenInputError(form.low, 'value') &&
    !screenInputError(form.high, 'value') &&
    typedNumber(form.low) > typedNumber(form.high)
  // One input for any of the three texts. `label` is a message key, and a caller can replace the
  // field's own error, as the low end does for a range that is upside down. The high end takes no
  // focus, since it appears together with the low end, which should have it.
  const number = (field: 'value' | 'low' | 'high', label: string, error = errorOf(form[field])) => (
    <Input
      fullWidth
      inputMode="decimal"
      autoFocus={field !== 'high'}
      aria-label={t(label)}
      suffix={isRank ? t('chartAgentScreen.editor.percentile') : unit}
      value={form[field]}
      error={error}
      onChange={(event) => update({ [field]: event.target.value })}
    />
  )
  return (
    <>
      <Segmented
        fullWidth
        aria-label={t('chartAgentScreen.editor.modeAria')}
        options={(['value', 'industry', 'market'] as const).map((mode) => ({
          value: mode,
          label: t(`chartAgentScreen.editor.mode.${mode}`),
        }))}
        value={form.mode}
        onChange={(mode) => update({ mode })}
      />
      <div className="screen-editor__values">
        <Select
          aria-label={t('chartAgentScreen.editor.operator')}
          options={operators.map((operator) => ({
            value: operator,
            label:
              operator === 'between' ? t('chartAgentScreen.editor.between') : (OPERATOR_SYMBOLS[operator] ?? operator),
          }))}
          value={op}
          onChange={(event) => update({ op: event.target.value as ScreenOperator })}
        />
        {op === 'between' && !isRank ? (
          <>
            {number(
              'low',
              'chartAgentScreen.editor.low',
              showsErrors && isUpsideDown ? t('chartAgentScreen.editor.invalid.range') : errorOf(form.low),
            )}
            {number('high', 'chartAgentScreen.editor.high')}
          </>
        ) : (
          number('value', isRank ? 'chartAgentScreen.editor.percentile' : 'chartAgentScreen.editor.value')
        )}
      </div>
    </>
  )
}

export function DaysInput({ form, update, showsErrors }: FormEditing) {
  const { t } = useI18n()
  // Days have their own check, and the message may name the upper limit, which is passed along
  // below.
  const error = showsErrors ? screenInputError(form.value, 'days') : undefined
  return (
    <Input
      fullWidth
      autoFocus
      inputMode="numeric"
      label={t('chartAgentScreen.editor.excludeNewDays')}
      suffix={t('chartAgentScreen.editor.tradingDays')}
      value={form.value}
      error={error && t(error, { max: SCREEN_LIMITS.days })}
      onChange={(event) => update({ value: event.target.value })}
    />
  )
}
