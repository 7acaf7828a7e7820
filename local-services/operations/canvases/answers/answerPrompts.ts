/*
 * Turns a prompt block into its answer and the positions of the stocks that remain after it. An
 * author, either a model or the built-in rules, supplies the content, and promptAnswerer adds the
 * title, the origin, the layout and the author's note. A block in answer mode passes on all
 * entering stocks, while a filter passes on those it chose. The layout depends on how many
 * questions there are, so all blocks must be known before the first is answered.
 */
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { findOfficialPrompt } from '#local-services/operations/canvases/library/officialPrompts.ts'
import { text, type Language } from '#local-services/operations/api/languages.ts'
import type { AnswerPrompt } from '#local-services/operations/canvases/runs/runBlocks.ts'
import { promptModeOf, promptNameOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ReviewRunAnswer } from '#packages/core/canvas/ReviewCanvas.ts'
import { answerByRules } from './answerByRules.ts'
import type { Asking } from './Asking.ts'
import { filterByRules, type Kept } from './filterByRules.ts'
import type { Section } from './Section.ts'

/** Who answers the prompts of a run: a language model, or the built-in rules. */
export interface PromptAuthor {
  isModel: boolean
  answer: (block: CanvasBlock, asking: Asking) => Promise<Section & Partial<Pick<ReviewRunAnswer, 'views'>>>
  filter: (block: CanvasBlock, asking: Asking) => Promise<Kept>
  /** What the user should know about this choice. */
  note?: string
}

export const RULES: PromptAuthor = {
  isModel: false,
  answer: ({ prompt }, asking) => answerByRules(prompt, asking),
  filter: ({ prompt }, asking) => filterByRules(prompt, asking),
}

const QUESTION = text('我的问题', '我的問題', 'My question', '自分の質問', '내 질문')
const CHOICE = text('AI 筛选', 'AI 篩選', 'Chosen by a prompt', 'プロンプトによる選別', '프롬프트로 선별')

/** Gives each answer its place in the result. Several answers make one page, with a slide for each. */
export function promptAnswerer(blocks: readonly CanvasBlock[], author: PromptAuthor): AnswerPrompt {
  const questions = blocks.filter((block) => block.kind === 'prompt' && promptModeOf(block) === 'answer')
  return async (block, asking) => {
    const { language, entering } = asking
    const notes = author.note ? [author.note] : []
    const head = {
      uid: block.uid,
      title: titleOf(block, language),
      by: findOfficialPrompt(block.prompt) ? ('platform' as const) : ('member' as const),
      isByModel: author.isModel,
      covers: null,
    }
    if (promptModeOf(block) === 'answer') {
      const section = await author.answer(block, asking)
      // A single question stays a plain section. With several, the first is the hero and the
      // others are text. The first is found by identity, so block must be the same object as in
      // blocks.
      const layout = questions.length < 2 ? null : block === questions[0] ? 'hero' : 'text'
      // The order matters: section replaces the empty views if the author gave some, and the
      // paragraphs and notes after it replace those of the section.
      const answer: ReviewRunAnswer = {
        ...head,
        mode: 'answer',
        layout,
        picks: null,
        kept: null,
        removed: null,
        views: [],
        ...section,
        // A plain section shows no headline of its own.
        paragraphs: layout || !section.headline ? section.paragraphs : [section.headline, ...section.paragraphs],
        notes: [...section.notes, ...notes],
      }
      return { answer, kept: entering }
    }
    const { stocks, notes: own } = await author.filter(block, asking)
    // Of 12 entering stocks with 5 chosen, kept is 5 and removed is 7.
    const answer: ReviewRunAnswer = {
      ...head,
      mode: 'filter',
      layout: null,
      headline: null,
      paragraphs: [],
      table: null,
      views: [],
      notes: [...own, ...notes],
      picks: stocks.map(({ index, reason }) => {
        const { instrument } = asking.day.table.stocks[index]!
        return { name: nameIn(instrument, language), symbol: instrument.displaySymbol, reason }
      }),
      kept: stocks.length,
      removed: entering.length - stocks.length,
    }
    // Here kept is the list of positions, unlike the count of the same name in the answer.
    return { answer, kept: stocks.map(({ index }) => index) }
  }
}

function titleOf(block: CanvasBlock, language: Language): string {
  const official = findOfficialPrompt(block.prompt)
  const usual = official?.name[language] ?? (promptModeOf(block) === 'filter' ? CHOICE : QUESTION)[language]
  // The block's own name comes first, then that of the official prompt, then a general title for
  // the mode.
  return promptNameOf(block) || usual
}
