import type { Panel } from '#chart/indicators/panels/Panel.ts'
import { valueAt, type Series } from '#chart/indicators/strokes/seriesValues.ts'
import type { BarInk, Bars } from './drawBars.ts'

export type InkPair = readonly [rise: BarInk, fall: BarInk]

export function reader(series: Series | undefined): Bars['valueOf'] {
  return (index) => valueAt(series, index)
}

/** Returns a reader for volumes, in which a negative value gets no bar. */
export function positiveReader(series: Series | undefined): Bars['valueOf'] {
  return (index) => Math.max(0, valueAt(series, index))
}

export function inkPair([rise, fall]: readonly [string, string], look?: Omit<BarInk, 'color'>): InkPair {
  return [
    { ...look, color: rise },
    { ...look, color: fall },
  ]
}

/** The instance's pair of colours, or else the theme's. */
export function histogramColors({ style, up, down }: Panel): [rise: string, fall: string] {
  return style.subHistColors(up, down)
}

export function barsInOneInk(valueOf: Bars['valueOf'], ink: BarInk): Bars {
  return { valueOf, inkOf: () => ink }
}

export function barsBySign(valueOf: Bars['valueOf'], [rise, fall]: InkPair): Bars {
  return { valueOf, inkOf: (value) => (value >= 0 ? rise : fall) }
}

/**
 * In the theme's colours by sign: solid while a bar moves further its own way than the one before, and in the `fading`
 * look when it does not or has none before it.
 */
export function momentumBars({ up, down }: Panel, valueOf: Bars['valueOf'], fading: Omit<BarInk, 'color'>): Bars {
  const [solidUp, solidDown] = inkPair([up, down])
  const [fadingUp, fadingDown] = inkPair([up, down], fading)
  return {
    valueOf,
    inkOf(value, index) {
      const previous = valueOf(index - 1)
      if (value >= 0) return value > previous ? solidUp : fadingUp
      return value < previous ? solidDown : fadingDown
    },
  }
}

/** Further from zero than the bar before, or without one. */
export function isGrowing(value: number, previous: number): boolean {
  return Number.isNaN(previous) || Math.abs(value) > Math.abs(previous)
}
