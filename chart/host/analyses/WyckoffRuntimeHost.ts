/*
 * Draws the Wyckoff structures that the data service finds and describes the most relevant state
 * in the chart's legend. useRecognition supplies one runtime, which feeds both outputs: an effect
 * passes its result to the engine as annotations, and a memoized status line goes to the legend.
 * Selection and highlight come from a shared store and count only on the chart that owns its
 * runtime.
 */
import { useEffect, useMemo } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import { useLegendSource, type StatusLine } from '#chart/host/legend/legendSources.ts'
import { pickWyckoffStructure, selectWyckoffAnnotations } from '#packages/core/analysis/selectAnnotations.ts'
import type { WyckoffResult } from '#packages/core/analysis/wyckoff.ts'
import { WYCKOFF_KIND_KEYS, WYCKOFF_PHASE_KEYS } from '#packages/core/analysis/wyckoffVocabulary.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { WyckoffStructureStore, type AnalysisRuntime } from '#state/analyses/recognitionStores.ts'
import { ownsStoreRuntime } from './followBars.ts'
import { followServerAnalysis, toggleSelection, useRecognition } from './useRecognition.ts'

const followServer = followServerAnalysis<WyckoffResult>(DATA_ROUTES.wyckoff)

/** Shows Wyckoff structures on the surrounding chart, and their status in its legend, while it is mounted. */
export function WyckoffRuntimeHost(): null {
  const chart = useHostedChart()
  const { t } = useI18n()
  const runtime = useRecognition(followServer, WyckoffStructureStore)
  const { result } = runtime
  const params = WyckoffStructureStore((state) => state.params)
  const selectedId = WyckoffStructureStore((state) => (ownsStoreRuntime(chart) ? state.selectedId : null))
  // Other charts read null, so a change of the highlight neither renders them again nor redraws
  // their annotations.
  const highlight = WyckoffStructureStore((state) => (ownsStoreRuntime(chart) ? state.highlight : null))

  useEffect(() => {
    const { controller } = chart
    controller.setWyckoffAnnotations(
      result && selectWyckoffAnnotations(result, { ...params, selectedId, highlight }),
      true,
    )
    if (ownsStoreRuntime(chart))
      controller.setOnWyckoffLabelClick((id) => toggleSelection(WyckoffStructureStore, 'WYCKOFF', id))
    // Runs before every new set of annotations as well as on unmount; a disposed controller is
    // left alone.
    return () => {
      if (!chart.isDisposed) controller.setWyckoffAnnotations(null, false)
    }
  }, [chart, result, params, selectedId, highlight])
  // The memo hands the legend the same object until the runtime or the language function changes.
  useLegendSource({ statusLines: useMemo(() => ({ builtin_WYCKOFF: wyckoffLegendStatus(runtime, t) }), [runtime, t]) })
  return null
}

/**
 * Until the runtime is ready the line is muted and names the status, with idle worded as loading.
 */
function wyckoffLegendStatus({ status, result }: AnalysisRuntime<WyckoffResult>, t: Translate): StatusLine {
  if (status !== 'ready')
    return { text: t(`chartUi.wyckoff.legend.${status === 'idle' ? 'loading' : status}`), muted: true }
  const structure = pickWyckoffStructure(result, null)
  // Ready without a picked structure has two wordings: "ended" if the result does list structures,
  // "empty" if it lists none.
  if (!structure)
    return {
      text: t(result?.structures.length ? 'chartUi.wyckoff.legend.ended' : 'chartUi.wyckoff.legend.empty'),
      muted: true,
    }
  const kind = t(WYCKOFF_KIND_KEYS[structure.kind])
  const name = structure.hypothesis ? t('chartUi.wyckoff.legend.hypothesisOf', { kind }) : kind
  return { text: `${name} · ${t(WYCKOFF_PHASE_KEYS[structure.phase])}`, muted: false }
}
