import type { ReactNode } from 'react'
import type { AnswerBlockActions } from '#agent/answers/blocks/AnswerBlockActions.ts'
import { AnswerBlockView } from '#agent/answers/blocks/AnswerBlockView.tsx'
import { KEY_LEVELS_SLOT } from '#agent/registry/answerSections.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'

const BLOCK_SLOT_PREFIX = 'block:'

interface SlotOptions {
  keyLevels?: ReactNode
  actions?: AnswerBlockActions
}

/** What the slots of an answer's text hold. A marker whose part has not arrived yet is hidden. */
export function turnSlots(blocks: ReadonlyMap<string, AnswerBlock>, { keyLevels = null, actions }: SlotOptions = {}) {
  // A growing text asks for its slots in every frame, and gets the same elements as long as the blocks are the same.
  const views = new Map(
    [...blocks].map(([id, block]) => [id, <AnswerBlockView key={id} block={block} {...(actions && { actions })} />]),
  )
  return (slotId: string): ReactNode => {
    if (slotId === KEY_LEVELS_SLOT) return keyLevels
    if (!slotId.startsWith(BLOCK_SLOT_PREFIX)) return undefined
    return views.get(slotId.slice(BLOCK_SLOT_PREFIX.length)) ?? null
  }
}
