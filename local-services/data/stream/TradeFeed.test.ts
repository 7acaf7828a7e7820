/*
 * Checks the trade, depth and order flow channels through the real service: a client opens a
 * stream, subscribes, and the test moves the clock by hand. The frames that come back are compared
 * with the simulated market's own figures, or with what the channel rules allow. Time stands still
 * between moves, so each expected tick can be named exactly.
 */
import { expect, test } from 'vitest'
import { beijing, COIN, FUTURE, market, SHARE, startDataService } from '#local-services/data/dataService.testing.ts'
import { dayOfDate } from '#packages/core/markets/zones/days.ts'
import type { MarketEvent, SubscribedAck } from '#packages/core/wire/stream.ts'
import { envelopesOf, openStream, type Frame } from './openStream.testing.ts'

const INDEX = 'cn.index.sse.000001'
const ALL = ['trade', 'depth', 'orderflow']

const today = (time: string) => beijing(`03-03 ${time}`)

/**
 * Returns only the payloads of one event type. Trades, books and the first order flow nest their
 * figures once more, hence the `data` inside each result.
 */
function eventsOf<Type extends MarketEvent['type']>(frames: Frame[], type: Type) {
  return envelopesOf(frames).flatMap((event) =>
    event.type === type ? [event.data as Extract<MarketEvent, { type: Type }>['data']] : [],
  )
}

test('the order flow of a day ends as the day’s own buys and sells, with a point for each minute', async () => {
  // The stream starts two minutes before the close, so the first picture carries nearly the whole
  // day and the deltas have to supply the rest.
  const stream = await openStream(await startDataService(today('14:58:00')))
  const { frames } = await stream.subscribe({ instrumentIds: [SHARE], channels: ALL })
  const [first] = eventsOf(frames, 'orderflow.upsert')
  frames.push(...(await stream.moveTo(today('14:59:00'))), ...(await stream.moveTo(today('15:00:00'))))
  const last = eventsOf(frames, 'orderflow.delta').at(-1)!
  const share = market.catalogueAt(today('15:00:00')).find(SHARE)!
  const report = market.day(share, dayOfDate(2026, 3, 3), today('15:00:00'))!
  // Joins the points of the first picture with those that each delta appends, as a client would.
  const points = [...first!.data.cvd, ...eventsOf(frames, 'orderflow.delta').flatMap(({ cvdAppend }) => cvdAppend)]
  expect(last).toMatchObject({
    sessionDate: '2026-03-03',
    activeBuyVolume: report.boughtVolume,
    activeBuyTurnover: report.boughtTurnover,
    totalVolume: report.volume,
    totalTurnover: report.turnover,
  })
  // The share trades from 09:30 to 11:30 and from 13:00 to 15:00, which makes 240 minutes. The set
  // counts distinct times, so a minute that is missing at the seam between picture and deltas
  // would show up here.
  expect(new Set(points.map(({ time }) => time)).size).toBe(240)
  expect(points.at(-1)).toMatchObject({ cvd: last.netBuyVolume, price: report.close })
})

test('each tick brings its trades and the book around them, and a closed market is told once', async () => {
  const stream = await openStream(await startDataService(today('10:00:00')))
  const { frames: before } = await stream.subscribe({ instrumentIds: [SHARE, FUTURE], channels: [...ALL, 'quote'] })
  expect(eventsOf(before, 'depth.replace').map(({ data }) => [data.bids.length, data.asks.length])).toEqual([
    [10, 10],
    [10, 10],
  ])
  const frames = await stream.moveTo(today('10:00:03'))
  const [quote] = eventsOf(frames, 'quote.upsert')
  const [book] = eventsOf(frames, 'depth.replace')
  const trades = eventsOf(frames, 'trade.append').filter(({ instrumentId }) => instrumentId === SHARE)
  // The last trade hit one side of the book, so its price is either the best bid or the best ask.
  expect([book!.data.bids[0]!.price, book!.data.asks[0]!.price]).toContain(quote!.last)
  expect(book!.data.bids[0]!.price).toBeLessThan(book!.data.asks[0]!.price)
  // The trade is as old as the tick itself, less than one tick behind the clock, so it is not
  // marked as a replay.
  expect(trades.at(-1)).toMatchObject({ data: { price: quote!.last, eventTime: today('10:00:03'), replay: false } })

  await stream.moveTo(today('16:00:00'))
  // The second subscription replaces the first. The share's last state arrives among the frames of
  // this call, which are ignored, so that the next tick may bring news of the coin alone.
  await stream.subscribe({ instrumentIds: [SHARE, COIN], channels: ALL })
  const later = envelopesOf(await stream.moveTo(today('16:00:03')))
  expect(new Set(later.map(({ data }) => data.instrumentId))).toEqual(new Set([COIN]))
})

test('a client that comes back gets the trades that it has missed', async () => {
  const service = await startDataService(today('10:00:00'))
  const subscription = { instrumentIds: [SHARE], channels: ['trade'] }
  const first = await openStream(service)
  // The last envelope is the one whose cursor covers its whole batch, so resuming from it repeats
  // nothing.
  const { shard, cursor } = envelopesOf((await first.subscribe(subscription)).frames).at(-1)!
  await first.close()
  // The clock jumps twelve seconds while no stream is open. With ticks three seconds apart that
  // leaves four to replay, at 3, 6, 9 and 12.
  service.clock.set({ startMs: today('10:00:12') })
  const lastCursors = { [shard]: cursor }
  const { frames } = await (await openStream(service)).subscribe({ ...subscription, lastCursors })
  const seconds = eventsOf(frames, 'trade.append').map(({ data }) => (data.eventTime - today('10:00:00')) / 1000)
  expect([...new Set(seconds)]).toEqual([3, 6, 9, 12])
})

test('fifty instruments of a stream have trades, and an index has none', async () => {
  const stream = await openStream(await startDataService())
  const shares = market.catalogueAt(today('10:00:00')).instruments.filter(({ assetClass }) => assetClass === 'cn-stock')
  // Sixty shares follow the index, ten more than may have trades.
  const instrumentIds = [INDEX, ...shares.slice(30, 90).map(({ instrumentId }) => instrumentId)]
  const { ack, frames } = await stream.subscribe({
    instrumentIds,
    channels: ALL,
    channelInstrumentIds: { trade: instrumentIds.slice(0, 2) },
  })
  // The index is not traded and takes none of the fifty places, so positions 1 to 50 are served.
  // The list for trades names the index and one share, which leaves that share.
  const served: SubscribedAck['channelInstrumentIds'] = {
    trade: instrumentIds.slice(1, 2),
    depth: instrumentIds.slice(1, 51),
    orderflow: instrumentIds.slice(1, 51),
  }
  expect(ack).toMatchObject({ instrumentIds, channels: ALL, channelInstrumentIds: served })
  // Frames come shard by shard, so both sides are sorted. The sort changes `served` in place and
  // must follow the comparison with the reply, where order counts.
  expect(
    eventsOf(frames, 'depth.replace')
      .map(({ instrumentId }) => instrumentId)
      .sort(),
  ).toEqual(served.depth!.sort())
})
