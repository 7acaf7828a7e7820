import type { Translate } from '#app/i18n/i18n.ts'
import type { ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'

export type AnswerNoteAction = 'rerun' | 'holdings' | 'consent'

export interface AnswerNoteItem {
  kind: 'text'
  text: string
  action?: AnswerNoteAction
}

/** Joins a note and the label of what can be done about it. */
const LABEL_MARK = '·'

/** The notes of an answer, each once. One that ends in the label of an action gets that action in its place. */
export function answerNotes({ notes }: Pick<ReviewRunAnswer, 'notes'>, t: Translate): AnswerNoteItem[] {
  const actions = new Map<string, AnswerNoteAction>([
    [t('aiCanvasShared.rerun.label'), 'rerun'],
    [t('aiCanvasHome.record.short'), 'holdings'],
    [t('aiCanvasResult.note.consent'), 'consent'],
  ])
  const found = new Map<string, AnswerNoteItem>()
  for (const note of notes) {
    const mark = note.lastIndexOf(LABEL_MARK)
    const action = mark < 0 ? undefined : actions.get(note.slice(mark + LABEL_MARK.length).trim())
    const text = (action ? note.slice(0, mark) : note).trim()
    if (text && !found.has(text)) found.set(text, { kind: 'text', text, ...(action && { action }) })
  }
  return [...found.values()]
}
