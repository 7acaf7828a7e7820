/*
 * Shows presets as buttons and lets the user save the current parameters under a name or delete a
 * saved preset. A click merges the preset's values into the parameters. Nothing remembers which
 * button was clicked: the pressed look comes from comparing values, so an edit that departs from a
 * preset releases it, and two presets with equal values both look pressed. Refusals from the
 * preset store are shown as notifications.
 */
import { BookmarkPlus, X } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { finalizeIndicatorParams } from '#chart/indicators/catalogue/finalizeIndicatorParams.ts'
import { NameField } from '#features/indicators/NameField.tsx'
import { splitLabelSuffix, translateWording } from '#features/indicators/settings/texts/translateWording.ts'
import type { IndicatorParams } from '#packages/core/indicators/IndicatorConfig.ts'
import type { IndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { INDICATOR_TEMPLATE_NAME_MAX } from '#state/indicators/IndicatorTemplate.ts'
import { IndicatorUserPresets, MAX_PRESETS_PER_TYPE, type PresetError } from '#state/indicators/IndicatorUserPresets.ts'

const ERROR_KEYS: Record<PresetError, string> = {
  invalid_name: 'chartUi.indicator.nameInvalid',
  duplicate_name: 'chartUi.indicator.nameTaken',
  too_many: 'chartUi.indicator.presetLimit',
}

interface PresetChipsProps {
  entry: IndicatorMeta
  params: IndicatorParams
  setParams: (params: IndicatorParams) => void
}

/** The catalogue's presets and the user's own. Each sets only the keys that it names. */
export function PresetChips({ entry: { type, presets = [] }, params, setParams }: PresetChipsProps) {
  const { t } = useI18n()
  const { presets: saved, savePreset, deletePreset } = IndicatorUserPresets()
  // Filtering by type also gives the count that is held against the limit, which applies per type.
  const own = saved.filter((preset) => preset.type === type)
  const [isNaming, setNaming] = useState(false)

  // The messages share one placeholder, max: for too_many it is the number of presets allowed per
  // type, for the other errors the longest name allowed.
  function refuse(error: PresetError): void {
    notify.error(
      t(ERROR_KEYS[error], { max: error === 'too_many' ? MAX_PRESETS_PER_TYPE : INDICATOR_TEMPLATE_NAME_MAX }),
    )
  }

  // Hands the store the whole current parameter object, not just the values that differ from the
  // defaults. The returned boolean tells the name field whether the name was accepted.
  function save(name: string): boolean {
    const result = savePreset(type, name, params)
    if (!result.success) refuse(result.error)
    return result.success
  }

  // The name is the React key among the catalogue's presets, so their translated names must differ
  // within one entry. For the user's own presets the span around the chip carries the id as its
  // key.
  function chip(name: string, values: Readonly<IndicatorParams>) {
    const { main, detail } = splitLabelSuffix(name)
    // A few presets name a value between two steps.
    const applied = Object.entries(finalizeIndicatorParams(type, values))
    // Keys that the preset does not name are ignored: a preset with period 14 is pressed for
    // period 14 and multiplier 2. The click passes the values as the preset has them, while the
    // comparison uses the finalized ones, so the match relies on setParams storing the finalized
    // form.
    return (
      <Button
        key={name}
        size="sm"
        variant="secondary"
        aria-pressed={applied.every(([key, value]) => isSameStoredValue(value, params[key]))}
        onClick={() => setParams({ ...params, ...values })}
      >
        {main}
        {detail && <span className="indicator-presets__detail"> {detail}</span>}
      </Button>
    )
  }

  // The limit is checked before the name field opens, so nobody types a name that has no room. A
  // too_many from savePreset is still handled in save.
  return (
    <div className="indicator-presets" role="group" aria-label={t('chartUi.indicator.presets')}>
      {presets.map((preset) => chip(translateWording(preset.name, t), preset.params))}
      {own.map(({ id, name, params: values }) => (
        <span key={id} className="indicator-presets__own">
          {chip(name, values)}
          <IconButton
            size="xs"
            icon={<Icon icon={X} size="sm" />}
            aria-label={t('chartUi.indicator.presetDeleteAria', { name })}
            onClick={() => deletePreset(id)}
          />
        </span>
      ))}
      {isNaming ? (
        <NameField
          label={t('chartUi.indicator.presetName')}
          placeholder={t('chartUi.indicator.presetName')}
          onCommit={save}
          onClose={() => setNaming(false)}
        />
      ) : (
        <Tooltip content={t('chartUi.indicator.presetSave')}>
          <IconButton
            size="sm"
            icon={<Icon icon={BookmarkPlus} size="sm" />}
            aria-label={t('chartUi.indicator.presetSave')}
            onClick={() => (own.length < MAX_PRESETS_PER_TYPE ? setNaming(true) : refuse('too_many'))}
          />
        </Tooltip>
      )}
    </div>
  )
}
