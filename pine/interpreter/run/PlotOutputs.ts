import { emptyColumn, type Column } from '#packages/core/bars/BarColumns.ts'
import type {
  BarColors,
  PineBgColorOutput,
  PineFillOutput,
  PineHLineOutput,
  PinePlotCandleOutput,
  PinePlotOutput,
  PineShapeOutput,
} from '#packages/core/scripts/pineOutputs.ts'
import type { PineScriptResult } from '#packages/core/scripts/PineScriptResult.ts'
import { MAX_PLOT_CANDLES, MAX_PLOTS } from '#pine/limits.ts'
import type { PineRun } from './PineRun.ts'
import type { BarCursor, BarMemory } from './SeriesStore.ts'

/** What an output's first call fixes: everything but its lists with one slot for each bar. */
type Look<Output> = {
  [Key in keyof Output as NonNullable<Output[Key]> extends Column | unknown[] ? never : Key]: Output[Key]
}
type FixedFields<Output> = Omit<Look<Output>, 'kind' | 'panel'>

type PlotLists = Pick<
  PineScriptResult,
  'plots' | 'plotCandles' | 'shapes' | 'hlines' | 'bgcolors' | 'barcolors' | 'fills'
>

/** An output, and which of its slots the current bar has written. */
export class Track<Output> implements BarMemory {
  /** Until an offset is used, each bar writes its own slot only, and nothing needs to be noted. */
  private hasOffsets = false
  private writingBar = -1
  private readonly writtenSlots: number[] = []
  private writtenCount = 0

  constructor(
    readonly output: Output,
    private readonly cursor: BarCursor,
    private readonly clearSlot: (slot: number) => void,
  ) {}

  /** Returns the slot that lies `offset` bars after the current one, or -1 when there is no such bar. */
  claimSlot(offset: number): number {
    const { barIndex, barCount } = this.cursor
    if (offset === 0 && !this.hasOffsets) return barIndex
    this.hasOffsets = true
    const slot = barIndex + offset
    if (slot < 0 || slot >= barCount) return -1
    if (this.writingBar !== barIndex) this.writtenCount = 0
    this.writingBar = barIndex
    if (this.writtenCount === 0 || this.writtenSlots[this.writtenCount - 1] !== slot)
      this.writtenSlots[this.writtenCount++] = slot
    return slot
  }

  /** What an earlier bar wrote into this bar's slot through an offset stays. */
  forgetBar(barIndex: number): void {
    if (!this.hasOffsets) return this.clearSlot(barIndex)
    if (this.writingBar !== barIndex) return
    for (const slot of this.writtenSlots.slice(0, this.writtenCount)) this.clearSlot(slot)
    this.writtenCount = 0
  }
}

/**
 * The outputs that have a slot for each bar, and the horizontal lines. A function of the plot family adds its output
 * once, keeps the `Track` and then only fills slots. Adding returns nothing when a limit refuses the output.
 */
export class PlotOutputs implements BarMemory {
  private readonly plots: PinePlotOutput[] = []
  private readonly plotCandles: PinePlotCandleOutput[] = []
  private readonly shapes: PineShapeOutput[] = []
  private readonly bgcolors: PineBgColorOutput[] = []
  private readonly fills: PineFillOutput[] = []
  private readonly hlines: PineHLineOutput[] = []
  private barColors: Track<BarColors> | undefined = undefined
  private readonly tracks: BarMemory[] = []
  private plotLimitWarningBar = -1

  constructor(private readonly run: Pick<PineRun, 'barIndex' | 'barCount' | 'budgets' | 'events'>) {}

  addPlot(fields: FixedFields<PinePlotOutput>): Track<PinePlotOutput> | undefined {
    if (this.plots.length >= MAX_PLOTS) return this.warnOfPlotLimit()
    if (!this.reserve(3, 'plot')) return undefined
    const plot: PinePlotOutput = { kind: 'plot', ...fields, values: this.numbers(), colors: this.colors(), panel: 0 }
    this.plots.push(plot)
    return this.track(plot, [plot.values], [plot.colors])
  }

