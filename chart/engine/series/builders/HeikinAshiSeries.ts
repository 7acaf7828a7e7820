import type { BarsMark, ChartBars } from '#chart/engine/bars/ChartBars.ts'
import { emptyColumn, type BarColumns, type Column } from '#packages/core/bars/BarColumns.ts'

const SPARE_BARS = 1024

/** Returns NaN for a bar whose prices are not all positive, or whose high lies below its low. */
export function heikinAshiClose(bars: Pick<BarColumns, 'open' | 'high' | 'low' | 'close'>, index: number): number {
  const open = bars.open[index]!
  const high = bars.high[index]!
  const low = bars.low[index]!
  const close = bars.close[index]!
  const mean = (open + high + low + close) / 4
  return open > 0 && close > 0 && low > 0 && high >= low && mean < Infinity ? mean : NaN
}

/**
 * Holds the heikin-ashi opens and closes by bar index. An invalid bar repeats the values before it, which are NaN
 * until the first valid bar.
 */
export class HeikinAshiSeries {
  haOpen = emptyColumn(0)
  haClose = emptyColumn(0)
  private mark: BarsMark | undefined

  sync(bars: ChartBars): void {
    const from = bars.firstChangedSince(this.mark)
    this.mark = bars.mark()
    if (bars.length > this.haOpen.length) {
      this.haOpen = grown(this.haOpen, bars.length)
      this.haClose = grown(this.haClose, bars.length)
    }
    const { haOpen, haClose } = this
    let open = haOpen[from - 1] ?? NaN
    let close = haClose[from - 1] ?? NaN
    for (let i = from; i < bars.length; i++) {
      const next = heikinAshiClose(bars, i)
      if (!Number.isNaN(next)) {
        open = Number.isNaN(open) ? (bars.open[i]! + bars.close[i]!) / 2 : (open + close) / 2
        close = next
      }
      haOpen[i] = open
      haClose[i] = close
    }
  }
}

function grown(column: Column, length: number): Column {
  const larger = new Float64Array(length + SPARE_BARS)
  larger.set(column)
  return larger
}
