import { computeAverageTrueRange } from '#chart/engine/series/derived/averageTrueRange.ts'
import { boxSizeOf, normalizePointFigureConfig } from '#chart/engine/series/point-figure/PointFigureConfig.ts'
import { lastKnownIndex } from '#chart/engine/viewport/ReadonlyViewport.ts'
import { mountedChart } from '#chart/host/linking/mountedCharts.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import {
  CHART_NUMBER_LIMITS,
  CHART_SETTINGS_DEFAULTS as DEFAULTS,
  type ChartSettings,
} from '#packages/core/chart/ChartSettings.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

type SizeField = 'renkoFixedBrickSize' | 'rangeBarSize' | 'kagiReversalAbsolute' | 'pnfBoxSize'

interface SizeRow {
  size: SizeField
  /** The choice that makes the size fixed. */
  chosenBy: Partial<ChartSettings>
  /** Returns the size that the other choices give at the last bar. */
  automatic: (bars: BarColumns, last: number, settings: ChartSettings) => number
}

/** More digits would pretend that the size had been measured. */
const DIGITS = 2

const SIZES: readonly SizeRow[] = [
  {
    size: 'renkoFixedBrickSize',
    chosenBy: { renkoBrickSizeMode: 'fixed' },
    automatic: (bars, last, { renkoBrickSizeMode, renkoPercentBrickSize, renkoAtrPeriod, renkoAtrMultiplier }) =>
      renkoBrickSizeMode === 'percent'
        ? (bars.close[last]! * renkoPercentBrickSize) / 100
        : computeAverageTrueRange(bars, renkoAtrPeriod)[last]! * renkoAtrMultiplier,
  },
  {
    size: 'rangeBarSize',
    chosenBy: { rangeBarSizeMode: 'fixed' },
    automatic: (bars, last, { rangeAtrPeriod }) => computeAverageTrueRange(bars, rangeAtrPeriod)[last]!,
  },
  {
    size: 'kagiReversalAbsolute',
    chosenBy: { kagiReversalMode: 'absolute' },
    automatic: (bars, last, { kagiReversalPercent }) => (bars.close[last]! * kagiReversalPercent) / 100,
  },
  {
    size: 'pnfBoxSize',
    chosenBy: { pnfAutoBoxSize: false },
    automatic: (bars, last) => boxSizeOf(bars, last, normalizePointFigureConfig({ autoBoxSize: true })),
  },
]

/**
 * A size that nobody has set is 1, which is more than a currency moves in years. So the choice of a fixed size brings
 * along the one that the active chart has had until then.
 */
export function firstFixedSize(choice: Partial<ChartSettings>): Partial<ChartSettings> {
  const { chartSettings: settings, activeChartIndex } = useAppStore.getState()
  const row = SIZES.find(({ chosenBy }) =>
    Object.entries(chosenBy).every(([field, value]) => choice[field as keyof ChartSettings] === value),
  )
  const viewport = mountedChart(activeChartIndex)?.controller.getViewport()
  const last = viewport ? lastKnownIndex(viewport) : -1
  if (!row || !viewport || last < 0 || settings[row.size] !== DEFAULTS[row.size]) return {}
  const size = Number(row.automatic(viewport.getAllCandles(), last, settings).toPrecision(DIGITS))
  return size >= CHART_NUMBER_LIMITS[row.size].min ? { [row.size]: size } : {}
}
