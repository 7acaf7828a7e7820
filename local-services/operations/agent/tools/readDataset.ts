import { answerDataset } from '#local-services/data/reference/answerDataset.ts'
import { Refusal } from '#local-services/http/Refusal.ts'
import { isPublished, tradingDaysBack } from '#local-services/market/days/MarketDays.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { ToolRefusal, type Reading } from './AgentTool.ts'

const NOT_IMPLEMENTED = 501
/** The longest time without a trading day, and more. */
const MAX_DAYS_BACK = 30

/** The rows of a dataset of the data service, as of the answer's moment. Reading stops after `limit` rows. */
export async function readDataset(
  dataset: string,
  query: Record<string, string>,
  { markets, turns }: Reading,
  limit = Infinity,
): Promise<ReferenceRow[]> {
  try {
    const { rows } = markets.read((market, nowMs) => answerDataset(dataset, { market, query, nowMs }))
    const read: ReferenceRow[] = []
    for (const row of rows) {
      if (row) read.push(row)
      if (read.length >= limit) break
      if (turns.isOver) await turns.next()
    }
    return read
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    if (error.status === NOT_IMPLEMENTED) throw new ToolRefusal('dataset_unavailable')
    throw new ToolRefusal('invalid_arguments', error.message)
  }
}

/** The last day whose figures of a kind are out, by the minute of the day at which they come. */
export function lastPublishedDay(publishedAtMinute: number, { markets }: Reading): Day {
  const today = markets.catalogue.day
  const day = markets.read((_, nowMs) =>
    tradingDaysBack(today - MAX_DAYS_BACK, today).find((one) => isPublished(one, publishedAtMinute, nowMs)),
  )
  if (day === undefined) throw new ToolRefusal('no_data')
  return day
}
