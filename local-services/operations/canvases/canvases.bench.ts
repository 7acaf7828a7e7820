/*
 * Compares the speed of canvas filters and whole runs with baselines that do little more than read
 * the same data. Three things are measured: the first sample of a new day, a sample on a day
 * already worked through, and a run of each preset. The order matters, because the `warm` day is
 * filled before the first comparison and its table serves the later baselines. All of it reads
 * from one set of test services, which is closed at the end.
 */
import { Turns } from '#local-services/http/turns.ts'
import { StockDay } from '#local-services/operations/agent/screener/StockDay.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { newBlock, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionLeaf, ConditionRhs } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { promptAnswerer, RULES } from './answers/answerPrompts.ts'
import { CanvasDay } from './filter/CanvasDay.ts'
import { sampleFilter } from './filter/sampleFilter.ts'
import { findCanvasField } from './catalogue/canvasFields.ts'
import type { NumberField } from '#local-services/operations/agent/screener/fields/Field.ts'
import { condition, draftOfPreset, PRESETS } from './library/presets.ts'
import type { Member } from './Member.ts'
import { newRun, runBlocks } from './runs/runBlocks.ts'

const services = await TestServices.open()
const { market } = services.operations
/**
 * The day follows from a fixed moment, so the benchmark works on the same day whenever it is run.
 */
const date = market.catalogueAt(Date.parse('2026-03-06T20:00:00+08:00')).day

/**
 * The right side of a comparison with another field. Scale 1 and offset 0 leave that field's value
 * as it is.
 */
const ofField = (id: string, ...args: number[]): ConditionRhs => ({
  mode: 'field',
  field: { id, args },
  n: null,
  scale: 1,
  offset: 0,
})
/**
 * The value is null because the field takes its place: `above('ma', 20)` compares with the field
 * 'ma' and the argument 20. It serves for 'lt' as well, as c5 shows.
 */
const above = (id: string, ...args: number[]) => ({ value: null, rhs: ofField(id, ...args) })
/**
 * Several limits are loose, such as an RSI below 90 on a scale that ends at 100. They shut out
 * little, but their values still have to be worked out.
 */
const leaves = [
  condition('c1', 'price', 'gt', { value: 1 }),
  condition('c2', 'price', 'gt', above('ma', 20)),
  condition('c3', 'price', 'gt', above('ma', 60)),
  condition('c4', 'price', 'gt', above('ema', 30)),
  condition('c5', 'price', 'lt', above('bollUpper', 20)),
  condition('c6', 'price', 'gt', above('bollLower', 20)),
  condition('c7', 'macdDif', 'gt', above('macdDea', 12, 26, 9)),
  condition('c8', 'macdHist', 'gt', { value: -5 }),
  condition('c9', 'rsi', 'lt', { value: 90 }),
  condition('c10', 'kdjK', 'lt', { value: 99 }),
  condition('c11', 'kdjJ', 'lt', { value: 120 }),
  condition('c12', 'atrPct', 'gt', { value: 0 }),
  condition('c13', 'pctChg', 'gt', { value: -9 }),
  condition('c14', 'pctChgDays', 'gt', { args: [20], value: -50 }),
  condition('c15', 'turnoverRate', 'gt', { value: 0 }),
  condition('c16', 'volumeRatio', 'gt', { value: 0.1 }),
  condition('c17', 'fromHigh', 'gt', { value: -90 }),
  condition('c18', 'turnover', 'gt', { value: 0 }),
  condition('c19', 'industry', 'notIn', { value: ['传媒'] }),
  condition('c20', 'isSpecialTreatment', 'isFalse'),
]
/**
 * Nobody keeps the controller, so this signal can't be aborted during a run.
 */
const NEVER = new AbortController().signal
const nobody: Member = {
  held: new Map(),
  watched: new Set(),
  entries: [],
  unknownHoldings: 0,
  hiddenHoldings: 0,
  counted: [],
}
const source = newBlock([], 'market')

/**
 * Builds a new filter block each time, with the conditions directly under the root and the whole
 * market before it.
 */
function sample(day: CanvasDay, children: ConditionLeaf[]) {
  const filter: CanvasBlock = { ...newBlock([], 'filter'), where: { ...EMPTY_ROOT, children } }
  return sampleFilter(
    { blocks: [source, filter], filter, distributions: [], language: 'en' },
    { owner: 'bench', day, member: nobody },
  )
}

const warm = new CanvasDay(market, date)
// Fills the columns that the second comparison relies on. Without it, that one would measure a
// first sample again.
await sample(warm, leaves)

await compareSpeed({
  name: 'the first sample of a day by 20 conditions, against reading the bars and each indicator once',
  goal: 1.5,
  // A new day for each round, since `warm` already holds the columns and would make the sample
  // look far too fast.
  subject: () => sample(new CanvasDay(market, date), leaves),
  baseline() {
    for (const { instrument } of warm.table.stocks) {
      // These readings mirror the conditions above: MA over 20 and 60 bars, EMA over 30, and five
      // indicators with their default periods. A condition on another indicator needs its reading
      // here too, or the comparison becomes unfair.
      const bars = new StockDay(market, instrument, date, warm.atMs).on('1d')
      for (const periods of [[20], [60]]) bars.indicator('MA', { periods })
      bars.indicator('EMA', { periods: [30] })
      for (const type of ['BOLL', 'MACD', 'RSI', 'KDJ', 'ATR']) bars.indicator(type)
    }
  },
})

