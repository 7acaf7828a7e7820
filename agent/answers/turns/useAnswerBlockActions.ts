/*
 * Builds the actions that an answer's blocks call: opening an instrument or a source, copying a
 * table and saving it as CSV. Copying and saving take their titles and dates from the same helpers
 * in `turnTexts.ts`, so both describe a block alike. The object is memoised and changes only with
 * the turn, the callbacks, the reason or the language.
 */
import { useMemo } from 'react'
import type { AnswerBlockActions } from '#agent/answers/blocks/AnswerBlockActions.ts'
import { serverNoteTexts } from '#agent/answers/blocks/serverNoteTexts.ts'
import { useInstrumentDisabledReason } from '#agent/answers/useInstrumentDisabledReason.ts'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { saveFile } from '#app/platform/saveFile.ts'
import { resolveAndOpenStock } from '#market-data/instruments/resolveAndOpenStock.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { toCsv } from '#packages/core/records/toCsv.ts'
import { answerBlockToTable } from './answerBlockToTable.ts'
import { blockAsOf, copiedBlock, copiedTitle } from './turnTexts.ts'

/** Characters that no file system minds are kept, whatever the script. */
const NOT_IN_FILE_NAMES = /[^\p{L}\p{N}]+/gu

/** What the agent's panel offers on the blocks of an answer. */
export function useAnswerBlockActions(
  turn: Turn,
  copy: (text: string) => void,
  openSource: (evidenceId: string) => void,
): AnswerBlockActions {
  const { locale } = useI18n()
  const reason = useInstrumentDisabledReason()
  return useMemo(
    () => ({
      // One reason holds for all instruments, so the id is not looked at.
      instrumentDisabledReason: () => reason,
      openInstrument(instrumentId) {
        if (!reason) resolveAndOpenStock({ displaySymbol: '', market: '', instrumentId })
      },
      openSource,
      copy: (text, block) => copy(copiedBlock(turn, text, block)),
      exportCsv: (block) => saveBlock(block, turn),
    }),
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- The texts are those of the language.
    [turn, copy, openSource, reason, locale],
  )
}

function saveBlock(block: AnswerBlock, turn: Turn): void {
  const { header, rows } = answerBlockToTable(block)
  const sources = block.sources.map(({ label }) => label).join(t('configUi.common.listSeparator'))
  const asOf = blockAsOf(turn, block)
  const notes = [
    copiedTitle(turn, block),
    ...serverNoteTexts(block, t),
    block.note,
    t('chartAgent.answerBlocks.csv.source', { sources }),
    asOf && t('chartAgent.answerBlocks.csv.asOf', { asOf }),
  ]
  // The empty row sets the notes apart from the data. Each note is a row of one cell, and missing
  // ones are dropped.
  const text = toCsv([header, ...rows, [], ...notes.filter(Boolean).map((note) => [note])])
  // A run of other characters becomes one hyphen: `RSI · 14` gives `RSI-14`.
  const name = (block.title ?? block.sources[0]?.label ?? block.id).replaceAll(NOT_IN_FILE_NAMES, '-')
  saveFile(new Blob([text], { type: 'text/csv;charset=utf-8' }), `${name}.csv`)
}
