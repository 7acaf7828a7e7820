// What the buttons below an answer do, beside those that ask a question.
import { shapesOfLevels } from '#local-services/operations/agent/actions/shapesOfLevels.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { isKnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import { ladderLevelsOf } from '#packages/core/agent/ladderLevels.ts'
import type { Answerer } from './Answering.ts'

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

const NO_LEVEL: Texts = {
  'zh-CN': '那个回答里没有这个价位了。',
  'zh-TW': '那個回答裡沒有這個價位了。',
  en: 'That answer has no such level any more.',
  ja: 'その回答にこの価格はもうありません。',
  ko: '그 답변에는 이 가격대가 더 이상 없습니다.',
}

/** Answers the button below a structure analysis. The price is the one that it has found, whatever the button says. */
export const alertAtLevel: Answerer = async (answering) => {
  const { reading } = answering
  const { request } = reading
  const { evidenceId, levelRef } = request.directAction!
  const source = reading.sourceTurn()
  const evidence = source?.analysisEvidence?.filter(isKnownEvidence).find(({ id }) => id === evidenceId)
  const level = evidence?.kind === 'structure_analysis' ? evidence.levels[levelRef] : undefined
  if (evidence?.kind !== 'structure_analysis' || !level) return answering.say(NO_LEVEL)
  const { instrumentId, asOf } = evidence
  const instrument = answering.instrument(instrumentId)
  const isBackAdjusted = asOf.adjustment === 'hfq'
  // A payout since then has lowered what the share costs. A replay's adjusted prices are those of today already.
  const isOfToday = asOf.adjustment === 'qfq' && source?.context?.replayCutoffMs !== undefined
  const isStale = instrument && !isBackAdjusted && !isOfToday
  const scale = isStale ? reading.markets.loweredBetween(instrument, asOf.time - 1) : 1
  await answering.use('create_price_alert', {
    quote: request.question,
    instrumentId,
    price: level.price * scale,
    isBackAdjusted,
  })
}
