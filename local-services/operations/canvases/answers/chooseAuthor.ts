import { text, type Language } from '#local-services/operations/api/languages.ts'
import type { Agent } from '#local-services/operations/agent/Agent.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { BUILT_IN_MODEL_ID } from '#packages/core/agent/contract.ts'
import { RULES, type PromptAuthor } from './answerPrompts.ts'

/** Each ends in the label of the button that the page puts in its place. */
export const NO_CONSENT = text(
  '语言模型在另一台机器上，你还没有同意把问题发过去，所以由内置规则回答 · 允许使用模型',
  '語言模型在另一台機器上，你還沒有同意把問題傳過去，所以由內建規則回答 · 允許使用模型',
  'The language model runs on another machine, and you have not agreed to send questions there. The built-in rules have answered. · Allow the model',
  '言語モデルは別のマシンにあり、質問の送信にまだ同意していないため、内蔵ルールが回答しました · モデルの使用を許可',
  '언어 모델이 다른 컴퓨터에 있고 질문 전송에 아직 동의하지 않아 내장 규칙이 답했습니다 · 모델 사용 허용',
)

/** The model that answers the user's questions about charts answers here too, under the same conditions. */
export async function chooseAuthor(agent: Agent, docs: Documents, language: Language): Promise<PromptAuthor> {
  const modelId = agent.models.choose(docs, undefined)
  if (modelId === BUILT_IN_MODEL_ID) return RULES
  if (agent.consent.isMissing(docs)) return { ...RULES, note: NO_CONSENT[language] }
  const { modelAuthor } = await import('./modelAuthor.ts')
  return modelAuthor(agent, modelId)
}
