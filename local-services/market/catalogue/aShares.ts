/*
 * Invents the mainland shares: a fixed set spread over five boards, and one new listing a month
 * from 2025 on. Both go through one builder, which turns a board, a code and a running number into
 * an instrument. The number picks the name, concepts and usually the industry, while the symbol
 * determines the price model and dividends. Tables keyed by symbol then override single shares.
 */
import { dateOfDay, dayOfDate, type Day } from '#packages/core/markets/zones/days.ts'
import { CONCEPTS, conceptsOf, INDUSTRIES, inventCompany, inventName } from './companies.ts'
import { defineInstrument, type Instrument } from './Instrument.ts'

export const MAINLAND_EXCHANGES = { SH: 'SSE', SZ: 'SZSE', BJ: 'BSE', CSI: 'CSI' } as const

interface Board {
  group: string
  market: 'SH' | 'SZ' | 'BJ'
  count: number
  firstCode: number
  firstNewCode: number
  opened?: Day
}

/**
 * The last established code of a board must stay below its first new one. Shanghai's main board
 * ends at 600519 + 99 × 7 = 601212, well before 605000. The order counts too, as it decides each
 * share's number and the board of each new listing.
 */
const BOARDS: Board[] = [
  { group: 'main-board', market: 'SH', count: 100, firstCode: 600519, firstNewCode: 605000 },
  { group: 'main-board', market: 'SZ', count: 80, firstCode: 1, firstNewCode: 3000 },
  { group: 'chinext', market: 'SZ', count: 50, firstCode: 300001, firstNewCode: 301000 },
  { group: 'star', market: 'SH', count: 30, firstCode: 688001, firstNewCode: 688600, opened: dayOfDate(2019, 7, 22) },
  { group: 'bse', market: 'BJ', count: 20, firstCode: 920001, firstNewCode: 920500, opened: dayOfDate(2021, 11, 15) },
]
const CODE_STEP = 7

/** The two shares that examples and defaults name. */
const KNOWN: Record<string, { price: number; industry: number }> = {
  '600519.SH': { price: 1500, industry: 0 },
  '000001.SZ': { price: 11.5, industry: 1 },
}
/**
 * A key takes effect only if its code is one that the step of 7 reaches: 600589 is 600519 + 10 ×
 * 7. The same holds for the table of ended shares.
 */
const SPECIAL_TREATMENT: Record<string, string> = {
  '600589.SH': 'ST',
  '600729.SH': '*ST',
  '000078.SZ': 'ST',
  '000211.SZ': '*ST',
  '300078.SZ': 'ST',
}
const ENDED: Record<string, Partial<Instrument>> = {
  '600666.SH': { lastDay: dayOfDate(2025, 5, 30), isSuspended: true },
  '000155.SZ': { lastDay: dayOfDate(2024, 6, 28) },
}

/**
 * The numbers continue after the 280 established shares, the sum of the boards' counts. If a count
 * changes, this must follow, or names repeat or leave a gap.
 */
const NEW_LISTINGS = { firstYear: 2025, dayOfMonth: 10, firstNumber: 280 }

export function establishedAShares(): Instrument[] {
  const codes = BOARDS.flatMap((board) =>
    Array.from({ length: board.count }, (_, i) => ({ board, code: board.firstCode + i * CODE_STEP })),
  )
  return codes.map(({ board, code }, number) => aShare(board, code, number))
}

/** Returns the new listings up to the month of `day`: one a month, on each board in turn. */
export function newAShares(day: Day): Instrument[] {
  const { year, month } = dateOfDay(day)
  // December 2024 gives −12 + 12 = 0 listings and January 2025 gives 1; earlier days would be
  // negative without the bound.
  return Array.from({ length: Math.max(0, (year - NEW_LISTINGS.firstYear) * 12 + month) }, (_, i) => {
    const board = BOARDS[i % BOARDS.length]!
    // For i = 13, February 2026, this is board 3 (star) with code 688600 + 2 = 688602 and number
    // 293.
    const share = aShare(board, board.firstNewCode + Math.floor(i / BOARDS.length), NEW_LISTINGS.firstNumber + i)
    const planned = dayOfDate(NEW_LISTINGS.firstYear + Math.floor(i / 12), (i % 12) + 1, NEW_LISTINGS.dayOfMonth)
    // Starting from the day before lets the planned day itself be chosen when it is a trading day.
    const listedDay = share.schedule.nextTradingDay(planned - 1)
    // The price path has to begin at the listing, so this replaces the first day that
    // inventCompany drew.
    return { ...share, listedDay, isNewListing: true, model: { ...share.model, firstDay: listedDay } }
  })
}

function aShare({ group, market, opened }: Board, codeNumber: number, number: number): Instrument {
  const code = String(codeNumber).padStart(6, '0')
  const symbol = `${code}.${market}`
  const exchange = MAINLAND_EXCHANGES[market]
  const industry = INDUSTRIES[KNOWN[symbol]?.industry ?? number % INDUSTRIES.length]!
  const name = inventName(number, industry)
  const mark = SPECIAL_TREATMENT[symbol]
  // Order matters below: the invented traits come first, then a marked share loses its dividends,
  // and the ended shares' facts override last.
  return defineInstrument({
    instrumentId: `cn.stock.${exchange.toLowerCase()}.${code}`,
    displaySymbol: symbol,
    names: mark ? { zh: mark + name.zh.slice(0, 2), en: `${mark} ${name.en}` } : name,
    aliases: [code, `${exchange}.${code}`],
    market,
    type: 'stock',
    assetClass: 'cn-stock',
    productKind: 'stock',
    exchange,
    marketGroup: group,
    currency: 'CNY',
    tickSize: 0.01,
    lotSize: 100,
    concepts: conceptsOf(number, CONCEPTS),
    ...inventCompany(
      symbol,
      industry,
      {
        market: 'CN',
        price: 24,
        turnover: 5e8,
        lotSize: 100,
        firstDay: opened,
        dividends: { payers: 1 / 3, givers: 0.3 },
      },
      KNOWN[symbol]?.price,
    ),
    ...(mark && { dividends: undefined }),
    ...ENDED[symbol],
  })
}
