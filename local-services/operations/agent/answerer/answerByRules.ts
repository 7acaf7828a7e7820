import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import { TURN_PRESETS } from '#packages/core/agent/contract.ts'
import type { Answerer, Answering } from './Answering.ts'
import { carryOutCommands } from './commands.ts'
import { namesInQuestion, UNCLEAR } from './namesInQuestion.ts'
import { checkWatchlist } from './checkupTopic.ts'
import { tellScreened } from './screenTopic.ts'
import { analyzeStructure } from './structureTopic.ts'
import { tellDrawing } from './tellDrawing.ts'
import { comparisonTopic } from './instrumentTopics.ts'
import { isWholeAnswer, tellEntry } from './tellEntry.ts'
import { tellTraining } from './tellTraining.ts'
import type { AboutAll, AboutEach, AboutMarket, Topic } from './Topic.ts'
import { course, findTopic, TOPICS } from './topics.ts'
import { BEYOND_FIGURES, holdsAny } from './words.ts'

/** Of the scene "chart.drawing": how far the price is from the drawing. */
const DISTANCE_INTENT = 'distance'
const MAX_FOLLOW_UPS = AGENT_SCHEMA_LIMITS.Turn.followUps.maxItems
/** A longer list of instruments would not read as an answer any more. */
const MAX_INSTRUMENTS = 3
const MAX_COMPARED = 6
const MAX_PARTS = 4
/** A comma in a number has no space after it. */
const CLAUSE_END = /[;；。！？!?，\n]|[,.](?=\s)/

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

/** Answers without a model and without a network: a question's words lead to a topic, and templates tell its figures. */
export const answerByRules: Answerer = async (answering) => {
  const { request, language } = answering.reading
  const { mode, preset, structure, presetTarget, checkupGroupId } = request
  // Writing a script takes a model.
  if (mode !== 'auto') return answering.write(NO_MODEL[language])
  if (preset === TURN_PRESETS.checkup) return checkWatchlist(answering, checkupGroupId)
  if (preset === TURN_PRESETS.structure) return analyzeStructure(answering, presetTarget?.instrumentId, structure)
  if (request.screenSpec) return tellScreened(answering, request.screenSpec)
  const { data } = request.entry ?? {}
  if (data?.kind === 'training') return answering.write(tellTraining(data, language))
  const entry = data && tellEntry(data, language)
  if (entry) answering.write(`${entry}\n\n`)
  if (entry && isWholeAnswer(data)) return answering.write(NO_MODEL[language])
  if (data && request.entry?.intent === DISTANCE_INTENT && (await tellDrawing(answering, data))) return
  // A question that another screen has written names indicators and drawings, and asks for no change of them.
  const isPrepared = request.entry !== undefined && request.entry.intent !== 'custom'
  const question = entry || isPrepared ? request.question : await carryOutCommands(answering)
  if (question === '') return
  const parts = partsOf(question)
  let subject: Subject = { instrumentIds: [], isUnderstood: false }
  for (const [index, part] of parts.entries()) {
    answering.startParagraph()
    const { context } = request
    const chartIds = context ? [context.instrumentId] : []
    const earlierIds = subject.instrumentIds.length > 0 ? subject.instrumentIds : chartIds
    const next = await findSubject(answering, part, earlierIds)
    // "And how does it …" goes on about what was named before.
    if (next.instrumentIds.length > 0 || index === 0) subject = next
    if (next.isUnclear) {
      // Figures of the chart would look like an answer about the one that was meant.
      answering.write(UNCLEAR[language])
      if (parts.length === 1) return
      continue
    }
    const hasSubject = subject.instrumentIds.length > 0 || request.context !== null
    if (isAboutMarket(part.topic) || (part.topic && 'answerMarket' in part.topic && !hasSubject)) {
      await part.topic.answerMarket!(answering)
      continue
    }
    if (entry && !part.topic && subject.instrumentIds.length === 0) return answering.write(NO_MODEL[language])
    if (!hasSubject) {
      answering.write(NO_CHART[language])
      answering.followUps = EXAMPLE_SYMBOLS.map((symbol) => fillText(NAMED_EXAMPLE[language], { symbol }))
      return
    }
    await answerAbout(answering, part.topic ?? course, subject.instrumentIds, earlierIds)
  }

  const [{ topic }] = parts
  if ((!topic && !subject.isUnderstood) || holdsAny(question, BEYOND_FIGURES)) {
    answering.write(`\n\n${NO_MODEL[language]}`)
  }
  // These ask about the chart, so after an answer about something else they would mislead.
  if (answering.followUps.length === 0 && request.context && subject.instrumentIds.length === 0) {
    answering.followUps = examplesBeside(topic ?? course, language)
  }
}

