// Questions about how several timeframes of an instrument stand together.
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { ToolArguments } from '#local-services/operations/agent/tools/agentTools.ts'
import type { StructureReading } from '#local-services/operations/agent/tools/analyzeStructure.ts'
import { timeframeName } from '#local-services/operations/agent/wording/barNames.ts'
import { listText, nameIn, priceText } from '#local-services/operations/agent/wording/figures.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import type { TrendDirection } from '#packages/core/agent/evidence/instrumentEvidence.ts'
import { isBarInterval, type BarInterval } from '#packages/core/wire/bars.ts'
import { STRUCTURE_INTERVALS, type StructureAnalysisV2 } from '#packages/core/agent/evidence/structureEvidence.ts'
import type { StructureChoice } from '#packages/core/agent/TurnRequest.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { tellState } from '#local-services/operations/agent/answerer/instrument/instrumentState.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { withHistory } from '#local-services/operations/agent/answerer/suits.ts'
import { joinSentences } from '#local-services/operations/agent/answerer/instrument/tellSummary.ts'
import { timeframesIn } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

/**
 * tellTrend looks up a direction here without a fallback, so each value of TrendDirection needs an
 * entry, `unknown` included: a list may mix it with known directions.
 */
const DIRECTIONS = {
  up: { 'zh-CN': '向上', 'zh-TW': '向上', en: 'up', ja: '上向き', ko: '상승' },
  down: { 'zh-CN': '向下', 'zh-TW': '向下', en: 'down', ja: '下向き', ko: '하락' },
  sideways: { 'zh-CN': '震荡', 'zh-TW': '震盪', en: 'sideways', ja: '横ばい', ko: '횡보' },
  unknown: { 'zh-CN': '不明', 'zh-TW': '不明', en: 'unknown', ja: '不明', ko: '알 수 없음' },
} satisfies Record<string, Texts>

/**
 * Used both for the plain comparison of timeframes and as the first sentence of a structure
 * analysis, so a change of wording shows in both.
 */
const TRENDS: Texts = {
  'zh-CN': '{name}各周期的方向：{list} {ref}。',
  'zh-TW': '{name}各週期的方向：{list} {ref}。',
  en: '{name} by timeframe: {list} {ref}.',
  ja: '{name}の時間足ごとの方向は、{list}です {ref}。',
  ko: '{name} 종목의 주기별 방향: {list} {ref}.',
}

const STRENGTH: Texts = {
  'zh-CN': '{timeframe}强度 {score}（满分 100，50 为中性）。',
  'zh-TW': '{timeframe}強度 {score}（滿分 100，50 為中性）。',
  en: '{timeframe} strength is {score} of 100, where 50 is neutral.',
  ja: '{timeframe}の強さは100点中{score}点です（50が中立）。',
  ko: '{timeframe} 강도는 100점 만점에 {score}점입니다(50이 중립).',
}

const LEVELS: Texts = {
  'zh-CN': '最近的关键位：{list}。',
  'zh-TW': '最近的關鍵價位：{list}。',
  en: 'Nearest levels: {list}.',
  ja: '直近の節目は、{list}です。',
  ko: '가장 가까운 가격대: {list}.',
}

/** "从15分到月线", "not only the daily, the others too" */
const MORE_THAN_NAMED = /其[他它]|别的|从.*到|他の|から.*まで|다른|부터|\bothers?\b|\bfrom\b.*\bto\b/i

export const timeframesTopic: Topic = {
  suits: withHistory,
  example: {
    'zh-CN': '各周期的方向一致吗？',
    'zh-TW': '各週期的方向一致嗎？',
    en: 'Do the timeframes agree?',
    ja: '各時間足の方向は揃っていますか？',
    ko: '주기별 방향이 일치하나요?',
  },
  async answer(answering, instrumentId) {
    const { language } = answering.reading
    // Both details are taken without using their values, because this topic reads the timeframes
    // from the question itself: it may name more than these two hold.
    answering.details.take('timeframe', 'otherTimeframe')
    // Dates are cut out first, so that their words can't be read as timeframes.
    const asked = withoutDates(answering.question)
    // A question that names two timeframes gets those two. One that asks for a span, such as "from
    // the 15-minute to the monthly", names only its ends, so the list is emptied and the tool
    // chooses. Names that aren't bar intervals are dropped.
    const named = MORE_THAN_NAMED.test(asked) ? [] : timeframesIn(asked).filter(isBarInterval)
    // Spreading `false` adds no key. The tool thus gets either a filled list or no `timeframes` at
    // all, and never an empty list.
    const found = await answering.use('read_timeframes', {
      instrumentId,
      ...(named.length > 0 && { timeframes: named }),
    })
    if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
    const state = stateInPlaceOf(
      found.timeframes.map(({ trend }) => trend),
      found.instrument,
      answering.reading,
    )
    if (state) return answering.write(state)
    // One reference stands for the whole list, that of the first timeframe, so the reading must
    // hold at least one.
    answering.say(TRENDS, {
      name: nameIn(found.instrument, language),
      list: listText(
        found.timeframes.map(({ interval, trend }) => tellTrend(interval, trend, language)),
        language,
      ),
      ref: `[${found.timeframes[0]!.evidenceId}]`,
    })
    answering.writeBlocks()
  },
}

