/*
 * Reads what the hub shows from the server: lists of questions, a player's page, the league,
 * boards and a search for players. Each hook names what it wants by a key and a version and hands
 * the reading to `usePages` or `useRecord`; the raw answers pass through parsers before a view
 * gets them. The search keeps its own state, with a delay and a retry. The one state shared across
 * the module is `early`, a board page asked for before the hub is rendered and taken by the next
 * board read.
 */
import { useEffect, useMemo, useState } from 'react'
import { drillApi, type DrillScope } from '#features/training/session/drillApi.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { releaseAll } from '#packages/core/lifetime/Owner.ts'
import { Slot } from '#packages/core/lifetime/Slot.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'
import { fieldsOf, listOf } from '#packages/core/records/readFields.ts'
import type { BoardPeriod, FoundPlayer } from '#packages/core/wire/drillHub.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { beginFollowRead } from '#features/training-hub/follows/followStore.ts'
import { parseBoardPage, type BoardPage } from '#features/training-hub/model/boardPage.ts'
import { nameOf, textOf } from '#features/training-hub/model/fields.ts'
import { parseSessionList, parseUserPage, type SessionListItem } from '#features/training-hub/model/hubModel.ts'
import { parseLeaguePage } from '#features/training-hub/model/leagues.ts'
import { useDrillProfileStore, useOwnProfileVersion } from '#features/training-hub/profile/drillProfileStore.ts'
import { useChangeCount, usePages, useRecord } from './useHubRead.ts'
import { useStatsResets } from './useStatsResets.ts'

/** A pause in typing. */
const SEARCH_DELAY_MS = 250

interface SessionListRequest {
  enabled: boolean
  scope?: DrillScope
  /** Absent for the user's own questions. */
  userId?: string | undefined
  pageSize?: number
  /** A change reads the list anew. */
  version?: number | undefined
}

/** A question that moved from one page to the next while they were read is listed once. */
export function useDrillSessionList({ enabled, scope = 'all', userId, pageSize, version }: SessionListRequest) {
  // The key names the list by player, scope and page size, so a change of one of them makes it
  // another list. An absent player leaves the first part empty, which stands for the user's own
  // questions.
  const { pages, ...list } = usePages({
    key: enabled ? [userId ?? '', scope, pageSize ?? ''].join('|') : null,
    version,
    read: async (cursor, signal) =>
      parseSessionList(
        await (userId === undefined
          ? drillApi.mySessions(cursor, signal, scope, pageSize)
          : drillApi.userSessions(userId, cursor, signal, scope, pageSize)),
      ),
    cursorOf: ({ nextCursor }) => nextCursor,
  })
  // The first copy of a question wins and keeps its place: pages with a, b and then b, c give a,
  // b, c. Without this a view would get the same session id twice.
  const items = useMemo(() => {
    const unique = new Map<string, SessionListItem>()
    for (const item of pages.flatMap((page) => page.items)) {
      if (!unique.has(item.sessionId)) unique.set(item.sessionId, item)
    }
    return [...unique.values()]
  }, [pages])
  // Whether the records are hidden is read from the first page, and counts as false until that
  // page has come.
  return { ...list, items, recordsHidden: pages[0]?.recordsHidden ?? false }
}

/** The user's own page is read again with every change of the profile or reset, and others' for whoever signs in. */
export function useDrillUserPage(userId: string | null) {
  const isSelf = useDrillProfileStore(({ profile }) => profile?.publicId === userId)
  const profileVersion = useOwnProfileVersion()
  const account = useAuthStore(({ user }) => user?.id)
  const resets = useStatsResets()
  // For another player's page the first part counts null and the last is false, so a change of
  // one's own profile or a reset of one's own statistics doesn't read that page again. The account
  // is in it for both.
  const version = [useChangeCount(isSelf ? profileVersion : null), account, isSelf && resets].join('|')
  const read = async (signal: AbortSignal) => {
    // The follow store hears of the read before the request goes out and gets the figures once the
    // page is parsed. If the request or the parser fails, `take` is not called and the store gets
    // no figures from this read.
    const take = beginFollowRead()
    const page = parseUserPage(await drillApi.user(userId!, signal))
    take(page.userId, { following: page.isFollowing, count: page.followerCount })
    return page
  }
  const { data: page, failure, ...record } = useRecord(userId, read, version)
  // Only an answer of 404 means that there is no such player. Other failures leave this false.
  return { ...record, page, notFound: failure instanceof HttpError && failure.status === 404 }
}

export function useLeagueMe(enabled: boolean) {
  const version = useChangeCount(useOwnProfileVersion())
  // There is one such page for the user, so the key is a constant, and the version alone tells
  // when to read it again.
  return useRecord(enabled ? 'me' : null, async (signal) => parseLeaguePage(await drillApi.leagueMe(signal)), version)
}

