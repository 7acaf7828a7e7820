/*
 * Compares what filterStocks lets through with answers worked out here directly from bars, quotes
 * and instruments. Every stock goes by its index in the day's table, so expected and actual
 * results are both ascending lists of indexes. One half grows random trees of conditions, each
 * with a simple judge beside it. The other half pins down single rules: missing values, suspended
 * shares, ranks, crossings, timeframes and bounds of periods. All tests share one day, which keeps
 * the figures it has read.
 */
import { expect, test } from 'vitest'
import { market } from '#local-services/data/dataService.testing.ts'
import { mix, uniform } from '#local-services/market/random.ts'
import { isSpecialTreatment } from '#packages/core/markets/priceLimits.ts'
import { condition } from '#local-services/operations/canvases/library/presets.ts'
import type { Member } from '#local-services/operations/canvases/Member.ts'
import { newBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type {
  ConditionLeaf,
  ConditionNode,
  ConditionOp,
  ConditionRhs,
  Operands,
} from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT, isGroup } from '#packages/core/canvas/conditionTree.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { CanvasDay } from './CanvasDay.ts'
import { filterStocks } from './filterStocks.ts'

const day = new CanvasDay(market, dayOfDateKey('2026-03-06'))
const nobody: Member = {
  held: new Map(),
  watched: new Set(),
  entries: [],
  unknownHoldings: 0,
  hiddenHoldings: 0,
  counted: [],
}
/**
 * Ascending, so whatever is filtered from it can be compared with a result as it is, without
 * sorting.
 */
const all = day.table.stocks.map((_, index) => index)

async function passing(node: ConditionNode, entering: readonly number[] = all): Promise<number[]> {
  // A filter's tree starts with a group, so a single condition is put into a root of its own.
  const where = isGroup(node) ? node : { ...EMPTY_ROOT, children: [node] }
  const filter = { ...newBlock([], 'filter'), where }
  return [...(await filterStocks(filter, { owner: 'ann', day, member: nobody, entering })).passing]
}

/** The chart's closes, read apart from the table of readings. */
const closesOf = (index: number) => {
  // The limit has to cover the longest look back in these tests, which is 250 bars for the
  // average.
  const query = { interval: '1d', limit: 500, nowMs: day.atMs, adjustment: 'qfq' } as const
  return market.bars(day.table.stocks[index]!.instrument, query).bars.map(({ close }) => close)
}
/**
 * Oldest first for each stock, so at(-1) is the newest close and at(-21) the one 20 bars before
 * it.
 */
const closes = all.map(closesOf)
/** The newest bar of a suspended share is of an earlier day. */
const isTraded = (index: number) => day.table.stocks[index]!.quote.volume > 0
/**
 * Too few values give undefined and not an average of what there is: a share with 249 closes has
 * no average over 250.
 */
const mean = (values: readonly number[], length: number) =>
  values.length < length ? undefined : values.slice(-length).reduce((sum, value) => sum + value, 0) / length

/** What a plain reader would say: true, false, or undefined for a value that is missing. */
const PLAIN: { leaf: Omit<ConditionLeaf, 'id'>; holds: (index: number) => boolean | undefined }[] = [
  {
    leaf: condition('', 'price', 'gt', { value: null, rhs: ofField('ma', 250) }),
    holds(index) {
      const average = mean(closes[index]!, 250)
      return average === undefined ? undefined : closes[index]!.at(-1)! > average
    },
  },
  {
    leaf: condition('', 'pctChgDays', 'lt', { args: [20], value: 0 }),
    // A change below 0 over 20 bars is the same as a newest close below the one 20 bars back, so
    // no percentage is needed.
    holds(index) {
      const [then, now] = [closes[index]!.at(-21), closes[index]!.at(-1)!]
      return then === undefined || !isTraded(index) ? undefined : now < then
    },
  },
  {
    leaf: condition('', 'price', 'gte', {
      value: null,
      rhs: { mode: 'selfAgo', field: null, n: 200, scale: 1.1, offset: 0 },
    }),
    // 200 bars before at(-1) is at(-201). A close of 10 back then asks for about 11 now.
    holds(index) {
      const then = closes[index]!.at(-201)
      return then === undefined ? undefined : closes[index]!.at(-1)! >= then * 1.1
    },
  },
  {
    leaf: condition('', 'industry', 'in', { value: ['半导体', '银行', '传媒', '汽车'] }),
    holds: (index) => ['半导体', '银行', '传媒', '汽车'].includes(day.table.stocks[index]!.instrument.industry!),
  },
  {
    leaf: condition('', 'isSpecialTreatment', 'isFalse'),
    holds: (index) => !isSpecialTreatment(day.table.stocks[index]!.instrument.names.zh),
  },
]

