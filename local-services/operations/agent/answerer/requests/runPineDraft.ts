/*
 * Starts the drafted script through a tool call, or replies with a localized message when the
 * reading yields no draft.
 */
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'

const NO_SCRIPT: Texts = {
  'zh-CN': '那个回答里没有脚本。',
  'zh-TW': '那個回答裡沒有腳本。',
  en: 'That answer has no script.',
  ja: 'その回答にはスクリプトがありません。',
  ko: '그 답변에는 스크립트가 없습니다.',
}

/** Runs the script of the answer whose button was pressed. */
export const runPineDraft: Answerer = async (answering) => {
  // The draft is only tested for presence; the tool call carries the target, not the script.
  const { reading } = answering
  const { request } = reading
  if (!reading.draft()) return answering.say(NO_SCRIPT)
  await answering.use('run_pine_draft', { target: request.pineRunTarget })
}
