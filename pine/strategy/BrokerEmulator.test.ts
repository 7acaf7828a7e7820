// Random commands on random bars, with gaps, one-price bars and prices below zero.
import { expect, test } from 'vitest'
import { toBarColumns, type BarColumns } from '#packages/core/bars/BarColumns.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { ALL_ENTRIES, type PineStrategyCommand } from '#packages/core/scripts/PineStrategyCommand.ts'
import type { BarPrices } from '#pine/interpreter/run/PineRun.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { BrokerEmulator } from './BrokerEmulator.ts'
import { barPricePath } from './orders/pricePath.ts'
import type { StrategyPolicy } from './StrategyPolicy.ts'

/**
 * The seed stands in the test name, so a failing case can be run again with the same bars and
 * commands.
 */
const SEEDS = Array.from({ length: 60 }, (_, seed) => seed)
const BAR_COUNT = 150

interface Scenario {
  policy: Partial<StrategyPolicy>
  bars: BarPrices[]
  commands: PineStrategyCommand[][]
}

/**
 * Everything is drawn from one seeded sequence, so a seed gives the same scenario each time. A
 * draw added or removed shifts all that come after it, and so changes the scenarios of the seeds.
 */
function scenarioOf(seed: number): Scenario {
  const random = seededRandom(seed)
  // An item that is listed twice is twice as likely: `pick(0, 1, 2, 2)` gives 2 half the time.
  const pick = <Item>(...items: Item[]) => items[Math.floor(random() * items.length)]!
  // Up to `reach` on either side, in hundredths: `near(100, 2)` with a draw of 0.75 gives 100 +
  // 0.5 * 2 = 101.
  const near = (price: number, reach: number) => Math.round((price + (random() * 2 - 1) * reach) * 100) / 100
  const maybe = (value: number) => pick(value, undefined, undefined)

  // From 3, moves of up to 2 can soon carry the prices below zero.
  let close: number = pick(100, 3)
  const bars = Array.from({ length: BAR_COUNT }, (_, index) => {
    const open = pick(close, near(close, 2))
    const reach = pick(0, 1, 2, 2)
    // The last price becomes the close from which the next bar starts. With a reach of 0 all four
    // equal the open, which makes a one-price bar.
    const prices = [open, near(open, reach), near(open, reach), (close = near(open, reach))]
    // Bars lie half a day apart, so two of them share each day.
    return { time: (index * DAY_MS) / 2, open, high: Math.max(...prices), low: Math.min(...prices), close, volume: 1 }
  })

  // The candidates are all built before one is picked, so each call uses up the same number of
  // draws, whichever kind comes out.
  const commandAt = (barIndex: number): PineStrategyCommand => {
    const level = () => maybe(near(bars[barIndex]!.close, 2))
    const ticks = () => maybe(pick(0, 30, 120))
    const qty = pick(0.1, 0.2, 0.3, 7, 1_000_000, undefined)
    const id = pick('A', 'B', 'C')
    const target = pick(id, id, ALL_ENTRIES)
    const order = { barIndex, id, direction: pick('long', 'short'), qty, price: level(), stop: level() } as const
    const distances = { profit: ticks(), loss: ticks(), trailPoints: ticks(), trailOffset: ticks() }
    const size = pick({}, { qty }, { qtyPercent: 40 })
    return pick<PineStrategyCommand>(
      { kind: 'entry', ...order },
      { kind: 'entry', ...order, ocaName: 'g', ocaType: pick('cancel', 'reduce') },
      { kind: 'order', ...order },
      { kind: 'exit', barIndex, id: pick('X', 'Y'), fromId: target, ...distances, ...size },
      { kind: 'exit', barIndex, id: 'Z', fromId: target, limitPrice: level(), stopPrice: level(), ...size },
      { kind: 'close', barIndex, id: target, immediately: pick(true, false) },
      { kind: 'cancel', barIndex, id },
    )
  }

  return {
    policy: {
      initialCapital: pick(0, 100_000),
      commission: pick(0, 0.001),
      pyramiding: pick(1, 3, 1e9),
      qtyStep: 0.1,
      pointValue: pick(1, 10),
      processOrdersOnClose: pick(true, false, false),
      fillLimitsAssumptionTicks: pick(0, 5),
      marginLong: pick(100, 100, 20),
      marketSimMode: pick('off', 'off', 'ashare'),
      allowedEntryDirection: pick('both', 'both', 'long_only'),
    },
    bars,
    commands: bars.map((_, barIndex) => Array.from({ length: pick(0, 1, 2, 3) }, () => commandAt(barIndex))),
  }
}

