/*
 * Defines the selectable chart types with their icons and text keys, and the face that shows the
 * current one on a button. The table of icons is the single source: the options are derived from
 * its keys, and the face looks up its option by the type in the chart settings. Most icons are
 * built by a small factory that turns path data into a component.
 */
import { ChartCandlestick } from 'lucide-react'
import { chartTypeWord } from '#app/i18n/chartTypeWord.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import type { ChartType } from '#packages/core/chart/ChartSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import type { Face } from '#workbench/places/rows.ts'

/**
 * The face shows the short label both as its value and, after the title, in its spoken name.
 */
interface ChartTypeOption {
  type: ChartType
  labelKey: string
  shortLabelKey: string
  icon: Glyph
}

/** In menu order. */
const ICONS: Record<ChartType, Glyph> = {
  ohlc: drawn('M7 5v16M3 17h4M7 9h4M17 3v15M13 7h4M17 14h4'),
  candle: ChartCandlestick,
  hollow: drawn('M7 5v4M4 9h6v8H4zM7 17v4M17 3v3M14 6h6v8h-6zM17 14v4'),
  volume_candle: drawn('M5 7v3M3.5 10h3v7h-3zM5 17v4M16 3v3M11 6h10v9H11zM16 15v4'),
  line: drawn('M3 17l6-8 5 6 7-9'),
  markers: drawn('M3 19l4-8M11 10l3 4M18 13l3-7M9 6a2 2 0 1 0 0 4 2 2 0 0 0 0-4M16 14a2 2 0 1 0 0 4 2 2 0 0 0 0-4'),
  step: drawn('M3 19h5V9h6v5h4V5h3'),
  area: drawn('M3 14l6-7 5 5 7-8v16H3z', 'M3 14l6-7 5 5 7-8v16H3z'),
  hlc_area: drawn('M3 11l6-6 5 4 7-6M3 21l6-5 5 4 7-6', 'M3 11l6-6 5 4 7-6v11l-7 6-5-4-6 5z'),
  baseline: drawn('M3 17l5-12 7 14 6-12M2 12h1M8 12h1M14 12h1M22 12h.1'),
  column: drawn('M5 20v-7M10 20V5M15 20V10M20 20V7'),
  high_low: drawn('M4 9h5v12H4zM15 3h5v13h-5z', 'M4 9h5v12H4zM15 3h5v13h-5z'),
  heikinashi: drawn('M3 14h4v7H3zM5 14v-3M10 10h4v7h-4zM12 10V7M17 6h4v7h-4zM19 6V3'),
  renko: drawn('M3 15h6v6H3zM9 9h6v6H9zM15 3h6v6h-6z'),
  range: drawn('M5 11v10M2 19h3M12 7v10M9 11h3M12 15h3M19 3v10M19 5h3'),
  line_break: drawn('M3 13h6v8H3zM9 4h6v9H9zM15 13h6v5h-6z'),
  kagi: drawn('M4 20V8h5v9h6V4h5v10'),
  point_figure: drawn('M3 4l6 6M9 4l-6 6M3 14l6 6M9 14l-6 6M17.5 8.5a3.5 3.5 0 1 0 0 7 3.5 3.5 0 0 0 0-7'),
}

/**
 * Object.keys returns names like these in the order they were written, so moving a line in ICONS
 * moves the menu entry. The cast is needed because it is typed as plain strings. The Record type
 * makes a chart type without an icon a compile error.
 */
export const CHART_TYPE_OPTIONS: readonly ChartTypeOption[] = (Object.keys(ICONS) as ChartType[]).map((type) => ({
  type,
  labelKey: `toolbar.chartTypes.${chartTypeWord(type)}`,
  shortLabelKey: `toolbar.chartTypesShort.${chartTypeWord(type)}`,
  icon: ICONS[type],
}))

export function useChartTypeFace(): Face {
  const { t } = useI18n()
  const chartType = useAppStore((state) => state.chartSettings.chartType)
  // The lookup finds an option for each ChartType, since ICONS has to cover them all. A value from
  // outside that type would give undefined and throw here.
  const { icon, shortLabelKey } = CHART_TYPE_OPTIONS.find(({ type }) => type === chartType)!
  return {
    icon: <Icon icon={icon} />,
    value: t(shortLabelKey),
    ariaLabel: `${t('toolbar.chartTypes.title')} ${t(shortLabelKey)}`,
  }
}

/** Makes an icon like those of the icon set, from an outline and a faintly filled shape on a grid of 24 units. */
function drawn(outline: string, filled?: string): Glyph {
  // The fill is painted first so that the outline stays sharp on top, and the remaining properties
  // come last so that a caller can override the defaults. Calls belong at module level: a
  // component made anew during a render would be mounted again each time.
  return ({ size, ...rest }) => (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeLinecap="round"
      strokeLinejoin="round"
      {...rest}
    >
      {filled && <path d={filled} fill="currentColor" fillOpacity={0.3} stroke="none" />}
      <path d={outline} />
    </svg>
  )
}
