/*
 * Lets the user set the range, direction and trading figures of a backtest, and stores them only
 * when all are valid. The dialog edits copies: the form's values and the chosen range start from
 * the store and the captured request, and Cancel drops them. Confirming checks everything, writes
 * the settings, then the window, and calls `onConfirm` last, so a run started there already reads
 * the new values.
 */
import { useId, useState, type ReactNode, type SyntheticEvent } from 'react'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Select } from '#app/kit/form/field/Select.tsx'
import { DEFAULT_BACKTEST_CONFIG, type BacktestRange } from '#pine/backtest/BacktestConfig.ts'
import {
  BACKTEST_RANGE_LABELS,
  backtestRangeOptionsForTimeframe,
  getDefaultCustomDates,
  isValidCustomRange,
  calcPresetRangeDates,
  type WindowDates,
} from '#pine/backtest/backtestRanges.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { captureRunRequest, windowOf, type RunRequest } from '#scripts/studio/run/RunRequest.ts'
import {
  formOf,
  isValidField,
  NUMBER_FIELD_NAMES,
  NUMBER_FIELDS,
  settingsOf,
  type NumberField,
  type SettingsForm,
} from './settingsForm.ts'
import './RunConfigDialog.css'

/**
 * The keys are the values that get stored, and their order here is the order of the list.
 */
const DIRECTION_KEYS = {
  both: 'scriptStudio.common.longShort',
  long_only: 'scriptStudio.common.longOnly',
  short_only: 'scriptStudio.common.shortOnly',
}

/**
 * The first choice leaves the timing to the script, and the others override it.
 */
const FILL_TIMING_KEYS = {
  '': 'scriptStudio.runConfig.asScript',
  open: 'scriptStudio.runConfig.fillOnOpen',
  close: 'scriptStudio.runConfig.fillOnClose',
}

/**
 * The dates are kept whatever the range is, so switching to a preset and back to "Custom" loses
 * nothing that was typed.
 */
type RangeChoice = WindowDates & { range: BacktestRange }

interface RunConfigDialogProps {
  confirmText: string
  /** The settings have been stored by then. */
  onConfirm: () => void
  /**
   * Confirming doesn't call this, so the owner has to close the dialog in `onConfirm` itself.
   */
  onClose: () => void
}

