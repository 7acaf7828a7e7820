/*
 * Reads the blocks of a turn without relying on their declared type: valid ones pass unchanged,
 * faulty ones shrink to their text or are dropped. The limit on their number applies after that,
 * so dropped blocks take up no places.
 */
import {
  blockSlotOf,
  isValidAnswerBlock,
  isValidFallbackText,
  type AnswerBlock,
} from '#packages/core/agent/blocks/AnswerBlock.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'

const BLOCK = AGENT_SCHEMA_LIMITS.AnswerBlock

/** The blocks of an answer. Of a faulty one its text is kept, if it has a place in the answer. */
export function answerBlocksOf({ answerBlocks }: Turn): AnswerBlock[] {
  const blocks: unknown[] = Array.isArray(answerBlocks) ? answerBlocks : []
  return blocks
    .flatMap((block) => (isValidAnswerBlock(block) ? block : (degradedBlock(block) ?? [])))
    .slice(0, AGENT_SCHEMA_LIMITS.Turn.answerBlocks.maxItems)
}

/**
 * Needs an id that fits the pattern and a valid text. The remaining fields get fixed values, with
 * `a2ui` and `sources` left empty.
 */
function degradedBlock(block: unknown): AnswerBlock | undefined {
  if (!isRecord(block)) return undefined
  const { id, fallbackText } = block as Partial<Record<keyof AnswerBlock, unknown>>
  if (typeof id !== 'string' || !new RegExp(BLOCK.id.pattern).test(id)) return undefined
  if (!isValidFallbackText(fallbackText)) return undefined
  return { id, slot: blockSlotOf(id), blockType: 'table', sources: [], exportable: false, fallbackText, a2ui: {} }
}
