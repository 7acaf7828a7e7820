/*
 * Runs the status hook in a real render against a stubbed `fetch`, and checks which tag, error and
 * change it settles on. The tests share the page's stores and caches, so most of them open a
 * workspace, set the account and pick an instrument code of their own before rendering. Results
 * arrive through effects and promises, hence the polling expectations.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { ingestSnapshotQuote } from '#market-data/quotes/quotesStore.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { watchReachability } from '#services/http/reachability.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { useMarketDataStatus } from './useMarketDataStatus.ts'

/**
 * Its quote is polled, so a failed read alone marks it as degraded. SHARE is read once, and its
 * failure shows only while its series has nothing either.
 */
const COIN: StockInfo = { code: 'BTC/USDT', name: '', market: 'FX', type: 'crypto' }
const SHARE: StockInfo = { code: '600519', name: '', market: 'SH', type: 'stock' }

test('a polled quote that cannot be read is called offline, which says nothing about the next instrument', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  adoptCredentials('ann', 'ann')
  // Every request fails alike, whatever its address.
  vi.stubGlobal('fetch', () => Promise.resolve(new Response('{}', { status: 400 })))
  // Registered as a cleanup, so the stub goes even when an expectation fails.
  onTestFinished(() => void vi.unstubAllGlobals())
  workspace().setCurrentSymbol(COIN)
  const { result } = await renderHook(() => useMarketDataStatus())
  const offline = { level: 'loading', text: 'Offline', detail: 'No quote has arrived yet' }
  await expect.poll(() => result.current.freshnessTag).toEqual(offline)

  workspace().setCurrentSymbol(SHARE)
  // Against a previous close of 100, a price of 110 gives a change of 10 and 10 percent.
  ingestSnapshotQuote(SHARE, { price: 110, preClose: 100 })
  await expect.poll(() => result.current).toMatchObject({ quoteDegraded: false, change: 10, changePercent: 10 })
  expect(result.current.freshnessTag?.text).not.toMatch(/offline/i)
})

test('a quote that needs an account is no outage', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  useAuthStore.setState({ isLoggedIn: false })
  const answer = vi.fn(() => Promise.resolve(new Response('{}', { status: 401 })))
  vi.stubGlobal('fetch', answer)
  onTestFinished(() => void vi.unstubAllGlobals())
  // A failed quote read cools down for 10 s under a key made from the instrument, so another code
  // keeps the earlier test's failure out of this one.
  workspace().setCurrentSymbol({ ...COIN, code: 'ETH/USDT' })
  const { result } = await renderHook(() => useMarketDataStatus())
  // Waiting for the error first matters: before any answer the tag is not "Offline" either, and
  // the next check would prove nothing.
  await expect.poll(() => result.current.quoteError).toBeTruthy()
  expect(result.current.freshnessTag?.text).not.toBe('Offline')
})

test('without bars, a share whose quote cannot be read is not called loading for ever', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  adoptCredentials('ann', 'ann')
  vi.stubGlobal('fetch', () => Promise.resolve(new Response('{}', { status: 400 })))
  onTestFinished(() => void vi.unstubAllGlobals())
  workspace().setCurrentSymbol({ ...SHARE, code: '600036' })
  const { result } = await renderHook(() => useMarketDataStatus())
  await expect.poll(() => result.current.freshnessTag?.text).toBe('Offline')
  // The stored quote is enough for a share that is not polled: the hook's own read has still
  // failed, yet the tag moves from "Offline" to "Delayed".
  ingestSnapshotQuote({ ...SHARE, code: '600036' }, { price: 110, preClose: 100 })
  const delayed = { level: 'delayed', text: 'Delayed', detail: 'Showing the last quote received' }
  await expect.poll(() => result.current.freshnessTag).toEqual(delayed)
})

test('a chart that has loaded without bars waits for nothing', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  useAuthStore.setState({ isLoggedIn: false })
  // A demand to sign in does not count as a failure. With another error the hook would say
  // "Offline" before it looked at whether the chart is empty.
  vi.stubGlobal('fetch', () => Promise.resolve(new Response('{}', { status: 401 })))
  onTestFinished(() => void vi.unstubAllGlobals())
  workspace().setCurrentSymbol({ ...SHARE, code: '600037' })
  const { beginChartSessionRequest, replaceChartSessionCandles, finishChartSessionRequest } = workspace()
  const requestId = beginChartSessionRequest('chart-0', workspace().currentSymbol!, '5m')
  const { result, act } = await renderHook(() => useMarketDataStatus())
  // The request is still open here, so the empty chart counts as loading.
  await expect.poll(() => result.current.freshnessTag?.level).toBe('loading')
  // Both steps are needed: an empty list alone does not end the loading, and the tag disappears
  // only once the request is finished.
  await act(() => {
    replaceChartSessionCandles('chart-0', [], { requestId })
    finishChartSessionRequest('chart-0', requestId)
  })
  await expect.poll(() => result.current.freshnessTag).toBe(null)
})

test('an instrument that the catalogue does not know has no quote, and the service is not called offline', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  adoptCredentials('ann', 'ann')
  // An empty catalogue answer makes the instrument unresolvable, which the hook reports as a
  // missing quote and not as an outage.
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({ instruments: [] })))
  onTestFinished(() => void vi.unstubAllGlobals())
  workspace().setCurrentSymbol({ ...SHARE, code: '600999' })
  const { result } = await renderHook(() => useMarketDataStatus())
  await expect.poll(() => result.current.freshnessTag?.text).toBe('No quote for this instrument')
})

test('what could not be read while the service was away is read again when it is back', async () => {
  await Promise.all([speak('en'), openWorkspace()])
  adoptCredentials('ann', 'ann')
  // Daily statistics are not read for a guest, so the last expectation needs a login.
  useAuthStore.setState({ isLoggedIn: true })
  let isAway = true
  // The probes look up `fetch` when they are called, so those made after the stub is in place
  // reach it.
  onTestFinished(watchReachability({ data: () => fetch('/'), operations: () => fetch('/') }))
  // Reads the flag at each request, so one stub serves both the outage and the return.
  vi.stubGlobal('fetch', () =>
    Promise.resolve(
      isAway
        ? new Response('{}', { status: 503 })
        : Response.json({ rows: [{ ts_code: '600004.SH', trade_date: '20260302', pe_ttm: 35 }] }),
    ),
  )
  onTestFinished(() => void vi.unstubAllGlobals())
  workspace().setCurrentSymbol({ ...SHARE, code: '600004' })
  const { result } = await renderHook(() => useMarketDataStatus())
  await expect.poll(() => result.current.freshnessTag?.text).toBe('Offline')
  isAway = false
  // The event is sent again on each pass, until the retried read has delivered the 35 from the
  // stubbed row.
  await expect
    .poll(() => {
      // It makes the page ask its services at once.
      window.dispatchEvent(new Event('online'))
      return result.current.dailyBasic?.peTtm
    })
    .toBe(35)
})
