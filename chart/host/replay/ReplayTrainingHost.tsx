import { useHostedChart } from '#chart/host/HostedChart.ts'
import type { AppState } from '#state/workspace/AppState.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { ChartSession } from '#state/workspace/sessions/ChartSession.ts'
import { jumpToDate } from './jumpToDate.ts'
import { ReplayControls } from './ReplayControls.tsx'
import { getDateAtIndex } from './replayDates.ts'
import { ScissorsHint } from './ScissorsHint.tsx'
import { replaySituationOf } from './shownSession.ts'
import { handleExitReplay } from './useReplayChartBridge.ts'
import './replayBar.css'

/**
 * The strip below a chart that is being replayed: first the choice of the start, then the controls. In training it only
 * serves the choice; the lobby and the dock are layers and panes of their own.
 */
export function ReplayTrainingHost() {
  const chart = useHostedChart()
  const seriesOf = (state: AppState): ChartSession => state.replaySnapshot ?? state.getChartSession(chart.chartId)
  const isSelecting = useAppStore((state) => replaySituationOf(chart.chartIndex, state) === 'selecting')
  const maxDate = useAppStore((state) => getDateAtIndex(seriesOf(state), state.isChoosingTrainingStart ? -2 : -1))
  const exit = () => handleExitReplay(chart)
  const cancel = () => {
    const { isChoosingTrainingStart, chooseTrainingStart } = useAppStore.getState()
    if (isChoosingTrainingStart) chooseTrainingStart(false)
    else exit()
  }
  const jump = { maxDate, onJumpToDate: (date: string) => jumpToDate(chart, date) }
  return (
    <div className="replay-bar">
      {isSelecting ? <ScissorsHint {...jump} onCancel={cancel} /> : <ReplayControls {...jump} onExitReplay={exit} />}
    </div>
  )
}
