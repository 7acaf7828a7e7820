import type { Translate } from '#app/i18n/i18n.ts'
import type { AnswerBlock } from '#packages/core/agent/blocks/AnswerBlock.ts'

/** What the service says about a block's data, such as "Showing 30 of 49 rows". */
export function serverNoteTexts({ serverNotes = [] }: Pick<AnswerBlock, 'serverNotes'>, t: Translate): string[] {
  return serverNotes.map(({ code, rowsShown: shown = 0, rowsTotal: total = 0 }) =>
    t(`chartAgent.answerBlocks.notes.${code}`, { shown, total }),
  )
}
