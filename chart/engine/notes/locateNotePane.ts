import { t } from '#app/i18n/i18n.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import { getPlotClipRect } from '#chart/engine/frames/getPlotClipRect.ts'
import type { SubPanel } from '#chart/engine/frames/layout/SubPanel.ts'
import type { Rect } from '#chart/engine/frames/Surface.ts'
import { formatIndicatorValue } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { openIndicatorPanel, type IndicatorTools } from '#chart/engine/marks/indicatorPanels.ts'
import { formatVolumeMetric } from '#chart/engine/panels/volume/volumePanel.ts'
import type { AgentNotePane } from '#packages/core/analysis/agentNotes.ts'
import { NOTE_LINES } from '#packages/core/analysis/noteLines.ts'
import { INDICATOR_OUTPUT_LINE_NAMES } from '#packages/core/indicators/indicatorMeta.ts'
import type { IndicatorResult } from '#packages/core/indicators/IndicatorResult.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'

/** A point is drawn when its value is this close to the panel's own, as a share of the value or of the amplitude. */
const AGREEMENT = 0.05

/** The panel that notes are drawn in, be it the volume's or an indicator's. */
export interface AgentNoteGeometry {
  slot: string
  plot: Rect
  label: string
  /** Returns NaN for a value that the panel cannot place. The y may lie outside the plot. */
  toY: (value: number) => number
  /** Returns what the panel itself shows at a bar. */
  ownAt(line: string, index: number): number | undefined
  /** How far the values in view reach from zero, for an indicator that swings around it; 0 for any other. */
  amplitude: number
  format(value: number): string
}

/** Returns undefined when the panel is not there, is collapsed, or no longer shows what the notes were written about. */
export function locateNotePane(
  context: PassContext,
  tools: IndicatorTools,
  pane: AgentNotePane,
): AgentNoteGeometry | undefined {
  if (pane.target.pane === 'volume') return locateVolume(context)
  const { indicatorId: type, params } = pane.target
  const subPanel = chooseSubPanel(
    context.subPanels.filter((each) => each.type === type),
    pane,
  )
  if (!type || !subPanel || !tools.indicatorParamsMatch(type, params, subPanel.instanceParams)) return undefined
  const panel = openIndicatorPanel(context, tools, subPanel)
  if (!panel) return undefined
  const isMacd = type === 'MACD'
  return {
    slot: `sub:${context.subPanels.indexOf(subPanel)}`,
    plot: panel.plot,
    label: subPanel.title || type,
    toY: panel.toY,
    ownAt(line, index) {
      const value = noteSeriesOf(type, panel.values, line)?.[index]
      return isFiniteNumber(value) ? value : undefined
    },
    amplitude: noteAmplitudeOf(type, panel.values, context.viewport.getVisibleRange()),
    format: (value) => (isMacd ? formatIndicatorValue(type, value, context) : formatPrice({ priceDecimals: 2 }, value)),
  }
}

function locateVolume(context: PassContext): AgentNoteGeometry | undefined {
  const { viewport, showVolume, renderers } = context
  const { volumeRenderer } = renderers
  const { top, height } = volumeRenderer.getPanelRect()
  if (!showVolume || height <= 0) return undefined
  return {
    slot: 'volume',
    plot: { ...getPlotClipRect(viewport.getConfig()), y: top, height },
    label: t('renderUi.agentNote.volumePane'),
    toY: (value) => (value >= 0 && value <= volumeRenderer.scaleMax() ? (volumeRenderer.volumeToY(value) ?? NaN) : NaN),
    ownAt: (_, index) => volumeRenderer.readoutAt(index)?.metric || undefined,
    amplitude: 0,
    format: (value) => formatVolumeMetric(context, value),
  }
}

function chooseSubPanel(candidates: readonly SubPanel[], { target, instanceKey }: AgentNotePane): SubPanel | undefined {
  const key = target.instanceId ?? instanceKey
  const named = key ? candidates.find((candidate) => candidate.instanceKey === key) : undefined
  return named ?? (!target.instanceId && candidates.length === 1 ? candidates[0] : undefined)
}

/** Finds a note's series. A note may name it as the agent reads it, by its key or by its label in the legend. */
export function noteSeriesOf(type: string, values: IndicatorResult['values'], line: string) {
  const key = Object.entries(NOTE_LINES[type] ?? {}).find(([, name]) => name === line)?.[0] ?? line
  if (Object.hasOwn(values, key)) return values[key]
  return Object.values(values)[INDICATOR_OUTPUT_LINE_NAMES.get(type)?.indexOf(line) ?? -1]
}

/** Lines that swing around zero come close to it, where a share of the value itself would allow no difference at all. */
export function noteAmplitudeOf(
  type: string,
  values: IndicatorResult['values'],
  { start, end }: { start: number; end: number },
): number {
  let amplitude = 0
  if (type !== 'MACD') return amplitude
  for (const series of Object.values(values)) {
    for (let i = start; i <= end; i++) if (Math.abs(series[i]!) > amplitude) amplitude = Math.abs(series[i]!)
  }
  return amplitude
}

/** A note that disagrees with its panel was written about other bars. */
export function agreesWithPanel(value: number, own: number, amplitude: number): boolean {
  return Math.abs(own - value) <= AGREEMENT * Math.max(Math.abs(own), amplitude)
}