/**
 * The keys have to be the ones under which the warm sample stored its columns, because the
 * function given here has no figures to offer. All six fields occur among the conditions without
 * arguments.
 */
const columns = await Promise.all(
  ['price', 'pctChg', 'turnoverRate', 'volumeRatio', 'fromHigh', 'turnover'].map((id) =>
    warm.table.figures('bench', `canvas ${id} 1d now 0`, () => undefined),
  ),
)
let changes = 0
await compareSpeed({
  name: 'the same after a number has changed, against filtering a ready table',
  goal: 2,
  // The first condition gets a new value each round, 1.000001 and then 1.000002, so a result kept
  // from an earlier round can't answer it. The other 19 stay the same, as when a user edits one
  // number.
  subject: () => sample(warm, [condition('c1', 'price', 'gt', { value: 1 + ++changes / 1e6 }), ...leaves.slice(1)]),
  baseline() {
    // What a sample tells: how many pass each condition by itself, how many have no value for it, and how many pass all
    // of them up to it.
    const entering = warm.table.stocks.map((_, index) => index)
    let left = entering
    return leaves.map((_, place) => {
      // Six columns serve 20 conditions in turn, so the seventh condition reads the price again.
      const values = columns[place % columns.length]!
      // NaN fails any comparison, so a missing value counts as not passing. For 5, NaN and -200
      // this gives 1 alone, 1 missing and 1 cumulative.
      const alone = entering.filter((index) => values[index]! > -100).length
      const missing = entering.filter((index) => Number.isNaN(values[index])).length
      // Narrows what the conditions before it have left, whereas the two counts above start from
      // all stocks each time.
      left = left.filter((index) => values[index]! > -100)
      return { alone, missing, cumulative: left.length }
    })
  },
})

/** Both official canvases by the built-in rules, each against reading what it needs of the day. */
const shares = warm.table.stocks.slice(0, 8).map(({ instrument }) => instrument)
/**
 * Holds the first eight stocks of the table in equal positions, so that a canvas about holdings
 * has something to show.
 */
const holder: Member = {
  ...nobody,
  held: new Map(
    shares.map((instrument) => {
      const position = { quantity: 100, costBasis: 1000, sinceDay: undefined, ledgers: [] }
      return [instrument.instrumentId, { instrument, ...position, stopLoss: 9, targetPrice: 20 }]
    }),
  ),
}
/**
 * Keyed by the id of the preset. A preset without an entry here makes its baseline throw, so a new
 * one needs its readings added.
 */
const READINGS: Record<string, (day: CanvasDay) => Promise<unknown>> = {
  async 'my-holdings'(day) {
    // Their sectors' changes follow from the market value of each member.
    const industries = new Set(shares.map(({ industry }) => industry))
    // Goes through the whole table and not just the eight holdings, as every stock of their
    // industries counts towards the change of a sector.
    for (const stock of day.table.stocks) {
      if (industries.has(stock.instrument.industry)) (findCanvasField('marketValue') as NumberField).read(stock, [])
    }
    for (const stock of shares.map(({ instrumentId }) => day.table.stocks[day.placeOf(instrumentId)!]!)) {
      for (const id of ['price', 'pctChg', 'volumeRatio', 'netInflow'])
        (findCanvasField(id) as NumberField).read(stock, [])
    }
  },
  'strong-leads': (day) =>
    readColumns(day, [
      ['price'],
      ['ma', 20],
      ['pctChg'],
      ['pctChgDays', 20],
      ['pctChgDays', 5],
      ['turnoverRate'],
      ['volumeRatio'],
      ['marketValue'],
      ['pe'],
    ]),
}

/**
 * Reads one column after the other. An entry is an id followed by its parameters: ['ma', 20] reads
 * 'ma' with [20], and ['price'] reads with none.
 */
async function readColumns(day: CanvasDay, fields: readonly [id: string, ...parameters: number[]][]): Promise<void> {
  for (const [id, ...parameters] of fields) {
    await day.numbers('bench', { field: findCanvasField(id) as NumberField, parameters }, '1d')
  }
}

for (const preset of PRESETS) {
  const { blocks } = draftOfPreset(preset, 'en')
  const answerPrompt = promptAnswerer(blocks, RULES)
  await compareSpeed({
    name: `a run of "${preset.id}", against its readings alone`,
    goal: 1.5,
    async subject() {
      const day = new CanvasDay(market, date)
      // Made anew for each round, because runBlocks writes its outcome into the run it is given.
      const run = newRun(blocks, { version: 1, date: '2026-03-06', session: null, startedAt: '', disclaimer: '' })
      const ground = { owner: 'bench', language: 'en', date: '2026-03-06', turns: new Turns(), signal: NEVER } as const
      await runBlocks({ run, problems: [], answerPrompt, save() {} }, { ...ground, day, member: holder })
      // A failure is noted in the run and not thrown. Without this check, a run that broke off
      // early would pass for a fast one.
      if (run.failure) throw new Error(run.failure.message)
    },
    baseline: () => READINGS[preset.id]!(new CanvasDay(market, date)),
  })
}
await services.close()
