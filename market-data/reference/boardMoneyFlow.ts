// The money that flowed into the industry and concept boards, summed over some trading days or day by day.
import { t } from '#app/i18n/i18n.ts'
import { isExchangeOpenOn } from '#packages/core/markets/calendars/tradingDays.ts'
import { dateKeyOfDay, type Day } from '#packages/core/markets/zones/days.ts'
import { BEIJING_TIME_ZONE } from '#packages/core/markets/zones/marketTimeZone.ts'
import { zonedDay } from '#packages/core/markets/zones/zoneOffset.ts'
import { numberOrNull } from '#packages/core/quotes/quoteChange.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import type { ReferenceRow } from '#packages/core/wire/reference.ts'
import { fetchReferenceDataset, toTradeDate } from './referenceClient.ts'

export const BOARD_FLOW_UNIT = '亿元'

export const BOARD_KINDS = {
  industry: {
    source: 'ths_industry',
    labelKey: 'dataUi.reference.sourceIndustry',
    flowSource: 'moneyflow_ind_ths',
    nameColumn: 'industry',
  },
  concept: {
    source: 'ths_concept',
    labelKey: 'dataUi.reference.sourceConcept',
    flowSource: 'moneyflow_cnt_ths',
    nameColumn: 'name',
  },
} as const

export type BoardKind = keyof typeof BOARD_KINDS
export type BoardTaxonomy = ReturnType<typeof boardTaxonomy>

/** A board's money flow. Amounts are in 亿元 (100 million yuan). */
export interface BoardFlowRow {
  code: string
  name: string
  netAmount: number
  netBuyAmount?: number
  netSellAmount?: number
  memberCount?: number
  companyNum?: number
  leadStock?: string
}

interface FlowFacts {
  kind: BoardKind
  /** How many days had rows. */
  dataDays: number
  source: string
  flowUnit: string
  aggregation: 'native_net_amount' | 'sum_daily_net_amount'
  /** Fewer days had rows than were asked for. */
  partial: boolean
}

export interface BoardMoneyFlow extends FlowFacts {
  window: number
  /** The newest day that had rows. */
  tradeDate: string | null
  /** The largest inflow comes first. */
  boards: BoardFlowRow[]
  generatedAtMs: number
}

export interface BoardMoneyFlowHistory extends FlowFacts {
  days: number
  limit: number
  /** The oldest day comes first. */
  columns: {
    tradeDate: string
    generatedAtMs: number
    source: string
    flowUnit: string
    boards: (BoardFlowRow & { rank: number })[]
  }[]
}

interface FlowDay {
  tradeDate: string
  boards: BoardFlowRow[]
}

interface NamedBoard {
  code: string
  name?: string
}

export async function fetchBoardMoneyFlow(kind: BoardKind, window: number): Promise<BoardMoneyFlow> {
  const flowDays = await readFlowDays(kind, window)
  const totals = new Map<string, BoardFlowRow>()
  for (const board of flowDays.flatMap(({ boards }) => boards)) {
    const total = totals.get(board.code)
    const { netBuyAmount: _bought, netSellAmount: _sold, ...summable } = board
    if (total) total.netAmount += board.netAmount
    else totals.set(board.code, window === 1 ? board : summable)
  }
  return {
    ...factsOf(kind, flowDays, window),
    aggregation: window === 1 ? 'native_net_amount' : 'sum_daily_net_amount',
    window,
    tradeDate: flowDays[0]?.tradeDate ?? null,
    boards: largestFirst([...totals.values()]),
    generatedAtMs: Date.now(),
  }
}

export async function fetchBoardMoneyFlowHistory(
  kind: BoardKind,
  days: number,
  limit: number,
): Promise<BoardMoneyFlowHistory> {
  const flowDays = await readFlowDays(kind, days)
  const facts = factsOf(kind, flowDays, days)
  const columns = flowDays.toReversed().map(({ tradeDate, boards }) => ({
    tradeDate,
    generatedAtMs: Date.now(),
    source: facts.source,
    flowUnit: facts.flowUnit,
    boards: largestFirst(boards)
      .slice(0, limit)
      .map((board, index) => ({ ...board, rank: index + 1 })),
  }))
  return { ...facts, aggregation: 'native_net_amount', days, limit, columns }
}

