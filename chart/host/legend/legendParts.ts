import type { LateComponent } from '#app/kit/loading/lazyWithRetry.tsx'

/** What the features add to the legend. Each of its buttons shows only when there is something for it to open. */
export interface LegendParts {
  openPicker?: () => void
  /** Opens the settings of an indicator of the catalogue. */
  onEditIndicator?: (type: string, chartIndex: number) => void
  /** The types of the analyses whose settings answer "advanced-indicator:open-settings". */
  analysesWithSettings?: readonly string[]
  /** Stands in the header, after the collapse button. */
  TemplateBadge?: LateComponent
  /** The content of the menu button's drop-down. */
  Menu?: LateComponent<{ onClose: () => void }>
}

let parts: LegendParts = {}

/** Call it once, before the first chart is mounted. */
export function provideLegendParts(provided: LegendParts): void {
  parts = provided
}

export function legendParts(): LegendParts {
  return parts
}
