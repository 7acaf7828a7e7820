/*
 * Turns one picture of the intraday feed into a complete option object for the chart. The bars are
 * first laid out on the slots of a fixed time axis, and the result goes with the base price,
 * layout and theme into one scene. Each builder reads that scene, so axes, lines, bars and
 * tooltips agree on slots and on the base. Nothing is kept between calls, and the tooltip's
 * formatter holds on to the scene it was built with.
 */
import { t } from '#app/i18n/i18n.ts'
import { formatFixed, MISSING_NUMBER } from '#packages/core/numbers/decimals.ts'
import { formatInstrumentPrice } from '#app/i18n/numbers/formatInstrumentPrice.ts'
import { instrumentPriceDecimals } from '#packages/core/instruments/prices/instrumentPriceDecimals.ts'
import { formatVolumeByAsset } from '#app/i18n/numbers/formatVolumeByAsset.ts'
import { formatChartPercent, percentSign } from '#app/i18n/numbers/percent.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { crosshairStyle } from '#chart/engine/crosshair/crosshairStyle.ts'
import { percentFromBase } from '#packages/core/instruments/prices/priceChange.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { withAlpha } from '#packages/core/theme/colorText.ts'
import type { ThemeConfig } from '#packages/core/theme/ThemeConfig.ts'
import { buildIntradayXAxes, buildIntradayYAxes, type IntradayScene } from './intradayAxes.ts'
import { intradayMarketOf, type IntradayPicture } from './IntradayFeed.ts'
import {
  buildIntradayIndicatorSeries,
  buildIntradayIndicatorTitles,
  computeIntradayPanelLayout,
  type IntradayIndicator,
} from './intradayIndicators.ts'
import { mapBarsToAxis, type AxisSeries, type SlotValues } from './intraDayUtils.ts'

const REFERENCE_GREY = '#8e8e9a'
const AVERAGE_GOLD = { light: '#a67500', dark: '#e5b849' }
/** CSS px around the panes. The axes' labels stand in them. */
const MARGINS = { left: 66, right: 60, top: 12, bottom: 24 }
/**
 * The tooltip finds the hovered slot by this id, so the line and the lookup must share it.
 */
const PRICE_SERIES_ID = 'intraday-price'

interface IntradayChartInput {
  symbol: StockInfo
  picture: Pick<IntradayPicture, 'bars' | 'earlierBars' | 'sessionOpens' | 'prevClose' | 'dayCount'>
  theme: ThemeConfig
  indicators: readonly IntradayIndicator[]
  /** Marks each day's opening price as that of an auction. */
  hasAuction: boolean
}

/**
 * An auction slot is the first slot of a day whose opening price is known.
 */
interface Scene extends IntradayScene {
  symbol: StockInfo
  auctionSlots: number[]
}

/**
 * `dataIndex` equals the slot on the time axis, because the price line's data begins at slot 0.
 */
interface HoveredPoint {
  seriesId: string
  seriesName: string
  dataIndex: number
  name: string
  value: unknown
}

/** Returns everything that the charting component draws of one moment. */
export function buildIntradayChartOption({ symbol, picture, theme, indicators, hasAuction }: IntradayChartInput) {
  const { bars, earlierBars, sessionOpens, prevClose, dayCount } = picture
  const market = intradayMarketOf(symbol)
  const series = mapBarsToAxis(bars, market, dayCount, sessionOpens)
  // Without a previous close, as on a first day of listing, changes are measured from the first
  // opening price known. The base is 0 only if there is none either, and the tooltip then shows no
  // percentage.
  const base = prevClose > 0 ? prevClose : (series.opens.find((open) => open !== null) ?? 0)
  const layout = computeIntradayPanelLayout(indicators.length, series.volumes.some(Boolean))
  const scene: Scene = {
    symbol,
    series,
    market,
    dayCount,
    base,
    layout,
    theme,
    auctionSlots: series.days.filter(({ date }) => hasAuction && sessionOpens.has(date)).map(({ start }) => start),
    priceDecimals: instrumentPriceDecimals(base, symbol.market, symbol.code),
    formatPrice: (price) => formatInstrumentPrice(price, symbol.market, symbol.code),
  }
  // `priceLine` takes the last price for granted, so it may be called only when there is one.
  const hasPrice = series.prices.some(Boolean)
  // The indicators' values begin with those of the earlier bars.
  const valueIndices = series.barIndices.map((index) => (index < 0 ? index : earlierBars.length + index))
  // With 240 earlier bars, the bar at index 5 reads an indicator's value 245, while a negative
  // index stays as it is and marks a slot without a bar. The titles get the index of the last bar:
  // with 30 bars shown, 240 + 30 − 1 = 269.
  return {
    animation: false,
    backgroundColor: 'transparent',
    grid: buildGrids(scene),
    xAxis: buildIntradayXAxes(scene),
    yAxis: buildIntradayYAxes(scene),
    title: buildIntradayIndicatorTitles(indicators, earlierBars.length + bars.length - 1, scene),
    ...buildCrosshair(scene),
    series: [
      ...(hasPrice ? [priceLine(scene), ...averageLines(scene)] : []),
      ...(hasPrice && layout.showVolume ? [volumeBars(scene)] : []),
      ...buildIntradayIndicatorSeries(indicators, valueIndices, scene),
    ],
  }
}

