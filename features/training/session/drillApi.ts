/*
 * Turns calls about drill sessions, challenges, profiles, boards and follows into HTTP requests
 * under one root path. A method builds its path with the small helpers below the object, then goes
 * through read, readNow or write, which end in apiRequest. No state is kept here: batching and
 * retries belong to drillQueue.ts, the bars at hand to drillViewStore.ts and shared answers to
 * drillFetch.ts. The path helpers are constants declared after drillApi, which works because the
 * methods look them up when called, not while the object is built.
 */
import type { DrillCommand } from '#packages/core/training/DrillCommand.ts'
import type { DrillProfile, DrillProfileChanges } from '#packages/core/training/drillProfile.ts'
import type {
  DrillReview,
  DrillSessionView,
  DrillStartRequest,
  DrillStepRequest,
  DrillStepResult,
} from '#packages/core/wire/drills.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { apiRequest, type ApiRequestOptions } from '#services/http/apiRequest.ts'

const ROOT = OPERATIONS_ROUTES.drills
const START_TIMEOUT_MS = 20_000
/**
 * Given to each request separately, so when retryWhileBusy calls step again, the new try starts
 * with the full 15 seconds.
 */
const STEP_TIMEOUT_MS = 15_000
const OFFICIAL_TIMEOUT_MS = 60_000

/**
 * Null is allowed because drillQueue.ts passes it for its steps, which it does not cancel.
 */
type Signal = AbortSignal | null | undefined
/** A record of the hub, which the screen that shows it reads field by field. */
export type HubRecord = Record<string, unknown>
export type DrillScope = 'all' | 'official' | 'personal'

interface ViewBarsOptions {
  /** "future" asks for the bars after the question. */
  range?: 'future'
}

/**
 * The calls to the drill service. Each sends one request and returns its data as it came; a write is never repeated. The
 * failures are those of `apiRequest`.
 */
export const drillApi = {
  start: (body: DrillStartRequest, signal?: Signal) =>
    write<DrillSessionView>('POST', '/sessions', { body, signal, timeoutMs: START_TIMEOUT_MS }),
  active: (signal?: Signal) => readNow<DrillSessionView | null>('/sessions/active', signal),
  startChallenge: (challengeId: string, signal?: Signal) =>
    write<DrillSessionView>('POST', `/challenges/${encodeURIComponent(challengeId)}/start`, {
      signal,
      timeoutMs: START_TIMEOUT_MS,
    }),
  // drillFetch.ts hands this function and summary to its shared loaders as they are, so the signal
  // must stay the first parameter.
  officialToday: (signal?: Signal) => readNow<HubRecord>('/official/today', signal, { timeoutMs: OFFICIAL_TIMEOUT_MS }),
  viewBars: (sessionId: string, timeframe: string, from?: number, signal?: Signal, { range }: ViewBarsOptions = {}) =>
    readNow<{ items: unknown[] }>(`${session(sessionId)}/view-bars${query({ timeframe, from, range })}`, signal),
  // knownBars is the number of bars the page holds, and expectedRound the number of recorded
  // rounds plus one: two bars and no rounds give 2 and 1. drillQueue.ts reads both just before
  // sending and lets one step run at a time, since the answer to an earlier step may change them.
  step: (
    sessionId: string,
    commands: DrillCommand[],
    knownBars: number,
    expectedRound: number,
    signal?: Signal,
    options: Pick<DrillStepRequest, 'advance' | 'response'> = {},
  ) =>
    write<DrillStepResult>('POST', `${session(sessionId)}/step`, {
      body: { commands, knownBars, expectedRound, ...options },
      signal,
      timeoutMs: STEP_TIMEOUT_MS,
      // The user waits for the next bar, whatever else the page is reading.
      priority: 'high',
    }),
  next: (sessionId: string, knownBars: number, expectedRound: number, signal?: Signal) =>
    write<DrillStepResult>('POST', `${session(sessionId)}/next`, {
      body: { knownBars, expectedRound },
      signal,
      timeoutMs: STEP_TIMEOUT_MS,
    }),
  // Answers with the whole session, run included, so resyncDrillSession can replace what the page
  // holds instead of merging a delta.
  state: (sessionId: string, signal?: Signal) => readNow<DrillSessionView>(`${session(sessionId)}/state`, signal),
  // With keepalive the request may outlive the page, which finishLeftQuestion relies on when the
  // user closes it.
  finish: (sessionId: string, reason: string, options: Pick<ApiRequestOptions, 'signal' | 'keepalive'> = {}) =>
    write<DrillSessionView>('POST', `${session(sessionId)}/finish`, { body: { reason }, ...options }),
  review: (sessionId: string, signal?: Signal) => read<DrillReview>(session(sessionId), signal),

  // The scope "all" is left out here, whereas mySessions and userSessions send it: by default this
  // asks for /me/stats, but mySessions for /me/sessions?scope=all.
  myStats: (signal?: Signal, scope: DrillScope = 'all') => readNow<HubRecord>(`/me/stats${scopeQuery(scope)}`, signal),
  resetMyStats: (signal?: Signal) => write<unknown>('POST', '/me/stats/reset', { signal }),
  profile: (signal?: Signal) => readNow<DrillProfile>('/me/profile', signal),
  updateProfile: (changes: DrillProfileChanges) => write<DrillProfile>('PUT', '/me/profile', { body: changes }),
  summary: (signal?: Signal) => readNow<HubRecord>('/me/summary', signal),
  markHonorsSeen: (body: { honorKeys: string[]; rewardIds: string[]; leagueWeeks?: string[] }, signal?: Signal) =>
    write<unknown>('POST', '/me/honors/seen', { body, signal }),
  board: (period: string, cursor?: string, signal?: Signal, key?: string, scope: 'all' | 'following' = 'all') =>
    read<HubRecord>(`/boards/${encodeURIComponent(period)}${query({ key, cursor, scope: unlessAll(scope) })}`, signal),
  follow: (userId: string, signal?: Signal) => write<HubRecord>('PUT', follows(userId), { signal }),
  unfollow: (userId: string, signal?: Signal) => write<HubRecord>('DELETE', follows(userId), { signal }),
  myFollows: (cursor?: string, signal?: Signal) => readNow<HubRecord>(`/me/follows${query({ cursor })}`, signal),
  leagueMe: (signal?: Signal) => readNow<HubRecord>('/league/me', signal),
  user: (userId: string, signal?: Signal) => read<HubRecord>(user(userId), signal),
  mySessions: (cursor?: string, signal?: Signal, scope: DrillScope = 'all', limit?: number) =>
    readNow<HubRecord>(`/me/sessions${query({ cursor, scope, limit })}`, signal),
  userSessions: (userId: string, cursor?: string, signal?: Signal, scope: DrillScope = 'all', limit?: number) =>
    read<HubRecord>(`${user(userId)}/sessions${query({ cursor, scope, limit })}`, signal),
  searchUsers: async (text: string, signal?: Signal): Promise<unknown> => {
    // Blank text gives an empty list without a request.
    const wanted = text.trim()
    return wanted ? read(`/users/search?q=${encodeURIComponent(wanted)}`, signal) : []
  },
}

