// The legend lists the items of its sources. Volume and indicators are its own; a layer of the chart may add more.
import { useEffect, useMemo, type ReactNode } from 'react'
import { create } from 'zustand'
import { useHostedChart } from '#chart/host/HostedChart.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'

/** Shown in place of values. */
export interface StatusLine {
  text: string
  muted: boolean
  /** A problem also shows while the row has values, in their place. */
  isProblem?: boolean
}

/** One row of the legend. It shows the buttons whose actions it has. */
export interface LegendItem {
  /** The id of its values in the engine's snapshot, such as "builtin_MACD" or "script_<id>". */
  id: string
  /** Counts the earlier items of the same id that the engine draws. */
  occurrence?: number
  name: string
  /** What the row shows in place of the name, such as "MACD 12 26 9". */
  shortName?: string
  icon?: ReactNode
  /** Sentences for the tooltip of its name. */
  description?: readonly string[]
  /** An "overlay" is listed in the price pane. A "sub" is the title of its panel, and is listed only while it is hidden. */
  category: 'overlay' | 'sub'
  visible: boolean
  /** Present for an indicator whose values can be asked about. */
  indicator?: IndicatorConfig
  onToggleVisibility?: () => void
  onSettings?: (anchor: HTMLElement) => void
  /** `onSettings` opens the code of a script, which has no other settings here. */
  isCode?: boolean
  onRemove?: () => void
}

interface Contribution {
  chartId: string
  items?: readonly LegendItem[]
  /** The status lines, by item id. */
  statusLines?: Readonly<Record<string, StatusLine>>
}

const useContributions = create<{ all: readonly Contribution[] }>(() => ({ all: [] }))

/** Adds to the surrounding chart's legend while the caller is mounted. Memoise both fields. */
export function useLegendSource({ items, statusLines }: Omit<Contribution, 'chartId'>): void {
  const { chartId } = useHostedChart()
  useEffect(() => {
    const contribution = { chartId, items, statusLines }
    useContributions.setState(({ all }) => ({ all: [...all, contribution] }))
    return () => useContributions.setState(({ all }) => ({ all: all.filter((other) => other !== contribution) }))
  }, [chartId, items, statusLines])
}

export function useContributedItems(): LegendItem[] {
  const { chartId } = useHostedChart()
  const all = useContributions((state) => state.all)
  return useMemo(() => all.flatMap((source) => (source.chartId === chartId && source.items) || []), [all, chartId])
}

export function useStatusLine(itemId: string): StatusLine | undefined {
  const { chartId } = useHostedChart()
  return useContributions(
    ({ all }) =>
      all.find((source) => source.chartId === chartId && source.statusLines?.[itemId])?.statusLines?.[itemId],
  )
}
