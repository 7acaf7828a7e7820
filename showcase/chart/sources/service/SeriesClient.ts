/*
 * Reads one series over HTTP: its instrument, pages of bars, and a live stream of bars. The calls
 * go through one private request method, which adds the token and the abort signal and turns a
 * failed status into an exception. Bars from pages and from the stream have different field names
 * on the wire, and both become the same candle shape before they leave this code. The live stream
 * has to be open before its subscription can be sent, because the subscription names the
 * connection.
 */
import type { Candle } from '#packages/core/bars/Candle.ts'
import { parseHttpErrorBody } from '#packages/core/http/HttpError.ts'
import type { BarInterval, BarsResponseV3, BarV3 } from '#packages/core/wire/bars.ts'
import type { CatalogInstrument, InstrumentReply } from '#packages/core/wire/catalogue.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import { DATA_ROUTES, type Success } from '#packages/core/wire/dataRoutes.ts'
import type { BarPayload, MarketStreamFrames, MarketSubscribeRequest } from '#packages/core/wire/stream.ts'
import { env } from '#services/config/env.ts'

interface SeriesAccess {
  instrumentId: string
  interval: BarInterval
  token: string | undefined
}

/**
 * A minimal client that reads one series from the data service. It does not validate the replies, so it suits a test
 * page only.
 */
export class SeriesClient {
  /**
   * The one signal goes into every fetch, so aborting it also breaks off a stream that is being
   * read.
   */
  constructor(
    private readonly access: SeriesAccess,
    private readonly signal: AbortSignal,
  ) {}

  async readInstrument(): Promise<CatalogInstrument> {
    const response = await this.request(`${DATA_ROUTES.instruments}/${this.access.instrumentId}`)
    return ((await response.json()) as Success<InstrumentReply>).data.instrument
  }

  async readBars(limit: number, beforeMs?: number): Promise<{ candles: Candle[]; hasMore: boolean }> {
    const { instrumentId, interval } = this.access
    const query = new URLSearchParams({ instrument_id: instrumentId, interval, limit: String(limit) })
    // Compared with undefined, so that a time of 0 is still sent.
    if (beforeMs !== undefined) query.set('before_ms', String(beforeMs))
    const response = await this.request(`${DATA_ROUTES.bars}?${query.toString()}`)
    const { bars, series } = (await response.json()) as BarsResponseV3
    return { candles: bars.map(candleOfBar), hasMore: series.has_more }
  }

  /** Until the stream ends, or the service says that the series must be read anew. */
  async streamBars(onCandle: (candle: Candle) => void): Promise<void> {
    const response = await this.request(DATA_ROUTES.stream)
    // The decoder stream holds back the bytes of a character that is split between two chunks
    // until the rest arrives.
    const reader = response.body!.pipeThrough(new TextDecoderStream()).getReader()
    try {
      let pending = ''
      for (let chunk = await reader.read(); !chunk.done; chunk = await reader.read()) {
        // What is left over goes in front of the next chunk, so an event cut in two by the network
        // is parsed once it is whole.
        const { frames, rest } = consumeSseBlocks(pending + chunk.value)
        pending = rest
        for (const { event, data } of frames) {
          // Returning drops the frames that follow in this chunk, and the caller has to read the
          // bars again.
          if (event === 'resync_required') return
          // Waiting here holds up the later frames until the service has answered, and a refused
          // subscription ends the whole stream with its error.
          if (event === 'connected') await this.subscribe(JSON.parse(data) as MarketStreamFrames['connected'])
          const envelope = event === 'data' ? (JSON.parse(data) as MarketStreamFrames['data']) : undefined
          if (envelope?.type === 'bar.upsert') onCandle(candleOfFact(envelope.data.fact))
        }
      }
    } finally {
      // Runs on a normal end, on a resync and on an exception, so the connection does not stay
      // open after the method is left.
      await reader.cancel()
    }
  }

  private async subscribe({ connectionId }: MarketStreamFrames['connected']): Promise<void> {
    const { instrumentId, interval } = this.access
    const body: MarketSubscribeRequest = {
      connectionId,
      instrumentIds: [instrumentId],
      channels: ['bar'],
      intervals: [interval],
    }
    await this.request(DATA_ROUTES.subscribe, { method: 'POST', body: JSON.stringify(body) })
  }

  private async request(path: string, init?: RequestInit): Promise<Response> {
    const { token } = this.access
    const headers = token ? { Authorization: `Bearer ${token}` } : undefined
    // `headers` comes after the spread, so it replaces headers given in `init`, even when there is
    // no token.
    const response = await fetch(env.DATA_MARKET_URL + path, { ...init, headers, signal: this.signal })
    // fetch rejects on a network failure or an abort, but not on a status such as 404, hence the
    // check.
    if (!response.ok) throw new Error(parseHttpErrorBody(await response.text()).message)
    return response
  }
}

function candleOfBar({ start_ms, end_ms, open, high, low, close, volume, turnover, state }: BarV3): Candle {
  return { time: start_ms, endTime: end_ms, open, high, low, close, volume, turnover, _factState: state }
}

/**
 * `finality` plays the part here that `state` plays in a page's bar.
 */
function candleOfFact(fact: BarPayload['fact']): Candle {
  const { bucketStartMs, bucketEndMs, open, high, low, close, volume, turnover, finality } = fact
  return { time: bucketStartMs, endTime: bucketEndMs, open, high, low, close, volume, turnover, _factState: finality }
}
