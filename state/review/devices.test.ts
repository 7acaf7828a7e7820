// Random work on one ledger by four tabs on two devices, while connections fail and the service goes away.
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { estimateCashBalance } from '#packages/core/review/ledger/capital.ts'
import { computePositionFromTrades } from '#packages/core/review/ledger/computePositionFromTrades.ts'
import type { LedgerTrade } from '#packages/core/review/ledger/Holding.ts'
import { compareLedgerTrades } from '#packages/core/review/ledger/ledgerOrder.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { loseAnswer, offline, ReviewTab } from './review.testing.ts'

/**
 * Steps for each seed, shared at random among the four tabs.
 */
const STEPS = 120
const SHARE = { symbol: '600519.SH', name: 'Share', market: 'SH' }

/** What must be there in the end. An entry is either changed or deleted, so that no two tabs contradict each other. */
interface Made {
  /**
   * Ids of the trades that must exist at the end. Deposits are kept with their amounts, and note
   * lines as text.
   */
  trades: Set<string>
  deposits: Map<string, number>
  lines: Set<string>
}

// The seed fixes the random numbers, but not the order in which overlapping requests end, so two
// runs of one seed can still differ.
test.each([1, 2, 3])('nothing is lost or doubled, whatever fails (seed %i)', async (seed) => {
  const random = seededRandom(seed)
  // Needs a list that isn't empty. With an empty one it would return undefined in spite of the
  // type.
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)]!
  const service = await startTestServices()
  const account = await service.register()
  const first = await ReviewTab.open(service, account)
  const second = await ReviewTab.open(service, account)
  // Tabs 0 and 1 share the first device, tabs 2 and 3 the second.
  const tabs = [first, await first.openSibling(), second, await second.openSibling()]
  const made: Made = { trades: new Set(), deposits: new Map(), lines: new Set() }
  // Numbers trades and note lines alike, so no id or line comes twice.
  let count = 0
  let isServiceUp = true
  // Stops and restarts are chained on this promise, so one begins after the one before has ended.
  let power = Promise.resolve()

  const trade = (): LedgerTrade => {
    const id = `t-${1_700_000_000_000 + ++count}-x`
    // Few decimals, so that the exact replay below can hold the values without loss. Prices go up
    // to 100 and quantities up to 100.
    const amounts = { price: Math.ceil(random() * 1e6) / 1e4, quantity: Math.ceil(random() * 1000) / 10, fees: 0.07 }
    made.trades.add(id)
    return {
      id,
      kind: 'trade',
      side: count % 4 === 0 ? 'sell' : 'buy',
      date: `2026-03-${10 + (count % 15)}`,
      ...amounts,
    }
  }
  // Splits the trades by the parity of their number: even ones may be changed, odd ones deleted.
  // Sales have numbers divisible by four, so they are never deleted.
  const mayChange = ({ id }: LedgerTrade) => Number(id.split('-')[1]) % 2 === 0

  // Puts the new tab in the place of the old one, so later steps find it under the same index.
  const reload = async (tab: ReviewTab, index: number) => void (tabs[index] = await tab.reload())

  const steps: ((tab: ReviewTab, index: number) => unknown)[] = [
    (tab) => {
      const { id, trades } = pick(tab.state.holdings)
      tab.state.updateHolding(id, { trades: [...trades, trade()] })
    },
    (tab) => {
      const { id, trades } = pick(tab.state.holdings)
      const changed = pick(trades)
      const fees = Math.ceil(random() * 500) / 100
      const after = trades.map((own) => (own === changed ? { ...own, fees } : own))
      if (mayChange(changed)) tab.state.updateHolding(id, { trades: after })
    },
    (tab) => {
      const { id, trades } = pick(tab.state.holdings)
      const deleted = pick(trades)
      if (mayChange(deleted)) return
      tab.state.updateHolding(id, { trades: trades.filter((own) => own !== deleted) })
      made.trades.delete(deleted.id)
    },
    (tab) => {
      const amount = Math.ceil(random() * 1e5) / 100
      tab.state.addCapital(amount)
      // addCapital puts its entry first and does so synchronously, so index 0 is the deposit just
      // made.
      made.deposits.set(tab.state.capitalLedger[0]!.id, amount)
    },
    (tab) => {
      // A tab may have no entries yet, and pick needs at least one.
      if (tab.state.capitalLedger.length === 0) return
      const { id } = pick(tab.state.capitalLedger)
      tab.state.deleteCapitalEntry(id)
      made.deposits.delete(id)
    },
    (tab) => {
      const line = `line ${++count}`
      tab.state.appendNote('plan', line)
      made.lines.add(line)
    },
    (tab) => (tab.network = pick([offline, loseAnswer, (pass) => pass(), (pass) => pass()])),
    reload,
    ({ state }) => state.hydrateFromCloud(),
    ({ review }) => review.storage.read(),
    ({ review }) => review.storage.flush(),
    () => {
      // The turn is chosen now but runs after the earlier ones, so isServiceUp tells the state
      // once the whole chain has ended.
      const turn = isServiceUp ? () => service.stop() : () => service.restart()
      power = power.then(turn)
      isServiceUp = !isServiceUp
    },
  ]

  // The entry that everything is sold from is never deleted.
  count++
  // Dated before all other trades, which begin on the 10th. Its 100,000 units outlast the sales:
  // 120 steps of at most 100 units take 12,000.
  const stock = { ...trade(), date: '2026-03-01', side: 'buy' as const, quantity: 1e5 }
  first.state.upsertHolding({ ...SHARE, trades: [stock] })
  // The first tab sends its holding before the others load, so each tab has a holding to pick when
  // the random steps begin.
  for (const tab of tabs) {
    await tab.review.outbox.settle()
    await tab.state.hydrateFromCloud()
  }
  for (let step = 0; step < STEPS; step++) {
    const index = Math.floor(random() * tabs.length)
    const next = pick(steps)
    const work = next(tabs[index]!, index)
    // Half of what a tab does is still under way when the next one begins.
    if (next === reload || random() > 0.5) await work
  }

  // The last turn must be over before it is known whether a restart is needed.
  await power
  if (!isServiceUp) await service.restart()
  // One round isn't enough: what the last tab sends in it reaches the first tab in the next.
  for (let round = 0; round < 3; round++) {
    for (const tab of tabs) {
      tab.network = (pass) => pass()
      await tab.review.storage.read()
      await tab.state.hydrateFromCloud()
      await tab.review.storage.flush()
    }
  }

  const ledgers = tabs.map(({ state }) => tellLedger(state))
  // Nothing may still wait in the outbox, neither unsent nor refused.
  expect(ledgers[0]).toMatchObject({ owed: [], error: null })
  for (const ledger of ledgers) expect(ledger).toEqual(ledgers[0])
  expect(new Set(ledgers[0]!.trades)).toEqual(made.trades)
  // The comparison as sets hides a doubled trade, and the length reveals it.
  expect(ledgers[0]!.trades).toHaveLength(made.trades.size)
  expect(Object.fromEntries(ledgers[0]!.deposits)).toEqual(Object.fromEntries(made.deposits))
  expect(ledgers[0]!.lines.toSorted()).toEqual([...made.lines].toSorted())

  const { holdings, capitalLedger } = tabs[0]!.state
  const deposits = capitalLedger.reduce((sum, { amount }) => sum + exact(amount), 0n)
  // Amounts count in units of the eighth decimal, but price times quantity has sixteen, so
  // deposits are scaled once more.
  let cash = deposits * SCALE
  for (const { trades } of holdings) {
    const own = replayExactly(trades)
    cash += own.cash
    const { costBasis, realizedPnl } = computePositionFromTrades(trades)
    // Seven digits allow a difference below 0.00000005, which leaves room for floating-point
    // rounding in the tested code.
    expect(costBasis).toBeCloseTo(own.cost, 7)
    expect(realizedPnl).toBeCloseTo(own.profit, 7)
  }
  expect(estimateCashBalance(0, capitalLedger, holdings)).toBeCloseTo(Number(cash) / Number(SCALE * SCALE), 7)
})

