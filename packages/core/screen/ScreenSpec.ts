// What somebody looks for in the whole market, as the page holds it and the service runs it.
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'

export const SCREEN_LIMITS = { conditions: 12, groupDepth: 3, names: 200, days: 250 } as const

export const COMPARISONS = ['>=', '>', '<=', '<', '=', '!='] as const
export type Comparison = (typeof COMPARISONS)[number]

export type ScreenOperator = Comparison | 'between' | 'in' | 'notIn'

export const SCREEN_MARKETS = ['CN', 'HK', 'US'] as const
export type ScreenMarket = (typeof SCREEN_MARKETS)[number]

export interface ScreenSpec {
  /** Without it, the edition's own market. */
  market?: ScreenMarket
  /** Which stocks are eligible. Without it, all of the market. */
  universe?: ScreenUniverse
  where?: ScreenNode
}

export interface ScreenUniverse {
  symbols?: Pick<StockInfo, 'instrumentId' | 'code' | 'name'>[]
  boards?: string[]
  industries?: string[]
  concepts?: string[]
  excludeSt?: boolean
  /** In trading days since the listing. */
  excludeNewDays?: number
  includeSuspended?: boolean
}

export type ScreenNode = ScreenGroup | ScreenLeaf

/** All members must hold, or any one of them. */
export type ScreenGroup = { all: ScreenNode[] } | { any: ScreenNode[] }

export interface ScreenLeaf {
  /** An id of the catalogue's fields. */
  field: string
  /** ">=" when absent. */
  op?: ScreenOperator
  /** A number to compare with, the two bounds of "between", or the names of "in" and "notIn". */
  value?: number | [number, number] | string[]
  /** Compares the stock's place among others, from 0 to 100, and not its value. */
  pctRank?: { within: 'industry' | 'market'; value: number }
  /** Compares with another field of the same stock. */
  ref?: string
}

export function isScreenLeaf(node: ScreenNode): node is ScreenLeaf {
  return 'field' in node
}

/** The members of a group; undefined for a condition. */
export function membersOf(node: ScreenNode): ScreenNode[] | undefined {
  if ('all' in node) return node.all
  return 'any' in node ? node.any : undefined
}

export function countConditions(node: ScreenNode | undefined): number {
  if (!node) return 0
  return membersOf(node)?.reduce((sum, member) => sum + countConditions(member), 0) ?? 1
}
