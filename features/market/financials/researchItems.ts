// Turns the rows of an item dataset, one for each item and period, into a table.
import { resolveResearchValue, type ResearchItem } from '#features/market/research/researchValues.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

export const MAX_RESEARCH_ITEMS = 80
const MAX_PERIODS = 5
const MAX_DEPTH = 4
const PERIOD = /^(\D*)(\d{4})(.*)$/

export interface ResearchItemRow {
  key: string
  label: string
  group: string
  /** The key of the item that this one is a part of. */
  parent: string
  byPeriod: ReadonlyMap<string, ResearchItem>
  depth: number
}

export function researchPeriodKey({ period, periodDate, periodKey }: ResearchItem): string {
  return [period, periodDate, periodKey].map((value) => trimmedText(value)).find(Boolean) ?? ''
}

/** The newest first. */
export function recentResearchPeriods(rows: readonly ResearchItem[]): string[] {
  const periods = new Set(rows.map((row) => researchPeriodKey(row)).filter(Boolean))
  return [...periods].sort().reverse().slice(0, MAX_PERIODS)
}

/** "2025Q3" for "2026Q3". Empty for a period that names no year. */
export function previousYearPeriod(key: string): string {
  const [, prefix = '', year, rest = ''] = PERIOD.exec(key) ?? []
  return year ? `${prefix}${Number(year) - 1}${rest}` : ''
}

export function buildResearchItemRows(
  rows: readonly ResearchItem[],
  compare?: (first: ResearchItemRow, second: ResearchItemRow) => number,
): ResearchItemRow[] {
  const items = new Map<string, ResearchItemRow & { byPeriod: Map<string, ResearchItem> }>()
  for (const row of rows) {
    const key = trimmedText(row['itemId']) || trimmedText(row['itemName'])
    if (!key) continue
    if (!items.has(key)) {
      items.set(key, {
        key,
        label: trimmedText(row['itemName']) || key,
        group: trimmedText(row['itemGroup']),
        parent: trimmedText(row['parentItemId']),
        byPeriod: new Map(),
        depth: 0,
      })
    }
    items.get(key)!.byPeriod.set(researchPeriodKey(row), row)
  }
  const sorted = compare ? [...items.values()].sort(compare) : [...items.values()]
  return sorted.slice(0, MAX_RESEARCH_ITEMS).map((item) => ({ ...item, depth: depthOf(item, items) }))
}

/** The parents may form a loop. */
function depthOf({ key, parent }: ResearchItemRow, items: ReadonlyMap<string, ResearchItemRow>): number {
  const visited = new Set([key])
  let next = parent
  while (items.has(next) && !visited.has(next) && visited.size <= MAX_DEPTH) {
    visited.add(next)
    next = items.get(next)!.parent
  }
  return visited.size - 1
}

/** Null unless both values are known in one unit. */
export function researchYoyPercent(
  current: ResearchItem | undefined,
  previous: ResearchItem | undefined,
): number | null {
  const [now, before] = [current, previous].map((row) => row && resolveResearchValue(row['itemValue'], row))
  if (!now || !before || now.sourceNative || before.sourceNative || before.value === 0) return null
  if (now.unit !== before.unit || now.currency !== before.currency) return null
  return (100 * (now.value - before.value)) / Math.abs(before.value)
}
