/*
 * Turns one owed write into the API call for its kind and hands back a function that merges the
 * answer into the state. It never touches the store itself: the outbox first takes the answered
 * write off its list, then works out `isLatest` from what is still owed and applies the function
 * to the state of that moment. Kinds with nothing to merge resolve to undefined. A failed call
 * rejects before any function exists, so the local state stays as it was.
 */
import { normalizeHolding } from '#packages/core/review/ledger/normalizeHolding.ts'
import { pickInstrumentIdentity } from '#packages/core/review/records/watchItems.ts'
import { DEFAULT_REVIEW_MARKET } from '#packages/core/review/reviewMarkets.ts'
import type { ReviewFields } from '#state/review/ReviewState.ts'
import type { ReviewApi } from './reviewApi.ts'
import type { ReviewOutboxEntry } from './ReviewOutboxEntry.ts'
import { withOwedChanges } from './withOwedChanges.ts'

/** What the service's answer changes here. `isLatest` is false when the record has been written again since. */
type TakeAnswer = (state: ReviewFields, isLatest: boolean) => Partial<ReviewFields>

/** Sends one write. The answer holds what other devices have added, where there is one. */
export async function sendReviewOutboxEntry(api: ReviewApi, entry: ReviewOutboxEntry): Promise<TakeAnswer | undefined> {
  const { writeId, series, ts } = entry
  // Only these three identify the write to the service. The entry's `id` and `refusal` are
  // bookkeeping of this device and are not sent.
  const write = { writeId, series, ts }
  switch (entry.kind) {
    case 'note': {
      // An entry without a market means the default one. `reviewDateKey` fills in the same
      // default, so the conflict key and the request speak of the same day.
      const { reviewDate, noteKey, content, madeFrom, unsure, market = DEFAULT_REVIEW_MARKET } = entry
      await api.saveNote(reviewDate, noteKey, { ...write, content, madeFrom, unsure }, market)
      return undefined
    }
    case 'workflow': {
      const { reviewDate, workflow, changed, memoMadeFrom, memoUnsure, market = DEFAULT_REVIEW_MARKET } = entry
      await api.saveWorkflow(reviewDate, { ...write, workflow, changed, memoMadeFrom, memoUnsure }, market)
      return undefined
    }
    case 'holding': {
      const { holding, changed } = entry
      const stored = await api.saveHolding({ ...write, holding, changed })
      // `isLatest` is not needed here, as the version check and the owed changes decide field by
      // field. The answered write has left `outbox` by now, so only other writes count: if an
      // earlier, refused one still owes `thesis`, the local thesis is laid over the answer.
      return ({ holdings, outbox }) => ({
        holdings: holdings.map((local) => {
          // The answer replaces the very version that was sent, and no newer one.
          if (local.id !== holding.id || local.mutationId !== holding.mutationId) return local
          // The later spread wins, so the service's identity fields take precedence and a local
          // one survives only where the answer's pick lacks it.
          const identity = { ...pickInstrumentIdentity(local), ...pickInstrumentIdentity(stored) }
          return normalizeHolding(withOwedChanges({ ...stored, ...identity }, local, outbox))
        }),
      })
    }
    case 'deleteHolding':
      await api.deleteHolding(entry.holdingId, write)
      return undefined
    case 'capital':
      await api.saveCapitalEntry({ ...write, entry: entry.entry, isMoved: entry.isMoved })
      return undefined
    case 'deleteCapital':
      await api.deleteCapitalEntry(entry.entryId, write)
      return undefined
    case 'holdingReview': {
      const { reviewDate, item, changed, market = DEFAULT_REVIEW_MARKET } = entry
      const stored = await api.saveHoldingReview(
        reviewDate,
        item.holdingId,
        { ...write, review: item, changed },
        market,
      )
      return ({ reviewMarket, holdingReviewsByDate }, isLatest) => {
        // The reviews are stored by date alone, for the market on display. An answer for another
        // market would land among the wrong records.
        if (!isLatest || reviewMarket !== market) return {}
        // The stored review goes to the end of the day's list, whatever its place was before. A
        // day without reviews starts from an empty list.
        const others = (holdingReviewsByDate[reviewDate] ?? []).filter(({ holdingId }) => holdingId !== item.holdingId)
        return { holdingReviewsByDate: { ...holdingReviewsByDate, [reviewDate]: [...others, stored] } }
      }
    }
    case 'completeReview': {
      const { reviewDate, clientMutationId, payload, market = DEFAULT_REVIEW_MARKET } = entry
      const { session, snapshot } = await api.completeReview(
        reviewDate,
        { ...write, clientMutationId, payload },
        market,
      )
      return ({ reviewMarket, sessionsByDate, snapshotsByDate }, isLatest) => {
        if (reviewMarket !== market) return {}
        // Session and snapshot are judged apart. If a reopening is owed after this completion,
        // `isLatest` is false and the session is left alone, but the snapshot is still taken. With
        // version 3 held, an answer with version 2 is dropped and one with version 3 replaces it.
        // No snapshot counts as version 0.
        const isOutdated = (snapshotsByDate[reviewDate]?.version ?? 0) > snapshot.version
        return {
          ...(isLatest && { sessionsByDate: { ...sessionsByDate, [reviewDate]: session } }),
          ...(!isOutdated && { snapshotsByDate: { ...snapshotsByDate, [reviewDate]: snapshot } }),
        }
      }
    }
    case 'reopenReview': {
      const { reviewDate, market = DEFAULT_REVIEW_MARKET } = entry
      const session = await api.reopenReview(reviewDate, write, market)
      // Reopening replaces only the day's session. Its snapshot stays.
      return ({ reviewMarket, sessionsByDate }, isLatest) =>
        isLatest && reviewMarket === market ? { sessionsByDate: { ...sessionsByDate, [reviewDate]: session } } : {}
    }
  }
}
