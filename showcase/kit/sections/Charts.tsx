/*
 * Draws one chart with a line of totals over bars of daily flows, coloured by the up and down
 * colours of the chart theme.
 */
import { useMemo } from 'react'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { Section } from '#showcase/kit/layout.tsx'

/**
 * The three lists are matched by index, so they must keep the same length. The axis is a category
 * axis, so the skipped days leave no gap.
 */
const DAYS = ['06-08', '06-09', '06-10', '06-11', '06-12', '06-15', '06-16']
const FLOWS = [12, -8, 21, 5, -14, 9, 17]
/**
 * The running sum of the flows: 12, then 12 − 8 = 4, then 4 + 21 = 25. A changed flow alters each
 * total from that day on.
 */
const TOTALS = [12, 4, 25, 30, 16, 25, 42]

export function Charts() {
  const { up, down } = useChartTheme()
  // Keeps the same option object until one of the two colours changes. A flow of exactly 0 would
  // take the down colour.
  const option = useMemo(
    () => ({
      grid: { left: 0, right: 0, top: 8, bottom: 0 },
      tooltip: { trigger: 'axis' },
      xAxis: { type: 'category', data: DAYS },
      yAxis: { type: 'value' },
      series: [
        { name: 'Total', type: 'line', data: TOTALS },
        {
          name: 'Net flow',
          type: 'bar',
          data: FLOWS.map((value) => ({ value, itemStyle: { color: value > 0 ? up : down } })),
        },
      ],
    }),
    [up, down],
  )
  return (
    <Section title="General chart">
      <BaseChart option={option} height={180} />
    </Section>
  )
}
