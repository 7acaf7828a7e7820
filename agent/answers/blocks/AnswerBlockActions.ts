import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'

/**
 * What the host of an answer's block lets the reader do with it, and how it shows some blocks. Without a member, the
 * block doesn't offer it.
 */
export interface AnswerBlockActions {
  openInstrument?: (instrumentId: string, name: string) => void
  /** Names the action of opening an instrument. */
  openLabel?: (name: string) => string
  /** Why an instrument can't be opened now. */
  instrumentDisabledReason?: (instrumentId: string) => string | undefined
  openSource?: (evidenceId: string) => void
  copy?: (text: string, block: AnswerBlock) => void
  exportCsv?: (block: AnswerBlock) => void
  /** What a table shows for an instrument, in place of its code. */
  symbolOf?: (instrumentId: string) => string | undefined
  /** Whether a row is about the instrument that the host shows. */
  isSelected?: (instrumentId: string) => boolean
  /** A table shows its instruments under their names, and not in a column of their own. */
  mergeInstrumentColumn?: boolean
  horizontalBars?: boolean
  /** The host shows the instrument itself, so its candles need no name and no sources. */
  quietKline?: boolean
}
