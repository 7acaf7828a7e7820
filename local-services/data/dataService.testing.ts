/*
 * Gives tests a running data service on a loopback port, with helpers that send requests as a
 * known account. `startDataService` builds the service and server and registers their shutdown
 * with the current test, so it must be called while a test runs. Its helpers build on each other:
 * `ask` returns the raw response, `read` insists on success and parses the JSON, and `unwrap` and
 * `bars` go on from there.
 */
import { onTestFinished } from 'vitest'
import { serveOnLoopback } from '#local-services/http/serveOnLoopback.ts'
import { MarketClock } from '#local-services/market/MarketClock.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import type { Adjustment, BarInterval } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES, type Success } from '#packages/core/wire/dataRoutes.ts'
import { checkBarsResponse } from '#packages/core/wire/parseBars.ts'
import { createDataService } from './createDataService.ts'

export const SHARE = 'cn.stock.sse.600519'
export const COIN = 'global.crypto-spot.binance.btcusdt'
export const FUTURE = 'cn.futures-continuous.shfe.rb'
export const PAGE_ORIGIN = 'http://127.0.0.1:5173'

/** The market only caches results, so the tests can share it. */
export const market = new SimulatedMarket()

/** A time of 2026 in Beijing, such as "03-03 10:00:07". The 3rd of March is a Tuesday. */
export const beijing = (time: string) => Date.parse(`2026-${time.replace(' ', 'T')}+08:00`)

export interface Asking {
  /** "ann" and "bob" are the valid ones, each of its own account. Null sends none. */
  token?: string | null
  /**
   * A string is sent as it is, anything else as JSON.
   */
  body?: unknown
  /**
   * POST if there is a body, else GET.
   */
  method?: string
  /**
   * Spread after the token's header, so an `Authorization` given here replaces it.
   */
  headers?: Record<string, string>
  signal?: AbortSignal
}

export type TestService = Awaited<ReturnType<typeof startDataService>>

/** On a free port until the test ends, with a clock that stands still. */
export async function startDataService(startMs = beijing('03-03 10:00:07'), ownMarket = market) {
  // The time source is constant, so market time changes only when a test sets the clock.
  const clock = new MarketClock(() => 0)
  clock.set({ startMs })
  const service = createDataService({
    market: ownMarket,
    clock,
    // An unknown token resolves to undefined, which stands for no account.
    checkToken: (token) => Promise.resolve(['ann', 'bob'].find((account) => account === token)),
    // The colon makes the whole port count: 5173 matches, while 173 does not.
    isPagePort: (port) => PAGE_ORIGIN.endsWith(`:${port}`),
    hasFaultRoute: true,
  })
  const server = await serveOnLoopback(service.fetch, { port: 0 })
  onTestFinished(async () => {
    service.dispose()
    await server.close()
  })

  // The default token applies only when `token` is left out; null passes through and drops the
  // header. Without a body, `JSON.stringify` returns undefined and `fetch` sends none.
  const ask = (path: string, { token = 'ann', body, method = body ? 'POST' : 'GET', headers, signal }: Asking = {}) =>
    fetch(server.origin + path, {
      method,
      signal,
      headers: { ...(token !== null && { Authorization: `Bearer ${token}` }), ...headers },
      body: typeof body === 'string' ? body : JSON.stringify(body),
    })
  const read = async <Reply>(path: string, asking?: Asking) => {
    const response = await ask(path, asking)
    // Puts the reply's text into the error, so that a failed test shows why the service refused.
    if (!response.ok) throw new Error(`${path}: ${await response.text()}`)
    return (await response.json()) as Reply
  }
  return {
    port: server.port,
    clock,
    faults: service.faults,
    ask,
    read,
    unwrap: async <Data>(path: string, asking?: Asking) => (await read<Success<Data>>(path, asking)).data,
    /** Fails unless the page passes a client's checks. */
    bars: async (instrumentId: string, interval: BarInterval, more: Record<string, string | number> = {}) => {
      // `more` comes last and can override each default. Its keys are the names on the wire, such
      // as `before_ms`.
      const asked = { instrument_id: instrumentId, interval, adjustment: 'qfq', prepost: 'false', limit: 100, ...more }
      const query = new URLSearchParams(Object.entries(asked).map(([key, value]) => [key, String(value)]))
      return checkBarsResponse(await read(`${DATA_ROUTES.bars}?${query.toString()}`), {
        instrumentId,
        interval,
        adjustment: asked.adjustment as Adjustment,
        prepost: asked.prepost === 'true',
        beforeMs: query.has('before_ms') ? Number(query.get('before_ms')) : undefined,
        limit: asked.limit,
      })
    },
  }
}
