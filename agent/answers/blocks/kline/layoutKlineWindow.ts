import { formatFixed, withRealMinus } from '#packages/core/numbers/decimals.ts'
import { paletteIndexOf, type KlineColors, type KlineTone } from './klineColors.ts'
import type { KlineOverlay } from './normalizeKlineOverlay.ts'

export interface KlineBar {
  time: number
  open: number
  high: number
  low: number
  close: number
  volume: number
}

export interface KlineCanvasInput {
  /** Oldest first. */
  series: readonly KlineBar[]
  overlay: KlineOverlay
  /** One value for each bar. */
  seriesLines: readonly { name: string; tone: KlineTone; values: readonly (number | null)[] }[]
  /** How many of the newest bars to show. */
  bars?: number
  /** Gives each series a colour of the palette in place of its tone's. */
  rotateSeriesColors?: boolean
  /** Of the prices. */
  decimals: number
  /** The date or the hour under a bar. */
  tickLabel: (time: number) => string
}

interface PriceTag {
  price: number
  text: string
  color: string
  /** The lower, the more it matters where there isn't room for all. */
  rank: number
  solid?: boolean
}

export interface KlineWindow {
  bars: readonly KlineBar[]
  /** The position of the first visible bar among all. */
  offset: number
  low: number
  high: number
  lines: { values: readonly (number | null)[]; color: string }[]
  levels: { price: number; color: string; alpha: number; dash: number[] }[]
  tags: PriceTag[]
}

/** A price further away than this share of the bars' range doesn't stretch the axis. */
const REACH = 0.6
const PADDING = 0.06
const DASHES = { dot: [2, 3], dash: [4, 3] }
const USUAL_RANK = 2
/** Two prices that differ by less than this share of the range stand on the same pixel. */
const SAME_PRICE = 0.002

/** What the canvas shows of the newest bars: their range of prices, and what lies within it. */
export function layoutKlineWindow(input: KlineCanvasInput, colors: KlineColors, count: number): KlineWindow {
  const { series, overlay, seriesLines, rotateSeriesColors = false, decimals } = input
  const offset = Math.max(0, series.length - count)
  const bars = series.slice(offset)
  const lines = seriesLines.map(({ tone, values }, index) => ({
    values: values.slice(offset),
    color: (rotateSeriesColors && colors.series[paletteIndexOf(index)]) || colors[tone],
  }))
  const { low, high } = shownPrices(input, count)
  const priceText = (price: number) => withRealMinus(formatFixed(price, decimals))

  const last = bars.at(-1)!
  const isUp = last.close >= last.open
  const tags: PriceTag[] = [
    { price: last.close, text: priceText(last.close), color: isUp ? colors.up : colors.down, rank: 0, solid: true },
  ]
  for (const [index, { values, color }] of lines.entries()) {
    const price = values.findLast((value) => value !== null)
    if (price === undefined || price === null) continue
    tags.push({ price, text: `${seriesLines[index]!.name} ${priceText(price)}`.trim(), color, rank: USUAL_RANK })
  }
  const levels: KlineWindow['levels'] = []
  const isInRange = ({ price }: { price: number }) => price >= low && price <= high
  for (const { price, label, tone, dash, rank = USUAL_RANK } of overlay.lines) {
    if (!isInRange({ price })) continue
    const color = colors[tone]
    levels.push({ price, color, alpha: tone === 'muted' ? 0.8 : 0.9, dash: dash ? DASHES[dash] : [] })
    const isTagged = tags.some(
      (tag) => Math.abs(tag.price - price) <= (high - low) * SAME_PRICE && tag.text.startsWith(label),
    )
    if (!isTagged) tags.push({ price, text: `${label} ${priceText(price)}`.trim(), color, rank })
  }
  return { bars, offset, low, high, lines, levels, tags: tags.filter(isInRange) }
}

/** The prices that the axis spans for the newest bars. */
export function shownPrices({ series, seriesLines, overlay }: KlineCanvasInput, count: number) {
  const bars = series.slice(-count)
  const firstTime = bars[0]!.time
  let [low, high] = [Infinity, -Infinity]
  for (const bar of bars) {
    low = Math.min(low, bar.low)
    high = Math.max(high, bar.high)
  }
  const reach = (high - low || Math.abs(high) || 1) * REACH
  const [lowest, highest] = [low - reach, high + reach]
  const widen = (price: number | null | undefined) => {
    if (price === null || price === undefined || price < lowest || price > highest) return
    low = Math.min(low, price)
    high = Math.max(high, price)
  }
  for (const { values } of seriesLines) for (const value of values.slice(-count)) widen(value)
  for (const line of overlay.lines) widen(line.price)
  for (const zone of overlay.zones) for (const price of [zone.low, zone.high]) widen(price)
  const points = [...overlay.labels, ...overlay.marks, ...overlay.paths.flatMap((path) => path.points)]
  for (const { time, price } of points) if (time === null || time >= firstTime) widen(price)
  const padding = (high - low) * PADDING || 1
  return { low: low - padding, high: high + padding }
}
