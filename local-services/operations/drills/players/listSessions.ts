/*
 * Turns a player's results into pages of list items, newest first, for the player and for others.
 * Both share one paging routine and differ in which results go in and whether symbols may be
 * shown. Running questions come from the sessions instead and are put before the player's own
 * first page. An official question keeps its symbol hidden until its day is closed, even from the
 * player.
 */
import type { DrillResult } from '#local-services/operations/drills/DrillResults.ts'
import type { Drills } from '#local-services/operations/drills/Drills.ts'
import type { StoredSession } from '#local-services/operations/drills/StoredSession.ts'
import { returnOf } from '#local-services/operations/drills/official/PeriodResult.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { dateKeyOfDay } from '#packages/core/markets/zones/days.ts'
import type { SessionListItem, SessionListPage } from '#packages/core/wire/drillHub.ts'
import type { Player } from './DrillProfiles.ts'
import { isInScope, type DrillScope } from './describeStats.ts'

const UNKNOWN = { market: '', code: '', name: '' }

export interface SessionListRequest {
  scope: DrillScope
  limit: number
  /** The id of the last session that has been sent. */
  cursor?: string | undefined
}

/** A user's own questions. Those that are running come first. */
export function listOwnSessions(
  drills: Drills,
  { userId, docs }: { userId: string; docs: Documents },
  request: SessionListRequest,
): SessionListPage {
  const page = listPage(drills, drills.records.resultsOf(userId), request, true)
  // Running questions have no place in the cursor's order, so they come with the first page alone
  // and on top of `limit`: a limit of 20 with 2 running gives up to 22 items.
  if (request.cursor) return page
  const running = drills.sessions.running({ userId, docs }).filter((session) => isInScope(session, request.scope))
  return { ...page, items: [...running.map(describeRunning), ...page.items] }
}

/** What others see of somebody's questions: nothing of a day that is still being played. */
export function listSessionsForOthers(
  drills: Drills,
  { userId, showSymbols }: Player,
  request: SessionListRequest,
): SessionListPage {
  const results = drills.records.resultsOf(userId)
  const shown = results.filter(({ official }) => !official || drills.calendar.isClosed(official.day))
  return listPage(drills, shown, request, showSymbols)
}

function listPage(
  drills: Drills,
  results: readonly DrillResult[],
  { scope, limit, cursor }: SessionListRequest,
  showsSymbols: boolean,
): SessionListPage {
  // Results arrive oldest first. `filter` has made a new array, so reversing it in place leaves
  // the records' own list as it was.
  const inScope = results.filter((result) => isInScope(result, scope)).reverse()
  // A cursor that is not found gives -1 + 1 = 0, so the list begins again at the top.
  const start = cursor ? inScope.findIndex(({ sessionId }) => sessionId === cursor) + 1 : 0
  const items = inScope.slice(start, start + limit)
  // With 5 in scope, a start of 2 and a limit of 2, 4 < 5 and the fourth id becomes the cursor.
  // The next page starts at 4, reaches past the end and gets an empty cursor.
  return {
    items: items.map((result) => describeFinished(drills, result, showsSymbols)),
    nextCursor: start + limit < inScope.length ? items.at(-1)!.sessionId : '',
    recordsHidden: false,
  }
}

function describeFinished(drills: Drills, result: DrillResult, showsSymbols: boolean): SessionListItem {
  const { sessionId, questionNo, startedAt, endedAt, trades, official } = result
  const isKnown = showsSymbols && (!official || drills.calendar.isClosed(official.day))
  return {
    id: sessionId,
    questionNo,
    official: official !== undefined,
    status: 'finished',
    createdAt: startedAt,
    finishedAt: endedAt,
    symbol: (isKnown && drills.questions.symbolOf(official?.challengeId ?? sessionId)) || UNKNOWN,
    timeframe: '15m',
    trades: trades.length,
    equityReturn: returnOf(result),
    editionDay: official ? dateKeyOfDay(official.day) : '',
    attemptNo: official?.attemptNo ?? null,
    attemptState: official?.state ?? null,
  }
}

/**
 * `trades` counts the records in which something closed, not the closed trades: records with 0, 2
 * and 1 closed trades give 2.
 */
function describeRunning({ id, questionNo, startedAt, records, official }: StoredSession): SessionListItem {
  return {
    id,
    questionNo,
    official: official !== undefined,
    status: 'active',
    createdAt: startedAt,
    finishedAt: null,
    symbol: UNKNOWN,
    timeframe: '15m',
    trades: records.filter(({ closedTrades }) => closedTrades > 0).length,
    equityReturn: null,
    editionDay: official ? dateKeyOfDay(official.day) : '',
    attemptNo: official?.attempt?.attemptNo ?? null,
    attemptState: official?.attempt?.state ?? null,
  }
}
