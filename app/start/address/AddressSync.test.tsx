/*
 * Runs the address hook against the browser's real history and the workspace store. Every test
 * starts on the entry of OWN with the entry of FIRST behind it, then steps back or changes the
 * store, and compares the chart with the address. A step back takes effect only later, so its
 * results are polled.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { canonicalSymbolKey } from '#packages/core/instruments/canonicalSymbolKey.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { readSymbolFromUrl } from '#packages/core/instruments/symbolInUrl.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { provideQuestionGuard, selectChartSymbol, updateChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { useAddressSync } from './AddressSync.ts'

const pageAddress = location.href
const named = () => readSymbolFromUrl(location)?.code
/**
 * A transient instrument is not written to the address, which therefore goes on naming OWN.
 */
const showQuestion = () =>
  useAppStore.setState({
    currentSymbol: usStock('QUESTION'),
    currentSymbolTransient: true,
    replayTrainingGuard: { active: true, hasPosition: false },
  })

beforeEach(async () => {
  await openWorkspace()
  useAppStore.setState({ currentSymbol: usStock('FIRST'), currentSymbolTransient: true })
  await renderHook(() => useAddressSync(true))
  // FIRST is transient and so not in the address yet. This change writes it into the current entry
  // and pushes a second one for OWN.
  workspace().setCurrentSymbol(usStock('OWN'))
  expect(named()).toBe('OWN')
})
// The tests share one page, so the guard lets everything pass again and the address is put back.
afterEach(() => {
  vi.unstubAllGlobals()
  provideQuestionGuard(() => Promise.resolve(true))
  history.replaceState(null, '', pageAddress)
})

test('a step back leads to the instrument that the workspace began with', async () => {
  history.back()
  await expect.poll(() => workspace().currentSymbol?.code).toBe('FIRST')
})

test.each([
  {
    name: 'late details of the shown instrument leave the address of the next one',
    change: (own: StockInfo) => updateChartSymbol(0, canonicalSymbolKey(own), own),
    expected: 'FIRST',
  },
  {
    name: 'a pick of the shown instrument brings its address back',
    change: (own: StockInfo) => selectChartSymbol(own, { trusted: 'catalog' }),
    expected: 'OWN',
  },
])('while a step back looks its instrument up, $name', async ({ change, expected }) => {
  // A request that never settles keeps the step back unfinished, so the change arrives while the
  // address is ahead of the chart.
  vi.stubGlobal('fetch', () => new Promise(() => {}))
  history.back()
  await expect.poll(named).toBe('FIRST')
  await change(usStock('OWN', { name: 'Own Inc.' }))
  // The new name proves that the change reached the chart, so an address that still says FIRST is
  // not due to a lost update.
  expect({ shown: workspace().currentSymbol?.name, named: named() }).toEqual({ shown: 'Own Inc.', named: expected })
})

test('the return from a question adds no history entry', () => {
  const entries = history.length
  showQuestion()
  // Five seconds exceed the one second that must lie between two entries, so the interval cannot
  // be what holds an entry back here.
  vi.setSystemTime(Date.now() + 5000)
  useAppStore.setState({ currentSymbol: usStock('OWN'), currentSymbolTransient: false })
  vi.useRealTimers()
  expect({ entries: history.length, named: named() }).toEqual({ entries, named: 'OWN' })
})

test('who steps back during a question and then stays with it keeps the address', async () => {
  const asked = vi.fn(() => Promise.resolve(false))
  provideQuestionGuard(asked)
  showQuestion()
  history.back()
  // Right after `back()` the address still says OWN. Waiting for the question first keeps the next
  // check from passing too early.
  await expect.poll(() => asked.mock.calls.length).toBe(1)
  await expect.poll(named).toBe('OWN')
  expect(workspace().currentSymbol?.code).toBe('QUESTION')
})
