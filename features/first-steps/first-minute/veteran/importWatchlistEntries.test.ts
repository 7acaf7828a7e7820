/*
 * Runs pasted text through the parser, the import and the summary, then compares what was added,
 * what was left over and what the user is told. The table rows search the connected data service
 * but add to a list in memory, so room and duplicates are under the test's control. The last two
 * tests take the pieces alone: the parser's limit, and the real adapter against a cloud page.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { t } from '#app/i18n/i18n.ts'
import { connectDataService, within } from '#market-data/dataService.testing.ts'
import { fetchCatalogStockPage } from '#market-data/instruments/categories/catalogSearches.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import { useRealService } from '#services/auth/session.testing.ts'
import { refusal } from '#services/page.testing.ts'
import { openCloudPage } from '#state/cloud.testing.ts'
import { usStock } from '#state/workspace/workspace.testing.ts'
import {
  createWatchlistImportAdapter,
  importWatchlistEntries,
  parseWatchlistEntries,
  summarizeWatchlistImport,
  type WatchlistImportAdapter,
} from './importWatchlistEntries.ts'

const world = useRealService()

/**
 * Compared with qualified codes, so "spy" in a row counts as already there once the search has
 * resolved it. It never enters `list` and takes none of the room.
 */
const WATCHED = ['SPY']
const ROOM = 4

/** The catalogue of the service, and a list that holds SPY and takes four more. */
function testAdapter() {
  const list: string[] = []
  const adapter: WatchlistImportAdapter<StockInfo> = {
    // The market of an entry is not sent with the search. `pickImportCandidate` filters by it
    // afterwards.
    search: async ({ query }) => (await fetchCatalogStockPage({ keyword: query, pageSize: 20 })).items,
    add(stock) {
      const code = toQualifiedCode(stock)
      // Tested before the room, so a watched stock is a duplicate even when the list is full. A
      // stock repeated within the text does not get here, since the import drops it by market and
      // code.
      if (WATCHED.includes(code)) return 'duplicate'
      if (list.length === ROOM) return 'limit'
      list.push(code)
      return 'ok'
    },
  }
  return { list, adapter }
}

async function importText(text: string) {
  const { list, adapter } = testAdapter()
  const result = await within(60_000, importWatchlistEntries(parseWatchlistEntries(text).entries, adapter))
  // Joined in order, so a row also fails when the right stocks arrive in the wrong order.
  return { list: list.join(' '), left: result.left.join(' '), lines: summarizeWatchlistImport(result, t).join('；') }
}

beforeEach(() => speak('en'))

