/*
 * Builds the ECharts options for the review of one question: candles, shaded holding spans, dashed
 * lines between a round's trades, and triangles for the trades themselves. Positions such as
 * startIndex, the ends of a holding and a mark's barIndex all count into the same bars array,
 * which must not be cut or sorted on its own. Marks are first grouped by bar, so that trades on
 * one candle share a sign. Spans and signs lead back to their rounds by roundNo, and both show the
 * same facts in their tooltips.
 */
import type { EChartsCoreOption } from 'echarts/core'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatBarTimeForTimeframe } from '#app/i18n/time/zoneTexts.ts'
import { returnTone } from '#features/training/archive/trainingFormat.ts'
import {
  formatReviewPrice,
  formatReviewReturn,
  formatSizePercent,
  priceScaleDecimals,
  type ReviewTradeMark,
} from '#features/training/review/reviewModel.ts'
import { blindDistanceLabel } from '#chart/engine/axes/time/trainingBlind.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import { resolveBarDisplayTime } from '#packages/core/markets/bar-grid/resolveBarDisplayTime.ts'
import { marketTimeZoneForMarket } from '#packages/core/markets/zones/marketTimeZone.ts'
import type { ReviewRound, ReviewTimeline } from '#packages/core/training/ReviewTimeline.ts'
import { buildTooltip, type ChartColors, type TooltipRow } from '#features/training-hub/hub/chartTooltip.ts'

/** All trades of one bar, drawn as one sign. */
export interface MarkGroup {
  barIndex: number
  /** "B" and "S" for a bar with one kind of trade. */
  letter: string
  /**
   * Whether the sign stands under the candle's low instead of over its high.
   */
  below: boolean
  markers: ReviewTradeMark[]
}

/** So many bars before the question stay in view, to see what it began with. */
const CONTEXT_BARS = 40
/** Room for the signs, as a share of the prices' range. */
const PRICE_MARGIN = 0.14
const HOLDING_OPACITY = 0.09
const LINK_OPACITY = 0.6
const MARK_PX = 9
const MARK_GAP_PX = 8
/** The width of a digit under the chart, rounded up. */
const DIGIT_PX = 7

export function groupReviewMarkers(marks: readonly ReviewTradeMark[]): MarkGroup[] {
  // Trades keep their given order within a bar. The letter, the colour and the fallback price of a
  // sign depend on it.
  const groups = new Map<number, ReviewTradeMark[]>()
  for (const mark of marks) groups.set(mark.barIndex, [...(groups.get(mark.barIndex) ?? []), mark])
  return [...groups]
    .sort(([a], [b]) => a - b)
    .map(([barIndex, markers]) => {
      // A set drops repeats and keeps the order of first appearance: two buys give "B", a buy and
      // then a sell "BS", and the reverse "SB".
      const letters = new Set(markers.map(({ action }) => (action === 'buy' ? 'B' : 'S')))
      const letter = [...letters].join('')
      // Only a bar with nothing but buys has its sign below. Sells and mixed bars have it above.
      return { barIndex, letter, below: letter === 'B', markers }
    })
}

/** What a round was. Only rounds that held something have a result. */
export function reviewRoundFacts(round: ReviewRound, priceScale: number, t: Translate): TooltipRow[] {
  const { side, entryPrice, exitPrice, ops, holding, returnRate, accountReturnRate } = round
  // The size comes from the first plan or entry among the operations, whichever is earlier in the
  // list.
  const size = ops.find((op) => op.kind === 'plan' || op.kind === 'entry')?.size
  const fact = (name: string, value: string) => ({ label: t(`drillReviewUi.facts.${name}`), value })
  const result = (name: string, rate: number) => ({ ...fact(name, formatReviewReturn(rate)), tone: returnTone(rate) })
  // A row is left out when its value is missing or 0, so the tooltip's length varies. The returns
  // and the number of bars depend on the holding alone, and a missing account return is shown as
  // 0. Both ends of a holding count: from bar 12 to bar 15 makes 4 bars.
  return [
    ...(side ? [fact('side', t(`miscUi.training.side.${side}`))] : []),
    ...(entryPrice ? [fact('entryPrice', formatReviewPrice(entryPrice, priceScale))] : []),
    ...(exitPrice ? [fact('exitPrice', formatReviewPrice(exitPrice, priceScale))] : []),
    ...(size ? [fact('size', formatSizePercent(size))] : []),
    ...(holding
      ? [
          result('tradeReturn', returnRate),
          result('accountReturn', accountReturnRate ?? 0),
          fact('holdingBars', String(holding.toIndex - holding.fromIndex + 1)),
        ]
      : []),
  ]
}

