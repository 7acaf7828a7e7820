/*
 * Connects React to the script runner of the surrounding chart. A feed is started for the hosted
 * chart and its runner kept in state, and `ActiveScripts` is mounted once that runner exists.
 * Visible scripts go to the runner through `setScripts`, and their state comes back through
 * `runner.status` to be shown in the legend.
 */
import { useCallback, useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { useI18n } from '#app/i18n/useI18n.ts'
import { addContextMenuRows } from '#chart/host/context-menu/contextMenuRows.ts'
import { useChartFeed, useHostedChart, type HostedChart } from '#chart/host/HostedChart.ts'
import { useLegendSource, type LegendItem, type StatusLine } from '#chart/host/legend/legendSources.ts'
import { describeDiagnostic } from '#scripts/editor/translateScriptMessage.ts'
import { useActiveStrategyCatalogItems } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { editScriptLater } from '#scripts/studio/studioDock.ts'
import { activeScriptsOf, type ActiveScript } from './activeScripts.ts'
import { ANCHOR_VWAP_ROW } from './anchorVwap.ts'
import { ChartScriptFeed } from './ChartScriptFeed.ts'
import type { ScriptRunner, ScriptStatus } from './ScriptRunner.ts'

// Runs as the module loads, so the row is added once and not again for each chart.
addContextMenuRows('chart', [ANCHOR_VWAP_ROW])

/** The layer that runs the active scripts on the surrounding chart and lists them in its legend. It renders nothing. */
export function ChartScripts() {
  const [runner, setRunner] = useState<ScriptRunner>()
  // `start` sets state and so causes another render. The empty dependency list keeps it the same
  // function, so `useChartFeed` does not see a new one each time.
  const start = useCallback((chart: HostedChart) => {
    const feed = new ChartScriptFeed(chart)
    setRunner(feed.runner)
    return feed
  }, [])
  useChartFeed(useHostedChart(), start)
  return runner ? <ActiveScripts runner={runner} /> : null
}

function ActiveScripts({ runner }: { runner: ScriptRunner }) {
  const { locale } = useI18n()
  const items = useActiveStrategyCatalogItems()
  // The selector builds a new object on each call. `useShallow` compares its five fields, so other
  // changes in the store do not render this component again.
  const settings = useScriptStore(
    useShallow(
      ({ activeScriptIds, scriptVisibilityById, scriptInputOverridesById, savedScripts, strategyLibrary }) => ({
        activeScriptIds,
        scriptVisibilityById,
        scriptInputOverridesById,
        savedScripts,
        strategyLibrary,
      }),
    ),
  )
  const scripts = useMemo(() => activeScriptsOf(items, settings), [items, settings])
  // Hidden scripts are left out, so the runner stops them and drops their output. The legend below
  // still lists them, or the user could not show them again.
  useEffect(() => runner.setScripts(scripts.filter((script) => script.isVisible)), [runner, scripts])

  const status = useStore(runner.status)
  useLegendSource(
    useMemo(
      () => ({
        items: scripts.map((script) => legendItemOf(script, status[script.scriptId])),
        statusLines: statusLinesOf(status),
      }),
      // oxlint-disable-next-line react-hooks/exhaustive-deps -- The status lines are texts of the language.
      [scripts, status, locale],
    ),
  )
  return null
}

/**
 * `status` is undefined until a run of the script has been published, and the row then stands
 * under the price pane. The prefix `script_` must match the keys of `statusLinesOf`, or an error
 * would not find its row.
 */
function legendItemOf({ scriptId, item, isVisible }: ActiveScript, status: ScriptStatus | undefined): LegendItem {
  const store = useScriptStore.getState()
  return {
    id: `script_${scriptId}`,
    name: item.title || scriptId,
    description: item.description ? [item.description] : undefined,
    // A script that has no panel, as after a failure, is listed on the price pane whatever it declares.
    category: status?.hasPanel ? 'sub' : 'overlay',
    visible: isVisible,
    onToggleVisibility: () => store.toggleScriptVisible(scriptId),
    onSettings: item.source === 'custom' ? () => editScriptLater(item.id) : undefined,
    isCode: true,
    onRemove: () => store.deactivateScript(scriptId),
  }
}

/**
 * Scripts without an error get no entry. If `a` has failed and `b` has not, the result holds
 * `script_a` alone.
 */
function statusLinesOf(status: Record<string, ScriptStatus>): Record<string, StatusLine> {
  return Object.fromEntries(
    Object.entries(status).flatMap(([id, { error }]) =>
      error ? [[`script_${id}`, { text: describeDiagnostic(error), muted: false, isProblem: true }]] : [],
    ),
  )
}
