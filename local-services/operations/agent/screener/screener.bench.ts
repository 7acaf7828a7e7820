/*
 * Times three kinds of search by one spec of 12 conditions, each against a simpler baseline
 * written out here. The first builds a new `Screener` for each run. The other two share `warm`,
 * which has answered the same request once before they start, and both are held against
 * `filterTable`, which works on columns fetched beforehand. The services opened at the top must
 * stay open until the last comparison has ended.
 */
import { TestServices } from '#local-services/services.testing.ts'
import type { ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import type { NumberField } from './fields/Field.ts'
import { findField } from './fields/fields.ts'
import { Screener } from './Screener.ts'
import { StockDay } from './StockDay.ts'

const services = await TestServices.open()
const { market } = services.surroundings
const now = () => services.clock.now()

const spec = {
  market: 'CN',
  universe: { excludeSt: true },
  where: {
    all: [
      { field: 'price', op: '>', value: 1 },
      { field: 'price', op: '>', ref: 'ma20' },
      { field: 'pctChg', op: '>=', value: -9 },
      { field: 'volumeRatio', op: '>=', value: 0.1 },
      { field: 'turnoverRate', op: '>=', value: 0 },
      { field: 'fromHigh', op: '>=', value: -90 },
      { field: 'macdDif', op: '>', ref: 'macdDea' },
      { field: 'rsi', op: '<=', value: 95 },
      { field: 'kdjK', op: '<=', value: 99 },
      { field: 'price', op: '<=', ref: 'bollUpper' },
      { field: 'atrPct', op: '>=', value: 0 },
      { field: 'marketValue', pctRank: { within: 'industry', value: 5 } },
    ],
  },
} satisfies ScreenSpec
const request = { spec, owner: 'bench', offset: 0, limit: 20, language: 'en' } as const

const warm = new Screener(market!, now)
const { stocks, day } = warm.newestTable('CN')
await warm.run(request)

await compareSpeed({
  name: 'a first search by 12 conditions, against reading the bars and each indicator once',
  goal: 1.5,
  subject: () => new Screener(market!, now).run(request),
  baseline: () => {
    for (const { instrument } of stocks) {
      const stock = new StockDay(market!, instrument, day, now())
      for (const type of ['MACD', 'RSI', 'KDJ', 'BOLL', 'ATR']) stock.on('1d').indicator(type)
    }
  },
})

const table = warm.newestTable('CN')
/**
 * One column per condition, in the order of `spec.where.all`, so `columns[0]` is the price, and
 * the price comes three times because three conditions ask for it.
 */
const columns = await Promise.all(
  spec.where.all.map(({ field }) => table.column('bench', findField(field, 'CN') as NumberField)),
)
function filterTable() {
  const found = table.stocks.map((_, index) => index)
  // One plain comparison takes the place of every condition: up to twelve per stock, ending at the
  // first that fails. Only the cost of a scan matters here, so these rows need not be those of the
  // search.
  const left = found.filter((index) => columns.every((values) => values[index]! > -100))
  const sorted = left.toSorted((a, b) => columns[0]![b]! - columns[0]![a]!)
  return sorted.slice(0, request.limit).map((index) => columns.map((values) => values[index]))
}
await compareSpeed({
  name: 'a further search of the same figures, against filtering a ready table',
  goal: 2,
  subject: () => warm.run(request),
  baseline: filterTable,
})

let runs = 0
await compareSpeed({
  name: 'the same with a changed condition',
  goal: 2,
  // Each run sends a spec that none before it had: the price limit is 1.000001 in the first run
  // and 1.000002 in the second. An answer kept for an equal spec can't serve it.
  subject() {
    const [first, ...others] = spec.where.all
    return warm.run({
      ...request,
      spec: { ...spec, where: { all: [{ ...first!, value: 1 + ++runs / 1e6 }, ...others] } },
    })
  },
  baseline: filterTable,
})
await services.close()
