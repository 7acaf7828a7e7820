import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Answerer, Answering } from './Answering.ts'
import { namesInQuestion } from './namesInQuestion.ts'
import { tellEntry } from './tellEntry.ts'
import { course, findTopic, TOPICS, type Topic } from './topics.ts'
import { BEYOND_FIGURES, holdsAny } from './words.ts'

const MAX_FOLLOW_UPS = AGENT_SCHEMA_LIMITS.Turn.followUps.maxItems
/** A longer list of instruments would not read as an answer any more. */
const MAX_INSTRUMENTS = 3

const NO_MODEL: Texts = {
  'zh-CN': '这里没有设置语言模型，所以只能回答图表上的数字。',
  'zh-TW': '這裡沒有設定語言模型，所以只能回答圖表上的數字。',
  en: 'No language model is set here, so only the figures can be told.',
  ja: 'ここには言語モデルが設定されていないため、チャートの数字だけをお答えします。',
  ko: '여기에는 언어 모델이 설정되어 있지 않아 차트의 수치만 답할 수 있습니다.',
}

const NO_CHART: Texts = {
  'zh-CN': '这个提问没有附带图表。打开一张图表，或者说出标的的代码。',
  'zh-TW': '這個提問沒有附帶圖表。開啟一張圖表，或者說出標的的代碼。',
  en: 'No chart came with this question. Open one, or name an instrument by its symbol.',
  ja: 'この質問にはチャートが添えられていません。チャートを開くか、銘柄コードを入力してください。',
  ko: '이 질문에는 차트가 없습니다. 차트를 열거나 종목 코드를 입력하세요.',
}

/** The symbols are of instruments that every catalogue holds. */
const NAMED_EXAMPLE: Texts = {
  'zh-CN': '{symbol} 走势如何？',
  'zh-TW': '{symbol} 走勢如何？',
  en: 'How does {symbol} stand?',
  ja: '{symbol}の推移はどうですか？',
  ko: '{symbol} 흐름은 어때요?',
}
const EXAMPLE_SYMBOLS = ['600519.SH', 'AAPL', 'BTC/USDT']

/** The page adds each unclear name with those that it could mean. */
const UNCLEAR: Texts = {
  'zh-CN': '还不清楚问的是哪个标的。',
  'zh-TW': '還不清楚問的是哪個標的。',
  en: 'It is not clear which instrument this is about.',
  ja: 'どの銘柄についての質問かがわかりません。',
  ko: '어느 종목에 대한 질문인지 분명하지 않습니다.',
}

/** Answers without a model and without a network: a question's words lead to a topic, and templates tell its figures. */
export const answerByRules: Answerer = async (answering) => {
  const { request, language } = answering.reading
  const topic = findTopic(request.question)
  const entry = request.entry?.data && tellEntry(request.entry.data, language)
  if (entry) {
    answering.hasOthersWords = true
    answering.write(`${entry}\n\n`)
  }
  const { instrumentIds, isUnderstood } = await findInstrumentIds(answering)
  if (instrumentIds.length === 0 && answering.clarifications.length > 0) {
    // Figures of the chart would look like an answer about the one that was meant.
    return answering.write(UNCLEAR[language])
  }
  if (entry && !topic && instrumentIds.length === 0) return answering.write(NO_MODEL[language])
  if (instrumentIds.length === 0 && !request.context) {
    answering.write(NO_CHART[language])
    answering.followUps = EXAMPLE_SYMBOLS.map((symbol) => fillText(NAMED_EXAMPLE[language], { symbol }))
    return
  }

  await answerEach(answering, topic ?? course, instrumentIds)
  if ((!topic && !isUnderstood) || holdsAny(request.question, BEYOND_FIGURES)) {
    answering.write(`\n\n${NO_MODEL[language]}`)
  }
  // These ask about the chart, so after an answer about something else they would mislead.
  if (instrumentIds.length === 0) answering.followUps = examplesBeside(topic ?? course, language)
}

/**
 * What the question names, by its mentions or in its words; nothing when it is about the chart. `isUnderstood` tells
 * whether it says nothing more than that.
 */
async function findInstrumentIds(answering: Answering): Promise<{ instrumentIds: string[]; isUnderstood: boolean }> {
  const { request, markets } = answering.reading
  const { presetTarget, mentions = [], question } = request
  const { names, rest } = namesInQuestion(question, markets.catalogue)
  const isUnderstood = rest === ''
  const mentioned = mentions.filter(({ kind }) => kind === 'instrument').map(({ id }) => id)
  const chosen = presetTarget ? [presetTarget.instrumentId] : mentioned
  if (chosen.length > 0) return { instrumentIds: chosen.slice(0, MAX_INSTRUMENTS), isUnderstood }
  const instruments =
    names.length > 0 ? await answering.use('find_instruments', { names: names.slice(0, MAX_INSTRUMENTS) }) : []
  return { instrumentIds: (instruments ?? []).map(({ instrumentId }) => instrumentId), isUnderstood }
}

async function answerEach(answering: Answering, topic: Topic, instrumentIds: string[]): Promise<void> {
  if (instrumentIds.length === 0) return topic.answer(answering, undefined)
  for (const [index, instrumentId] of instrumentIds.entries()) {
    if (index > 0) answering.write('\n\n')
    await topic.answer(answering, instrumentId)
  }
}

function examplesBeside(answered: Topic, language: Language): string[] {
  return TOPICS.filter((topic) => topic !== answered)
    .map(({ example }) => example[language])
    .slice(0, MAX_FOLLOW_UPS)
}
