/*
 * Turns names that the screen shows into stocks the agent can be asked about, and opens the
 * question. Names are made unique, cut to the limit of a request and looked up among the day's
 * watch items and the user's watchlist. Names that lead to no stock are reported in a toast, and
 * if none is left, no question opens.
 */
import { instrumentMentionFor } from '#agent/asking/entry/askedObjects.ts'
import { openAskAi } from '#agent/asking/entry/askAi.ts'
import { reviewObjectKey } from '#agent/asking/entry/entryKeys.ts'
import { t } from '#app/i18n/i18n.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { review, workflowOf } from '#features/review/window/reviewDay.ts'
import { instrumentDisplayName } from '#market-data/instruments/instrumentNames.ts'
import { resolveInstrumentId } from '#market-data/instruments/resolveInstrument.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { toCnStockInstrumentId } from '#packages/core/instruments/instrumentId.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { watchItemToInstrument } from '#state/review/model/model.ts'
import { buildReviewRecapAskContext } from '#state/review/model/reviewData.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

export const RECAP_SCENE = 'review.recap'

const MAX_NAMES = AGENT_SCHEMA_LIMITS.TurnRequest.mentions.maxItems

/** Asks the agent about stocks of the review, by the names that the screen shows. Returns whether any was found. */
export async function askAboutReviewNames(given: readonly string[]): Promise<boolean> {
  // A repeated name keeps its first place, and does not count twice towards the limit.
  const names = [...new Set(given)]
  const asked = names.slice(0, MAX_NAMES)
  // The lookups run side by side, but the results keep the order of `asked`. The search for
  // skipped names relies on that, as it pairs them by index.
  const stocks = await Promise.all(asked.map(findStockOfName))
  const found = stocks.map((stock) => stock && instrumentMentionFor(stock))
  const mentions = found.flatMap((mention) => mention?.mentions ?? [])
  const separator = t('reviewFlow.aiAsk.nameSeparator')
  // Returns before the other notices, so a total miss gives a single warning.
  if (mentions.length === 0) {
    queuedToast.warning(t('reviewFlow.aiAsk.noneResolved'))
    return false
  }
  if (names.length > MAX_NAMES) queuedToast.info(t('reviewFlow.aiAsk.truncated', { count: MAX_NAMES }))
  const skipped = asked.filter((_, index) => !found[index])
  if (skipped.length > 0) queuedToast.info(t('reviewFlow.aiAsk.skipped', { names: skipped.join(separator) }))

  // Read after the lookups, so the question carries the day that is open by then.
  const { reviewDate } = review()
  openAskAi({
    scene: RECAP_SCENE,
    values: { symbol: found.flatMap((mention) => mention?.label ?? []).join(separator) },
    mentions,
    data: buildReviewRecapAskContext({ date: reviewDate, count: mentions.length }),
    object: reviewObjectKey(reviewDate),
    onDone: () => review().minimize(),
  })
  return true
}

/** The day's own stocks first, then the watchlist's. A watched board names its stocks without their identifiers. */
async function findStockOfName(name: string): Promise<StockInfo | undefined> {
  const watched = workflowOf(review()).watchItems.map(watchItemToInstrument)
  const stock = [...watched, ...useAppStore.getState().watchlist].find(
    (own) => instrumentDisplayName(own) === name || own.name === name,
  )
  if (!stock) return undefined
  const known = stock.instrumentId ?? toCnStockInstrumentId(stock.code, stock.market)
  // Reached only if the stock has no identifier and its code and market give none. A failed lookup
  // counts as unknown; without the `catch` it would reject the whole question.
  const instrumentId = known ?? (await resolveInstrumentId(stock).catch(() => undefined))
  return instrumentId ? { ...stock, instrumentId } : undefined
}
