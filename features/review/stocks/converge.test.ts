/*
 * Checks how watched stocks are scored, filtered, grouped by industry and picked automatically, on
 * small made-up facts. The score test builds its metrics from facts and rules, while the picking
 * test replaces the scores with fixed numbers, so that only the order and the target decide there.
 * Cases name just the facts and rules that matter and take the others from the defaults, so a
 * changed default can move an expected value.
 */
import { expect, test } from 'vitest'
import { NO_CONVERGE_FACTS, type FilterFacts, type Votes } from '#features/review/data/convergeFacts.ts'
import type { LimitListRow } from '#market-data/reference/fetchLimitList.ts'
import { DEFAULT_CONVERGE_RULES, type ConvergeRules } from '#packages/core/review/records/ReviewPreferences.ts'
import { normalizeWatchItems } from '#packages/core/review/records/watchItems.ts'
import {
  autoConvergeStages,
  buildConvergeMetrics,
  evaluateConvergeFilter,
  groupWatchItemsByIndustry,
  type ConvergeFilterResult,
} from './converge.ts'

const items = (symbols: string[], more: object = {}) =>
  normalizeWatchItems(symbols.map((symbol) => ({ symbol, name: symbol, market: 'SH', ...more })))

test('the score is the sum of what speaks for a stock, less its warnings', () => {
  const figures = { pb: 1, turnoverRate: null, volumeRatio: 9, industry: 'Metals' }
  // The first stock gets 3 for its votes and 1 each for the limit-up and the dragon mark, loses 1
  // for the outflow and 2 for the failed limits: 3 + 1 + 1 - 1 - 2 = 2. The null turnover rate
  // adds no warning, because an unknown figure never fails.
  const facts = {
    ...NO_CONVERGE_FACTS,
    resonance: new Map([['600519', { netVotes: 3 } as Votes]]),
    limitRows: new Map([['600519', { limit: 'U' } as LimitListRow]]),
    dragonCodes: new Set(['600519']),
    latestMoneyflowWan: new Map([
      ['600519', -2000],
      ['000001', 999],
    ]),
    fundamentals: new Map([['600519', { ...figures, peTtm: -5 }]]),
  }
  const watched = items(['600519.sh', '000001'])
  const rate = (rules: Partial<ConvergeRules> = {}, direction: 'long' | 'short' = 'long') =>
    buildConvergeMetrics(watched, facts, { ...DEFAULT_CONVERGE_RULES, ...rules }, direction)
  expect(rate()[0]).toEqual({
    symbol: '600519.SH',
    resonanceScore: 3,
    limitUp: true,
    onDragon: true,
    moneyflowWan: -2000,
    fundamentalFails: ['pe', 'volumeRatio'],
    score: 2,
  })
  // Looking for falls turns only the votes round: -3 + 1 + 1 - 1 - 2 = -4. The second stock has an
  // inflow of 999, which is below the default threshold and so counts nothing, and without
  // fundamentals it joins no industry.
  expect({
    unknown: rate()[1]!.score,
    short: rate({}, 'short')[0]!.score,
    withoutWarnings: rate({ ruleFundamentalEnabled: false })[0]!.score,
    industries: groupWatchItemsByIndustry(watched, facts.fundamentals).map(({ name, count }) => name + count),
  }).toEqual({ unknown: 0, short: -4, withoutWarnings: 4, industries: ['Metals1'] })
})

test('the industry of the most stocks stands first, and equal ones by their names', () => {
  const industries = { 600001: 'Metals', 600002: 'Banks', 600003: 'Coal', 600004: 'Coal' }
  const figures = { peTtm: 1, pb: 1, turnoverRate: 1, volumeRatio: 1 }
  // Object.entries lists integer-like keys in rising order, so the groups arise as Metals, Banks,
  // Coal, and the expected order can come only from the sort.
  const facts = new Map(Object.entries(industries).map(([code, industry]) => [code, { ...figures, industry }]))
  expect(groupWatchItemsByIndustry(items(Object.keys(industries)), facts)).toMatchObject([
    { name: 'Coal', count: 2, stocks: ['600003', '600004'] },
    { name: 'Banks', count: 1 },
    { name: 'Metals', count: 1 },
  ])
})

