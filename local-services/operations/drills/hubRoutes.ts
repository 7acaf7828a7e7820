/*
 * Registers the hub's HTTP routes under one root and turns each request into a call on the drill
 * modules. Path, query and body pass through the `read...` helpers, and the `describe...` and
 * `list...` functions build most answers from the shared `drills`. Routes that show days, boards
 * or players first await `closings.settle()`, so that what they read afterwards has its ended
 * periods closed. The follow routes skip that wait, as their answer holds no period.
 */
import { readChoice, readText, readTexts, readWhole } from '#local-services/http/readRequest.ts'
import { Turns } from '#local-services/http/turns.ts'
import type { Api, Call, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Operations } from '#local-services/operations/Operations.ts'
import { BOARD_PERIODS, type FollowAnswer } from '#packages/core/wire/drillHub.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { describeBoard } from './official/describeBoard.ts'
import { describeLeague } from './official/describeLeague.ts'
import { describeToday } from './official/describeToday.ts'
import { describeFollows, describePlayer } from './players/describePlayer.ts'
import { describeStats, DRILL_SCOPES, resetStats } from './players/describeStats.ts'
import { describeSummary, markSeen } from './players/describeSummary.ts'
import type { Player } from './players/DrillProfiles.ts'
import { listOwnSessions, listSessionsForOthers, type SessionListRequest } from './players/listSessions.ts'
import { visitorOf, type Visitor } from './players/Visitor.ts'

const ROOT = OPERATIONS_ROUTES.drills
const DEFAULT_SESSIONS = 20
const MAX_SESSIONS = 100
const MAX_FOUND_PLAYERS = 20
/** More than anybody can have earned between two reports. */
const MAX_SEEN = 1000

/** What the training hub shows: the day's question, boards, leagues and players. */
export function addHubRoutes(api: Api, operations: Operations): void {
  const { documentsOf, drills, now } = operations
  const { calendar, closings, follows, official, profiles } = drills

  /** For the signed-in user. A period that is over has closed when `handle` runs. */
  const own = (method: 'GET' | 'POST', path: string, handle: (user: Visitor, call: SignedInCall) => unknown) =>
    api.signedInWithWait(method, `${ROOT}/${path}`, async (call) => {
      // When closing fails, the request fails here and `handle` never runs.
      await closings.settle()
      return () => handle(userOf(call), call)
    })
  /** For everybody. */
  const open = (path: string, handle: (visitor: Visitor | undefined, call: Call) => unknown) =>
    api.open('GET', `${ROOT}/${path}`, async (call) => {
      const visitor = visitorOf(call, operations)
      await closings.settle()
      return handle(visitor, call)
    })
  // For routes with `:id` only. An unknown id ends the request, so callers need no check of their
  // own.
  const playerIn = ({ params }: Call): Player => {
    const player = profiles.findPlayer(params['id']!)
    if (!player) throw new Failure('NOT_FOUND')
    return player
  }

  for (const [path, describe] of [
    ['official/today', describeToday],
    ['me/summary', describeSummary],
  ] as const) {
    // Not built with `own`, because the day's questions must also be there before the answer is
    // put together.
    api.signedInWithWait('GET', `${ROOT}/${path}`, async (call) => {
      await closings.settle()
      // Read after `settle`, which can move `closedThrough` and with it `today`: closed through
      // day 100 while the clock still says 100, today is 101. Kept in a constant, so that the
      // steps below mean the same day even if midnight passes during `prepare`.
      const day = calendar.today
      await official.prepare(day)
      return () => {
        // Comes before `describe`, so that the answer shows the attempts as this leaves them.
        drills.sessions.voidLostAttempt(userOf(call), day)
        return describe(drills, userOf(call), day)
      }
    })
  }

  own('GET', 'me/stats', (user, { query }) => describeStats(drills, user, readScope(query), now()))
  own('POST', 'me/stats/reset', (user) => resetStats(drills, user, now()))
  own('GET', 'me/sessions', (user, { query }) => listOwnSessions(drills, user, readSessionList(query)))
  own('POST', 'me/honors/seen', (user, { body }) => {
    const { honorKeys, rewardIds, leagueWeeks = [] } = body
    markSeen(drills, user, {
      honorKeys: readTexts('honorKeys', honorKeys, MAX_SEEN),
      rewardIds: readTexts('rewardIds', rewardIds, MAX_SEEN),
      leagueWeeks: readTexts('leagueWeeks', leagueWeeks, MAX_SEEN),
    })
  })
  own('GET', 'league/me', (user) => describeLeague(drills, user, documentsOf))
  // An empty cursor counts as none, which asks for the first page.
  own('GET', 'me/follows', (user, { query }) =>
    describeFollows(drills, user, documentsOf, readWhole('cursor', query['cursor'] || undefined, 1)),
  )

  // The method names the wanted state instead of toggling it, so a repeated PUT still asks for
  // `following: true`.
  for (const method of ['PUT', 'DELETE'] as const) {
    api.signedIn(method, `${ROOT}/follows/:id`, (call): FollowAnswer => {
      const { userId } = playerIn(call)
      if (userId === call.session.userId) throw new Failure('drill_follow_self')
      const following = method === 'PUT'
      return { following, followerCount: follows.set(call.session.userId, userId, following) }
    })
  }

  open('boards/:period', (visitor, { params, query, context }) => {
    const { key, cursor, scope = 'all' } = query
    const kind = readChoice('period', params['period'], BOARD_PERIODS)
    const isFollowing = readChoice('scope', scope, ['all', 'following']) === 'following'
    return describeBoard(drills, visitor, { kind, key, cursor, isFollowing }, Turns.of(context))
  })
  open('users/search', (_visitor, { query }) => {
    const text = readText('q', query['q'] ?? '').trim()
    // Filtered before the cut, so that hidden players take up no places: of 25 found with 8 hidden
    // among the first 20, 17 are shown, not 12. Blank text finds nobody.
    const found = text ? profiles.search(text).filter(({ joinBoard }) => joinBoard) : []
    return found.slice(0, MAX_FOUND_PLAYERS).map((player) => profiles.nameOf(player))
  })
  open('users/:id', (visitor, call) => {
    const player = playerIn(call)
    return describePlayer(drills, visitor, player, { docs: documentsOf(player.userId), now: now() })
  })
  open('users/:id/sessions', (visitor, call) => {
    const player = playerIn(call)
    const request = readSessionList(call.query)
    // Must precede the `showTrades` check, since players see their own sessions even while hiding
    // them from others. Without a signed-in visitor the ids never match.
    if (visitor?.userId === player.userId) return listOwnSessions(drills, visitor, request)
    // The flag tells hidden records from an empty list.
    if (!player.showTrades) return { items: [], nextCursor: '', recordsHidden: true }
    return listSessionsForOthers(drills, player, request)
  })
}

function userOf({ session, docs }: SignedInCall): Visitor {
  return { userId: session.userId, docs }
}

function readScope({ scope = 'all' }: Call['query']) {
  return readChoice('scope', scope, DRILL_SCOPES)
}

function readSessionList(query: Call['query']): SessionListRequest {
  // A missing limit becomes 20; a given one must lie between 1 and 100.
  const limit = readWhole('limit', query['limit'], 1, MAX_SESSIONS) ?? DEFAULT_SESSIONS
  return { scope: readScope(query), limit, cursor: query['cursor'] }
}
