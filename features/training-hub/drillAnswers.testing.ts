// What the drill service answers to a player who has ended two of the day's three questions.
import { onTestFinished, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import type {
  BoardEntry,
  BoardPage,
  DrillSummary,
  DrillUserPage,
  HonorRecord,
  LeaguePage,
  OfficialToday,
  SessionListItem,
  TrainingStats,
} from '#packages/core/wire/drillHub.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials, clearInMemoryCredentials } from '#services/auth/credentials.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'

/** A Wednesday. */
const NOON_MS = Date.parse('2026-03-04T12:00:00+08:00')
/** When a board closes. The half hour keeps what is told of it the same while a slow test lasts. */
const DAY_ENDS_MS = NOON_MS + 12.5 * HOUR_MS
/**
 * The same id is signed in by trainAsAda() and stands in the profile answer, so player() without
 * changes is the user's own page.
 */
const ADA = { userId: 'ada', name: 'Ada', avatar: null }

/**
 * Shared by the user's row on the board, the board's `me` and the day in PERIODS, so the three
 * agree on 4 trades.
 */
const trades = { trades: 4, avgTradeReturn: 0.012, maxDrawdown: 0.034 }

/**
 * Starts from an honor with no tier and a count of 0. `changes` are spread last, so a test datum
 * names just the fields that differ.
 */
const honor = (key: HonorRecord['key'], changes: Partial<HonorRecord>): HonorRecord => ({
  key,
  tier: null,
  count: 0,
  current: false,
  lastAt: NOON_MS - DAY_MS,
  leagueTier: null,
  streakCurrent: 0,
  streakBest: 0,
  periods: [],
  progress: null,
  ...changes,
})

/**
 * The figures follow from the rank, so a row needs little more than a name. Rank 1 returns (5 - 1)
 * / 50 = 0.08, rank 4 returns 0.02, rank 5 exactly 0 and rank 6 -0.02, which covers gain, zero and
 * loss. Rank 4 also gets 5 days, as `me` on the board has.
 */
const entry = (rank: number, name: string, changes: Partial<BoardEntry> = {}): BoardEntry => ({
  userId: name.toLowerCase(),
  name,
  avatar: null,
  rank,
  equityReturn: (5 - rank) / 50,
  rankChange: null,
  rewardDays: 0,
  stats: null,
  durationMs: rank * 5 * MINUTE_MS + 7 * SECOND_MS,
  days: rank + 1,
  honors: [],
  attemptNo: 1,
  provisional: false,
  reward: null,
  ...changes,
})

/**
 * The podium and `items` don't overlap: ranks 1 to 3, then 4 to 6, which makes the total of 6. The
 * user's gap to the next place is 0.04 - 0.02 = 0.02, from the returns that entry() works out for
 * ranks 3 and 4. A change to that formula has to be carried over to `me` here and to `day` in
 * SUMMARY.
 */
const BOARD: BoardPage = {
  periodKey: '2026-03-04',
  previousKey: '2026-03-03',
  nextKey: null,
  endsAt: DAY_ENDS_MS,
  isCurrent: true,
  top3: [entry(1, 'Bob'), entry(2, 'Cleo', { rankChange: 1 }), entry(3, 'Dan')],
  items: [
    entry(4, 'Ada', { rankChange: 3, stats: trades, rewardDays: 2, attemptNo: 2, provisional: true }),
    entry(5, 'Eve', { rankChange: -2 }),
    entry(6, 'Finn', { honors: [honor('steady', { count: 2 })] }),
  ],
  nextCursor: '',
  total: 6,
  me: {
    rank: 4,
    equityReturn: 0.02,
    days: 5,
    durationMs: 20 * MINUTE_MS,
    stats: trades,
    boardName: 'Ada',
    joinBoard: true,
    excludedReason: null,
    gapToNext: 0.02,
    gapToPodium: 0.0201,
    leadOverSecond: null,
  },
  rewardPlan: { enabled: false, minParticipants: 0, minDays: 0, participants: 6, qualified: false, items: [] },
}

/**
 * Two of three attempts are used and locked, so one remains and the next has seq 3. `me` tells of
 * the second attempt: session s2, 4 trades and a return of 0.02, at rank 4 of the 6 participants.
 */
export const TODAY: OfficialToday = {
  day: '2026-03-04',
  challengeId: 'c',
  timeframe: '15m',
  questionBars: 160,
  questionDays: 10,
  participants: 6,
  questions: [],
  attempts: {
    max: 3,
    used: 2,
    remaining: 1,
    dayState: 'locked',
    currentSessionId: null,
    nextChallengeId: 'd',
    nextSeq: 3,
    items: [
      { no: 1, challengeId: 'c', seq: 1, sessionId: 's1', state: 'locked', equityReturn: -0.01, trades: 1 },
      { no: 2, challengeId: 'c', seq: 2, sessionId: 's2', state: 'locked', equityReturn: 0.02, trades: 4 },
    ],
  },
  me: {
    status: 'finished',
    sessionId: 's2',
    result: { trades: 4, equityReturn: 0.02 },
    rank: 4,
    questionSeq: 2,
  },
}

/**
 * One honor is won, one is a running streak at 8 of the 30 days that the next step takes, and one
 * is still unearned at 9 of 10, with the count of 0 that honor() gives.
 */
const HONORS = [
  honor('week_champion', {
    count: 1,
    periods: [{ period: 'week', periodKey: '2026-02-23', rank: 1, tier: null, count: 1 }],
  }),
  honor('practice_streak', { tier: 2, count: 1, streakCurrent: 8, streakBest: 12, progress: { value: 8, next: 30 } }),
  honor('finished_questions', { progress: { value: 9, next: 10 } }),
]

/**
 * Repeats what the other answers say and must be changed along with them. Rank 4 of 6 beats 2 of
 * the 5 others, hence 0.4. The streak of 8 and best of 12 are those in HONORS, and the 31 points
 * at place 2 are those LEAGUE works out.
 */
export const SUMMARY: DrillSummary = {
  today: TODAY,
  hasProfileName: true,
  boardName: 'Ada',
  day: {
    days: 1,
    durationMs: 20 * MINUTE_MS,
    rank: 4,
    total: 6,
    trades: 4,
    equityReturn: 0.02,
    joinBoard: true,
    percentBeaten: 0.4,
    gapToNext: 0.02,
    gapToPodium: 0.0201,
  },
  streak: { current: 8, best: 12, countedToday: true },
  league: { tier: 'silver', groupRank: 2, groupSize: 4, zone: 'promote', points: 31 },
  honors: HONORS,
  newHonors: [],
  newRewards: [],
  newLeagueResults: [],
}

/**
 * Only the number of questions and their average differ between callers. The curve has one point a
 * day at noon, from three days before NOON_MS (0 - 3) to one day before it (2 - 3), so it ends
 * yesterday.
 */
const stats = (questions: number, avgQuestionReturn: number): TrainingStats => ({
  stats: { questions, avgQuestionReturn, trades: 20, winRate: 0.55, avgReturn: -0.004, avgR: 0.3, practiceDays: 6 },
  questionCurve: [0.05, -0.02, 0.01].map((equityReturn, day) => ({ time: NOON_MS + (day - 3) * DAY_MS, equityReturn })),
})

/**
 * Without changes this is a practice session that took an hour and ended an hour before noon.
 */
const session = (id: string, changes: Partial<SessionListItem>): SessionListItem => ({
  id,
  questionNo: 40,
  official: false,
  status: 'finished',
  createdAt: NOON_MS - 2 * HOUR_MS,
  finishedAt: NOON_MS - HOUR_MS,
  symbol: { market: 'US', code: 'AAPL', name: 'AAPL' },
  timeframe: '15m',
  trades: 2,
  equityReturn: 0.031,
  editionDay: '2026-03-04',
  attemptNo: null,
  attemptState: null,
  ...changes,
})

/**
 * One of each kind: finished practice, a locked official attempt, a void one without trades, and
 * one still active, with no end and a blank symbol. ANSWERS takes SESSIONS[1] as the official
 * list, so the order matters.
 */
const SESSIONS = [
  session('s1', {}),
  session('s2', { official: true, attemptNo: 2, attemptState: 'locked', equityReturn: -0.02 }),
  session('s3', { official: true, attemptNo: 3, attemptState: 'void', trades: 0, finishedAt: NOON_MS - DAY_MS }),
  session('s4', { status: 'active', finishedAt: null, symbol: { market: '', code: '', name: '' } }),
]

/**
 * The day has a duration but no count of days, while week and month have it the other way round.
 * The month is left out of the ranking for its drawdown, so its rank is null beside a reason.
 */
const PERIODS: DrillUserPage['official']['periods'] = [
  {
    period: 'day',
    equityReturn: 0.02,
    days: null,
    durationMs: 20 * MINUTE_MS,
    rank: 4,
    excludedReason: null,
    stats: trades,
  },
  { period: 'week', equityReturn: -0.05, days: 3, durationMs: null, rank: 9, excludedReason: null, stats: null },
  {
    period: 'month',
    equityReturn: -0.4,
    days: 9,
    durationMs: null,
    rank: null,
    excludedReason: 'drawdown',
    stats: null,
  },
]

/**
 * `of` comes last and wins over the defaults, ADA's id and name included. That is how Eve's page
 * is made from the user's own.
 */
const player = (of: Partial<DrillUserPage>): DrillUserPage => ({
  ...ADA,
  bio: 'Slow and steady',
  isSelf: true,
  joinBoard: true,
  showTrades: true,
  showSymbols: true,
  official: { periods: PERIODS },
  trainingPersonal: stats(12, 0.011),
  trainingOfficial: stats(5, -0.004),
  honors: HONORS,
  styleTags: [{ key: 'patient', value: 12, threshold: 8, count: 9, total: 20, trades: 20, windowDays: 30 }],
  isFollowing: false,
  followerCount: 3,
  rewardDays: 2,
  league: { tier: 'silver' },
  ...of,
})

/**
 * Points are 40 - 9 * index and days 5 - index, so the four have 40, 31, 22 and 13 points. The
 * user is second with 31. The week ends four days after the day's board does.
 */
const LEAGUE: LeaguePage = {
  tier: 'silver',
  seasonBestTier: 'gold',
  season: { key: '2026-Q1', weekNo: 9, weeks: 13 },
  week: { endsAt: DAY_ENDS_MS + 4 * DAY_MS },
  group: {
    members: ['Bob', 'Ada', 'Cleo', 'Dan'].map((name, index) => ({
      userId: name,
      name,
      avatar: null,
      rank: index + 1,
      tier: 'silver' as const,
      points: 40 - 9 * index,
      days: 5 - index,
      isMe: name === 'Ada',
    })),
    promoteCount: 1,
    demoteCount: 1,
    size: 4,
  },
  lastResult: { weekKey: '2026-02-23', result: 'down', tierBefore: 'gold', tierAfter: 'silver', rank: 19, size: 20 },
}

/**
 * Keys are what follows "/drills/" in the address. A key with a query is needed only where the
 * answer differs by it, as for the official scope.
 */
const ANSWERS: Record<string, unknown> = {
  'me/profile': { publicId: 'ada', boardName: 'Ada', joinBoard: true, showTrades: true, showSymbols: true, bio: '' },
  'me/summary': SUMMARY,
  'official/today': TODAY,
  'boards/day': BOARD,
  'league/me': LEAGUE,
  'boards/week': { ...BOARD, periodKey: '2026-03-02', previousKey: null, items: [entry(4, 'Ada')], total: 4 },
  'me/stats': stats(12, 0.011),
  'me/stats?scope=official': stats(5, -0.004),
  'me/sessions': { items: SESSIONS, nextCursor: '', recordsHidden: false },
  'me/sessions?scope=official': { items: [SESSIONS[1]], nextCursor: '', recordsHidden: false },
  'users/ada': player({}),
  'users/eve': player({
    userId: 'eve',
    name: 'Eve',
    isSelf: false,
    isFollowing: true,
    followerCount: 1,
    honors: [],
    styleTags: [{ key: 'quick', value: 2, threshold: 3, count: 9, total: 20, trades: 20, windowDays: 30 }],
  }),
  'me/follows': { items: [], nextCursor: '' },
}

/** Signs in, at noon of a Wednesday. `changes` are answers in place of these, by their paths. */
export async function trainAsAda(changes: Record<string, unknown> = {}): Promise<void> {
  // A copy for each call, since the PUT branch below replaces entries. Writing into ANSWERS itself
  // would carry one test's changes into the next.
  const answers: Record<string, unknown> = { ...ANSWERS, ...changes }
  // Only Date is faked. Timeouts stay real, so code that waits on them still goes on without the
  // test advancing a clock.
  vi.useFakeTimers({ now: NOON_MS, toFake: ['Date'] })
  // Each undoing is registered right after its step, so it also runs when a later step or the test
  // fails. This needs a running test around the call.
  onTestFinished(() => void vi.useRealTimers())
  vi.stubGlobal('fetch', async (url: string | Request, init: RequestInit = {}) => {
    // A relative address is resolved against the page's, since URL would throw on it alone.
    const { pathname, search } = new URL(url instanceof Request ? url.url : url, location.href)
    // "/api/drills/me/stats" gives "me/stats".
    const path = pathname.split('/drills/')[1] ?? ''
    // A PUT lays its fields over the stored answer, so a later read of that path shows the change
    // and the rest is kept. Where nothing is stored, the body alone becomes the answer.
    if (init.method === 'PUT') answers[path] = { ...(answers[path] as object), ...JSON.parse(init.body as string) }
    // The address with its query is looked up first, then the bare path, so "me/sessions?cursor=x"
    // gets the plain list. A path without an answer still succeeds, with null as its data. Null in
    // `changes` for a key with a query therefore falls back to the bare path's answer.
    return Response.json({ success: true, data: answers[path + search] ?? answers[path] ?? null })
  })
  onTestFinished(() => void vi.unstubAllGlobals())
  // Comes after the stub, so a request made while these two get ready is answered from here too.
  await Promise.all([speak('en'), openWorkspace()])
  adoptCredentials('ada', 'token')
  // The credentials and the store are told separately, as code may ask either whether someone is
  // signed in. The cast lets a user with just two fields pass.
  useAuthStore.setState({ isLoggedIn: true, user: { id: 'ada', username: 'ada' } as never })
  onTestFinished(clearInMemoryCredentials)
}
