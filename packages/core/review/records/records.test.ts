/*
 * Pins down how review records are cleaned and joined: symbol keys, watch lists, workflows and
 * preferences. The inputs are deliberately incomplete or out of range, and the expected values
 * show which rule takes hold. Most fixtures come from two small builders, one for raw input and
 * one for finished watch items.
 */
import { expect, test } from 'vitest'
import { DEFAULT_CONVERGE_RULES, normalizeReviewPreferences } from './ReviewPreferences.ts'
import { mergeWorkflowIdentities, normalizeReviewWorkflow, type ReviewWorkflow } from './ReviewWorkflow.ts'
import { addWatchItemToList, normalizeWatchItems, reviewSymbolKey, type WatchItem } from './watchItems.ts'

/**
 * Just the three texts without which an input isn't taken for an instrument.
 */
const named = (symbol: string, more: object = {}) => ({ symbol, name: symbol, market: 'SH', ...more })
/**
 * Runs through the real normalizer, so defaults are filled in. The symbol must not be blank, or
 * the list is empty and the result undefined.
 */
const watched = (symbol: string, more: object = {}) => normalizeWatchItems([named(symbol, more)])[0]!

test.each([
  ['00700.HK', '00700'],
  [' 600519.sh ', '600519'],
  ['aapl', 'AAPL'],
  ['sh600519', 'SH600519'],
  ['000300.CSI', '000300.CSI'],
])('the key of %s is %s', (symbol, key) => {
  expect(reviewSymbolKey(symbol)).toBe(key)
})

test('two items of one instrument become one that keeps the first id and the earlier time', () => {
  // The earlier time is the smaller number, 10, though it comes with the second item. The last two
  // inputs vanish: one has a blank symbol, the other lacks name and market.
  const items = normalizeWatchItems([
    named('600519.SH', { id: 'a', addedAt: 20, note: 'old', newsEventIds: ['1', '2'] }),
    named('600519', { id: 'b', addedAt: 10, note: 'new', newsEventIds: ['2', '3'] }),
    named(' '),
    { symbol: 'X' },
  ])
  expect(items).toEqual([expect.objectContaining({ id: 'a', addedAt: 10, note: 'new', newsEventIds: ['1', '2', '3'] })])
})

test('adding an instrument again keeps what the user wrote, and revives it only when asked to', () => {
  const removed = watched('600519', { id: 'w', status: 'removed', stage: 'kept', note: 'mine', price: 1 })
  const input = named('600519.SH', { note: 'theirs', price: 2, newsEventId: 'n' })
  expect(addWatchItemToList([removed], input, { reactivateRemoved: false })).toEqual([removed])
  // The symbol gains its exchange suffix because the known one had none. The price is refreshed to
  // 2, while note and stage belong to the user and stay.
  expect(addWatchItemToList([removed], input)).toEqual([
    expect.objectContaining({
      id: 'w',
      symbol: '600519.SH',
      status: 'active',
      stage: 'kept',
      note: 'mine',
      price: 2,
      newsEventIds: ['n'],
    }),
  ])
})

test('in a full list a removed instrument makes room for a new one, and one in use never does', () => {
  // Exactly as many as `MAX_WATCH_ITEMS` allows, all of them active.
  const full = Array.from({ length: 100 }, (_, index) => watched(`A${index}`))
  expect(addWatchItemToList(full, named('B'))).toEqual(full)
  // The new item makes 101 for a moment, and then the removed A3 goes, although it isn't last.
  const grown = addWatchItemToList(full.with(3, watched('A3', { status: 'removed' })), named('B'))
  const symbols = grown.map(({ symbol }) => symbol)
  expect(symbols).toEqual(['B', ...full.map(({ symbol }) => symbol).filter((symbol) => symbol !== 'A3')])
})

test('a workflow from outside is brought within its bounds', () => {
  const workflow = normalizeReviewWorkflow({
    marketBias: 'bold',
    positionPct: 104.6,
    marketChecks: { a: true, b: 1 },
    sectorMarks: { x: 'focus', ' ': 'focus', y: 'other' },
    battlePlanItems: [named('A', { order: 2 }), named('B'), named('C', { order: 0, condition: ' ' }), named('a')],
    opportunityItems: [named('A', { source: 'pattern' }), named('B', { score: 120 }), named('B')],
    watchResonanceTimeframe: '60m',
    battleMemo: 5,
  })
  expect(workflow).toMatchObject({ marketBias: null, positionPct: 100, marketChecks: { a: true }, battleMemo: null })
  expect(workflow.sectorMarks).toEqual({ x: 'focus' })
  // B has no order and gets 1, the number of items kept before it. The last input, "a", has the
  // same key as A and is dropped.
  expect(workflow.battlePlanItems.map(({ symbol, order }) => symbol + order)).toEqual(['C0', 'B1', 'A2'])
  // The pattern is refused, 120 is clamped to 99, and the second B repeats the id of the first.
  expect(workflow.opportunityItems.map(({ id, score }) => id + score)).toEqual(['fundamental:B99'])
  expect(workflow.watchResonanceTimeframe).toBe('1h')
  expect(normalizeReviewWorkflow({ positionPct: '50' }).positionPct).toBeNull()
})

test('a workflow from the service takes over the identities that only this device knows', () => {
  // The ids differ on purpose, so the match has to come from the symbol key.
  const local = { watchItems: [watched('600519', { id: 'w', instrumentId: 'cn.stock.sse.600519' })] }
  const cloud = { watchItems: [watched('600519.SH', { id: 'other', displaySymbol: 'D' })] }
  const merged = mergeWorkflowIdentities(
    { ...local, opportunityItems: [] } as unknown as ReviewWorkflow,
    { ...cloud, opportunityItems: [] } as unknown as ReviewWorkflow,
  )
  expect(merged.watchItems as WatchItem[]).toEqual([
    expect.objectContaining({ id: 'other', instrumentId: 'cn.stock.sse.600519', displaySymbol: 'D' }),
  ])
})

test('preferences hold only what can be chosen', () => {
  // Left out, the rules are undefined and become the default ones.
  const template = (name: string, rules?: object) => ({ id: name, name, rules })
  const { convergeRuleTemplates, ...preferences } = normalizeReviewPreferences({
    candidateLimit: 15,
    convergeTarget: 12,
    convergeRules: {
      limitDirection: 'up',
      limitAtLeast: 150,
      dragonEnabled: false,
      peMax: 0,
      listedAfter: '2026-02-30',
    },
    convergeRuleTemplates: [
      template('a', { limitAtLeast: 3 }),
      template('a'),
      ...Array.from({ length: 25 }, (_, index) => template(`n${index}`)),
    ],
  })
  // 15 isn't offered and falls back to 20, whereas 12, 150 and 0 move to the nearest end of their
  // ranges.
  expect(preferences).toMatchObject({
    candidateLimit: 20,
    convergeTarget: 10,
    convergeRules: { limitAtLeast: 99, dragonEnabled: false, peMax: 1, listedAfter: '' },
    carryWatchItems: true,
  })
  // 26 different names were given, "a" and 25 others.
  expect(convergeRuleTemplates).toHaveLength(20)
  // The first "a" asked for 3 moves but named no direction. That means "any", for which the count
  // is null, so its rules equal the defaults.
  expect(convergeRuleTemplates[0]!.rules).toEqual(DEFAULT_CONVERGE_RULES)
})
