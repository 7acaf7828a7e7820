import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { ReviewWorkspaceDay } from './records/ReviewDay.ts'
import type { BattlePlanItem, ReviewWorkflow } from './records/ReviewWorkflow.ts'
import { activeWatchItems, reviewSymbolKey, type WatchItem } from './records/watchItems.ts'

/** A stock of a plan, and what was typed beside it. */
export interface PlannedStock {
  item: WatchItem
  planned: BattlePlanItem | undefined
}

/** The stocks that a day's work puts into its plan, in their order: those that it watches and hasn't left out. */
export function plannedStocksOf({
  watchItems,
  battlePlanItems,
}: Pick<ReviewWorkflow, 'watchItems' | 'battlePlanItems'>): PlannedStock[] {
  const planned = new Map(battlePlanItems.map((line) => [reviewSymbolKey(line.symbol), line]))
  return planCandidates(watchItems).map((item) => ({ item, planned: planned.get(reviewSymbolKey(item.symbol)) }))
}

export function planCandidates(items: readonly WatchItem[]): WatchItem[] {
  return activeWatchItems(items).filter(({ stage }) => stage !== 'dropped')
}

type ToldStock = Pick<WatchItem, 'symbol' | 'name' | 'note'> &
  Partial<Pick<BattlePlanItem, 'stance' | 'priceLevel' | 'condition' | 'reason'>>

/** The same plan in words alone. A completed day has the one that it was sealed with. */
export function tellPlanStocks({
  session,
  latestSnapshot,
  workflow,
}: Pick<ReviewWorkspaceDay, 'session' | 'latestSnapshot' | 'workflow'>): ToldStock[] {
  const sealed = fieldsOf(fieldsOf(latestSnapshot?.payload)['plan'])['observationTargets']
  if (session?.status === 'completed' && Array.isArray(sealed)) {
    return (listOf(sealed) as ToldStock[]).map((target) => pickTold(target, target))
  }
  return workflow ? plannedStocksOf(workflow).map(({ item, planned }) => pickTold(item, planned)) : []
}

function pickTold(
  { symbol, name, note }: Pick<WatchItem, 'symbol' | 'name' | 'note'>,
  { stance, priceLevel, condition, reason }: Partial<BattlePlanItem> = {},
): ToldStock {
  return withoutUndefined({ symbol, name, note, stance, priceLevel, condition, reason })
}
