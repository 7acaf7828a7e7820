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
  private areOverlaysDrawn = true
  private readonly lists: Record<PriceSourceKind, PlacedPriceSource[]> = {
    supplemental: [],
    script: [],
    chart: [],
    compare: [],
  }

  countOf(kind: PriceSourceKind): number {
    return this.lists[kind].length
  }

  /** Replaces the sources of one kind, and returns whether they changed. Their values are compared by identity. */
  set(kind: PriceSourceKind, sources: readonly PriceSource[]): boolean {
    const held = this.lists[kind]
    if (sources.length === held.length && sources.every(({ values }, i) => values === held[i]!.values)) return false
    this.lists[kind] = sources.map((source) => ({
      ...source,
      firstIndex: held.find(({ values }) => values === source.values)?.firstIndex ?? 0,
    }))
    this.collect()
    return true
  }

  /** Derived chart types draw nothing over the bars, so only their own elements count. Returns whether that is a change. */
  setOverlaysDrawn(areDrawn: boolean): boolean {
    if (areDrawn === this.areOverlaysDrawn) return false
    this.areOverlaysDrawn = areDrawn
    this.collect()
    return true
  }

  /** Keeps the series on their bars between a prepend and the arrival of their recalculated successors. */
  shift(added: number): void {
    for (const source of Object.values(this.lists).flat()) source.firstIndex += added
  }

  private collect(): void {
    this.all = this.areOverlaysDrawn ? Object.values(this.lists).flat() : this.lists.chart
  }
}