/**
 * Scale 1 and offset 0 leave the other field's value as the bound, unchanged.
 */
function ofField(id: string, ...args: number[]): ConditionRhs {
  return { mode: 'field', field: { id, args }, n: null, scale: 1, offset: 0 }
}

interface Plain {
  node: ConditionNode
  /** "skipped" for what doesn't filter. */
  judge: (index: number) => boolean | undefined | 'skipped'
}

/** A tree with its meaning beside it, from a seed. */
function growTree(seed: number): Plain {
  // Counts the draws, so a seed gives the same tree in each run. An added or reordered draw
  // changes all trees after it.
  let drawn = 0
  const draw = (count: number) => Math.floor(uniform(seed, drawn++) * count)
  let ids = 0
  const grow = (depth: number): Plain => {
    const id = `n${++ids}`
    const isOff = draw(8) === 0
    // The root is always a group, a node at depth 4 always a condition, and in between it is one
    // or the other by chance.
    if (depth === 4 || (depth > 1 && draw(2) === 0)) {
      const { leaf, holds } = PLAIN[draw(PLAIN.length)]!
      const isColumn = draw(8) === 0
      // A column is shown without filtering, so it has to be skipped just like a condition that is
      // switched off.
      const node = { ...leaf, id, disabled: isOff, ...(isColumn && { role: 'column' as const }) }
      return { node, judge: (index) => (isOff || isColumn ? 'skipped' : holds(index)) }
    }
    // None to three members. An empty group is wanted too, since it must be skipped and not
    // judged.
    const members = Array.from({ length: draw(4) }, () => grow(depth + 1))
    const op = (['all', 'any', 'not', 'atLeast'] as const)[draw(4)]!
    // May be more than there are members. At least 3 of 2 can't be reached, even if both are
    // unknown, and is a plain no.
    const n = 1 + draw(3)
    const node = { ...EMPTY_ROOT, id, op, children: members.map((member) => member.node), disabled: isOff, n }
    return {
      node,
      judge(index) {
        // Skipped members go before anything is counted, or "all" would ask for more hits than
        // there can be.
        const said = members.map(({ judge }) => judge(index)).filter((one) => one !== 'skipped')
        if (isOff || said.length === 0) return 'skipped'
        const [yes, unknown] = [
          said.filter((one) => one === true).length,
          said.filter((one) => one === undefined).length,
        ]
        // "not" is counted like "any" and turned round at the end, so it holds when no member
        // does.
        const needed = op === 'all' ? said.length : op === 'atLeast' ? n : 1
        // Unknown means that the missing values could still decide it. For "all" of two with one
        // yes and one unknown, 1 is below 2 but 1 + 1 is not, so it stays open. With one yes and
        // one no it is false.
        const holds = yes >= needed ? true : yes + unknown >= needed ? undefined : false
        return op === 'not' && holds !== undefined ? !holds : holds
      },
    }
  }
  return grow(1)
}

test('groups in groups let through what a plain reader would', async () => {
  for (let tree = 1; tree <= 300; tree++) {
    const { node, judge } = growTree(mix(7, tree))
    // An unknown verdict keeps a stock out just as a no does, while a tree that is skipped as a
    // whole lets all through.
    const expected = all.filter((index) => judge(index) === true || judge(index) === 'skipped')
    // The tree's number stands on both sides only so that a failure shows which seed to grow
    // again.
    expect({ tree, passing: await passing(node) }).toEqual({ tree, passing: expected })
  }
})

test('a missing value is no hit, also not of "not"', async () => {
  const young = all.filter((index) => closes[index]!.length < 250)
  // Without any young share the comparison below would hold without testing anything.
  expect(young.length).toBeGreaterThan(0)
  const above = condition('c1', 'price', 'gt', { value: null, rhs: ofField('ma', 250) })
  const below = { ...EMPTY_ROOT, op: 'not' as const, children: [above] }
  // Together the two must give each older share exactly once. One that passed both would stand
  // here twice and fail the comparison.
  const judged = [...(await passing(above)), ...(await passing(below))].toSorted((a, b) => a - b)
  expect(judged).toEqual(all.filter((index) => !young.includes(index)))
})

const leaf = (field: string, op: ConditionOp, operands: Partial<Operands> & { args?: number[] }) =>
  condition('c1', field, op, operands)

