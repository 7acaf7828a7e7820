/*
 * Checks the bar inspector's caching and resting periods, and the conversion of shape conditions
 * into marks. The inspector tests count calls of a mocked submit, since a remembered or resting
 * script must not reach it. Time is moved by hand there, so no test waits for a cooldown.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { createScriptBarInspector, type InspectedScript } from './createScriptBarInspector.ts'
import { plotshapeConditionsToMarks } from './plotshapeConditionsToMarks.ts'

const candles = generateBars({ count: 10 })

/** Its script answers with the number of bars that it was given. */
function openInspector(outcome: () => unknown = () => undefined) {
  // The outcome is awaited first, so it can move the clock or throw before the bar count is
  // returned.
  const submit = vi.fn(async (_script: InspectedScript, bars: readonly unknown[]) => (await outcome(), bars.length))
  const onScriptDisabled = vi.fn()
  const inspector = createScriptBarInspector({
    submit,
    onScriptDisabled,
    slowThresholdMs: 100,
    slowCooldownMs: 1000,
    failureCooldownMs: 1000,
  })
  const scripts = [{ scriptId: 'a', cacheScope: '' }]
  const inspect = async (barIndex: number, seriesKey = 'one') =>
    (await inspector.inspect({ scripts, barIndex, candles, seriesKey })).get('a')
  return { inspect, submit, onScriptDisabled }
}

test('each bar of a series is run once, and the newest never', async () => {
  const { inspect, submit } = openInspector()
  // Two calls at once share one running promise, and the third reads the cache. Bars 0 to 3 make
  // 4, while bar 9 is the last of ten and gives no result.
  expect([...(await Promise.all([inspect(3), inspect(3)])), await inspect(3), await inspect(9)]).toEqual([
    4,
    4,
    4,
    undefined,
  ])
  expect(submit).toHaveBeenCalledTimes(1)
  // Another series key empties the cache, so the same bar is run again.
  await inspect(3, 'other')
  expect(submit).toHaveBeenCalledTimes(2)
})

test.each([
  { name: 'slow', outcome: () => vi.setSystemTime(Date.now() + 200), reports: [['a', 'slow']] },
  { name: 'failing', outcome: () => Promise.reject(new Error('broken')), reports: [] },
])('a $name script rests for a while', async ({ outcome, reports }) => {
  // Only Date is faked: it stands still until a test sets it, while promises go on as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { inspect, submit, onScriptDisabled } = openInspector(outcome)
  await inspect(1)
  // Another bar than before, so that only the rest, and not the cache, can explain the missing
  // second run.
  await inspect(2)
  expect({ runs: submit.mock.calls.length, reports: onScriptDisabled.mock.calls }).toEqual({ runs: 1, reports })
  // Exactly the cooldown of 1000 ms passes. A rest ends at that very moment, not after it.
  vi.setSystemTime(Date.now() + 1000)
  await inspect(2)
  expect(submit).toHaveBeenCalledTimes(2)
})

test("a shape's marks take the colour and the price of their own bar where it has one", () => {
  const shape = {
    conditions: [true, false, true],
    color: 'red',
    colors: [null, null, 'blue'],
    prices: Float64Array.of(NaN, 1, 2),
    panel: 1,
  }
  expect(plotshapeConditionsToMarks([shape])).toMatchObject([
    { barIndex: 0, color: 'red', price: undefined, style: 'circle', panel: 1 },
    { barIndex: 2, color: 'blue', price: 2 },
  ])
})
