import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'

/** What the host of an answer's block lets the reader do with it. Without a member, the block doesn't offer it. */
export interface AnswerBlockActions {
  openInstrument?: (instrumentId: string, name: string) => void
  /** Why an instrument can't be opened now. */
  instrumentDisabledReason?: (instrumentId: string) => string | undefined
  openSource?: (evidenceId: string) => void
  copy?: (text: string) => void
  exportCsv?: (block: AnswerBlock) => void
}
