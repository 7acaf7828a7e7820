import type { Translate } from '#app/i18n/i18n.ts'
import { blockName } from '#features/review/canvas/blockTexts.ts'
import type { ReviewCanvasRun, ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'

export interface ComposedPage {
  sections: { answer: ReviewRunAnswer; names: string[] }[]
  /** How many prompts the page answers. */
  covered: number
  /** What each filtering prompt did, in a line. */
  filterLines: string[]
}

/** The page that several prompts share. Null when each of them has an answer of its own. */
export function composeRunSections(
  { layout, blocks, answers }: Pick<ReviewCanvasRun, 'layout' | 'blocks' | 'answers'>,
  t: Translate,
): ComposedPage | null {
  if (layout !== 'composed') return null
  const names = new Map(blocks.filter(({ kind }) => kind === 'prompt').map((block) => [block.uid, blockName(t, block)]))
  const written = answers.filter(({ mode }) => mode !== 'filter')
  const promptsOf = ({ covers, uid }: ReviewRunAnswer) => (covers?.length ? covers : [uid])
  return {
    sections: written.map((answer) => {
      const answered = promptsOf(answer).flatMap((uid) => names.get(uid) ?? [])
      // Its title says it already.
      return { answer, names: answered.length === 1 && answered[0] === answer.title ? [] : answered }
    }),
    covered: new Set(written.flatMap(promptsOf)).size,
    filterLines: answers.filter(({ mode }) => mode === 'filter').flatMap((answer) => filterLine(answer, t) ?? []),
  }
}

function filterLine({ notes, kept, picks, removed }: ReviewRunAnswer, t: Translate): string | undefined {
  const note = notes.map((text) => text.trim()).find(Boolean)
  const n = kept ?? picks?.length
  if (note || n === undefined || removed === null) return note
  return t('aiCanvasResult.page.composedFilter', { from: n + removed, n })
}
