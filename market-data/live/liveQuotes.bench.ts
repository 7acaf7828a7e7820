/*
 * Times quote events on their whole way from raw stream bytes through the market client, the
 * polling host and the manager to a quote listener, against a baseline that merely parses the same
 * JSON texts. The bytes are encoded once, and the transport hands the client a stream body whose
 * controller stays here, so each round can push them again. All subscriptions are made before the
 * first round.
 */
import { MarketDataSSE } from '#packages/core/stream/market/MarketDataSSE.ts'
import { marketStreamShardForInstrument } from '#packages/core/wire/stream.ts'
import { OperationsEventsSharedClient } from '#services/live/OperationsEventsSharedClient.ts'
import { RealtimePollingHost } from '#services/live/RealtimePollingHost.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { RealtimeDataManager } from './realtimeDataManager.ts'

const EVENTS = 20_000
const INSTRUMENTS = 500
const CHUNK_BYTES = 16 * 1024

const idOf = (n: number) => `cn.stock.sse.${600_000 + (n % INSTRUMENTS)}`

/**
 * The price runs from 1400.00 to 1409.76. Since 977 is no multiple of 500, an instrument's price
 * differs between neighbouring events: 600000 gets 1400.00 at n = 0 and 1405.00 at n = 500.
 */
const texts = Array.from({ length: EVENTS }, (_, n) => {
  const [instrumentId, serverTime, last] = [idOf(n), 1_772_503_207_000 + n, (140_000 + (n % 977)) / 100]
  const figures = { last, open: 1401.5, high: 1420.88, low: 1395.02, previousClose: 1400.1, volume: 9000 + n }
  return JSON.stringify({
    version: 3,
    streamId: '1-0',
    sequence: serverTime * 1000,
    serverTime,
    shard: marketStreamShardForInstrument(instrumentId),
    cursor: `1-0@${serverTime}`,
    type: 'quote.upsert',
    data: { instrumentId, state: 'ready', asOfMs: serverTime, ...figures, turnover: 1e9 + n, revision: n },
  })
})
const bytes = new TextEncoder().encode(texts.map((text) => `event: data\ndata: ${text}\n\n`).join(''))

let stream!: ReadableStreamDefaultController<Uint8Array>
const body = new ReadableStream<Uint8Array>({ start: (controller) => void (stream = controller) })
/**
 * A promise that stays pending, so these requests neither succeed nor fail during a round.
 */
const never = () => new Promise<never>(() => {})
const host = new RealtimePollingHost({
  createMarketClient: (options) =>
    new MarketDataSSE({ ...options, transport: { openStream: () => Promise.resolve({ body }), subscribe: never } }),
  createEventsClient: (options) => new OperationsEventsSharedClient({ ...options, openStream: never }),
})
const manager = new RealtimeDataManager(host, ({ instrumentId }) => Promise.resolve(instrumentId!))
for (let n = 0; n < INSTRUMENTS; n++) {
  manager.subscribe({ code: String(600_000 + n), name: '', market: 'SH', type: 'stock', instrumentId: idOf(n) })
}

function streamAllEvents(): Promise<void> {
  // The client would otherwise drop the events of every later round as repeats.
  host.forceResync('bench')
  for (let start = 0; start < bytes.length; start += CHUNK_BYTES) {
    stream.enqueue(bytes.subarray(start, start + CHUNK_BYTES))
  }
  // The listener may come after the enqueueing, because the client reads the chunks
  // asynchronously. One lost event would leave this promise pending.
  return new Promise((resolve) => {
    let received = 0
    const release = manager.addQuoteListener(() => {
      if (++received < EVENTS) return
      release()
      resolve()
    })
  })
}

await compareSpeed({
  name: '20,000 quote events, from bytes in 16 KB chunks to the quote listener',
  goal: 4,
  subject: streamAllEvents,
  baseline: () => texts.reduce((count, text) => count + Number(JSON.parse(text) !== null), 0),
})
manager.destroy()
