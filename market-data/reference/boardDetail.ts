/*
 * Builds the page of one board: its member stocks, each joined with that day's quote, limit, money
 * flow and seat data, and the board's own flow. The flow read comes first in the chain because it
 * decides the trade date for which the members' figures are loaded. Coverage is then counted from
 * the joined members. The snapshot variant runs the same path and adds a check of units and
 * source.
 */
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import {
  BOARD_FLOW_UNIT,
  BOARD_KINDS,
  boardTaxonomy,
  fetchBoardMoneyFlow,
  type BoardFlowRow,
  type BoardKind,
  type BoardTaxonomy,
} from './boardMoneyFlow.ts'
import {
  loadBoardDailyQuotes,
  loadLimitListMeta,
  loadSeatMeta,
  loadStockMoneyFlow,
  type DailyQuote,
  type LimitMeta,
  type SeatMeta,
} from './memberData.ts'
import { queryReferenceDataset } from './referenceClient.ts'

const STOCK_FLOW_UNIT = '万元'
const LIMIT_MONEY_UNIT = '元'

/**
 * Spread beneath the loaded figures, so a stock that a dataset lacks has null here and not
 * undefined. The quote count tests `!== null` and would take undefined for a figure.
 */
const NO_FIGURES = { close: null, pctChg: null, limitTimes: null, fdAmount: null, openTimes: null }

interface BoardMember extends DailyQuote, LimitMeta, SeatMeta {
  tsCode: string
  name: string
  mainNetAmount: number | null
}

export interface BoardDetail {
  kind: BoardKind
  id: string
  name: string
  window: number
  /** Empty when no day had flows. The members then have no figures. */
  tradeDate: string
  /**
   * Absent when the board had no flow row in the window.
   */
  board?: BoardFlowRow
  members: BoardMember[]
  taxonomy: BoardTaxonomy
  flowUnit: string
  /** The counts say for how many members each dataset had something. */
  meta: {
    source: 'reference-api'
    generatedAt: number
    totalMembers: number
    quoteCovered: number
    flowCovered: number
    limitCovered: number
    seatCovered: number
    stockFlowUnit: string
    limitMoneyUnit: string
  }
}

export async function fetchBoardDetail(
  kind: BoardKind,
  id: string,
  name: string | undefined,
  window: number,
): Promise<BoardDetail> {
  const taxonomy = boardTaxonomy(kind)
  // Neither read needs the other, so they run together; the join has to wait for both, for the
  // rows and for the date.
  const [rows, { tradeDate, boards, flowUnit }] = await Promise.all([
    queryReferenceDataset(taxonomy.memberSource, { ts_code: id }),
    fetchBoardMoneyFlow(kind, window),
  ])
  const members = await joinMembers(rows, tradeDate)
  const board = boards.find(({ code }) => code === id)
  // Counts members for whom the test gives something truthy, so an empty name or a missing flag
  // adds nothing.
  const count = (has: (member: BoardMember) => unknown) => members.filter(has).length
  return {
    kind,
    id,
    name: name || board?.name || id,
    window,
    tradeDate: tradeDate ?? '',
    board,
    members,
    taxonomy,
    flowUnit,
    meta: {
      source: 'reference-api',
      generatedAt: Date.now(),
      totalMembers: members.length,
      quoteCovered: count(({ close, pctChg }) => close !== null && pctChg !== null),
      flowCovered: count(({ mainNetAmount }) => mainNetAmount !== null),
      limitCovered: count(({ limit }) => limit),
      seatCovered: count(({ northTop10, institution, hmName }) => northTop10 || institution || hmName),
      stockFlowUnit: STOCK_FLOW_UNIT,
      limitMoneyUnit: LIMIT_MONEY_UNIT,
    },
  }
}

/** For callers that store a detail or calculate with it: it fails rather than hand out amounts in other units. */
export async function fetchBoardDetailSnapshot(board: {
  kind: BoardKind
  id: string
  name?: string
  window: number
}): Promise<BoardDetail> {
  const detail = await fetchBoardDetail(board.kind, board.id, board.name, board.window)
  // The flow unit and source are compared with the constants for this kind, so a detail built with
  // other units or another flow dataset throws before a caller can store it.
  const keepsContract =
    detail.flowUnit === BOARD_FLOW_UNIT &&
    detail.taxonomy.flowSource === BOARD_KINDS[board.kind].flowSource &&
    detail.meta.stockFlowUnit === STOCK_FLOW_UNIT &&
    detail.meta.limitMoneyUnit === LIMIT_MONEY_UNIT
  if (!keepsContract) throw new Error('Unsupported board detail snapshot contract')
  return detail
}

async function joinMembers(rows: ReferenceRow[], date: string | null): Promise<BoardMember[]> {
  // Without a date nothing is loaded and all four names are undefined, so the optional lookups
  // below leave each member without figures. With a date, one rejected load rejects the whole
  // detail.
  const [quotes, limits, flows, seats] = date
    ? await Promise.all([
        loadBoardDailyQuotes(date),
        loadLimitListMeta(date),
        loadStockMoneyFlow(date),
        loadSeatMeta(date),
      ])
    : []
  return rows.flatMap((row) => {
    // `con_code` goes first because `ts_code` is the column by which the query picks the board. A
    // row with neither is dropped and is not in `totalMembers`.
    const tsCode = trimmedText(row['con_code']) || trimmedText(row['ts_code'])
    if (!tsCode) return []
    return {
      tsCode,
      name: trimmedText(row['con_name']) || trimmedText(row['name']) || tsCode,
      ...NO_FIGURES,
      ...quotes?.get(tsCode),
      mainNetAmount: flows?.get(tsCode) ?? null,
      ...limits?.get(tsCode),
      ...seats?.get(tsCode),
    }
  })
}
