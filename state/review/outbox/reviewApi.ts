/*
 * Builds the HTTP calls of the review: small helpers make the paths and the PUT and POST requests,
 * and the returned object pairs each path with its body and answer type. Nothing is kept between
 * calls and no error is caught, so a rejection reaches the caller as `request` raised it. The
 * outbox depends on that, because it reads the status to tell a refusal from a failure worth
 * retrying. The request function is passed in, so the same calls can run over another one.
 */
import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import type {
  HoldingReview,
  NoteKey,
  ReviewSession,
  ReviewWorkspaceDay,
} from '#packages/core/review/records/ReviewDay.ts'
import type { ReviewMarket } from '#packages/core/review/reviewMarkets.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type {
  CapitalWrite,
  Completion,
  CompletionWrite,
  HoldingReviewWrite,
  HoldingVersion,
  HoldingWrite,
  LedgerClearing,
  NoteWrite,
  ReviewWrite,
  WorkflowWrite,
} from '#packages/core/wire/review.ts'
import { apiRequest } from '#services/http/apiRequest.ts'

export type ReviewApi = ReturnType<typeof createReviewApi>

/** The review's calls of the operations service. Each rejects with an `HttpError`. */
export function createReviewApi(request: typeof apiRequest) {
  const root = OPERATIONS_ROUTES.review
  // `below` goes in before the query: `/workflow` on 2026-03-03 gives
  // `/days/2026-03-03/workflow?market=` followed by the market.
  const day = (date: string, market: ReviewMarket, below = '') =>
    `${root}/days/${encodeURIComponent(date)}${below}?market=${market}`
  // Encoding keeps an id that contains a slash or a question mark within one path segment.
  const holding = (id: string) => `${root}/holdings/${encodeURIComponent(id)}`
  const capital = (id: string) => `${root}/capital/${encodeURIComponent(id)}`
  // `Answer` is only what the caller expects. The reply is not checked against it here.
  const put = <Answer>(path: string, body: object) => request<Answer>(path, { method: 'PUT', body })
  const post = <Answer>(path: string, body: object) => request<Answer>(path, { method: 'POST', body })
  return {
    getWorkspace: (date: string, market: ReviewMarket) => request<ReviewWorkspaceDay>(day(date, market)),
    saveNote: (date: string, key: NoteKey, write: NoteWrite, market: ReviewMarket) =>
      put(day(date, market, `/notes/${key}`), write),
    saveWorkflow: (date: string, write: WorkflowWrite, market: ReviewMarket) =>
      put(day(date, market, '/workflow'), write),
    // The path takes its id from the body, so the two can't name different holdings.
    saveHolding: (write: HoldingWrite) => put<Holding>(holding(write.holding.id), write),
    deleteHolding: (id: string, write: ReviewWrite) => request(holding(id), { method: 'DELETE', body: write }),
    saveHoldingReview: (date: string, holdingId: string, write: HoldingReviewWrite, market: ReviewMarket) =>
      put<HoldingReview>(day(date, market, `/holding-reviews/${encodeURIComponent(holdingId)}`), write),
    completeReview: (date: string, write: CompletionWrite, market: ReviewMarket) =>
      post<Completion>(day(date, market, '/complete'), write),
    reopenReview: (date: string, write: ReviewWrite, market: ReviewMarket) =>
      post<ReviewSession>(day(date, market, '/reopen'), write),
    saveCapitalEntry: (write: CapitalWrite & { entry: CapitalEntry }) => put(capital(write.entry.id), write),
    deleteCapitalEntry: (id: string, write: ReviewWrite) => request(capital(id), { method: 'DELETE', body: write }),
    listHoldingVersions: (id: string) => request<HoldingVersion[]>(`${holding(id)}/versions`),
    // This is the path of all holdings, with no id after it. `deleteHolding` differs only by that
    // last segment.
    clearLedger: (write: LedgerClearing) => request(`${root}/holdings`, { method: 'DELETE', body: write }),
  }
}

export const reviewApi = createReviewApi(apiRequest)
