/*
 * Turns daily bars and the user's ledger figures into one ECharts option. Dates, candles, averages
 * and volume bars are arrays of equal length in the same order, so a single index finds all that
 * belongs to a day, and the tooltip relies on this. Trades are tied to the bars by date instead.
 * Nothing is fetched or kept here, so equal input gives an equal option.
 */
import type { EChartsCoreOption } from 'echarts/core'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { dailyBarDate } from '#packages/core/markets/settledDays.ts'
import type { LedgerTrade } from '#packages/core/review/ledger/Holding.ts'

export interface CandleChartContent {
  instrument: Pick<StockInfo, 'market' | 'code'>
  candles: readonly Candle[]
  avgCost?: number | undefined
  targetPrice?: number | undefined
  stopLoss?: number | undefined
  trades?: readonly LedgerTrade[]
}

interface CandleChartColors {
  up: string
  down: string
  fgMuted: string
  accent: string
  palette: readonly string[]
}

const AVERAGES = [5, 10, 20]
const PIN_PX = 28
/**
 * Shared by both grids, so that price and volume stay aligned bar by bar. The wider right side
 * leaves room for the price labels, which stand on that side.
 */
const PLOT = { left: 8, right: 56 }

/** Daily candles with their averages, the volume below, and what the user's own ledger adds: cost, levels and trades. */
export function candleChartOption(
  content: CandleChartContent,
  colors: CandleChartColors,
  t: Translate,
): EChartsCoreOption {
  const { candles } = content
  const dates = candles.map(({ time }) => dailyBarDate(content.instrument, time))
  // Decides on the second grid, its two axes and the volume series together. They have to appear
  // or disappear as one, because the volume series refers to the axes by index 1.
  const hasVolume = candles.some(({ volume }) => volume > 0)
  // With scale on, the axis need not begin at zero, which would press the candles of a high price
  // into a flat band.
  const priceAxis = { scale: true, position: 'right', splitNumber: 3 }
  const dateAxis = { type: 'category', data: dates }
  const averages = AVERAGES.map((days) => ({ name: `MA${days}`, values: movingAverage(candles, days) }))
  // A bar that closes where it opened takes the rising colour.
  const toneOf = ({ open, close }: Candle) => (close >= open ? colors.up : colors.down)
  return {
    animation: false,
    legend: { data: averages.map(({ name }) => name), top: 0, left: PLOT.left, itemHeight: 2, itemWidth: 12 },
    axisPointer: { link: [{ xAxisIndex: 'all' }] },
    tooltip: {
      trigger: 'axis',
      confine: true,
      axisPointer: { type: 'cross' },
      // The points under the pointer share one category, so the index of the first is enough. The
      // rows are read from the arrays here and not from the points.
      formatter: (points: { dataIndex: number }[]) =>
        tooltipText({ ...content, dates, averages }, points[0]!.dataIndex, t),
    },
    grid: hasVolume
      ? [
          { ...PLOT, top: 30, height: '58%' },
          { ...PLOT, top: '76%', height: '16%' },
        ]
      : [{ ...PLOT, top: 30, height: '72%' }],
    xAxis: hasVolume
      ? [
          { ...dateAxis, axisLabel: { show: false } },
          { ...dateAxis, gridIndex: 1 },
        ]
      : [dateAxis],
    yAxis: hasVolume
      ? [priceAxis, { gridIndex: 1, splitNumber: 2, axisLabel: { show: false }, splitLine: { show: false } }]
      : [priceAxis],
    series: [
      {
        type: 'candlestick',
        name: t('reviewFlow.kline.daily'),
        data: candles.map(({ open, close, low, high }) => [open, close, low, high]),
        itemStyle: { color: colors.up, color0: colors.down, borderColor: colors.up, borderColor0: colors.down },
        markLine: { silent: true, symbol: 'none', data: levelLines(content, colors, t) },
        markPoint: { symbolSize: PIN_PX, data: tradePins(content, dates, colors, t) },
      },
      ...averages.map(({ name, values }, index) => ({
        type: 'line',
        name,
        data: values,
        smooth: true,
        showSymbol: false,
        lineStyle: { width: 1, color: colors.palette[index + 1] },
        itemStyle: { color: colors.palette[index + 1] },
      })),
      ...(hasVolume
        ? [
            {
              type: 'bar',
              name: t('reviewFlow.kline.volume'),
              xAxisIndex: 1,
              yAxisIndex: 1,
              barWidth: '55%',
              data: candles.map((candle) => ({ value: candle.volume, itemStyle: { color: toneOf(candle) } })),
            },
          ]
        : []),
    ],
  }
}