test('a suspended share has neither volume nor changes, though its earlier bars have', async () => {
  const traded = all.filter(isTraded)
  expect(traded.length).toBeLessThan(all.length)
  expect(await passing(leaf('volume', 'gt', { value: 0 }))).toEqual(traded)
  // No price falls by more than 100 percent, so only a missing value can keep a share out.
  const changed = await passing(leaf('pctChgDays', 'gt', { args: [5], value: -100 }))
  expect(changed.filter((index) => !isTraded(index))).toEqual([])
})

test('ranks are taken over the whole market, whatever has entered, and only a batch over the candidates', async () => {
  const entering = all.slice(0, 50)
  const top = (within: 'market' | 'batch') =>
    passing(leaf('turnover', 'lte', { value: null, rank: { within, top: 10, pct: null } }), entering)
  const turnover = (index: number) => day.table.stocks[index]!.quote.turnover
  const strongest = (among: readonly number[]) => among.toSorted((a, b) => turnover(b) - turnover(a)).slice(0, 10)
  const inOrder = (indexes: readonly number[]) => indexes.toSorted((a, b) => a - b)
  expect(await top('batch')).toEqual(inOrder(strongest(entering)))
  // Of the market's ten strongest only those among the first 50 have entered, so fewer than ten
  // may be left.
  expect(await top('market')).toEqual(inOrder(strongest(all).filter((index) => index < 50)))
})

test('equal values share a place, and of several concepts the best one counts', async () => {
  // Stocks with the same count get the same place, so a top of 500 keeps none of them out.
  const limitUps = await passing(
    leaf('limitUpDays', 'lte', { value: null, rank: { within: 'market', top: 500, pct: null } }),
  )
  expect(limitUps).toEqual(all)
  const first = await passing(leaf('pctChg', 'lte', { value: null, rank: { within: 'concept', top: 1, pct: null } }))
  const change = (index: number) => {
    const { last, previousClose } = day.table.stocks[index]!.quote
    return last / previousClose
  }
  // It is enough to lead one concept. With "<=", stocks that change equally lead it together.
  const leads = (index: number) =>
    day.table.stocks[index]!.instrument.concepts!.some((concept) =>
      all.every(
        (other) => change(other) <= change(index) || !day.table.stocks[other]!.instrument.concepts!.includes(concept),
      ),
    )
  expect(first).toEqual(all.filter(leads))
})

test('a crossing is found in its bars, and not before the first one', async () => {
  const crossed = await passing(
    leaf('price', 'crossUp', { value: null, rhs: ofField('ma', 20), seq: { kind: 'within', n: 3, k: null } }),
  )
  // Cuts off the newest bars, so close and average are those of that many bars ago.
  const isAbove = (index: number, back: number) => {
    const own = closes[index]!.slice(0, closes[index]!.length - back)
    const average = mean(own, 20)
    return average === undefined ? undefined : own.at(-1)! > average
  }
  // The bar before must be known and not above. Where the average has only just begun, isAbove is
  // undefined there, and that is no crossing.
  const expected = all.filter((index) =>
    [0, 1, 2].some((back) => isAbove(index, back) === true && isAbove(index, back + 1) === false),
  )
  expect(crossed).toEqual(expected)
  expect(crossed.length).toBeGreaterThan(0)
})

test('a figure without earlier values crosses nothing', async () => {
  // The comparisons have no entry for crossings, so without a line each verdict is unknown and
  // nothing passes.
  expect(await passing(leaf('pctChg', 'crossUp', { value: 0 }))).toEqual([])
})

test('several timeframes must all agree, or as many as are asked for', async () => {
  const strong = (tf: ConditionLeaf['field']['tf'], more: Partial<ConditionLeaf> = {}) => {
    const { field, ...rest } = leaf('rsi', 'gt', { args: [14], value: 55 })
    return passing({ ...rest, field: { ...field, tf }, ...more })
  }
  const [days, weeks] = [await strong(null), await strong('1w')]
  expect(await strong(['1d', '1w'])).toEqual(days.filter((index) => weeks.includes(index)))
  // A stock strong in both timeframes would otherwise be listed twice.
  const either = [...new Set([...days, ...weeks])].toSorted((a, b) => a - b)
  expect(await strong(['1d', '1w'], { tfMode: 'atLeast', tfK: 1 })).toEqual(either)
})

test('periods far out of bounds are read as the nearest possible ones', async () => {
  const above = (length: number) => passing(leaf('price', 'gt', { value: null, rhs: ofField('ma', length) }))
  // The expected ends, 250 and 2, are the bounds that the field sets for its period.
  expect(await above(1e9)).toEqual(await above(250))
  expect(await above(0)).toEqual(await above(2))
})
