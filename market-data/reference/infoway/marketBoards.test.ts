/*
 * Checks rankings, board members and market overviews against the data service of the test setup.
 * The first test follows the path of a reader, from categories to a ranking and on to a board's
 * members. The second makes the service answer the wrong question, and the last checks the
 * overviews of three markets and their conversion to traditional characters.
 */
import { expect, test } from 'vitest'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { keepReplies } from '#market-data/reference/keepReplies.testing.ts'
import { DATA_ROUTES } from '#packages/core/wire/dataRoutes.ts'
import { fetchMarketOverview, overviewForReader } from './DataMarketOverviewClient.ts'
import { fetchMarketRank, fetchPlateMembers, fetchRankCategories, rankRowToInstrument } from './marketBoards.ts'

/** The encoding of Taiwan, which has no simplified characters. */
const BIG5 = new TextDecoder('big5').decode(
  Uint8Array.from({ length: 2 * 89 * 157 }, (_, at) => {
    // Walks the two-byte codes: 89 lead bytes from 0xa1 to 0xf9, each with 157 trail bytes.
    // Columns 0 to 62 give 0x40 to 0x7e; column 63 jumps to 63 + 0x62 = 0xa1, and column 156 ends
    // at 0xfe.
    const [row, column] = [Math.floor(at / 2 / 157), Math.floor(at / 2) % 157]
    return at % 2 === 0 ? 0xa1 + row : column + (column < 63 ? 0x40 : 0x62)
  }),
)

test('a ranking of boards leads to the members of each', async () => {
  const findSent = keepReplies(connectDataService())
  const categories = await within(5000, fetchRankCategories('US', 'en'))
  const [boards, stocks] = (['BK', 'ST'] as const).map((type) => categories.find((category) => category.type === type)!)
  const rank = (category = boards!) =>
    within(
      5000,
      fetchMarketRank({ market: 'US', category, page: 1, sort: category.defaultSort, order: 'desc', lang: 'en' }),
    )
  const [board] = (await rank()).rows
  // A board has no chart of its own, so it must not turn into an instrument.
  expect(rankRowToInstrument(board!, 'US')).toBeNull()
  const { members, total } = await within(5000, fetchPlateMembers(board!.plateCode!, 1, 'en'))
  expect(members.length).toBe(Math.min(total, 50))

  const [share] = (await rank(stocks)).rows
  expect(rankRowToInstrument(share!, 'US')).toMatchObject({ code: share!.symbol, market: 'US', type: 'stock' })
  expect([board!, share!, members[0]!].flatMap(await findSent())).toEqual([])
})

test('a reply to another question is refused, and a page that can not be is not asked for', async () => {
  const service = connectDataService()
  const ask = (page: number) => within(5000, fetchPlateMembers('BK1001.US', page, 'en'))
  await expect(ask(0)).rejects.toMatchObject({ status: 400 })
  // Page 0 has to be refused before a request goes out, not by the service.
  expect(service.requestsTo(DATA_ROUTES.plateMembers)).toEqual([])
  // Page and limit fit the question and just the plate differs, so the refusal can come from
  // nothing else.
  service.intercept(() => Response.json({ plate: 'BK1002.US', page: 1, limit: 50, members: [] }))
  await expect(ask(1)).rejects.toMatchObject({ code: 'INVALID_MARKET_BOARDS_RESPONSE' })
})

test.each(['CN', 'HK', 'US'])(
  'the overview of %s tells what was sent, and whoever reads traditional characters finds no other',
  async (market) => {
    const findSent = keepReplies(connectDataService())
    const sent = await within(5000, fetchMarketOverview(market, 'zh-CN'))
    const { breadth, leaders, industries, concepts, temperature } = sent
    const parts = [breadth!, leaders[0]!, industries[0]!, concepts[0]!, temperature!]
    expect(parts.flatMap(await findSent())).toEqual([])

    // The whole overview is searched as one text, so a simplified character left in any field
    // would show up.
    const characters = new Set(JSON.stringify(overviewForReader(sent, 'zh-TW')).match(/\p{Script=Han}/gu))
    expect([...characters].filter((character) => !BIG5.includes(character))).toEqual([])
  },
)
