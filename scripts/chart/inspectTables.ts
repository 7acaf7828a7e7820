/*
 * Follows the pointer over one chart and, once it has rested, runs the scripts that have tables
 * over the candles up to that bar. The pointed time is the shared state: each change of it
 * restarts the wait, and an answer counts only while its time is still the pointed one. Leaving
 * the chart, a new generation of candles and the release all clear the tables through the same
 * path.
 */
import { shownSessionOf } from '#chart/host/replay/shownSession.ts'
import type { ChartScriptOutputs } from '#chart/host/scripts/ChartScriptOutputs.ts'
import { chartSeriesKnowledge, seriesKeyOf } from '#chart/host/scripts/chartSeriesKnowledge.ts'
import { createScriptBarInspector } from '#chart/host/scripts/createScriptBarInspector.ts'
import { toBarColumns } from '#packages/core/bars/BarColumns.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { Timer } from '#packages/core/lifetime/Timer.ts'
import { loadScriptRunOptions } from '#scripts/run/loadScriptRunOptions.ts'
import { quickRunScript } from '#scripts/runtime/ChartBridge.ts'
import { useMousePositionStore } from '#state/workspace/useMousePositionStore.ts'
import type { ActiveScript } from './activeScripts.ts'

const POINTER_REST_MS = 200

/** While the pointer rests on an older bar, the scripts' tables show what they held at that bar. */
export function inspectTables(outputs: ChartScriptOutputs, scriptsWithTables: () => ActiveScript[]): Release {
  const { chart } = outputs
  const inspector = createScriptBarInspector({ submit: tablesAfter })
  const resting = new Timer()
  let pointedTime: number | undefined

  async function tablesAfter({ item, inputOverrides }: ActiveScript, candles: readonly Candle[]) {
    const { symbol, timeframe } = shownSessionOf(chart)
    if (!symbol) return null
    const bars = toBarColumns(candles)
    const { options } = await loadScriptRunOptions({
      code: item.code,
      symbol,
      timeframe,
      candles: bars,
      inputOverrides,
    })
    const { tables, errors } = await quickRunScript(item.code, bars, { engineConfig: options })
    // Errors alone give null, while tables that came in spite of errors are kept.
    return errors.length > 0 && tables.length === 0 ? null : tables
  }

  async function inspect(time: number): Promise<void> {
    const knowledge = chartSeriesKnowledge(chart.chartIndex)
    if (!knowledge) return
    const { candles } = shownSessionOf(chart)
    // The last bar at or before the time: with bars at 100, 160 and 220, a time of 200 gives index
    // 1.
    const barIndex = candles.findLastIndex((candle) => candle.time <= time)
    // Older bars put in front shift every index, so the first bar's time is part of the key.
    const seriesKey = `${seriesKeyOf(knowledge)}|${candles[0]?.time}`
    const tables = await inspector.inspect({ scripts: scriptsWithTables(), barIndex, candles, seriesKey })
    // The pointer may have moved on while the scripts ran, and a late answer must not cover the
    // newer state.
    if (time === pointedTime)
      outputs.showTablesOfBar(tables.size > 0 ? { time: candles[barIndex]!.time, tables } : null)
  }

  function pointAt(time: number | undefined): void {
    // A repeated time must not restart the wait.
    if (time === pointedTime) return
    pointedTime = time
    resting.clear()
    if (time === undefined || scriptsWithTables().length === 0) outputs.showTablesOfBar(null)
    else resting.start(POINTER_REST_MS, () => void inspect(time))
  }

  let { generation } = chart.controller.getViewport().getAllCandles()
  return releaseAll(
    useMousePositionStore.subscribe(({ mousePosition: at }) =>
      pointAt(at?.chartIndex === chart.chartIndex ? at.time : undefined),
    ),
    chart.barsChanged.add(() => {
      // Bars can change within one generation, and then the tables stay.
      const before = generation
      generation = chart.controller.getViewport().getAllCandles().generation
      if (generation !== before) pointAt(undefined)
    }),
    () => pointAt(undefined),
  )
}
