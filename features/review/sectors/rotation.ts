// How the leading boards have changed places over the last trading days.
import type { Translate } from '#app/i18n/i18n.ts'
import type { BoardKind, BoardMoneyFlowHistory } from '#market-data/reference/boardMoneyFlow.ts'
import { adjacentTradeDate } from '#packages/core/markets/settledDays.ts'
import { dashedTradeDate } from '#packages/core/markets/zones/tradeDates.ts'

export type RotationColumn = Pick<BoardMoneyFlowHistory['columns'][number], 'tradeDate' | 'boards'>
type RankedBoard = RotationColumn['boards'][number]

interface RankChange {
  /** Short, for the card. */
  label: string
  title: string
  tone: 'new' | 'up' | 'down' | 'flat'
}

/** One board over all days. */
export interface RotationFocus {
  code: string
  name: string
  /** The number of days on which it was among the leaders. */
  appearances: number
  bestRank: number
  latestRank: number
  /** In hundred millions. */
  totalNet: number
  latestNet: number
  /** How many days in a row it was there, up to its last one. */
  streak: number
}

interface RotationSummary {
  /** The largest flow, by which the bars are measured. */
  maxAbs: number
  recurringBoards: { code: string; name: string; count: number }[]
  focusSummary: RotationFocus | undefined
  conclusion: string
}

const NAMED_BOARDS = 3
const MAX_RECURRING = 6

/**
 * Dates the days as "YYYY-MM-DD", and gives a trading day whose flows are missing a column without boards. Without it,
 * its neighbours would pass for days in a row.
 */
export function withMissingDays(columns: readonly RotationColumn[]): RotationColumn[] {
  return columns.flatMap(({ tradeDate, boards }, index) => {
    const date = dashedTradeDate(tradeDate)
    const missing: RotationColumn[] = []
    const before = index > 0 ? dashedTradeDate(columns[index - 1]!.tradeDate) : date
    for (let day = adjacentTradeDate('CN', date, -1); day > before; day = adjacentTradeDate('CN', day, -1)) {
      missing.unshift({ tradeDate: day, boards: [] })
    }
    return [...missing, { tradeDate: date, boards }]
  })
}

export function summarizeRotation(
  columns: readonly RotationColumn[],
  pinnedCode: string | undefined,
  kind: BoardKind,
  t: Translate,
): RotationSummary {
  const boards = columns.flatMap((column) => column.boards)
  const counts = new Map<string, { code: string; name: string; count: number }>()
  for (const { code, name } of boards) counts.set(code, { code, name, count: (counts.get(code)?.count ?? 0) + 1 })
  const recurringBoards = [...counts.values()]
    .filter(({ count }) => count > 1)
    .sort((a, b) => b.count - a.count)
    .slice(0, MAX_RECURRING)
  const focusSummary = pinnedCode ? summarizeRotationFocus(columns, pinnedCode) : undefined
  return {
    maxAbs: Math.max(1, ...boards.map(({ netAmount }) => Math.abs(netAmount) || 0)),
    recurringBoards,
    focusSummary,
    conclusion: rotationConclusion(recurringBoards, columns.at(-1)?.boards ?? [], focusSummary, kind, t),
  }
}

/** Undefined when nothing is known of the day before, as on the first one. */
export function rotationRankChange(
  columns: readonly RotationColumn[],
  columnIndex: number,
  board: Pick<RankedBoard, 'code' | 'rank'>,
  t: Translate,
): RankChange | undefined {
  const before = columns[columnIndex - 1]
  if (!before?.boards.length) return undefined
  const earlier = before.boards.find(({ code }) => code === board.code)
  const delta = earlier && earlier.rank - board.rank
  const tone = delta === undefined ? 'new' : delta > 0 ? 'up' : delta < 0 ? 'down' : 'flat'
  const values = { day: t('reviewFlow.sectorStep.prevTradeDay'), delta: Math.abs(delta ?? 0) }
  return {
    label: t(`reviewFlow.sectorStep.rankChange.${tone}`, values),
    title: t(`reviewFlow.sectorStep.rankChange.${tone}Title`, values),
    tone,
  }
}

export function summarizeRotationFocus(columns: readonly RotationColumn[], code: string): RotationFocus | undefined {
  const found = columns.flatMap(({ boards }, column) => {
    const board = boards.find((own) => own.code === code)
    return board ? [{ ...board, column }] : []
  })
  const last = found.at(-1)
  if (!last) return undefined
  let streak = 1
  while (found.at(-streak - 1)?.column === last.column - streak) streak++
  return {
    code,
    name: last.name,
    appearances: found.length,
    bestRank: Math.min(...found.map(({ rank }) => rank)),
    latestRank: last.rank,
    totalNet: found.reduce((sum, { netAmount }) => sum + netAmount, 0),
    latestNet: last.netAmount,
    streak,
  }
}

function rotationConclusion(
  recurringBoards: RotationSummary['recurringBoards'],
  latestLeaders: readonly RankedBoard[],
  focus: RotationFocus | undefined,
  kind: BoardKind,
  t: Translate,
): string {
  const text = (name: string, values: Record<string, string | number>) =>
    t(`reviewFlow.sectorStep.conclusion.${name}`, values)
  const namesOf = (boards: readonly { name: string }[]) =>
    boards
      .slice(0, NAMED_BOARDS)
      .map(({ name }) => name)
      .join(t('configUi.common.listSeparator'))
  if (focus) {
    const { name, appearances: count, latestRank: rank, latestNet } = focus
    return text('focus', { name, count, rank, flow: text(latestNet >= 0 ? 'focusInflow' : 'focusOutflow', {}) })
  }
  const [recurring, today] = [namesOf(recurringBoards), namesOf(latestLeaders)]
  const kindWord = t(`reviewFlow.common.${kind === 'industry' ? 'industry' : 'sector'}`)
  if (recurring && today) return text('recurring', { kind: kindWord, recurring, today })
  return today ? text('today', { today }) : text('insufficient', { kind: kindWord })
}
