import { lastKnownIndex, type PriceSource, type ReadonlyViewport } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { ElementSeries, type ElementBuilder } from './ElementSeries.ts'

/** The plot is cut into at least this many slots, so that a few elements do not become very wide. */
const MIN_SLOT_COUNT = 20

/** The setters are optional because a worker's viewport is read-only: the page has already fitted its range. */
export interface DisplayViewport extends ReadonlyViewport {
  setChartPriceSources?(sources: readonly PriceSource[]): void
  resetPriceScale?(): void
  setOverlaysDrawn?(areDrawn: boolean): void
}

export interface SlottedElement {
  open: number
  high: number
  low: number
  close: number
  /** The ends of the wicks, for elements that have them. */
  wickHigh?: number
  wickLow?: number
  /** The bar that completed the element, and its time. */
  sourceIndex: number
  time: number
}

/** Where something stands along the time axis, in CSS px. */
export interface ElementSlot {
  /** The x of the slot's centre. */
  x: number
  width: number
}

export interface DerivedDisplayBar<Element> extends ElementSlot {
  bar: Element
  time: number
}

/**
 * Lays out the elements of a derived chart type in slots of their own. The newest element that the last visible bar has
 * completed stands at the plot's right edge. The cache also makes the automatic price range cover the shown elements.
 */
export class DerivedDisplayCache<Options extends object, Element extends SlottedElement> {
  readonly bars: ElementSeries<Options, Element>
  displayBars: readonly DerivedDisplayBar<Element>[] = []
  private options: Options | undefined
  /** The position of the first shown element among all of them. */
  private firstPosition = 0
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
      this.firstPosition = Math.max(0, until - capacity)
      const shown = bars.slice(this.firstPosition, until)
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
   * Returns the slot of the first element that ends at the bar or after it, or of the last element if there is none. It
   * may lie outside the plot. Undefined while no element is shown.
   */
  slotOf(sourceIndex: number): ElementSlot | undefined {
    const { bars, firstPosition } = this
    const [first] = this.displayBars
    if (!first) return undefined
    const position = Math.min(bars.countUpTo(sourceIndex - 1), bars.length - 1)
    return { x: first.x + (position - firstPosition) * first.width, width: first.width }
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
