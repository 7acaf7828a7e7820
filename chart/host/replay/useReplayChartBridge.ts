import { useEffect } from 'react'
import { useChartFeed, type HostedChart } from '#chart/host/HostedChart.ts'
import { t } from '#app/i18n/i18n.ts'
import { clearIndicatorCache } from '#chart/host/indicators/indicatorCode.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { followBusyWork } from '#services/BusyWorkRegistry.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useChartPreferencesStore, type KlineAdjust } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { isExternalFeedChart } from '#state/workspace/externalFeeds.ts'
import { useTrainingBlindStore } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import { showsSymbol } from '#state/workspace/sessions/sessionSeries.ts'
import { provideQuestionGuard } from '#state/workspace/symbols/openSymbol.ts'
import { confirmTrainingExit } from './confirmTrainingExit.ts'
import { ReplayCursor } from './ReplayCursor.ts'
import { replaySituationOf } from './shownSession.ts'

declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    /** The chart ends its replay or its review. With an open training position it asks the user first. */
    'replay:exit-request': undefined
    /** A step inside the bar at `index`. */
    'replay:tick': { index: number; phase: number }
  }
}

const MAIN_CHART_ID = chartIdOf(0)

const log = createLogger('ChartReplay')
const workspace = useAppStore.getState

provideQuestionGuard(() => confirmTrainingExit('exit-replay'))
// A reload would end it, and the chart would show the very bars that it hides.
followBusyWork(useAppStore, ({ replayMode }) => replayMode, {
  reason: 'replay',
  describe: () => t('chartUi.replay.title'),
})

/** Connects a chart with the workspace's replay: its guards, its cursor and its commands. */
export function useReplayChartBridge(chart: HostedChart): void {
  const { chartIndex } = chart
  useChartFeed(chart, startReplayBridge)
  // A replay outlasts an engine that is built anew, but not the chart's place on the screen.
  useEffect(
    () => () => {
      if (replaySituationOf(chartIndex) !== 'live') workspace().setReplayMode(false)
    },
    [chartIndex],
  )
}

export function handleExitReplay(chart: HostedChart): void {
  workspace().setReplayMode(false)
  clearIndicatorCache(chart.session.symbol)
  log.info('退出重播模式')
}

function startReplayBridge(chart: HostedChart): Release {
  const situation = () => replaySituationOf(chart.chartIndex)
  const readInputs = () => (situation() === 'live' ? [] : [situation(), chart.session])
  return releaseAll(
    watchWorkspace(readInputs, () => guardReplay(chart)),
    useChartPreferencesStore.subscribe(({ klineAdjust }, before) => {
      // The bars of a question stay as they were dealt.
      const hasOwnBars = situation() !== 'live' && !isExternalFeedChart(chart.chartId)
      if (klineAdjust !== before.klineAdjust && hasOwnBars) handleExitReplay(chart)
    }),
    new ReplayCursor(chart),
    eventBus.on('replay:exit-request', () => {
      if (situation() !== 'live') void requestExit(chart)
    }),
    eventBus.on('replay:tick', ({ index, phase }) => {
      if (situation() === 'active' && index === workspace().replayIndex) workspace().setReplayPhase(phase)
    }),
  )
}

/** Ends a replay whose instrument has gone, and otherwise lets it follow the chart's timeframe and history. */
function guardReplay(chart: HostedChart): void {
  const { chartId, chartIndex, session } = chart
  if (replaySituationOf(chartIndex) === 'live') return
  const { replaySnapshot, positionBeforeRebase } = workspace()
  const replayed = replaySnapshot ?? positionBeforeRebase?.replaySnapshot
  if (!replayed) return
  if (!showsSymbol(replayed, session.symbol)) return handleExitReplay(chart)
  workspace().prepareReplaySeriesChange(chartId, session.symbol, session.timeframe)
  workspace().rebaseReplayToSession(chartId)
  workspace().extendReplayHistory()
}

async function requestExit(chart: HostedChart): Promise<void> {
  if (!(await confirmTrainingExit('exit-replay'))) return
  const { replayTrainingMode, replayIndex, setReplayTrainingMode } = workspace()
  const { trainingBlind, revealedBlind } = useTrainingBlindStore.getState()
  // Training on the chart's own instrument has a replay below it, which stays at its bar.
  const hasOwnReplay = replayTrainingMode && replayIndex >= 0 && !trainingBlind && !revealedBlind
  if (hasOwnReplay) setReplayTrainingMode(false)
  else handleExitReplay(chart)
}

/** For the user's choice. The question that the page plays has bars of one adjustment, and ends with it. */
export async function changePriceAdjustment(klineAdjust: KlineAdjust): Promise<void> {
  const { klineAdjust: shown, setKlineAdjust } = useChartPreferencesStore.getState()
  const concernsQuestion = klineAdjust !== shown && !isExternalFeedChart(MAIN_CHART_ID)
  if (!concernsQuestion || (await confirmTrainingExit('exit-replay'))) setKlineAdjust(klineAdjust)
}
