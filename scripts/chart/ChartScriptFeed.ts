/*
 * Supplies one chart's script runner with bars and passes its output to the chart. Changes of
 * bars, chart preferences or ChanLun parameters call `followBars`, and the runner then pulls a
 * snapshot through `readInput`. The list of scripts comes from outside, through
 * `runner.setScripts`. Each subscription is handed to `own`, so its lifetime is tied to that of
 * the feed.
 */
import { instrumentOf } from '#chart/engine/context/ChartState.ts'
import { scriptIdOfPanelKey } from '#chart/engine/panels/scriptPanelKey.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { shownSessionOf } from '#chart/host/replay/shownSession.ts'
import { ChartScriptOutputs } from '#chart/host/scripts/ChartScriptOutputs.ts'
import { chartSeriesKnowledge } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import { ScriptResultBridge } from '#chart/host/scripts/ScriptResultBridge.ts'
import { sliceBars } from '#packages/core/bars/BarColumns.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { barCloseTime } from '#packages/core/markets/bar-grid/barCloseTime.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useChartPreferencesStore } from '#state/preferences/useChartPreferencesStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { inspectTables } from './inspectTables.ts'
import { ScriptRunner, type RunnerInput } from './ScriptRunner.ts'

/** Everything that joins the user's scripts to one chart, for as long as its engine lives. */
export class ChartScriptFeed extends Owner {
  readonly runner: ScriptRunner

  constructor(private readonly chart: HostedChart) {
    super()
    const outputs = this.own(new ChartScriptOutputs(chart))
    this.own(new ScriptResultBridge(outputs, useScriptStore.getState))
    // The runner gets a function and not a snapshot, because it reads the bars again when a run
    // that waited in a queue gets its turn.
    this.runner = this.own(new ScriptRunner(outputs, () => this.readInput()))
    this.own(chart.barsChanged.add(() => this.runner.followBars()))
    this.own(useChartPreferencesStore.subscribe(() => this.runner.followBars()))
    this.own(
      useAppStore.subscribe((state, before) => {
        // Without this comparison any change in the app store would make the runner consider its
        // scripts.
        if (state.chanLunParams !== before.chanLunParams) this.runner.followBars()
      }),
    )
    this.own(inspectTables(outputs, () => this.runner.scriptsWithTables()))

    const followSwitch = () =>
      chart.controller.setScriptSignalShapesVisible(useScriptStore.getState().showScriptSignalShapes)
    // The subscription reports later changes only, so the present value is applied by hand first.
    followSwitch()
    this.own(useScriptStore.subscribe(followSwitch))
    // A script whose panel the user closes is switched off. Otherwise its next result would bring the panel back.
    this.own(
      eventBus.on('script:panel-closed', ({ panelKey }) =>
        useScriptStore.getState().deactivateScript(scriptIdOfPanelKey(panelKey) ?? ''),
      ),
    )
  }

  /**
   * A null result makes the runner start nothing. It is given while the chart is disposed or has
   * no series knowledge, or while session and engine name different instruments.
   */
  private readInput(): RunnerInput | null {
    const { chart } = this
    const knowledge = chart.isDisposed ? null : chartSeriesKnowledge(chart.chartIndex)
    const { symbol } = shownSessionOf(chart)
    const context = chart.controller.getContext()
    // The engine learns of another instrument a moment after the session.
    if (!knowledge || symbol?.code !== context.currentSymbolCode) return null
    const bars = context.viewport.getAllCandles()
    // The last bar counts as forming only in the live phase and while its close lies ahead of the
    // clock. In a replay it is thus finished, whatever the time.
    const closeTime = barCloseTime(instrumentOf(context), knowledge.timeframe, knowledge.time)
    return {
      bars: sliceBars(bars, 0, lastKnownIndex(context.viewport) + 1),
      knowledge,
      symbol,
      isLastBarForming: knowledge.phase === 'live' && closeTime > Date.now(),
      generation: bars.generation,
      version: bars.version,
    }
  }
}
