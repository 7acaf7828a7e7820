import { lastKnownIndex, type PriceSource, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { ElementSeries, type ElementBuilder } from './ElementSeries.ts'

/** The plot is cut into at least this many slots, so that a few elements do not become very wide. */
const MIN_SLOT_COUNT = 20

/** A worker's viewport cannot be changed: the page has fitted its range already. */
export interface DisplayViewport extends ReadonlyViewport {
  setChartPriceSources?(sources: readonly PriceSource[]): void
  resetPriceScale?(): void
}

export interface SlottedElement {
  open: number
  high: number
  low: number
  close: number
  /** Where the element has wicks besides. */
  wickHigh?: number
  wickLow?: number
  /** The bar that completed the element, and its time. */
  sourceIndex: number
  time: number
}

export interface DerivedDisplayBar<Element> {
  bar: Element
  /** The slot's centre. */
  x: number
  width: number
  time: number
}

/**
 * Lays a derived type's elements out in slots of their own: the newest one that the last visible bar has completed
 * stands at the plot's right edge. Has the viewport's automatic price range hold what is shown.
 */
export class DerivedDisplayCache<Options extends object, Element extends SlottedElement> {
  readonly bars: ElementSeries<Options, Element>
  displayBars: readonly DerivedDisplayBar<Element>[] = []
  private options: Options | undefined
  private displayKey = ''
  private priceSourcesKey = ''

  constructor(
    private readonly viewport: DisplayViewport,
    builder: ElementBuilder<Options, Element>,
  ) {
    this.bars = new ElementSeries(builder)
  }

  prepare(options: Options, { fitsWicks = false } = {}): readonly DerivedDisplayBar<Element>[] {
    const { viewport, bars } = this
    const lastIndex = lastKnownIndex(viewport)
    const { start, end } = viewport.getVisibleRange()
    if (lastIndex < 1 || end < start) {
      this.clear()
      return this.displayBars
    }
    bars.sync(viewport.getAllCandles(), options, lastIndex)

    const { width, padding } = viewport.getConfig()
    const right = width - padding.right
    const plotWidth = Math.max(1, right - padding.left)
    const capacity = Math.max(1, Math.floor(plotWidth / Math.max(1, viewport.getCandleWidth())))
    const until = bars.countUpTo(end)
    const key = `${bars.version}:${until}:${capacity}:${plotWidth}:${right}`
    if (key !== this.displayKey) {
      this.displayKey = key
      const shown = bars.slice(Math.max(0, until - capacity), until)
      const slot = plotWidth / Math.max(shown.length, Math.min(MIN_SLOT_COUNT, capacity))
      const firstX = right - (shown.length - 0.5) * slot
      this.displayBars = shown.map((bar, i) => ({ bar, x: firstX + i * slot, width: slot, time: bar.time }))
    }
    this.fitPriceRange(start, fitsWicks)
    if (options !== this.options) this.startRangeAfresh(options)
    return this.displayBars
  }

  clear(): void {
    if (this.displayKey === '') return
    this.displayBars = []
    this.displayKey = this.priceSourcesKey = ''
    this.viewport.setChartPriceSources?.([])
    this.startRangeAfresh(undefined)
  }

  /** Returns the element whose slot holds `x`. */
  find(x: number): DerivedDisplayBar<Element> | undefined {
    const [first] = this.displayBars
    return first && this.displayBars[Math.floor((x - first.x) / first.width + 0.5)]
  }

  /**
   * Resets an automatic price range. After a pan it narrows only slowly, and would stay as wide as the elements that
   * have just gone.
   */
  private startRangeAfresh(options: Options | undefined): void {
    this.options = options
    if (this.viewport.getAutoScale()) this.viewport.resetPriceScale?.()
  }

  private fitPriceRange(firstIndex: number, fitsWicks: boolean): void {
    const key = `${this.displayKey}:${firstIndex}`
    if (key === this.priceSourcesKey) return
    this.priceSourcesKey = key
    let low = Infinity
    let high = -Infinity
    for (const { bar } of this.displayBars) {
      low = Math.min(low, fitsWicks ? (bar.wickLow ?? bar.low) : bar.low)
      high = Math.max(high, fitsWicks ? (bar.wickHigh ?? bar.high) : bar.high)
    }
    this.viewport.setChartPriceSources?.(low <= high ? [priceAt(firstIndex, low), priceAt(firstIndex, high)] : [])
  }
}

/**
 * Returns a source with one price. It is no array, because the cost of one would grow with the index at each pan step.
 */
function priceAt(index: number, price: number): PriceSource {
  return { values: { length: index + 1, [index]: price } }
}
