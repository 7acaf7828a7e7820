import { t } from '#app/i18n/i18n.ts'
import { formatTurnoverText } from '#app/i18n/numbers/amounts.ts'
import { formatVolumeByAsset, formatVolumeFigure } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { formatCompactAmount } from '#app/i18n/numbers/magnitudes.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { asZeros, measureTextInFont } from '#chart/engine/frames/measureTextCached.ts'
import { clipTo, type Rect } from '#chart/engine/frames/Surface.ts'
import type { LegendValueItem } from '#chart/engine/legend/readouts/indicatorReadoutItems.ts'
import { beginAxisLabels, LABEL_EDGE_MARGIN, panelAxisFont } from '#chart/engine/panels/drawSubPanelYAxis.ts'
import { isBullishBar } from '#chart/engine/series/VisibleBars.ts'

/** The least height, in CSS px, at which the panel gets axis labels. */
const LABELS_MIN_HEIGHT = 32
const LABEL_PITCH = 14
const LABEL_DECIMALS = [2, 1, 0]

/** Draws the bars, and on the axis their maximum and half of it. */
export function renderVolumePanel(context: PassContext, plot: Rect): void {
  const { ctx, renderers, pixelRatio } = context
  ctx.save()
  clipTo(ctx, [plot], pixelRatio)
  renderers.volumeRenderer.render()
  ctx.restore()
  if (plot.height >= LABELS_MIN_HEIGHT) drawLabels(context, plot)
}

/** Returns the volume of one bar and, where there is one, its average. */
export function getVolumeReadoutValues(context: PassContext, index: number): LegendValueItem[] {
  const { volumeRenderer } = context.renderers
  const readout = volumeRenderer.readoutAt(index)
  if (!readout) return []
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
  if (readout.ma === undefined) return [volume]
  return [volume, item('ma', `MA${readout.maPeriod}`, readout.ma, volumeRenderer.getMaColor())]
}

function drawLabels(context: PassContext, plot: Rect): void {
  const { ctx, viewport } = context
  const { volumeRenderer } = context.renderers
  const max = volumeRenderer.scaleMax()
  const x = beginAxisLabels(context)
  const room = viewport.getConfig().width - x
  const values = [max, max / 2]
  // Both labels have the same decimals, and only as many as the axis has room for.
  const fits = (decimals: number) =>
    values.every((value) => {
      const text = formatAxisFigure(context, value, decimals)
      return measureTextInFont(ctx, panelAxisFont(), asZeros(text)) <= room
    })
  const decimals = LABEL_DECIMALS.find(fits) ?? 0
  let previousY = -Infinity
  for (const value of values) {
    const barY = volumeRenderer.volumeToY(value)
    if (barY === undefined) return
    const y = Math.max(barY, plot.y + LABEL_EDGE_MARGIN)
    if (y > plot.y + plot.height - LABEL_EDGE_MARGIN || y - previousY < LABEL_PITCH) continue
    ctx.fillText(formatAxisFigure(context, value, decimals), x, y)
    previousY = y
  }
}

/** "123.45M shares" is wider than the axis, and the title shows the unit too. */
function formatAxisFigure(context: PassContext, value: number, decimals: number): string {
  const { renderers, currentMarket: market, currentSymbolCode: code } = context
  return renderers.volumeRenderer.showsTurnover()
    ? formatCompactAmount(value, decimals)
    : formatVolumeFigure(value, { market, code, decimals })
}

/** Returns a number of the volume panel, in the unit that the panel shows at present. */
export function formatVolumeMetric(
  { renderers, currentMarket, currentSymbolCode }: PassContext,
  value: number,
): string {
  return renderers.volumeRenderer.showsTurnover()
    ? formatTurnoverText(value)
    : formatVolumeByAsset(value, currentMarket, currentSymbolCode)
}
