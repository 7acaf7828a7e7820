/*
 * Lets the user set up the resonance vote: the share of votes needed, the lamp and the markers,
 * and each voting indicator with its rules. The settings are one configuration in the panel store,
 * while the votes shown beside them belong to the hosted chart. Controls call store actions, and
 * the changed configuration comes back through the subscription. Pinning is separate: it adds,
 * shows or removes an indicator in the app store.
 */
import { ChevronDown, ChevronUp, Pin, PinOff } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useChartSession, useHostedChart } from '#chart/host/HostedChart.ts'
import { createIndicatorInstance } from '#chart/indicators/catalogue/createIndicatorInstance.ts'
import {
  DirectionChip,
  SettingsAction,
  SettingsActions,
  SettingsGroup,
  SettingsHint,
  SettingsSegmentedRow,
  SettingsToggleRow,
} from '#features/analyses/sheet/controls.tsx'
import { SettingsNumberRow } from '#features/analyses/sheet/SettingsNumberRow.tsx'
import { toStockInfo } from '#market-data/charts/DefaultDatafeedAdapter.ts'
import type { MountedResonanceIndicator, ResonanceVote } from '#packages/core/analysis/resonance.ts'
import {
  RESONANCE_INDICATOR_DEFINITIONS,
  type ResonanceIndicatorDefinition,
} from '#packages/core/analysis/resonanceDefinitions.ts'
import { isAnalysisShown } from '#state/analyses/analysisEntries.ts'
import { ResonancePanelStore, useResonanceSnapshot } from '#state/analyses/ResonancePanelStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useIsExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { isReplayed } from '#state/workspace/replay/replaySlice.ts'
import { MultiTimeframeLights } from './MultiTimeframeLights.tsx'
import { BIAS_KEYS, requiredResonanceVotes } from './resonanceTexts.ts'
import './resonance.css'

/**
 * The keys are strings because the segmented row works with strings. They must read exactly as
 * `String(threshold)` prints the number, so '0.70' would never be marked as chosen.
 */
const RESONANCE_THRESHOLD_PRESETS = {
  '0.6': 'chartUi.resonance.presetLoose',
  '0.7': 'chartUi.resonance.presetStandard',
  '0.8': 'chartUi.resonance.presetStrict',
}

/**
 * The order here is the order of the groups on screen. A definition whose category has no key here
 * appears in no group.
 */
const CATEGORY_KEYS = {
  trend: 'chartUi.resonance.categoryTrend',
  oscillator: 'chartUi.resonance.categoryOscillator',
  strength: 'chartUi.resonance.categoryStrength',
  volume: 'chartUi.resonance.categoryVolume',
}

/**
 * The getter itself, not a state: `store()` reads the current state when called, so the actions
 * are reached without a subscription. Some are passed on as bare functions and must work without
 * `this`.
 */
const store = ResonancePanelStore.getState

export function ResonanceSettingsSection() {
  const { t } = useI18n()
  const { chartId } = useHostedChart()
  const config = ResonancePanelStore((state) => state.config)
  const { votes } = useResonanceSnapshot(chartId)
  const symbol = useChartSession((session) => session.symbol)
  // Replay is judged by the symbol, the external feed by the chart. Either one is enough to hide
  // the lights.
  const isInReplay = useAppStore((state) => isReplayed(state, symbol))
  const isDrill = useIsExternalFeedChart(chartId)
  // Switched-off voters count neither here nor in the hint, so with the same threshold the
  // required number moves as voters are toggled.
  const enabled = config.mountedIndicators.filter((voter) => voter.enabled).length
  const required = requiredResonanceVotes(enabled, config.threshold)

  // Every definition needs an entry in `mountedIndicators`, since the item reads `mounted.enabled`
  // without a check. A vote may be absent, as before the first calculation, and then counts as
  // neutral.
  return (
    <>
      <SettingsGroup>
        <SettingsSegmentedRow
          label={t('chartUi.resonance.threshold')}
          hint={
            enabled > 0
              ? t('chartUi.resonance.requirementDetail', { required, enabled })
              : t('chartUi.resonance.requirementHint')
          }
          value={String(config.threshold)}
          options={Object.entries(RESONANCE_THRESHOLD_PRESETS).map(([value, key]) => ({ value, label: t(key) }))}
          onChange={(value) => store().setThreshold(Number(value))}
        />
        <SettingsToggleRow
          label={t('chartUi.resonance.showLamp')}
          on={config.showFloatingLamp}
          onChange={store().setShowFloatingLamp}
        />
        <SettingsToggleRow
          label={t('chartUi.resonance.showMarkers')}
          hint={t('chartUi.resonance.showMarkersHint')}
          on={config.canvasMarkers.enabled}
          onChange={store().setCanvasMarkersEnabled}
        />
      </SettingsGroup>
      {/* The service votes on the latest bars, which a replay or a drill must not give away. */}
      {symbol && !isInReplay && !isDrill && <MultiTimeframeLights symbol={toStockInfo(symbol)} />}
      {Object.entries(CATEGORY_KEYS).map(([category, titleKey]) => (
        <SettingsGroup key={category} title={t(titleKey)}>
          {RESONANCE_INDICATOR_DEFINITIONS.filter((meta) => meta.category === category).map((meta) => (
            <ResonanceMountedItem
              key={meta.type}
              meta={meta}
              mounted={config.mountedIndicators.find(({ type }) => type === meta.type)!}
              bias={votes.find(({ type }) => type === meta.type)?.bias ?? 'neutral'}
              expanded={!!config.uiState.expandedByType[meta.type]}
            />
          ))}
        </SettingsGroup>
      ))}
      <SettingsActions>
        <SettingsAction onClick={store().enableAllIndicators}>{t('chartUi.resonance.enableAll')}</SettingsAction>
        <SettingsAction onClick={store().disableAllIndicators}>{t('chartUi.resonance.disableAll')}</SettingsAction>
        <SettingsAction onClick={store().resetConfig}>{t('chartUi.resonance.reset')}</SettingsAction>
      </SettingsActions>
    </>
  )
}