/**
 * Encoding keeps an id that contains a slash or a question mark within its own path segment.
 */
const session = (id: string) => `/sessions/${encodeURIComponent(id)}`
const user = (id: string) => `/users/${encodeURIComponent(id)}`
const follows = (userId: string) => `/follows/${encodeURIComponent(userId)}`
const unlessAll = <Scope extends string>(scope: Scope) => (scope === 'all' ? undefined : scope)
const scopeQuery = (scope: DrillScope) => query({ scope: unlessAll(scope) })

function read<Data>(path: string, signal: Signal, options?: ApiRequestOptions): Promise<Data> {
  // A null or undefined signal is left out as a key rather than passed on.
  return apiRequest<Data>(ROOT + path, { ...options, ...(signal && { signal }) })
}

/** For what changes with every step, and must not come from a cache. */
function readNow<Data>(path: string, signal: Signal, options?: ApiRequestOptions): Promise<Data> {
  // The cache setting comes last, so the options of a caller cannot replace it.
  return read<Data>(path, signal, { ...options, cache: 'no-store' })
}

type WriteOptions = Omit<ApiRequestOptions, 'signal'> & { signal?: Signal }

function write<Data>(method: 'POST' | 'PUT' | 'DELETE', path: string, { signal, ...options }: WriteOptions) {
  return apiRequest<Data>(ROOT + path, { method, ...options, ...(signal && { signal }) })
}

/** Leaves out what is not given, and the question mark with it. */
function query(fields: Record<string, string | number | undefined>): string {
  // Zero is kept, since only undefined and empty text are dropped: timeframe 1d with from 0 and no
  // range gives ?timeframe=1d&from=0.
  const given = Object.entries(fields).filter(([, value]) => value !== undefined && value !== '')
  // URLSearchParams escapes names and values, so callers must pass them unencoded.
  const text = new URLSearchParams(given.map(([name, value]) => [name, String(value)])).toString()
  return text && `?${text}`
}
