/*
 * Checks when work on a day ticks a step, by passing small workflows to the completion functions.
 * The translate function just returns its key, so no language has to be loaded, and only counts
 * and done flags are compared.
 */
import { expect, test } from 'vitest'
import { EMPTY_REVIEW_WORKFLOW } from '#packages/core/review/records/ReviewWorkflow.ts'
import { normalizeWatchItem, type WatchItem } from '#packages/core/review/records/watchItems.ts'
import { contributionsOf, reviewCompletionEvidence } from './completion.ts'

test('a stock that came over from an earlier day is in the plan, and ticks its step once somebody touches it', () => {
  const stock = { symbol: '600519.SH', name: '600519', market: 'SH', source: 'dragon' }
  const carried = normalizeWatchItem({ ...stock, carriedFromDate: '2026-03-06', addedAt: 1, updatedAt: 1 })!
  const workflowWith = (item: WatchItem) => ({ ...EMPTY_REVIEW_WORKFLOW, watchItems: [item] })
  const isTicked = (item: WatchItem) => reviewCompletionEvidence(workflowWith(item), (key) => key, 'CN')['dragon']!.done
  // Both functions get the same stock but judge it differently: the plan counts it as 1 at once,
  // while the tick comes only when updatedAt goes from 1 to 2, past addedAt.
  expect({
    planned: contributionsOf(workflowWith(carried))['dragon'],
    untouched: isTicked(carried),
    touched: isTicked({ ...carried, updatedAt: 2 }),
  }).toEqual({ planned: 1, untouched: false, touched: true })
})

test('news that were handled tick their step, whether they are followed or ignored', () => {
  // The record holds a single news item, so done depends on its status alone.
  const evidence = (newsActions: Record<string, string>) =>
    reviewCompletionEvidence({ ...EMPTY_REVIEW_WORKFLOW, newsActions }, (key) => key, 'CN')['news']!.done
  expect(['pending', 'planned', 'ignored'].map((status) => evidence({ a: status }))).toEqual([false, true, true])
})
