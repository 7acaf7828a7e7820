import { barDeviceWidths } from '#chart/engine/series/primitives/barGeometry.ts'
import { BarPainter } from '#chart/engine/series/rules/screen/BarPainter.ts'
import type { SeriesDrawContext } from '#chart/engine/series/rules/SeriesDrawContext.ts'
import type { VisibleBars } from '#chart/engine/series/VisibleBars.ts'
import { paintByDirection, sortByDirection } from './sortBars.ts'

/** Body widths in slots: without volume, and with the greatest one in view. */
const MIN_WIDTH = 0.2
const MAX_WIDTH = 1.5
const SHARE_WITHOUT_VOLUMES = 0.5

export function drawVolumeCandles(context: SeriesDrawContext, bars: VisibleBars): void {
  const { ctx, metrics, viewport, buffers } = context
  const slot = viewport.getCandleWidth()
  const painter = new BarPainter(ctx, metrics, buffers.screen.place(viewport, bars, bars))
  // While even the widest body is no wider than its wick, all are alike.
  const { bodyDev: widestDev, wickDev } = barDeviceWidths(metrics, slot * MAX_WIDTH, slot)
  sortByDirection(context, bars)
  paintByDirection(context, painter, { wickDev, bodyDev: widestDev === wickDev ? wickDev : bodyWidths(context, bars) })
}

/** In device pixels, by position. */
function bodyWidths({ metrics, viewport }: SeriesDrawContext, { volume, length }: VisibleBars): Int32Array {
  const slot = viewport.getCandleWidth()
  let maxVolume = 0
  for (let k = 0; k < length; k++) if (volume[k]! > maxVolume) maxVolume = volume[k]!
  const widths = new Int32Array(length)
  for (let k = 0; k < length; k++) {
    const share = maxVolume > 0 ? volume[k]! / maxVolume || 0 : SHARE_WITHOUT_VOLUMES
    widths[k] = barDeviceWidths(metrics, slot * (MIN_WIDTH + (MAX_WIDTH - MIN_WIDTH) * share), slot).bodyDev
  }
  return widths
}
