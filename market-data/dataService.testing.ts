// The real data service behind the page's `fetch`, in the same process and on the same fake clock.
import { EventEmitter } from 'node:events'
import { Socket } from 'node:net'
import { onTestFinished, vi } from 'vitest'
import { toCatalogInstrument } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { createDataService } from '#local-services/data/createDataService.ts'
import { beijing, market } from '#local-services/data/dataService.testing.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { MarketClock } from '#local-services/market/MarketClock.ts'
import type { Candle } from '#packages/core/bars/Candle.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { unlessAborted } from '#packages/core/lifetime/abort.ts'
import type { BarInterval, BarsResponseV3 } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { catalogInstrumentToStockInfo } from './instruments/catalogInstrumentToStockInfo.ts'

export { beijing }

const STEP_MS = 50

const repliesUnderWay = new Set<Promise<Response>>()

/** Stands between page and service. `serve` returns the service's own reply. */
type Interceptor = (request: Request, serve: () => Promise<Response>) => Promise<Response> | Response

/** Signs "ann" in; "bob" is the other valid token. Time stands still until the test moves it. */
export function connectDataService(nowMs = beijing('03-03 10:00:07')) {
  vi.useFakeTimers({ now: nowMs, toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  // The platform's timeout runs on the real clock, where a busy machine would end a read that the test holds still.
  const timeout = vi.spyOn(AbortSignal, 'timeout').mockImplementation((delayMs) => {
    const timer = new AbortController()
    setTimeout(() => timer.abort(new DOMException('The operation timed out.', 'TimeoutError')), delayMs)
    return timer.signal
  })
  const service = createDataService({
    market,
    clock: new MarketClock(() => Date.now()),
    checkToken: (token) => ['ann', 'bob'].find((account) => account === token),
    isPagePort: () => true,
    hasFaultRoute: false,
  })
  const incoming = { socket: new Socket() }
  const answer = async (request: Request) => {
    const response = await service.fetch(request, { incoming, outgoing: new EventEmitter() })
    if (response.headers.get('Content-Type')?.startsWith('text/event-stream')) return response
    return new Response(response.body && (await response.text()), response)
  }
  const requests: Request[] = []
  let interceptor: Interceptor | undefined
  vi.stubGlobal('fetch', async (url: string, init: RequestInit = {}) => {
    const request = new Request(url, { ...init, signal: null })
    const serve = () => {
      const reply = answer(request.clone()).finally(() => repliesUnderWay.delete(reply))
      repliesUnderWay.add(reply)
      return reply
    }
    requests.push(request)
    return unlessAborted(Promise.resolve(interceptor ? interceptor(request, serve) : serve()), init.signal)
  })
  adoptCredentials('ann', 'ann')
  onTestFinished(() => {
    service.dispose()
    timeout.mockRestore()
    vi.unstubAllGlobals()
    vi.useRealTimers()
  })

  const intercept = (next?: Interceptor) => void (interceptor = next)
  return {
    faults: service.faults,
    intercept,
    /** The requests so far whose path begins with `path`. */
    requestsTo: (path: string) => requests.filter(({ url }) => new URL(url).pathname.startsWith(path)),
    cutNetwork: () => intercept(() => Promise.reject(new TypeError('fetch failed'))),
    /** Lets a test change each page of bars on its way. */
    rewriteBars: (change: (reply: BarsResponseV3) => void) =>
      intercept(async ({ url }, serve) => {
        const response = await serve()
        if (!response.ok || new URL(url).pathname !== DATA_ROUTES.bars) return response
        const reply = (await response.json()) as BarsResponseV3
        change(reply)
        return Response.json(reply)
      }),
  }
}

/** The record that a search would give for a display symbol, such as "600519.SH" or "BTC/USDT". */
export function listedStock(displaySymbol: string): StockInfo {
  return listedStocks((instrument) => instrument.displaySymbol === displaySymbol)[0]!
}

export function listedStocks(isMeant: (instrument: Instrument) => boolean = () => true): StockInfo[] {
  const { instruments, day } = market.catalogueAt(Date.now())
  return instruments
    .filter(isMeant)
    .flatMap((instrument) => catalogInstrumentToStockInfo(toCatalogInstrument(instrument, day)) ?? [])
}

/** The newest bars as the simulated market has them now, past the service and every cache, adjusted as charts are. */
export function marketBars({ instrumentId }: StockInfo, interval: BarInterval, limit: number, beforeMs?: number) {
  const nowMs = Date.now()
  const instrument = market.catalogueAt(nowMs).find(instrumentId!)!
  return market
    .bars(instrument, { interval, limit, nowMs, beforeMs, adjustment: 'qfq' })
    .bars.map((bar) => figuresOf({ ...bar, time: bar.startMs }))
}

/** What two bars are compared by. */
export function figuresOf(bar: Pick<Candle, 'time' | 'open' | 'high' | 'low' | 'close' | 'volume' | 'turnover'>) {
  const { time, open, high, low, close, volume, turnover } = bar
  return { time, open, high, low, close, volume, turnover }
}

/** Moves the clock. It stands still while the service works, so that a busy machine cannot make a reply late. */
export async function pass(durationMs: number): Promise<void> {
  await finishReplies()
  for (let leftMs = durationMs; leftMs > 0; leftMs -= STEP_MS) {
    await vi.advanceTimersByTimeAsync(Math.min(STEP_MS, leftMs))
    await finishReplies()
  }
}

/** Moves the clock until the work has settled, and fails when that takes longer than the limit. */
export async function within<Result>(limitMs: number, work: Promise<Result>): Promise<Result> {
  let isSettled = false
  void Promise.allSettled([work]).then(() => (isSettled = true))
  for (let passedMs = 0; passedMs <= limitMs; passedMs += STEP_MS) {
    await pass(passedMs === 0 ? 0 : STEP_MS)
    if (isSettled) return work
  }
  throw new Error(`Still waiting after ${limitMs} ms`)
}

async function finishReplies(): Promise<void> {
  do {
    await Promise.allSettled(repliesUnderWay)
    await vi.advanceTimersByTimeAsync(0)
  } while (repliesUnderWay.size > 0)
}
