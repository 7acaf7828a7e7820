/*
 * Draws the daily candles of one stock, or a line of text of the same height when there are none.
 */
import { useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import BaseChart from '#app/kit/business-chart/BaseChart.tsx'
import { useChartTheme } from '#app/kit/theme/useChartTheme.ts'
import { useStableValue } from '#app/kit/useStableValue.ts'
import { candleChartOption, type CandleChartContent } from './candleChartOption.ts'

const DEFAULT_HEIGHT_PX = 300

export function ReviewCandleChart({
  height = DEFAULT_HEIGHT_PX,
  ...content
}: CandleChartContent & { height?: number }) {
  const { t } = useI18n()
  const theme = useChartTheme()
  // The rest object is new on each render and would defeat the memo below, so its JSON text serves
  // as the key for telling whether anything in it changed.
  const shown = useStableValue(content, JSON.stringify(content))
  const option = useMemo(() => candleChartOption(shown, theme, t), [shown, theme, t])
  if (content.candles.length === 0) {
    return (
      <p className="watch-detail__empty" style={{ height }}>
        {t('reviewFlow.kline.empty')}
      </p>
    )
  }
  return <BaseChart notMerge option={option} height={height} />
}