interface BoardRequest {
  period: BoardPeriod
  /** Null for the period of now. */
  periodKey: string | null
  scope: 'all' | 'following'
}

/**
 * Holds one page at most. The key tells which board it belongs to, since the user may have gone
 * elsewhere by the time it is taken.
 */
let early: { key: string; page: Promise<BoardPage> } | undefined

/** Asks for the board that a hub opens with. Its answer travels while the hub is rendered. */
export function askForBoardEarly(board: BoardRequest | null): void {
  // The request starts here, not when the page is taken. The empty `catch` below keeps a failure
  // from being reported as unhandled while nobody waits; the stored promise itself still rejects
  // for its taker.
  early = board ? { key: keyOf(board), page: readBoard(board) } : undefined
  // Whoever takes the page hears of its failure.
  early?.page.catch(() => undefined)
}

/**
 * Empties the store whether or not the key fits. A page is thus used once at most, and a retry or
 * a later visit asks the server instead of getting an old answer.
 */
function takeEarlyBoard(key: string): Promise<BoardPage> | undefined {
  const page = early?.key === key ? early.page : undefined
  early = undefined
  return page
}

async function readBoard(board: BoardRequest, cursor?: string, signal?: AbortSignal): Promise<BoardPage> {
  const { period, periodKey, scope } = board
  return parseBoardPage(period, await drillApi.board(period, cursor, signal, periodKey ?? undefined, scope))
}

/**
 * The day's board of now, with everyone in it, has the key "day||all". Both the early request and
 * the hook use this function, so their keys can match.
 */
function keyOf({ period, periodKey, scope }: BoardRequest): string {
  return [period, periodKey ?? '', scope].join('|')
}

/** A change of `version` reads the board anew. */
export function useBoardPage(board: BoardRequest, version: unknown) {
  const key = keyOf(board)
  const { pages, ...list } = usePages({
    key,
    version,
    // The early page was asked for without a cursor or a signal, so it stands for the first page,
    // and leaving the board doesn't cancel it.
    read: (cursor, signal) => takeEarlyBoard(key) ?? readBoard(board, cursor, signal),
    cursorOf: ({ nextCursor }) => nextCursor,
  })
  const items = useMemo(() => pages.flatMap((page) => page.items), [pages])
  // The podium and the board's own details come from the first page, while `items` joins the rows
  // of each page read so far.
  return { ...list, page: pages[0] ?? null, top3: pages[0]?.top3 ?? [], items }
}

interface UserSearch {
  /** Null while nothing is searched. Those of the text before stay until the next ones have come. */
  results: FoundPlayer[] | null
  failed: boolean
  loading: boolean
  retry: () => void
}

export function useDrillUserSearch(text: string, enabled: boolean): UserSearch {
  // Blanks around the text don't make another search, and a text of blanks alone, or a disabled
  // search, counts as none.
  const query = enabled ? text.trim() : ''
  const [answer, setAnswer] = useState<{ query: string; results: FoundPlayer[]; failed: boolean }>()
  const [attempt, setAttempt] = useState(0)
  // Setting state while rendering makes React render again at once. It drops the old answer, so
  // the next search doesn't begin with the players of an earlier one. The check for `answer` keeps
  // this from repeating forever.
  if (!query && answer) setAnswer(undefined)
  useEffect(() => {
    if (!query) return undefined
    const asking = new Slot()
    // A failure brings no results of its own, so the earlier ones stay. The query is written in
    // both cases, which ends the loading state.
    const settle = (change: { results?: FoundPlayer[]; failed: boolean }) =>
      setAnswer((before) => ({ results: before?.results ?? [], ...change, query }))
    const search = () => {
      const read = readThroughOutage(
        (signal) => drillApi.searchUsers(query, signal),
        (found) => settle({ results: listOf(found).map(playerOf), failed: false }),
        () => settle({ failed: true }),
      )
      asking.set(read)
    }
    // Each change of the query clears the timer and releases the read under way. Typing "a" and
    // then "ab" within 250 ms sends one request, for "ab", and a late answer can't replace a newer
    // one.
    const timer = setTimeout(search, SEARCH_DELAY_MS)
    return releaseAll(asking, () => clearTimeout(timer))
  }, [query, attempt])
  return {
    results: query && answer ? answer.results : null,
    failed: query !== '' && answer?.failed === true,
    loading: query !== '' && answer?.query !== query,
    // The text hasn't changed, so a counter is what makes the effect run again. The pause applies
    // to a retry as well.
    retry: () => setAttempt((count) => count + 1),
  }
}

function playerOf(value: unknown): FoundPlayer {
  const { userId, name, avatar } = fieldsOf(value)
  // An avatar that comes out as empty text becomes null, so a view has one case for "no picture".
  return { userId: nameOf(userId), name: nameOf(name), avatar: textOf(avatar) || null }
}
