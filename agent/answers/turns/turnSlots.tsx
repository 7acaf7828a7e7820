import { AiMarkdown } from '#app/kit/markdown/AiMarkdown.tsx'
import { KEY_LEVELS_SLOT } from '#agent/registry/answerSections.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import type { ReactNode } from 'react'

const BLOCK_SLOT_PREFIX = 'block:'

/** What the slots of an answer's text hold. A marker whose part has not arrived yet is hidden. */
export function turnSlots(blocks: ReadonlyMap<string, AnswerBlock>, keyLevels: ReactNode = null) {
  return (slotId: string): ReactNode => {
    if (slotId === KEY_LEVELS_SLOT) return keyLevels
    if (!slotId.startsWith(BLOCK_SLOT_PREFIX)) return undefined
    const block = blocks.get(slotId.slice(BLOCK_SLOT_PREFIX.length))
    return block ? <AiMarkdown content={block.fallbackText} /> : null
  }
}