/**
 * The price pane comes first and the panels follow in order, which the axis indices of the series
 * count on. A panel that starts at 70% and is 20% high ends at 90%, so its bottom is 10%. The
 * lowest pane takes the margin in pixels instead, and without panels that is the price pane
 * itself.
 */
function buildGrids({ layout: { mainEnd, panelTops, panelHeights } }: Scene) {
  const { left, right, top, bottom } = MARGINS
  const panes = [
    { top, end: mainEnd },
    ...panelTops.map((start, at) => ({ top: `${start}%`, end: start + panelHeights[at]! })),
  ]
  // A share of a small cell's height would be too little for the labels below the lowest pane.
  return panes.map((pane, at) => ({
    left,
    right,
    top: pane.top,
    bottom: at === panelTops.length ? bottom : `${100 - pane.end}%`,
    outerBoundsMode: 'none',
  }))
}

/**
 * The whole line takes the colour of its last price against the base, and an unchanged price
 * counts as bullish.
 */
function priceLine({ series: { prices, days }, base, theme: { colors }, auctionSlots, formatPrice }: Scene) {
  const color = prices.findLast(Boolean)! >= base ? colors.bullish : colors.bearish
  const auctionMark = (slot: number) => ({
    coord: [slot, prices[slot]],
    label: {
      formatter: `${t('chartUi.pattern.auctionTitle')} ${formatPrice(prices[slot])}`,
      // The first slot lies on the price axis, whose labels a text at its left would cover.
      align: slot === 0 ? 'left' : 'right',
      // Five labels would crowd each other, and the tooltip tells the earlier ones.
      show: slot === auctionSlots.at(-1),
    },
  })
  // The dashed lines mark the base and the start of every day but the first. A precision of −1
  // keeps the base from being rounded to two decimals, which would shift it for an instrument
  // priced in three.
  return {
    ...line(prices, color),
    id: PRICE_SERIES_ID,
    name: t('chartUi.intradayUtils.price'),
    areaStyle: { color: withAlpha(color, 0.25), opacity: 0.15, origin: 'start' },
    markLine: {
      silent: true,
      symbol: 'none',
      label: { show: false },
      precision: -1,
      lineStyle: { color: REFERENCE_GREY, width: 1, type: 'dashed', opacity: 0.5 },
      data: [{ yAxis: base }, ...days.slice(1).map(({ start }) => ({ xAxis: start }))],
    },
    markPoint: {
      silent: true,
      symbol: 'circle',
      symbolSize: 8,
      itemStyle: { color: 'transparent', borderColor: color, borderWidth: 1.5 },
      label: {
        position: 'top',
        offset: [0, -1],
        fontSize: 11,
        color: colors.textSecondary,
        backgroundColor: withAlpha(colors.background, 0.7),
        padding: [1, 4],
      },
      data: auctionSlots.map(auctionMark),
    },
  }
}

/** Each day has a line of its own, so that no stroke joins one day's last average with the next day's first. */
function averageLines({ series: { avgPrices, days }, dayCount, theme }: Scene) {
  // The nulls before a day keep its values on their slots. A day from slot 241 up to 482 gets 482
  // entries, of which the first 241 are null. `end` is exclusive, and `slice` makes a copy, so
  // that `fill` leaves the shared averages alone.
  const color = AVERAGE_GOLD[isLightTheme(theme) ? 'light' : 'dark']
  return days.map(({ date, start, end }) => ({
    ...line(avgPrices.slice(0, end).fill(null, 0, start), color),
    id: `intraday-average-${dayCount > 1 ? date : 'day'}`,
    name: t('chartUi.intradayUtils.average'),
    z: 3,
  }))
}

/** A single value makes no line, so it gets a dot. */
function line(data: SlotValues, color: string) {
  // One value at slot 1 gives 1 from both searches, and two values give different slots. Without
  // any value both give −1, and there is nothing to put a dot on. Gaps between values are bridged
  // by `connectNulls`.
  const isSingle = data.findIndex(Boolean) === data.findLastIndex(Boolean)
  return {
    type: 'line',
    data,
    z: 2,
    connectNulls: true,
    showSymbol: isSingle,
    showAllSymbol: true,
    symbolSize: 4,
    itemStyle: { color },
    lineStyle: { color, width: 1.5 },
    emphasis: { disabled: true },
  }
}

/**
 * The bars use the second x axis and the third y axis, so the order in which the axes are built
 * matters here. A slot with null or 0 passes through without a style.
 */
