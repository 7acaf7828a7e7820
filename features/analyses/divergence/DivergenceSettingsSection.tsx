/*
 * Renders the divergence settings together with the latest results for the chart that hosts them.
 * The panel store supplies the configuration and the raw records per chart; the records are
 * filtered once by the configuration, and both the consensus and the state beside each indicator
 * are read from that filtered list. Changes go back through the store's own functions. The helpers
 * at the end turn records and hit rates into translated text and hold no state.
 */
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { askAboutDivergence, divergenceAskPayload } from '#agent/asking/objects/divergenceAsk.ts'
import { useDivergenceAsk } from '#agent/asking/objects/useDivergenceAsk.ts'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import {
  DirectionChip,
  SettingsAction,
  SettingsActions,
  SettingsGroup,
  SettingsHint,
  SettingsToggleRow,
  TermList,
} from '#features/analyses/sheet/controls.tsx'
import { SettingsNumberRow } from '#features/analyses/sheet/SettingsNumberRow.tsx'
import { useUncoverAgent } from '#features/analyses/sheet/useUncoverAgent.ts'
import {
  DIVERGENCE_SOURCES,
  visibleDivergenceRecords,
  type DivergenceHitRate,
  type DivergenceRecord,
} from '#packages/core/analysis/divergence.ts'
import { DivergencePanelStore } from '#state/analyses/DivergencePanelStore.ts'

export function DivergenceSettingsSection() {
  const { t } = useI18n()
  const { chartId, chartIndex } = useHostedChart()
  // The configuration is one object, not keyed by chart, whereas the records are looked up by
  // `chartId`. A chart with no entry yet falls back to an empty list, which leads to no consensus
  // and to the "no divergence" text beside each enabled indicator.
  const { config, chartRuntimeById, runtimeWinRates, updateConfig, toggleIndicator, resetConfig } =
    DivergencePanelStore()
  // Records are ordered by the bar at which they end.
  const records = visibleDivergenceRecords(chartRuntimeById[chartId] ?? [], config)
  const consensus = divergenceConsensus(records)
  // The hook runs once here and returns a function, which can then be called for each indicator in
  // the loop below, where a hook itself must not be called.
  const askDetailOf = useDivergenceAsk()
  const uncoverAgent = useUncoverAgent()
  const toggle = (field: 'drawOnChart' | 'showClassic' | 'showHidden' | 'showForming', labelKey: string) => ({
    label: t(labelKey),
    on: config[field],
    onChange: (on: boolean) => updateConfig({ [field]: on }),
  })
  // Leaves the limits to the rows, since they differ: the opacity runs from 10 to 100 in tens, the
  // pivot window from 2 to 10.
  const number = (field: 'idleOpacityPercent' | 'pivotWindow' | 'lookback', labelKey: string, hintKey: string) => ({
    label: t(labelKey),
    hint: t(hintKey),
    value: config[field],
    onChange: (value: number) => updateConfig({ [field]: value }),
  })

  // The opacity row exists only while marks are drawn on the chart. The hit rates are shown for
  // the chart with index 0 alone, and the check for a non-empty list must stay in front of them,
  // because the note reads `horizonBars` from the first entry. The consensus may assert its
  // `resonance`, as a record without one is never picked.
  return (
    <>
      <SettingsGroup title={t('chartUi.divergence.displaySettings')}>
        <SettingsToggleRow {...toggle('drawOnChart', 'chartUi.divergence.markOnMain')} />
        {config.drawOnChart && (
          <SettingsNumberRow
            {...number('idleOpacityPercent', 'chartUi.divergence.idleOpacity', 'chartUi.divergence.idleOpacityHint')}
            min={10}
            max={100}
            step={10}
            unit="%"
          />
        )}
        <SettingsToggleRow {...toggle('showClassic', 'chartUi.divergence.classic')} />
        <SettingsToggleRow {...toggle('showHidden', 'chartUi.divergence.hidden')} />
        <SettingsToggleRow
          {...toggle('showForming', 'chartUi.divergence.forming')}
          hint={t('chartUi.divergence.legendNote')}
        />
      </SettingsGroup>
      <SettingsGroup title={t('chartUi.divergence.detectParams')}>
        <SettingsNumberRow
          {...number('pivotWindow', 'chartUi.divergence.pivotWindow', 'chartUi.divergence.pivotWindowHint')}
          min={2}
          max={10}
        />
        <SettingsNumberRow
          {...number('lookback', 'chartUi.divergence.lookback', 'chartUi.divergence.lookbackHint')}
          min={50}
          max={500}
          step={10}
        />
      </SettingsGroup>
      {/* The results come late, and must not push a setting away from under the pointer. */}
      {consensus && (
        <SettingsGroup title={t('chartUi.divergence.consensus')}>
          <TermList
            terms={[
              [
                consensus.resonance!.indicators.join(' · '),
                <DirectionChip key="chip" direction={consensus.direction}>
                  {formingText(consensus, t) + kindText(consensus, t)}
                </DirectionChip>,
              ],
            ]}
          />
          <SettingsHint>{t('chartUi.divergence.consensusNote')}</SettingsHint>
        </SettingsGroup>
      )}
      {chartIndex === 0 && runtimeWinRates.length > 0 && (
        <SettingsGroup title={t('chartUi.divergence.history')}>
          <TermList terms={runtimeWinRates.map((rate) => [kindText(rate, t), hitRateText(rate, t)])} />
          <SettingsHint>{t('chartUi.divergence.historyNote', { bars: runtimeWinRates[0]!.horizonBars })}</SettingsHint>
        </SettingsGroup>
      )}
      <SettingsGroup
        title={`${t('chartUi.divergence.indicatorList')} · ${t('chartUi.divergence.enabledCount', { count: config.enabledIndicatorTypes.length })}`}
      >
        {DIVERGENCE_SOURCES.map(({ type, label, sourceLabel }) => {
          const isOn = config.enabledIndicatorTypes.includes(type)
          // The last match is the latest one because the records are in order of their end. An
          // indicator without a visible record gives `undefined`, which the chip below has to
          // handle.
          const latest = records.findLast(({ indicator }) => indicator === type)
          // Worked out for disabled indicators too, but used only when `isOn`. The button to ask
          // needs both a detail and a payload made from it, so it stays away if either is lacking.
          const detail = askDetailOf(label, latest)
          return (
            <SettingsToggleRow
              key={type}
              label={label === sourceLabel ? label : `${label} · ${sourceLabel}`}
              on={isOn}
              onChange={() => toggleIndicator(type)}
            >
              {isOn && (
                <DirectionChip direction={latest?.direction}>
                  {latest ? formatDivergenceLabel(latest, t) : t('chartUi.divergence.noDivergence')}
                </DirectionChip>
              )}
              {isOn && detail && divergenceAskPayload(detail) && (
                <AskAiButton
                  mark
                  scene="chart.divergence"
                  target={label}
                  onAsk={() => askAboutDivergence(detail, uncoverAgent)}
                />
              )}
            </SettingsToggleRow>
          )
        })}
        <SettingsHint>{t('chartUi.divergence.listNote')}</SettingsHint>
        <SettingsActions>
          <SettingsAction onClick={resetConfig}>{t('chartUi.divergence.restoreDefault')}</SettingsAction>
        </SettingsActions>
      </SettingsGroup>
    </>
  )
}

