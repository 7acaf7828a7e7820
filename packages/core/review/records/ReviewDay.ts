import type { CapitalEntry } from '#packages/core/review/ledger/capital.ts'
import type { Holding } from '#packages/core/review/ledger/Holding.ts'
import type { ReviewWorkflow } from './ReviewWorkflow.ts'

export const NOTE_KEYS = ['market', 'sector', 'opportunity', 'news', 'stock', 'holdings', 'conclusion', 'plan'] as const
export type NoteKey = (typeof NOTE_KEYS)[number]
export type ReviewNotes = Record<NoteKey, string>

export const EMPTY_REVIEW_NOTES = Object.fromEntries(NOTE_KEYS.map((key) => [key, ''])) as ReviewNotes

export const HOLDING_DECISIONS = ['hold', 'add', 'reduce', 'exit', 'watch'] as const
export type HoldingDecision = (typeof HOLDING_DECISIONS)[number]

/** What the review of one day says about one holding. All times are in milliseconds. */
export interface HoldingReview {
  /** "hr-<date>-<holding id>" */
  id: string
  reviewDate: string
  holdingId: string
  /** Undecided when absent. */
  decision?: HoldingDecision
  conclusion: string
  /** Whether the reason to hold it still stands. */
  thesisValidity?: unknown
  thesisFeedback: Record<string, unknown> | null
  createdAt: number
  updatedAt: number
}

/** Whether the review of a date is finished. */
export interface ReviewSession {
  /** "session-<date>" */
  id: string
  reviewDate: string
  status: 'draft' | 'completed'
  completedAt: number | null
  /** Counts the completions. */
  currentSnapshotVersion: number
  createdAt: number
  updatedAt: number
}

/** What was sealed when a review was completed. */
export interface ReviewSnapshot {
  /** "snapshot-<client mutation id>" */
  id: string
  reviewDate: string
  version: number
  clientMutationId: string
  payload: Record<string, unknown> & { completedAt: number }
  createdAt: number
}

/** A review day as the service has it. A day without a review has only the ledger, which belongs to no date. */
export interface ReviewWorkspaceDay {
  notes?: Partial<ReviewNotes>
  workflow?: ReviewWorkflow
  /** The whole ledger, also what was deleted. */
  holdings: Holding[]
  holdingReviews?: HoldingReview[]
  session?: ReviewSession
  latestSnapshot?: ReviewSnapshot
  /** The first entry of type "init" carries the initial capital. */
  capitalLedger?: CapitalEntry[]
  savedAt?: number
}
