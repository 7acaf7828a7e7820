/*
 * Renders the settings of Dow theory, from the choice between beginner and expert mode down to
 * thresholds, presets and the guide. The parameters live in the app store and are laid over the
 * defaults for display, while the mode is kept apart in local state and in storage. The mode
 * decides which groups are shown, and choosing one also writes a patch of switches to the store.
 * Rows get their props from two builders, of which the one for numbers also converts between
 * stored fractions and shown percentages.
 */
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import {
  SettingsAction,
  SettingsActions,
  SettingsGroup,
  SettingsHint,
  SettingsSegmentedRow,
  SettingsToggleRow,
} from '#features/analyses/sheet/controls.tsx'
import { SettingsNumberRow } from '#features/analyses/sheet/SettingsNumberRow.tsx'
import {
  DOW_THEORY_DEFAULTS,
  resolveDowAnalysisBars,
  type DowTheoryParams,
} from '#packages/core/analysis/dowTheoryParams.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { readStoredJson, writeStoredJson } from '#state/persistence/storedJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { DowTheoryOnboarding } from './DowTheoryOnboarding.tsx'

const VIEW_MODE_KEY = 'dow-theory-view-mode'

/** What choosing a mode does to the marks. A beginner must not be left with marks whose switches are hidden. */
const MODE_PATCHES = {
  novice: {
    showSwingLabels: false,
    showVolumeConfirms: false,
    showSecondary: false,
    showMinor: false,
    showPatternDetails: false,
    showStages: false,
  },
  expert: { showPatternDetails: true },
}

/**
 * Every patch sets the same eight fields, so going from one preset to another leaves nothing of
 * the first behind; a field added to one belongs in all. Changes are fractions, so 0.04 means 4
 * percent, and within a preset they shrink from primary to secondary to minor. An `analysisWindow`
 * of 0 is not an empty window: its row shows it as "all". Marks and volume ratios are left alone.
 */
const DOW_THEORY_PRESETS = [
  {
    labelKey: 'chartUi.dowTheory.presetIntradayLabel',
    descriptionKey: 'chartUi.dowTheory.presetIntradayDesc',
    patch: {
      primaryMinBars: 3,
      primaryMinChangePct: 0.04,
      secondaryMinBars: 2,
      secondaryMinChangePct: 0.02,
      minorMinBars: 2,
      minorMinChangePct: 0.01,
      analysisWindow: 60,
      maxBrokenAge: 40,
    },
  },
  {
    labelKey: 'chartUi.dowTheory.presetSwingLabel',
    descriptionKey: 'chartUi.dowTheory.presetSwingDesc',
    patch: {
      primaryMinBars: 5,
      primaryMinChangePct: 0.08,
      secondaryMinBars: 3,
      secondaryMinChangePct: 0.04,
      minorMinBars: 2,
      minorMinChangePct: 0.015,
      analysisWindow: 120,
      maxBrokenAge: 100,
    },
  },
  {
    labelKey: 'chartUi.dowTheory.presetLongLabel',
    descriptionKey: 'chartUi.dowTheory.presetLongDesc',
    patch: {
      primaryMinBars: 8,
      primaryMinChangePct: 0.15,
      secondaryMinBars: 5,
      secondaryMinChangePct: 0.08,
      minorMinBars: 3,
      minorMinChangePct: 0.03,
      analysisWindow: 0,
      maxBrokenAge: 200,
    },
  },
]

type ViewMode = keyof typeof MODE_PATCHES
/**
 * Names of the parameters whose type fits `Value`, so that `toggle` accepts just booleans and
 * `number` just numbers.
 */
type FieldOf<Value> = {
  [Field in keyof DowTheoryParams]: DowTheoryParams[Field] extends Value ? Field : never
}[keyof DowTheoryParams]

/** The marks follow the account, but the mode stays on its device. So another device has none at first. */
function storedViewMode(): ViewMode | undefined {
  const stored = readStoredJson(VIEW_MODE_KEY)
  // Anything but the two known modes, a missing entry included, becomes `undefined`, so that the
  // caller can fall back with `??` and an unknown string never reaches `MODE_PATCHES`.
  return stored === 'expert' || stored === 'novice' ? stored : undefined
}

