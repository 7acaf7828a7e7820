/*
 * Holds the rows for valuation, industry, concepts and board, along with the wording for category
 * values. Most rows pick a figure from the company or the instrument that a StockDay carries, and
 * only the flag for losses goes to the books. Category rows return keys or Chinese names rather
 * than words in the user's language, and nameOfCategory translates such a value for display.
 */
import { boardOf } from '#local-services/data/reference/shares/listings.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { type Language, type Texts, text } from '#local-services/operations/api/languages.ts'
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import { lastFourQuarters, sumOf } from '#local-services/market/companies/valuation.ts'
import { HUNDRED_MILLION, MAINLAND, PERCENT, YI, type StockField } from './Field.ts'

/** By their keys. */
export const BOARD_NAMES: Record<string, Texts> = {
  main: text('主板', '主板', 'Main board', 'メインボード', '메인보드'),
  chinext: text('创业板', '創業板', 'ChiNext', '創業板', '창업판'),
  star: text('科创板', '科創板', 'STAR Market', '科創板', '과창판'),
  bse: text('北交所', '北交所', 'Beijing exchange', '北京証券取引所', '베이징거래소'),
}

/** The fields know industries and concepts by their Chinese names, which all markets share, and boards by their keys. */
export function nameOfCategory(value: string, language: Language): string {
  // The CN list serves stocks of every market, because the Chinese name is the shared key.
  const board = boardsOf('CN').find(({ names }) => names.zh === value)
  // Tries the catalogue first, then the keys of BOARD_NAMES, and at last returns the value
  // unchanged. 'star' in English becomes 'STAR Market', and an unknown name still shows as itself.
  return board ? nameIn(board, language) : (BOARD_NAMES[value]?.[language] ?? value)
}

export const COMPANY_FIELDS: readonly StockField[] = [
  {
    id: 'marketValue',
    label: text('总市值', '總市值', 'Market value', '時価総額', '시가총액'),
    aliases: '市值|market cap|market capitalization',
    unit: HUNDRED_MILLION,
    place: 'value',
    kind: 'number',
    // Divided to match the unit, so conditions are written in hundred millions: 50 means
    // 5,000,000,000.
    read: ({ company }) => company.marketValue / YI,
  },
  {
    id: 'floatValue',
    label: text('流通市值', '流通市值', 'Free-float value', '浮動株時価総額', '유통 시가총액'),
    unit: HUNDRED_MILLION,
    place: 'value',
    kind: 'number',
    read: ({ quote, company }) => (quote.last * company.shares.float) / YI,
  },
  {
    id: 'pe',
    label: text('市盈率 TTM', '本益比 TTM', 'P/E (TTM)', 'PER（TTM）', 'PER(TTM)'),
    aliases: '市盈率|本益比|PE|P/E|PER',
    note: text(
      '亏损的公司没有市盈率',
      '虧損的公司沒有本益比',
      'A company with losses has none',
      '赤字企業にはありません',
      '적자 기업에는 없습니다',
    ),
    place: 'value',
    kind: 'number',
    read: ({ company }) => company.priceEarningsTtm,
  },
  {
    id: 'pb',
    label: text('市净率', '股價淨值比', 'P/B', 'PBR', 'PBR'),
    aliases: 'PB',
    place: 'value',
    kind: 'number',
    read: ({ company }) => company.priceBook,
  },
  {
    id: 'ps',
    label: text('市销率 TTM', '股價營收比 TTM', 'P/S (TTM)', 'PSR（TTM）', 'PSR(TTM)'),
    aliases: '市销率|股價營收比|PS|P/S|PSR',
    place: 'value',
    kind: 'number',
    read: ({ company }) => company.priceSalesTtm,
  },
  {
    id: 'dividendYield',
    label: text('股息率', '股息殖利率', 'Dividend yield', '配当利回り', '배당수익률'),
    aliases: '殖利率|分红率',
    unit: PERCENT,
    place: 'value',
    kind: 'percent',
    read: ({ company }) => company.dividendYield,
  },
  {
    id: 'isLosingMoney',
    label: text('亏损', '虧損', 'Losing money', '赤字', '적자'),
    note: text(
      '最近四个季度合计',
      '最近四個季度合計',
      'Over the last four quarters',
      '直近4四半期の合計',
      '최근 4개 분기 합계',
    ),
    aliases: '亏损股|虧損股|loss-making',
    place: 'value',
    kind: 'flag',
    read({ instrument, day }) {
      const books = booksOf(instrument)
      const last = books.lastReportedBefore(day)
      // Starts from the last quarter reported before the day, so a search for a past day doesn't
      // use later results.
      const profit = last && sumOf(lastFourQuarters(books, last.number), 'netIncome')
      // Undefined means that the profit isn't known, which differs from false. The test is against
      // undefined because a sum of exactly 0 is a real result and counts as no loss.
      return profit === undefined ? undefined : profit < 0
    },
  },
  {
    id: 'industry',
    label: text('行业', '產業', 'Industry', '業種', '업종'),
    aliases: '板块|板塊|sector',
    place: 'company',
    kind: 'category',
    // A stock without an industry gets an empty list, so it has no name to match.
    read: ({ instrument }) => (instrument.industry ? [instrument.industry] : []),
  },
  {
    id: 'concept',
    label: text('概念', '概念', 'Concept', 'テーマ', '테마'),
    aliases: '题材|題材|theme',
    place: 'company',
    kind: 'category',
    isMany: true,
    read: ({ instrument }) => instrument.concepts ?? [],
  },
  {
    id: 'board',
    label: text('板块', '板塊', 'Board', '市場区分', '시장 구분'),
    markets: MAINLAND,
    place: 'company',
    kind: 'category',
    read: ({ instrument }) => [boardOf(instrument).key],
  },
]
