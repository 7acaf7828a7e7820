import { create } from 'zustand'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import {
  forgetTrainedChartSymbol,
  rememberTrainedChart,
  restoreTrainedChartSymbol,
} from '#chart/host/replay/trainedCharts.ts'
import { attachDrillFeed, detachDrillFeed } from '#features/training/feed/externalChartFeed.ts'
import { openDrillHub, useDrillHubStore } from '#features/training-hub/useDrillHubStore.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { DrawingRecord } from '#packages/core/drawings/DrawingRecord.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'

/** A trade of the watched player. */
export interface ContestWatchMarker {
  id: string
  time: number
  side: 'buy' | 'sell'
  price: number
  /** A share of the account. */
  weight: number | null
  /** The trade ended the position. */
  positionClosed: boolean
}

/** What a player's chart shows over a span of time. */
export interface WatchedRange {
  candles: readonly Candle[]
  markers: readonly ContestWatchMarker[]
  drawings: readonly DrawingRecord[]
}

/** Another player's chart, on the user's main chart. */
export interface ContestWatch extends WatchedRange {
  id: string
  symbol: StockInfo
  timeframe: string
  /** "2026-06-18": a line stands before the first bar of this day. */
  startDay: string | null
  /** Brought into view at first. */
  focusTime: number | null
  returnTo: { contestId: string; publicId: string } | null
  playerName: string
  title: string
  realDisplayCode: string
  /** What the player does now, in place of a snapshot of an earlier time. */
  revealed: boolean
  updatedAtLabel: string
  indicatorNames: readonly string[]
  scriptNames: readonly string[]
  /** Scripts that only their names are known of. */
  omittedScriptNames: readonly string[]
  /** So many drawings could not be shown. */
  droppedDrawings: number
  /** Reads what has happened today, where that may be seen too. */
  loadToday?: () => Promise<WatchedRange>
}

interface ContestWatchState {
  active: ContestWatch | null
  range: 'snapshot' | 'today'
  /** What the chart shows: the snapshot, or today. */
  shown: WatchedRange | null
  rangeSwitching: boolean
}

const IDLE: ContestWatchState = { active: null, range: 'snapshot', shown: null, rangeSwitching: false }
const MAIN_CHART = 0
const MAIN_CHART_ID = chartIdOf(MAIN_CHART)
const log = createLogger('contestWatch')

export const useContestWatchStore = create<ContestWatchState>(() => IDLE)

storeStartsFresh(useContestWatchStore)

/** Shows a player's chart on the main one. Returns false when the chart can't, which the user is told. */
export function startContestWatch(watch: ContestWatch): boolean {
  rememberTrainedChart(MAIN_CHART, watch.symbol)
  if (!showRange(watch, watch)) {
    forgetTrainedChartSymbol(MAIN_CHART)
    queuedToast.warning(t('contestUi.watch.toastOpenFailed'))
    return false
  }
  useContestWatchStore.setState({ ...IDLE, active: watch, shown: watch })
  return true
}

/** Gives the main chart back. With `backToHub`, the player's place in the contest opens again. */
export function exitContestWatch({ backToHub = false } = {}): void {
  const { active } = useContestWatchStore.getState()
  if (!active) return
  useContestWatchStore.setState(IDLE)
  detachDrillFeed(MAIN_CHART_ID)
  restoreTrainedChartSymbol(MAIN_CHART)
  const { returnTo } = active
  if (!backToHub || !returnTo || useDrillHubStore.getState().hubOpen) return
  openDrillHub({ tab: 'contest', contestId: returnTo.contestId, contestPlayerId: returnTo.publicId })
}

/** Between the snapshot and today. Returns whether the chart shows the other one. */
export async function switchContestWatchRange(): Promise<boolean> {
  const { active, range, rangeSwitching } = useContestWatchStore.getState()
  if (!active?.loadToday || rangeSwitching) return false
  const next = range === 'today' ? 'snapshot' : 'today'
  useContestWatchStore.setState({ rangeSwitching: true })
  const shown = await (next === 'today' ? active.loadToday() : Promise.resolve(active)).catch((failure: unknown) => {
    log.warn("The player's day could not be read.", failure)
    return null
  })
  if (useContestWatchStore.getState().active !== active) return false
  useContestWatchStore.setState({ rangeSwitching: false })
  if (!shown || !showRange(active, shown)) {
    queuedToast.warning(t('contestUi.watch.toastTodayFailed'))
    return false
  }
  useContestWatchStore.setState({ range: next, shown })
  return true
}

function showRange({ symbol, timeframe }: ContestWatch, { candles }: WatchedRange): boolean {
  const fed = { symbol, timeframe, candles, cursorIndex: candles.length - 1 }
  return attachDrillFeed(MAIN_CHART_ID, fed, { replays: false })
}
