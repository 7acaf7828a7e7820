/*
 * Presses the arrow keys on a watchlist whose panel is not rendered, and checks which share ends
 * up open. The tests open a workspace on a prepared device, put the list and the open share into
 * the store, and then call openWatchlistNeighbor. Pins and folded markets come from storage, the
 * list from the store.
 */
import { expect, test } from 'vitest'
import { toastStore } from '#app/kit/toast/toastStore.ts'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import { HABIT_KEYS } from '#packages/core/storage/storeKeys.ts'
import { writeStoredJson } from '#state/persistence/storedJson.ts'
import { ALL_GROUPS } from '#state/watchlist/watchlistSlice.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { deviceWith, listUsStock, openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { openWatchlistNeighbor } from './openWatchlistNeighbor.ts'

test('the keys walk through the hidden list as the panel would show it: the pinned row first', async () => {
  const [a, b, c] = ['AAA', 'BBB', 'CCC'].map((code) => usStock(code, { instrumentId: listUsStock(code) }))
  await openWorkspace(deviceWith({ watchlistPinnedSymbols: [canonicalSymbolKey(b!)] }))
  useAppStore.setState({ watchlist: [a!, b!, c!], currentSymbol: a! })
  // The pin makes the order BBB, AAA, CCC. Every step goes on from the share that the one before
  // it opened.
  for (const [key, code] of [
    ['ArrowUp', 'BBB'],
    ['ArrowDown', 'AAA'],
    ['ArrowDown', 'CCC'],
  ] as const) {
    await openWatchlistNeighbor(key)
    await expect.poll(() => workspace().currentSymbol?.code).toBe(code)
  }
})

test('when the market of the open share is folded, the keys go on from there', async () => {
  const [mainland, hongKong, american] = (['SH', 'HK', 'US'] as const).map((market) => {
    return usStock(market, { market, instrumentId: listUsStock(market) })
  })
  await openWorkspace(deviceWith({}))
  // The open Hong Kong share thus has no row of its own, and its place has to be worked out from
  // the shares that follow it.
  writeStoredJson(HABIT_KEYS.foldedMarkets, { [`${ALL_GROUPS}:HK`]: true })
  useAppStore.setState({ watchlist: [mainland!, hongKong!, american!], currentSymbol: hongKong! })
  await openWatchlistNeighbor('ArrowDown')
  expect(workspace().currentSymbol?.code).toBe('US')
})

test('the keys pass over a share that is no longer listed', async () => {
  const [a, c] = ['AAA', 'CCC'].map((code) => usStock(code, { instrumentId: listUsStock(code) }))
  const gone = usStock('GONE', { availabilityStatus: 'unsupported' })
  await openWorkspace(deviceWith({}))
  useAppStore.setState({ watchlist: [a!, gone, c!], currentSymbol: a! })
  await openWatchlistNeighbor('ArrowDown')
  expect(workspace().currentSymbol?.code).toBe('CCC')
})

test('when no other share can be opened, the keys say so once', async () => {
  const current = usStock('AAA', { instrumentId: listUsStock('AAA') })
  // Both are tried silently. Only the nearest is then selected again with its notice, hence one
  // toast for two failures.
  const gone = ['GONE', 'LOST'].map((code) => usStock(code, { availabilityStatus: 'unsupported' }))
  await openWorkspace(deviceWith({}))
  useAppStore.setState({ watchlist: [current, ...gone], currentSymbol: current })
  await openWatchlistNeighbor('ArrowDown')
  expect({ shown: workspace().currentSymbol?.code, toasts: toastStore.getState().toasts.length }).toEqual({
    shown: 'AAA',
    toasts: 1,
  })
})