/**
 * Calls the broker in the driver's order, with `submitCommands` also on bars without commands. Of
 * each fill it keeps the fields on which two plays are compared.
 */
function play(
  { policy, bars, commands }: Scenario,
  hooks: { subBarsOf?: (bar: BarPrices) => BarColumns; afterBar?: (broker: BrokerEmulator) => void } = {},
) {
  const broker = new BrokerEmulator(policy)
  for (const [barIndex, bar] of bars.entries()) {
    broker.beginBar(bar, barIndex, hooks.subBarsOf?.(bar))
    broker.submitCommands(commands[barIndex]!, bar, barIndex)
    hooks.afterBar?.(broker)
  }
  return broker.fills.map(({ barIndex, signalId, direction, qty, price, exitKind, timing: { barTiming } }) => {
    return { barIndex, signalId, direction, qty, price, exitKind, barTiming }
  })
}

test.each(SEEDS)('the books add up after every bar, and no fill lies outside its bar (seed %i)', (seed) => {
  const scenario = scenarioOf(seed)
  const fills = play(scenario, {
    afterBar(broker) {
      const { equity, initial_capital, netprofit, openprofit, position_size, _openTradesList } = broker.getRuntimeRef()
      const feesPaid = sum(broker.fills.map((fill) => fill.commission + fill.reversalCloseCommission))
      // Fees leave the equity when they are paid, but count in the net profit only once their
      // trade closes. With 0.70 paid on an entry still open, equity lies 0.70 below the sum of the
      // other three.
      const unreleasedFees = feesPaid - sum(broker.getRuntimeRef()._closedTradesList.map((trade) => trade.commission))
      expect(equity).toBeCloseTo(initial_capital + netprofit + openprofit - unreleasedFees, 3)
      expect(Math.abs(position_size)).toBeCloseTo(sum(_openTradesList.map((trade) => trade.qty)), 8)
      // Quantities go in steps of 0.1, so no smaller remainder may stay open; 0.099 leaves room
      // for rounding.
      expect(_openTradesList.filter((trade) => trade.qty < 0.099)).toEqual([])
    },
  })
  const outside = fills.filter(
    ({ barIndex, price }) => price < scenario.bars[barIndex]!.low || price > scenario.bars[barIndex]!.high,
  )
  expect(outside).toEqual([])
})

test.each(SEEDS)('a fill at the open knows nothing of the rest of its bar (seed %i)', (seed) => {
  const scenario = scenarioOf(seed)
  const fills = play(scenario)
  const barIndex = fills.findLast((fill) => fill.barTiming === 'open')?.barIndex ?? 0
  const bar = scenario.bars[barIndex]!
  // The open is kept and the rest moved: a bar with high 102 and low 98 gets 107, 89 and a close
  // of 95.
  const changed = { ...bar, high: bar.high + 5, low: bar.low - 9, close: bar.low - 3 }
  const upToTheOpen = (fill: (typeof fills)[number]) =>
    fill.barIndex < barIndex || (fill.barIndex === barIndex && fill.barTiming === 'open')
  const otherFills = play({ ...scenario, bars: [...scenario.bars.slice(0, barIndex), changed] })
  expect(otherFills.filter(upToTheOpen)).toEqual(fills.filter(upToTheOpen))
})

test.each(SEEDS)('sub-bars along a bar’s own path give the same fills (seed %i)', (seed) => {
  const subBarsOf = (bar: BarPrices) => {
    const path = barPricePath(bar)
    // A path of 10, 12, 9, 11 gives three sub-bars, 10 to 12, 12 to 9 and 9 to 11, none with a
    // price beyond its two ends.
    const legs = path.slice(1).map((close, index) => [path[index]!, close] as const)
    return toBarColumns(
      legs.map(([open, close]) => ({ ...bar, open, close, high: Math.max(open, close), low: Math.min(open, close) })),
    )
  }
  const scenario = scenarioOf(seed)
  expect(play(scenario, { subBarsOf })).toEqual(play(scenario))
})

function sum(values: number[]): number {
  return values.reduce((total, value) => total + value, 0)
}
