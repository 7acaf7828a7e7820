// Searches the stocks of a market by the conditions of a question.
import type { ToolArguments } from '#local-services/operations/agent/tools/agentTools.ts'
import { plainText } from '#local-services/operations/agent/wording/plainText.ts'
import { fillText, type Texts } from '#local-services/operations/api/languages.ts'
import { sayingOf } from '#local-services/operations/canvases/sentences/vocabulary.ts'
import { isKnownEvidence } from '#packages/core/agent/evidence/analysisEvidence.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import {
  isScreenLeaf,
  membersOf,
  type ScreenLeaf,
  type ScreenMarket,
  type ScreenNode,
  type ScreenSpec,
} from '#packages/core/screen/ScreenSpec.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import {
  marketNamedIn,
  withoutMarketName,
} from '#local-services/operations/agent/answerer/question/names/namedMarkets.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { tellLeftOut } from '#local-services/operations/agent/answerer/QuestionDetails.ts'
import { readStockConditions, tellSearch, withoutAsking, type StockConditions } from './stockConditions.ts'

const FOUND: Texts = {
  'zh-CN': '{date}，{searched} 只股票中有 {matched} 只符合条件 {ref}。',
  'zh-TW': '{date}，{searched} 檔股票中有 {matched} 檔符合條件 {ref}。',
  en: 'On {date}, {matched} of {searched} stocks meet the conditions {ref}.',
  ja: '{date}、{searched}銘柄のうち{matched}銘柄が条件に合います {ref}。',
  ko: '{date} 기준 {searched}개 종목 중 {matched}개가 조건에 맞습니다 {ref}.',
}

const OFF_IN_REPLAY: Texts = {
  'zh-CN': '回放和训练期间不能选股。',
  'zh-TW': '回放與訓練期間不能選股。',
  en: 'Searching is off during replay and training.',
  ja: 'リプレイとトレーニングの間は検索できません。',
  ko: '리플레이와 트레이닝 중에는 검색할 수 없습니다.',
}

/** So that the reader can check what was understood. */
const SEARCHED: Texts = {
  'zh-CN': '查找条件：{conditions}。',
  'zh-TW': '尋找條件：{conditions}。',
  en: 'Conditions: {conditions}.',
  ja: '条件：{conditions}。',
  ko: '조건: {conditions}.',
}

/**
 * Whether they ask for more than the stocks of a board, or those at the limit up, which have topics of their own. A board of
 * the exchange has none.
 */
export function isSearch({ where, universe, unmatched }: StockConditions): boolean {
  if (!where) return true
  const [only, ...others] = leavesOf(where)
  if (others.length > 0 || universe || !only || isFigure(only)) return true
  return unmatched.length === 0 && only.field === 'board'
}

/** False when the question has no conditions of its own. The other topics about stocks then answer it. */
export async function searchStocks(answering: Answering, market: ScreenMarket): Promise<boolean> {
  const { question, reading } = answering
  const asked = readStockConditions(withoutMarketName(question), { market, language: reading.language })
  if (!asked || !isSearch(asked) || !(asked.where || asked.universe)) return false
  await tellFound(answering, { market, ...asked })
  return true
}

/**
 * The search of the last answer, when the question has conditions to add to it, as "Which of them rose today?" has. The
 * words of the question before may lack some, since conditions can also be chosen.
 */
export function earlierSearch(answering: Answering): ScreenSpec | undefined {
  const { analysisEvidence = [] } = answering.reading.earlierTurns().at(-1) ?? {}
  const [spec] = analysisEvidence
    .filter(isKnownEvidence)
    .flatMap((one) => (one.kind === 'reference' && one.screen ? one.screen.spec : []))
  return spec && readAdded(answering, spec)?.where ? spec : undefined
}

/** Searches by chosen conditions, and by those that the question adds to them. */
export async function searchChosen(answering: Answering, spec: ScreenSpec): Promise<void> {
  const asked = readAdded(answering, spec)
  if (!asked?.where && !asked?.universe) {
    const said = withoutAsking(inMarket(answering.question, spec))
    if (sayingOf(said)) writeLeftOut(answering, [said])
    return tellScreened(answering, spec)
  }
  // Of "the ten largest of them", the list begins with the largest.
  const both = asked.first ? [asked.where, spec.where] : [spec.where, asked.where]
  const members = both.flatMap((where) => (where && 'all' in where ? where.all : (where ?? [])))
  const universe = asked.universe || spec.universe ? { ...spec.universe, ...asked.universe } : undefined
  await tellFound(answering, { ...spec, ...asked, universe, where: { all: members } })
}

function readAdded({ question, reading }: Answering, spec: ScreenSpec): StockConditions | undefined {
  const { market = OWN_MARKET } = spec
  return readStockConditions(inMarket(question, spec), { market, language: reading.language })
}

/** The question without the name of the market that is searched. Another one's can't be taken into account. */
function inMarket(question: string, { market = OWN_MARKET }: ScreenSpec): string {
  return marketNamedIn(question) === market ? withoutMarketName(question) : question
}

export async function tellFound(
  answering: Answering,
  { unmatched, ...spec }: ScreenSpec & Omit<StockConditions, 'where'>,
): Promise<void> {
  const { language } = answering.reading
  answering.write(`${fillText(SEARCHED[language], { conditions: tellSearch(spec, language) })}\n`)
  if (unmatched.length > 0) writeLeftOut(answering, unmatched)
  await tellScreened(answering, spec)
}

export function writeLeftOut(answering: Answering, unmatched: string[]): void {
  answering.write(
    `${tellLeftOut(
      unmatched.map((part) => plainText(answering.asWritten(part))),
      answering.reading.language,
    )}\n`,
  )
}

export function leavesOf(node: ScreenNode): ScreenLeaf[] {
  return isScreenLeaf(node) ? [node] : (membersOf(node) ?? []).flatMap(leavesOf)
}

function isFigure({ field, op, value }: ScreenLeaf): boolean {
  const isName = Array.isArray(value) && value.some((one) => typeof one === 'string')
  return !isName && !(field === 'limitUpDays' && op === '>=' && value === 1)
}

export function screenArguments({
  market,
  universe,
  where,
  first,
}: ScreenSpec & Pick<StockConditions, 'first'>): ToolArguments<'screen_stocks'> {
  return { market, ...(universe && { universe: { ...universe } }), where, first }
}

async function tellScreened(answering: Answering, spec: ScreenSpec & Pick<StockConditions, 'first'>): Promise<void> {
  const { request } = answering.reading
  if (request.context?.replayCutoffMs !== undefined) return answering.say(OFF_IN_REPLAY)
  const found = await answering.use('screen_stocks', screenArguments(spec))
  if (!found) return tellUnreadable(answering)
  const { tradeDate: date, searched, matched, evidenceId } = found
  answering.say(FOUND, { date, searched, matched, ref: `[${evidenceId}]` })
  answering.writeBlocks()
}