export function RunConfigDialog({ confirmText, onConfirm, onClose }: RunConfigDialogProps) {
  const { t } = useI18n()
  // The submit button sits in the footer, outside the form, and is tied to it by this id.
  const formId = useId()
  // Captured once, when the dialog opens. The offered ranges and the preset dates thus keep to one
  // symbol and timeframe, even if the chart changes behind the dialog.
  const [request] = useState(captureRunRequest)
  // Numbers stay as typed text until they are confirmed, so a half-typed value is neither lost nor
  // rounded.
  const [form, setForm] = useState(() => formOf(useScriptStore.getState()))
  const [choice, setChoice] = useState(() => rangeChoiceOf(request))
  const [showsErrors, setShowsErrors] = useState(false)
  // Builds on the form of the current render, so fields that change together belong in one patch:
  // of two calls in the same event, the second would undo the first.
  const change = (patch: Partial<SettingsForm>) => setForm({ ...form, ...patch })
  // Dates count only for "Custom". Bad ones that are hidden behind a preset don't block
  // confirming.
  const hasBadDates = choice.range === 'custom' && !isValidCustomRange(choice.start, choice.end)

  function confirm(event: SyntheticEvent): void {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Everything is checked before the first write, so a refused confirmation leaves the store as
    // it was.
    if (hasBadDates || !NUMBER_FIELD_NAMES.every((name) => isValidField(name, form[name]))) return setShowsErrors(true)
    const store = useScriptStore.getState()
    // The stored config is passed along as the base on which the form's values are turned back
    // into settings.
    store.setBacktestSettings(settingsOf(form, store.backtestConfig))
    const { range, ...dates } = choice
    // A preset's dates are worked out now, for the captured symbol. The ones typed under "Custom"
    // are not used for it.
    store.setBacktestWindow(range, range === 'custom' ? dates : calcPresetRangeDates(range, request.symbol))
    onConfirm()
  }

  // No field shows an error before the first refused confirmation. From then on each is checked at
  // every render, so its error goes as soon as the text is valid.
  function errorOf(name: NumberField): string | undefined {
    if (!showsErrors || isValidField(name, form[name])) return undefined
    const rule = NUMBER_FIELDS[name]
    // Only some rules have `isWhole`, hence the test for the property itself. The lot size has it,
    // and 0 there gives "Enter a whole number from 1 to 1,000,000".
    const key = 'isWhole' in rule ? 'scriptStudio.runConfig.enterWholeBetween' : 'scriptStudio.runConfig.enterBetween'
    return t(key, { min: rule.min, max: formatCount(rule.max) })
  }

  // Limited to what the captured timeframe allows, in the order in which the list shows them.
  const ranges = backtestRangeOptionsForTimeframe(request.timeframe).available
  const rangeKeys = Object.fromEntries(ranges.map((range) => [range, BACKTEST_RANGE_LABELS[range]]))
  return (
    <TitledDialog
      open
      onOpenChange={onClose}
      size="md"
      title={t('scriptStudio.runConfig.title')}
      description={t('scriptStudio.runConfig.hint')}
    >
      <DialogBody>
        <form id={formId} className="run-config" noValidate onSubmit={confirm}>
          <Choice
            label={t('scriptStudio.runConfig.range')}
            labelKeys={rangeKeys}
            value={choice.range}
            onChange={(range) => setChoice({ ...choice, range })}
          />
          <Choice
            label={t('scriptStudio.runConfig.direction')}
            labelKeys={DIRECTION_KEYS}
            value={form.tradeDirection}
            onChange={(tradeDirection) => change({ tradeDirection })}
          />
          {choice.range === 'custom' && (
            <>
              <Input
                fullWidth
                type="date"
                label={t('scriptStudio.runConfig.startDate')}
                error={showsErrors && hasBadDates && t('scriptStudio.runConfig.invalidDates')}
                value={choice.start}
                onChange={(event) => setChoice({ ...choice, start: event.target.value })}
              />
              <Input
                fullWidth
                type="date"
                label={t('scriptStudio.runConfig.endDate')}
                value={choice.end}
                onChange={(event) => setChoice({ ...choice, end: event.target.value })}
              />
            </>
          )}
          {NUMBER_FIELD_NAMES.map((name) => (
            <Input
              key={name}
              fullWidth
              inputMode="decimal"
              autoComplete="off"
              label={t(NUMBER_FIELDS[name].labelKey)}
              placeholder={
                name === 'lotSize' ? String(DEFAULT_BACKTEST_CONFIG.lotSize) : t('scriptStudio.runConfig.asScript')
              }
              error={errorOf(name)}
              value={form[name]}
              onChange={(event) => change({ [name]: event.target.value })}
            />
          ))}
          <Choice
            label={t('scriptStudio.runConfig.fillTiming')}
            labelKeys={FILL_TIMING_KEYS}
            value={form.fillTiming}
            onChange={(fillTiming) => change({ fillTiming })}
          />
          <Checkbox
            label={t('scriptStudio.runConfig.showSignalShapes')}
            checked={form.showScriptSignalShapes}
            onChange={(event) => change({ showScriptSignalShapes: event.target.checked })}
          />
        </form>
      </DialogBody>
      <DialogFooter>
        <Button onClick={onClose}>{t('scriptStudio.common.cancel')}</Button>
        <Button data-autofocus variant="primary" type="submit" form={formId}>
          {confirmText}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * Typed by its value, so each caller's `onChange` gets its own union, such as the directions, and
 * needs no cast.
 */
interface ChoiceProps<Value extends string> {
  label: ReactNode
  /** By value, in the order of the list. */
  labelKeys: Record<string, string>
  value: Value
  onChange: (value: Value) => void
}

/**
 * A labelled list whose options come from a record: each key is an option's value, and its entry
 * is the text key to translate.
 */
function Choice<Value extends string>({ label, labelKeys, value, onChange }: ChoiceProps<Value>) {
  const { t } = useI18n()
  const id = useId()
  // The record's order becomes the list's order, which holds because the keys are not whole
  // numbers, which JavaScript would move to the front.
  const options = Object.entries(labelKeys).map(([offered, key]) => ({ value: offered, label: t(key) }))
  return (
    <div className="run-config__choice">
      <label htmlFor={id}>{label}</label>
      <Select
        id={id}
        fullWidth
        options={options}
        value={value}
        onChange={(event) => onChange(event.target.value as Value)}
      />
    </div>
  )
}

/**
 * The range to open with, together with the dates to show if the user turns to "Custom". For a
 * custom range these are the request's own dates.
 */
function rangeChoiceOf(request: RunRequest): RangeChoice {
  const { range, startDate, endDate } = windowOf(request)
  if (range === 'custom') return { range, start: startDate, end: endDate }
  // "All" has no dates, and leaves the user's own stored.
  const { backtestComputeStartDate: start, backtestComputeEndDate: end } = useScriptStore.getState()
  // After a preset, the stored dates may be those that `confirm` worked out for it and not the
  // user's, so the defaults are offered instead. With "All", a stored pair such as 2024-01-02 to
  // 2024-03-04 comes back, provided that it is a valid range.
  const areOwn = range === 'all' && isValidCustomRange(start, end)
  return { range, ...(areOwn ? { start, end } : getDefaultCustomDates(request.symbol)) }
}
