// Everything that a canvas can have a condition about: the table of the screener, the user's own stocks, and the market.
import type { StockField } from '#local-services/operations/agent/screener/fields/Field.ts'
import { isOffered, STOCK_FIELDS } from '#local-services/operations/agent/screener/fields/fields.ts'
import { clamp } from '#packages/core/math/clamp.ts'
import type { FieldRef } from '#packages/core/canvas/conditions.ts'
import { MARKET_FIELDS, type MarketField } from './marketFields.ts'
import { MEMBER_FIELDS, type MemberField } from './memberFields.ts'

export type CanvasField = StockField | MemberField | MarketField

/** Canvases are about A-shares. */
export const CANVAS_FIELDS: readonly CanvasField[] = [
  ...STOCK_FIELDS.filter((field) => isOffered(field, 'CN')),
  ...MEMBER_FIELDS,
  ...MARKET_FIELDS,
]

const BY_ID = new Map(CANVAS_FIELDS.map((field) => [field.id, field]))

export function findCanvasField(id: string): CanvasField | undefined {
  return BY_ID.get(id)
}

export function isMarketField(field: CanvasField): field is MarketField {
  return field.place === 'breadth' || field.place === 'indices'
}

export function isMemberField(field: CanvasField): field is MemberField {
  return field.place === 'member'
}

/** The numbers of a reference, within their bounds. Those that are missing have their usual values. */
export function parametersOf(field: CanvasField, { args }: Pick<FieldRef, 'args'>): number[] {
  const known = 'parameters' in field ? (field.parameters ?? []) : []
  return known.map(({ usual, min, max }, place) => clamp(Math.round(args[place] ?? usual), min, max))
}
