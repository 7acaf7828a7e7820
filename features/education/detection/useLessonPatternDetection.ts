import { useCallback, useEffect, useRef, useState } from 'react'
import { create } from 'zustand'
import { formatAskBarDate } from '#agent/asking/entry/askTexts.ts'
import { getLocale, t } from '#app/i18n/i18n.ts'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { announce } from '#app/kit/status/announce.ts'
import { blindDistanceLabel } from '#chart/engine/axes/time/trainingBlind.ts'
import { getResearchCandles } from '#market-data/charts/research/useResearchCandles.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { blindQuestionOf } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectActiveTimeframe, selectShownStock } from '#state/workspace/symbols/chartSlots.ts'
import type { LessonDetector, LessonPatternMatch } from './LessonDetector.ts'

/** A scan takes the newest bars. */
export const DETECTION_BAR_COUNT = 500
const MAX_MATCHES = 20

/** The intraday view has a price line and no candles. */
export const isDetectionTimeframeSupported = (timeframe: string) => timeframe !== 'intraday'

/** A match on the chart. Its times find it again after earlier bars have loaded. */
export interface LocatedMatch extends LessonPatternMatch {
  startTime: number
  endTime: number
  /** The time of the last bar as the chart shows it. */
  when: string
}

export interface DetectionResults {
  /** The surest first. */
  matches: readonly LocatedMatch[]
  timeframe: string
  scannedCount: number
  /** As `shownSymbolCode` gives it. */
  symbolCode: string | undefined
  /** The chart was being replayed. */
  isReplay: boolean
}

export type LessonPatternDetection = ReturnType<typeof useLessonPatternDetection>

const log = createLogger('PatternDetect')

interface Findings {
  /** The language in which the matches are named. */
  locale?: string
  results?: DetectionResults | undefined
  /** The match that the chart shows. */
  marked?: LocatedMatch | undefined
}

/** They outlive the panel, because on a phone a look at a match leaves it, and the next one is chosen on the way back. */
const useFindings = create<Findings>(() => ({}))
storeStartsFresh(useFindings)
eventBus.on('education:clearHighlight', forgetMark)

/** Looks for a lesson's pattern on the active chart. One runner serves all lessons of a panel. */
export function useLessonPatternDetection() {
  const { locale } = useI18n()
  const findings = useFindings()
  const { results, marked }: Findings = findings.locale === locale ? findings : {}
  const [scanning, setScanning] = useState(false)
  const [error, setError] = useState<string>()
  /** The newest run. One that was cleared away, or whose panel has closed, is no longer it. */
  const run = useRef<object>(undefined)
  useEffect(() => () => void (run.current = undefined), [])

  const detect = useCallback(async (detector: LessonDetector | undefined, label: string) => {
    if (!detector) return setError(t('eduPanel.detect.noDetector'))
    const state = useAppStore.getState()
    const timeframe = selectActiveTimeframe(state)
    const timeframeLabel = translateTimeframeLabel(timeframe, t)
    const symbolCode = shownSymbolCode(state)
    if (!isDetectionTimeframeSupported(timeframe)) {
      return setError(t('eduPanel.detect.unsupportedTimeframe', { timeframe: timeframeLabel }))
    }
    const shown = activeView()
    if (shown.candles.length === 0) return setError(t('eduPanel.detect.noCandles'))
    setScanning(true)
    setError(undefined)
    const thisRun = (run.current = {})
    await nextPaint()
    if (run.current !== thisRun) return
    try {
      const matches = locateMatches(shown, detector, { title: label, state })
      const scannedCount = Math.min(DETECTION_BAR_COUNT, shown.candles.length)
      clearMark()
      announce(
        matches.length > 0
          ? t('eduPanel.panel.detectFound', { count: matches.length })
          : t('eduPanel.panel.detectEmpty', { count: scannedCount, timeframe: timeframeLabel }),
      )
      const isReplay = isActiveChartReplayed(state)
      const found = { matches, timeframe, scannedCount, symbolCode, isReplay }
      useFindings.setState({ locale: getLocale(), results: found })
    } catch (failure) {
      log.error('[PatternDetect] 识别出错:', failure)
      setError(t('eduPanel.detect.failed'))
    }
    setScanning(false)
  }, [])

  /** A marked match goes from the chart too, since nothing would tell what the mark is about. */
  const clearResults = useCallback(() => {
    clearMark()
    run.current = undefined
    setScanning(false)
    useFindings.setState({ results: undefined })
    setError(undefined)
  }, [])

  const isSupported = useCallback(
    () => isDetectionTimeframeSupported(selectActiveTimeframe(useAppStore.getState())),
    [],
  )

  return { results, marked, scanning, error, detect, locatePattern, clearResults, isSupported }
}