/** Says where the boards of a kind, their members and their flows come from. */
export function boardTaxonomy(kind: BoardKind) {
  const { source, labelKey, flowSource } = BOARD_KINDS[kind]
  return {
    kind,
    source,
    sourceLabel: t(labelKey),
    memberSource: 'ths_member',
    memberSourceLabel: t('dataUi.reference.memberSource'),
    flowSource,
    flowSourceLabel: t('dataUi.reference.flowSource'),
    flowUnit: BOARD_FLOW_UNIT,
  }
}

/** Finds a board that another source named, by its code and else by its name. Concepts go before industries. */
export function matchBoardTaxonomy(
  board: NamedBoard,
  concepts: readonly NamedBoard[],
  industries: readonly NamedBoard[],
): { kind: BoardKind; id: string; matched: boolean; searchText: string } {
  const [code, name] = [board.code.trim(), cleanName(board)]
  const searchText = name || trimmedText(board.name) || code
  const all = [...concepts, ...industries]
  const found = all.find((other) => other.code === code) ?? all.find((other) => name && cleanName(other) === name)
  if (!found) return { kind: 'concept', id: code, matched: false, searchText }
  return { kind: concepts.includes(found) ? 'concept' : 'industry', id: found.code, matched: true, searchText }
}

/** Sources differ in whether a name ends in "concept", "sector" or "industry". */
function cleanName({ name }: NamedBoard): string {
  return trimmedText(name).replace(/\s*(概念股?|板块|行业)$/, '')
}

/** Returns those of the last trading days that have rows, newest first. It fails only when none has and a read failed. */
async function readFlowDays(kind: BoardKind, count: number): Promise<FlowDay[]> {
  const dates = lastTradeDates(count + 1)
  const read = (some: string[]) => Promise.allSettled(some.map((date) => readFlowDay(kind, date)))
  const results = await read(dates.slice(0, count))
  // A day's rows come out in the evening. Until then the window ends on the day before.
  const [newest] = results
  if (newest?.status === 'fulfilled' && newest.value.boards.length === 0)
    results.push(...(await read(dates.slice(count))))

  const days = results.flatMap((result) =>
    result.status === 'fulfilled' && result.value.boards.length > 0 ? result.value : [],
  )
  const failure = results.find((result) => result.status === 'rejected')
  if (failure && days.length === 0) throw failure.reason
  return days
}

async function readFlowDay(kind: BoardKind, tradeDate: string): Promise<FlowDay> {
  const rows = await fetchReferenceDataset(BOARD_KINDS[kind].flowSource, tradeDate)
  return { tradeDate, boards: rows.flatMap((row) => toBoardFlowRow(kind, row) ?? []) }
}

function lastTradeDates(count: number): string[] {
  const days: Day[] = []
  for (let day = zonedDay(Date.now(), BEIJING_TIME_ZONE); days.length < count; day--) {
    if (isExchangeOpenOn('cn-stock', day)) days.push(day)
  }
  return days.map((day) => toTradeDate(dateKeyOfDay(day)))
}

function toBoardFlowRow(kind: BoardKind, row: ReferenceRow): BoardFlowRow | undefined {
  const [code, netAmount] = [trimmedText(row['ts_code']), numberOrNull(row['net_amount'])]
  if (!code || netAmount === null) return undefined
  const memberCount = numberOrNull(row['company_num']) ?? undefined
  return {
    code,
    name: trimmedText(row[BOARD_KINDS[kind].nameColumn]) || code,
    netAmount,
    netBuyAmount: numberOrNull(row['net_buy_amount']) ?? undefined,
    netSellAmount: numberOrNull(row['net_sell_amount']) ?? undefined,
    memberCount,
    companyNum: memberCount,
    leadStock: trimmedText(row['lead_stock']) || undefined,
  }
}

function factsOf(kind: BoardKind, flowDays: FlowDay[], wantedDays: number): Omit<FlowFacts, 'aggregation'> {
  const dataDays = flowDays.length
  const source = BOARD_KINDS[kind].flowSource
  return { kind, dataDays, source, flowUnit: BOARD_FLOW_UNIT, partial: dataDays < wantedDays }
}

function largestFirst(boards: BoardFlowRow[]): BoardFlowRow[] {
  return boards.toSorted((a, b) => b.netAmount - a.netAmount)
}
