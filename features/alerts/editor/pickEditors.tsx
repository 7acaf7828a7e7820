// The fields of one card. Each is named for screen readers with the card's label, since every card has the same ones.
import { useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { lineText, operatorText, signalText } from '#features/alerts/list/ruleTexts.ts'
import { VALUE_OPERATORS } from '#packages/core/alerts/Alert.ts'
import {
  ALERT_INDICATOR_SPECS,
  DEFAULT_MA_CROSS,
  DIVERGENCE_KINDS,
  type AlertIndicator,
} from '#packages/core/alerts/alertIndicators.ts'
import {
  conditionIndicator,
  linePeriod,
  PRICE_OPERATORS,
  STRATEGY_SIGNALS,
  validateIndicatorCondition,
  withPeriod,
  type AlertPick,
  type DivergenceConditionForm,
  type IndicatorConditionForm,
} from './conditionForms.ts'
import {
  ALERT_CONDITION_PRESETS,
  applyConditionPreset,
  CUSTOM_PRESET_ID,
  matchConditionPreset,
} from './conditionPresets.ts'

/**
 * Names put into the text of the cross presets. An indicator that isn't listed, such as MA, falls
 * back to the translated words for fast and slow.
 */
const CROSSING_LINES: Partial<Record<AlertIndicator, { fast: string; slow: string }>> = {
  MACD: { fast: 'DIF', slow: 'DEA' },
  KDJ: { fast: 'K', slow: 'D' },
}

/**
 * `onChange` receives the whole new pick, not the changed field, so the owner can simply replace
 * the old one.
 */
interface AlertPickEditorProps {
  picked: AlertPick
  prefix: string
  invalid: boolean
  onChange: (pick: AlertPick) => void
}

/**
 * Keeps no state for the pick: each field shows a value from `picked` and answers an edit with a
 * copy in which that one value is changed. The switch has no default, so a new type of pick needs
 * its own case here.
 */
export function AlertPickEditor({ picked, prefix, invalid, onChange }: AlertPickEditorProps) {
  const { t } = useI18n()
  switch (picked.type) {
    case 'indicator':
      return (
        <IndicatorConditionEditor
          condition={picked.condition}
          labelPrefix={prefix}
          invalid={invalid}
          onChange={(condition) => onChange({ ...picked, condition })}
        />
      )
    case 'price':
      return (
        <>
          <Choice
            prefix={prefix}
            label={t('panelExtras.alertCreate.labelTriggerMode')}
            values={PRICE_OPERATORS}
            labelOf={(operator) => operatorText(t, operator)}
            value={picked.operator}
            onChange={(operator) => onChange({ ...picked, operator })}
          />
          <NumberEntry
            prefix={prefix}
            label={t('panelExtras.alertCreate.labelPrice')}
            placeholder={t('panelExtras.alertCreate.placeholderValue')}
            invalid={invalid}
            value={picked.value}
            onChange={(value) => onChange({ ...picked, value })}
          />
        </>
      )
    // Only the number can be edited. The direction stays as it is in the pick, carried along by
    // the spread.
    case 'change':
      return (
        <NumberEntry
          prefix={prefix}
          label={t('panelExtras.alertCreate.labelChangePercent')}
          placeholder={t('panelExtras.alertCreate.changePlaceholder')}
          invalid={invalid}
          value={picked.value}
          onChange={(value) => onChange({ ...picked, value })}
        />
      )
    // `invalid` isn't passed on, because the signal is chosen from a fixed list and Choice has no
    // such mark.
    case 'strategy':
      return (
        <Choice
          prefix={prefix}
          label={t('panelExtras.alertCreate.labelStrategySignal')}
          values={STRATEGY_SIGNALS}
          labelOf={(signal) => signalText(t, signal)}
          value={picked.signal}
          onChange={(signal) => onChange({ ...picked, signal })}
        />
      )
  }
}

/**
 * `Form` narrows what is read, while `onChange` still accepts any indicator form, because choosing
 * a preset may turn one kind of condition into another.
 */
interface ConditionEditorProps<Form = IndicatorConditionForm> {
  condition: Form
  labelPrefix: string
  invalid: boolean
  onChange: (condition: IndicatorConditionForm) => void
}

/**
 * Shows the preset list first and then just the fields that the resulting condition needs. Whether
 * custom is chosen is worked out from the condition on mount, and after that only a choice from
 * the list changes it. A condition replaced from outside therefore doesn't update it.
 */
function IndicatorConditionEditor(props: ConditionEditorProps) {
  const { condition, labelPrefix: prefix, invalid, onChange } = props
  const { t } = useI18n()
  // Remembered, or the threshold's field would vanish at the 80 of somebody who is typing 80.5.
  const [isCustomChosen, setCustomChosen] = useState(() => matchConditionPreset(condition) === CUSTOM_PRESET_ID)
  // This return has to stay below the hooks, since React needs them called in the same order on
  // each render. It also leaves only conditions with an indicator for the `!` that follows.
  if (condition.kind === 'indicator_divergence') return <DivergenceKinds {...props} condition={condition} />

  const indicator = conditionIndicator(condition)!
  const { lines, defaultPeriod } = ALERT_INDICATOR_SPECS[indicator]
  // A cross has no `period` field, so an empty text stands in for it. The result serves the preset
  // texts and the list of lines.
  const period = linePeriod({ indicator, period: 'period' in condition ? condition.period : '' })
  // The remembered custom choice comes before matching. Without it, the list shows whichever
  // preset the condition equals at this moment, so editing only the RSI period leaves the preset
  // selected.
  const choice = isCustomChosen ? CUSTOM_PRESET_ID : matchConditionPreset(condition)
  // Validated only once the card is flagged, so that fields aren't marked while they are still
  // being filled in. The issue then tells which field to mark.
  const issue = invalid ? validateIndicatorCondition(condition) : undefined
  const { fast = t('panelExtras.alertCreate.line.fast'), slow = t('panelExtras.alertCreate.line.slow') } =
    CROSSING_LINES[indicator] ?? {}
  // Shared by the single period and the two of an MA cross. `usual` is only shown as the
  // placeholder and isn't written into the form. A cross issue marks both fields, because the
  // fault lies in how they relate: a fast 20 clashes with a blank slow one, which means 20.
  const periodEntry = (
    label: string,
    value: string,
    usual: number,
    change: (text: string) => IndicatorConditionForm,
  ) => (
    <NumberEntry
      prefix={prefix}
      label={label}
      placeholder={t('panelExtras.alertCreate.periodPlaceholder', { period: usual })}
      invalid={issue === 'period_invalid' || issue === 'cross_periods_invalid'}
      value={value}
      onChange={(text) => onChange(change(text))}
    />
  )
  // The line, operator and threshold appear only for a value condition under the custom choice.
  // With a preset they are already settled, and a comparison with the closing price has no
  // threshold. The line is offered only where there is more than one to choose from.
  return (
    <>
      <Choice
        isWide
        prefix={prefix}
        label={t('panelExtras.alertCreate.labelTriggerMode')}
        values={[...ALERT_CONDITION_PRESETS[indicator].map(({ id }) => id), CUSTOM_PRESET_ID]}
        labelOf={(id) =>
          id === CUSTOM_PRESET_ID
            ? t('panelExtras.alertCreate.presetCustom')
            : t(`panelExtras.alertCreate.preset.${id}`, { period, fast, slow, indicator })
        }
        value={choice}
        onChange={(id) => {
          // Has to follow the choice both ways: if it stayed true after a preset was picked, the
          // list would go on showing custom.
          setCustomChosen(id === CUSTOM_PRESET_ID)
          // For custom this may also blank the threshold, so that the condition stops equalling
          // the preset it came from.
          onChange(applyConditionPreset(condition, indicator, id))
        }}
      />
      {condition.kind === 'indicator_cross' && condition.pair === 'ma_fast_slow' && (
        <>
          {periodEntry(
            t('panelExtras.alertCreate.labelFastPeriod'),
            condition.fastPeriod,
            DEFAULT_MA_CROSS.fast,
            (fastPeriod) => ({ ...condition, fastPeriod }),
          )}
          {periodEntry(
            t('panelExtras.alertCreate.labelSlowPeriod'),
            condition.slowPeriod,
            DEFAULT_MA_CROSS.slow,
            (slowPeriod) => ({ ...condition, slowPeriod }),
          )}
        </>
      )}
      {'period' in condition &&
        defaultPeriod &&
        periodEntry(t('panelExtras.alertCreate.labelPeriod'), condition.period, defaultPeriod, (text) =>
          withPeriod(condition, text),
        )}
      {condition.kind === 'indicator' && choice === CUSTOM_PRESET_ID && (
        <>
          {lines(period).length > 1 && (
            <Choice
              prefix={prefix}
              label={t('panelExtras.alertCreate.labelLine')}
              values={lines(period)}
              labelOf={(line) => lineText(t, line)}
              value={condition.line}
              onChange={(line) => onChange({ ...condition, line })}
            />
          )}
          <Choice
            prefix={prefix}
            label={t('panelExtras.alertCreate.labelValueOperator')}
            values={VALUE_OPERATORS}
            labelOf={(operator) => operatorText(t, operator)}
            value={condition.operator}
            onChange={(operator) => onChange({ ...condition, operator })}
          />
          <NumberEntry
            isSigned
            prefix={prefix}
            label={t('panelExtras.alertCreate.labelThreshold')}
            placeholder={t('panelExtras.alertCreate.placeholderValue')}
            invalid={issue?.startsWith('threshold') ?? false}
            value={condition.threshold}
            onChange={(threshold) => onChange({ ...condition, threshold })}
          />
        </>
      )}
    </>
  )
}

/**
 * A group of checkboxes in which any number of kinds may be ticked, including none. `invalid`
 * marks all of them, as the flag is for the card and not for one box.
 */
function DivergenceKinds({ condition, labelPrefix, invalid, onChange }: ConditionEditorProps<DivergenceConditionForm>) {
  const { t } = useI18n()
  // Replaced and never changed in place. A newly ticked kind goes to the end, so the order is that
  // of ticking and not that of DIVERGENCE_KINDS.
  const { types } = condition
  const title = t('panelExtras.alertCreate.labelDivergenceTypes')
  // The group gets its name from `aria-label`, with the card's prefix, because the visible title
  // is a plain span that isn't tied to it.
  return (
    <div className="alert-card__kinds" role="group" aria-label={`${labelPrefix} ${title}`}>
      <span className="alert-field__label">{title}</span>
      {DIVERGENCE_KINDS.map((kind) => (
        <Checkbox
          key={kind}
          label={t(`panelExtras.alertCreate.divergenceKindLabel.${kind}`)}
          aria-invalid={invalid || undefined}
          checked={types.includes(kind)}
          onChange={({ target }) =>
            onChange({
              ...condition,
              types: target.checked ? [...types, kind] : types.filter((other) => other !== kind),
            })
          }
        />
      ))}
    </div>
  )
}

interface FieldProps {
  label: string
  prefix?: string
  isWide?: boolean
}

/**
 * The label element wraps the control, which ties the two together without an id. The prefix is in
 * the `sr-only` span, so "Card 1" and "Price" would be read as one name while only "Price" shows.
 * React leaves out an attribute that is undefined, so `data-wide` exists only on wide fields.
 */
export function Field({ label, prefix, isWide, children }: FieldProps & { children: ReactNode }) {
  return (
    <label className="alert-field" data-wide={isWide ? '' : undefined}>
      <span className="alert-field__label">
        {prefix && <span className="sr-only">{prefix} </span>}
        {label}
      </span>
      {children}
    </label>
  )
}

interface ChoiceProps<Value extends string> extends FieldProps {
  values: readonly Value[]
  labelOf: (value: Value) => string
  value: Value
  onChange: (value: Value) => void
}

/**
 * The DOM gives back a plain string. The cast to `Value` holds because the options are built from
 * `values` alone. What is left in `field` is passed to the label around it.
 */
export function Choice<Value extends string>({ values, labelOf, value, onChange, ...field }: ChoiceProps<Value>) {
  return (
    <Field {...field}>
      <Select
        fullWidth
        options={values.map((option) => ({ value: option, label: labelOf(option) }))}
        value={value}
        onChange={({ target }) => onChange(target.value as Value)}
      />
    </Field>
  )
}

interface NumberEntryProps extends FieldProps {
  value: string
  placeholder: string
  /**
   * Becomes `aria-invalid` only when true; otherwise the attribute is left out.
   */
  invalid: boolean
  /** A phone's keypad for decimals has no minus. */
  isSigned?: boolean
  /**
   * Passes on the text as typed, so an unfinished "80." isn't rewritten under the user's fingers.
   * Turning it into a number is left to the code that validates and matches.
   */
  onChange: (text: string) => void
}

/** A text field, because a number field hides what it cannot read, and a mistyped period would pass as the default. */
function NumberEntry({ value, placeholder, invalid, isSigned, onChange, ...field }: NumberEntryProps) {
  return (
    <Field {...field}>
      <Input
        fullWidth
        inputMode={isSigned ? 'text' : 'decimal'}
        autoComplete="off"
        placeholder={placeholder}
        aria-invalid={invalid || undefined}
        value={value}
        onChange={({ target }) => onChange(target.value)}
      />
    </Field>
  )
}
