/*
 * Turns the viewport's candles into the elements of those chart types that need the whole series.
 * The constructor only pairs builders with the viewport. Each method reads the current settings
 * from the shared `options` object and passes them on, so a changed option takes effect at the
 * next call. Renko, range and line break go through display caches, while kagi and heikin-ashi are
 * synced with the candles here, just before they are read.
 */
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { KAGI_BUILDER, type KagiSegment } from './builders/buildKagiSegments.ts'
import { LINE_BREAK_BUILDER, type LineBreakBar } from './builders/buildLineBreakBars.ts'
import { RANGE_BUILDER, type RangeBar } from './builders/buildRangeBars.ts'
import { RENKO_BUILDER, type RenkoBrick } from './builders/buildRenkoBricks.ts'
import { HeikinAshiSeries } from './builders/HeikinAshiSeries.ts'
import { DerivedDisplayCache, type DerivedDisplayBar, type DisplayViewport } from './derived/DerivedDisplayCache.ts'
import { ElementSeries } from './derived/ElementSeries.ts'
import type { SeriesOptions } from './seriesOptions.ts'

/**
 * Holds what chart types compute from the whole series. Each cache is brought up to date when it is asked for, and
 * costs nothing until then.
 */
export class SeriesCaches {
  readonly renko: DerivedDisplayCache<SeriesOptions['renko'], RenkoBrick>
  readonly range: DerivedDisplayCache<SeriesOptions['range'], RangeBar>
  readonly lineBreak: DerivedDisplayCache<SeriesOptions['lineBreak'], LineBreakBar>
  private readonly kagi = new ElementSeries(KAGI_BUILDER)
  private readonly heikinAshi = new HeikinAshiSeries()

  constructor(
    private readonly viewport: DisplayViewport,
    private readonly options: Readonly<SeriesOptions>,
  ) {
    this.renko = new DerivedDisplayCache(viewport, RENKO_BUILDER)
    this.range = new DerivedDisplayCache(viewport, RANGE_BUILDER)
    this.lineBreak = new DerivedDisplayCache(viewport, LINE_BREAK_BUILDER)
  }

  renkoDisplay(): readonly DerivedDisplayBar<RenkoBrick>[] {
    return this.renko.prepare(this.options.renko, { fitsWicks: this.options.renko.showWicks })
  }

  rangeDisplay(): readonly DerivedDisplayBar<RangeBar>[] {
    return this.range.prepare(this.options.range)
  }

  lineBreakDisplay(): readonly DerivedDisplayBar<LineBreakBar>[] {
    return this.lineBreak.prepare(this.options.lineBreak)
  }

  /** Returns the segments that touch the bars from `first` to `last`. */
  kagiSegments(first: number, last: number): KagiSegment[] {
    const { kagi, viewport } = this
    kagi.sync(viewport.getAllCandles(), this.options.kagi, lastKnownIndex(viewport))
    // The count up to `first - 1` skips the segments that ended before the view. The `+ 1` takes
    // in the segment after those that ended by `last`, since it is already under way there.
    return kagi.slice(kagi.countUpTo(first - 1), kagi.countUpTo(last) + 1)
  }

  heikinAshiValues(): HeikinAshiSeries {
    // A sync may replace the column arrays by larger ones with spare room at the end. Callers
    // therefore read `haOpen` and `haClose` anew after each call, and take the number of bars from
    // the candles.
    this.heikinAshi.sync(this.viewport.getAllCandles())
    return this.heikinAshi
  }
}
