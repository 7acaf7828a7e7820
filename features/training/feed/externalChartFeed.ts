// Puts the bars of a question on the main chart, as a replay that grows. They come from the drill service, so the bar
// service must leave the chart alone meanwhile.
import { isSameCandle, isUsableCandleFact } from '#market-data/bars/candleFacts.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { normalizeTimeframe } from '#packages/core/markets/timeframes/normalizeTimeframe.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import {
  attachExternalFeed,
  detachExternalFeed,
  isExternalFeedChart,
  setExternalFeedHandler,
  setExternalFeedStatus,
} from '#state/workspace/externalFeeds.ts'
import { chartIdOf, type ChartSession, type ChartSessionMutation } from '#state/workspace/sessions/ChartSession.ts'
import { nextRequestId, withBars } from '#state/workspace/sessions/sessionSeries.ts'
import { shownChartCount } from '#state/workspace/symbols/chartSlots.ts'

interface FedBars {
  symbol: StockInfo
  timeframe: string
  candles: readonly Candle[]
  /** The last bar that the user may see. */
  cursorIndex: number
  /** The time that the user has reached, if that bar ends before it. */
  reachedTime?: number
}

/** The question's bars in another timeframe. Null when the user has been told why there are none. */
export type ProvidedBars = Pick<FedBars, 'candles' | 'cursorIndex' | 'reachedTime'> | null

type TimeframeProvider = (timeframe: string) => Promise<ProvidedBars>

const MAIN_CHART_ID = chartIdOf(0)

const log = createLogger('externalChartFeed')
const workspace = useAppStore.getState

let provider: TimeframeProvider | null = null
/** Only the newest switch of the timeframe counts. */
let lastSwitch = 0

onStartFresh(() => (provider = null))

/**
 * Puts the bars on the chart, as a replay in training unless `replays` is off. Returns false when the chart cannot show
 * them.
 */
export function attachDrillFeed(chartId: string, { cursorIndex, ...fed }: FedBars, { replays = true } = {}): boolean {
  const candles = normalizeFedBars(fed.candles)
  const cursor = fed.candles[cursorIndex]
  const isAlone = chartId === MAIN_CHART_ID && shownChartCount(workspace()) === 1
  if (!isAlone || !candles || !cursor) {
    log.warn('The chart cannot be fed.', { chartId, count: fed.candles.length, cursorIndex })
    return false
  }
  setExternalFeedHandler((fedChart, timeframe) => void switchFedTimeframe(fedChart, timeframe))
  attachExternalFeed(chartId, fed.symbol)
  workspace().setReplayMode(false)
  workspace().visitMainChart()
  eventBus.emit('show-chart')
  const session = fedSession(chartId, { ...fed, candles }, 'replace')
  useAppStore.setState({
    currentSymbol: fed.symbol,
    currentSymbolTransient: true,
    timeframe: session.timeframe,
    ...withSession(session),
  })
  if (replays) {
    workspace().setReplayMode(true)
    workspace().setReplayTrainingMode(true)
    useAppStore.setState(replayAt(session, cursor.time))
  }
  workspace().reconcileChartSessions()
  return true
}

/** Adds what a step has revealed. Returns false when the chart is not fed, or the bars are unusable. */
export function appendDrillFeed(chartId: string, bars: readonly Candle[], cursorIndex: number): boolean {
  const { symbol, timeframe, candles: held } = workspace().getChartSession(chartId)
  const news = normalizeFedBars(bars) ?? []
  const last = held.at(-1)
  const kept = last && news[0] && news[0].time <= last.time ? held.filter(({ time }) => time < news[0]!.time) : held
  const candles = kept.concat(news)
  const cursor = candles[cursorIndex]
  if (!isExternalFeedChart(chartId) || !symbol || !cursor) {
    log.warn('The bars cannot be added.', { chartId, count: bars.length, cursorIndex })
    return false
  }
  const hasNews = candles.length !== held.length || !news.every((bar, i) => isSameCandle(held[kept.length + i], bar))
  if (hasNews) {
    const session = fedSession(chartId, { symbol, timeframe, candles }, kept === held ? 'append' : 'replace')
    useAppStore.setState({ ...withSession(session), ...replayAt(session, cursor.time) })
  } else if (workspace().replayMode && workspace().replayCursorTime !== cursor.time) {
    useAppStore.setState(replayAt(workspace().getChartSession(chartId), cursor.time))
  }
  return true
}

