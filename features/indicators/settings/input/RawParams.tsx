/*
 * Lists the parameters that have no catalogue default as free text rows, and ends with a form that
 * adds another. Both work from the parameters in the props and send back a complete replacement. A
 * row keeps just the text being typed, and the form keeps its two fields and an error until it is
 * submitted with success. The added parameter then comes back through the props and gets a row of
 * its own.
 */
import { Plus, X } from 'lucide-react'
import { useState, type FormEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { isFreeParamKey, rawParamTitle, readNumber, readNumberList } from './paramRules.ts'

type ParamValue = IndicatorParams[string]

interface RawParamsProps {
  entry: IndicatorMeta
  params: IndicatorParams
  setParams: (params: IndicatorParams) => void
}

/** The parameters that the catalogue does not describe, and the row that adds one. They have no limits. */
export function RawParams({ entry, params, setParams }: RawParamsProps) {
  // Builds a copy without the key; deleting it in place would change the object that the parent
  // still holds.
  const without = (key: string) => Object.fromEntries(Object.entries(params).filter(([other]) => other !== key))
  // hasOwn looks at the object's own keys, so a parameter named like an inherited member, such as
  // toString, still gets a row.
  return (
    <>
      {Object.entries(params)
        .filter(([key]) => !Object.hasOwn(entry.defaultParams, key))
        .map(([key, value]) => (
          <RawRow
            key={key}
            name={key}
            value={value}
            onChange={(next) => setParams({ ...params, [key]: next })}
            onRemove={() => setParams(without(key))}
          />
        ))}
      <ManualRow {...{ entry, params, setParams }} />
    </>
  )
}

interface RawRowProps {
  name: string
  value: ParamValue
  onChange: (value: ParamValue) => void
  onRemove: () => void
}

function RawRow({ name, value, onChange, onRemove }: RawRowProps) {
  const { t } = useI18n()
  // Keeps the text next to the value that it stands for, so that a typed '1.5' is not rewritten as
  // '1.50' under the cursor.
  const [typed, setTyped] = useState<{ text: string; value: ParamValue }>()
  // A value changed from elsewhere makes the typed text obsolete. Setting state during render
  // makes React render again at once, and the cleared state ends the repetition. The comparison
  // uses strings because two lists with equal content are different objects: [5, 10] gives '5,10'
  // both times.
  if (typed && String(typed.value) !== String(value)) setTyped(undefined)

  // The present value decides how the text is read, so a list stays a list and a number stays a
  // number. Text that cannot be read stays on screen with the old value beside it, and onChange is
  // not called. For readable text the new value is recorded; with the old one, the check above
  // would wipe the text once the change arrived.
  function type(text: string): void {
    const next = Array.isArray(value) ? readNumberList(text) : readNumber(text)
    setTyped({ text, value: next ?? value })
    if (next !== undefined) onChange(next)
  }

  // Without typed text, a fraction is shown with two decimals, though the parameter keeps its
  // precision: 2.456 appears as 2.46. Leaving the field drops the text, so unreadable input gives
  // way to the current value.
  return (
    <div className="indicator-param__line">
      <span className="indicator-param__label">
        <span>{rawParamTitle(name)}</span>
      </span>
      <Input
        size="sm"
        className="indicator-param__field indicator-param__field--wide"
        aria-label={rawParamTitle(name)}
        value={
          typed?.text ?? (typeof value === 'number' && !Number.isInteger(value) ? value.toFixed(2) : String(value))
        }
        onChange={(event) => type(event.target.value)}
        onBlur={() => setTyped(undefined)}
      />
      <Tooltip content={t('chartUi.indicator.removeParam')}>
        <IconButton
          size="sm"
          icon={<Icon icon={X} size="sm" />}
          aria-label={t('chartUi.indicator.removeParamAria', { key: name })}
          onClick={onRemove}
        />
      </Tooltip>
    </div>
  )
}

function ManualRow({ entry, params, setParams }: RawParamsProps) {
  const { t } = useI18n()
  // The fields' change handlers build this object anew without errorKey, so typing in either field
  // clears the message.
  const [form, setForm] = useState<{ key: string; text: string; errorKey?: string }>({ key: '', text: '' })

  function add(event: FormEvent): void {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    const [key, value] = [form.key.trim(), readNumber(form.text)]
    // The name is checked before the value, so one message shows at a time. A refusal keeps both
    // texts for the user to correct.
    if (!isFreeParamKey(key, entry, params))
      return setForm({ ...form, errorKey: 'chartUi.indicator.manualNameInvalid' })
    if (value === undefined) return setForm({ ...form, errorKey: 'chartUi.indicator.manualValueInvalid' })
    setParams({ ...params, [key]: value })
    // Empties both fields for the next parameter; it runs after the checks, so refused input is
    // not lost.
    setForm({ key: '', text: '' })
  }

  return (
    <form className="indicator-param" onSubmit={add}>
      <div className="indicator-param__line">
        <span className="indicator-param__label indicator-param__label--muted">
          <span>{t('chartUi.indicator.manualParams')}</span>
        </span>
        <Input
          size="sm"
          className="indicator-param__name"
          aria-label={t('chartUi.indicator.manualParamName')}
          placeholder={t('chartUi.indicator.paramNamePlaceholder')}
          autoCapitalize="off"
          value={form.key}
          onChange={(event) => setForm({ key: event.target.value, text: form.text })}
        />
        <Input
          size="sm"
          className="indicator-param__field"
          aria-label={t('chartUi.indicator.manualParamValue')}
          placeholder={t('chartUi.indicator.paramValuePlaceholder')}
          value={form.text}
          onChange={(event) => setForm({ key: form.key, text: event.target.value })}
        />
        <Tooltip content={t('chartUi.indicator.addParam')}>
          <IconButton
            type="submit"
            size="sm"
            icon={<Icon icon={Plus} size="sm" />}
            aria-label={t('chartUi.indicator.addManualParamAria')}
          />
        </Tooltip>
      </div>
      {form.errorKey && <ErrorLine>{t(form.errorKey)}</ErrorLine>}
    </form>
  )
}
