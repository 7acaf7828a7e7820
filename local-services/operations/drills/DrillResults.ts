import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import type { AttemptState, DrillRecord } from '#packages/core/wire/drills.ts'
import { roughPathOf, type AccountPath } from './AccountPath.ts'
import { PERSONAL_SESSION, type StoredSession } from './StoredSession.ts'

const RESULT_KIND = 'drillResult'

/** What counts of a finished question. Statistics and honours go by it, since whole sessions are a hundred times longer. */
export interface DrillResult {
  sessionId: string
  questionNo: number
  startedAt: number
  endedAt: number
  path: AccountPath
  trades: TradeFacts[]
  /** One of the player's own questions that ended on its first bar. Absent in results of older versions. */
  isVoid?: boolean
  /** Of the day's questions. */
  official?: { day: Day; challengeId: string; attemptNo: number; state: AttemptState }
}

export interface TradeFacts {
  /** On the trade's own size. */
  returnRate: number
  /** In multiples of what the trade risked. Null without a stop. */
  realizedR: number | null
  holdingBars: number
  /** The share of the account with which it began. */
  size: number
  /** Whether it was added to. */
  isBuiltUp: boolean
}

/** The results of a user's own questions, the oldest first. Practice leaves none. `PlayerRecords` keeps them at hand. */
export function listResults(docs: Documents): DrillResult[] {
  addMissing(docs)
  const results = docs.list<DrillResult>(RESULT_KIND).map(({ body }) => withMark(docs, body))
  // Those that were missing, and those of a day that closed late, were written after newer ones.
  return results.sort((a, b) => a.endedAt - b.endedAt)
}

/** The results that count. What ended on its first bar is only listed. */
export function countedResults(results: readonly DrillResult[]): DrillResult[] {
  return results.filter(({ isVoid, official }) => !isVoid && official?.state !== 'void')
}

export function addResult(docs: Documents, session: StoredSession, isVoid = false): DrillResult {
  return docs.put<DrillResult>(RESULT_KIND, session.id, { ...resultOf(session), isVoid }).body
}

/** Questions that ended before there were results get theirs when they are first asked for. */
function addMissing(docs: Documents): void {
  const known = new Set(docs.keys(RESULT_KIND))
  for (const id of docs.keys(PERSONAL_SESSION)) {
    const session = known.has(id) ? undefined : docs.get<StoredSession>(PERSONAL_SESSION, id)?.body
    if (session?.status === 'finished') addResult(docs, session, neverLeftFirstBar(session))
  }
}

/** Whoever has traded has left the first bar, so only the other sessions are looked at, once each. */
function withMark(docs: Documents, result: DrillResult): DrillResult {
  if (result.isVoid !== undefined || result.official || result.trades.length > 0) return result
  const session = docs.get<StoredSession>(PERSONAL_SESSION, result.sessionId)?.body
  const isVoid = session !== undefined && neverLeftFirstBar(session)
  return docs.put<DrillResult>(RESULT_KIND, result.sessionId, { ...result, isVoid }).body
}

/** For a session whose question is no longer at hand. */
function neverLeftFirstBar({ records }: StoredSession): boolean {
  const [first] = records
  return records.length === 1 && first!.startTime === first!.endTime
}

function resultOf({ id, questionNo, startedAt, endedAt, records, path, official }: StoredSession): DrillResult {
  return {
    sessionId: id,
    questionNo,
    startedAt,
    endedAt: endedAt!,
    path: path ?? roughPathOf(records),
    trades: records.filter(({ closedTrades }) => closedTrades > 0).map(tradeFactsOf),
    ...(official?.attempt && {
      official: { day: official.day, challengeId: official.challengeId, ...official.attempt },
    }),
  }
}

function tradeFactsOf({ returnRate, realizedR, holdingBars, events }: DrillRecord): TradeFacts {
  const fills = events.filter((event) => event.kind === 'fill' && event.returnRate === undefined)
  return {
    returnRate,
    realizedR,
    holdingBars,
    size: fills[0]?.size ?? 1,
    isBuiltUp: fills.some(({ scale }) => scale === 'add'),
  }
}
