/*
 * Times the data service over a real loopback socket and reports the figures against goals: first
 * how long a page of bars takes, then how much CPU time a live stream costs. Both parts share one
 * simulated market, one server and a clock that moves only when it is set. The top-level code
 * starts the service, runs the two parts one after the other, so that the stream adds no load to
 * the page times, and then disposes of the service and closes the server.
 */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { serveOnLoopback } from '#local-services/http/serveOnLoopback.ts'
import { MarketClock } from '#local-services/market/MarketClock.ts'
import { TICK_MS } from '#local-services/market/prices/DayPath.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { DAY_MS } from '#packages/core/markets/zones/days.ts'
import { BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { median, reportFigure } from '#tools/testing/compareSpeed.ts'
import { seededRandom } from '#tools/testing/seededRandom.ts'
import { createDataService } from './createDataService.ts'

const START_MS = Date.parse('2026-12-22T10:40:07+08:00')
const FOUR_YEARS_MS = 4 * 365 * DAY_MS
const SAMPLE = ['600519.SH', 'AAPL', 'CU9999.SHF', 'EUR/USD', 'BTC/USDT']
const LIVE_SERIES = 500
const TICKS = 40

const market = new SimulatedMarket()
const { instruments } = market.catalogueAt(START_MS)
const clock = new MarketClock()
clock.set({ startMs: START_MS, speed: 0 })
const service = createDataService({
  market,
  clock,
  checkToken: () => 'bench',
  isPagePort: () => false,
  hasFaultRoute: false,
})
const server = await serveOnLoopback(service.fetch, { port: 0 })
const headers = { Authorization: 'Bearer bench' }

await timePages()
await timeStream()
service.dispose()
await server.close()

/** Over the socket, from the request to the reply's last byte. */
async function timePages(): Promise<void> {
  const random = seededRandom(1)
  const sample = instruments.filter(({ displaySymbol }) => SAMPLE.includes(displaySymbol))
  for (const interval of BAR_INTERVALS) {
    const times: number[] = []
    for (let i = 0; i < 100; i++) {
      // Start points spread over the four years before the start time. The seeded generator
      // repeats the same sequence on each run, so runs ask for the same pages.
      const beforeMs = Math.round(START_MS - random() * FOUR_YEARS_MS)
      const query = `instrument_id=${sample[i % sample.length]!.instrumentId}&interval=${interval}&limit=1000&before_ms=${beforeMs}`
      const startMs = performance.now()
      const [reply] = (await once(get(`${server.origin}${DATA_ROUTES.bars}?${query}`, { headers }), 'response')) as [
        IncomingMessage,
      ]
      // The reply emits "end" only once its body is consumed, and `resume` consumes it without
      // keeping it.
      await once(reply.resume(), 'end')
      times.push(performance.now() - startMs)
    }
    reportFigure({
      name: `a page of 1,000 ${interval} bars through the route`,
      value: median(times),
      goal: 5,
      unit: 'ms',
    })
  }
}

/** Each series is of another trading instrument and brings its quotes. The reading client's share is counted too. */
async function timeStream(): Promise<void> {
  // Keeps instruments whose quote is less than one tick old, as those in a closed session would
  // send no news.
  const trading = instruments.filter((instrument) => market.quote(instrument, START_MS).asOfMs > START_MS - TICK_MS)
  const series = trading
    .slice(0, LIVE_SERIES)
    .map(({ instrumentId }, i) => [instrumentId, [BAR_INTERVALS[i % BAR_INTERVALS.length]]] as const)
  const reader = (await fetch(server.origin + DATA_ROUTES.stream, { headers }))
    .body!.pipeThrough(new TextDecoderStream())
    .getReader()
  // The stream's first chunk carries the connection id, which the subscription must name. So the
  // stream is opened and read before subscribing.
  const connectionId = /"connectionId":"(.+?)"/.exec((await reader.read()).value!)![1]
  const subscription = {
    connectionId,
    channels: ['bar', 'quote'],
    instrumentIds: series.map(([instrumentId]) => instrumentId),
    instrumentIntervals: Object.fromEntries(series),
  }
  await fetch(server.origin + DATA_ROUTES.subscribe, { method: 'POST', headers, body: JSON.stringify(subscription) })

  // Taken after the subscription is answered, so that setting it up is not counted.
  const before = process.cpuUsage()
  for (let tick = 1; tick <= TICKS; tick++) {
    clock.set({ startMs: START_MS + tick * TICK_MS })
    // Reads on until a chunk carries this tick's server time, so the next tick starts only once
    // this one has arrived.
    while (!(await reader.read()).value!.includes(`"serverTime":${clock.now()}`));
  }
  const { user, system } = process.cpuUsage(before)
  // CPU time comes in microseconds, and the divisor is the market time in milliseconds. Over 40
  // ticks, work that takes as long as 4 ticks gives 10 %.
  const percent = (100 * (user + system)) / 1000 / (TICKS * TICK_MS)
  reportFigure({ name: `${series.length} live series on one stream`, value: percent, goal: 10, unit: '% of a core' })
  await reader.cancel()
}
