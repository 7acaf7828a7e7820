// What the results of all analyses have in common. Whatever can't be dated or priced is left out, never sent with a gap.
import { CLIENT_RESEARCH_LIMITS, type ClientResearchResult } from '#packages/core/agent/clientResearch.ts'
import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'

const { engine, name } = CLIENT_RESEARCH_LIMITS

export type ResultWindow = Pick<ClientResearchResult, 'fromMs' | 'toMs' | 'barCount'>

/** The bars that a result covers. Undefined without any. */
export function windowOf({ length, time }: BarColumns): ResultWindow | undefined {
  return length > 0 ? { fromMs: time[0]!, toMs: time[length - 1]!, barCount: length } : undefined
}

/**
 * Describes the newest items, oldest first. A long chart has thousands, so it begins at the end and stops when enough are
 * told. An item that can't be dated or priced is passed over.
 */
export function tellNewest<Item, Told extends object>(
  items: readonly Item[],
  { maxItems }: { maxItems: number },
  describe: (item: Item) => Told,
): Told[] {
  const told: Told[] = []
  for (let i = items.length - 1; i >= 0 && told.length < maxItems; i--) {
    const item = describe(items[i]!)
    if (isComplete(item)) told.push(item)
  }
  return told.reverse()
}

export function inOrderOf<Item>(items: readonly Item[], timeOf: (item: Item) => number): readonly Item[] {
  // The engines find nearly everything in this order, and a look is much cheaper than a sort.
  for (let i = 1; i < items.length; i++) {
    if (timeOf(items[i - 1]!) > timeOf(items[i]!)) return items.toSorted((a, b) => timeOf(a) - timeOf(b))
  }
  return items
}

/** A bar outside the series, for instance, has no time. */
function isComplete(item: object): boolean {
  return Object.values(item).every((value) => typeof value !== 'number' || isFiniteNumber(value))
}

export function engineText(...parts: string[]): string {
  return cut(parts.join('/'), engine)
}

export function nameText(text: string): string {
  return cut(text, name)
}

function cut(text: string, { maxLength }: { maxLength: number }): string {
  return cutText(text, maxLength)
}
