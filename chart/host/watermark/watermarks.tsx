import { useTimeframeLabel } from '#app/i18n/useTimeframeLabel.ts'
import { useThemeStore } from '#app/kit/theme/useThemeStore.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { chartWatermarkImages } from '#chart/engine/snapshot/ScreenshotComposer.ts'
import { isLightTheme } from '#chart/engine/color/themeColors.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { useChartInstrumentTitle } from '#state/workspace/replay/useTrainingBlindStore.ts'
import { chartIdOf } from '#state/workspace/sessions/ChartSession.ts'
import './watermarks.css'

/** CSS px, before the image's own ratio. */
const WORDMARK_WIDTH = { single: 140, least: 68 }

/** Names instrument and timeframe faintly in the middle of the plot. It is a child of a chart or of the intraday view. */
export function ChartCellWatermark({ chartIndex }: { chartIndex: number }) {
  const labelOf = useTimeframeLabel()
  const titleOf = useChartInstrumentTitle(chartIndex)
  const symbol = useAppStore((state) => state.getChartSession(chartIdOf(chartIndex)).symbol)
  const timeframe = useAppStore((state) => state.getChartSession(chartIdOf(chartIndex)).timeframe)
  const visible = useAppStore((state) => state.chartSettings.showChartWatermark)
  if (!visible || !symbol) return null
  const { title, subtitle } = titleOf(symbol)
  return (
    <div className="chart-watermark" aria-hidden>
      <strong data-text={title} />
      <span data-text={[subtitle, labelOf(timeframe)].filter(Boolean).join(' · ')} />
    </div>
  )
}

/** The product's name in a corner of the plot. It shrinks with the grid's cells. */
export function BrandWatermark({ chartIndex, chartCount }: { chartIndex: number; chartCount: number }) {
  const { dark, light, widthRatio, aspect } = chartWatermarkImages
  const isLight = useThemeStore((state) => isLightTheme(THEMES[state.currentTheme]))
  const hasSymbol = useAppStore((state) => state.getChartSession(chartIdOf(chartIndex)).symbol !== null)
  const nominalWidth = Math.max(WORDMARK_WIDTH.least, Math.round(WORDMARK_WIDTH.single / Math.sqrt(chartCount)))
  const width = Math.round(nominalWidth * widthRatio)
  if (!hasSymbol) return null
  return <img className="brand-watermark" src={isLight ? light : dark} alt="" width={width} height={width * aspect} />
}
