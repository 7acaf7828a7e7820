/*
 * Lets the user tick names, such as industries, for a condition to include or exclude. Ticks, mode
 * and search text all live in the form that the parent holds, and each action sends its change
 * through `update`. Only a limited number of names is drawn, and a longer list gets a search box
 * to reach the rest.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Checkbox } from '#app/kit/form/choice/Checkbox.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import type { ScreenName } from '#packages/core/screen/ScreenAnswer.ts'
import { SCREEN_LIMITS } from '#packages/core/screen/ScreenSpec.ts'
import type { FormEditing } from './ScreenValueEditor.tsx'
import { useScrollStateTracker } from './useScrollStateTracker.ts'

/** More than these are searched. */
const VISIBLE_NAMES = 30

interface ScreenNamesPickerProps extends FormEditing {
  /**
   * Undefined when the catalogue has no names for this field; a notice then stands in for the
   * list.
   */
  names: readonly ScreenName[] | undefined
  canExclude: boolean
}

export function ScreenNamesPicker({ form, update, showsErrors, names, canExclude }: ScreenNamesPickerProps) {
  const { t } = useI18n()
  const trackerRef = useScrollStateTracker()
  if (!names) return <p>{t('chartAgentScreen.editor.namesUnavailable')}</p>
  // Filtering `names` keeps the chosen ones in the catalogue's order, not the order of ticking.
  const chosen = names.filter(({ id }) => form.names.includes(id))
  const query = toSearchText(form.query)
  // The search narrows only the names not yet chosen, so a ticked name stays in view whatever is
  // typed.
  const others = names.filter(({ id, label }) => !form.names.includes(id) && holdsSearchText(label, query))
  // Chosen names come first and are never cut off. With 2 chosen there is room for 28 others; with
  // 35 chosen all 35 are shown and no others.
  const shown = [...chosen, ...others].slice(0, Math.max(VISIBLE_NAMES, chosen.length))
  // Makes a new array either way, leaving the one in the form untouched.
  const toggle = (id: string) =>
    update({ names: form.names.includes(id) ? form.names.filter((name) => name !== id) : [...form.names, id] })
  return (
    <>
      {canExclude && (
        <Segmented
          fullWidth
          aria-label={t('chartAgentScreen.editor.modeAria')}
          options={[
            { value: 'include', label: t('chartAgentScreen.editor.include') },
            { value: 'exclude', label: t('chartAgentScreen.editor.exclude') },
          ]}
          value={form.exclude ? 'exclude' : 'include'}
          onChange={(choice) => update({ exclude: choice === 'exclude' })}
        />
      )}
      {names.length > VISIBLE_NAMES && (
        <Input
          fullWidth
          autoFocus
          aria-label={t('chartAgentScreen.editor.search')}
          placeholder={t('chartAgentScreen.editor.search')}
          value={form.query}
          onChange={(event) => update({ query: event.target.value })}
        />
      )}
      <div ref={trackerRef} className="screen-editor__names">
        {shown.map(({ id, label }) => (
          <Checkbox key={id} label={label} checked={form.names.includes(id)} onChange={() => toggle(id)} />
        ))}
        {shown.length === 0 && <p>{t('chartAgentScreen.editor.noMatch')}</p>}
      </div>
      {showsErrors && form.names.length === 0 && <ErrorLine>{t('chartAgentScreen.editor.invalid.pick')}</ErrorLine>}
      {showsErrors && form.names.length > SCREEN_LIMITS.names && (
        <ErrorLine>{t('chartAgentScreen.editor.invalid.tooMany', { max: SCREEN_LIMITS.names })}</ErrorLine>
      )}
    </>
  )
}
