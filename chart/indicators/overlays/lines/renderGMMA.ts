import type { Overlay } from '#chart/indicators/overlays/Overlay.ts'
import type { PricePane } from '#chart/indicators/overlays/PricePane.ts'
import { isLineVisible } from '#chart/indicators/strokes/Pen.ts'
import { strokeSeries } from '#chart/indicators/strokes/seriesLines.ts'
import { valueAt } from '#chart/indicators/strokes/seriesValues.ts'
import type { Column } from '#packages/core/bars/BarColumns.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import { BarBatch } from './BarBatch.ts'

const BULLISH_BAND = 'rgb(95,174,183)'
const BEARISH_BAND = 'rgb(207,111,115)'

/** `from` and `to` are positions of series. */
const SHORT_GROUP = { from: 0, to: 6, bandAlpha: 0.055, color: '#5b8def', widthPx: 1 }
const LONG_GROUP = { from: 6, to: Infinity, bandAlpha: 0.035, color: '#8a8aa3', widthPx: 1.5 }

/** Draws two ribbons of averages. */
export function renderGMMA(pane: PricePane, { values, colors, config }: Overlay): void {
  const series = Object.values(values)
  const reach = { ...pane, startIndex: pane.startIndex - 1 }
  for (const { from, to, color, widthPx } of [LONG_GROUP, SHORT_GROUP]) {
    for (let position = from; position < Math.min(to, series.length); position++) {
      if (!isLineVisible(config, position)) continue
      // The instance's common line width is ignored, because it would make the two ribbons look alike.
      const width = config?.style.lineWidths?.[position] ?? widthPx
      const pen = { color: colors[position] || color, width, style: config?.style.lineStyles?.[position] }
      strokeSeries(pane.ctx, series[position]!, pen, reach)
    }
  }
}

/** Each ribbon lies on a band whose tint says whether the short one is above the long one. */
export function fillGMMABands(pane: PricePane, { values }: Overlay): void {
  const series = Object.values(values)
  const long = new Ribbon(pane, series, LONG_GROUP)
  const short = new Ribbon(pane, series, SHORT_GROUP)
  for (let i = pane.startIndex; i <= pane.endIndex; i++) {
    long.moveTo(i)
    short.moveTo(i)
    // A bar at which a ribbon has no value counts as bullish.
    const isBearish = short.mean < long.mean
    long.addBand(i, isBearish)
    short.addBand(i, isBearish)
  }
  long.fill()
  short.fill()
}

/** Walks one group of averages bar by bar, and gathers its band. */
class Ribbon {
  mean = NaN
  private min = NaN
  private max = NaN
  private readonly series: readonly Column[]
  private readonly bullish: BarBatch
  private readonly bearish: BarBatch

  constructor(
    pane: PricePane,
    allSeries: readonly Column[],
    private readonly group: typeof SHORT_GROUP,
  ) {
    this.series = allSeries.slice(group.from, group.to)
    this.bullish = new BarBatch(pane, pane.viewport.getCandleWidth())
    this.bearish = new BarBatch(pane, pane.viewport.getCandleWidth())
  }

  moveTo(index: number): void {
    let sum = 0
    let count = 0
    this.min = Infinity
    this.max = -Infinity
    for (const prices of this.series) {
      const price = valueAt(prices, index)
      if (Number.isNaN(price)) continue
      sum += price
      count++
      this.min = Math.min(this.min, price)
      this.max = Math.max(this.max, price)
    }
    this.mean = sum / count
  }

  addBand(index: number, isBearish: boolean): void {
    const batch = isBearish ? this.bearish : this.bullish
    if (this.max > this.min) batch.add(index, this.max, this.min)
  }

  fill(): void {
    this.bullish.fill(withAlpha(BULLISH_BAND, this.group.bandAlpha))
    this.bearish.fill(withAlpha(BEARISH_BAND, this.group.bandAlpha))
  }
}
