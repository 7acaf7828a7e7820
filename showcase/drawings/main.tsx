// All icons, and one drawing of every kind on a chart of its own. The query may give a `theme`, a `lang`, and a `state`
// (hovered or selected).
import { createRoot } from 'react-dom/client'
import { localeStore, t } from '#app/i18n/i18n.ts'
import { SUPPORTED_LOCALES } from '#app/i18n/locale.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { findDrawingTool, listDrawingTools } from '#chart/drawings/catalogue/drawingToolCatalog.ts'
import { ALL_TYPES, placeSample } from '#chart/drawings/catalogue/placeSample.testing.ts'
import { DrawingManager } from '#chart/drawings/manager/DrawingManager.ts'
import { memorySettings } from '#chart/drawings/style/memorySettings.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { drawingToolIcon } from '#features/drawings/drawingIcons.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { loadChartFont } from '#showcase/chart/loadChartFont.ts'
import '#showcase/indicators/sheet.css'

const CHART_HEIGHT_PX = 290
/**
 * In pixels of the chart: the area spans x 50 to 290 and y 70 to 220, which stays within the
 * chart's height of 290.
 */
const AREA = { x: 50, y: 70, width: 240, height: 150 }
const BARS = generateBars({ count: 120 })

const settings = new URLSearchParams(location.search)
/**
 * Looked up among the known ids, so a missing or misspelt theme falls back to `classic-dark`
 * instead of giving undefined.
 */
const theme = THEMES[THEME_IDS.find((id) => id === settings.get('theme')) ?? 'classic-dark']
const locale = SUPPORTED_LOCALES.find((known) => known === settings.get('lang')) ?? 'en'

// Labels are translated once while rendering, and text drawn on a canvas does not change when a
// font arrives later, so both must be ready first.
await Promise.all([loadChartFont(), localeStore.getState().setLocale(locale)])
Object.assign(document.body.style, { background: theme.colors.background, color: theme.colors.text })
createRoot(document.getElementById('icons')!).render(
  <div style={{ display: 'flex', flexWrap: 'wrap', gap: 16, padding: 12, maxWidth: 464 }}>
    {listDrawingTools().map(({ type, labelKey }) => (
      <Icon key={type} icon={drawingToolIcon(type)} aria-label={t(labelKey)} />
    ))}
  </div>,
)
for (const type of ALL_TYPES) addChart(type)
// Set after the loop, so whoever waits for it finds a chart for every type already built.
document.body.dataset['ready'] = 'true'

function addChart(type: string): void {
  const figure = document.getElementById('root')!.appendChild(document.createElement('figure'))
  figure.appendChild(document.createElement('figcaption')).textContent = findDrawingTool(type)?.label ?? type
  const container = figure.appendChild(document.createElement('div'))
  // An empty div has no height of its own, so it gets one before the chart is built in it.
  container.style.height = `${CHART_HEIGHT_PX}px`
  const chart = new ChartController({ container, theme, showVolume: false })
  const context = chart.getContext()
  // Each chart gets its own settings in memory, so a style changed for one drawing does not reach
  // the others.
  const manager = new DrawingManager(context, memorySettings())
  context.adoptPart('drawingManager', manager)
  chart.setTimeframe('1m')
  chart.setCandles(BARS)
  // The sample is placed by pixels, so the manager is brought in line with the viewport after the
  // bars are set and before placing.
  manager.syncPixelCoordinates(context.viewport)

  const drawing = placeSample(manager, type, AREA)
  if (type === 'anchoredVwap') manager.updateStyleById(drawing.id, { vwapBands: 2 })
  // Null clears the selection, so the plain and hovered states show the drawing unselected.
  manager.selectDrawing(settings.get('state') === 'selected' ? drawing : null)
  drawing.hovered = settings.get('state') === 'hovered'
}
