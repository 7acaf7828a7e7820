/*
 * Answers the ranking pages: which rankings a market has, one page of a ranking, and one page of a
 * board's members. Each request is checked in full before the market's shares are quoted. The
 * quotes then become rows, the whole list is sorted, and only after that is the page cut out, so
 * that the totals and the order hold across pages. The categories that are offered and those that
 * are accepted come from one function and cannot drift apart.
 */
import { localizedNamesOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { readChoice, readText, readWhole, type Query } from '#local-services/http/readRequest.ts'
import { notFound } from '#local-services/http/Refusal.ts'
import type { Turns } from '#local-services/http/turns.ts'
import { BOARD_MARKETS, findBoard, isMember } from '#local-services/market/catalogue/boards.ts'
import { boardStandings, marketCapOf } from '#local-services/market/days/boardStandings.ts'
import type { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import {
  MAX_MEMBER_PAGES,
  MAX_RANK_PAGES,
  MEMBER_PAGE_ROWS,
  OVERVIEW_LANGUAGES,
  RANK_PAGE_ROWS,
  type MarketRankReply,
  type OverviewLanguage,
  type PlateMembersReply,
  type RankCategoriesReply,
  type RankRow,
} from '#packages/core/wire/marketBoards.ts'
import {
  nameIn,
  quoteShares,
  readStockMarket,
  type QuotedBoard,
  type QuotedShare,
  type StockMarket,
} from './readStockMarket.ts'

/**
 * The names are also the fields of a row by which answerRank sorts. The first is the default, both
 * as announced and as applied.
 */
const SORTS = ['chg_pct', 'turnover', 'market_cap'] as const
/** The rankings, and what each one ranks. */
const CATEGORIES = { stocks: 'ST', industries: 'BK', concepts: 'BK' } as const

type Category = keyof typeof CATEGORIES

export function answerRankCategories(_market: SimulatedMarket, query: Query): RankCategoriesReply {
  // The first check brings the code into its usual form, the second refuses a stock market that
  // has no rankings.
  const market = readChoice('market', readStockMarket(query['market']), BOARD_MARKETS)
  return {
    market,
    categories: categoriesOf(market).map((key) => ({
      key,
      type: CATEGORIES[key],
      sorts: [...SORTS],
      default_sort: SORTS[0],
    })),
  }
}

/**
 * Shares and boards are brought into the same row shape, so that sorting and paging need not know
 * which of them they handle.
 */
export async function answerRank(
  market: SimulatedMarket,
  query: Query,
  nowMs: number,
  turns: Turns,
): Promise<MarketRankReply> {
  const code = readChoice('market', readStockMarket(query['market']), BOARD_MARKETS)
  // Depends on the market: for CN only stocks is accepted, and the two kinds of board are refused.
  const key = readChoice('key', query['key'], categoriesOf(code))
  const sort = readChoice('sort', query['sort'] ?? SORTS[0], SORTS)
  const order = readChoice('order', query['order'] ?? 'desc', ['desc', 'asc'])
  const page = readWhole('page', query['page'], 1, MAX_RANK_PAGES) ?? 1
  const limit = readWhole('limit', query['limit'], 1, RANK_PAGE_ROWS) ?? RANK_PAGE_ROWS
  const language = readLanguage(query)
  const shares = await turns.run(quoteShares(market, code, nowMs))
  // Only the ranking of stocks leaves out Beijing. The boards are worked out from the full list of
  // quoted shares.
  const rows =
    key === 'stocks'
      ? // The page opens mainland shares by their identifier, and knows none of Beijing.
        shares.filter(({ share }) => share.market !== 'BJ').map((share) => shareRow(share, language))
      : boardStandings(shares, code, key === 'industries' ? 'industry' : 'concept').map((one) =>
          boardRow(one, language),
        )
  const direction = order === 'desc' ? -1 : 1
  // Compares the finished rows, so changes are compared with two decimals: 1.234 and 1.231 tie at
  // 1.23. Ties keep their earlier order in either direction, because the sort is stable.
  rows.sort((a, b) => direction * (a[sort]! - b[sort]!))
  // The total counts the rows before the cut. Page 2 with a limit of 100 takes the rows from index
  // 100 to 199, and a page past the end is empty.
  return {
    market: code,
    key,
    page,
    limit,
    sort,
    order,
    upstream_total: rows.length,
    rows: rows.slice((page - 1) * limit, page * limit),
  }
}

/** Members are sorted by change, the strongest first. */
export async function answerPlateMembers(
  market: SimulatedMarket,
  query: Query,
  nowMs: number,
  turns: Turns,
): Promise<PlateMembersReply> {
  const plate = readText('plate', query['plate'])
  const page = readWhole('page', query['page'], 1, MAX_MEMBER_PAGES) ?? 1
  const limit = readWhole('limit', query['limit'], 1, MEMBER_PAGE_ROWS) ?? MEMBER_PAGE_ROWS
  const language = readLanguage(query)
  const board = findBoard(plate)
  // Thrown before the shares are quoted, as the board also tells which market to read.
  if (!board) throw notFound(`board ${plate}`)
  // Unlike answerRank, this sorts by the unrounded change, so members that show the same
  // percentage still stand in their true order.
  const members = (await turns.run(quoteShares(market, board.market, nowMs)))
    .filter(({ share }) => isMember(board, share))
    .sort((a, b) => b.changePct - a.changePct)
  return {
    plate,
    page,
    limit,
    total: members.length,
    members: members.slice((page - 1) * limit, page * limit).map((member) => ({
      symbol: member.share.displaySymbol,
      name: nameIn(language, member.share),
      localizedNames: localizedNamesOf(member.share),
      change_pct: roundTo(member.changePct, 2),
      market_cap: Math.round(marketCapOf(member)),
      last: member.price,
    })),
  }
}

/** The page has boards of its own for the mainland. */
function categoriesOf(market: StockMarket): Category[] {
  // Also decides which keys answerRank accepts, so a category added here needs rows there.
  return market === 'CN' ? ['stocks'] : ['stocks', 'industries', 'concepts']
}

/**
 * A missing language means the first of the list; an unknown one is refused.
 */
function readLanguage(query: Query): OverviewLanguage {
  return readChoice('lang', query['lang'] ?? OVERVIEW_LANGUAGES[0], OVERVIEW_LANGUAGES)
}

/** Nobody counts readers, so nothing has a popularity. */
function shareRow(quoted: QuotedShare, language: OverviewLanguage): RankRow {
  // The price and the change come from the standing, so a share shows the same figures here as in
  // the sums of its boards.
  const { share, price, changePct, turnover } = quoted
  return {
    instrument_id: share.instrumentId,
    symbol: share.displaySymbol,
    name: nameIn(language, share),
    localizedNames: localizedNamesOf(share),
    asset_type: share.type,
    last: price,
    chg_pct: roundTo(changePct, 2),
    turnover,
    market_cap: Math.round(marketCapOf(quoted)),
    popularity: null,
    delay: false,
  }
}

/**
 * The code stands in two fields: symbol fills the column that shares use too, and plate_code is
 * what a request for the board's members takes. A board has no price, so last is null.
 */
function boardRow({ board, changePct, turnover, marketCap }: QuotedBoard, language: OverviewLanguage): RankRow {
  return {
    plate_code: board.code,
    symbol: board.code,
    name: nameIn(language, board),
    localizedNames: localizedNamesOf(board),
    asset_type: 'plate',
    last: null,
    chg_pct: roundTo(changePct, 2),
    turnover,
    market_cap: Math.round(marketCap),
    popularity: null,
    delay: false,
  }
}
