/*
 * Translates a chart's data into the options of ECharts. Data and theme come in as arguments and
 * nothing is kept between calls, so equal input gives equal options. The axes are built by
 * meaning, as categories and values, and swapped at the end for bars on their side. Colours come
 * from `seriesColor`, which the legend can call too, and `drawingOf` picks the form of each series
 * from its role and the kind of chart.
 */
import type { EChartsCoreOption } from 'echarts/core'
import type { Locale } from '#app/i18n/locale.ts'
import { formatAnswerNumber } from '#agent/answers/blocks/answerNumbers.ts'
import type { AnswerFormat } from '#packages/core/agent/blocks/answerData.ts'
import type { SurfaceNode } from '#packages/core/agent/blocks/parseAnswerSurface.ts'
import type { SeriesChartData } from './seriesChartData.ts'

export type SeriesChartKind = Extract<SurfaceNode, { component: 'SeriesChart' }>['kind']

export interface SeriesChartTheme {
  palette: readonly string[]
  accent: string
  fgMuted: string
  grid: string
  up: string
  down: string
}

type ChartSeries = SeriesChartData['series'][number]

const BAR_MAX_WIDTH = 12
const LABEL_SIZE = 10
const ISO_DATE = /^\d{4}-\d{2}-\d{2}(?: \d{2}:\d{2})?$/

/** What the charting component draws. Every text in its tooltip passes `escape`, because others have written it. */
export function buildSeriesChartOptions(
  view: SeriesChartData,
  kind: SeriesChartKind,
  theme: SeriesChartTheme,
  language: Locale,
  escape: (text: string) => string,
  { horizontal = false } = {},
): EChartsCoreOption {
  const { x: labels, xKind, series, refLines = [] } = view
  const isBars = isBarKind(kind)
  const isHorizontal = horizontal && isBars && xKind === 'category'
  // The first series decides how the axis writes its numbers, without plus signs. With no series
  // the plain style remains.
  const axisFormat: AnswerFormat = { style: 'plain', ...series[0]?.format, signed: false }
  const text = { color: theme.fgMuted, fontSize: LABEL_SIZE }

  // ECharts starts a vertical category axis at the bottom, so bars on their side invert it to have
  // the first category on top. They also show the label of each bar instead of hiding those that
  // overlap.
  const categoryAxis = {
    type: 'category',
    data: labels,
    boundaryGap: isBars,
    inverse: isHorizontal,
    axisLine: { lineStyle: { color: theme.grid } },
    axisTick: { show: false },
    axisLabel: {
      ...text,
      hideOverlap: !isHorizontal,
      ...(isHorizontal && { interval: 0 }),
      formatter: shortDates(labels),
    },
  }
  // `scale` lets the axis of a line chart start away from zero. Bars keep zero in sight, because
  // their length is read from it.
  const valueAxis = {
    type: 'value',
    scale: !isBars,
    splitNumber: 4,
    splitLine: { lineStyle: { color: theme.grid } },
    axisLabel: {
      ...text,
      hideOverlap: isHorizontal,
      formatter: (value: number) => withoutEmptyDecimals(formatAnswerNumber(value, axisFormat, language)),
    },
  }
  const valueLine = (value: number) => (isHorizontal ? { xAxis: value } : { yAxis: value })
  const dashed = { color: theme.fgMuted, type: 'dashed', width: 1 }
  // Compared with null rather than tested for truth, so a first value of 0 still gets its line.
  const first = series[0]?.values.find((value) => value !== null)
  // The start of an equity curve, the zero of a diverging chart and the reference lines share one
  // list. It hangs on the first series below, so that nothing is drawn twice. A reference line
  // without a value is skipped.
  const markLines = [
    ...(kind === 'equity' && first !== undefined && first !== null ? [{ ...valueLine(first), lineStyle: dashed }] : []),
    ...(kind === 'diverging_bar' ? [{ ...valueLine(0), lineStyle: { ...dashed, type: 'solid' } }] : []),
    ...refLines.flatMap(({ label, value: { value } }) =>
      value === null
        ? []
        : {
            ...valueLine(value),
            lineStyle: dashed,
            label: { show: true, formatter: () => label, ...text, position: 'insideEndTop' },
          },
    ),
  ]

  return {
    animation: false,
    color: [...theme.palette],
    // A line ends at the edge of its plot, where half of a date reaches further.
    grid: {
      left: 8,
      right: isBars ? 12 : 22,
      top: 12,
      bottom: 8,
      outerBoundsMode: 'same',
      outerBoundsContain: 'axisLabel',
    },
    legend: { show: false },
    xAxis: isHorizontal ? valueAxis : categoryAxis,
    yAxis: isHorizontal ? categoryAxis : valueAxis,
    tooltip: {
      trigger: 'axis',
      confine: true,
      formatter: (points: { dataIndex: number; seriesIndex: number; marker: string }[]) => {
        // `seriesIndex` counts in the order of `series`, which the options keep, so it finds the
        // name and format here.
        const lines = points.map(({ dataIndex, seriesIndex, marker }) => {
          const { name, format, values } = series[seriesIndex]!
          return `${marker}${escape(name)}: ${escape(formatAnswerNumber(values[dataIndex], format, language))}`
        })
        // Without points the index is -1, which finds no label and gives an empty heading.
        return [escape(labels[points[0]?.dataIndex ?? -1] ?? ''), ...lines].join('<br/>')
      },
    },
    series: series.map((one, index) => ({
      name: one.name,
      animation: false,
      ...drawingOf(one, kind, seriesColor(theme, one, index), theme),
      ...(index === 0 &&
        markLines.length > 0 && {
          markLine: { silent: true, symbol: 'none', animation: false, label: { show: false }, data: markLines },
        }),
    })),
  }
}

