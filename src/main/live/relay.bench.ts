// The host's share in live prices: four windows, each with 200 instruments, and the events of one stream.
import { MarketDataSSE } from '#packages/core/stream/market/MarketDataSSE.ts'
import { OperationsEventsSSE } from '#packages/core/stream/events/OperationsEventsSSE.ts'
import { marketStreamShardForInstrument } from '#packages/core/wire/stream.ts'
import { PushQueue } from '#src/main/shell/browser/PushQueue.ts'
import type { ShellWindow } from '#src/main/shell/Shell.ts'
import { compareSpeed } from '#tools/testing/compareSpeed.ts'
import { MarketPollingCoordinator } from './MarketPollingCoordinator.ts'

const EVENTS = 1000
const WINDOWS = 4
const INSTRUMENTS = 200

/**
 * The number wraps after 200, so `idOf(200)` equals `idOf(0)`, and the 1,000 events give each
 * instrument five quotes.
 */
const idOf = (n: number) => `cn.stock.sse.${600_000 + (n % INSTRUMENTS)}`
const texts = Array.from({ length: EVENTS }, (_, n) => {
  // The time grows by one millisecond for each event, and the sequence made from it by 1,000, so
  // both rise strictly. The price runs from 1400 to 1409.76 and starts again at event 977.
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
/**
 * All events lie in one chunk, each closed by the blank line that ends an event in a stream.
 */
const bytes = new TextEncoder().encode(texts.map((text) => `event: data\ndata: ${text}\n\n`).join(''))

let stream!: ReadableStreamDefaultController<Uint8Array>
/**
 * `start` runs while the stream is being constructed, so `stream` is set before the next line. The
 * stream stays open between rounds.
 */
const body = new ReadableStream<Uint8Array>({ start: (controller) => void (stream = controller) })
/**
 * A promise that never settles keeps the other requests pending, so they neither answer nor fail
 * during a round.
 */
const never = () => new Promise<never>(() => {})

/** What leaves the host, as the connection to the browser writes it. */
let written = 0
let received = 0
const windows = Array.from({ length: WINDOWS }, (_, index) => {
  const queue = new PushQueue((quoted) => void (written += quoted.length))
  const send = (channel: string, ...args: unknown[]) => {
    received++
    queue.add(channel, args)
  }
  return { window: { pageId: index, isDestroyed: false, send } as unknown as ShellWindow, queue }
})

let market!: MarketDataSSE
const relay = new MarketPollingCoordinator({
  getWindows: () => windows.map(({ window }) => window),
  marketSseTransport: { openStream: () => Promise.resolve({ body }), subscribe: never },
  eventsSseOpener: never,
  onTokenRefused: () => {},
  // Keeps the client that the relay creates, because each round has to call it directly.
  createMarketClient: (options) => (market = new MarketDataSSE(options)),
  createEventsClient: (options) => new OperationsEventsSSE(options),
})
const quoteInstrumentIds = Array.from({ length: INSTRUMENTS }, (_, n) => idOf(n))
// Each window demands all 200 instruments, so every event is due in all four.
for (const { window } of windows) {
  const demand = { accountKey: 'ann', quoteInstrumentIds, barSeries: [], channelInstrumentIds: {}, topics: [] }
  relay.updateWindow(window.pageId, 'main', demand)
}

async function relayAllEvents(): Promise<number> {
  // The client would otherwise drop the events of every later round as repeats.
  market.forceResync('bench')
  // The count must return to zero before the chunk goes in, or the sends of the round before would
  // end the wait at once. `written` is not set back and keeps growing.
  received = 0
  stream.enqueue(bytes)
  // Waits for 4,000 sends, 1,000 events times four windows. `setImmediate` gives the event loop a
  // turn, so the stream can be read meanwhile.
  while (received < EVENTS * WINDOWS) await new Promise(setImmediate)
  // Whatever the queues still hold is written now, so that this work falls within the measured
  // round.
  for (const { queue } of windows) queue.flush()
  return written
}

await compareSpeed({
  name: '1,000 quotes for four windows, against parsing each once and writing it once for each window',
  goal: 2,
  subject: relayAllEvents,
  baseline() {
    let length = 0
    // The text ends with a blank line, so a plain split would add an empty last piece, on which
    // `JSON.parse` throws. The limit of 1,000 cuts it off.
    for (const block of new TextDecoder().decode(bytes).split('\n\n', EVENTS)) {
      const event: unknown = JSON.parse(block.slice(block.indexOf('{')))
      // The event is written anew for each window on purpose, 4,000 times in all, as the name of
      // the comparison says.
      for (let window = 0; window < WINDOWS; window++) length += JSON.stringify(event).length
    }
    return length
  },
})
relay.reset()