/**
 * Names what the active chart shows, be it a training question. It has the market too, because 000001 is an index in
 * Shanghai and a bank in Shenzhen.
 */
export function shownSymbolCode(state: AppState): string | undefined {
  const stock = selectShownStock(state)
  return stock ? toQualifiedCode(stock) : undefined
}

export function useIsStillShown(results: DetectionResults): boolean {
  return useAppStore((state) => isStillShown(state, results))
}

/** The mark does not outlast the bars that it stood on. */
export function forgetMark(): void {
  useFindings.setState({ marked: undefined })
}

/** Whether the active chart shows what was scanned. A replay that has begun since hides the later bars. */
export function isStillShown(state: AppState, { symbolCode, timeframe, isReplay }: DetectionResults): boolean {
  return (
    selectActiveTimeframe(state) === timeframe &&
    shownSymbolCode(state) === symbolCode &&
    (isReplay || !isActiveChartReplayed(state))
  )
}

/** Beside a replayed chart, others go on with all their bars. */
const isActiveChartReplayed = ({ replayMode, replayChartIndex, activeChartIndex }: AppState) =>
  replayMode && replayChartIndex === activeChartIndex

/** In a replay, the bars that are still to come stay out of it. */
function activeView(): ReturnType<typeof getResearchCandles> {
  return getResearchCandles(chartIdOf(useAppStore.getState().activeChartIndex))
}

function locateMatches(
  { candles, partialTail }: ReturnType<typeof activeView>,
  detector: LessonDetector,
  { title, state }: { title: string; state: AppState },
): LocatedMatch[] {
  const offset = Math.max(0, candles.length - DETECTION_BAR_COUNT)
  // A bar that has only begun, be it in a replay, has little volume and no shape yet.
  const scanned = candles
    .slice(offset, partialTail ? -1 : undefined)
    .filter(({ _factState }) => _factState !== 'forming')
    .map(({ open, high, low, close, volume }) => ({ open, high, low, close, volume }))
  return detector(scanned, t)
    .map((match) => {
      const [startIndex, endIndex] = [match.startIndex + offset, match.endIndex + offset]
      const times = { startTime: candles[startIndex]!.time, endTime: candles[endIndex]!.time }
      const when = barTimeText(candles, endIndex, state)
      return { ...match, startIndex, endIndex, ...times, when, label: match.label || title }
    })
    .sort((a, b) => b.confidence - a.confidence)
    .slice(0, MAX_MATCHES)
}

/** A blind question hides all dates, so there it is the distance from the question's bar, as on the time axis. */
function barTimeText(candles: readonly Candle[], index: number, state: AppState): string {
  const question = blindQuestionOf(state.activeChartIndex)
  if (question) {
    // A longer bar may have begun before the question's moment.
    const anchorTime = question.anchorTime ?? candles[0]!.time
    return blindDistanceLabel(index - candles.findLastIndex(({ time }) => time <= anchorTime))
  }
  const stock = selectShownStock(state)
  return stock ? formatAskBarDate(candles[index]!.time, stock, selectActiveTimeframe(state)) : ''
}

/** Asks the chart to show a match. */
function locatePattern(match: LocatedMatch): void {
  const { startTime, endTime, label, confidence } = match
  const { candles } = activeView()
  const start = candles.findIndex(({ time }) => time === startTime)
  const end = candles.findIndex(({ time }) => time === endTime)
  if (start < 0 || end < 0) return
  useFindings.setState({ marked: match })
  eventBus.emit('education:highlightPattern', { start, end, label, confidence })
}

function clearMark(): void {
  eventBus.emit('education:clearHighlight', undefined)
}

/** The state "scanning" is on the screen by then. */
async function nextPaint(): Promise<void> {
  await new Promise((resolve) => requestAnimationFrame(resolve))
  await new Promise((resolve) => setTimeout(resolve))
}