export const structureTopic: Topic = {
  suits: withHistory,
  example: {
    'zh-CN': '分析这张图表的结构',
    'zh-TW': '分析這張圖表的結構',
    en: 'Analyze the structure of this chart',
    ja: 'このチャートの構造を分析して',
    ko: '이 차트의 구조를 분석해 줘',
  },
  answer(answering, instrumentId) {
    const timeframe = answering.details.takeTimeframe()
    // A named timeframe becomes a choice of one that is also the primary. Without it the choice is
    // undefined, and structureArguments leaves both keys out.
    return analyzeStructure(answering, instrumentId, timeframe && { selected: [timeframe], primary: timeframe })
  },
}

/** Without a choice, the tool takes the chart's timeframe and its neighbours. */
export function structureArguments(
  instrumentId: string | undefined,
  choice: StructureChoice | undefined,
): ToolArguments<'analyze_structure'> {
  // Filtering the constant instead of the choice gives the timeframes in its fixed order, without
  // duplicates and without intervals that the analysis doesn't take.
  const timeframes = STRUCTURE_INTERVALS.filter((interval) => choice?.selected.includes(interval))
  // The primary is looked up among the timeframes that were kept. If only the daily is selected
  // and the weekly is primary, the daily goes to the tool and no primary does.
  const primary = timeframes.find((interval) => interval === choice?.primary)
  return { instrumentId, ...(timeframes.length > 0 && { timeframes }), ...(primary && { primary }) }
}

export async function analyzeStructure(
  answering: Answering,
  instrumentId: string | undefined,
  choice?: StructureChoice,
): Promise<void> {
  const { language } = answering.reading
  const found = await answering.use('analyze_structure', structureArguments(instrumentId, choice))
  if (!found) return tellUnreadable(answering, answering.instrument(instrumentId))
  const state = stateInPlaceOf(
    found.evidence.timeframes.map(({ direction }) => direction),
    found.series.instrument,
    answering.reading,
  )
  // The listing state replaces the whole text, with its strength and nearest levels, and not just
  // the directions.
  answering.write(state ?? tellStructure(found, language))
  // An undefined id stands for the instrument of the chart. Levels of a named instrument are told
  // in the text but not added, since its prices may have nothing to do with the chart. This step
  // doesn't depend on which text was written above.
  if (instrumentId === undefined) answering.addLevels(tellKeyLevels(found.evidence, language))
  answering.writeBlocks()
}

/** A share in its first days has bars, but no trend yet. When it was listed says more than an "unknown" for each timeframe. */
function stateInPlaceOf(
  trends: readonly TrendDirection[],
  instrument: Instrument,
  reading: Reading,
): string | undefined {
  // A single known direction is enough for undefined, and the callers then tell the usual text:
  // "unknown, unknown, up" is still listed by timeframe. An empty list passes `every` as well.
  return trends.every((trend) => trend === 'unknown') ? tellState(instrument, reading) : undefined
}

function tellTrend(interval: BarInterval, trend: TrendDirection, language: Language): string {
  const timeframe = timeframeName(interval, language)
  // The English name is lowered because it stands inside a sentence, after a colon or a comma.
  return `${language === 'en' ? timeframe.toLowerCase() : timeframe} ${DIRECTIONS[trend][language]}`
}

function tellStructure({ evidence, series: { instrument } }: StructureReading, language: Language): string {
  const { timeframes, strength, levels, timeframeSet, id } = evidence
  const trends = timeframes.map(({ interval, direction }) => tellTrend(interval, direction, language))
  // Gives at most two entries, resistance before support. A kind without levels returns an empty
  // array, which flatMap drops.
  const nearest = (['resistance', 'support'] as const).flatMap((kind) => {
    // Distances are compared without their sign, since a level can lie on either side of the
    // price. Of supports at -4 and -1.5 percent, the one at -1.5 is told.
    const level = levels
      .filter((one) => one.kind === kind)
      .toSorted((a, b) => Math.abs(a.distancePct) - Math.abs(b.distancePct))[0]
    return level ? `${term(kind, language)} ${priceText(instrument, level.price)}` : []
  })
  const list = listText(trends, language)
  // The strength is told for the primary timeframe alone, so the sentence has to name it.
  const timeframe = timeframeName(timeframeSet.primary, language)
  // An empty string takes the place of a sentence that has no figures, so the order of the three
  // stays fixed.
  return joinSentences(
    [
      fillText(TRENDS[language], { name: nameIn(instrument, language), list, ref: `[${id}]` }),
      strength ? fillText(STRENGTH[language], { timeframe, score: strength.score }) : '',
      nearest.length > 0 ? fillText(LEVELS[language], { list: listText(nearest, language) }) : '',
    ],
    language,
  )
}

/**
 * Takes over all levels of the analysis, while the text names only the nearest of each kind. Each
 * is labelled with its sources and carries the id of the analysis, which ties it to its evidence.
 */
function tellKeyLevels({ levels, id }: StructureAnalysisV2, language: Language) {
  return levels.map(({ kind, price, sources }) => ({
    price,
    label: joinList(sources, language),
    kind,
    evidenceIds: [id],
    sourceType: 'measurement' as const,
  }))
}
