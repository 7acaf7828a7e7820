/*
 * Draws the settings of pattern recognition: a status line, the switches for what is drawn, and a
 * card for the selected pattern. Its data comes from the recognition store, and changes go back
 * through `updateParams` and `resetParams`. The selected id is looked up among the structures and
 * among the candle signals. Each kind has its own card, because a structure brings price levels
 * and a candle signal brings a context instead. On a click, either card hands its facts and a
 * translated sentence to `askAboutPattern`.
 */
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { askAboutPattern } from '#agent/asking/objects/patternAsk.ts'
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
import { LoginToViewState } from '#features/account/LoginToViewState.tsx'
import { FirstChartNote, useFirstChartTexts } from '#features/analyses/sheet/firstChart.tsx'
import { useUncoverAgent } from '#features/analyses/sheet/useUncoverAgent.ts'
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
  // An id that the current result does not hold finds nothing here or among the candles, so no
  // card shows, though the selection itself stays in the store.
  const structure = result?.structures.find(({ id }) => id === selectedId)
  const candle = result?.candles.find(({ id }) => id === selectedId)
  // Makes the props of one switch. The field name becomes a computed key, so `showCandles` sends
  // `{ showCandles: on }` and names no other param.
  const toggle = (field: keyof PatternParams, labelKey: string) => ({
    label: t(labelKey),
    on: params[field],
    onChange: (on: boolean) => updateParams({ [field]: on }),
  })
  // Unselected candles do not count as a find: with no structures and five candles the text is the
  // empty one, until one of those candles is selected and the counts appear.
  const summary =
    result && (result.structures.length > 0 || candle)
      ? t('chartUi.patterns.settings.scaleSummary', summarizePatternCounts(result))
      : t('chartUi.patterns.status.empty')

  // While idle, neither the note nor the status line appears. A status other than `idle`,
  // `signedOut` and `ready` becomes the last part of a translation key, so a new one needs a text
  // of that name.
  return (
    <>
      {status !== 'idle' && <FirstChartNote />}
      {structure && <ChartPatternCard structure={structure} />}
      {candle && <CandlePatternCard candle={candle} />}
      <SettingsGroup>
        {status !== 'idle' && (
          <SettingsHint role="status">
            {status === 'signedOut' ? (
              <LoginToViewState />
            ) : status === 'ready' ? (
              summary
            ) : (
              t(`chartUi.patterns.status.${status}`)
            )}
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
  const uncoverAgent = useUncoverAgent()
  const { pattern, direction, state, levels, detectedAt, confirmedAt, breakoutVolumeRatio } = structure
  const name = t(PATTERN_NAME_KEYS[pattern])
  const stateText = t(PATTERN_STATE_KEYS[state])
  // Formatted once, so that the term list and the question to the agent show the same prices.
  const prices = {
    breakout: priceText(levels.breakout),
    target: priceText(levels.target),
    invalidation: priceText(levels.invalidation),
  }
  // A target of zero or none is left out of the facts, and the sentence then comes from
  // `askDetailNoTarget`. A structure that has hit its target still counts as broken out, hence the
  // two states behind `breakout`.
  const ask = () =>
    askAboutPattern(
      {
        name,
        state,
        breakout: state === 'confirmed' || state === 'target_hit',
        target: levels.target || undefined,
        invalidation: levels.invalidation,
        detectedAtMs: detectedAt,
        confirmedAtMs: confirmedAt,
        volumeRatio: breakoutVolumeRatio || undefined,
      },
      t(`chartUi.patterns.card.${levels.target ? 'askDetail' : 'askDetailNoTarget'}`, { state: stateText, ...prices }),
      uncoverAgent,
    )
  // `TermList` gets `false` in place of the last term when there is no confirmation time. The `!!`
  // before the volume ratio matters, because React would print a bare 0. A ratio of 1.849 reads
  // 1.8.
  return (
    <SettingsGroup title={name} aside={<DirectionChip direction={direction}>{stateText}</DirectionChip>}>
      <TermList
        terms={[
          [t('chartUi.patterns.card.breakout'), prices.breakout],
          [t('chartUi.patterns.card.target'), prices.target],
          [t('chartUi.patterns.card.invalidation'), prices.invalidation],
          [t('chartUi.patterns.card.detectedAt'), timeText(detectedAt)],
          !!confirmedAt && [t('chartUi.patterns.card.confirmedAt'), timeText(confirmedAt)],
        ]}
      />
      {!!breakoutVolumeRatio && (
        <SettingsHint>{t('chartUi.patterns.card.volumeRatio', { ratio: breakoutVolumeRatio.toFixed(1) })}</SettingsHint>
      )}
      <SettingsActions>
        <AskAiButton scene="patterns.card" size="sm" showLabel onAsk={ask} />
      </SettingsActions>
    </SettingsGroup>
  )
}

function CandlePatternCard({ candle }: { candle: CandleSignal }) {
  const { t } = useI18n()
  const uncoverAgent = useUncoverAgent()
  const { pattern, direction, state, context, bars, confirmedAt } = candle
  const name = t(CANDLE_PATTERN_NAME_KEYS[pattern])
  const stateText = t(CANDLE_PATTERN_STATE_KEYS[state])
  const contextText = t(CANDLE_PATTERN_CONTEXT_KEYS[context])
  // The signal is dated by the last entry of `bars`; an empty list leaves the detection time
  // undefined.
  const ask = () =>
    askAboutPattern(
      { name, state, detectedAtMs: bars.at(-1), confirmedAtMs: confirmedAt },
      t('chartUi.patterns.card.askDetailCandle', { state: stateText, context: contextText }),
      uncoverAgent,
    )
  return (
    <SettingsGroup title={name} aside={<DirectionChip direction={direction}>{stateText}</DirectionChip>}>
      <SettingsHint>{contextText}</SettingsHint>
      <SettingsHint>{t('chartUi.patterns.card.candleHint')}</SettingsHint>
      <SettingsActions>
        <AskAiButton scene="patterns.card" size="sm" showLabel onAsk={ask} />
      </SettingsActions>
    </SettingsGroup>
  )
}
