// One row for each kind of chart setting. Each writes its own field of the workspace.
import { useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Switch } from '#app/kit/form/choice/Switch.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { CHART_NUMBER_LIMITS, type ChartSettings, type NumberLimits } from '#packages/core/chart/ChartSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { CHART_SETTING_LABELS, type LabelledChartSetting } from './chartSettingLabels.ts'
import { firstFixedSize } from './firstFixedSize.ts'
import './chartSettings.css'
import { typedNumber } from '#packages/core/numbers/parseTypedNumber.ts'

/**
 * The labelled fields whose type fits `Value`. Each other field maps to `never`, which drops out
 * of the union, so a number field cannot be passed to `FlagSetting`.
 */
type FieldOf<Value> = {
  [Field in LabelledChartSetting]: ChartSettings[Field] extends Value ? Field : never
}[LabelledChartSetting]

interface RowTexts {
  labelKey: string
  descriptionKey?: string
}

/**
 * The setting rows below take their label from `CHART_SETTING_LABELS`, so callers cannot pass one.
 */
type SettingTexts = Omit<RowTexts, 'labelKey'>

interface SwitchRowProps extends RowTexts {
  ariaKey?: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}

interface SelectRowProps<Value extends string> extends RowTexts {
  /** The message key of each value. */
  options: Record<Value, string>
  value: Value
  onChange: (value: Value) => void
}

function useChartSetting<Field extends keyof ChartSettings>(field: Field) {
  // Subscribes to this one field, so a change to another setting does not by itself render the row
  // again.
  const value = useAppStore((state) => state.chartSettings[field])
  const write = (next: ChartSettings[Field]) => {
    const choice: Partial<ChartSettings> = { [field]: next }
    // `firstFixedSize` has to run before the update, as it works out the size from the mode that
    // is still stored. If the Renko size is still the default, going from percent to fixed at a
    // close of 200 and 1 percent stores a size of 2 along with the mode. `choice` is spread last,
    // so the value just chosen wins.
    useAppStore.getState().updateChartSettings({ ...firstFixedSize(choice), ...choice })
  }
  return [value, write] as const
}

export function SwitchRow({ labelKey, descriptionKey, ariaKey = labelKey, isOn, onChange }: SwitchRowProps) {
  useI18n()
  return (
    <SettingItem label={t(labelKey)} description={descriptionKey && t(descriptionKey)}>
      <Switch aria-label={t(ariaKey)} checked={isOn} onChange={(event) => onChange(event.target.checked)} />
    </SettingItem>
  )
}

/**
 * The options appear in the key order of `options`. The cast on change holds because each option's
 * value is one of those keys.
 */
export function SelectRow<Value extends string>({
  labelKey,
  descriptionKey,
  options,
  value,
  onChange,
}: SelectRowProps<Value>) {
  useI18n()
  return (
    <SettingItem label={t(labelKey)} description={descriptionKey && t(descriptionKey)}>
      <Select
        aria-label={t(labelKey)}
        options={Object.entries<string>(options).map(([option, key]) => ({ value: option, label: t(key) }))}
        value={value}
        onChange={(event) => onChange(event.target.value as Value)}
      />
    </SettingItem>
  )
}

export function FlagSetting({ field, ...texts }: SettingTexts & { field: FieldOf<boolean>; ariaKey?: string }) {
  const [isOn, write] = useChartSetting(field)
  return <SwitchRow {...texts} labelKey={CHART_SETTING_LABELS[field]} isOn={isOn} onChange={write} />
}

/**
 * `options` must name a text for each value that the field can take, so a value added to the
 * setting's type fails to compile at the callers until it has one.
 */
export function ChoiceSetting<Field extends FieldOf<string>>({
  field,
  ...row
}: SettingTexts & { field: Field; options: Record<ChartSettings[Field], string> }) {
  const [value, write] = useChartSetting(field)
  return <SelectRow {...row} labelKey={CHART_SETTING_LABELS[field]} value={value} onChange={write} />
}

/** The number is taken on Enter or when the field is left, so that the "25" on the way to "250" is never stored. */
export function NumberSetting({ field, descriptionKey }: SettingTexts & { field: keyof typeof CHART_NUMBER_LIMITS }) {
  useI18n()
  const label = t(CHART_SETTING_LABELS[field])
  const [value, write] = useChartSetting(field)
  const [draft, setDraft] = useState<{ text: string; isRefused: boolean }>()
  const limits: NumberLimits = CHART_NUMBER_LIMITS[field]
  const commit = () => {
    // Enter clears an accepted draft, so the blur that follows finds none and writes nothing. A
    // field that was only visited is not written either.
    if (!draft) return
    const number = typedNumber(draft.text)
    // The refused text stays in the field beside its message, and the stored value is left alone
    // until a later commit passes.
    if (!isWithin(number, limits)) return setDraft({ ...draft, isRefused: true })
    write(number)
    setDraft(undefined)
  }
  return (
    <SettingItem label={label} description={descriptionKey && t(descriptionKey)}>
      <span className="number-setting">
        <Input
          aria-label={label}
          inputMode={limits.isWhole ? 'numeric' : 'decimal'}
          value={draft?.text ?? value}
          error={draft?.isRefused && describeLimits(limits)}
          onChange={(event) => setDraft({ text: event.target.value, isRefused: false })}
          onBlur={commit}
          onKeyDown={(event) => event.key === 'Enter' && commit()}
        />
      </span>
    </SettingItem>
  )
}

/**
 * Both limits are inclusive, and NaN fails the first comparison. Without a maximum the largest
 * safe integer is the bound.
 */
function isWithin(number: number, { min, max = Number.MAX_SAFE_INTEGER, isWhole }: NumberLimits): boolean {
  return number >= min && number <= max && (!isWhole || Number.isInteger(number))
}

function describeLimits({ min, max, isWhole }: NumberLimits): string {
  // `Number.MIN_VALUE` is the smallest number above zero, so as a minimum it admits any positive
  // number and would be unreadable in a message.
  if (min === Number.MIN_VALUE) return t('settings.chart.enterPositive')
  if (max === undefined) return t(isWhole ? 'settings.chart.enterWholeFrom' : 'settings.chart.enterFrom', { min })
  return t(isWhole ? 'settings.chart.enterWholeBetween' : 'settings.chart.enterBetween', { min, max })
}
