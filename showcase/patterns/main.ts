// Every chart structure, drawn with noise, found by the engine and labelled by the chart. The caption says what was
// drawn. The query may give a `size` (small, medium or large), a `seed` for the noise, and a `theme`.
import { drawStructure } from '#analysis/patterns/drawStructure.testing.ts'
import { recognizePatterns } from '#analysis/patterns/recognizePatterns.ts'
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { marksParts } from '#chart/engine/marks/marksParts.ts'
import { MarksRenderer } from '#chart/engine/marks/MarksRenderer.ts'
import { INDICATOR_TOOLS } from '#chart/indicators/lateIndicatorParts.ts'
import { PATTERN_SCALES } from '#packages/core/analysis/patterns.ts'
import { PATTERN_NAME_KEYS, type PatternId } from '#packages/core/analysis/patternVocabulary.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { loadChartFont } from '#showcase/chart/loadChartFont.ts'
import '#showcase/indicators/sheet.css'

/**
 * The first 20 bars are given to the chart but lie left of the visible range.
 */
const HIDDEN_LEAD_IN_BARS = 20
/**
 * Leaves room to the right of the last bar.
 */
const EMPTY_SLOTS = 4
const CHART_HEIGHT_PX = 280

const settings = new URLSearchParams(location.search)
/**
 * A missing or unknown size becomes 'medium'.
 */
const size = PATTERN_SCALES.find((scale) => scale === settings.get('size')) ?? 'medium'
/**
 * Without a seed in the query it is 1, so reloading the same address passes the same seed again.
 */
const seed = Number(settings.get('seed') ?? 1)
const theme = THEMES[THEME_IDS.find((id) => id === settings.get('theme')) ?? 'classic-dark']

// Font and catalogue have to be there before the first chart is created, since the charts are
// drawn right away with text on them.
await Promise.all([loadChartFont(), startLocaleCatalogLoad()])
Object.assign(document.body.style, { background: theme.colors.background, color: theme.colors.text })
for (const pattern of Object.keys(PATTERN_NAME_KEYS) as PatternId[]) addChart(pattern)

/**
 * Runs one pattern through the whole chain: draw the bars, recognize structures in them, then show
 * both in a chart of their own.
 */
function addChart(pattern: PatternId): void {
  const { bars } = drawStructure(pattern, size, seed)
  const result = recognizePatterns(bars)
  // Any status but 'ok' counts as nothing found, so the caption then says that the pattern was
  // missed.
  const structures = result.status === 'ok' ? result.structures : []
  // Finding some other pattern is not enough for the caption, though every structure found is
  // still handed to the chart.
  const isFound = structures.some((structure) => structure.pattern === pattern)

  const figure = document.getElementById('root')!.appendChild(document.createElement('figure'))
  figure.appendChild(document.createElement('figcaption')).textContent = isFound ? pattern : `${pattern} (missed)`
  const container = figure.appendChild(document.createElement('div'))
  // Set before the chart is created, because an empty div has no height of its own.
  container.style.height = `${CHART_HEIGHT_PX}px`
  const parts = marksParts(INDICATOR_TOOLS, MarksRenderer)
  const chart = new ChartController({ container, theme, parts, showVolume: false })
  // The bars are stored as one array per field; the candles are put together by taking the same
  // index from each.
  const { open, high, low, close, volume } = bars
  chart.setTimeframe('1d')
  chart.setCandles(
    Array.from(bars.time, (time, i) => ({
      time,
      open: open[i]!,
      high: high[i]!,
      low: low[i]!,
      close: close[i]!,
      volume: volume[i]!,
    })),
  )
  // With 120 bars the range is 20 to 124.
  chart.getViewport().setRange(HIDDEN_LEAD_IN_BARS, bars.length + EMPTY_SLOTS)
  chart.setShowHighLowMarks(false)
  chart.setPatternAnnotations({ structures, candles: [], selectedId: null }, true)
}