/** Indicators agree now only if no divergence has ended later than those they agree on. */
function divergenceConsensus(records: readonly DivergenceRecord[]): DivergenceRecord | undefined {
  // Compares with the end of the last record, so it relies on the order of the list. With ends at
  // 40, 52 and 57 and a resonance at 52 alone, the result is `undefined`, since 57 is later. If
  // two records end at 57 and just one has a resonance, that one is found whichever comes last.
  // The assertion holds because the callback does not run on an empty list.
  return records.findLast(({ resonance, endIndex }) => resonance && endIndex === records.at(-1)!.endIndex)
}

/** The parts bring their own blanks in the languages that need them. */
function formatDivergenceLabel(record: DivergenceRecord, t: Translate): string {
  // Parts that do not apply are empty strings, so joining without a separator leaves no gap. A
  // resonance is named from two indicators up, and a record without one counts as zero. The
  // strength is a fraction: 0.734 is shown as 73 percent.
  return [
    (record.resonance?.indicators.length ?? 0) >= 2 ? t('chartUi.divergence.resonanceLabel') : '',
    formingText(record, t),
    record.triple ? t('chartUi.divergence.tripleLabel') : '',
    kindText(record, t),
    t('chartUi.divergence.strengthSuffix', { percent: Math.round(record.strength * 100) }),
  ].join('')
}

function formingText({ confirmation }: DivergenceRecord, t: Translate): string {
  return confirmation === 'forming' ? t('chartUi.divergence.formingLabel') : ''
}

/**
 * Takes just the two fields it reads, so that records and hit rates can both be passed. Any kind
 * but 'hidden' adds no word, and any direction but 'bear' reads as a bottom.
 */
function kindText({ kind, direction }: Pick<DivergenceRecord, 'kind' | 'direction'>, t: Translate): string {
  return (
    (kind === 'hidden' ? t('chartUi.divergence.hiddenLabel') : '') +
    t(direction === 'bear' ? 'chartUi.divergence.dirTop' : 'chartUi.divergence.dirBottom')
  )
}

function hitRateText({ rate, samples: count }: DivergenceHitRate, t: Translate): string {
  // Tests for `null` and not for a falsy value, because a rate of 0 is a real result and must read
  // as 0 percent. A rate of 0.625 becomes 62.5 and is rounded to 63.
  return rate === null
    ? t('chartUi.divergence.samplesInsufficient', { count })
    : t('chartUi.divergence.samplesRate', { count, rate: Math.round(rate * 100) })
}
