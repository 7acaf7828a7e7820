/*
 * Draws the session's running net volume and the price as two lines over one time axis. The
 * component finds the pauses between sessions, and drawCvd turns points and pauses into ready SVG
 * coordinates, which are kept until the stock or the points change. Each line is scaled to its own
 * range, so their heights can't be compared with each other. With fewer than two points a
 * placeholder takes the chart's place.
 */
import { memo, useId, useMemo } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { SessionWindow } from '#packages/core/markets/sessions/SessionProfile.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { CvdPoint } from '#packages/core/wire/stream.ts'
import { formatClockShortInZone } from './flowTexts.ts'
import { OrderFlowPlaceholder } from './OrderFlowPlaceholder.tsx'

const SIZE = { width: 320, height: 132, top: 10, bottom: 4 }
const PLOT_HEIGHT = SIZE.height - SIZE.top - SIZE.bottom

interface CvdChartProps {
  stock: StockInfo
  points: readonly CvdPoint[]
  timeZone: string
}

/** The volume that buyers have taken beyond what sellers gave, over the session, and the price with it. */
export const CvdChart = memo(function CvdChart({ stock, points, timeZone }: CvdChartProps) {
  const { t } = useI18n()
  // The gradient is found by its id across the whole page, so each chart needs one of its own.
  const fade = useId()
  const lines = useMemo(() => drawCvd(points, breaksOf(stock, points.at(-1)?.time)), [stock, points])
  if (!lines) return <OrderFlowPlaceholder stock={stock} message={t('panelExtras.orderFlow.cvdEmpty')} />
  return (
    <figure className="cvd-chart" data-sign={points.at(-1)!.cvd >= 0 ? 1 : -1}>
      <svg viewBox={`0 0 ${SIZE.width} ${SIZE.height}`} preserveAspectRatio="none" aria-hidden>
        <linearGradient id={fade} x1="0" x2="0" y1="0" y2="1">
          <stop offset="0" stopColor="var(--sign-color)" stopOpacity="0.28" />
          <stop offset="1" stopColor="var(--sign-color)" stopOpacity="0" />
        </linearGradient>
        <polygon points={`${lines.cvd} ${SIZE.width},${lines.zeroY} 0,${lines.zeroY}`} fill={`url(#${fade})`} />
        <line x1="0" x2={SIZE.width} y1={lines.zeroY} y2={lines.zeroY} />
        <polyline points={lines.price} />
        <polyline points={lines.cvd} className="cvd-chart__net" />
      </svg>
      <figcaption>
        <span>{formatClockShortInZone(points[0]!.time, timeZone)}</span>
        <span className="cvd-chart__legend">
          <i className="cvd-chart__net-swatch" />
          {t('panelExtras.orderFlow.cvdLegendNet')}
          <i />
          {t('panelExtras.orderFlow.cvdLegendPrice')}
        </span>
        <span>{formatClockShortInZone(points.at(-1)!.time, timeZone)}</span>
      </figcaption>
    </figure>
  )
})

/** When nothing is traded between the sessions of the instant's trading day, such as over lunch. */
function breaksOf(stock: StockInfo, timeMs = NaN): SessionWindow[] {
  // An empty list of points gives no time, and then the default NaN ends here, before the schedule
  // is asked.
  if (!timeMs) return []
  const schedule = tradingScheduleOf(stock)
  const sessions = schedule.windowsOf(schedule.tradingDayOf(timeMs))
  // Dropping the first session shifts the index, so sessions[i] is the one before. Sessions of
  // 9:30–11:30 and 13:00–15:00 give the one break 11:30–13:00.
  return sessions.slice(1).map(({ startMs }, i) => ({ startMs: sessions[i]!.endMs, endMs: startMs }))
}

/**
 * The two lines as lists of points, and the height of zero. The breaks take no width. Undefined for fewer than two
 * points.
 */
export function drawCvd(
  points: readonly CvdPoint[],
  breaks: readonly SessionWindow[] = [],
): { cvd: string; price: string; zeroY: string } | undefined {
  if (points.length < 2) return undefined
  // Takes off the part of each break that has passed by then. With a break of 11:30–13:00, 12:00
  // and 13:00 both become 11:30, and 13:10 becomes 11:40.
  const withoutBreaks = (timeMs: number) =>
    breaks.reduce((rest, { startMs, endMs }) => rest - clamp(timeMs - startMs, 0, endMs - startMs), timeMs)
  const start = withoutBreaks(points[0]!.time)
  // The points have to be in order of time, as the first and last set the axis. If both fall on
  // the same instant, 1 keeps the division below from failing.
  const span = withoutBreaks(points.at(-1)!.time) - start || 1
  // The volume's range starts at zero, so the zero line is inside the plot even if all values have
  // one sign. The price's range comes from the prices alone.
  let [lowCvd, highCvd, lowPrice, highPrice] = [0, 0, Infinity, -Infinity]
  for (const { cvd, price } of points) {
    lowCvd = Math.min(lowCvd, cvd)
    highCvd = Math.max(highCvd, cvd)
    lowPrice = Math.min(lowPrice, price)
    highPrice = Math.max(highPrice, price)
  }
  // Equal ends would divide by zero in yOf. Here that means every value is 0, and the line then
  // lies at the bottom, at 128.0.
  if (lowCvd === highCvd) highCvd = lowCvd + 1
  if (lowPrice === highPrice) highPrice = lowPrice + 0.01
  // SVG counts downwards, hence the 1 minus. Zero in a range of -50 to 150 is a quarter up: 10 +
  // 0.75 * 118 = 98.5.
  const yOf = (value: number, low: number, high: number) =>
    (SIZE.top + (1 - (value - low) / (high - low)) * PLOT_HEIGHT).toFixed(1)
  const places = points.map(({ time }) => (((withoutBreaks(time) - start) / span) * SIZE.width).toFixed(1))
  return {
    cvd: points.map(({ cvd }, i) => `${places[i]},${yOf(cvd, lowCvd, highCvd)}`).join(' '),
    price: points.map(({ price }, i) => `${places[i]},${yOf(price, lowPrice, highPrice)}`).join(' '),
    zeroY: yOf(0, lowCvd, highCvd),
  }
}
