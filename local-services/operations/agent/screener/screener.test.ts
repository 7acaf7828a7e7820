/*
 * Tests the screener through its HTTP routes, on services whose clock is set to a chosen time in
 * China. Each test calls `start` for services and a registered user of its own, sends specs with
 * `run`, and picks columns out of the answer by their key. Answers are held against the conditions
 * that were sent, or against other answers, rather than against fixed prices. The tests at the end
 * send bodies that must be refused, and check the error code.
 */
import { expect, test } from 'vitest'
import { startTestServices, type TestServices } from '#local-services/services.testing.ts'
import { CHART_AGENT_ROOT } from '#packages/core/agent/contract.ts'
import type { ScreenAnswer, ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenNode, ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'

const RUN = `${CHART_AGENT_ROOT}/screen:run`
/** A Friday afternoon after the close. */
const CLOSED = Date.parse('2026-03-06T16:00:00+08:00')

/**
 * Speed 0 keeps the clock at `startMs`, so that several calls in one test see the same prices and
 * can be compared.
 */
async function start(startMs = CLOSED) {
  const services = await startTestServices()
  services.clock.set({ startMs, speed: 0 })
  const { token } = await services.register()
  // The route takes one flat body: `more` adds paging or a trade date beside the members of the
  // spec, and would replace a member of the same name.
  const run = (spec: ScreenSpec, more: object = {}) =>
    services.call<ScreenAnswer>(RUN, { token, body: { ...spec, ...more }, headers: { 'Accept-Language': 'en' } })
  return { services, token, run }
}

/**
 * Looks the position up by key, since the columns depend on the conditions. For a key that the
 * answer lacks, `findIndex` gives -1 and each row yields undefined instead of an error.
 */
const column = ({ columns, rows }: ScreenAnswer, key: string) =>
  rows.map((row) => row[columns.findIndex((one) => one.key === key)])
const numbers = (answer: ScreenAnswer, key: string) => column(answer, key) as number[]

async function catalogOf(services: TestServices, token: string, market: string) {
  const headers = { 'Accept-Language': 'ja' }
  return services.call<ScreenCatalog>(`${CHART_AGENT_ROOT}/screen/catalog?market=${market}`, { token, headers })
}

test.each(['CN', 'HK', 'US'])(
  'every field of the catalogue of %s has values, and every template runs',
  async (market) => {
    const { services, token, run } = await start()
    const { fields, templates, names } = await catalogOf(services, token, market)
    const empty: string[] = []
    for (const { id, kind } of fields) {
      // Both forms should let through whatever has a value: a category is asked for its first
      // known choice, a number only has to differ from 1e9. No match then means that the field is
      // empty.
      const where: ScreenNode =
        kind === 'category' ? { field: id, op: 'in', value: [names[id]![0]!.id] } : { field: id, op: '!=', value: 1e9 }
      const { totalMatched } = await run({ market: market as 'CN', where })
      if (totalMatched === 0) empty.push(id)
    }
    // The ids are collected first, so that one failure lists all empty fields and not just the
    // first.
    expect(empty).toEqual([])
    const found = await Promise.all(
      templates.map(async ({ id, spec }) => ({ id, count: (await run(spec)).totalMatched })),
    )
    // The other markets have a tenth of the stocks.
    expect(found.filter(({ count }) => count === 0 && market === 'CN')).toEqual([])
  },
)

test('a share with usual trading has a volume ratio near 1 at any time of the day', async () => {
  const where: ScreenNode = { field: 'volumeRatio', op: '>=', value: 0 }
  const medianAt = async (time: string) => {
    const { run } = await start(Date.parse(`2026-03-06T${time}:00+08:00`))
    const { totalMatched } = await run({ where }, { limit: 1 })
    // Takes the middle row as the median, which holds because the rows come sorted by the ratio:
    // of 401 matches, offset 200 has 200 before it and 200 after it. The first call is needed only
    // for the count.
    return numbers(await run({ where }, { offset: totalMatched >> 1, limit: 1 }), 'volumeRatio')[0]
  }
  for (const time of ['10:00', '13:30', '16:00']) {
    const ratio = await medianAt(time)
    // The time and the ratio stand on both sides so that a failure prints them. Only `isUsual` can
    // differ.
    expect({ time, ratio, isUsual: ratio! > 0.5 && ratio! < 2 }).toEqual({ time, ratio, isUsual: true })
  }
})

test('what is found agrees with the conditions, strongest first, and pages follow one another', async () => {
  const { run } = await start()
  const where: ScreenNode = {
    all: [
      { field: 'turnoverRate', op: '>=', value: 1 },
      { field: 'price', op: '>', ref: 'ma20' },
    ],
  }
  const all = await run({ where }, { limit: 200 })
  expect(all.rows).toHaveLength(all.totalMatched)
  const rates = numbers(all, 'turnoverRate')
  // This order has to hold before the next check, which takes the last rate for the lowest. That
  // rate must round to 1.00: 0.996 would pass, while 1.01 would mean that no stock lies at the
  // edge.
  expect(rates).toEqual(rates.toSorted((a, b) => b - a))
  // What every screen shows as 1.00% counts.
  expect(Number(rates.at(-1)!.toFixed(2))).toBe(1)
  const averages = numbers(all, 'ma20')
  expect(numbers(all, 'price').every((price, row) => price > averages[row]!)).toBe(true)

  const pages = [await run({ where }, { limit: 3 }), await run({ where }, { offset: 3, limit: 3 })]
  expect(pages.flatMap(({ rows }) => rows)).toEqual(all.rows.slice(0, 6))
  // The last step of the funnel carries the path of the second condition, and what is left after
  // it is the whole result.
  expect(all.funnel?.at(-1)).toEqual({ path: 'where.all[1]', count: all.totalMatched })
  expect(all.tradeDate).toBe('2026-03-06')
})

test.each(['09:27', '10:15'])('at %s the figures are those of the watchlist, also on a past day', async (time) => {
  const { services, run } = await start(Date.parse(`2026-03-06T${time}:00+08:00`))
  const universe = { industries: ['食品饮料'] }
  const now = await run({ universe })
  expect(now.tradeDate).toBe('2026-03-06')
  const market = services.operations.agent.screener.newestTable('CN')
  // `entries` gives the row number along with the id, and the price is read from that same row.
  for (const [row, id] of column(now, 'instrumentId').entries()) {
    const { quote } = market.stocks.find(({ instrument }) => instrument.instrumentId === id)!
    expect(numbers(now, 'price')[row]).toBe(quote.last)
  }
  const before = await run({ universe }, { tradeDate: '2026-03-05' })
  expect(before.tradeDate).toBe('2026-03-05')
  expect(column(before, 'price')).not.toEqual(column(now, 'price'))
})

test('a comparison of two fields puts the widest lead first, also between negative values', async () => {
  const { run } = await start()
  const where: ScreenNode = {
    all: [
      { field: 'macdDif', op: '>', ref: 'macdDea' },
      { field: 'macdDif', op: '<', value: 0 },
    ],
  }
  const found = await run({ where }, { limit: 200 })
  const slow = numbers(found, 'macdDea')
  // The lead is relative to the size of the slow value, without its sign. For -1 against -2 it is
  // (-1 + 2) / 2 = 0.5; dividing by -2 would give -0.5 and turn the order round for negative
  // values.
  const leads = numbers(found, 'macdDif').map((fast, row) => (fast - slow[row]!) / Math.abs(slow[row]!))
  expect(leads.length).toBeGreaterThan(1)
  expect(leads).toEqual(leads.toSorted((a, b) => b - a))
})

test('the choices and the rows call an industry as the reader does', async () => {
  const { services, token, run } = await start()
  const { names } = await catalogOf(services, token, 'CN')
  const [id, label] = ['食品饮料', 'Food and beverages']
  const found = await run({ where: { field: 'industry', op: 'in', value: [id] } })
  expect({ choices: names['industry'], shown: column(found, 'industry') }).toEqual({
    choices: expect.arrayContaining([{ id, label }]),
    shown: found.rows.map(() => label),
  })
})

test('a percentile counts among the whole industry, whatever the universe', async () => {
  const { run } = await start()
  const where: ScreenNode = { field: 'pb', op: '>=', pctRank: { within: 'industry', value: 100 } }
  const { rows, totalMatched } = await run({ where }, { limit: 200 })
  expect(totalMatched).toBeGreaterThan(5)
  const one = rows[0]!
  // The id is read by position here, as the second cell of a row, so a change in the order of the
  // leading columns breaks this test. The code and the name are fillers: the stock must be found
  // by its id alone.
  const universe = { symbols: [{ instrumentId: String(one[1]), code: 'x', name: 'x' }] }
  expect((await run({ universe, where })).totalMatched).toBe(1)
})

// Without the second condition every price above 0 matches; without the first, 1e9 still rules
// everything out. So only `where.all[1]` may be named.
test('when nothing matches, the conditions are named without which something would', async () => {
  const { run } = await start()
  const { totalMatched, relaxations } = await run({
    where: {
      all: [
        { field: 'price', op: '>', value: 0 },
        { field: 'price', op: '>', value: 1e9 },
      ],
    },
  })
  expect({ totalMatched, paths: relaxations?.map(({ path }) => path) }).toEqual({
    totalMatched: 0,
    paths: ['where.all[1]'],
  })
})

test('equal conditions have one hash, whatever the order of their members', async () => {
  const { run } = await start()
  const leaf = { field: 'price', op: '>', value: 5 } as const
  // The second spec also names the market that the first leaves out, so the hash must be taken
  // after the default has been filled in.
  const hashes = [{ where: leaf }, { where: { value: 5, op: '>', field: 'price' } as const, market: 'CN' as const }]
  const [a, b] = await Promise.all(hashes.map(async (spec) => (await run(spec)).specHash))
  expect(a).toMatch(/^[\da-f]{16}$/)
  expect(b).toBe(a)
})

/**
 * Wraps one condition in `depth` groups: `nested(2)` is `{ any: [{ any: [condition] }] }`.
 */
const nested = (depth: number): unknown => (depth === 0 ? { field: 'price', value: 1 } : { any: [nested(depth - 1)] })

// The path is that of the innermost part at fault, or of the group when it holds too many
// conditions. NaN is sent as a string because JSON would turn the number into null. Rows without a
// market send none, as JSON leaves out undefined members.
test.each([
  { name: 'an unknown field', where: { all: [{ field: 'price', value: 1 }, { field: 'luck' }] }, path: 'where.all[1]' },
  { name: 'NaN', where: { field: 'price', value: 'NaN' }, path: 'where' },
  { name: 'a range upside down', where: { field: 'price', op: 'between', value: [2, 1] }, path: 'where' },
  { name: 'a field against itself', where: { field: 'price', op: '>', ref: 'price' }, path: 'where' },
  {
    name: 'a percentile above 100',
    where: { field: 'pe', pctRank: { within: 'market', value: 100.5 } },
    path: 'where',
  },
  { name: 'groups in groups', where: nested(30), path: 'where.any[0].any[0].any[0]' },
  { name: 'thirteen conditions', where: { all: Array(13).fill({ field: 'price', value: 1 }) }, path: 'where' },
  { name: 'another market’s field', market: 'US', where: { field: 'limitUpDays', value: 1 }, path: 'where' },
])('$name is refused at its chip', async ({ market, where, path }) => {
  const { services, token } = await start()
  const reply = await services.ask(RUN, { token, body: { market, where } })
  // `toMatchObject` ignores further members of an object but compares the length of arrays, so
  // exactly one issue may be reported.
  expect(await reply.json()).toMatchObject({
    error: { code: 'CHART_AGENT_INVALID_SCREEN_SPEC', issues: [{ path }] },
  })
})

// With the clock on Friday 6 March 2026, these are a Saturday, the Monday to come and a day in the
// next year.
test.each(['2026-03-07', '2026-03-09', '2027-01-01'])('%s, without trading so far, is refused', async (tradeDate) => {
  const { services, token } = await start()
  expect(await services.outcome(RUN, { token, body: { tradeDate } })).toBe('400 CHART_AGENT_INVALID_SCREEN_SPEC')
})
