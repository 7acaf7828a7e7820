/*
 * Edits the volume profile's parameters, which are stored in packed form in the indicator's own
 * entry. They are unpacked for display, and a change is merged into the full set, packed again and
 * written back through the edit gesture, whose handlers sit on the element around the whole form.
 * Small helpers turn a field into the value and callback of a number row, with or without a
 * conversion to percent. Restoring the defaults takes the same path as any other change.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { ColorField } from '#app/kit/form/value/ColorField.tsx'
import { packVolumeProfileParams, unpackVolumeProfileParams } from '#chart/indicators/catalogue/volumeProfilePacking.ts'
import {
  SettingsAction,
  SettingsActions,
  SettingsGroup,
  SettingsRow,
  SettingsToggleRow,
} from '#features/analyses/sheet/controls.tsx'
import { SettingsNumberRow } from '#features/analyses/sheet/SettingsNumberRow.tsx'
import { useEditGesture } from '#features/indicators/settings/useEditGesture.ts'
import {
  DEFAULT_VOLUME_PROFILE_PARAMS,
  type VolumeProfileParams,
} from '#packages/core/indicators/VolumeProfileParams.ts'
import { isSameStoredValue } from '#packages/core/records/isSameStoredValue.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

const SETTINGS_SWATCHES = ['#7274f6', '#2196f3', '#0ecb81', '#f0b90b', '#ff9800', '#f6465d', '#9c27b0', '#8b949e']

/**
 * Field, label and hint, in the order on screen. The fields must be booleans of the unpacked
 * parameters, since they are read and written by name.
 */
const TOGGLES = [
  ['showPOC', 'chartUi.volumeProfile.highlightPoc', 'chartUi.volumeProfile.highlightPocHint'],
  ['showValueArea', 'chartUi.volumeProfile.showValueArea', 'chartUi.volumeProfile.showValueAreaHint'],
  ['colorBySide', 'chartUi.volumeProfile.colorBySide', 'chartUi.volumeProfile.colorBySideHint'],
] as const

export function VolumeProfileSettingsSection() {
  const { t } = useI18n()
  // Without such an indicator in the list, the unpacking receives undefined. If there are several,
  // the first one is shown.
  const params = unpackVolumeProfileParams(
    useAppStore(({ indicators }) => indicators.find(({ type }) => type === 'VOLUME_PROFILE')?.params),
  )
  // The form has to use both parts of the gesture: the handlers on the wrapper below and the edit
  // call around the store update. A control placed outside the wrapper would send its events past
  // the handlers.
  const gesture = useEditGesture()
  // The packed parameters are written as a whole, so the patch is laid over the full set; a patch
  // packed alone would lack the other fields. The set is that of the last render, so fields that
  // change together belong in one call.
  const update = (patch: Partial<VolumeProfileParams>) =>
    gesture.edit(() =>
      useAppStore
        .getState()
        .updateIndicator('VOLUME_PROFILE', { params: packVolumeProfileParams({ ...params, ...patch }) }),
    )
  // For fields stored as fractions but shown as whole percents. Rounding removes floating point
  // remainders: 0.29 * 100 is 28.999999999999996 and shows as 29.
  const percentOf = (field: 'opacity' | 'widthPercent') => ({
    unit: '%',
    value: Math.round(params[field] * 100),
    // Turns the percent back into the stored fraction, so 35 is written as 0.35. The limits of the
    // rows are therefore in percent, not in fractions.
    onChange: (percent: number) => update({ [field]: percent / 100 }),
  })
  // For fields shown on the scale they are stored in. The value area's share belongs here, since
  // it is already kept in percent, and its row adds the sign itself.
  const numberOf = (field: 'valueAreaLineWidth' | 'rowCount' | 'valueAreaPercent') => ({
    value: params[field],
    onChange: (value: number) => update({ [field]: value }),
  })
  // The rows marked as sliders become steppers in a sheet, with the same limits and steps. The
  // line width moves by 0.25 and is written as "2px" when whole and "1.50px" otherwise. The
  // restore button passes the complete defaults as the patch, and is disabled while the parameters
  // equal them.
  return (
    <div className="analysis-form__section" {...gesture.handlers}>
      <SettingsGroup title={t('chartUi.volumeProfile.drawStyle')}>
        <SettingsNumberRow
          slider
          label={t('chartUi.volumeProfile.opacity')}
          min={10}
          max={100}
          step={5}
          {...percentOf('opacity')}
        />
        <SettingsNumberRow
          slider
          label={t('chartUi.volumeProfile.width')}
          hint={t('chartUi.volumeProfile.widthPercentHint')}
          min={10}
          max={50}
          {...percentOf('widthPercent')}
        />
        <SettingsRow label={t('chartUi.volumeProfile.vahValColor')} hint={t('chartUi.volumeProfile.vahValColorHint')}>
          <ColorField
            label={t('chartUi.volumeProfile.vahValColor')}
            presets={SETTINGS_SWATCHES}
            value={params.valueAreaLineColor}
            onChange={(valueAreaLineColor) => update({ valueAreaLineColor })}
          />
        </SettingsRow>
        <SettingsNumberRow
          slider
          label={t('chartUi.volumeProfile.vahValWidth')}
          min={1}
          max={4}
          step={0.25}
          formatValue={(width) => `${Number.isInteger(width) ? width : width.toFixed(2)}px`}
          {...numberOf('valueAreaLineWidth')}
        />
        <SettingsToggleRow
          label={t('chartUi.volumeProfile.vahValDashed')}
          on={params.valueAreaLineStyle === 'dashed'}
          onChange={(on) => update({ valueAreaLineStyle: on ? 'dashed' : 'solid' })}
        />
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.volumeProfile.binsAndValueArea')}>
        <SettingsNumberRow
          slider
          label={t('chartUi.volumeProfile.rowCount')}
          hint={t('chartUi.volumeProfile.rowCountHint')}
          min={10}
          max={100}
          {...numberOf('rowCount')}
        />
        <SettingsNumberRow
          slider
          label={t('chartUi.volumeProfile.valueAreaPercent')}
          hint={t('chartUi.volumeProfile.valueAreaPercentHint')}
          min={50}
          max={95}
          unit="%"
          {...numberOf('valueAreaPercent')}
        />
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.volumeProfile.displayToggles')}>
        {TOGGLES.map(([field, labelKey, hintKey]) => (
          <SettingsToggleRow
            key={field}
            label={t(labelKey)}
            hint={t(hintKey)}
            on={params[field]}
            onChange={(on) => update({ [field]: on })}
          />
        ))}
      </SettingsGroup>
      <SettingsActions>
        <SettingsAction
          disabled={isSameStoredValue(params, DEFAULT_VOLUME_PROFILE_PARAMS)}
          onClick={() => update(DEFAULT_VOLUME_PROFILE_PARAMS)}
        >
          {t('chartUi.volumeProfile.restoreDefaults')}
        </SettingsAction>
      </SettingsActions>
    </div>
  )
}
