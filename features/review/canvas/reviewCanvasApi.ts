// Every call to the service that keeps and runs the review canvases. Each rejects with an `HttpError`, and is sent once.
import { getLocale } from '#app/i18n/i18n.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type { FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import type {
  CompiledFilter,
  ConditionSample,
  ReviewCanvas,
  ReviewCanvasLibrary,
  ReviewCanvasRun,
  ReviewRunSummary,
  TurnDraft,
} from '#packages/core/canvas/ReviewCanvas.ts'
import { onStartFresh } from '#packages/core/lifetime/startFresh.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import {
  REVIEW_CANVASES_ROOT as ROOT,
  type CompileFilter,
  type CreateCanvas,
  type RunCanvas,
  type SampleFilter,
  type UpdateCanvas,
} from '#packages/core/wire/reviewCanvases.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'

/**
 * Both keepers are made once, as the module loads, so all importers share their answers.
 * `library()` takes what is kept, and `library({ fresh: true })` asks anew and replaces it.
 */
const library = keepAnswer(MINUTE_MS, () => call<ReviewCanvasLibrary>(`${ROOT}/library`))
const catalog = keepAnswer(5 * MINUTE_MS, () => call<FieldCatalog>(`${ROOT}/catalog`))

export const reviewCanvasApi = {
  list: (signal?: AbortSignal) => call<{ items: ReviewCanvas[] }>(ROOT, { signal }),
  create: (body: CreateCanvas) => post<ReviewCanvas>(ROOT, body),
  library,
  catalog,
  sample: (body: SampleFilter, signal?: AbortSignal) =>
    post<ConditionSample | null>(`${ROOT}/catalog:sample`, body, signal),
  get: (id: string, signal?: AbortSignal) => call<ReviewCanvas>(pathOf(id), { signal }),
  update: (id: string, body: UpdateCanvas, { keepalive = false } = {}) =>
    call<ReviewCanvas>(pathOf(id), { method: 'PUT', body, ...leavingWith(keepalive) }),
  remove: (id: string, keepalive = false) => call(pathOf(id), { method: 'DELETE', ...leavingWith(keepalive) }),
  run: (id: string, body: RunCanvas) => post<ReviewCanvasRun>(`${pathOf(id)}:run`, body),
  getRun: (id: string, runId: string, signal?: AbortSignal) =>
    call<ReviewCanvasRun>(`${pathOf(id)}/runs/${encodeURIComponent(runId)}`, { signal }),
  /** The newest first. */
  listRuns: (id: string, limit?: number, signal?: AbortSignal) =>
    call<ReviewRunSummary[]>(`${pathOf(id)}/runs${limit === undefined ? '' : `?limit=${limit}`}`, { signal }),
  compileFilter: (body: CompileFilter, signal?: AbortSignal) =>
    post<CompiledFilter>(`${ROOT}/catalog:compile`, body, signal),
  fromAgentTurn: (turnId: string) =>
    post<TurnDraft>(`${CHART_AGENT_ROOT}/turns/${encodeURIComponent(turnId)}:toWorkflow`),
}

/**
 * Encoding keeps an id to one path segment: "a/b" becomes "a%2Fb". A suffix such as `:run` is
 * added afterwards, so its colon stays as it is.
 */
function pathOf(id: string): string {
  return `${ROOT}/${encodeURIComponent(id)}`
}

/** A page that is going away can't wait in the queue, and its request must outlive it. */
function leavingWith(keepalive: boolean): ApiRequestOptions {
  return keepalive ? { keepalive, skipThrottle: true } : {}
}

function post<Answer>(path: string, body?: object, signal?: AbortSignal): Promise<Answer> {
  return call<Answer>(path, { method: 'POST', body, signal })
}

function call<Answer>(path: string, options: ApiRequestOptions = {}): Promise<Answer> {
  // `noRetry` comes before the spread, so it holds unless the options name it themselves, and none
  // in `reviewCanvasApi` do.
  return apiRequest<Answer>(path, { noRetry: true, ...options })
}

/**
 * Shares an answer among all who ask within its lifetime, which begins with the request. It belongs to one language and
 * one account, and a failure isn't kept.
 */
function keepAnswer<Answer>(lifetimeMs: number, ask: () => Promise<Answer>) {
  // One answer is held at a time, whatever the language: asking in another language drops the
  // first.
  let kept: { askedAtMs: number; locale: string; answer: Promise<Answer> } | undefined
  // Forgetting only drops the reference. Those who wait for a request in flight still get its
  // answer, but later callers ask again.
  const forget = () => void (kept = undefined)
  eventBus.on('auth:logout', forget)
  onStartFresh(forget)
  return ({ fresh = false } = {}): Promise<Answer> => {
    const locale = getLocale()
    // The promise itself is shared, even while it is pending. With a lifetime of 60,000 ms, a
    // request made at 0 still serves a caller at 59,999, and one at 60,000 asks again.
    if (!fresh && kept?.locale === locale && Date.now() - kept.askedAtMs < lifetimeMs) return kept.answer
    const entry = { askedAtMs: Date.now(), locale, answer: ask() }
    kept = entry
    // This handler hangs on a branch of its own: callers hold `entry.answer` and still see the
    // rejection.
    entry.answer.catch(() => {
      // A newer entry may have taken its place through `fresh`, a change of language or an expiry,
      // and a late failure of this one must not drop it.
      if (kept === entry) kept = undefined
    })
    return entry.answer
  }
}