function volumeBars({ series, base, theme: { colors } }: Scene) {
  const [rising, falling] = [{ color: colors.volumeBullish }, { color: colors.volumeBearish }]
  const areRising = risingSlots(series, base)
  return {
    type: 'bar',
    id: 'intraday-volume',
    name: t('chartUi.intradayUtils.volume'),
    xAxisIndex: 1,
    yAxisIndex: 2,
    emphasis: { disabled: true },
    data: series.volumes.map((value, slot) => value && { value, itemStyle: areRising[slot] ? rising : falling }),
  }
}

/** A minute without a change goes by the last price that differed. Before the first one that is the previous close. */
function risingSlots({ prices, opens }: AxisSeries, base: number): boolean[] {
  // With a base of 10, a minute that opens and closes at 10 stays rising. One from 10 to 9.9
  // falls, and a flat one at 9.9 keeps falling. A flat one at 9.95 then rises, because it is
  // compared with the last price of 9.9 and not with its own open. Empty slots change neither the
  // direction nor the last price.
  let isRising = true
  let last = base
  return prices.map((price, slot) => {
    if (price === null) return isRising
    const before = price === opens[slot] ? last : opens[slot]!
    if (price !== before) isRising = price > before
    last = price
    return isRising
  })
}

/**
 * Linking all x axes lets the vertical hair run through every pane at the same slot.
 */
function buildCrosshair(scene: Scene) {
  const { colors } = scene.theme
  const { line: hairline, label: box, labelText } = crosshairStyle(scene.theme)
  const lineStyle = { color: colors.crosshair, width: hairline.width, type: hairline.dash }
  const label = {
    backgroundColor: box.fill,
    borderColor: box.border,
    borderWidth: box.borderWidth,
    borderRadius: box.radius,
    color: labelText,
    padding: [4, 6],
    shadowBlur: 0,
  }
  return {
    axisPointer: { link: [{ xAxisIndex: 'all' }], label, lineStyle },
    tooltip: {
      trigger: 'axis',
      confine: true,
      transitionDuration: 0,
      className: 'intraday-tooltip',
      axisPointer: { type: 'cross', lineStyle, crossStyle: lineStyle, label },
      backgroundColor: colors.backgroundSecondary,
      borderColor: colors.borderLight,
      padding: [6, 10],
      textStyle: { color: colors.text, fontSize: 12 },
      // The price's text is empty when the hovered slot has no price, and only then are the series
      // listed by name.
      formatter: (points: HoveredPoint[]) =>
        formatIntradayPriceTooltip(points, scene) || formatIntradaySeriesTooltip(points),
    },
  }
}

/** Both tooltips are markup, and hold only numbers and the catalogues' own texts. */
function formatIntradayPriceTooltip(points: HoveredPoint[], scene: Scene): string {
  // Without a point of the price line the slot is −1, which finds no price, and the text is empty.
  // At 2.09 with a base of 2.10 the change is −0.48% in the bearish colour, and a change without a
  // sign keeps the normal text colour.
  const { series, base, symbol, auctionSlots, formatPrice, theme } = scene
  const slot = points.find(({ seriesId }) => seriesId === PRICE_SERIES_ID)?.dataIndex ?? -1
  const price = series.prices[slot]
  if (!price) return ''
  const percent = base > 0 ? percentFromBase(price, base) : 0
  const sign = percentSign(percent)
  const { bullish, bearish, text } = theme.colors
  return tooltipTable(
    series.axis[slot] + (auctionSlots.includes(slot) ? ` · ${t('chartUi.pattern.auctionStrip')}` : ''),
    [
      [t('chartUi.intradayUtils.price'), formatPrice(price)],
      [
        t('chartUi.intradayUtils.changeLabel'),
        base > 0 ? formatChartPercent(percent) : MISSING_NUMBER,
        sign > 0 ? bullish : sign < 0 ? bearish : text,
      ],
      [t('chartUi.intradayUtils.average'), formatPrice(series.avgPrices[slot])],
      [t('chartUi.intradayUtils.volume'), formatVolumeByAsset(series.volumes[slot], symbol.market, symbol.code)],
    ],
  )
}

/**
 * Points without a finite number, such as an indicator's empty first values, get no row. The first
 * point is read only when there is a row, so an empty list is no problem.
 */
function formatIntradaySeriesTooltip(points: HoveredPoint[]): string {
  const rows = points.flatMap(({ seriesName, value }) =>
    isFiniteNumber(value) ? [[seriesName, formatFixed(value, 3)] as const] : [],
  )
  return rows.length > 0 ? tooltipTable(points[0]!.name, rows) : ''
}

/** Laid out as the panel that follows the crosshair of the candle chart. */
function tooltipTable(heading: string, rows: readonly (readonly [label: string, value: string, color?: string])[]) {
  // Only the value takes the colour. The tests pick the texts out by the `h4` and `dd` elements,
  // so a change of these needs a change there.
  const cells = rows.map(
    ([label, value, color]) => `<dt>${label}</dt><dd${color ? ` style="color:${color}"` : ''}>${value}</dd>`,
  )
  return `<h4>${heading}</h4><dl>${cells.join('')}</dl>`
}
