/*
 * Runs the search hook against a mocked catalogue and checks that an empty answer settles without
 * failure, while a rejected request settles as failed and leaves its retry waiting on both
 * services.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { speak } from '#app/i18n/speak.testing.ts'
import { marketDataApi } from '#market-data/facade/marketDataApi.ts'
import { watchReachability } from '#services/http/reachability.ts'
import { useScopedCatalogSearch } from './useScopedCatalogSearch.ts'

const SCOPES = ['hk-stock', 'etf'].map((key) => ({ key, label: key, category: key }))

test.each([
  { name: 'an answer without a match awaits no service', reply: () => Promise.resolve([]), failed: false },
  { name: 'a search without an answer awaits both', reply: () => Promise.reject(new TypeError()), failed: true },
])('$name', async ({ reply, failed }) => {
  await speak('en')
  vi.spyOn(marketDataApi, 'searchPickerCatalogGroups').mockImplementation(reply)
  onTestFinished(() => void vi.restoreAllMocks())
  // The kept answers outlive a test, so each case needs its own keyword.
  const { result } = await renderHook(() => useScopedCatalogSearch(`word ${failed}`, SCOPES))
  await expect.poll(() => result.current).toMatchObject({ loading: false, failed })
  const probe = vi.fn(() => Promise.resolve(new Response()))
  onTestFinished(watchReachability({ data: probe, operations: probe }))
  // Both services share one probe, so two calls mean one for each.
  expect(probe).toHaveBeenCalledTimes(failed ? 2 : 0)
})
