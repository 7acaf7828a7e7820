/*
 * Drives the watchlist routes and checks the resulting lists, the refusals and the published
 * events, and that the catalogue finds its instruments by their page symbols. The helpers of
 * openWatchlist share one user: send gives back an outcome as text, while list and symbols read
 * what the earlier sends have left. The steps within a test therefore depend on their order.
 */
import { expect, test } from 'vitest'
import { toCatalogInstrument } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { startTestServices } from '#local-services/services.testing.ts'
import { catalogInstrumentToStockInfo } from '#market-data/instruments/catalogInstrumentToStockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { SignedInUser } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { MAX_WATCHLIST_ENTRIES, WATCHLIST_CHANGED_EVENT, type WatchlistItem } from '#packages/core/wire/watchlist.ts'

const PATH = OPERATIONS_ROUTES.watchlist

/**
 * The fields in `more` are spread last, so they can also replace a required one, as the blank
 * symbol below does.
 */
const entry = (symbol: string, more?: object) => ({
  symbol,
  stockName: symbol,
  stockMarket: 'US',
  stockType: 'stock',
  ...more,
})

async function openWatchlist() {
  const services = await startTestServices()
  const { id, token } = await services.register()
  const send = (method: string, subPath: string, body?: object) =>
    services.outcome(PATH + subPath, { method, token, body })
  const list = () => services.call<WatchlistItem[]>(PATH, { token })
  const symbols = async () => (await list()).map(({ symbol, order }) => `${order} ${symbol}`)
  return { services, id, send, list, symbols }
}

test('entries are inserted at their order, keep their place, and are numbered without gaps', async () => {
  const { send, list, symbols } = await openWatchlist()
  // Order 9 is past the end, so each entry is appended.
  for (const symbol of ['AAPL', 'BTC/USDT', '__proto__'])
    await send('POST', '', entry(symbol, { order: 9, groupIds: ['g'] }))
  const [first] = await list()
  expect(await send('DELETE', '/BTC%2FUSDT')).toBe('ok')
  expect(await send('DELETE', '/BTC%2FUSDT')).toBe('ok')
  // With BTC/USDT gone, order 1 puts MSFT between the other two. AAPL exists already, so its new
  // order and addedAt are ignored, and it stays at index 0 with its first createdAt.
  await send('POST', '', entry('MSFT', { order: 1 }))
  await send('POST', '', entry('AAPL', { order: 2, addedAt: '2001-01-01T00:00:00Z' }))
  expect(await symbols()).toEqual(['0 AAPL', '1 MSFT', '2 __proto__'])
  expect(await list()).toMatchObject([
    { ...first, availabilityStatus: 'ready', tickSize: 0.01 },
    {},
    { availabilityStatus: 'unsupported' },
  ])

  // NONE is unknown and ignored. AAPL is not named, so it ranks behind __proto__ with 1 and MSFT
  // with 2.
  await send('PUT', '', { items: ['NONE', '__proto__', 'MSFT'].map((symbol, order) => ({ symbol, order })) })
  expect(await symbols()).toEqual(['0 __proto__', '1 MSFT', '2 AAPL'])
})

test('refusals change nothing, and no user sees the list of another', async () => {
  const { services, id, send, list } = await openWatchlist()
  expect(await send('PUT', '/AAPL/groups', { groupIds: [] })).toBe('404 NOT_FOUND')
  expect(await send('PUT', '', { items: [{ symbol: 'AAPL' }] })).toBe('400 INVALID_REQUEST')
  for (const more of [{ symbol: ' ' }, { order: -1 }, { groupIds: 'g' }, { addedAt: 'soon' }]) {
    expect(await send('POST', '', entry('AAPL', more))).toBe('400 INVALID_REQUEST')
  }
  expect(await list()).toEqual([])

  const entries = Array.from({ length: MAX_WATCHLIST_ENTRIES }, (_, index) => entry(`S${index}`))
  // Fills the list in one write. At the limit a new symbol is refused, but S1 is already there and
  // is only updated.
  services.operations.documentsOf(id).put('watchlist', 'list', { entries })
  expect(await send('POST', '', entry('AAPL'))).toBe('409 WATCHLIST_LIMIT_EXCEEDED')
  expect(await send('POST', '', entry('S1'))).toBe('ok')
  expect(await services.call(PATH, await services.register())).toEqual([])
})

test('each change is announced with the session that made it, and a call that changes nothing is not', async () => {
  const services = await startTestServices()
  const { id, token } = await services.register()
  const send = (method: string, path: string, body?: object) => services.call(path, { method, token, body })
  const { sessionIdentity } = await services.call<SignedInUser>(OPERATIONS_ROUTES.me, { token })
  // The repeated POST keeps createdAt and the repeated DELETE finds hasRemoved already set, so
  // both store the same JSON again and announce nothing.
  for (const _ of [1, 2]) await send('POST', PATH, entry('AAPL'))
  for (const _ of [1, 2]) await send('DELETE', `${PATH}/AAPL`)
  const events = services.operations.events.readAfter(id, 0, 10)
  const change = { type: WATCHLIST_CHANGED_EVENT, payload: JSON.stringify({ sessionIdentity }) }
  expect(events).toMatchObject([change, change])
  expect(events).toHaveLength(2)
})

test('every instrument is found by the symbol under which a page files it', async () => {
  const catalogue = (await startTestServices()).operations.catalogue()
  // Takes each instrument through the conversions to a page's symbol and back. One is lost if its
  // symbol finds nothing or another instrument.
  const lost = catalogue.instruments.filter((instrument) => {
    const stock = catalogInstrumentToStockInfo(toCatalogInstrument(instrument, catalogue.day))!
    return catalogue.findBySymbol(toQualifiedCode(stock)) !== instrument
  })
  expect(lost.map(({ displaySymbol }) => displaySymbol)).toEqual([])
})

test('a list whose groups have grown too long takes no more, but entries can still be removed', async () => {
  const { send, symbols } = await openWatchlist()
  // 200 ids of 256 characters make nearly 52 kB of JSON per entry, so 40 entries fit into the 2
  // MiB of a list and the 41st does not.
  const groupIds = Array.from({ length: 200 }, (_, index) => `${index}`.padEnd(256, 'x'))
  const outcomes = new Set<string>()
  for (let count = 0; count < 41; count++) outcomes.add(await send('POST', '', entry(`S${count}`, { groupIds })))
  expect([...outcomes]).toEqual(['ok', '413 PAYLOAD_TOO_LARGE'])
  expect(await send('DELETE', '/S0')).toBe('ok')
  expect(await symbols()).toHaveLength(39)
})
