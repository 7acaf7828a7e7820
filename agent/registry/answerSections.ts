// What the page reads out of an answer: its key levels and sections, its text, and how fresh its data is.
import { t } from '#app/i18n/i18n.ts'
import { formatShortDateTimeInZone } from '#app/i18n/time/zoneTexts.ts'
import { agentDateText, agentDisplayTimeZone, chartDayZone, withTimeZoneLabel } from '#agent/asking/data/agentTimes.ts'
import { collectEvidenceInstruments } from '#packages/core/agent/checkKeyLevelSources.ts'
import { DELAYED_QUALITY } from '#packages/core/agent/contract.ts'
import { LATEST_CLOSE_LABELS } from '#packages/core/agent/latestClose.ts'
import type { AnswerFact, AnswerSections, KeyLevel, MarketDataEvidence, Turn } from '#packages/core/agent/Turn.ts'
import { instrumentOfId } from '#packages/core/instruments/instrumentOfId.ts'
import { tradingScheduleOf } from '#packages/core/markets/sessions/TradingSchedule.ts'
import { isDatedTimeframe } from '#packages/core/markets/timeframes/isDatedTimeframe.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { isOneOf } from '#packages/core/records/readFields.ts'
import { analysisEvidenceOf } from './chartAgentRegistry.ts'

/** The slot in the composed text where the ladder of key levels stands. */
export const KEY_LEVELS_SLOT = 'key-levels'

const MAX = { conclusion: 4000, levelLabel: 120, text: 2000, source: 300, keyLevels: 12, items: 20 }
/** In the order in which they are read. */
const LEVEL_KINDS = ['resistance', 'support', 'other'] as const
const SOURCE_TYPES = ['inference', 'measurement', undefined]
const CLOSE_LABELS = Object.values(LATEST_CLOSE_LABELS) as string[]
const STRUCTURED_TEXT = /^#{1,3}\s/m

/** In the order in which they are tried, on the source's name in lower case. */
const SOURCE_LABELS: [pattern: RegExp, key: string][] = [
  [/\/v5\/k\/quotes(?!:snapshot)/, 'chartAgent.marketData.source.quotes'],
  [/\/v5\/k\/resonance/, 'chartAgent.marketData.source.resonance'],
  [/rank read model/, 'chartAgent.marketData.source.rank'],
  [/quotes:snapshot/, 'chartAgent.evidence.source.market'],
  [/\/v5\/k\/reference|fund:v1|referencebff/, 'chartAgent.marketData.source.reference'],
  [/web.?search|brave.*search|tavily|网页检索/, 'chartAgent.evidence.source.web'],
  [/news|资讯|快讯/, 'chartAgent.evidence.source.news'],
  [/fundamental|financial|fina_indicator|财务/, 'chartAgent.evidence.source.financial'],
  [/\/k\/|行情|snapshot/, 'chartAgent.evidence.source.market'],
]

/** The answer's sections without their faulty items, or nothing when they say nothing. */
export function extractAnswerSections({ answerSections }: Turn): AnswerSections | undefined {
  if (!isRecord(answerSections)) return undefined
  const { conclusion, keyLevels, basis, risks, sources } = answerSections
  if (![keyLevels, basis, risks, sources].every(Array.isArray)) return undefined
  const sections: AnswerSections = {
    conclusion: isTextUpTo(conclusion, MAX.conclusion) ? conclusion : '',
    keyLevels: keyLevels.filter(isKeyLevel).slice(0, MAX.keyLevels),
    basis: basis.filter((item) => isTextUpTo(item?.text, MAX.text) && isIdList(item.evidenceIds)).slice(0, MAX.items),
    risks: risks.filter((risk) => isTextUpTo(risk, MAX.text)).slice(0, MAX.items),
    sources: sources.filter((source) => isTextUpTo(source, MAX.source)).slice(0, MAX.items),
  }
  const says = [sections.conclusion, ...sections.keyLevels, ...sections.basis, ...sections.risks]
  return says.some(Boolean) ? sections : undefined
}

/**
 * The last price of the instrument whose key levels the answer lists: that of the analysis which has found the levels, else
 * the first one that the answer names. Undefined where it lists several's.
 */