  addPlotCandle(fields: FixedFields<PinePlotCandleOutput>): Track<PinePlotCandleOutput> | undefined {
    if (this.plotCandles.length >= MAX_PLOT_CANDLES || !this.reserve(7, 'plotcandle')) return undefined
    const prices = { opens: this.numbers(), highs: this.numbers(), lows: this.numbers(), closes: this.numbers() }
    const colors = { colors: this.colors(), wickColors: this.colors(), borderColors: this.colors() }
    const candles: PinePlotCandleOutput = { kind: 'plotcandle', ...fields, ...prices, ...colors, panel: 0 }
    this.plotCandles.push(candles)
    return this.track(candles, Object.values(prices), Object.values(colors))
  }

  addShape(fields: FixedFields<PineShapeOutput>): Track<PineShapeOutput> | undefined {
    const hasPrices = fields.location === 'absolute'
    if (!this.reserve(hasPrices ? 5 : 4, 'plotshape')) return undefined
    const conditions = Array<boolean>(this.run.barCount).fill(false)
    const prices = hasPrices ? this.numbers() : undefined
    const colors = { colors: this.colors(), textcolors: this.colors() }
    const shape: PineShapeOutput = { kind: 'plotshape', ...fields, conditions, prices, ...colors, panel: 0 }
    this.shapes.push(shape)
    return this.track(shape, prices ? [prices] : [], Object.values(colors), conditions)
  }

  addBgColor(fields: FixedFields<PineBgColorOutput>): Track<PineBgColorOutput> | undefined {
    if (!this.reserve(2, 'bgcolor')) return undefined
    const background: PineBgColorOutput = { kind: 'bgcolor', ...fields, colors: this.colors(), panel: 0 }
    this.bgcolors.push(background)
    return this.track(background, [], [background.colors])
  }

  addFill(fields: FixedFields<PineFillOutput>): Track<PineFillOutput> | undefined {
    if (!this.reserve(1, 'fill')) return undefined
    const fill: PineFillOutput = { kind: 'fill', ...fields, colors: this.colors() }
    this.fills.push(fill)
    return this.track(fill, [], [fill.colors])
  }

  /** All calls share one list of bar colours, so a call without a colour leaves what another one has painted. */
  addBarColor(color: string | null): void {
    if (color === null) return
    if (!this.barColors && this.reserve(1, 'barcolor')) {
      const colors = this.colors()
      this.barColors = this.track(colors, [], [colors])
    }
    if (this.barColors) this.barColors.output[this.barColors.claimSlot(0)] = color
  }

  addHLine(fields: FixedFields<PineHLineOutput>): PineHLineOutput | undefined {
    if (!this.run.budgets.reserveOutputEvents(1, 'hline')) return undefined
    const line: PineHLineOutput = { kind: 'hline', ...fields, panel: 0 }
    this.hlines.push(line)
    return line
  }

  forgetBar(barIndex: number): void {
    for (const track of this.tracks) track.forgetBar(barIndex)
  }

  collect(): PlotLists {
    const { plots, plotCandles, shapes, hlines, bgcolors, fills } = this
    const colors = this.barColors?.output ?? []
    const barcolors = colors.some((color) => color !== null) ? [{ kind: 'barcolor' as const, colors }] : []
    return { plots, plotCandles, shapes, hlines, bgcolors, barcolors, fills }
  }

  private track<Output>(output: Output, numbers: Column[], colors: BarColors[], conditions?: boolean[]): Track<Output> {
    const track = new Track(output, this.run, (slot) => {
      for (const column of numbers) column[slot] = NaN
      for (const list of colors) list[slot] = null
      if (conditions) conditions[slot] = false
    })
    this.tracks.push(track)
    return track
  }

  /** The line is not charged, so it is written once for each bar: a loop could otherwise fill the memory with it. */
  private warnOfPlotLimit(): undefined {
    if (this.plotLimitWarningBar === this.run.barIndex) return
    this.plotLimitWarningBar = this.run.barIndex
    this.run.events.logs.push({ level: 'warn', message: `plot 输出已达上限 ${MAX_PLOTS}，多余的将被忽略` })
  }

  private reserve(cellsPerBar: number, kind: string): boolean {
    return this.run.budgets.reserveOutputCells(this.run.barCount * cellsPerBar, kind)
  }

  private numbers(): Column {
    return emptyColumn(this.run.barCount)
  }

  private colors(): BarColors {
    return Array<string | null>(this.run.barCount).fill(null)
  }
}
