import type { ChartState } from '#chart/engine/context/ChartState.ts'
import type { SubIndicatorEntry } from '#chart/engine/context/records.ts'
import { placeHeaderTargets } from '#chart/engine/panels/header/layoutSubPanelHeaderButtons.ts'
import type { ViewportConfig } from '#chart/engine/viewport/ReadonlyViewport.ts'
import type { IndicatorConfig } from '#packages/core/indicators/IndicatorConfig.ts'
import { getSortedSubIndicators } from './getSortedSubIndicators.ts'
import {
  COLLAPSED_PANEL_HEIGHT,
  defaultSubPanelHeight,
  mainPaneMinHeight,
  SUB_PANEL_GAP,
  SUB_PANEL_MIN_HEIGHT,
  SUB_PANEL_TITLE_HEIGHT,
  timeAxisHeight,
} from './panelSizes.ts'
import type { SubPanel, SubPanelDivider, SubPanelHeightRatios } from './SubPanel.ts'

interface PanelLayout {
  subPanels: SubPanel[]
  subPanelDividers: SubPanelDivider[]
  /** The height below the price pane, which the panels and the time axis take. */
  bottomPadding: number
}

/** Shares the chart's height between the price pane and the panels, in whole pixels. */
export function layoutSubPanels(state: Readonly<ChartState>, config: ViewportConfig): PanelLayout {
  const { collapsedPanels, mobile } = state
  const entries = getSortedSubIndicators(state)
  const expanded = entries.filter(({ type }) => !collapsedPanels.has(type))
  const fixedHeight =
    (entries.length - expanded.length) * COLLAPSED_PANEL_HEIGHT +
    entries.length * SUB_PANEL_GAP +
    timeAxisHeight(mobile)
  // In a very low chart the price pane gives up to half the height, so that the titles and the time axis stay in sight.
  const roomAboveTitles = config.height - fixedHeight - expanded.length * SUB_PANEL_TITLE_HEIGHT
  const mainMin = Math.ceil(
    Math.min(mainPaneMinHeight(config.height, mobile), Math.max(roomAboveTitles, config.height / 2)),
  )
  const available = Math.max(0, config.height - fixedHeight - mainMin)

  const ratios = expanded.map(({ type }) => storedRatio(state.subPanelHeightRatios, type))
  const defaultHeight = defaultSubPanelHeight(config.height, mobile)
  const sharesThird = expanded.length > 1 && ratios.every((ratio) => ratio === undefined)
  const third = (config.height - config.padding.top - fixedHeight) / 3
  const unsetHeight = sharesThird ? Math.min(defaultHeight, third / expanded.length) : defaultHeight
  const heights = fitPanelHeights(
    ratios.map((ratio) => (ratio === undefined ? unsetHeight : ratio * config.height)),
    available,
  )

  const mainBottom = Math.max(config.height - fixedHeight - sum(heights), mainMin)
  let top = mainBottom + SUB_PANEL_GAP
  const subPanels = entries.map((entry) => {
    const collapsed = collapsedPanels.has(entry.type)
    const panel = toPanel(entry, { top, height: collapsed ? COLLAPSED_PANEL_HEIGHT : heights.shift()!, collapsed })
    top += panel.height + SUB_PANEL_GAP
    return { ...panel, ...placeHeaderTargets(panel, config, mobile) }
  })
  return {
    subPanels,
    subPanelDividers: placeDividers(subPanels, mainBottom, config),
    bottomPadding: Math.max(timeAxisHeight(mobile), config.height - mainBottom),
  }
}

function storedRatio(ratios: SubPanelHeightRatios, type: string): number | undefined {
  const ratio = ratios[type]
  return typeof ratio === 'number' && ratio > 0 && ratio <= 1 ? ratio : undefined
}

/**
 * Fits the requested heights into the available space. Every panel gets the minimum, or an equal share where even that
 * does not fit. The parts above the minimum shrink in proportion.
 */
function fitPanelHeights(wished: number[], available: number): number[] {
  const least = Math.min(SUB_PANEL_MIN_HEIGHT, available / wished.length)
  const extras = wished.map((height) => Math.max(0, height - least))
  const granted = Math.min(1, (available - least * wished.length) / (sum(extras) || 1))
  // Rounding the edges instead of the heights keeps the errors from adding up.
  let edge = 0
  return extras.map((extra) => {
    const from = Math.round(edge)
    edge += least + extra * granted
    return Math.round(edge) - from
  })
}

function toPanel({ type, title, config }: SubIndicatorEntry, place: Pick<SubPanel, 'top' | 'height' | 'collapsed'>) {
  const titleHeight = Math.min(SUB_PANEL_TITLE_HEIGHT, place.height)
  const panel = { type, title, ...place, plotTop: place.top + titleHeight, plotHeight: place.height - titleHeight }
  return config ? { ...panel, instanceKey: panelInstanceKey(config), instanceParams: config.params } : panel
}

/** Tells the panels of one type apart, as long as their parameters differ. */
export function panelInstanceKey({ type, params }: Pick<IndicatorConfig, 'type' | 'params'>): string {
  const texts = Object.keys(params)
    .toSorted()
    .map((name) => `${name}=${String(params[name])}`)
  return `${type}(${texts.join(';')})`
}

function placeDividers(panels: SubPanel[], mainBottom: number, { width, padding }: ViewportConfig): SubPanelDivider[] {
  return panels
    .filter((panel) => !panel.collapsed)
    .map((panel, position) => ({
      index: position - 1,
      x: padding.left,
      y: position === 0 ? mainBottom : panel.top - SUB_PANEL_GAP,
      width: Math.max(1, width - padding.left - padding.right),
      height: SUB_PANEL_GAP,
    }))
}

function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