/** Replaces all bars, as after a change of the timeframe or when the true dates have come. */
export function resyncDrillFeed(chartId: string, fed: Partial<FedBars> & Pick<FedBars, 'candles' | 'cursorIndex'>) {
  const shown = workspace().getChartSession(chartId)
  const symbol = fed.symbol ?? shown.symbol
  const timeframe = normalizeTimeframe(fed.timeframe ?? shown.timeframe)
  const candles = normalizeFedBars(fed.candles)
  const cursor = fed.candles[fed.cursorIndex]
  if (!isExternalFeedChart(chartId) || !symbol || !candles || !cursor) {
    log.warn('The bars cannot be replaced.', { chartId, count: fed.candles.length, cursorIndex: fed.cursorIndex })
    return false
  }
  const session = fedSession(chartId, { symbol, timeframe, candles }, 'replace')
  useAppStore.setState({ timeframe, ...withSession(session), ...replayAt(session, cursor.time, fed.reachedTime) })
  return true
}

export function detachDrillFeed(chartId: string): void {
  if (!isExternalFeedChart(chartId)) return
  workspace().setReplayMode(false)
  detachExternalFeed(chartId)
  setDrillTimeframeProvider(null)
}

/** Answers the timeframes that the user picks on the fed chart. */
export function setDrillTimeframeProvider(provided: TimeframeProvider | null): void {
  provider = provided
  lastSwitch++
}

async function switchFedTimeframe(chartId: string, timeframe: string): Promise<void> {
  const isLatest = numberSwitch()
  if (workspace().getChartSession(chartId).timeframe === timeframe) return setExternalFeedStatus(chartId, null)
  const fail = (error: 'no-provider' | 'unavailable' | 'invalid-data') =>
    setExternalFeedStatus(chartId, { switching: false, error, requested: timeframe })
  if (!provider) return fail('no-provider')

  setExternalFeedStatus(chartId, { switching: true, error: null, requested: timeframe })
  const provided = await provider(timeframe).catch((error) => {
    log.warn(`The bars of ${timeframe} could not be read.`, error)
    return null
  })
  if (!isLatest() || !isExternalFeedChart(chartId)) return
  if (!provided?.candles.length) return fail('unavailable')
  if (!resyncDrillFeed(chartId, { timeframe, ...provided })) return fail('invalid-data')
  setExternalFeedStatus(chartId, null)
}

function numberSwitch(): () => boolean {
  const number = ++lastSwitch
  return () => number === lastSwitch
}

/** In order of time, one for each. Null when one of the bars is unusable, or there are none. */
function normalizeFedBars(bars: readonly Candle[]): Candle[] | null {
  if (bars.length === 0 || !bars.every(isUsableCandleFact)) return null
  const byTime = new Map(bars.map((bar) => [bar.time, bar]))
  return [...byTime.values()].sort((a, b) => a.time - b.time)
}

function fedSession(
  chartId: string,
  { symbol, timeframe, candles }: Omit<FedBars, 'cursorIndex'>,
  mode: ChartSessionMutation['mode'],
): ChartSession {
  const normalized = normalizeTimeframe(timeframe)
  const session: ChartSession = {
    ...workspace().getChartSession(chartId),
    symbol,
    timeframe: normalized,
    seriesSymbolKey: canonicalSymbolKey(symbol),
    seriesTimeframe: normalized,
    loading: false,
    error: null,
    emptyMessage: null,
    // Answers to what the chart asked for before are refused.
    requestId: nextRequestId(),
    marketAuthority: null,
    marketState: null,
    noMoreHistory: true,
    freshness: 'fresh',
    klineStatus: 'ready',
  }
  return withBars(session, { candles, mode })
}

function withSession(session: ChartSession) {
  return { chartSessions: { ...workspace().chartSessions, [session.chartId]: session } }
}

/** The replay's fields go into the store together with the bars, since each change is worked through by every chart. */
function replayAt(session: ChartSession, cursorTime: number, reachedTime?: number): Partial<AppState> {
  if (!workspace().replayMode) return {}
  return {
    replaySnapshot: { ...session, lastMutation: null },
    replayIndex: session.candles.findIndex(({ time }) => time === cursorTime),
    replayCursorTime: cursorTime,
    replayPhase: -1,
    replayRebaseCutoffTime: reachedTime ?? null,
  }
}
