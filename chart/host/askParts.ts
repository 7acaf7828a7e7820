import type { LateComponent } from '#app/kit/loading/lazyWithRetry.tsx'
import type { DrawingObject } from '#chart/drawings/model/DrawingObject.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { CompareEntry } from './comparison/compareSymbolsStore.ts'
import type { LegendItem } from './legend/legendSources.ts'

/** The result of an opening auction: the texts that the strip shows, empty for what is missing, and their numbers. */
export interface AuctionFigures extends Record<'date' | 'price' | 'change' | 'volumeRatio' | 'amount', string> {
  stock: StockInfo
  chartIndex: number
  raw?: { price: number; changePct: number | null; volumeRatio?: number | null; amount: number | null }
}

/**
 * The buttons by which the user asks the agent about what a chart shows. Each shows nothing while there is nothing to
 * ask about. All but the auction's stand inside the chart that they ask about.
 */
export interface AskParts {
  /** `onDone` takes away what would cover the agent's panel. */
  Indicator?: LateComponent<{ item: LegendItem; onDone?: () => void }>
  Comparison?: LateComponent<{ entry: CompareEntry }>
  Drawing?: LateComponent<{ drawing: DrawingObject; look?: 'mark' }>
  Auction?: LateComponent<AuctionFigures>
}

let parts: AskParts = {}

/** Call it once, before the first chart is mounted. */
export function provideAskParts(provided: AskParts): void {
  parts = provided
}

export function askParts(): AskParts {
  return parts
}
