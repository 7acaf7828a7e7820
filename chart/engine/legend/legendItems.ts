/*
 * Turns one bar into a flat list of labelled, coloured texts for the legend. Prices and change
 * come first, then the sector context, then the trade figures. A group without data adds nothing,
 * and an index without a bar gives an empty list. The order keeps items of one kind together, so
 * separators fall only between groups.
 */
import { t } from '#app/i18n/i18n.ts'
import { formatAverageTradeText, formatWanAmount } from '#app/i18n/numbers/amounts.ts'
import { formatCount } from '#packages/core/numbers/decimals.ts'
import type { PassContext } from '#chart/engine/context/PassContext.ts'
import { formatPrice } from '#chart/engine/context/priceFormat.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { barChange } from './readouts/barReadouts.ts'

/**
 * Both limits include the ellipsis that shorten adds.
 */
const CONCEPT_CHARACTERS = 12
const LEADER_CHARACTERS = 8

export interface LegendItem {
  label: string
  value: string
  color: string
  /** The kind selects the fonts. A separator is drawn between items of different kinds. */
  kind: 'quote' | 'change' | 'context' | 'meta'
}

/** Returns what the legend says of one bar, the most important first. */
export function legendItems(context: PassContext, index: number): LegendItem[] {
  const bars = context.viewport.getAllCandles()
  const bar = bars.at(index)
  if (!bar) return []
  return [...quoteItems(context, bar, bars.at(index - 1)), ...sectorItems(context), ...tradeItems(context, bar)]
}

function quoteItems(context: PassContext, bar: Candle, previous: Candle | undefined): LegendItem[] {
  // A close equal to the reference counts as up, so an unchanged bar gets ▲ and the bullish colour
  // on all its quote items.
  const { isUp, amount, percent } = barChange(context, bar, previous)
  const color = context.theme.colors[isUp ? 'bullish' : 'bearish']
  const quote = (label: string, price: number): LegendItem => ({
    label,
    value: formatPrice(context, price),
    color,
    kind: 'quote',
  })
  return [
    quote(t('renderUi.chart.ohlcOpen'), bar.open),
    quote(t('renderUi.chart.ohlcHigh'), bar.high),
    quote(t('renderUi.chart.ohlcLow'), bar.low),
    quote(t('renderUi.chart.ohlcClose'), bar.close),
    { label: '', value: `${isUp ? '▲' : '▼'} ${amount}  ${percent}`, color, kind: 'change' },
  ]
}

function sectorItems({ legendContext, theme }: PassContext): LegendItem[] {
  if (!legendContext) return []
  const { conceptName, leaderName, conceptMoneyFlowWan: flow } = legendContext
  const { textSecondary, bullish, bearish } = theme.colors
  const items: LegendItem[] = []
  const add = (label: string, value: string, color = textSecondary) =>
    items.push({ label, value, color, kind: 'context' })
  if (conceptName) add(t('renderUi.legend.concept'), shorten(conceptName, CONCEPT_CHARACTERS))
  if (leaderName) add(t('renderUi.legend.leader'), shorten(leaderName, LEADER_CHARACTERS))
  // Only null leaves the item out. A flow of 0 is shown, with a plus and the bullish colour.
  if (flow !== null) {
    // The sign is written here, so the formatter gets the bare size.
    const amount = (flow >= 0 ? '+' : '−') + formatWanAmount(Math.abs(flow))
    add(t('renderUi.legend.conceptFlow'), amount, flow >= 0 ? bullish : bearish)
  }
  return items
}

function tradeItems({ theme }: PassContext, { tradeCount = 0, turnover = 0 }: Candle): LegendItem[] {
  // The negated test refuses NaN as well as 0, so the division below has a positive divisor: a
  // turnover of 50000 over 200 trades gives 250.
  if (!(tradeCount > 0)) return []
  const meta = (label: string, value: string): LegendItem => ({
    label,
    value,
    color: theme.colors.textSecondary,
    kind: 'meta',
  })
  const count = meta(t('renderUi.chart.tradeCount'), formatCount(tradeCount))
  return turnover > 0
    ? [count, meta(t('renderUi.chart.avgTrade'), formatAverageTradeText(turnover / tradeCount))]
    : [count]
}

function shorten(name: string, maxCharacters: number): string {
  // Array.from splits by code points, so a surrogate pair is not cut in half. With a limit of 12,
  // a name of 13 characters keeps 11 and gains the ellipsis.
  const characters = Array.from(name)
  if (characters.length <= maxCharacters) return name
  const kept = characters.slice(0, maxCharacters - 1).join('')
  return `${kept.trimEnd()}…`
}
