import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import {
  choiceOf,
  isFlag,
  isText,
  itemsOf,
  optionalOf,
  recordOf,
  textOf,
  wholeOf,
  type Guarded,
} from '#packages/core/records/guards.ts'

const { AnswerBlock: BLOCK, AnswerBlockSource: SOURCE, AnswerBlockNote: NOTE } = AGENT_SCHEMA_LIMITS

export type AnswerBlockSource = Guarded<typeof isSource>
const isSource = recordOf({
  evidenceId: textOf(SOURCE.evidenceId),
  label: textOf(SOURCE.label),
  source: textOf(SOURCE.source),
  retrievedAt: isText,
  asOf: optionalOf(textOf(SOURCE.asOf)),
})

export type AnswerBlockNote = Guarded<typeof isNote>
const isNote = recordOf({
  code: choiceOf(NOTE.code),
  rowsShown: optionalOf(wholeOf({ minimum: 0 })),
  rowsTotal: optionalOf(wholeOf({ minimum: 0 })),
})

/** A text that may stand in for a block that the page can't show. */
export const isValidFallbackText = textOf(BLOCK.fallbackText)

/** A table, a chart or another rich part of an answer. */
export type AnswerBlock = Guarded<typeof hasBlockFields>
const hasBlockFields = recordOf({
  /** "b1" to "b6". */
  id: textOf(BLOCK.id),
  /** The marker that gives the block its place in the answer's text, from `blockSlotOf`. */
  slot: isText,
  blockType: choiceOf(BLOCK.blockType),
  title: optionalOf(textOf(BLOCK.title)),
  note: optionalOf(textOf(BLOCK.note)),
  sources: itemsOf(isSource, BLOCK.sources),
  serverNotes: optionalOf(itemsOf(isNote, BLOCK.serverNotes)),
  exportable: isFlag,
  fallbackText: isValidFallbackText,
  /** An `AnswerSurface`. It is checked when it is drawn, by `parseAnswerSurface`. */
  a2ui: isPlainRecord,
})

export function isValidAnswerBlock(block: unknown): block is AnswerBlock {
  return hasBlockFields(block) && block.slot === blockSlotOf(block.id)
}

export function blockSlotOf(id: string): string {
  return `[[block:${id}]]`
}
