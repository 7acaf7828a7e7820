import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import { pickInstrumentIdentity } from '#packages/core/review/records/watchItems.ts'
import { DEFAULT_REVIEW_MARKET } from '#packages/core/review/reviewMarkets.ts'
import type { ReviewFields } from '#state/review/ReviewState.ts'
import type { ReviewApi } from './reviewApi.ts'
import type { ReviewOutboxEntry } from './ReviewOutboxEntry.ts'

/** What the service's answer changes here. `isLatest` is false when the record has been written again since. */
type TakeAnswer = (state: ReviewFields, isLatest: boolean) => Partial<ReviewFields>

/** Sends one write. The answer holds what other devices have added, where there is one. */
export async function sendReviewOutboxEntry(api: ReviewApi, entry: ReviewOutboxEntry): Promise<TakeAnswer | undefined> {
  const { writeId } = entry
  switch (entry.kind) {
    case 'note': {
      const { reviewDate, noteKey, content, madeFrom, series, market = DEFAULT_REVIEW_MARKET } = entry
      await api.saveNote(reviewDate, noteKey, { writeId, content, madeFrom, series }, market)
      return undefined
    }
    case 'workflow': {
      const { reviewDate, workflow, changed, market = DEFAULT_REVIEW_MARKET } = entry
      await api.saveWorkflow(reviewDate, { writeId, workflow, changed }, market)
      return undefined
    }
    case 'holding': {
      const { holding, changed } = entry
      const stored = await api.saveHolding({ writeId, holding, changed })
      return ({ holdings }) => ({ holdings: holdings.map((local) => takeHolding(local, holding, stored)) })
    }
    case 'deleteHolding':
      await api.deleteHolding(entry.holdingId, { writeId })
      return undefined
    case 'capital':
      await api.saveCapitalEntry({ writeId, entry: entry.entry, isMoved: entry.isMoved })
      return undefined
    case 'deleteCapital':
      await api.deleteCapitalEntry(entry.entryId, { writeId })
      return undefined
    case 'holdingReview': {
      const { reviewDate, item, changed, market = DEFAULT_REVIEW_MARKET } = entry
      const stored = await api.saveHoldingReview(reviewDate, item.holdingId, { writeId, review: item, changed }, market)
      return ({ reviewMarket, holdingReviewsByDate }, isLatest) => {
        if (!isLatest || reviewMarket !== market) return {}
        const others = (holdingReviewsByDate[reviewDate] ?? []).filter(({ holdingId }) => holdingId !== item.holdingId)
        return { holdingReviewsByDate: { ...holdingReviewsByDate, [reviewDate]: [...others, stored] } }
      }
    }
    case 'completeReview': {
      const { reviewDate, clientMutationId, payload, market = DEFAULT_REVIEW_MARKET } = entry
      const { session, snapshot } = await api.completeReview(reviewDate, { writeId, clientMutationId, payload }, market)
      return ({ reviewMarket, sessionsByDate, snapshotsByDate }, isLatest) => {
        if (reviewMarket !== market) return {}
        const isOutdated = (snapshotsByDate[reviewDate]?.version ?? 0) > snapshot.version
        return {
          ...(isLatest && { sessionsByDate: { ...sessionsByDate, [reviewDate]: session } }),
          ...(!isOutdated && { snapshotsByDate: { ...snapshotsByDate, [reviewDate]: snapshot } }),
        }
      }
    }
    case 'reopenReview': {
      const { reviewDate, market = DEFAULT_REVIEW_MARKET } = entry
      const session = await api.reopenReview(reviewDate, { writeId }, market)
      return ({ reviewMarket, sessionsByDate }, isLatest) =>
        isLatest && reviewMarket === market ? { sessionsByDate: { ...sessionsByDate, [reviewDate]: session } } : {}
    }
  }
}

/** The answer replaces the very version that was sent, and no newer one. */
function takeHolding(local: Holding, sent: Holding, stored: Holding): Holding {
  if (local.id !== sent.id || local.mutationId !== sent.mutationId) return local
  return normalizeHolding({ ...stored, ...pickInstrumentIdentity(local), ...pickInstrumentIdentity(stored) })
}