/** Null until there are enough bars. */
export function movingAverage(candles: readonly Candle[], days: number): (number | null)[] {
  // Keeps a running sum instead of adding up each window anew. For two days and closes of 10, 12
  // and 17 the sum goes 10, 22, then 22 + 17 - 10 = 29, which gives null, 11 and 14.5. While the
  // window is still filling there is no bar to take out, and 0 is subtracted.
  let sum = 0
  return candles.map(({ close }, index) => {
    sum += close - (candles[index - days]?.close ?? 0)
    return index + 1 < days ? null : sum / days
  })
}

/**
 * Makes one dashed line for each price that is known and above zero. A level that is undefined or
 * 0 gives an empty array, which flatMap removes, so it leaves neither a line nor a label.
 */
function levelLines(
  { avgCost, targetPrice, stopLoss, instrument: { market, code } }: CandleChartContent,
  colors: CandleChartColors,
  t: Translate,
) {
  const levels = [
    { price: avgCost, key: 'avgCostLabel', color: colors.fgMuted, width: 1, position: 'insideEndTop' },
    { price: targetPrice, key: 'targetLabel', color: colors.accent, width: 1.2, position: 'insideStartTop' },
    { price: stopLoss, key: 'stopLabel', color: colors.palette[1], width: 1.2, position: 'insideStartBottom' },
  ]
  return levels.flatMap(({ price, key, color, width, position }) =>
    price && price > 0
      ? {
          yAxis: price,
          lineStyle: { type: 'dashed', width, color },
          label: {
            position,
            color,
            formatter: t(`reviewFlow.kline.${key}`, { price: formatInstrumentPrice(price, market, code) }),
          },
        }
      : [],
  )
}

/** Only purchases and sales, and only on days that the chart shows. */
function tradePins(
  { trades = [] }: Pick<CandleChartContent, 'trades'>,
  dates: readonly string[],
  colors: Pick<CandleChartColors, 'up' | 'down'>,
  t: Translate,
) {
  return trades.flatMap((trade) => {
    // A ledger entry without a kind counts as a trade.
    const { date, side, price, quantity, kind = 'trade' } = trade
    // Written as a negation so that NaN is turned away too. The date must equal the text of a
    // bar's date, because the pin finds its place on the category axis by that text.
    if (kind !== 'trade' || !(price > 0) || !dates.includes(date)) return []
    // The pin points at the price of the trade, not at the close of the day. Several trades on one
    // day each get their own pin.
    return {
      name: t('reviewFlow.kline.tradeMarker', { side: t(`reviewFlow.common.${side}`), quantity, price }),
      coord: [date, price],
      value: t(side === 'buy' ? 'reviewFlow.kline.sideBuy' : 'reviewFlow.kline.sideSell'),
      itemStyle: { color: side === 'buy' ? colors.up : colors.down },
    }
  })
}

/**
 * Both arrays must run parallel to the candles, since one index reads from all three.
 */
interface TooltipContent extends Pick<CandleChartContent, 'candles' | 'instrument'> {
  dates: readonly string[]
  averages: readonly { name: string; values: readonly (number | null)[] }[]
}

/** Numbers and fixed words only, so no text from outside can become markup. */
function tooltipText({ candles, instrument, dates, averages }: TooltipContent, index: number, t: Translate): string {
  // An index beyond the bars gives an empty text instead of an error.
  const candle = candles[index]
  if (!candle) return ''
  const { market, code } = instrument
  const priceText = (price: number | null | undefined) => formatInstrumentPrice(price, market, code)
  const rows = (['high', 'open', 'low', 'close'] as const).map((name) => [
    t(`reviewFlow.kline.${name}`),
    priceText(candle[name]),
  ])
  // An average that has too few bars is null here, but its row stays, so the tooltip keeps the
  // same rows from day to day.
  for (const { name, values } of averages) rows.push([name, priceText(values[index])])
  // A day without volume gets no such row, even where the chart has a volume pane for the other
  // days.
  if (candle.volume > 0) rows.push([t('reviewFlow.kline.volume'), formatVolumeByAsset(candle.volume, market, code)])
  const cells = rows.map(([label, value]) => `<div class="candle-tip"><span>${label}</span><b>${value}</b></div>`)
  return [dates[index], ...cells].join('')
}