export function latestCloseFromFacts(turn: Turn): number | undefined {
  const { context, researchResults = [], answer } = turn
  const instruments = collectEvidenceInstruments(turn)
  const levels = extractAnswerSections(turn)?.keyLevels ?? []
  const citedIds = levels.flatMap(({ evidenceIds }) => evidenceIds)
  const cited = new Set(citedIds.flatMap((id) => instruments.get(id) ?? []))
  if (cited.size > 1) return undefined
  const [subject = context?.instrumentId] = cited
  const own = researchResults.filter(({ target }) => !subject || target.instrumentId === subject)
  const isOfChart = !context || subject === context.instrumentId
  const analyses = analysisEvidenceOf(turn).filter(({ id }) => citedIds.includes(id))
  const candidates = [
    ...analyses.flatMap((item) => ('facts' in item ? item.facts : [])),
    ...factsOf(own),
    ...(isOfChart ? [...answer.facts, ...factsOf(researchResults)] : []),
  ]
  return candidates
    .filter(({ label }) => CLOSE_LABELS.includes(label))
    .map(({ value }) => Number.parseFloat(value.replaceAll(/[,，\s]/g, '')))
    .find((price) => price > 0)
}

export interface KeyLevelGroup {
  kind: KeyLevel['kind']
  label: string
  /** The distance is in percent of the reference price, and absent without one. */
  levels: (KeyLevel & { distancePct?: number })[]
}

/** Resistances, supports and the rest, each with the level first that price would meet first. */
export function groupKeyLevels(levels: readonly KeyLevel[], referencePrice?: number): KeyLevelGroup[] {
  return LEVEL_KINDS.flatMap((kind) => {
    const own = levels
      .filter((level) => level.kind === kind)
      .map((level) => {
        const distancePct = referencePrice ? ((level.price - referencePrice) / referencePrice) * 100 : undefined
        return distancePct === undefined ? level : { ...level, distancePct }
      })
    const sign = kind === 'support' ? -1 : 1
    const rank = ({ price, distancePct }: KeyLevelGroup['levels'][number]) =>
      distancePct === undefined ? sign * price : Math.abs(distancePct)
    own.sort((a, b) => rank(a) - rank(b))
    return own.length > 0 ? { kind, label: t(`chartAgent.answer.level.${kind}`), levels: own } : []
  })
}

/**
 * The answer as one markdown text. The ladder of key levels and the reasons follow what the answer says itself. A text
 * with headings of its own has given its reasons already.
 */
export function composeAnswerText({ answer: { interpretation } }: Turn, sections: AnswerSections | undefined): string {
  if (!sections) return interpretation
  const ladder = sections.keyLevels.length > 0 && `[[${KEY_LEVELS_SLOT}]]`
  if (STRUCTURED_TEXT.test(interpretation)) return [interpretation, ladder].filter(Boolean).join('\n\n')
  const lead = interpretation.trim() || sections.conclusion || ''
  const reasons = sections.basis.map(({ text }) => text.trim()).filter((text) => text && !lead.includes(text))
  const basis = [`### ${t('chartAgent.answer.basis')}`, ...reasons.map((text) => `- ${text}`)].join('\n')
  return [lead, ladder, reasons.length > 0 && basis].filter(Boolean).join('\n\n')
}

export function evidenceSourceLabel(source: string): string {
  const name = source.toLowerCase()
  return t(SOURCE_LABELS.find(([pattern]) => pattern.test(name))?.[1] ?? 'chartAgent.evidence.source.data')
}

/** The bars that an answer rests on. */
export function marketEvidenceOf({ evidence, researchResults = [] }: Turn): MarketDataEvidence[] {
  const items = [evidence, ...researchResults.map((result) => result.evidence)].filter(isMarketEvidence)
  return [...new Map(items.map((item) => [item.id, item])).values()]
}

function otherEvidenceOf(turn: Turn) {
  return [...(turn.datasetEvidence ?? []), ...(turn.webEvidence ?? []), ...analysisEvidenceOf(turn)]
}

/** Whether there is evidence beside the answer. A structure analysis stands in the answer itself. */
export function hasEvidenceToOpen(turn: Turn): boolean {
  const others = otherEvidenceOf(turn).filter((item) => !('kind' in item && item.kind === 'structure_analysis'))
  const { researchResults = [], clientResearch = [] } = turn
  return [...marketEvidenceOf(turn), ...others, ...researchResults, ...clientResearch].length > 0
}

