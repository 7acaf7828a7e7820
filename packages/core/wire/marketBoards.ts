// What the data service says of a whole market: its breadth, its boards and its rankings.

export const OVERVIEW_LANGUAGES = ['zh-CN', 'en'] as const
export const MAX_RANK_PAGES = 5
export const RANK_PAGE_ROWS = 100
export const MAX_MEMBER_PAGES = 4
export const MEMBER_PAGE_ROWS = 50
export const MAX_DAILY_CLOSES = 500

export type OverviewLanguage = (typeof OVERVIEW_LANGUAGES)[number]

export interface BoardSummary {
  code: string
  name: string
  /** The change of the members in percent, weighted by market value. */
  change_pct: number
  rise: number
  fall: number
  turnover: number
  market_cap: number
  volume: number
  last: number | null
  change: number | null
}

export interface BoardLeader {
  code: string
  name: string
  change_pct: number
  leader_code: string
  leader_name: string
  leader_change_pct: number
  leader_last: number
  rise: number
  fall: number
}

export interface MarketOverviewReply {
  market: string
  lang: OverviewLanguage
  as_of_ms: number
  breadth: { rise: number; fall: number; flat: number; buckets: Record<string, number>; as_of_ms: number }
  summary: string
  /** The strongest boards first, each with the member that rose most. */
  leaders: BoardLeader[]
  industries: BoardSummary[]
  concepts: BoardSummary[]
  /** From 0 to 100, as its parts are. */
  temperature: {
    temp: number
    temp_intro: string
    valuation: number
    sentiment: number
    updated_unix: number
    stale: boolean
  }
}

export interface RankCategoriesReply {
  market: string
  /** "ST" ranks shares, "BK" boards. */
  categories: { key: string; type: 'ST' | 'BK'; sorts: string[]; default_sort: string }[]
}

export interface RankRow {
  /** Absent for a board, which has a `plate_code` instead. */
  instrument_id?: string
  plate_code?: string
  symbol: string
  name: string
  localizedNames: Record<string, string>
  asset_type: string
  last: number | null
  chg_pct: number | null
  turnover: number | null
  market_cap: number | null
  popularity: null
  delay: boolean
}

export interface MarketRankReply {
  market: string
  key: string
  page: number
  limit: number
  sort: string
  order: string
  upstream_total: number
  rows: RankRow[]
}

export interface PlateMembersReply {
  plate: string
  page: number
  limit: number
  total: number
  members: {
    symbol: string
    name: string
    localizedNames: Record<string, string>
    change_pct: number | null
    market_cap: number | null
    last: number | null
  }[]
}

/** One for each identifier asked for. The close is as traded, without adjustment. */
export interface DailyClose {
  instrumentId: string
  /** "stale" is a close from before the day asked for, as a suspended share has it. */
  state: 'ok' | 'stale' | 'missing'
  close: number | null
  changePercent: number | null
  /** The day of the close, YYYY-MM-DD. */
  barDate: string | null
}

export interface DailyClosesReply {
  tradeDate: string
  items: DailyClose[]
}
