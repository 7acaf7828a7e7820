// What is done with a language model's answer when it has written the last of it.
import type { Answering, AnswerWords } from '#local-services/operations/agent/answerer/Answering.ts'
import { asksForNewScript } from '#local-services/operations/agent/answerer/member/scriptCommand.ts'
import type { ToolName } from '#local-services/operations/agent/tools/agentTools.ts'
import { listText } from '#local-services/operations/agent/wording/figures.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import type { CallRunner } from './callTools.ts'
import type { ReadFigures } from './facts/figures.ts'
import { holdToFacts } from './facts/holdToFacts.ts'
import { remarkOnUnread } from './facts/unreadFigures.ts'
import type { ModelReply } from './server/ModelServer.ts'
import type { UserRequests } from './UserRequests.ts'

/** A long text that somebody has pasted may hold many sentences that sound like requests. */
const MAX_NAMED_REQUESTS = 3
const MAX_REQUEST_LENGTH = 100

const UNSETTLED: Texts = {
  'zh-CN': '没有为此做任何改动：{requests}',
  'zh-TW': '沒有為此做任何變更：{requests}',
  en: 'Nothing was changed for: {requests}',
  ja: '次の依頼では何も変更されていません：{requests}',
  ko: '다음 요청에 대해서는 변경된 것이 없습니다: {requests}',
}

const CUT_OFF: Texts = {
  'zh-CN': '回答不完整：语言模型没有写完',
  'zh-TW': '回答不完整：語言模型沒有寫完',
  en: 'The answer is incomplete: the language model broke off',
  ja: '回答は途中までです：言語モデルの出力が途切れました',
  ko: '답변이 완전하지 않습니다: 언어 모델의 응답이 중간에 끊겼습니다',
}

const TOO_LONG: Texts = {
  'zh-CN': '回答不完整：已达到长度上限',
  'zh-TW': '回答不完整：已達到長度上限',
  en: 'The answer is incomplete: it had reached its greatest length',
  ja: '回答は途中までです：長さの上限に達しました',
  ko: '답변이 완전하지 않습니다: 길이 제한에 도달했습니다',
}

/** A script between fences, with the declaration that makes it one. */
const SCRIPT =
  /^[ \t]*```[^\n]*\n((?:(?!^[ \t]*```)[^])*?^(?:indicator|strategy|study|library)\s*\((?:(?!^[ \t]*```)[^])*?)^[ \t]*```[ \t]*$/m
const WRITE_SCRIPT = 'write_pine_script' satisfies ToolName

interface Finishing {
  runner: CallRunner
  /** Undefined for an answer outside any conversation, which changes nothing. */
  requests: UserRequests | undefined
}

export async function finishAnswer(
  answering: Answering,
  reply: ModelReply,
  { runner, requests }: Finishing,
): Promise<void> {
  const { unknowns, proposals, steps, reading } = answering
  const { question, responseLanguage, mode } = reading.request
  const asksForScript = requests && asksForNewScript(readableQuestion(question, responseLanguage))
  if ((mode.startsWith('pine_') || asksForScript) && !answering.draft) await takeScript(answering, runner)
  answering.writeBlocks()
  // Some models end after a tool call, or after their reasoning, without a word. What they have done speaks for itself.
  const hasActed = proposals.length > 0 || answering.draft !== undefined
  if (!answering.text.trim() && !hasActed) throw new Failure('CHART_AGENT_RETRY_NEW_KEY', { reason: 'empty_answer' })
  if (reply.isCutOff) unknowns.push(CUT_OFF[reading.language])
  if (reply.isStopped) unknowns.push(TOO_LONG[reading.language])
  const unsettled = requests?.unsettled(proposals, steps, MAX_NAMED_REQUESTS) ?? []
  if (unsettled.length > 0) unknowns.push(remarkOnUnsettled(unsettled, reading.language))
}

/** The user has asked for a script, and only the tool gives it the card that checks, runs and saves it. */
async function takeScript(answering: Answering, runner: CallRunner): Promise<void> {
  const { text } = answering
  const [written = '', code] = SCRIPT.exec(text) ?? []
  if (!code) return
  await runner.run({ name: WRITE_SCRIPT, arguments: JSON.stringify({ code }) })
  if (answering.draft) answering.write(text.replace(written, () => '').trim(), { replaces: true })
}

/** A model may say that it has done what it never called a tool for, and somebody would rely on that. */
function remarkOnUnsettled(unsettled: readonly string[], language: Language): string {
  const requests = unsettled.map((text) => cutText(text, MAX_REQUEST_LENGTH))
  return fillText(UNSETTLED[language], { requests: listText(requests, language) })
}

/** Also runs when the user has stopped the answer: what is kept of it has its sources all the same. */
export function holdAnswer(answering: Answering, read: ReadFigures): AnswerWords {
  const { request, language } = answering.reading
  const hasPictures = Boolean(request.attachments?.length)
  const { text, unfounded } = holdToFacts(answering.text, read, request.question, request.indicators)
  // These stand below the answer, without references.
  const { risks = [], keyLevels = [] } = answering.sections ?? {}
  for (const part of [...risks, ...keyLevels.map(({ label }) => label)]) {
    unfounded.push(...holdToFacts(part, read, request.question, request.indicators).unfounded)
  }
  if (unfounded.length === 0) return { text, unknowns: answering.unknowns }
  return { text, unknowns: [...answering.unknowns, remarkOnUnread(unfounded, { language, hasPictures })] }
}
