/*
 * Builds the legend's volume entries from what the volume renderer reports for a bar. The renderer
 * decides between turnover and volume and supplies the average with its period and colour, while
 * the bar's own prices decide the colour of the volume.
 */
import { t } from '#app/i18n/i18n.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatVolumeMetric } from '#chart/engine/panels/volume/formatVolumeMetric.ts'
import { isBullishBar } from '#chart/engine/series/isBullishBar.ts'
import { hasNoCentralizedVolume } from '#packages/core/instruments/classifyInstrument.ts'
import type { LegendValueItem } from './LegendValueItem.ts'

/** The volume of one bar and, where there is one, its average. */
export function getVolumeReadoutValues(context: PassContext, index: number): LegendValueItem[] {
  const { volumeRenderer } = context.renderers
  const readout = volumeRenderer.readoutAt(index)
  // Instruments without centralized volume show nothing, even if the renderer has a readout.
  if (!readout || hasNoCentralizedVolume({ symbolCode: context.currentSymbolCode })) return []
  const { open, close, prevClose } = context.viewport.getAllCandles()
  const { bullish, bearish } = context.theme.colors
  const item = (key: string, label: string, value: number, color: string): LegendValueItem => ({
    key,
    label,
    value,
    displayValue: formatVolumeMetric(context, value),
    color,
  })
  const volume = item(
    'volume',
    readout.turnover ? t('renderUi.chart.turnover') : t('renderUi.chart.volume'),
    readout.metric,
    isBullishBar(open[index]!, close[index]!, prevClose[index]) ? bullish : bearish,
  )
  // Only undefined means that there is no average here, so an average of 0 is still listed.
  if (readout.ma === undefined) return [volume]
  return [volume, item('ma', `MA${readout.maPeriod}`, readout.ma, volumeRenderer.getMaColor())]
}
