import { OPERATIONS_ROUTES as ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** Lists of every length, from none to two groups for one instrument. */
const GROUPS = [
  { id: 'banks', name: 'Banks', color: '#c62828' },
  { id: 'abroad', name: 'Abroad', color: '#2e7d32' },
  { id: 'long', name: 'Earnings next week and the one after', color: '#f9a825' },
  { id: 'empty', name: 'Ideas', color: '#1565c0' },
]
/** Written as symbol, name, market, type and groups. */
const ENTRIES = [
  '000300.SH|沪深300|SH|index|',
  '399006.SZ|创业板指|SZ|index|',
  '600519.SH|岚川酒业|SH|stock|',
  '600526.SH|澄岳银行|SH|stock|banks',
  '600533.SH|屹泽微电|SH|stock|',
  '000001.SZ|璟洲银行|SZ|stock|banks,long',
  '000015.SZ|韶宸微电|SZ|stock|long',
  '510300.SH|沪深300ETF|SH|etf|',
  '00700.HK|汀谷软件|HK|stock|abroad',
  'AAPL|峤墨软件|US|stock|abroad',
  'DENQ|瀚台电气|US|stock|abroad,long',
  'XAU/USD|现货黄金|FX|futures|',
]

/** Gives the account a watchlist of many markets, and groups. */
export async function furnishWatchlist(
  call: <Data>(path: string, body?: unknown, method?: string) => Promise<Data>,
): Promise<void> {
  await call(ROUTES.sync, { stores: { watchlistGroups: { data: GROUPS, baseServerUpdatedAt: 0 } } })
  for (const [order, entry] of ENTRIES.entries()) {
    const [symbol, stockName, stockMarket, stockType, groups] = entry.split('|')
    const groupIds = groups!.split(',').filter(Boolean)
    const addedAt = new Date(Date.UTC(2026, 1, 2 + order)).toISOString()
    await call(ROUTES.watchlist, { symbol, stockName, stockMarket, stockType, groupIds, order, addedAt })
  }
}
