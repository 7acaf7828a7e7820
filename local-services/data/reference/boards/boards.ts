// Who belongs to the boards of the A-shares, and the money that flowed into them.
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import type { Dataset, DatasetRequest } from '#local-services/data/reference/Dataset.ts'
import { marketRows } from '#local-services/data/reference/marketRows.ts'
import { changePercent } from '#local-services/data/reference/shares/dailyRows.ts'
import { invalid, notFound } from '#local-services/http/Refusal.ts'
import { boardsOf, isMember, type BoardKind } from '#local-services/market/catalogue/boards.ts'
import { statusOn, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { PUBLISHED_AT } from '#local-services/market/days/MarketDays.ts'
import { netFlowOf } from '#local-services/market/readings/netFlowOf.ts'
import type { Day } from '#packages/core/markets/zones/days.ts'
import { upperText } from '#packages/core/records/trimmedText.ts'

/**
 * One 亿 is a hundred million, so a flow of 250,000,000 yuan comes out as 2.5.
 */
const YUAN_PER_YI = 1e8
/**
 * Anchored at both ends, so a list of codes with commas does not pass for one code.
 */
const BOARD_CODE = /^\d{6}\.TI$/
const STOCK_CODE = /^\d{6}\.(SH|SZ|BJ)$/

/** Takes `ts_code` for the members of a board, or `con_code` for the boards of a stock. */
export const boardMembers: Dataset = (request) => {
  // With both codes given, both filters hold, and the answer is one row if the stock belongs to
  // the board and none if it does not.
  const [boardCode, stockCode] = [readCode(request, 'ts_code', BOARD_CODE), readCode(request, 'con_code', STOCK_CODE)]
  if (!boardCode && !stockCode) throw invalid('ts_code or con_code is needed.')
  const boards = boardsOf('CN').filter(({ code }) => !boardCode || code === boardCode)
  // An unknown board is refused, while an unknown stock of the right shape just gets an empty
  // list.
  if (boards.length === 0) throw notFound(`board ${boardCode}`)
  const shares = sharesOn(request, request.market.catalogueAt(request.nowMs).day).filter(
    ({ displaySymbol }) => !stockCode || displaySymbol === stockCode,
  )
  const rows = boards.flatMap((board) =>
    shares
      .filter((share) => isMember(board, share))
      .map((share) => ({
        ts_code: board.code,
        con_code: share.displaySymbol,
        con_name: nameOf(share),
        in_date: compactDate(share.listedDay),
      })),
  )
  return { rows }
}

/** Takes `trade_date`. Amounts are in 亿元, and a day's rows come out in its evening. */
export function boardFlows(kind: BoardKind, nameColumn: string): Dataset {
  // The reader is made once for each dataset, and the function inside works out the rows of one
  // day. `nameColumn` is there because the two datasets call the column with the board's name
  // differently.
  const read = marketRows(PUBLISHED_AT.moneyFlow, ({ market, day, nowMs, shares }) => {
    // `listed` serves the head count alone. `shares` are those that come with a report, so
    // `company_num` can be larger than the number of shares whose flows are summed.
    const listed = sharesOn({ market, nowMs }, day)
    return boardsOf('CN', kind).flatMap((board) => {
      const traded = shares.filter(({ share }) => isMember(board, share))
      // A board without a traded member gets no row. The search for the leader also relies on
      // this, as `reduce` without a first value throws on an empty list.
      if (traded.length === 0) return []
      // Each share counts with its net flow, on one side only. Flows of +3, -1 and +2 make 5
      // bought, 1 sold and 4 net.
      const flows = traded.map(({ report }) => netFlowOf(report))
      const bought = flows.reduce((sum, flow) => sum + Math.max(0, flow), 0)
      const sold = flows.reduce((sum, flow) => sum + Math.max(0, -flow), 0)
      // The comparison is strict, so among equal gains the share that comes first leads.
      const leader = traded.reduce((lead, other) =>
        changePercent(other.report) > changePercent(lead.report) ? other : lead,
      )
      return {
        trade_date: compactDate(day),
        ts_code: board.code,
        [nameColumn]: nameOf(board),
        company_num: listed.filter((share) => isMember(board, share)).length,
        lead_stock: nameOf(leader.share),
        net_buy_amount: bought / YUAN_PER_YI,
        net_sell_amount: sold / YUAN_PER_YI,
        net_amount: (bought - sold) / YUAN_PER_YI,
      }
    })
  })
  // The date is demanded before `read` is called, so a request without one is refused and no day
  // is chosen for it.
  return (request) => {
    if (!request.query['trade_date']) throw invalid('trade_date is needed.')
    return read(request)
  }
}

/**
 * The catalogue is that of `nowMs`, while listing and status are judged on `day`. For a past day
 * this leaves out shares that were listed later. The classifications use it too.
 */
export function sharesOn({ market, nowMs }: Pick<DatasetRequest, 'market' | 'nowMs'>, day: Day): Instrument[] {
  return market
    .catalogueAt(nowMs)
    .ofClass('cn-stock')
    .filter((share) => share.listedDay <= day && statusOn(share, day) !== 'inactive')
}

/**
 * An absent code comes back empty, which the caller takes as no filter; a code of the wrong shape
 * is refused.
 */
function readCode({ query }: DatasetRequest, name: string, shape: RegExp): string {
  const code = upperText(query[name])
  if (code && !shape.test(code)) throw invalid(`${name} must be one code with its suffix.`)
  return code
}
