// A question that the page deals by itself, for somebody who is signed out: a real stock, whose name and dates the page
// keeps to itself.
import { rememberTrainedChart } from '#chart/host/replay/trainedCharts.ts'
import { useTrainingFutureStore } from '#market-data/charts/research/useTrainingFutureStore.ts'
import { toSeriesRevisionStamp } from '#market-data/charts/seriesStatus.ts'
import { fetchCandlesFirstPage } from '#market-data/facade/candleReads.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { isSameInstrument } from '#packages/core/instruments/isSameInstrument.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { hasEditionFeature } from '#packages/core/markets/edition.ts'
import { boardOfCode } from '#packages/core/markets/priceLimits.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { ANONYMOUS_INTERVALS } from '#packages/core/wire/bars.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf, type MarketAuthority } from '#state/workspace/sessions/ChartSession.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { setReplaySnapshotFromTraining } from './setReplaySnapshotFromTraining.ts'
import { TrainingPickError } from './startFailures.ts'
import type { TrainingBoard } from './trainingSettings.ts'
import { loadTrainingUniverse } from './trainingUniverse.ts'

/**
 * An anchor never lies before this index, so the user sees at least 120 bars ahead of the one on
 * which the question opens.
 */
const MIN_HISTORY_BARS = 120
/**
 * Asked only of a stock whose whole history fits in the first page. When the service has more, the
 * span of the page says nothing about the stock's age.
 */
const MIN_SPAN_MS = 350 * DAY_MS
const MIN_DAILY_TURNOVER = 10_000_000
const TURNOVER_BARS = 20
/** With fewer known turnovers, nothing is said about how much a stock is traded. */
const MIN_TURNOVERS = 10
/**
 * Each candidate gets one page of this size and no second one, so a question is drawn from the
 * bars of that page alone.
 */
const BARS_PER_CANDIDATE = 3000
/**
 * Bounds the waiting, as each attempt reads a page of bars.
 */
const MAX_CANDIDATES = 6
const MAIN_CHART = 0

export interface LocalStartOptions {
  board: TrainingBoard
  /** How many bars can be played. */
  questionBars: number
  /** Returns 0 to 1. */
  rng?: () => number
  /**
   * Gets 0.34 once the list of stocks is there, then a step for each attempt, up to 0.9. It is not
   * told about the end, which the returned promise shows.
   */
  onProgress?: (fraction: number) => void
}

interface Question {
  symbol: StockInfo
  timeframe: string
  candles: readonly Candle[]
  /**
   * Index in `candles` of the last bar that the user sees when the question opens.
   */
  anchor: number
  authority: MarketAuthority
  noMoreHistory: boolean
}

/** Returns false when the chart or its settings have changed meanwhile. Throws a `TrainingPickError`. */
export async function startLocalQuestion(
  options: LocalStartOptions,
  signal: AbortSignal,
  onStarted: () => void,
): Promise<boolean> {
  const { rng = Math.random, questionBars, onProgress } = options
  // Has to come before the first await, since it remembers the state against which each later
  // check compares.
  const isValid = watchStart(signal)
  const { symbol: shown, timeframe: chosen } = useAppStore.getState().getChartSession(chartIdOf(MAIN_CHART))
  // A chosen interval that is not open to anonymous visitors gives way to daily bars.
  const timeframe = ANONYMOUS_INTERVALS.find((interval) => interval === chosen) ?? '1d'
  const universe = await loadTrainingUniverse()
  if (!isValid()) return false
  onProgress?.(0.34)

  const candidates = filterTrainingBoard(trainingStockCandidates(universe, shown), options.board)
  let failures = 0
  let attempts = 0
  while (attempts < MAX_CANDIDATES && candidates.length > 0) {
    // Taking the stock out of the list keeps it from being tried twice. With 8 left and a draw of
    // 0.5, the one at index 4 goes.
    const [symbol] = candidates.splice(Math.floor(rng() * candidates.length), 1)
    attempts++
    onProgress?.(0.34 + 0.56 * (attempts / MAX_CANDIDATES))
    try {
      // A stock that makes no question uses up an attempt but is not a failure. That difference
      // decides the reason given at the end.
      const question = await readQuestion(symbol!, timeframe, { questionBars, rng, signal })
      if (!isValid()) return false
      if (question) {
        show(question, questionBars, onStarted)
        return true
      }
    } catch (failure) {
      // Comes first because an aborted read rejects too, and a start that was given up should end
      // quietly with false, not count as a network failure.
      if (!isValid()) return false
      if (failure instanceof TrainingPickError) throw failure
      failures++
    }
  }
  // Blames the network only if every attempt threw. Six attempts with five failures and one
  // unsuitable stock give "empty", and so does a list without candidates, where nothing was
  // attempted.
  throw new TrainingPickError(attempts > 0 && failures === attempts ? 'network' : 'empty')
}

/** One record for each stock, without the one that the user is looking at. */
export function trainingStockCandidates(universe: readonly StockInfo[], shown: StockInfo | null): StockInfo[] {
  // Of two records with the same key the later one stays, at the place of the earlier one.
  const byKey = new Map(universe.map((stock) => [canonicalSymbolKey(stock), stock]))
  return [...byKey.values()].filter((stock) => !isSameInstrument(stock, shown))
}

export function filterTrainingBoard(candidates: readonly StockInfo[], board: TrainingBoard): StockInfo[] {
  // Without the A-share feature the chosen board is ignored, and all candidates pass.
  const isAnyBoard = board === 'random' || !hasEditionFeature('a-share-training')
  return candidates.filter(({ code }) => isAnyBoard || boardOfCode(code) === board)
}

