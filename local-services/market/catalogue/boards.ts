// The industry and concept boards of the invented companies.
import { CONCEPTS, INDUSTRIES, OVERSEAS_CONCEPTS, OVERSEAS_INDUSTRIES } from './companies.ts'
import type { Instrument, Names } from './Instrument.ts'

export const BOARD_KINDS = ['industry', 'concept'] as const
/** The markets that have boards. */
export const BOARD_MARKETS = ['CN', 'HK', 'US'] as const

export type BoardKind = (typeof BOARD_KINDS)[number]
export type BoardMarket = (typeof BOARD_MARKETS)[number]

export interface Board {
  /** Differs from every other board's, also between markets. */
  code: string
  market: BoardMarket
  kind: BoardKind
  names: Names
}

/** A board's code follows from its place in its list, so those lists may only grow at their ends. */
const BOARDS: readonly Board[] = [
  ...listBoards('CN', 'industry', INDUSTRIES, (i) => `${881101 + i}.TI`),
  ...listBoards('CN', 'concept', CONCEPTS, (i) => `${885301 + i}.TI`),
  ...(['HK', 'US'] as const).flatMap((market) => [
    ...listBoards(market, 'industry', OVERSEAS_INDUSTRIES, (i) => `BK${1001 + i}.${market}`),
    ...listBoards(market, 'concept', OVERSEAS_CONCEPTS, (i) => `BK${2001 + i}.${market}`),
  ]),
]

export function boardsOf(market: string, kind?: BoardKind): Board[] {
  return BOARDS.filter((board) => board.market === market && (!kind || board.kind === kind))
}

export function findBoard(code: string): Board | undefined {
  return BOARDS.find((board) => board.code === code)
}

/** For a share of the board's own market. */
export function isMember({ kind, names }: Board, { industry, concepts }: Instrument): boolean {
  return kind === 'industry' ? industry === names.zh : !!concepts?.includes(names.zh)
}

function listBoards(market: BoardMarket, kind: BoardKind, all: Names[], codeAt: (index: number) => string): Board[] {
  return all.map((names, i) => ({ code: codeAt(i), market, kind, names }))
}
