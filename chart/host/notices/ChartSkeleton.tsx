/*
 * Draws a still picture of a chart out of fixed numbers, with header, candles, volume and both
 * axes. The candles are worked out once, when the module loads, and handed to the stylesheet as
 * custom properties. The wait is announced through the outer element's label.
 */
import type { CSSProperties } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import './ChartSkeleton.css'

/**
 * The widths also serve as React keys, so no two may be equal.
 */
const HEADER_WIDTHS_PX = [120, 80, 100]
const AXIS_LABELS = [0, 1, 2, 3, 4, 5]
/** The closes are in percent of the row's height. Each candle opens at the close before it. */
const CLOSES = [
  30, 34, 31, 38, 44, 41, 47, 43, 37, 40, 34, 29, 33, 39, 36, 45, 52, 49, 56, 62, 58, 53, 57, 50, 46, 51, 48, 55, 61,
  66, 63, 70, 65, 60, 64, 58, 62, 68, 73, 69, 75,
]
/**
 * Repeated along the row. The lower wicks start three places further on, so that they differ from
 * the upper ones.
 */
const WICKS = [2, 4, 3, 1, 5, 2, 3]

const CANDLES = CLOSES.slice(1).map((close, i) => {
  // `slice(1)` shifts the index by one, so `CLOSES[i]` is the close before. The first candle goes
  // from 30 to 34: base 30%, body 4%, upper wick 2%, lower wick 1%, direction up.
  const open = CLOSES[i]!
  const shape = {
    '--base': `${Math.min(open, close)}%`,
    '--body': `${Math.abs(close - open)}%`,
    '--upper-wick': `${WICKS[i % WICKS.length]}%`,
    '--lower-wick': `${WICKS[(i + 3) % WICKS.length]}%`,
  }
  return { direction: close > open ? 'up' : 'down', shape: shape as CSSProperties }
})

/** The outline of a chart, for the wait for its first bars. */
export function ChartSkeleton({ style }: { style?: CSSProperties }) {
  const { t } = useI18n()
  // The same elements fill both the candle row and the volume row.
  const bars = CANDLES.map(({ direction, shape }, i) => <span key={i} data-direction={direction} style={shape} />)
  const labels = (width: number) => AXIS_LABELS.map((i) => <Skeleton key={i} width={width} height={14} decorative />)
  return (
    <div
      className="chart-skeleton"
      role="status"
      aria-busy
      aria-label={t('chartUi.chartShell.loadingChart')}
      style={style}
    >
      <div className="chart-skeleton__header">
        {HEADER_WIDTHS_PX.map((width) => (
          <Skeleton key={width} width={width} height={24} decorative />
        ))}
      </div>
      <div className="chart-skeleton__candles">{bars}</div>
      <div className="chart-skeleton__y-axis">{labels(50)}</div>
      <div className="chart-skeleton__volume">{bars}</div>
      <div className="chart-skeleton__x-axis">{labels(60)}</div>
      <span className="chart-skeleton__text">{t('chartUi.chartShell.loadingChartDots')}</span>
    </div>
  )
}
