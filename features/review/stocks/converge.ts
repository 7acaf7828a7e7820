// How the many stocks of an evening become the few to follow tomorrow.
import type { ConvergeFacts, FilterFacts, Fundamentals } from '#features/review/data/convergeFacts.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ConvergeRules } from '#packages/core/review/records/ReviewPreferences.ts'
import { activeWatchItems, reviewSymbolKey, type WatchItem } from '#packages/core/review/records/watchItems.ts'

const LIMITED_FIGURES = [
  { fail: 'pe', figure: 'peTtm', max: 'peMax', mustBePositive: true },
  { fail: 'pb', figure: 'pb', max: 'pbMax', mustBePositive: true },
  { fail: 'turnoverRate', figure: 'turnoverRate', max: 'turnoverRateMax', mustBePositive: false },
  { fail: 'volumeRatio', figure: 'volumeRatio', max: 'volumeRatioMax', mustBePositive: false },
] as const

export type FundamentalFail = (typeof LIMITED_FIGURES)[number]['fail']
type Limits = Pick<ConvergeRules, (typeof LIMITED_FIGURES)[number]['max']>

/** What a stock's rank rests on. */
export interface ConvergeMetrics {
  /** As the item writes it, in upper case. */
  symbol: string
  /** Votes for the direction that the user looks for, less those against it. */
  resonanceScore: number | null
  limitUp: boolean
  onDragon: boolean
  moneyflowWan: number | null
  fundamentalFails: FundamentalFail[]
  score: number
}

/** "unknown" stands for a rule whose figure nobody knows. */
export type ConvergeFilterResult = 'match' | 'unknown' | 'excluded'

type ListingBoard = 'bse' | 'star' | 'chinext' | 'shMain' | 'szMain'

const BOARDS_IN_SCOPE: Record<Exclude<ConvergeRules['boardScope'], 'all'>, readonly ListingBoard[]> = {
  sh: ['shMain', 'star'],
  sz: ['szMain', 'chinext'],
  shMain: ['shMain'],
  szMain: ['szMain'],
  star: ['star'],
  chinext: ['chinext'],
  bse: ['bse'],
}

const WAN_PER_YI = 10_000
const DATE_DIGITS = 8
const MAX_INDUSTRIES = 6

/** A group of rules that is switched off shows nothing and counts for nothing. */
export function buildConvergeMetrics(
  items: readonly WatchItem[],
  facts: ConvergeFacts,
  rules: ConvergeRules,
  direction: 'long' | 'short',
): ConvergeMetrics[] {
  return activeWatchItems(items).map(({ symbol }) => {
    const key = reviewSymbolKey(symbol)
    const votes = facts.resonance.get(key)
    const flow = facts.latestMoneyflowWan.get(key)
    const { ruleResonanceEnabled, ruleSignalEnabled: hasSignals, ruleFundamentalEnabled } = rules
    const isFlowShown = rules.moneyflowEnabled && flow !== undefined && Math.abs(flow) >= rules.moneyflowThresholdWan
    const signal = {
      symbol: upperText(symbol),
      resonanceScore: votes && ruleResonanceEnabled ? votes.netVotes * (direction === 'short' ? -1 : 1) : null,
      limitUp: hasSignals && rules.limitUpEnabled && facts.limitRows.get(key)?.limit === 'U',
      onDragon: hasSignals && rules.dragonEnabled && facts.dragonCodes.has(key),
      moneyflowWan: hasSignals && isFlowShown ? flow : null,
      fundamentalFails: ruleFundamentalEnabled ? checkFundamentalLimits(facts.fundamentals.get(key), rules) : [],
    }
    return { ...signal, score: convergeScore(signal) }
  })
}

/** The sum of what a row shows: each vote and mark counts one, and each warning takes one away. */
function convergeScore(signal: Omit<ConvergeMetrics, 'score'>): number {
  const { resonanceScore, limitUp, onDragon, moneyflowWan, fundamentalFails } = signal
  const marks = Number(limitUp) + Number(onDragon) + Math.sign(moneyflowWan ?? 0)
  return (resonanceScore ?? 0) + marks - fundamentalFails.length
}

/** An unknown figure never fails. A loss, or a negative book value, does. */
export function checkFundamentalLimits(figures: Fundamentals | undefined, limits: Limits): FundamentalFail[] {
  return LIMITED_FIGURES.flatMap(({ fail, figure, max, mustBePositive }) => {
    const value = figures?.[figure]
    if (!isFiniteNumber(value)) return []
    return value > limits[max] || (mustBePositive && value <= 0) ? [fail] : []
  })
}

export function classifyListingBoard(symbol: string, listingBoard: string | undefined): ListingBoard | null {
  const text = upperText(symbol)
  if (listingBoard === 'other') return null
  if (listingBoard === 'bse' || text.endsWith('.BJ')) return 'bse'
  if (listingBoard === 'star' || /^68[89]/.test(text)) return 'star'
  if (listingBoard === 'chinext' || /^30[01]/.test(text)) return 'chinext'
  if (text.endsWith('.SH')) return 'shMain'
  return text.endsWith('.SZ') ? 'szMain' : null
}