/**
 * The circMv of 500,000 is exactly 50 times 10,000, so the case with 50 at both ends also proves
 * that the bounds are inclusive. The null pctChg serves the cases with a missing figure.
 */
const FACTS: FilterFacts = {
  name: 'Share',
  listingBoard: 'main',
  listDate: '20200102',
  circMv: 500_000,
  turnoverRate: 3,
  pctChg: null,
}
const up = (limitTimes: number, limitTimesKnown = true) => ({ limit: 'U', limitTimes, limitTimesKnown }) as LimitListRow
const twoUp = { limitDirection: 'up', limitAtLeast: 2 } as const

test.each<
  [
    name: string,
    result: ConvergeFilterResult,
    rules: Partial<ConvergeRules>,
    facts?: Partial<FilterFacts> | null,
    row?: LimitListRow,
  ]
>([
  ['no rule admits all', 'match', {}, null],
  ['a code says its board', 'match', { boardScope: 'chinext' }],
  ['another board', 'excluded', { boardScope: 'star' }],
  ['a board that nobody knows', 'excluded', { boardScope: 'sz' }, { listingBoard: 'other' }],
  ['a board without facts', 'unknown', { boardScope: 'sz' }, null],
  ['float value in hundred millions', 'match', { circMvMinYi: 50, circMvMaxYi: 50 }],
  ['a figure that is missing', 'unknown', { pctChgMin: 1 }],
  ['a missing figure beside one that fails', 'excluded', { pctChgMin: 1, turnoverMin: 5 }],
  ['listed on the only day', 'match', { listedAfter: '2020-01-02', listedBefore: '2020-01-02' }],
  ['listed too late', 'excluded', { listedBefore: '2020-01-01' }],
  ['one limit-up of two', 'excluded', twoUp, {}, up(1)],
  ['two limit-ups', 'match', twoUp, {}, up(2)],
  ['uncounted limit-ups', 'unknown', twoUp, {}, up(0, false)],
  ['not on the limit list', 'excluded', twoUp],
  ['under special treatment', 'unknown', twoUp, { name: '*ST Share' }],
])('%s: %s', (_, result, rules, facts = {}, row) => {
  // The default {} stands in only where a case leaves the facts out. A null stays null and becomes
  // undefined here, which means a stock without any facts.
  const known = facts ? { ...FACTS, ...facts } : undefined
  expect(evaluateConvergeFilter('300015.SZ', known, row, true, { ...DEFAULT_CONVERGE_RULES, ...rules })).toBe(result)
})

test('the best stocks fill the target, kept ones stay, and what cannot be judged stays where it is', () => {
  const kept = items(['K1', 'K2'], { stage: 'kept' })
  const watched = [...kept, ...items(['B', 'A', 'C', 'U'])]
  // A and B tie, so the symbol decides between them. U has the highest score but can't be judged,
  // which keeps it out of the candidates. K1 and K2 fall back to -5, the lowest score, and must
  // stay kept all the same.
  const scores: Record<string, number> = { A: 1, B: 1, C: 0, U: 9 }
  const metrics = buildConvergeMetrics(watched, NO_CONVERGE_FACTS, DEFAULT_CONVERGE_RULES, 'long').map((own) => ({
    ...own,
    score: scores[own.symbol] ?? -5,
  }))
  const stages = (target: number) =>
    Object.fromEntries(autoConvergeStages(metrics, watched, target, (symbol) => (symbol === 'U' ? 'unknown' : 'match')))
  // Two stocks are kept from the start, so a target of 3 leaves one place, and A takes it. A
  // target of 1 leaves none, yet it drops neither of the two.
  expect(stages(3)).toEqual({ K1: 'kept', K2: 'kept', A: 'kept', B: 'dropped', C: 'dropped', U: 'pool' })
  expect(stages(1)).toMatchObject({ K1: 'kept', K2: 'kept', A: 'dropped' })
})
