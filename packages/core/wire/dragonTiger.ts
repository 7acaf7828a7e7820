// The dragon-tiger list: A-shares that moved abnormally, and the seats that traded most in them. Days are written
// YYYY-MM-DD, amounts are in yuan, and changes and rates in percent.
import type { Quality } from './bars.ts'

export const DRAGON_BOARDS = ['daily', 'hot-money', 'branch'] as const
export const DRAGON_SUBJECT_TYPES = ['stock', 'branch', 'hot_money'] as const
export const MAX_DRAGON_RANGE_DAYS = 366
export const MAX_DRAGON_ROWS = 200
export const MAX_DRAGON_SEARCH_LENGTH = 64

export type DragonBoardKind = (typeof DRAGON_BOARDS)[number]
export type DragonSubjectType = (typeof DRAGON_SUBJECT_TYPES)[number]

/** Who is behind a seat. Institutions and the connect channels are no subjects of their own. */
export interface DragonEntitySubject {
  entityType: 'branch' | 'hot_money' | 'institution' | 'connect'
  entityId: string
  /** The trader's name for a known branch, else the seat's own. */
  displayName: string
  rawName: string
}

export interface DragonSeatRow {
  /** The seat as the exchange names it. */
  exalter: string
  subject: DragonEntitySubject
  buy: number
  sell: number
  netBuy: number
}

/** A row of any board or history. Which metrics it has depends on the kind. */
export interface DragonItem {
  entryId: string
  /** The rank, from 1. */
  position: number
  asOf: string
  subject: { subjectId: string; symbol?: string; displayName: string }
  metrics: Record<string, number | string | null>
}

/** One share on one day. Its `entryId` opens the detail. */
export interface DragonBoardEntry extends DragonItem {
  /** In the exchange's own words. */
  reason: { displayName: string }
  seatCounts: { buy: number; sell: number; reasons: number }
  /** The five that bought most, and the five that sold most. A seat may be on both sides. */
  buySeats: DragonSeatRow[]
  sellSeats: DragonSeatRow[]
}

export interface DragonMeta {
  quality: Quality
  /** The day that the answer is about; null when no list has come out yet. */
  effectiveAsOf: string | null
}

export interface DragonBoardReply {
  data: { items: DragonItem[] | DragonBoardEntry[]; summary: Record<string, number> }
  meta: DragonMeta
}

export interface DragonHistoryReply {
  data: {
    /** Newest first. For a stock these are its listings, for a branch or a trader the stocks it traded. */
    items: DragonItem[] | DragonBoardEntry[]
    summary: Record<string, number | null>
    range: { rangeDays: number; from: string; to: string }
    /** The trading days of the range whose lists are out, and those whose lists are still to come. */
    coverage: { coveredDates: string[]; missingDates: string[] }
  }
  meta: DragonMeta
}

export interface DragonEntryReply {
  data: { entry: DragonBoardEntry; seats: DragonSeatRow[] }
  meta: DragonMeta
}
