import type { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'

type Limits = typeof AGENT_SCHEMA_LIMITS

/** A table, a chart or another rich part of an answer. */
export interface AnswerBlock {
  /** "b1" to "b6". */
  id: string
  /** "[[block:<id>]]", the marker that gives the block its place in the answer's text. */
  slot: string
  blockType: Limits['AnswerBlock']['blockType']['enum'][number]
  title?: string
  note?: string
  sources: AnswerBlockSource[]
  serverNotes?: AnswerBlockNote[]
  exportable: boolean
  /** Shown in place of a surface that the page can't draw. */
  fallbackText: string
  /** An `AnswerSurface`, which nobody has checked yet. */
  a2ui: Record<string, unknown>
}

export interface AnswerBlockSource {
  evidenceId: string
  label: string
  source: string
  retrievedAt: string
  asOf?: string
}

export interface AnswerBlockNote {
  code: Limits['AnswerBlockNote']['code']['enum'][number]
  rowsShown?: number
  rowsTotal?: number
}
