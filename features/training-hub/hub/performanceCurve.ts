/*
 * Turns the returns of a player's questions into a running sum, measures its deepest fall, and
 * describes both to ECharts as a line with a tooltip. buildCurve makes the nodes that the other
 * two exported functions read. Rates stay fractions in the nodes, and only the chart's data are
 * multiplied by 100. The chart puts a point at 0 before the first node, so its indexes run one
 * ahead of the nodes'.
 */
import type { EChartsCoreOption } from 'echarts/core'
import type { Translate } from '#app/i18n/i18n.ts'
import { formatTrainingPercent, returnTone } from '#features/training/archive/trainingFormat.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'
import type { TrainingStats } from '#packages/core/wire/drillHub.ts'
import { dayText } from '#features/training-hub/model/periods.ts'
import { buildTooltip, type ChartColors } from './chartTooltip.ts'

export interface CurveNode {
  time: number
  /** Among the player's questions. */
  n: number
  /** What the question returned. */
  delta: number
  /** The sum of all returns so far. */
  cumulative: number
}

/** One node for each question. A curve that has been cut begins later than with the first. */
export function buildCurve(curve: TrainingStats['questionCurve'], questionCount: number): CurveNode[] {
  // With 120 questions and a curve of 100 entries, 20 are skipped and the first node gets number
  // 21. The lower bound of 0 keeps the numbers from starting below 1 when the count is smaller
  // than the curve.
  const skipped = Math.max(0, questionCount - curve.length)
  let cumulative = 0
  return curve.map(({ time, equityReturn }, index) => {
    cumulative += equityReturn
    return { time, n: skipped + index + 1, delta: equityReturn, cumulative }
  })
}

/** The largest loss from a peak of the curve. */
export function curveDrawdown(nodes: readonly CurveNode[]): number | null {
  // Null means that there is no curve, while 0 means that the curve has never fallen.
  if (nodes.length === 0) return null
  // The peak starts at 0, where the drawn line starts, so a loss on the first question counts too.
  // Sums of -0.02, 0.03 and 0.02 give a drawdown of 0.02, from the first node.
  let [peak, drawdown] = [0, 0]
  for (const { cumulative } of nodes) {
    peak = Math.max(peak, cumulative)
    drawdown = Math.max(drawdown, peak - cumulative)
  }
  return drawdown
}

/** A plain line from 0 on. Only the tooltip has colours, because the line itself says where it goes. */
export function performanceCurveOption(
  nodes: readonly CurveNode[],
  colors: ChartColors,
  { compact, t }: { compact: boolean; t: Translate },
): EChartsCoreOption {
  return {
    animation: false,
    grid: compact ? { left: 0, right: 0, top: 8, bottom: 4 } : { left: 0, right: 44, top: 8, bottom: 22 },
    tooltip: {
      trigger: 'axis',
      axisPointer: { type: 'line', lineStyle: { color: colors.fgMuted, type: 'dashed' } },
      formatter: (points: { dataIndex: number }[]) => {
        // Takes back the leading point: chart index 1 is nodes[0], and index 0 finds no node and
        // gives an empty tooltip.
        const node = nodes[(points[0]?.dataIndex ?? 0) - 1]
        return node ? describeNode(node, colors, t) : ''
      },
    },
    xAxis: {
      type: 'category',
      boundaryGap: false,
      show: !compact,
      data: ['', ...nodes.map(({ n }) => String(n))],
      axisLine: { show: false },
      axisTick: { show: false },
      axisLabel: { hideOverlap: true },
    },
    yAxis: {
      type: 'value',
      scale: true,
      position: 'right',
      splitNumber: 4,
      axisLabel: {
        show: !compact,
        // The values are percentages already. One decimal is kept below 10 in size and none from
        // there on: 2.5 becomes "2.5%", and -12.4 becomes "-12%".
        formatter: (percent: number) => `${percent.toFixed(Math.abs(percent) < 10 ? 1 : 0)}%`,
      },
      splitLine: { show: false },
    },
    series: [
      {
        type: 'line',
        data: [0, ...nodes.map(({ cumulative }) => 100 * cumulative)],
        showSymbol: false,
        symbol: 'circle',
        symbolSize: 7,
        color: colors.fgMuted,
        lineStyle: { width: 1.5, color: colors.fgMuted },
        markLine: {
          silent: true,
          symbol: 'none',
          label: { show: false },
          lineStyle: { color: colors.fgMuted, type: 'solid', width: 1, opacity: 0.35 },
          data: [{ yAxis: 0 }],
        },
      },
    ],
  }
}

function describeNode({ time, n, delta, cumulative }: CurveNode, colors: ChartColors, t: Translate): HTMLElement {
  const row = (label: string, rate: number) => ({ label, value: formatTrainingPercent(rate), tone: returnTone(rate) })
  // The day is taken in the drill edition's time zone, not in that of the browser.
  const title = `${dayText(zonedDay(time, drillEditionTimeZone()))} · ${t('drillUi.perf.questionNo', { n })}`
  const rows = [row(t('drillUi.perf.perQuestion'), delta), row(t('drillUi.perf.cumulative'), cumulative)]
  return buildTooltip(title, rows, colors)
}
