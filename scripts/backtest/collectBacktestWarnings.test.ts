/*
 * Pins the wording, order and bar numbers of the warnings that one run's events give in English.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { collectBacktestWarnings } from './collectBacktestWarnings.ts'

test('each event of a run is told with its own bar and quantity, counted from 1', async () => {
  await speak('en')
  const window = {
    closedTrades: [{}],
    rejections: [],
    exitWithoutTriggersCount: 2,
    pendingOrdersAtEnd: 3,
    riskHaltBars: [4],
    marginCallBars: [6, 9],
    fills: [
      { orderId: 'margin_call_1', barIndex: 6, qty: 0.1 },
      { orderId: 'margin_call_2', barIndex: 6, qty: 0.2 },
      { orderId: 'Long', barIndex: 9, qty: 50 },
      { orderId: 'margin_call_3', barIndex: 9, qty: 8 },
    ],
  }
  const input = { window, scriptResult: { strategyCommands: [] }, warmupCount: 0, openQty: 7, config: {} }
  // General tips come earlier in the list, and `slice(-6)` cuts them off. Index 6 is told as bar
  // 7, with 0.1 + 0.2 summed to exactly 0.3. On index 9 the `Long` fill of 50 is not counted,
  // which leaves 8.
  expect(collectBacktestWarnings(input as never).slice(-6)).toEqual([
    'Exit orders ignored for lack of a stop, target or trail: 2.',
    'Bar 7: a margin call closed a quantity of 0.3.',
    'Bar 10: a margin call closed a quantity of 8.',
    'Bar 5: a risk rule halted trading.',
    'Orders still unfilled at the end: 3.',
    'A position of 7 is still open at the end. The return leaves it out.',
  ])
})
