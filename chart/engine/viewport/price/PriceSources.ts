import type { PriceSource } from '#chart/engine/viewport/ReadonlyViewport.ts'

/** The kinds are, in order: overlay indicators, script plots, derived chart types and comparison symbols. */
export type PriceSourceKind = 'supplemental' | 'script' | 'chart' | 'compare'

export interface PlacedPriceSource extends PriceSource {
  /** The bar that `values[0]` belongs to. */
  firstIndex: number
}

/** The series that widen the automatic price range. */
export class PriceSources {
  all: readonly PlacedPriceSource[] = []
  private readonly lists: Record<PriceSourceKind, PlacedPriceSource[]> = {
    supplemental: [],
    script: [],
    chart: [],
    compare: [],
  }

  /** Replaces the sources of one kind, and returns whether they changed. Their values are compared by identity. */
  set(kind: PriceSourceKind, sources: readonly PriceSource[]): boolean {
    const held = this.lists[kind]
    if (sources.length === held.length && sources.every(({ values }, i) => values === held[i]!.values)) return false
    this.lists[kind] = sources.map((source) => ({
      ...source,
      firstIndex: held.find(({ values }) => values === source.values)?.firstIndex ?? 0,
    }))
    this.all = Object.values(this.lists).flat()
    return true
  }

  /** Keeps the series on their bars between a prepend and the arrival of their recalculated successors. */
  shift(added: number): void {
    for (const source of this.all) source.firstIndex += added
  }
}