interface QuestionPart {
  text: string
  topic: Topic | undefined
}

/** "How does … stand, how does it compare with …, and which industries gain?" asks three things. */
function partsOf(question: string): [QuestionPart, ...QuestionPart[]] {
  const parts: QuestionPart[] = []
  for (const text of question.split(CLAUSE_END).filter((clause) => clause.trim())) {
    const topic = findTopic(text)
    const last = parts.at(-1)
    // A clause that asks nothing by itself belongs to its neighbour, as in a list of names.
    if (last && (!topic || !last.topic || topic === last.topic)) {
      last.text += ` ${text}`
      last.topic ??= topic
    } else parts.push({ text, topic })
  }
  const [first, ...others] = parts
  // One thing may be asked in many clauses, and then their punctuation belongs to names and numbers.
  return first && others.length > 0
    ? [first, ...others.slice(0, MAX_PARTS - 1)]
    : [{ text: question, topic: findTopic(question) }]
}

interface Subject {
  /** What a part of the question names, by its mentions or in its words; nothing when it is about the chart. */
  instrumentIds: string[]
  /** Whether it says nothing more than that. */
  isUnderstood: boolean
  /** It names something, and nobody knows what. */
  isUnclear?: boolean
}

async function findSubject(
  answering: Answering,
  { text, topic }: QuestionPart,
  earlierIds: string[],
): Promise<Subject> {
  const { reading } = answering
  const { request, markets } = reading
  const { presetTarget, mentions = [] } = request
  if (isAboutMarket(topic)) return { instrumentIds: [], isUnderstood: true }
  const limit = topic && 'answerTogether' in topic ? MAX_COMPARED : MAX_INSTRUMENTS
  const { names, rest, isComparison } = namesInQuestion(text, markets.catalogue, await topic?.titles?.(reading))
  const isUnderstood = rest === ''
  const mentioned = mentions.filter(({ kind }) => kind === 'instrument').map(({ id }) => id)
  const chosen = presetTarget ? [presetTarget.instrumentId] : mentioned
  if (chosen.length > 0) return { instrumentIds: chosen.slice(0, limit), isUnderstood }
  const unclearBefore = answering.clarifications.length
  const found = names.length > 0 ? await answering.use('find_instruments', { names: names.slice(0, limit) }) : []
  const foundIds = (found ?? []).map(({ instrumentId }) => instrumentId)
  const isUnclear = foundIds.length === 0 && answering.clarifications.length > unclearBefore
  // "Whose P/E is lower, compared with …" names the other one alone. The topic of comparisons knows that by itself.
  const isAboutOther = isComparison && foundIds.length === 1 && topic !== comparisonTopic
  const instrumentIds = isAboutOther ? [...new Set([...earlierIds, ...foundIds])] : foundIds
  return { instrumentIds, isUnderstood, isUnclear }
}

async function answerAbout(
  answering: Answering,
  topic: Topic & (AboutEach | AboutAll),
  instrumentIds: string[],
  earlierIds: string[],
): Promise<void> {
  if ('answerTogether' in topic) {
    return topic.answerTogether(answering, instrumentIds.length > 0 ? instrumentIds : earlierIds, earlierIds)
  }
  if (instrumentIds.length === 0) return topic.answer(answering, undefined)
  for (const [index, instrumentId] of instrumentIds.entries()) {
    if (index > 0) answering.write('\n\n')
    await topic.answer(answering, instrumentId)
  }
}

/** About nothing else, whatever instrument stands beside the question. */
function isAboutMarket(topic: Topic | undefined): topic is Extract<Topic, AboutMarket> {
  return topic !== undefined && !('answer' in topic || 'answerTogether' in topic)
}

/** The topics that follow in the table, so that going on from answer to answer leads through all of them. */
function examplesBeside(answered: Topic, language: Language): string[] {
  const next = TOPICS.indexOf(answered) + 1
  return [...TOPICS.slice(next), ...TOPICS.slice(0, next - 1)]
    .map(({ example }) => example[language])
    .slice(0, MAX_FOLLOW_UPS)
}