/** One rule that isn't met excludes a stock. A rule that can't be checked lets it pass, but is told. */
export function evaluateConvergeFilter(
  symbol: string,
  facts: FilterFacts | undefined,
  limitRow: LimitListRow | undefined,
  limitLoaded: boolean,
  rules: ConvergeRules,
): ConvergeFilterResult {
  const results = [
    checkBoard(symbol, facts, rules),
    checkListDate(facts, rules),
    checkRange(facts?.circMv, scaled(rules.circMvMinYi), scaled(rules.circMvMaxYi)),
    checkRange(facts?.turnoverRate, rules.turnoverMin, rules.turnoverMax),
    checkRange(facts?.pctChg, rules.pctChgMin, rules.pctChgMax),
    checkLimitStatus(facts, limitRow, limitLoaded, rules),
  ]
  if (results.includes('excluded')) return 'excluded'
  return results.includes('unknown') ? 'unknown' : 'match'
}

/**
 * Keeps the best stocks up to the target, and drops the others. What was kept before stays, and what can't be judged
 * stays where it is.
 */
export function autoConvergeStages(
  metrics: readonly ConvergeMetrics[],
  items: readonly WatchItem[],
  target: number,
  resultOf: (symbol: string) => ConvergeFilterResult,
): Map<string, WatchItem['stage']> {
  const active = activeWatchItems(items)
  const kept = new Set(active.flatMap(({ symbol, stage }) => (stage === 'kept' ? [upperText(symbol)] : [])))
  const candidates = metrics
    .filter(({ symbol }) => resultOf(symbol) === 'match')
    .toSorted((a, b) => b.score - a.score || (a.symbol < b.symbol ? -1 : 1))
  for (const { symbol } of candidates) if (kept.size < target) kept.add(symbol)
  return new Map(
    active.map(({ symbol: own, stage }) => {
      const symbol = upperText(own)
      const isUnjudged = resultOf(symbol) === 'unknown'
      return [symbol, kept.has(symbol) ? 'kept' : isUnjudged ? stage : 'dropped']
    }),
  )
}

export interface IndustryGroup {
  id: string
  name: string
  count: number
  /** The names of its stocks. */
  stocks: string[]
}

/** The industries that the watched stocks belong to, the most frequent first. */
export function groupWatchItemsByIndustry(
  items: readonly WatchItem[],
  fundamentals: ConvergeFacts['fundamentals'],
  limit = MAX_INDUSTRIES,
): IndustryGroup[] {
  const groups = new Map<string, Set<string>>()
  for (const { symbol, name } of activeWatchItems(items)) {
    const industry = fundamentals.get(reviewSymbolKey(symbol))?.industry.trim()
    if (!industry) continue
    if (!groups.has(industry)) groups.set(industry, new Set())
    groups.get(industry)!.add(name || symbol)
  }
  return Array.from(groups, ([name, stocks]) => ({ id: name, name, count: stocks.size, stocks: [...stocks] }))
    .sort((a, b) => b.count - a.count || a.name.localeCompare(b.name))
    .slice(0, limit)
}

function checkBoard(symbol: string, facts: FilterFacts | undefined, { boardScope }: ConvergeRules) {
  if (boardScope === 'all') return 'match'
  const board = facts ? classifyListingBoard(symbol, facts.listingBoard) : null
  if (board) return BOARDS_IN_SCOPE[boardScope].includes(board) ? 'match' : 'excluded'
  return facts?.listingBoard === 'other' ? 'excluded' : 'unknown'
}

function checkListDate(facts: FilterFacts | undefined, { listedAfter, listedBefore }: ConvergeRules) {
  if (!listedAfter && !listedBefore) return 'match'
  const listed = digitsOf(facts?.listDate)
  if (listed.length !== DATE_DIGITS) return 'unknown'
  const isTooEarly = listedAfter !== '' && listed < digitsOf(listedAfter)
  return isTooEarly || (listedBefore !== '' && listed > digitsOf(listedBefore)) ? 'excluded' : 'match'
}

function checkRange(value: number | null | undefined, min: number | null, max: number | null): ConvergeFilterResult {
  if (min === null && max === null) return 'match'
  if (!isFiniteNumber(value)) return 'unknown'
  return value < (min ?? -Infinity) || value > (max ?? Infinity) ? 'excluded' : 'match'
}

function checkLimitStatus(
  facts: FilterFacts | undefined,
  row: LimitListRow | undefined,
  isLoaded: boolean,
  { limitDirection, limitAtLeast }: ConvergeRules,
): ConvergeFilterResult {
  if (limitDirection === 'any') return 'match'
  if (!isLoaded) return 'unknown'
  // The list leaves out the stocks under special treatment.
  if (!row) return !facts || /^\*?ST/i.test(facts.name) ? 'unknown' : 'excluded'
  if (row.limit !== (limitDirection === 'up' ? 'U' : 'D')) return 'excluded'
  const wanted = limitAtLeast ?? 1
  const times = row.limitTimesKnown ? row.limitTimes : null
  // Falls in a row are often not counted.
  if (limitDirection === 'down' && (times === null || times < 1)) return wanted === 1 ? 'match' : 'unknown'
  if (times === null) return 'unknown'
  return times < wanted ? 'excluded' : 'match'
}

function scaled(yi: number | null): number | null {
  return yi === null ? null : yi * WAN_PER_YI
}

function digitsOf(text: string | null | undefined): string {
  return (text ?? '').replaceAll(/\D/g, '')
}