interface QuickReviewContent {
  bars: readonly Candle[]
  timeframe: string
  market: string
  /**
   * Used only to work out the displayed time of a bar. It isn't shown.
   */
  code: string
  /** The dates are moved, so that nobody can tell the instrument by them. */
  isBlind: boolean
  timeline: ReviewTimeline
  marks: readonly ReviewTradeMark[]
}

/** The question's candles, the spans in which something was held, and the trades, those of a round joined by a line. */
export function quickReviewChartOption(
  { bars, timeframe, market, code, isBlind, timeline, marks }: QuickReviewContent,
  colors: ChartColors,
  t: Translate,
): EChartsCoreOption {
  const { rounds, priceScale, startIndex } = timeline
  const zone = marketTimeZoneForMarket(market)
  // Blind labels count from the question's start: with startIndex 1, the first bar is "T−1" and
  // the second "T". Other labels show the bar's display time in the market's own zone.
  const labels = bars.map(({ time }, index) =>
    isBlind
      ? blindDistanceLabel(index - startIndex)
      : formatBarTimeForTimeframe(resolveBarDisplayTime(time, { market, code }, timeframe), zone, timeframe),
  )
  // The 0 covers an empty list, for which Math.max would give -Infinity. A label of 16 characters
  // leads to a left margin of 16 * 7 / 2 = 56 px.
  const longestLabel = Math.max(0, ...labels.map(({ length }) => length))
  const tones = { up: colors.up, down: colors.down, flat: colors.fgMuted }
  const roundTooltip = (round: ReviewRound) =>
    buildTooltip(t('drillReviewUi.facts.round', { n: round.roundNo }), reviewRoundFacts(round, priceScale, t), colors)
  // Rounds are found by their number, not by their place in the array. Callers have to handle a
  // number without a round.
  const roundOf = (roundNo: number) => rounds.find((round) => round.roundNo === roundNo)
  const decimals = priceScaleDecimals(priceScale)
  const groups = groupReviewMarkers(marks)
  return {
    animation: false,
    // A date stands centred under its bar, and any bar can come to lie at the left edge.
    grid: { left: (longestLabel * DIGIT_PX) / 2, right: 56, top: 8, bottom: 24 },
    tooltip: { trigger: 'item', confine: true },
    xAxis: {
      type: 'category',
      data: labels,
      axisTick: { show: false },
      axisLine: { lineStyle: { color: colors.grid } },
      axisLabel: { color: colors.fgMuted, hideOverlap: true },
    },
    yAxis: {
      type: 'value',
      position: 'right',
      scale: true,
      // Prices from 100 to 110 give an axis from 98.6 to 111.4, which leaves space for the signs
      // beyond the highest and lowest candle.
      min: ({ min, max }: Range) => min - (max - min) * PRICE_MARGIN,
      max: ({ min, max }: Range) => max + (max - min) * PRICE_MARGIN,
      splitNumber: 4,
      splitLine: { lineStyle: { color: colors.grid } },
      axisLabel: { color: colors.fgMuted, formatter: (price: number) => price.toFixed(decimals) },
    },
    dataZoom: [
      {
        type: 'inside',
        startValue: Math.max(0, startIndex - CONTEXT_BARS),
        endValue: bars.length - 1,
        minValueSpan: 20,
      },
    ],
    series: [
      {
        type: 'candlestick',
        data: bars.map(({ open, close, low, high }) => [open, close, low, high]),
        itemStyle: { color: colors.up, color0: colors.down, borderColor: colors.up, borderColor0: colors.down },
        tooltip: {
          // The index is valid for both bars and labels, because each has one entry per candle in
          // the same order.
          formatter: ({ dataIndex }: { dataIndex: number }) => {
            const row = (name: 'open' | 'high' | 'low' | 'close') => ({
              label: t(`reviewFlow.kline.${name}`),
              value: formatReviewPrice(bars[dataIndex]![name], priceScale),
            })
            return buildTooltip(labels[dataIndex]!, [row('open'), row('high'), row('low'), row('close')], colors)
          },
        },
        markArea: {
          data: rounds.flatMap((round) => {
            // flatMap drops the empty array, so a round without a holding gets no area.
            if (!round.holding) return []
            // The tone and the text below get the same second argument. Change both together, or
            // the colour may no longer fit the number shown.
            const color = tones[returnTone(round.accountReturnRate, 1)]
            const label = { show: true, position: 'insideTop', color, fontSize: 11 }
            const formatter = formatReviewReturn(round.accountReturnRate ?? 0, 1)
            // ECharts takes an area as a pair of corners. The first one also carries the name, in
            // which the round's number travels to the tooltip.
            return [
              [
                {
                  name: String(round.roundNo),
                  xAxis: round.holding.fromIndex,
                  itemStyle: { color, opacity: HOLDING_OPACITY },
                  label: { ...label, formatter },
                },
                { xAxis: round.holding.toIndex },
              ],
            ]
          }),
          tooltip: {
            formatter: ({ name }: { name: string }) => {
              // Turns the area's name back into the round's number.
              const round = roundOf(Number(name))
              return round ? roundTooltip(round) : ''
            },
          },
        },
      },
      ...rounds.map(({ roundNo }) => ({
        type: 'line',
        data: marks.filter((mark) => mark.roundNo === roundNo).map(({ barIndex, price }) => [barIndex, price]),
        silent: true,
        showSymbol: false,
        lineStyle: { color: colors.fgMuted, width: 1, type: 'dashed', opacity: LINK_OPACITY },
      })),
      {
        type: 'scatter',
        z: 10,
        data: groups.map(({ barIndex, letter, below, markers }) => {
          const bar = bars[barIndex]
          // The last trade decides the colour: a bar with a buy and then a sell reads "BS", stands
          // above the candle and has the colour for down.
          const color = markers.at(-1)!.action === 'buy' ? colors.up : colors.down
          return {
            value: [barIndex, bar ? (below ? bar.low : bar.high) : markers[0]!.price],
            symbol: 'triangle',
            symbolRotate: below ? 0 : 180,
            symbolSize: MARK_PX,
            symbolOffset: [0, below ? MARK_GAP_PX : -MARK_GAP_PX],
            itemStyle: { color, borderColor: colors.bgMuted },
            label: {
              show: true,
              formatter: letter,
              position: below ? 'bottom' : 'top',
              distance: 2,
              color,
              fontSize: 11,
            },
          }
        }),
        tooltip: {
          // The scatter data are mapped one to one from groups, so the index fits both.
          formatter: ({ dataIndex }: { dataIndex: number }) => {
            const block = document.createElement('div')
            // A round that was bought and sold within this bar has two marks here, and the set
            // shows it only once. Several rounds on one bar are listed below each other.
            for (const roundNo of new Set(groups[dataIndex]!.markers.map((mark) => mark.roundNo))) {
              const round = roundOf(roundNo)
              if (round) block.append(roundTooltip(round))
            }
            return block
          },
        },
      },
    ],
  }
}

/**
 * The lowest and highest value of the axis data, as ECharts hands them to the min and max
 * callbacks.
 */
interface Range {
  min: number
  max: number
}