export function DowTheorySettingsSection() {
  const { t } = useI18n()
  // The defaults come first, so values from the store win and a field missing there still has a
  // value for its row.
  const params = { ...DOW_THEORY_DEFAULTS, ...useAppStore((state) => state.dowTheoryParams) }
  const update = useAppStore((state) => state.updateDowTheoryParams)
  // A stored mode wins. Without one the mode is inferred from `showPatternDetails`, the one switch
  // that both patches set, to `true` for experts and `false` for beginners. This runs once on
  // mount, so turning that switch off later does not throw an expert back into beginner mode while
  // the section is open.
  const [mode, setMode] = useState(() => storedViewMode() ?? (params.showPatternDetails ? 'expert' : 'novice'))
  // The guide is mounted only while this is true, so each replay starts at its first step. Closing
  // it here just resets the flag and stores nothing.
  const [showsGuide, setShowsGuide] = useState(false)
  const isExpert = mode === 'expert'
  const toggle = (field: FieldOf<boolean>, labelKey: string) => ({
    label: t(labelKey),
    on: params[field],
    onChange: (on: boolean) => update({ [field]: on }),
  })
  // `scale` is the factor from the stored to the shown value: 1 for counts and ratios, 100 for
  // fractions shown as percentages. Rounding hides floating-point noise, as 0.07 * 100 gives
  // 7.000000000000001 and the row should read 7. Unscaled values keep one decimal, which the
  // volume ratios need for their steps of 0.1.
  const number = (field: FieldOf<number>, labelKey: string, scale = 1) => ({
    label: t(labelKey),
    value: roundTo(params[field] * scale, scale === 1 ? 1 : 0),
    // Undoes the scale, so an entry of 7 percent is stored as 0.07. The limits on the rows are
    // therefore in shown units, not in stored ones.
    onChange: (value: number) => update({ [field]: value / scale }),
  })

  // Runs only on a choice by the user. A mode that was merely inferred on mount is neither stored
  // nor allowed to patch the switches.
  function chooseMode(next: ViewMode): void {
    setMode(next)
    writeStoredJson(VIEW_MODE_KEY, next)
    // The patches do not mirror each other. Going to beginner turns six marks off, and going back
    // to expert turns on `showPatternDetails` alone; the other five stay off until they are
    // switched on by hand.
    update(MODE_PATCHES[next])
  }

  // Expert mode hides rows, not values: a preset chosen by a beginner still sets the secondary and
  // minor thresholds and `maxBrokenAge`. `minorMinChangePct` has no row in either mode, so here it
  // changes only through a preset or the defaults. The analysis window needs its minimum of 0, as
  // that is how "all" is chosen. Restoring the defaults writes parameters and leaves the mode as
  // it is.
  return (
    <>
      <SettingsGroup>
        <SettingsSegmentedRow
          label={t('chartUi.dowTheory.displayMode')}
          hint={t(isExpert ? 'chartUi.dowTheory.expertModeHint' : 'chartUi.dowTheory.beginnerModeHint')}
          value={mode}
          options={[
            { value: 'novice', label: t('chartUi.dowTheory.beginnerMode') },
            { value: 'expert', label: t('chartUi.dowTheory.expertMode') },
          ]}
          onChange={chooseMode}
        />
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.dowTheory.sectionCoreSignals')}>
        <SettingsToggleRow {...toggle('show123Patterns', 'chartUi.dowTheory.toggle123')} />
        <SettingsToggleRow {...toggle('show2BPatterns', 'chartUi.dowTheory.toggle2B')} />
        <SettingsToggleRow {...toggle('showPrimary', 'chartUi.dowTheory.toggleSegmentBg')} />
        <SettingsToggleRow {...toggle('showTrendLines', 'chartUi.dowTheory.toggleTrendline')} />
      </SettingsGroup>
      {isExpert && (
        <SettingsGroup title={t('chartUi.dowTheory.sectionAdvancedMarks')}>
          <SettingsToggleRow {...toggle('showSwingLabels', 'chartUi.dowTheory.toggleSwings')} />
          <SettingsToggleRow {...toggle('showVolumeConfirms', 'chartUi.dowTheory.toggleVolumeBadge')} />
          <SettingsToggleRow {...toggle('showPatternDetails', 'chartUi.dowTheory.toggle123Full')} />
          <SettingsToggleRow {...toggle('showSecondary', 'chartUi.dowTheory.toggleSecondaryBand')} />
          <SettingsToggleRow {...toggle('showMinor', 'chartUi.dowTheory.toggleMinorBand')} />
          <SettingsToggleRow
            {...toggle('showStages', 'chartUi.dowTheory.toggleThreeStage')}
            hint={t('chartUi.dowTheory.threeStageHint')}
          />
        </SettingsGroup>
      )}
      <SettingsGroup title={t('chartUi.dowTheory.sectionPresets')}>
        <SettingsActions>
          {DOW_THEORY_PRESETS.map(({ labelKey, descriptionKey, patch }) => (
            <Tooltip key={labelKey} content={t(descriptionKey)}>
              <SettingsAction aria-label={`${t(labelKey)} ${t(descriptionKey)}`} onClick={() => update(patch)}>
                {t(labelKey)}
              </SettingsAction>
            </Tooltip>
          ))}
        </SettingsActions>
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.dowTheory.sectionPrimary')}>
        <SettingsNumberRow {...number('primaryMinBars', 'chartUi.dowTheory.paramSensitivity')} min={2} max={20} />
        <SettingsNumberRow
          {...number('primaryMinChangePct', 'chartUi.dowTheory.paramMinSwing', 100)}
          min={1}
          max={50}
          unit="%"
        />
      </SettingsGroup>
      {isExpert && (
        <>
          <SettingsGroup title={t('chartUi.dowTheory.sectionSecondaryMinor')}>
            <SettingsNumberRow
              {...number('secondaryMinBars', 'chartUi.dowTheory.paramSecondarySensitivity')}
              min={2}
              max={15}
            />
            <SettingsNumberRow
              {...number('secondaryMinChangePct', 'chartUi.dowTheory.paramSecondaryMinSwing', 100)}
              min={1}
              max={30}
              unit="%"
            />
            <SettingsNumberRow
              {...number('minorMinBars', 'chartUi.dowTheory.paramMinorSensitivity')}
              min={2}
              max={10}
            />
          </SettingsGroup>
          <SettingsGroup title={t('chartUi.dowTheory.sectionVolumeThresholds')}>
            <SettingsNumberRow
              {...number('volumeConfirmRatio', 'chartUi.dowTheory.paramVolumeExpansion')}
              min={1}
              max={5}
              step={0.1}
              unit="×"
            />
            <SettingsNumberRow
              {...number('volumeDivergeRatio', 'chartUi.dowTheory.paramVolumeContraction')}
              min={0.1}
              max={1}
              step={0.1}
              unit="×"
            />
          </SettingsGroup>
        </>
      )}
      <SettingsGroup title={t('chartUi.dowTheory.sectionAnalysisRange')}>
        <SettingsNumberRow
          {...number('analysisWindow', 'chartUi.dowTheory.paramAnalysisWindow')}
          hint={t('chartUi.dowTheory.analysisWindowNote', { max: resolveDowAnalysisBars(params.maxAnalysisBars) })}
          min={0}
          max={500}
          step={10}
          formatValue={(bars) => (bars === 0 ? t('shellUi.indicatorSettings.dowAnalysisWindowAll') : String(bars))}
        />
        {isExpert && (
          <SettingsNumberRow
            {...number('maxBrokenAge', 'chartUi.dowTheory.paramBrokenAgeWindow')}
            min={20}
            max={500}
            step={10}
          />
        )}
        <SettingsActions>
          <SettingsAction onClick={() => update(DOW_THEORY_DEFAULTS)}>
            {t('chartUi.dowTheory.restoreDefaults')}
          </SettingsAction>
          <SettingsAction onClick={() => setShowsGuide(true)}>{t('chartUi.dowTheory.replayGuide')}</SettingsAction>
        </SettingsActions>
        <SettingsHint>{t('chartUi.dowTheory.disclaimer')}</SettingsHint>
      </SettingsGroup>
      {showsGuide && <DowTheoryOnboarding onClose={() => setShowsGuide(false)} />}
    </>
  )
}
