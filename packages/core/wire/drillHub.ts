// What the drill service answers to the training hub, under `OPERATIONS_ROUTES.drills`. Players are known by their
// public id, which is called `userId` here. Returns, rates and drawdowns are fractions, times are in ms.
import type { HonorKey, StyleTagKey } from '#packages/core/training/honors.ts'

export const BOARD_PERIODS = ['day', 'week', 'month'] as const
export type BoardPeriod = (typeof BOARD_PERIODS)[number]

/** The lowest first. */
export const LEAGUE_TIERS = ['bronze', 'silver', 'gold', 'platinum', 'diamond', 'master'] as const
export type LeagueTier = (typeof LEAGUE_TIERS)[number]
export type LeagueZone = 'promote' | 'stay' | 'demote'

/** Why somebody without a rank has none. */
export type ExcludedReason = 'no_name' | 'off' | 'no_trade' | 'drawdown'

interface Player {
  userId: string
  name: string
  avatar: string | null
}

export interface PeriodTradeStats {
  trades: number
  avgTradeReturn: number
  maxDrawdown: number
}

export interface HonorPeriod {
  /** "season" for a league honour. */
  period: BoardPeriod | 'season'
  /** "2026-06-18", for a week its Monday; "2026-06"; "2026-Q2". */
  periodKey: string
  rank: number | null
  tier: number | null
  count: number | null
}

export interface HonorBadgeRecord {
  key: HonorKey
  /** The level of a streak or a milestone, from 1; the best place of a rank honour. Null for what is not earned yet. */
  tier: number | null
  count: number
  current: boolean
  lastAt: number
  leagueTier: LeagueTier | null
  streakCurrent: number
}

export interface HonorRecord extends HonorBadgeRecord {
  /** The newest first. */
  periods: HonorPeriod[]
  streakBest: number
  /** `next` is null at the top level. */
  progress: { value: number; next: number | null } | null
}

export interface StyleTag {
  key: StyleTagKey
  value: number
  threshold: number
  /** So many of `total` trades have the trait. */
  count: number | null
  total: number
  trades: number | null
  windowDays: number | null
}

/** GET boards/<period> */
export interface BoardPage {
  /** Which period this is, when none was asked for. */
  periodKey: string
  /** The nearest periods before and after with anybody on their boards. After the last of them comes the present one. */
  previousKey: string | null
  nextKey: string | null
  /** When the period closes. */
  endsAt: number
  isCurrent: boolean
  /** On the first page only. `items` goes on from the fourth place. */
  top3: BoardEntry[]
  items: BoardEntry[]
  nextCursor: string
  total: number
  /** Null for a visitor. */
  me: BoardOwnPlace | null
  rewardPlan: RewardPlan
}

export interface BoardEntry extends Player {
  rank: number
  equityReturn: number
  /** Places won since the period before, less than 0 for lost ones. Null for somebody who had none. */
  rankChange: number | null
  rewardDays: number
  stats: PeriodTradeStats | null
  /** On the day board: the time needed. */
  durationMs: number | null
  /** On the other boards: days with a result. */
  days: number | null
  honors: HonorBadgeRecord[]
  /** On the day board: the attempt that counts, and whether a further one is running. */
  attemptNo: number | null
  provisional: boolean
  /** Once the period has closed. */
  reward: { status: 'granted' | 'none'; points: number } | null
}

export interface BoardOwnPlace {
  rank: number | null
  equityReturn: number | null
  days: number | null
  durationMs: number | null
  stats: PeriodTradeStats | null
  boardName: string | null
  joinBoard: boolean
  excludedReason: ExcludedReason | null
  /** What is missing to the place above, and to the third. For the first place: the lead over the second. */
  gapToNext: number | null
  gapToPodium: number | null
  leadOverSecond: number | null
}

export interface RewardPlan {
  enabled: boolean
  minParticipants: number
  minDays: number
  participants: number
  qualified: boolean
  items: { rank: number; points: number }[]
}

/** A reward that the user has been given. */
export interface DrillReward {
  id: string
  period: BoardPeriod
  periodKey: string
  rank: number
  kind: 'points'
  points: number
  grantedAt: number
}

/** A league week that has ended. */
export interface LeagueResult {
  /** Its Monday. */
  weekKey: string
  result: 'up' | 'down' | 'stay' | 'excluded'
  tierBefore: LeagueTier | null
  tierAfter: LeagueTier | null
  rank: number | null
  size: number
}

/** GET league/me */
export interface LeaguePage {
  tier: LeagueTier | null
  seasonBestTier: LeagueTier | null
  /** `key` is "2026-Q2". */
  season: { key: string; weekNo: number; weeks: number } | null
  week: { endsAt: number } | null
  group: {
    members: (Player & { rank: number; tier: LeagueTier; points: number; days: number; isMe: boolean })[]
    promoteCount: number
    demoteCount: number
    size: number
  } | null
  lastResult: LeagueResult | null
}