/**
 * Remembers the replay state, symbol, timeframe and price adjustment, and returns a check that
 * holds while none of them has changed and the signal is not aborted. Values are compared by
 * identity, so the symbol goes in as its key: a new object for the same stock is no change.
 */
function watchStart(signal: AbortSignal): () => boolean {
  const read = () => {
    const { replayMode, replaySnapshot, replayIndex, getChartSession } = useAppStore.getState()
    const { symbol, timeframe } = getChartSession(chartIdOf(MAIN_CHART))
    const { klineAdjust } = useChartPreferencesStore.getState()
    return [replayMode, replaySnapshot, replayIndex, canonicalSymbolKey(symbol), timeframe, klineAdjust]
  }
  const before = read()
  return () => !signal.aborted && read().every((value, index) => value === before[index])
}

interface ReadOptions {
  questionBars: number
  rng: () => number
  signal: AbortSignal
}

/** Returns undefined for a stock whose history does not make a question. */
async function readQuestion(
  symbol: StockInfo,
  timeframe: string,
  { questionBars, rng, signal }: ReadOptions,
): Promise<Question | undefined> {
  const { klineAdjust: adjust } = useChartPreferencesStore.getState()
  const page = await fetchCandlesFirstPage(symbol, timeframe, signal, { countBack: BARS_PER_CANDIDATE, adjust })
  // Dropped before anything is counted, so a bar that is still forming can be neither the anchor
  // nor one of the bars to play.
  const candles = page.candles.filter(({ _factState }) => _factState !== 'forming')
  const authority = toSeriesRevisionStamp(page.meta, timeframe)
  const isShort = !page.hasMore && spanOf(candles) < MIN_SPAN_MS
  // The last anchor that still leaves `questionBars` bars after it. With 1000 bars and 60 to play
  // it is 939, and 939 + 60 is the last index, 999.
  const highest = candles.length - 1 - questionBars
  if (!authority || isShort || highest < MIN_HISTORY_BARS) return undefined

  // Both ends can be drawn. For a highest of 939 there are 820 places: a draw of 0 gives 120, and
  // 0.5 gives 530.
  const anchor = MIN_HISTORY_BARS + Math.floor(rng() * (highest - MIN_HISTORY_BARS + 1))
  // Looks at the 20 bars that end on the anchor, so what comes later has no say in the choice. For
  // anchor 530 these are 511 to 530. The threshold is a daily amount, hence only daily bars are
  // judged.
  if (timeframe === '1d' && isHardlyTraded(candles.slice(anchor + 1 - TURNOVER_BARS, anchor + 1))) return undefined
  return { symbol, timeframe, candles, anchor, authority, noMoreHistory: !page.hasMore }
}

function spanOf(candles: readonly Candle[]): number {
  return candles.length > 0 ? candles.at(-1)!.time - candles[0]!.time : 0
}

/**
 * Missing and zero turnovers are left out of the mean instead of pulling it down. Twelve known
 * ones with a mean of 8 million make a stock hardly traded; with nine known ones the answer is
 * false whatever they are.
 */
function isHardlyTraded(candles: readonly Candle[]): boolean {
  const turnovers = candles.map(({ turnover = 0 }) => turnover).filter((turnover) => turnover > 0)
  const sum = turnovers.reduce((total, turnover) => total + turnover, 0)
  return turnovers.length >= MIN_TURNOVERS && sum / turnovers.length < MIN_DAILY_TURNOVER
}

/** In one go, so that the chart never shows half of it. */
function show({ symbol, timeframe, candles, anchor, ...facts }: Question, questionBars: number, onStarted: () => void) {
  const chartId = chartIdOf(MAIN_CHART)
  // Holds the bars up to the last one to be played. For anchor 530 and 60 bars that is 0 to 590,
  // and `future` begins at 591.
  const sample = candles.slice(0, anchor + questionBars + 1)
  const future = candles.slice(sample.length)
  const anchorTime = candles[anchor]!.time
  onStarted()
  const questionNo = localQuestionNumber(`${canonicalSymbolKey(symbol)}:${anchorTime}`)
  const hidden = { questionNo, anchorTime, symbolCode: symbol.code, chartIndex: MAIN_CHART }
  // Set before the symbol is selected, so the chart does not get the real stock while its name and
  // dates are still open.
  useTrainingBlindStore.getState().setTrainingBlind({ active: true, ...hidden })
  const endTime = sample.at(-1)!.time
  useTrainingFutureStore
    .getState()
    .setTrainingFuture(future.length > 0 ? { chartId, endTime, candles: future, revealCount: questionBars } : null)
  rememberTrainedChart(MAIN_CHART, symbol)
  void selectChartSymbol(symbol, { chartIndex: MAIN_CHART, trusted: 'catalog', transient: true })
  useAppStore.getState().setTimeframe(timeframe)
  useAppStore.getState().setReplayMode(true)
  useAppStore.getState().setReplayTrainingMode(true)
  // Comes last because it copies the chart's session and then lays the question's own bars over
  // it. `facts` brings the authority and `noMoreHistory`.
  setReplaySnapshotFromTraining({ chartId, symbol, timeframe, candles: sample, cursorIndex: anchor, ...facts })
}

/** The same question has the same number whenever it is dealt. */
export function localQuestionNumber(identity: string): number {
  let hash = 0
  // The remainder at each step keeps the number small and the result within 1 to 9999. "AB" gives
  // 65, then 65 * 31 + 66 = 2081, so the number is 2082. Different questions can share one.
  for (const character of identity) hash = (hash * 31 + character.codePointAt(0)!) % 9999
  return hash + 1
}