/** Where the answer's data comes from, each source once. Empty for an answer without data. */
export function sourceLabelsOf(turn: Turn): string[] {
  const evidence = [...marketEvidenceOf(turn), ...otherEvidenceOf(turn)]
  const labels = evidence.map(({ source }) => evidenceSourceLabel(source))
  if (turn.clientResearch?.length) labels.push(t('chartAgent.clientResearch.title'))
  return [...new Set(labels)]
}

export interface AnswerAsOf {
  asOf: string
  sources: string[]
  delayed: boolean
  /** The data ends before the last session, so nothing of it could be late. */
  isPast: boolean
}

/** Up to when the answer's data reaches. Nothing for an answer without data. */
export function answerAsOf(turn: Turn): AnswerAsOf | undefined {
  const { datasetEvidence = [], webEvidence = [] } = turn
  const market = marketEvidenceOf(turn)
  const others = otherEvidenceOf(turn)
  const latest = latestBars(market)
  const asOf =
    (latest && barsAsOf(latest, turn)) ?? datasetAsOf(datasetEvidence) ?? retrievedAsOf([...market, ...webEvidence])
  if (!asOf) return undefined
  return {
    asOf,
    sources: sourceLabelsOf(turn),
    isPast: latest !== undefined && endsBeforeLastSession(latest, Date.parse(turn.createdAt)),
    delayed: [...market, ...others].some(
      (item) => item.quality === DELAYED_QUALITY || ('readiness' in item && item.readiness === DELAYED_QUALITY),
    ),
  }
}

function latestBars(market: readonly MarketDataEvidence[]): MarketDataEvidence | undefined {
  const withBars = market.filter(({ barCount, latestBarMs }) => barCount > 0 && latestBarMs > 0)
  return withBars.toSorted((a, b) => b.latestBarMs - a.latestBarMs)[0]
}

function endsBeforeLastSession({ instrumentId, latestBarMs }: MarketDataEvidence, askedMs: number): boolean {
  const schedule = tradingScheduleOf(instrumentOfId(instrumentId))
  return schedule.tradingDayOf(latestBarMs - 1) < schedule.lastOpenedDay(askedMs)
}

function barsAsOf(latest: MarketDataEvidence, { researchResults = [] }: Turn): string {
  if (isDatedTimeframe(latest.interval)) {
    const target = researchResults.find(({ evidence }) => evidence?.id === latest.id)?.target
    // A day ends at the midnight that begins the next one, by the clock of its market.
    return agentDateText(latest.latestBarMs - 1, target?.timezone || chartDayZone(latest.instrumentId))
  }
  return clockText(latest.latestBarMs)
}

function datasetAsOf(datasets: readonly { cutoffDate: string }[]): string | undefined {
  const dates = datasets.map(({ cutoffDate }) => cutoffDate).filter((date) => /^\d{8}$/.test(date))
  return dates
    .toSorted()
    .at(-1)
    ?.replace(/(\d{4})(\d{2})/, '$1-$2-')
}

function retrievedAsOf(evidence: readonly { retrievedAt: string }[]): string | undefined {
  const times = evidence.map(({ retrievedAt }) => Date.parse(retrievedAt)).filter((time) => !Number.isNaN(time))
  return times.length > 0 ? clockText(Math.max(...times)) : undefined
}

function clockText(timeMs: number): string {
  return withTimeZoneLabel(formatShortDateTimeInZone(timeMs, agentDisplayTimeZone()))
}

function factsOf(results: readonly { facts: AnswerFact[] }[]): AnswerFact[] {
  return results.flatMap(({ facts }) => facts)
}

function isMarketEvidence(value: Partial<MarketDataEvidence> | undefined): value is MarketDataEvidence {
  return typeof value?.id === 'string' && typeof value.source === 'string'
}

function isKeyLevel(value: unknown): value is KeyLevel {
  if (!isRecord(value)) return false
  const { price, label, kind, evidenceIds, sourceType } = value as Partial<Record<keyof KeyLevel, unknown>>
  return (
    isFiniteNumber(price) &&
    price > 0 &&
    isTextUpTo(label, MAX.levelLabel) &&
    isOneOf(kind, LEVEL_KINDS) &&
    isIdList(evidenceIds) &&
    isOneOf(sourceType, SOURCE_TYPES)
  )
}

function isIdList(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((id) => typeof id === 'string')
}

function isTextUpTo(value: unknown, maxLength: number): value is string {
  return typeof value === 'string' && value.length <= maxLength
}
