import { useI18n } from '#app/i18n/useI18n.ts'
import {
  DirectionChip,
  SettingsAction,
  SettingsActions,
  SettingsGroup,
  SettingsHint,
  SettingsToggleRow,
  TermList,
} from '#features/analyses/sheet/controls.tsx'
import { useFirstChartTexts } from '#features/analyses/sheet/useFirstChartTexts.ts'
import type { CandleSignal, PatternStructure } from '#packages/core/analysis/patterns.ts'
import {
  CANDLE_PATTERN_CONTEXT_KEYS,
  CANDLE_PATTERN_NAME_KEYS,
  CANDLE_PATTERN_STATE_KEYS,
  PATTERN_NAME_KEYS,
  PATTERN_STATE_KEYS,
} from '#packages/core/analysis/patternVocabulary.ts'
import { summarizePatternCounts } from '#packages/core/analysis/selectAnnotations.ts'
import { PatternRecognitionStore, type PatternParams } from '#state/analyses/recognitionStores.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

/** The status of the first chart's recognition, the card of the selected pattern, and what the charts draw. */
export function PatternSettingsSection() {
  const { t } = useI18n()
  const { status, result, selectedId, params, updateParams, resetParams } = PatternRecognitionStore()
  const isReplay = useAppStore(({ replayMode, replayChartIndex }) => replayMode && replayChartIndex === 0)
  const structure = result?.structures.find(({ id }) => id === selectedId)
  const candle = result?.candles.find(({ id }) => id === selectedId)
  const toggle = (field: keyof PatternParams, labelKey: string) => ({
    label: t(labelKey),
    on: params[field],
    onChange: (on: boolean) => updateParams({ [field]: on }),
  })
  const summary =
    result && (result.structures.length > 0 || candle)
      ? t('chartUi.patterns.settings.scaleSummary', summarizePatternCounts(result))
      : t('chartUi.patterns.status.empty')

  return (
    <>
      {structure && <ChartPatternCard structure={structure} />}
      {candle && <CandlePatternCard candle={candle} />}
      <SettingsGroup>
        {status !== 'idle' && (
          <SettingsHint role="status">
            {status === 'ready' ? summary : t(`chartUi.patterns.status.${status}`)}
          </SettingsHint>
        )}
        <SettingsToggleRow {...toggle('showStructures', 'chartUi.patterns.settings.structures')} />
        <SettingsToggleRow {...toggle('showCandles', 'chartUi.patterns.settings.candles')} />
        <SettingsToggleRow
          {...toggle('showHistory', 'chartUi.patterns.settings.history')}
          hint={t('chartUi.patterns.settings.historyHint')}
        />
        <SettingsActions>
          <SettingsAction onClick={resetParams}>{t('chartUi.patterns.settings.reset')}</SettingsAction>
        </SettingsActions>
        {isReplay && <SettingsHint>{t('chartUi.patterns.settings.replayHint')}</SettingsHint>}
        <SettingsHint>{t('chartUi.patterns.card.disclaimer')}</SettingsHint>
      </SettingsGroup>
    </>
  )
}

function ChartPatternCard({ structure }: { structure: PatternStructure }) {
  const { t } = useI18n()
  const { priceText, timeText } = useFirstChartTexts()
  const { pattern, direction, state, levels, confirmedAt, breakoutVolumeRatio } = structure
  return (
    <SettingsGroup
      title={t(PATTERN_NAME_KEYS[pattern])}
      aside={<DirectionChip direction={direction}>{t(PATTERN_STATE_KEYS[state])}</DirectionChip>}
    >
      <TermList
        terms={[
          [t('chartUi.patterns.card.breakout'), priceText(levels.breakout)],
          [t('chartUi.patterns.card.target'), priceText(levels.target)],
          [t('chartUi.patterns.card.invalidation'), priceText(levels.invalidation)],
          [t('chartUi.patterns.card.detectedAt'), timeText(structure.detectedAt)],
          !!confirmedAt && [t('chartUi.patterns.card.confirmedAt'), timeText(confirmedAt)],
        ]}
      />
      {!!breakoutVolumeRatio && (
        <SettingsHint>{t('chartUi.patterns.card.volumeRatio', { ratio: breakoutVolumeRatio.toFixed(1) })}</SettingsHint>
      )}
    </SettingsGroup>
  )
}

function CandlePatternCard({ candle: { pattern, direction, state, context } }: { candle: CandleSignal }) {
  const { t } = useI18n()
  return (
    <SettingsGroup
      title={t(CANDLE_PATTERN_NAME_KEYS[pattern])}
      aside={<DirectionChip direction={direction}>{t(CANDLE_PATTERN_STATE_KEYS[state])}</DirectionChip>}
    >
      <SettingsHint>{t(CANDLE_PATTERN_CONTEXT_KEYS[context])}</SettingsHint>
      <SettingsHint>{t('chartUi.patterns.card.candleHint')}</SettingsHint>
    </SettingsGroup>
  )
}