/**
 * Reduces a tab to what must agree everywhere. Trades and positions are sorted, so their order in
 * the store doesn't matter.
 */
function tellLedger({ holdings, capitalLedger, notesByDate, reviewDate, outbox, cloudError }: ReviewTab['state']) {
  return {
    owed: outbox.map(({ id, refusal }) => `${id} ${refusal ?? ''}`),
    error: cloudError,
    trades: holdings.flatMap(({ trades }) => trades.map(({ id }) => id)).toSorted(),
    positions: holdings.map(({ id, quantity, avgCost }) => [id, quantity, avgCost].join(' ')).toSorted(),
    deposits: capitalLedger.map(({ id, amount }) => [id, amount] as const),
    lines: (notesByDate[reviewDate]?.plan ?? '').split('\n').filter(Boolean),
  }
}

const SCALE = 100_000_000n

/** As a whole number of the eighth decimal. */
function exact(amount: number): bigint {
  // 12.5 becomes "12.50000000" and then 1250000000n. The fixed eight decimals let the two parts
  // simply be joined.
  const [whole = '', decimals = ''] = amount.toFixed(8).split('.')
  return BigInt(whole + decimals)
}

/** Sums in fractions, whose denominators never round. */
function replayExactly(trades: readonly LedgerTrade[]) {
  let [quantity, cash] = [0n, 0n]
  // Cost and released cost as fractions over one denominator each.
  let cost = { top: 0n, bottom: 1n }
  let profit = { top: 0n, bottom: 1n }
  for (const trade of trades.toSorted(compareLedgerTrades)) {
    const units = exact(trade.quantity)
    const value = units * exact(trade.price)
    // Fees are scaled twice to match value, which is a product of two scaled numbers.
    const fees = exact(trade.fees ?? 0) * SCALE
    if (trade.side === 'buy') {
      cash -= value + fees
      cost = { top: cost.top + (value + fees) * cost.bottom, bottom: cost.bottom }
      quantity += units
      continue
    }
    // A sale releases cost in proportion to the units held: with 10 units that cost 100, selling 4
    // releases 400/10, which is 40. Something must be held, or the denominator becomes zero.
    const released = { top: cost.top * units, bottom: cost.bottom * quantity }
    const proceeds = value - fees
    cash += proceeds
    // Adds proceeds and takes off the released cost over a common denominator. Proceeds of 50
    // against that 400/10 give (50 * 10 - 400) / 10, which is 10.
    profit = {
      top: (profit.top + proceeds * profit.bottom) * released.bottom - released.top * profit.bottom,
      bottom: profit.bottom * released.bottom,
    }
    // Uses the quantity from before the sale, so the subtraction has to follow: 100 * 6 / 10
    // leaves a cost of 60.
    cost = { top: cost.top * (quantity - units), bottom: cost.bottom * quantity }
    quantity -= units
  }
  return { cash, cost: toNumber(cost), profit: toNumber(profit) }
}

function toNumber({ top, bottom }: { top: bigint; bottom: bigint }): number {
  // Divides as whole numbers first, which drops less than one unit of the sixteenth decimal, and
  // converts to floating point last.
  return Number(top / bottom) / Number(SCALE * SCALE)
}
