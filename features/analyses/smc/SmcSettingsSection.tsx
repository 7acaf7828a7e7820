/*
 * Edits the parameters of the SMC analysis, which live in a field of the app store and not in the
 * indicator's entry. The switches and the numbers are drawn from two tables, while the label
 * language and the two invalidation modes are written out. Values are read through a normalizer,
 * and a change goes straight back to the store as a patch of one field, so the form keeps no
 * draft.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { SettingsGroup, SettingsSegmentedRow, SettingsToggleRow } from '#features/analyses/sheet/controls.tsx'
import { SettingsNumberRow } from '#features/analyses/sheet/SettingsNumberRow.tsx'
import { normalizeSmcParams } from '#packages/core/analysis/smcParams.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/**
 * The order here is the order on screen. The constant assertion keeps the field names as literals,
 * which lets them index the parameters and lets the compiler refuse a name that does not exist
 * there.
 */
const TOGGLES = [
  ['showSwingStructure', 'chartUi.smc.swingStructureBos'],
  ['showInternalStructure', 'chartUi.smc.internalStructure'],
  ['showOrderBlocks', 'chartUi.smc.orderBlockOb'],
  ['showFVG', 'chartUi.smc.fvgFull'],
  ['showEqualHL', 'chartUi.smc.ehlFull'],
  ['showPremiumDiscount', 'chartUi.smc.pdzFull'],
  ['showSwingPoints', 'chartUi.smc.swingLabels'],
  ['showStrongWeakHL', 'chartUi.smc.strengthHighLow'],
] as const

/**
 * The limits are those of the form's controls, which move in steps of 1. On the desktop, a swing
 * length typed as 250 is not applied while typing and becomes 200 when the field is left. No
 * initial value is passed, so a field left empty keeps the number it had.
 */
const NUMBERS = [
  { field: 'swingLength', labelKey: 'chartUi.smc.swingPeriod', min: 3, max: 200 },
  { field: 'internalLength', labelKey: 'chartUi.smc.internalPeriod', min: 2, max: 50 },
  { field: 'orderBlockCount', labelKey: 'chartUi.smc.obCount', min: 1, max: 20 },
  { field: 'equalHLBars', labelKey: 'chartUi.smc.ehlConfirmBars', min: 2, max: 20 },
] as const

export function SmcSettingsSection() {
  const { t } = useI18n()
  // The controls show the normalized parameters, not the raw stored ones, so what is displayed can
  // differ from what is stored until a field is changed.
  const params = normalizeSmcParams(useAppStore((state) => state.smcParams))
  const update = useAppStore((state) => state.updateSMCParams)
  // The hints of the two modes follow the current choice, so they change along with it. Each is a
  // test for one value with the other note as the fallback: a further mode would show the wick or
  // the fill note unless the test is extended too.
  return (
    <>
      <SettingsGroup title={t('chartUi.smc.displayToggles')}>
        {TOGGLES.map(([field, labelKey]) => (
          <SettingsToggleRow
            key={field}
            label={t(labelKey)}
            on={params[field]}
            onChange={(on) => update({ [field]: on })}
          />
        ))}
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.smc.labelLanguage')}>
        <SettingsToggleRow
          label={t('chartUi.smc.useChineseLabels')}
          hint={t('chartUi.smc.chineseLabelsNote')}
          on={params.useChineseLabels}
          onChange={(useChineseLabels) => update({ useChineseLabels })}
        />
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.smc.structureParams')}>
        {NUMBERS.map(({ field, labelKey, min, max }) => (
          <SettingsNumberRow
            key={field}
            label={t(labelKey)}
            value={params[field]}
            min={min}
            max={max}
            onChange={(value) => update({ [field]: value })}
          />
        ))}
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.smc.invalidation')}>
        <SettingsSegmentedRow
          label={t('chartUi.smc.obInvalidationMode')}
          hint={t(params.orderBlockMitigationMode === 'close' ? 'chartUi.smc.obCloseNote' : 'chartUi.smc.obWickNote')}
          value={params.orderBlockMitigationMode}
          options={[
            { value: 'close', label: t('chartUi.smc.modeCloseBreak') },
            { value: 'wick', label: t('chartUi.smc.modeWickTouch') },
          ]}
          onChange={(orderBlockMitigationMode) => update({ orderBlockMitigationMode })}
        />
        <SettingsSegmentedRow
          label={t('chartUi.smc.fvgInvalidationMode')}
          hint={t(params.fvgMitigationMode === 'touch' ? 'chartUi.smc.fvgTouchNote' : 'chartUi.smc.fvgFillNote')}
          value={params.fvgMitigationMode}
          options={[
            { value: 'touch', label: t('chartUi.smc.modeFirstTouch') },
            { value: 'fill', label: t('chartUi.smc.modeFullFill') },
          ]}
          onChange={(fvgMitigationMode) => update({ fvgMitigationMode })}
        />
      </SettingsGroup>
    </>
  )
}
