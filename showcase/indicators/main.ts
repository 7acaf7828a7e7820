/*
 * Builds one small chart for each overlay type and deals the panel types out among them, with the
 * same candles in each chart. The module waits for its loads, creates the charts, applies the
 * settings once and then applies them again on each change of the hash. The charts are kept in one
 * list, which the settings step walks, so it has to run after the list is filled.
 */
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { ChartController } from '#chart/engine/ChartController.ts'
import { computeEntry, showEntries } from '#chart/indicators/computeEntry.testing.ts'
import { indicatorParts } from '#chart/indicators/indicatorParts.testing.ts'
import { OVERLAY_INDICATOR_TYPES, SUB_INDICATOR_TYPES } from '#packages/core/indicators/indicatorMeta.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import { THEME_IDS } from '#packages/core/theme/ThemeConfig.ts'
import { THEMES } from '#packages/core/theme/themes.ts'
import { loadChartFont } from '#showcase/chart/loadChartFont.ts'
import './sheet.css'

/*
 * Every indicator on the same bars: each small chart has one overlay and two panels. The settings `theme` and
 * `invert=on` follow the "#", so that changing them loads and computes nothing.
 */

/** Enough for the longest default period, and lively enough for swings. */
const BARS = generateBars({ count: 760, price: 120, volatility: 0.02, tickSize: 0.01, intervalMs: HOUR_MS })
/** The last two have marks of their own, but no entry in the catalogue. */
const OVERLAY_TYPES = [...OVERLAY_INDICATOR_TYPES, 'FRACTAL', 'PIVOT']
/**
 * Rounded up so that the slices below cover the whole panel list. With 5 overlays and 9 panel
 * types this is ceil(9 / 5) = 2, and the fifth chart takes the slice from 8 to 10, which holds
 * just one type.
 */
const PANELS_PER_CHART = Math.ceil(SUB_INDICATOR_TYPES.length / OVERLAY_TYPES.length)
const PANEL_HEIGHT_RATIO = 0.22
/**
 * With the empty slots this makes a window of 34 + 6 = 40 slots.
 */
const SHOWN_BARS = 34
const EMPTY_SLOTS = 6

// Both promises must settle before the first chart is built. If one of them rejects, the module
// stops here and the page stays without charts.
await Promise.all([loadChartFont(), startLocaleCatalogLoad()])
/**
 * A slice that starts beyond the end of the list is empty, so a late overlay may get no panels at
 * all.
 */
const charts = OVERLAY_TYPES.map((overlay, k) =>
  addChart(overlay, SUB_INDICATOR_TYPES.slice(k * PANELS_PER_CHART, (k + 1) * PANELS_PER_CHART)),
)
// The constructor gets the theme but not the inversion, so this first call is needed for a page
// that opens with `invert=on`. It reads `charts`, which cannot be read before the line above has
// finished.
applySettings()
addEventListener('hashchange', applySettings)

/**
 * The figure joins the document before the controller is created, so the controller receives a
 * container that is already on the page. The timeframe and the candles come next, because the
 * visible range and the entries are both based on those bars.
 */
function addChart(overlay: string, panels: readonly string[]): ChartController {
  const figure = document.getElementById('root')!.appendChild(document.createElement('figure'))
  figure.appendChild(document.createElement('figcaption')).textContent = overlay
  const container = figure.appendChild(document.createElement('div'))
  const chart = new ChartController({
    container,
    theme: readSettings().theme,
    parts: indicatorParts(),
    showVolume: false,
  })
  const viewport = chart.getViewport()
  chart.setTimeframe('1h')
  chart.setCandles(BARS)
  // For 760 bars the range runs from 726 to 766, which leaves the last 6 slots empty to the right
  // of the newest bar.
  viewport.setRange(BARS.length - SHOWN_BARS, BARS.length + EMPTY_SLOTS)
  // Gives each panel type the same ratio under its own name, so two panels take 0.44 together. No
  // panels gives an empty object.
  chart.setSubPanelHeightRatios(Object.fromEntries(panels.map((type) => [type, PANEL_HEIGHT_RATIO])))
  // The entries are computed from the candles that the viewport returns, so this has to follow
  // setCandles. The overlay goes first, then its panels.
  showEntries(
    chart,
    [overlay, ...panels].map((type) => computeEntry(type, viewport.getAllCandles())),
  )
  return chart
}

/**
 * Reads the hash afresh on each call and keeps nothing. A missing or unknown theme falls back to
 * classic-dark, and any value of `invert` other than `on` counts as off.
 */
function readSettings() {
  const settings = new URLSearchParams(location.hash.slice(1))
  const theme = THEMES[THEME_IDS.find((id) => id === settings.get('theme')) ?? 'classic-dark']
  return { theme, isInverted: settings.get('invert') === 'on' }
}

function applySettings(): void {
  const { theme, isInverted } = readSettings()
  Object.assign(document.body.style, { background: theme.colors.background, color: theme.colors.text })
  for (const chart of charts) {
    chart.setTheme(theme)
    chart.setInvertScale(isInverted)
  }
  // Written last, so whoever watches this attribute sees the new settings only after each chart
  // has been given them.
  document.body.dataset.settings = location.hash.slice(1)
}
