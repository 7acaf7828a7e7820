/*
 * Runs the upkeep of charted instruments against the workspace store and reads the outcome back
 * from it. The instruments are listed as active or inactive first, then opened in a layout of four
 * charts, and then the switch runs, either called directly or through its hook. The last test
 * compares binding fingerprints and needs no store.
 */
import { expect, test } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { DEFAULT_SYMBOL } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { collectToasts, listUsStock, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import {
  instrumentBindingFingerprint,
  switchInactiveSymbols,
  useAutoSwitchInactiveSymbol,
} from './currentSymbolUpkeep.ts'

const currentCode = () => workspace().currentSymbol?.code

/**
 * Puts GONE in the current chart, LOST in override 1 and MSFT in override 2, so that a switch has
 * one instrument to replace, one to drop and one to leave alone.
 */
function openWorkspaceWith(watched: string[]): void {
  for (const code of ['GONE', 'LOST']) listUsStock(code, 'inactive')
  for (const code of ['AAPL', 'MSFT']) listUsStock(code)
  useAppStore.setState({ watchlist: watched.map((code) => usStock(code)) })
  workspace().setChartLayout({ rows: 2, cols: 2 })
  workspace().setCurrentSymbol(usStock('GONE'))
  workspace().setChartOverride(1, usStock('LOST'))
  workspace().setChartOverride(2, usStock('MSFT'))
}

test.each([
  { name: 'the first active item of the watchlist', watched: ['GONE', 'LOST', 'AAPL', 'MSFT'], opens: 'AAPL' },
  { name: 'the default, when none is active', watched: ['LOST'], opens: DEFAULT_SYMBOL.code },
  { name: 'another, also when its record was refreshed meanwhile', meanwhile: 'GONE', opens: 'AAPL' },
  { name: 'nothing, when the user has opened another meanwhile', meanwhile: 'MSFT', opens: 'MSFT', toasts: 0 },
])('an inactive instrument is replaced by $name', async ({ watched = ['AAPL'], meanwhile, opens, toasts = 1 }) => {
  await speak('en')
  openWorkspaceWith(watched)
  const messages = collectToasts()
  // Not awaited yet: the run has already taken its snapshot of the store, so the change below
  // falls between that snapshot and the end of the lookups.
  const run = switchInactiveSymbols(new AbortController().signal)
  // With GONE this is a new record of the same instrument, which must still be replaced. With MSFT
  // it is a different instrument, which must stay.
  if (meanwhile)
    workspace().setCurrentSymbol(usStock(meanwhile, { instrumentId: `global.us-stock.${meanwhile.toLowerCase()}` }))
  await run
  expect(currentCode()).toBe(opens)
  expect(workspace().chartOverrides).toEqual({ 2: usStock('MSFT') })
  // The message names the instrument that was replaced, not its successor.
  expect(messages).toEqual(Array.from({ length: toasts }, () => expect.stringContaining('GONE')))
})

test('a chart that has borrowed a delisted instrument from the watchlist gets a listed one', async () => {
  for (const code of ['NVDA', 'TSLA']) listUsStock(code)
  // The four active items are just enough to fill four charts without a repeat, with LOST and GONE
  // standing between them.
  openWorkspaceWith(['AAPL', 'LOST', 'GONE', 'MSFT', 'NVDA', 'TSLA'])
  await switchInactiveSymbols(new AbortController().signal)
  const shown = Object.values(workspace().chartSessions).map(({ symbol }) => symbol!.code)
  expect(shown.sort()).toEqual(['AAPL', 'MSFT', 'NVDA', 'TSLA'])
})

test('the switch runs once for each account', async () => {
  openWorkspaceWith(['AAPL'])
  const { rerender, act } = await renderHook(
    (accountKey?: string) => useAutoSwitchInactiveSymbol({ enabled: true, accountKey: accountKey! }),
    { initialProps: 'ann' },
  )
  await expect.poll(currentCode).toBe('AAPL')
  // Going through null flips hasSymbol, which makes the effect run again. GONE then stays, because
  // this account has been dealt with.
  await act(() => useAppStore.setState({ currentSymbol: null }))
  await act(() => workspace().setCurrentSymbol(usStock('GONE')))
  expect(currentCode()).toBe('GONE')
  // The new key differs from the remembered one, so the switch runs again.
  await rerender('bob')
  await expect.poll(currentCode).toBe('AAPL')
})

test('bindings that differ only in case, spaces and order have one fingerprint', () => {
  const [first, second] = [{ source: 'a', exchange: 'SSE', capabilities: ['bar', 'quote'] }, { source: 'b' }]
  // Besides the case and the spaces, the order of both lists is changed and an empty capability
  // added, which the fingerprint leaves out.
  const respelled = [{ source: ' B' }, { source: 'A', exchange: 'sse ', capabilities: ['Quote', '', 'bar'] }]
  expect(instrumentBindingFingerprint(respelled)).toBe(instrumentBindingFingerprint([first, second]))
  expect(instrumentBindingFingerprint([first])).not.toBe(instrumentBindingFingerprint([first, second]))
})
