/*
 * Keeps the engine's own analyses in step with the workspace's indicator list. When the list, an
 * analysis's parameters or the chart's timeframe change, the entries that apply to this chart are
 * compared with those of the run before, and the controller is told about each type that is found
 * in either. The entries of the last run are the only state kept between runs.
 */
import { AnalysisScheduler } from '#analysis/scheduling/AnalysisScheduler.ts'
import { DOW_LEGEND_POSITION_KEY } from '#chart/host/controller/chartCallbacks.ts'
import type { HostedChart } from '#chart/host/HostedChart.ts'
import { unpackVolumeProfileParams } from '#chart/indicators/catalogue/volumeProfilePacking.ts'
import { watchWorkspace } from '#market-data/charts/chartItems.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import type { Point } from '#packages/core/math/Point.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { readStoredJson } from '#state/persistence/storedJson.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { indicatorsOnChart } from './indicatorsOnChart.ts'

const workspace = useAppStore.getState

/** Switches the analyses that the engine computes by itself on and off, as the indicator list has them. */
export function switchAnalyses(chart: HostedChart): Release {
  const { controller } = chart
  const context = controller.getContext()
  // The scheduler is adopted once for a context. A later call for the same chart finds it there
  // and keeps it.
  if (!context.analyses) context.adoptPart('analyses', new AnalysisScheduler(context))
  let before: IndicatorConfig[] = []
  // Whatever the callback depends on must be listed here, or its change starts no run. The
  // timeframe counts because it decides which entries the chart shows.
  const readInputs = () => {
    const { indicators, smcParams, chanLunParams, dowTheoryParams } = workspace()
    return [indicators, smcParams, chanLunParams, dowTheoryParams, chart.session.timeframe]
  }
  return watchWorkspace(readInputs, () => {
    const { smcParams, chanLunParams, dowTheoryParams } = workspace()
    const entries = indicatorsOnChart(chart)
    // An analysis that the list has never named is left alone, so that its code need not be loaded.
    const follow = (type: string, apply: (isShown: boolean, entry?: IndicatorConfig) => void) => {
      const entry = entries.find((candidate) => candidate.type === type)
      // An entry that has just left the list is still found in the former one, so its analysis is
      // switched off once. On the next run neither list has it, and it is left alone.
      if (entry || before.some((candidate) => candidate.type === type)) apply(isVisible(entry), entry)
    }
    // Read from the former entries, so that a mere change of parameters does not count as showing
    // the analysis anew.
    const wasDowShown = isVisible(before.find(({ type }) => type === 'DOW_THEORY'))
    follow('SMC', (isShown) => controller.setSMC(isShown, smcParams))
    follow('MAIN_FORCE', (isShown) => controller.setMainForce(isShown))
    follow('CHANLUN', (enabled) => controller.setChanLun(enabled, { ...chanLunParams, enabled }))
    follow('VOLUME_PROFILE', (isShown, entry) => {
      controller.setShowVolumeProfile(isShown)
      // A removed entry has no parameters to unpack, so only the switch is passed on.
      if (entry) controller.setVolumeProfileParams(unpackVolumeProfileParams(entry.params))
    })
    follow('DOW_THEORY', (isShown) => {
      controller.setDowTheory(isShown)
      if (!isShown) return
      controller.updateDowTheoryParams(dowTheoryParams)
      // From then on each chart's legend stays where it is, also when that of another is dragged.
      if (!wasDowShown) controller.setDowLegendPosition(storedLegendPosition())
    })
    // This comes last, because the steps above still compare with the former entries.
    before = entries
  })
}

/**
 * A missing entry is hidden, while one without a visible field is shown.
 */
function isVisible(entry: IndicatorConfig | undefined): boolean {
  return !!entry && entry.visible !== false
}

/**
 * Both coordinates must be finite numbers. If the stored value is no record, or has only one of
 * them, the result is null.
 */
function storedLegendPosition(): Point | null {
  const stored = readStoredJson(DOW_LEGEND_POSITION_KEY)
  const { x, y } = isRecord(stored) ? stored : {}
  return isFiniteNumber(x) && isFiniteNumber(y) ? { x, y } : null
}
