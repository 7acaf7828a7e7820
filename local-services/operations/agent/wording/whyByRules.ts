import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'

const NO_MODEL: Texts = {
  'zh-CN': '这里没有设置语言模型',
  'zh-TW': '這裡沒有設定語言模型',
  en: 'No language model is set here',
  ja: 'ここには言語モデルが設定されていないため',
  ko: '여기에는 언어 모델이 설정되어 있지 않아',
}

/** The user has chosen the rules, or they have taken over from a model that could not be reached. */
const MODEL_RESTS: Texts = {
  'zh-CN': '现在由内置规则回答',
  'zh-TW': '現在由內建規則回答',
  en: 'The built-in rules are answering',
  ja: '組み込みルールが回答しているため',
  ko: '지금은 기본 규칙이 답하고 있어',
}

/** Why an answer says less than a language model could. The sentences that begin with it go on with what it says. */
export function whyByRules({ hasModel, language }: Pick<Reading, 'hasModel' | 'language'>): string {
  return (hasModel ? MODEL_RESTS : NO_MODEL)[language]
}