// In the row of four spellings, each spelling becomes an entry of its own. The first to resolve to
// 600519.SH is added and the other three are skipped without a report, hence "1 added" and nothing
// left. In the table row, 1688.50 and +1.20% are dropped as figures, but 100 has no sign, point or
// percent, so it is searched and ends as missing. That makes six missing words, of which the
// summary names three.
test.each([
  {
    name: 'codes and names',
    text: '600519, 汀谷软件, AAPL, nonsense',
    list: '600519.SH 00700.HK AAPL',
    left: 'nonsense',
    lines: '3 added；Not found: nonsense',
  },
  {
    name: 'one stock in four spellings',
    text: 'SH600519 ６００５１９ 600519.SH\n岚川酒业',
    list: '600519.SH',
    left: '',
    lines: '1 added',
  },
  {
    name: 'Chinese names with blanks between them',
    text: '岚川酒业 璟洲银行',
    list: '600519.SH 000001.SZ',
    left: '',
    lines: '2 added',
  },
  {
    name: 'a list that another program has written',
    text: 'NASDAQ:AAPL,CME_MINI:ES1!,FX:EURUSD',
    list: 'AAPL ES1 EUR/USD',
    left: '',
    lines: '3 added',
  },
  {
    name: 'a code of two markets, with and without the market',
    text: '000001;000001.SH',
    list: '000001.SZ 000001.SH',
    left: '',
    lines: '2 added',
  },
  {
    name: 'names with spaces, and codes divided by them',
    text: 'Tinggu Software；spy HK:700 rb2605.SHFE EURUSD',
    list: '00700.HK RB2605.SHF EUR/USD',
    left: '',
    lines: '3 added；1 already there',
  },
  {
    name: 'coins without their quote currency, and by a name of another language',
    text: 'BTC eth SOL, Gold Spot, Bitcoin',
    list: 'BTC/USDT ETH/USDT SOL/USDT XAU/USD',
    left: '',
    lines: '4 added',
  },
  {
    name: 'codes with their names behind them, also on one line',
    text: '600519 岚川酒业 1688.50\n00700.HK 汀谷 软件 SZ000001 a bank',
    list: '600519.SH 00700.HK 000001.SZ',
    left: '',
    lines: '3 added',
  },
  {
    name: 'the spellings of brokers and other programs',
    text: '岚川酒业(600519),600526.SS,="000001",NASDAQ:AAPL,BINANCE:BTCUSDT',
    list: '600519.SH 600526.SH 000001.SZ AAPL',
    left: 'BINANCE:BTCUSDT',
    lines: '4 added；The watchlist is full, 1 left out',
  },
  {
    name: 'coins as most sites write them',
    text: 'BTCUSD, ETH-USD, COINBASE:SOLUSD',
    list: 'BTC/USDT ETH/USDT SOL/USDT',
    left: '',
    lines: '3 added',
  },
  {
    name: 'a table with quantities and prices',
    text: '代码\t名称\t数量\t价格\t涨幅\n"600519"\t"岚川酒业"\t100\t1688.50\t+1.20%',
    list: '600519.SH',
    left: '代码 名称 数量 价格 涨幅 100',
    lines: '1 added；Not found: 代码, 名称, 数量…',
  },
  {
    name: 'more than there is room for',
    text: '600519,000001,AAPL,HK:700,SPX,005930.KR',
    list: '600519.SH 000001.SZ AAPL 00700.HK',
    left: 'SPX 005930.KR',
    lines: '4 added；The watchlist is full, 2 left out',
  },
  {
    name: 'nothing that exists',
    text: 'x1y2z3',
    list: '',
    left: 'x1y2z3',
    lines: 'Not found: x1y2z3',
  },
])('$name', async ({ text, list, left, lines }) => {
  connectDataService()
  expect(await importText(text)).toEqual({ list, left, lines })
})

test('without the catalogue nothing is said to be missing', async () => {
  connectDataService().cutNetwork()
  // A failed search counts as unchecked, not as missing, and both codes stay in `left` so that
  // they can be tried again.
  expect(await importText('600519 AAPL')).toEqual({ list: '', left: '600519 AAPL', lines: '2 could not be checked' })
})

test('words beyond the limit are not lost', () => {
  // The numbers run from 600000 to 609999 without a repeat, so removing duplicates takes none away
  // and 200 + 9800 accounts for all of them.
  const { entries, rest } = parseWatchlistEntries(Array.from({ length: 10_000 }, (_, i) => 600_000 + i).join('\n'))
  expect({ entries: entries.length, rest: rest.length }).toEqual({ entries: 200, rest: 9800 })
})

test('a full watchlist refuses, and after a sign-out nothing is added', async () => {
  const page = await openCloudPage(world.service, world.ada)
  // The adapter captures the account once, when it is created, so this has to come after the page
  // is opened for the user.
  const { add } = createWatchlistImportAdapter()
  expect(await add(usStock('MSFT'))).toBe('ok')
  // Only this error code becomes "limit". Another failure to save would be "unavailable".
  page.answer('watchlist', () => refusal(409, 'WATCHLIST_LIMIT_EXCEEDED'))
  expect(await add(usStock('NVDA'))).toBe('limit')
  await page.signOut()
  // The captured account is no longer current, so the adapter returns before it tries to join the
  // stock to a group.
  expect(await add(usStock('AMD'))).toBe('unavailable')
})
