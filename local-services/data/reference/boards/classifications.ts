// Which shares belong to an industry, a board or an index, and what the funds are worth.
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import type { Dataset, DatasetRequest } from '#local-services/data/reference/Dataset.ts'
import { marketRows } from '#local-services/data/reference/marketRows.ts'
import type { InstrumentDay } from '#local-services/data/reference/rowsByDay.ts'
import { readText } from '#local-services/http/readRequest.ts'
import { invalid } from '#local-services/http/Refusal.ts'
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { INDUSTRIES } from '#local-services/market/catalogue/companies.ts'
import { booksOf } from '#local-services/market/companies/Books.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import { hashText, wave } from '#local-services/market/random.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { sharesOn } from './boards.ts'

/**
 * Describes an index by a rule instead of a list of members. `has` picks the candidates,
 * `indexWeights` sorts them by float market value, and `skip` and `count` cut a stretch out of
 * that order.
 */
interface IndexRule {
  has: (share: Instrument) => boolean
  /** Takes only so many of the largest shares, after leaving out some that are larger still. */
  count?: number
  /**
   * Without `count`, everything after the skipped shares belongs to the index.
   */
  skip?: number
}

/**
 * Leaves out the shares of BJ alone; those of the `chinext` and `star` groups pass unless their
 * market is BJ.
 */
const isOfMainBoards = ({ market }: Instrument) => market !== 'BJ'

/**
 * The three rules from 000300 to 000852 join without overlap: the first takes places 1 to 60, the
 * second skips 60 and takes 90, which are places 61 to 150, and the third starts at 151. Changing
 * one `count` means changing the `skip` of those that follow.
 */
const INDICES: Record<string, IndexRule> = {
  '000001.SH': { has: ({ market }) => market === 'SH' },
  '399001.SZ': { has: ({ market }) => market === 'SZ', count: 80 },
  '000300.SH': { has: isOfMainBoards, count: 60 },
  '000905.SH': { has: isOfMainBoards, skip: 60, count: 90 },
  '000852.SH': { has: isOfMainBoards, skip: 150 },
  '000016.SH': { has: ({ market }) => market === 'SH', count: 20 },
  '399006.SZ': { has: ({ marketGroup }) => marketGroup === 'chinext', count: 30 },
  '000688.SH': { has: ({ marketGroup }) => marketGroup === 'star', count: 20 },
  '899050.BJ': { has: ({ market }) => market === 'BJ' },
  '000991.SH': { has: ({ industry }) => industry === '医药生物' },
  '931237.CSI': { has: ({ industry }) => industry === '半导体' },
}
const INDUSTRY_SOURCE = 'SW2021'

/**
 * Place 0 gives 801010.SI and place 3 gives 801040.SI. The code hangs on the order of
 * `INDUSTRIES`, so a new industry belongs at the end, or the codes after it shift.
 */
const industryCode = (place: number) => `${801010 + 10 * place}.SI`

export const industryTable: Dataset = () => ({
  rows: INDUSTRIES.map((industry, i) => ({
    index_code: industryCode(i),
    industry_name: nameOf({ names: industry }),
    level: 'L1',
    industry_code: String(110000 + 10000 * i),
    is_pub: '1',
    parent_code: '0',
    src: INDUSTRY_SOURCE,
  })),
})

/** Takes `ts_code` for the industry of a stock, or `index_code` for the stocks of an industry. No stock has ever moved. */
export const industryMembers: Dataset = (request) => {
  // With both codes given, a row has to match both.
  const [stock, industry] = ['ts_code', 'index_code'].map((name) =>
    upperText(readText(name, request.query[name] ?? '')),
  )
  if (!stock && !industry) throw invalid('ts_code or index_code is needed.')
  // Rows are built for every listed share and filtered afterwards, because the code of the
  // industry exists only once it has been derived from the share's industry.
  const rows = listedShares(request).map((share): ReferenceRow => ({
    index_code: industryCode(INDUSTRIES.findIndex(({ zh }) => zh === share.industry)),
    index_name: share.industry,
    con_code: share.displaySymbol,
    con_name: nameOf(share),
    in_date: compactDate(share.listedDay),
    out_date: null,
    is_new: 'Y',
  }))
  // A code that matches nothing gives an empty list, not an error.
  return {
    rows: rows.filter((row) => (!stock || row['con_code'] === stock) && (!industry || row['index_code'] === industry)),
  }
}

