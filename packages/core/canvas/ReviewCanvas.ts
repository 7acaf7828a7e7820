// The records of the canvas service. Every text that it writes is in the language of the request.
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import type { CanvasBlock, CanvasDraft, CanvasKind, PromptMode } from './CanvasBlock.ts'
import type { ConditionGroup, FieldRef } from './conditions.ts'
import type { NamedValue } from './FieldCatalog.ts'

export interface ReviewCanvas extends CanvasDraft {
  id: string
  /** Grows with every stored change. */
  version: number
  /** What is still missing before each block can do its work. */
  problems: CanvasProblem[]
  /** The preset it was made from. */
  presetId: string | null
  lastRun: (ReviewRunSummary & { stepsTotal: number; stepsDone: number }) | null
}

export interface CanvasProblem {
  uid: string
  code: CanvasProblemCode
  /** One line for the user. */
  text: string
}

export type CanvasProblemCode =
  | 'sourceMissing'
  | 'promptBlank'
  | 'shotBlank'
  | 'sectorMissing'
  | 'groupGone'
  | 'sortMissing'
  | 'unknownField'
  | 'atLeast'
  | 'tooMany'
  | 'tooDeep'
  | 'columns'
  | 'gate'

/** What canvases can be made of, on this machine and for this user. */
export interface ReviewCanvasLibrary {
  presets: { id: string; name: string }[]
  limits: { blocks: number; prompts: number; promptRunes: number }
  sectors: NamedValue[]
  kinds: Record<CanvasKind, BlockDefinition>
  /** The texts that the built-in rules can answer, those of the starters among them. */
  officialPrompts: string[]
  slowModels: string[]
  modelInstead: string | null
}

export interface BlockDefinition {
  params: ParamDefinition[]
  /** For prompts. */
  prompt?: { starters: PromptStarter[]; maxLength: number }
}

/** "g" of a group, "s" of a sector, "by" and "keep" of a sort. */
export interface ParamDefinition {
  key: string
  options: NamedValue[]
  min?: number
  max?: number
}

export interface PromptStarter {
  id: string
  name: string
  text: string
  mode: PromptMode
}

export type RunStatus = 'running' | 'done' | 'failed'

export interface ReviewRunSummary {
  id: string
  status: RunStatus
  /** The trading day whose figures it read, YYYY-MM-DD. */
  date: string
  /** ISO 8601. */
  startedAt: string
  finishedAt: string | null
  headline: string | null
}

export interface ReviewCanvasRun extends ReviewRunSummary {
  /** Of the canvas. */
  version: number
  /**
   * Which close the figures are of: the one before, since a day's data is complete only at 19:30; that of an earlier
   * day, as on a Sunday; or null for the day of the run itself.
   */
  session: 'prevClose' | 'closedDay' | null
  /** One for each block, in their order. */
  steps: ReviewRunStep[]
  answers: ReviewRunAnswer[]
  /** The stocks that are left at the end. */
  list: ReviewRunList | null
  /** As they were run. */
  blocks: CanvasBlock[]
  /** "composed" when the answers make one page together. */
  layout: 'composed' | null
  failure: { message: string } | null
  disclaimer: string
}

export interface ReviewRunStep {
  uid: string
  status: 'pending' | 'running' | 'done' | 'skipped' | 'failed'
  /** How many stocks entered and left. */
  in: number | null
  out: number | null
  note: string | null
}

export interface ReviewRunAnswer {
  uid: string
  title: string
  /** "platform" for an official text as it stands. */
  by: 'member' | 'platform'
  /** False when the built-in rules have answered. Absent in runs of earlier versions, which didn't tell. */
  isByModel?: boolean | undefined
  mode: PromptMode
  /** Null for a plain section, else a slide. */
  layout: 'hero' | 'split' | 'grid' | 'text' | null
  headline: ReviewRichText | null
  paragraphs: ReviewRichText[]
  table: { columns: string[]; rows: { cells: (ReviewRichText | null)[] }[] } | null
  views: ReviewRunView[]
  notes: string[]
  /** What a filter has kept. */
  picks: { name: string; symbol: string; reason: string | null }[] | null
  kept: number | null
  removed: number | null
  /** The prompt blocks that this section answers. Only its own when null. */
  covers: string[] | null
}

export interface ReviewRunView {
  slot: 'kpi' | 'side' | 'main'
  block: AnswerBlock
}

/** "{0}" stands for the first fact. A brace of the text itself is doubled. */
export interface ReviewRichText {
  text: string
  facts: ReviewFact[]
}

/** A figure that can be looked up. */
export interface ReviewFact {
  text: string
  /** To sort by. */
  value: number | string | null
  /** Where it was read. */
  source: string | null
  tone: 'up' | 'down' | null
}

export interface ReviewRunList {
  items: { name: string; symbol: string; held: boolean; cells: Record<string, ReviewRichText | null> }[]
  columns: { key: string; label: string; align: 'left' | 'right' }[]
  /** How many of them the list carries. */
  listed: number
  total: number
}

/** The counts of a filter. Null for what can't be counted. */
export interface ConditionSample {
  in: number | null
  out: number | null
  conds: SampleCond[]
  distributions: FieldDistribution[]
}

export interface SampleCond {
  /** Of a condition, a group or a gate's condition. */
  id: string
  status: 'ok' | 'per_symbol' | 'runtime_only' | 'pending' | 'disabled' | 'unavailable'
  /** How many pass this one by itself. */
  alone: number | null
  /** How many pass it together with those before it. */
  cumulative: number | null
  /** How many have no value for it. */
  missing: number
  note: string
}

export interface FieldDistribution {
  field: FieldRef
  p10: number | null
  p50: number | null
  p90: number | null
  unit: string
}

/** A sentence turned into conditions. */
export interface CompiledFilter {
  root: ConditionGroup
  /** The parts of the sentence that no field matches. */
  unmatched: string[]
  note?: string
}

/** An answer of the agent turned into a canvas. */
export interface TurnDraft extends CanvasDraft {
  /** What a canvas can't do. */
  unable: { text: string }[]
}
