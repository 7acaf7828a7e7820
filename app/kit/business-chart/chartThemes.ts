/*
 * Builds the dark and the light ECharts theme from two palettes of the same shape. `buildTheme`
 * holds everything the modes share, such as sizes, fonts and line styles, so a palette carries
 * little but colours. The colours are literal values because a canvas cannot resolve CSS
 * variables.
 */
import type { ThemeMode } from '#app/kit/theme/themeIds.ts'

/** The interface font comes first, so that figures match those of the table beside the chart. */
const FONT_FAMILY =
  "'IBM Plex Sans', 'Microsoft YaHei UI', 'Microsoft YaHei', system-ui, -apple-system, 'PingFang SC', sans-serif"

/**
 * Series take the colours of `series` in order and start over after the tenth. The first one is
 * also what `BaseChart.test.tsx` uses to tell the themes apart. Each gauge band gives its upper
 * end as a share of the scale, so on a scale of 0 to 100 a value of 50 lies in the second band,
 * and the last band must end at 1.
 */
const DARK = {
  series: [
    '#5b5ef4',
    '#7274f6',
    '#5b8def',
    '#a78bfa',
    '#f59e0b',
    '#ee6570',
    '#089981',
    '#ec4899',
    '#f97316',
    '#06b6d4',
  ],
  text: '#8e8e9a',
  axisLabel: '#8e8e9a',
  title: '#e8e8ec',
  subtitle: '#787892',
  tooltip: { backgroundColor: 'rgba(26, 26, 30, 0.95)', borderColor: 'rgba(255, 255, 255, 0.1)' },
  axisLine: 'rgba(255, 255, 255, 0.08)',
  axisTick: 'rgba(255, 255, 255, 0.06)',
  splitLine: 'rgba(255, 255, 255, 0.04)',
  gridBorder: 'rgba(91, 94, 244, 0.04)',
  gaugeBands: [
    [0.3, '#089981'],
    [0.7, '#f59e0b'],
    [1, '#ee6570'],
  ],
  pointer: '#5b5ef4',
  legend: { pageTextStyle: { color: '#8e8e9a' }, pageIconColor: '#787892', pageIconInactiveColor: '#3e3e4a' } as object,
  dataZoom: {
    backgroundColor: 'rgba(26, 26, 30, 0.6)',
    borderColor: 'rgba(255, 255, 255, 0.08)',
    fillerColor: 'rgba(91, 94, 244, 0.06)',
    dataBackground: {
      lineStyle: { color: 'rgba(91, 94, 244, 0.15)' },
      areaStyle: { color: 'rgba(91, 94, 244, 0.04)' },
    },
  } as object,
}

/**
 * Typed after the dark palette, so a colour left out here fails the type check. `legend` and
 * `dataZoom` are exempt, being widened to `object` there; what this palette omits in them keeps
 * the package's default.
 */
const LIGHT: typeof DARK = {
  series: [
    '#4546dc',
    '#3b82f6',
    '#7c3aed',
    '#d97706',
    '#e21c3d',
    '#0a7d66',
    '#db2777',
    '#ea580c',
    '#0891b2',
    '#6d28d9',
  ],
  text: '#6e6e73',
  axisLabel: '#71717a',
  title: '#1d1d1f',
  subtitle: '#71717a',
  tooltip: { backgroundColor: 'rgba(255, 255, 255, 0.96)', borderColor: 'rgba(0, 0, 0, 0.08)' },
  axisLine: 'rgba(0, 0, 0, 0.08)',
  axisTick: 'rgba(0, 0, 0, 0.06)',
  splitLine: 'rgba(0, 0, 0, 0.04)',
  gridBorder: 'rgba(0, 0, 0, 0.04)',
  gaugeBands: [
    [0.3, '#0a7d66'],
    [0.7, '#d97706'],
    [1, '#e21c3d'],
  ],
  pointer: '#4546dc',
  legend: {},
  dataZoom: {
    backgroundColor: 'rgba(248, 248, 250, 0.8)',
    borderColor: 'rgba(0, 0, 0, 0.08)',
    fillerColor: 'rgba(69, 70, 220, 0.08)',
  },
}

/**
 * Both themes are built while the module loads. `buildTheme` is hoisted and may stand below, but
 * the font and the palettes are constants and must stay above. `ChartCanvas` registers each theme
 * under its `name` and later asks for it by that name.
 */
export const CHART_THEMES: Record<ThemeMode, { name: string; theme: object }> = {
  dark: { name: 'terminal-dark', theme: buildTheme(DARK) },
  light: { name: 'terminal-light', theme: buildTheme(LIGHT) },
}

function buildTheme(colors: typeof DARK) {
  const text = (color: string) => ({ color, fontFamily: FONT_FAMILY, fontSize: 11 })
  // One object serves all four axis types, so a change here reaches each of them.
  const axis = {
    axisLine: { lineStyle: { color: colors.axisLine } },
    axisTick: { lineStyle: { color: colors.axisTick } },
    axisLabel: text(colors.axisLabel),
    splitLine: { lineStyle: { color: colors.splitLine, type: 'dashed' } },
  }
  // The chart title spreads the common text style first and then raises its size from 11 to 13.
  // The tooltip may use a CSS variable for its shadow because ECharts draws it as an HTML element
  // by default, not on the canvas.
  return {
    color: colors.series,
    backgroundColor: 'transparent',
    textStyle: text(colors.text),
    title: { textStyle: { ...text(colors.title), fontSize: 13, fontWeight: 600 }, subtextStyle: text(colors.subtitle) },
    legend: { textStyle: text(colors.text), ...colors.legend },
    tooltip: {
      ...colors.tooltip,
      borderWidth: 1,
      textStyle: text(colors.title),
      extraCssText: 'border-radius: 6px; box-shadow: var(--ks-ds-s-shadow-floating);',
    },
    grid: { borderColor: colors.gridBorder },
    categoryAxis: axis,
    valueAxis: axis,
    timeAxis: axis,
    logAxis: axis,
    line: { symbol: 'circle', symbolSize: 3, showSymbol: false, smooth: false },
    bar: { barMaxWidth: 24 },
    pie: { label: text(colors.text) },
    gauge: {
      axisLine: { lineStyle: { color: colors.gaugeBands } },
      axisLabel: text(colors.axisLabel),
      pointer: { itemStyle: { color: colors.pointer } },
      title: text(colors.text),
      detail: { color: colors.title },
    },
    dataZoom: {
      ...colors.dataZoom,
      handleSize: '80%',
      handleStyle: { color: colors.pointer },
      textStyle: text(colors.text),
    },
  }
}
