/*
 * Draws the two bar charts of the money flow panel with ECharts. The daily chart passes its option
 * through CompactChart, which strips axes and legend, while the chart by order size goes straight
 * to BaseChart because it needs its category labels and legend. Both build their options in a memo
 * keyed on the data, the theme colours and the language, so a chart gets a new option only when
 * one of these changes.
 */
import type { EChartsCoreOption } from 'echarts/core'
import { useMemo } from 'react'
import { formatWanAmount } from '#app/i18n/numbers/amounts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import { dayLabel, type DailyFlow, type MoneyFlowBucket } from './moneyFlowFigures.ts'

const LABEL = { fontSize: 11 }
const ANIMATION = { animationDuration: 600, animationEasing: 'cubicOut' } as const
/** Room above and below the bars, as a part of their range. */
const VALUE_MARGIN = 0.05

/**
 * Unlike signedAmount in the table, this puts no plus before an inflow.
 */
const amountText = (amount: number) => withRealMinus(formatWanAmount(amount))

/** A small chart without axes. */
export function CompactChart({ option, height = 60 }: { option: EChartsCoreOption; height?: number }) {
  // The order of the spreads decides what a caller can change. Tooltip and grid settings override
  // the defaults, but show: false comes after the axis settings, so axes stay hidden whatever the
  // option says, and a legend in the option is replaced.
  const compact = useMemo(() => {
    const { grid, xAxis, yAxis, tooltip, ...rest } = option as Record<string, object | undefined>
    return {
      ...rest,
      tooltip: { show: false, ...tooltip },
      legend: { show: false },
      grid: { left: 4, right: 4, top: 4, bottom: 4, ...grid },
      xAxis: { type: 'category', ...xAxis, show: false },
      yAxis: { type: 'value', ...yAxis, show: false },
    }
  }, [option])
  return <BaseChart height={height} option={compact} lazyUpdate />
}

/** What flowed in or out on each day. A month of amounts has no room at the bars, so each shows when it is pointed at. */
export function MoneyFlowDailyBars({ data, height = 150 }: { data: readonly DailyFlow[]; height?: number }) {
  const { locale } = useI18n()
  const { up, down, grid } = useChartTheme()
  const option = useMemo(() => {
    const values = data.map(({ value }) => value)
    // Zero is always within the range, so the base line stays visible even when all days have the
    // same sign.
    const [low, high] = [Math.min(0, ...values), Math.max(0, ...values)]
    // Values from -20 to 80 span 100, which gives a margin of 5 and an axis from -25 to 85. If all
    // values are zero the span is 0, and the margin of 1 keeps the axis from having no height.
    const margin = (high - low) * VALUE_MARGIN || 1
    return {
      ...ANIMATION,
      grid: { left: 8, right: 8, top: 8, bottom: 8 },
      xAxis: { data: data.map(({ label }) => dayLabel(label)) },
      yAxis: { min: low - margin, max: high + margin },
      tooltip: {
        show: true,
        trigger: 'axis',
        // With an axis trigger ECharts passes an array with one entry for each series. There is
        // one series here, and its index leads back to the day in the data.
        formatter: ([{ dataIndex }]: [{ dataIndex: number }]) =>
          `${dayLabel(data[dataIndex]!.label)}<br>${amountText(data[dataIndex]!.value)}`,
      },
      series: [
        {
          type: 'bar',
          barMaxWidth: 24,
          markLine: {
            silent: true,
            symbol: 'none',
            label: { show: false },
            lineStyle: { color: grid, type: 'solid', width: 1, opacity: 0.54 },
            data: [{ yAxis: 0 }],
          },
          data: data.map(({ value }, index) => {
            // The last day stands out by a stronger opacity.
            const isLast = index === data.length - 1
            // Zero counts as an inflow, both for the colour and for the corners, which are rounded
            // at the end away from the base line.
            const color = value >= 0 ? up : down
            return {
              value,
              itemStyle: {
                color,
                opacity: isLast ? 0.92 : 0.74,
                borderRadius: value >= 0 ? [4, 4, 0, 0] : [0, 0, 4, 4],
              },
            }
          }),
        },
      ],
    }
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the amounts change with the language
  }, [data, up, down, grid, locale])
  // The check for empty data comes after the hooks, which must run in the same order on each
  // render.
  return data.length > 0 ? <CompactChart option={option} height={height} /> : null
}

/** What orders of each size bought and sold. */
export function MoneyFlowBucketBars({ items }: { items: readonly MoneyFlowBucket[] }) {
  const { t, locale } = useI18n()
  const { up, down, fgMuted } = useChartTheme()
  const option = useMemo(() => {
    // ECharts puts the first category of a vertical axis at the bottom, so a reversed copy shows
    // the first item on top. The series and the tooltip must read from this copy too, or amounts
    // would land beside the wrong label.
    const rows = items.toReversed()
    const [inflow, outflow] = [t('marketIntel.common.inflow'), t('marketIntel.common.outflow')]
    // The name ties a series to its legend entry, so both use the same translated text.
    const series = (name: string, color: string, amounts: number[]) => ({
      name,
      type: 'bar',
      barWidth: 11,
      barGap: '30%',
      itemStyle: { color, opacity: 0.6, borderRadius: [0, 3, 3, 0] },
      label: {
        ...LABEL,
        show: true,
        position: 'right',
        distance: 4,
        color,
        formatter: ({ value }: { value: number }) => amountText(value),
      },
      data: amounts,
    })
    // The wide right margin leaves room for the amounts written after the bars, and the bottom one
    // for the legend.
    return {
      ...ANIMATION,
      grid: { left: 4, right: 54, top: 2, bottom: 22, outerBoundsMode: 'same', outerBoundsContain: 'axisLabel' },
      legend: { bottom: 0, left: 0, itemWidth: 12, itemHeight: 8, data: [inflow, outflow] },
      xAxis: { type: 'value', show: false },
      yAxis: {
        type: 'category',
        data: rows.map(({ label }) => label),
        axisLine: { show: false },
        axisTick: { show: false },
        axisLabel: { ...LABEL, width: 56, overflow: 'truncate', color: fgMuted },
      },
      tooltip: {
        trigger: 'axis',
        axisPointer: { type: 'shadow' },
        formatter: ([{ dataIndex }]: [{ dataIndex: number }]) => {
          const { label, buyAmount, sellAmount } = rows[dataIndex]!
          return `<b>${label}</b><br>${inflow}: ${amountText(buyAmount)}<br>${outflow}: ${amountText(sellAmount)}`
        },
      },
      series: [
        series(
          inflow,
          up,
          rows.map(({ buyAmount }) => buyAmount),
        ),
        series(
          outflow,
          down,
          rows.map(({ sellAmount }) => sellAmount),
        ),
      ],
    }
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the texts change with the language
  }, [items, up, down, fgMuted, locale])
  // Each order size adds 38 pixels, with 28 more for the rest: four items give 180. Two would give
  // 104, so the minimum of 108 applies.
  return items.length > 0 ? <BaseChart height={Math.max(items.length * 38 + 28, 108)} option={option} /> : null
}
