/*
 * Ranks the mainland boards of one kind by what their shares gained lately. The query is read and
 * checked at once, then a generator quotes the shares at two moments, averages the differences
 * over the members of each board, sorts the boards and numbers them. Both moments derive from the
 * clock cut to a whole minute and are held within the hours of the last day that opened.
 */
import { nameOf } from '#local-services/data/catalogue/toCatalogInstrument.ts'
import { compactDate } from '#local-services/data/dates.ts'
import { quoteShares, type QuotedShare } from '#local-services/data/overview/readStockMarket.ts'
import type { Dataset } from '#local-services/data/reference/Dataset.ts'
import { readChoice, readWhole } from '#local-services/http/readRequest.ts'
import { BOARD_KINDS } from '#local-services/market/catalogue/boards.ts'
import { boardStandings } from '#local-services/market/days/boardStandings.ts'
import { MAINLAND } from '#local-services/market/days/MarketDays.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { roundTo } from '#packages/core/math/roundTo.ts'

const REFRESHED_EVERY_MS = MINUTE_MS
const MOMENTUM_SPAN_MS = 30 * MINUTE_MS
const MAX_BOARDS = 50

/**
 * Takes `kind` and `limit`. `momentum` is what a board gained within half an hour and `cumulative_momentum` what it
 * gained since the open, both in percentage points; `up_ratio` is a part of 1.
 */
export const boardMomentum: Dataset = ({ market, query, nowMs }) => {
  const kind = readChoice('kind', query['kind'] ?? 'industry', BOARD_KINDS)
  const limit = readWhole('limit', query['limit'], 1, MAX_BOARDS) ?? MAX_BOARDS
  // At 10:15:42 this is 10:15:00 and the next refresh 10:16:00, so requests within one minute ask
  // for the same moment.
  const generatedAtMs = Math.floor(nowMs / REFRESHED_EVERY_MS) * REFRESHED_EVERY_MS
  const day = MAINLAND.lastOpenedDay(generatedAtMs)
  // The first window starts the day and the last one ends it; a break between them counts as part
  // of the span. The assertions need a day with at least one window.
  const [openMs, closeMs] = [MAINLAND.windowsOf(day)[0]!.startMs, MAINLAND.windowsOf(day).at(-1)!.endMs]
  // After the close the moment stays at the close, so an evening request still tells of the last
  // half hour of trading.
  const asOfMs = Math.min(generatedAtMs, closeMs)
  function* rows() {
    // `yield*` passes on what `quoteShares` yields on its way and evaluates to what it returns,
    // the quoted shares.
    const shares = yield* quoteShares(market, 'CN', asOfMs)
    const before = new Map<string, QuotedShare>()
    // The earlier moment never lies before the open: ten minutes into the day, it is the open
    // itself.
    for (const one of yield* quoteShares(market, 'CN', Math.max(openMs, asOfMs - MOMENTUM_SPAN_MS)))
      before.set(one.share.displaySymbol, one)
    const boards = boardStandings(shares, 'CN', kind).map(({ board, members, changePct: change }) => {
      // A plain mean in which a small share weighs as much as a large one. It needs at least one
      // member, as 0 / 0 is NaN.
      const average = (valueOf: (member: QuotedShare) => number) =>
        members.reduce((sum, member) => sum + valueOf(member), 0) / members.length
      // A share up 3.2% now and 2.5% half an hour ago adds 0.7 to the momentum; one without an
      // earlier quote is measured from 0. With a previous close of 10, an open of 10.2 and a last
      // price of 10.5, the gain since the open is 3 points; without an open it is 0.
      return {
        code: board.code,
        name: nameOf(board),
        momentum: roundTo(
          average((member) => member.changePct - (before.get(member.share.displaySymbol)?.changePct ?? 0)),
          3,
        ),
        cumulative_momentum: roundTo(
          average(({ quote }) => (100 * (quote.last - (quote.open ?? quote.last))) / quote.previousClose),
          3,
        ),
        avg_change_percent: roundTo(change, 2),
        up_ratio: roundTo(
          average(({ changePct }) => Number(changePct > 0)),
          4,
        ),
      }
    })
    // Has to come before the cut and the numbering, so that `limit` keeps the strongest boards and
    // rank 1 is the top one.
    boards.sort((a, b) => b.momentum - a.momentum)
    yield* boards.slice(0, limit).map((board, i) => ({
      ...board,
      rank: i + 1,
      trade_date: compactDate(day),
      generated_at_ms: generatedAtMs,
      next_refresh_at_ms: generatedAtMs + REFRESHED_EVERY_MS,
      refresh_interval_sec: REFRESHED_EVERY_MS / 1000,
    }))
  }
  // Calling `rows` merely creates the generator. A bad `kind` or `limit` has been refused by now,
  // while quoting starts with the first read.
  return { rows: rows() }
}
