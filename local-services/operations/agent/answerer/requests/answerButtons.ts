// What the buttons below an answer do, beside those that ask a question.
import { shapesOfLevels } from '#local-services/operations/agent/actions/shapesOfLevels.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { ladderLevelsOf } from '#packages/core/agent/ladderLevels.ts'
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
  const source = reading.sourceTurn()
  const levels = source ? ladderLevelsOf(source) : []
  if (levels.length === 0) return answering.say(NO_LEVELS)
  await answering.use('draw_on_chart', { shapes: shapesOfLevels(levels) })
}

const NO_SCRIPT: Texts = {
  'zh-CN': '那个回答里没有脚本。',
  'zh-TW': '那個回答裡沒有腳本。',
  en: 'That answer has no script.',
  ja: 'その回答にはスクリプトがありません。',
  ko: '그 답변에는 스크립트가 없습니다.',
}

/** Runs the script of the answer whose button was pressed. */
export const runPineDraft: Answerer = async (answering) => {
  const { reading } = answering
  const { request } = reading
  if (!reading.draft()) return answering.say(NO_SCRIPT)
  await answering.use('run_pine_draft', { target: request.pineRunTarget })
}