/** Where the user stands in this week's league. */
export interface LeagueStanding {
  tier: LeagueTier
  groupRank: number | null
  groupSize: number | null
  zone: LeagueZone | null
  points: number
}

/** GET me/stats. Null fields have nothing to be counted from. */
export interface TrainingStats {
  stats: {
    questions: number
    avgQuestionReturn: number
    trades: number
    winRate: number | null
    avgReturn: number | null
    avgR: number | null
    practiceDays: number | null
    resetAt?: number
  }
  /** The oldest first. */
  questionCurve: { time: number; equityReturn: number }[]
  /** Only for personal questions. */
  resetCards?: { remaining: number; limit: number }
}

/** GET me/sessions, users/<id>/sessions: the newest first. */
export interface SessionListPage {
  items: SessionListItem[]
  nextCursor: string
  recordsHidden: boolean
}

export interface SessionListItem {
  id: string
  questionNo: number
  official: boolean
  status: 'active' | 'finished'
  createdAt: number
  finishedAt: number | null
  /** Without a name and a code while the question runs, or where they are not shown. */
  symbol: { market: string; code: string; name: string }
  timeframe: string
  trades: number
  equityReturn: number | null
  editionDay: string
  attemptNo: number | null
  attemptState: 'active' | 'locked' | 'void' | null
}

/** GET users/<id> */
export interface DrillUserPage extends Player {
  bio: string
  isSelf: boolean
  joinBoard: boolean
  showTrades: boolean
  showSymbols: boolean
  /** For each period of now. */
  official: { periods: OfficialPeriodResult[] }
  /** Both are null where trades are not shown. */
  trainingPersonal: TrainingStats | null
  trainingOfficial: TrainingStats | null
  honors: HonorRecord[]
  styleTags: StyleTag[]
  isFollowing: boolean
  followerCount: number
  rewardDays: number
  league: { tier: LeagueTier } | null
}

export interface OfficialPeriodResult {
  period: BoardPeriod
  equityReturn: number
  days: number | null
  durationMs: number | null
  rank: number | null
  excludedReason: ExcludedReason | null
  stats: PeriodTradeStats | null
}

/** GET users/search answers a list of these. */
export type FoundPlayer = Player

/** PUT and DELETE follows/<id> */
export interface FollowAnswer {
  following: boolean
  followerCount: number
}

/** GET me/follows */
export interface FollowsPage {
  items: (Player & {
    leagueTier: LeagueTier | null
    todayRank: number | null
    todayReturn: number | null
    todayStatus: 'none' | 'active' | 'finished'
  })[]
  nextCursor: string
}

/** GET official/today */
export interface OfficialToday {
  /** "2026-06-18" */
  day: string
  challengeId: string
  timeframe: '15m'
  questionBars: number
  questionDays: number
  participants: number
  questions: { challengeId: string; seq: number; questionBars: number; questionDays: number; participants: number }[]
  attempts: {
    max: number
    used: number
    remaining: number
    dayState: 'none' | 'active' | 'locked' | 'open'
    currentSessionId: string | null
    nextChallengeId: string | null
    nextSeq: number | null
    items: {
      no: number
      challengeId: string
      seq: number
      sessionId: string
      state: 'active' | 'locked' | 'void'
      equityReturn: number | null
      trades: number | null
    }[]
  }
  me: {
    status: 'none' | 'active' | 'finished'
    sessionId: string | null
    /** A practice session, only while it runs. */
    replaySessionId?: string
    result: { trades: number; equityReturn: number } | null
    rank: number | null
    questionSeq: number | null
  }
  /** Of the running question. */
  progressBars?: number
  totalBars?: number
  progressDays?: number
}

/** GET me/summary */
export interface DrillSummary {
  today: OfficialToday
  hasProfileName: boolean
  boardName: string | null
  /** `days` is 1 once today's result counts. */
  day: {
    days: number
    durationMs: number | null
    rank: number | null
    total: number
    trades: number
    equityReturn: number | null
    joinBoard: boolean
    /** The share of the other players who did worse. */
    percentBeaten: number | null
    gapToNext: number | null
    gapToPodium: number | null
  }
  /** Days in a row with a finished question. `countedToday` tells whether today is one of them. */
  streak: { current: number; best: number; countedToday: boolean }
  league: LeagueStanding | null
  /** All of them, which a player without a board name has no page for. */
  honors: HonorRecord[]
  /** What the user has not seen yet. */
  newHonors: HonorRecord[]
  newRewards: DrillReward[]
  newLeagueResults: LeagueResult[]
}