/**
 * Boards and shares are joined by the Chinese name, whatever language `nameOf` shows. A share
 * counts if the name is its industry or one of its concepts.
 */
export const boardTable: Dataset = (request) => {
  const shares = listedShares(request)
  return {
    rows: boardsOf('CN').map(({ code, kind, names }) => ({
      ts_code: code,
      name: nameOf({ names }),
      count: shares.filter(({ industry, concepts }) => industry === names.zh || concepts?.includes(names.zh)).length,
      exchange: 'A',
      type: kind === 'industry' ? 'I' : 'N',
    })),
  }
}

/** Takes `index_code`. The largest shares, each with its part of their float market value in percent. */
export const indexWeights: Dataset = (request) => {
  const code = upperText(request.query['index_code'])
  // Looks at own keys alone, so that nothing an object inherits can pass for an index.
  const index = Object.hasOwn(INDICES, code) ? INDICES[code] : undefined
  if (!code) throw invalid('index_code is needed.')
  // An index that is not in the table gets a rule that no share meets, and so an empty list.
  const { has = () => false, skip = 0, count } = index ?? {}
  // The end of Monday's last session serves as the closing minute for every day.
  const closeMinute = MAINLAND.profile.weeklySchedule.mon.at(-1)!.endMinute
  return marketRows(closeMinute, ({ day, shares }) => {
    // Value is the closing price times the float shares of that day. Sorting has to come before
    // the cut, since `skip` and `count` refer to places by size. Without a `count`, `slice` gets
    // undefined as its end and runs to the last share.
    const members = shares
      .filter(({ share }) => has(share))
      .map(({ share, report }) => ({ share, value: report.close * booksOf(share).sharesOn(day).float }))
      .sort((a, b) => b.value - a.value)
      .slice(skip, count && skip + count)
    // The sum is taken after the cut, so the weights add up to 100 within the index, apart from
    // rounding: values of 600, 300 and 100 give 60, 30 and 10. An empty index never reaches the
    // division.
    const all = members.reduce((sum, { value }) => sum + value, 0)
    return members.map(({ share, value }) => ({
      index_code: code,
      con_code: share.displaySymbol,
      trade_date: compactDate(day),
      weight: roundTo((100 * value) / all, 4),
    }))
  })(request)
}

/** A fund's price never strays far from what it holds. */
export function fundValueRow({ market, instrument, day, nowMs }: InstrumentDay): ReferenceRow | undefined {
  // Without a report for the day there is no price to derive a value from, and so no row.
  const report = market.day(instrument, day, nowMs)
  if (!report) return undefined
  // The symbol goes into the hash, so each fund follows a wave of its own. If the wave stands at
  // 1, the premium is 0.2%, and a close of 1.002 gives a value of 1.
  const premium = 0.002 * wave(hashText(`${instrument.displaySymbol} premium`), day, 5)
  const value = roundTo(report.close / (1 + premium), 4)
  return {
    ts_code: instrument.displaySymbol,
    ann_date: compactDate(day),
    nav_date: compactDate(day),
    unit_nav: value,
    accum_nav: value,
    adj_nav: value,
  }
}

/**
 * The shares as they stand on the catalogue's current day; none of the callers takes a past date.
 */
function listedShares(request: DatasetRequest): Instrument[] {
  return sharesOn(request, request.market.catalogueAt(request.nowMs).day)
}