export function isBarKind(kind: SeriesChartKind): boolean {
  return kind === 'bar' || kind === 'diverging_bar'
}

/** The same in the drawing and in its legend. */
export function seriesColor(
  { palette, accent, fgMuted }: SeriesChartTheme,
  { role }: ChartSeries,
  index: number,
): string {
  // The palette repeats: with two colours, the third series has the first colour again. An empty
  // palette gives no entry, and the accent steps in.
  return role === 'benchmark' ? fgMuted : (palette[index % palette.length] ?? accent)
}

function drawingOf(
  { role, values }: ChartSeries,
  kind: SeriesChartKind,
  color: string,
  { up, down }: SeriesChartTheme,
) {
  // `connectNulls: false` leaves a gap where a value is null.
  const line = { type: 'line', data: values, showSymbol: false, connectNulls: false, itemStyle: { color } }
  // Comes before the kinds, so a benchmark stays a thin dashed line even among bars.
  if (role === 'benchmark') return { ...line, lineStyle: { color, width: 1, type: 'dashed' } }
  if (kind === 'diverging_bar') {
    const bars = values.map((value) => ({ value, itemStyle: { color: (value ?? 0) < 0 ? down : up } }))
    return { type: 'bar', barMaxWidth: BAR_MAX_WIDTH, data: bars }
  }
  if (kind === 'bar') return { type: 'bar', barMaxWidth: BAR_MAX_WIDTH, data: values, itemStyle: { color } }
  return {
    ...line,
    lineStyle: { color, width: 1.5 },
    ...(kind === 'area' && { areaStyle: { color, opacity: 0.12 } }),
  }
}

/** Within a year the axis needs no year, and over years no day. */
function shortDates(labels: readonly string[]): ((label: string) => string) | undefined {
  // Only the two ends are tested. If either isn't an ISO date, the result is undefined and the
  // labels stay as they are.
  const [first, last] = [labels[0] ?? '', labels.at(-1) ?? '']
  if (!ISO_DATE.test(first) || !ISO_DATE.test(last)) return undefined
  const isOneYear = first.slice(0, 4) === last.slice(0, 4)
  const isTime = first.includes(' ')
  // Within 2026, "2026-01-05" becomes "01-05"; from 2024 to 2026 it becomes "2026-01". Labels with
  // a time lose just their year, even over several years.
  return (label) => (isOneYear || isTime ? label.slice(5) : label.slice(0, 7))
}

/** "20%" of "20.00%". */
function withoutEmptyDecimals(text: string): string {
  // In "1.50" the group holds "5" and the result is "1.5"; in "20.00%" it is empty and the point
  // goes too. "1.05" stays, since its zero isn't at the end of the digits.
  return text.replace(/\.(\d*?)0+(?=\D*$)/, (_, rest: string) => rest && `.${rest}`)
}
