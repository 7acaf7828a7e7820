import {
  activeRechallengeBase,
  lastLockedAttempt,
  latestCountedAttempt,
  parseOfficialAttempts,
  type OfficialAttempts,
} from '#features/training/session/attempts.ts'
import type { HubRecord } from '#features/training/session/drillApi.ts'
import { loadDrillSummary, loadOfficialToday } from '#features/training/session/drillFetch.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { instantOnDay, zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { drillEditionTimeZone } from '#packages/core/training/officialRules.ts'
import { createSharedLoader } from '#services/sharedReads/sharedLoad.ts'
import { numberOrNull, placeOf, textOf } from '#features/training-hub/model/fields.ts'

export type OfficialPhase = 'none' | 'open' | 'active' | 'finished' | 'unknown'

/** Where the user stands with the day's question. */
export interface OfficialDrillStatus {
  today: HubRecord
  phase: OfficialPhase
  /** The user has finished, and plays a question of the day once more. */
  practicing: boolean
  /** The session that counts. */
  scoredSessionId: string | null
  equityReturn: number | null
  /** "pending" while the service still has to place the result. */
  rankState: 'unknown' | 'ranked' | 'unranked' | 'pending'
  noTrade: boolean
  dayRank: number | null
  durationMs: number | null
  /** Null while it isn't known. */
  hasProfileName: boolean | null
  joinBoard: boolean | null
  attempts: OfficialAttempts | null
  /** The number of the question that counts. */
  effectiveSeq: number | null
  /** A further attempt is running, and an earlier one counts until it ends. */
  challenging: boolean
}

const PHASES = ['finished', 'active', 'none'] as const
const PHASE_OF_DAY: Record<OfficialAttempts['dayState'], OfficialPhase> = {
  locked: 'finished',
  active: 'active',
  open: 'open',
  none: 'none',
}
/** After these waits, a result that has no place yet is asked for again. */
const RANK_RETRY_DELAYS_MS = [5 * SECOND_MS, 25 * SECOND_MS, 35 * SECOND_MS]

const statuses = createSharedLoader<OfficialDrillStatus>()

interface StatusOptions {
  /** The caller knows that the day's question is finished, so the summary alone tells everything. */
  knownScored?: boolean
  maxAgeMs?: number
}

export function loadOfficialStatus(
  signal?: AbortSignal | null,
  { knownScored = false, ...load }: StatusOptions = {},
): Promise<OfficialDrillStatus> {
  return statuses.load('status', signal, (shared) => readStatus(shared, knownScored), load)
}

export function resetOfficialStatusCache(): void {
  statuses.reset()
}

async function readStatus(signal: AbortSignal, knownScored: boolean): Promise<OfficialDrillStatus> {
  const readSummary = async () => {
    try {
      return await loadDrillSummary(signal, { fresh: true })
    } catch (failure) {
      if (signal.aborted) throw failure
      // The day's record alone tells less, but nothing wrong.
      return undefined
    }
  }
  const known = knownScored ? await readSummary() : undefined
  if (known?.['today']) return buildOfficialStatus(fieldsOf(known['today']), known)
  const today = await loadOfficialToday(signal, { fresh: true })
  const isUntouched = fieldsOf(today['me'])['status'] === 'none' && !lastLockedAttempt(parseOfficialAttempts(today))
  return buildOfficialStatus(today, isUntouched ? undefined : await readSummary())
}

export function buildOfficialStatus(today: HubRecord, summary?: HubRecord): OfficialDrillStatus {
  const me = fieldsOf(today['me'])
  const day = summary?.['day'] ? fieldsOf(summary['day']) : null
  const attempts = parseOfficialAttempts(today)
  const phase = attempts
    ? PHASE_OF_DAY[attempts.dayState]
    : (PHASES.find((known) => known === me['status']) ?? 'unknown')
  const base: OfficialDrillStatus = {
    today,
    phase,
    practicing: false,
    scoredSessionId: null,
    equityReturn: null,
    rankState: 'unknown',
    noTrade: false,
    dayRank: null,
    durationMs: null,
    hasProfileName: null,
    joinBoard: null,
    attempts,
    effectiveSeq: null,
    challenging: false,
  }
  const rechallenged = activeRechallengeBase(attempts)
  if (phase !== 'finished' && !rechallenged) return base

  const result = fieldsOf(me['result'])
  const counting = rechallenged ?? latestCountedAttempt(attempts)
  const isCounted = (numberOrNull(day?.['days']) ?? 0) > 0
  const trades =
    counting?.trades ?? numberOrNull(result['trades']) ?? (isCounted ? numberOrNull(day?.['trades']) : null)
  const dayRank = placeOf(day?.['rank'])
  const dayReturn = numberOrNull(day?.['equityReturn'])
  const hasProfileName = flagOrNull(summary?.['hasProfileName'])
  const joinBoard = flagOrNull(day?.['joinBoard'])
  // When every attempt is void, no result is on its way to the boards.
  const hasResult = attempts === null || counting !== null
  const couldBeRanked = !isCounted && hasResult && hasProfileName !== false && joinBoard !== false
  const rankState = !day ? 'unknown' : dayRank ? 'ranked' : trades !== 0 && couldBeRanked ? 'pending' : 'unranked'
  return {
    ...base,
    practicing: me['status'] === 'finished' && textOf(me['replaySessionId']) !== '',
    scoredSessionId: rechallenged?.sessionId ?? (textOf(me['sessionId']) || (counting?.sessionId ?? null)),
    equityReturn: rechallenged
      ? (rechallenged.equityReturn ?? dayReturn)
      : (numberOrNull(result['equityReturn']) ?? dayReturn),
    rankState,
    noTrade: trades === 0 && rankState !== 'ranked',
    dayRank,
    durationMs: numberOrNull(day?.['durationMs']) || null,
    hasProfileName,
    joinBoard,
    effectiveSeq: rechallenged?.seq ?? (attempts && (numberOrNull(me['questionSeq']) ?? counting?.seq ?? null)),
    challenging: rechallenged !== null,
  }
}

/** How long to wait before a pending place is asked for again, after so many times. Null for no further time. */
export function officialRankRetryDelay(retries: number): number | null {
  return RANK_RETRY_DELAYS_MS[Math.max(0, retries)] ?? null
}

export function isOfficialFinished(phase: OfficialPhase): boolean {
  return phase === 'finished'
}

/** When the official day that runs at the time ends. */
export function officialCloseMs(nowMs: number, zone = drillEditionTimeZone()): number {
  return instantOnDay(zonedDay(nowMs, zone) + 1, 0, zone)
}

/** Whole minutes, at least 1. */
export function minutesUntilOfficialClose(nowMs: number, zone = drillEditionTimeZone()): number {
  return Math.max(1, Math.ceil((officialCloseMs(nowMs, zone) - nowMs) / MINUTE_MS))
}

function flagOrNull(value: unknown): boolean | null {
  return typeof value === 'boolean' ? value : null
}