interface ItemProps {
  meta: ResonanceIndicatorDefinition
  /**
   * `ruleOverrides` holds the values that differ from the defaults; a param without an entry uses
   * its default.
   */
  mounted: MountedResonanceIndicator
  /**
   * Shown only while the voter is enabled, so the neutral fallback does not appear as the vote of
   * one that is switched off.
   */
  bias: ResonanceVote
  /**
   * Kept in the panel store under the indicator's type, not in the component, so an opened item is
   * still open after the section has been unmounted.
   */
  expanded: boolean
}

function ResonanceMountedItem({ meta: { type, overridableParams = [] }, mounted, bias, expanded }: ItemProps) {
  const { t } = useI18n()
  // Tells whether the indicator is shown on the chart, which is a different state from taking part
  // in the vote. The pin and the switch in this row therefore write to different stores.
  const isPinned = useAppStore((state) => isAnalysisShown(type, state))
  const label = t(`chartUi.resonance.voters.${type}.label`)
  // A value equal to the default is stored as `undefined`: with a default of 70, going from 75
  // back to 70 drops the override. Reading with `??` keeps an override of 0, which `||` would
  // replace by the default. The fields left in `bounds` go to the number row as they are, so a
  // definition can limit its own input.
  return (
    <>
      <SettingsToggleRow label={label} on={mounted.enabled} onChange={() => store().toggleIndicator(type)}>
        {mounted.enabled && <DirectionChip direction={bias}>{t(BIAS_KEYS[bias])}</DirectionChip>}
        <Tooltip content={t(isPinned ? 'chartUi.resonance.pinnedRemove' : 'chartUi.resonance.pinToChart')}>
          <IconButton
            size="sm"
            icon={<Icon icon={isPinned ? PinOff : Pin} size="sm" />}
            aria-label={t(isPinned ? 'chartUi.resonance.unpinAria' : 'chartUi.resonance.pinAria', { label })}
            aria-pressed={isPinned}
            onClick={() => setResonancePinnedOnChart(type, !isPinned)}
          />
        </Tooltip>
        <IconButton
          size="sm"
          icon={<Icon icon={expanded ? ChevronUp : ChevronDown} size="sm" />}
          aria-label={t(expanded ? 'chartUi.resonance.collapseParams' : 'chartUi.resonance.expandParams')}
          aria-expanded={expanded}
          onClick={() => store().setIndicatorExpanded(type, !expanded)}
        />
      </SettingsToggleRow>
      {expanded && (
        <div className="analysis-form__nested">
          <SettingsHint>{t(`chartUi.resonance.voters.${type}.description`)}</SettingsHint>
          {overridableParams.map(({ key, labelKey, descriptionKey, default: initial, ...bounds }) => (
            <SettingsNumberRow
              key={key}
              typed
              {...bounds}
              initial={initial}
              label={t(labelKey)}
              hint={descriptionKey && t(descriptionKey)}
              value={mounted.ruleOverrides?.[key] ?? initial}
              onChange={(value) => store().setRuleOverride(type, key, value === initial ? undefined : value)}
            />
          ))}
          {mounted.ruleOverrides && (
            <SettingsActions>
              <SettingsAction onClick={() => store().resetRuleOverrides(type)}>
                {t('chartUi.resonance.restoreThreshold')}
              </SettingsAction>
            </SettingsActions>
          )}
        </div>
      )}
    </>
  )
}

/** Puts a voting indicator on the chart, or takes it off. */
function setResonancePinnedOnChart(type: string, pinned: boolean): void {
  // Read through `getState`, since this runs on a click and not during a render, where a hook
  // would be needed.
  const { indicators, addIndicator, updateIndicator, removeIndicator } = useAppStore.getState()
  // Removing takes the indicator off the chart instead of hiding it. When pinning, one that is
  // there but hidden is made visible, which keeps its instance and avoids a second of the same
  // type. Only a type that is absent gets a new instance.
  if (!pinned) removeIndicator(type)
  else if (indicators.some((entry) => entry.type === type)) updateIndicator(type, { visible: true })
  else addIndicator(createIndicatorInstance(type))
}
