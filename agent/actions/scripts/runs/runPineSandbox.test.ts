import { expect, test, vi } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { generateBars } from '#chart/engine/bars/generateBars.testing.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { AnsweringWorker } from '#scripts/runtime/pool/FakeScriptWorker.testing.ts'
import { runPineSandbox } from './runPineSandbox.ts'

test('an indicator that calls an unknown function says so beside its empty value', async () => {
  await speak('en')
  vi.stubGlobal('Worker', AnsweringWorker)
  const { plots, warnings } = await runPineSandbox({
    source: '//@version=5\nindicator("Mine")\nplot(ta.foo(close), "Foo")',
    sourceSha256: 'a'.repeat(64),
    kind: 'indicator',
    mode: 'run',
    signal: new AbortController().signal,
    candles: generateBars({ count: 50, intervalMs: DAY_MS }),
    interval: '1d',
    adjustment: 'none',
    symbol: { code: 'AAPL', name: 'Apple', market: 'US', type: 'stock' },
  })
  expect({ plots, warnings }).toEqual({
    plots: [{ name: 'Foo', last: null }],
    warnings: [expect.stringContaining('ta.foo')],
  })
})
