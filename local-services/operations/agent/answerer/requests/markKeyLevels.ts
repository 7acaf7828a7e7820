/*
 * Puts the key levels of an earlier answer on the chart. The turn from `sourceTurn` is reduced to
 * one list of levels, which is turned into shapes for a single `draw_on_chart` call. An empty list
 * ends in a sentence in the user's language, and nothing is drawn.
 */
import { shapesOfLevels } from '#local-services/operations/agent/actions/shapesOfLevels.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { isKnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import type { KeyLevel, Turn } from '#packages/core/agent/Turn.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'

const NO_LEVELS: Texts = {
  'zh-CN': '这个回答没有关键价位。',
  'zh-TW': '這個回答沒有關鍵價位。',
  en: 'That answer names no key levels.',
  ja: 'その回答には節目となる価格がありません。',
  ko: '그 답변에는 주요 가격대가 없습니다.',
}

/** Draws the levels of the answer whose button was pressed. */
export const markKeyLevels: Answerer = async (answering) => {
  const { reading } = answering
  const levels = levelsOf(reading.sourceTurn())
  if (levels.length === 0) return answering.say(NO_LEVELS)
  await answering.use('draw_on_chart', { shapes: shapesOfLevels(levels) })
}

/** A structure analysis shows its own levels in place of the answer's. */
function levelsOf({ analysisEvidence = [], answerSections, context }: Partial<Turn> = {}): KeyLevel[] {
  const structure = analysisEvidence.filter(isKnownEvidence).find((item) => {
    return item.kind === 'structure_analysis' && item.instrumentId === context?.instrumentId
  })
  // The kind is tested again because `find` doesn't narrow the type. A matching analysis without
  // levels still wins, so the answer's own levels don't step in.
  if (structure?.kind !== 'structure_analysis') return answerSections?.keyLevels ?? []
  const { id, levels } = structure
  return levels.map(({ price, kind, sources }) => ({ price, kind, label: sources.join(' · '), evidenceIds: [id] }))
}
