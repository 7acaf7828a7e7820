// The one table of what can be known about a stock. The screener searches by it, and so do the review's canvases.
import { fillTexts } from '#local-services/operations/api/languages.ts'
import type { ScreenGroupId } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenMarket } from '#packages/core/screen/ScreenSpec.ts'
import { COMPANY_FIELDS } from './companyFields.ts'
import { usualParameters, type FieldPlace, type NameField, type NumberField, type StockField } from './Field.ts'
import { PRICE_FIELDS } from './priceFields.ts'
import { TREND_FIELDS } from './trendFields.ts'
import { VOLUME_FIELDS } from './volumeFields.ts'

/** A new field is a row of one of these lists. */
export const STOCK_FIELDS: readonly StockField[] = [
  ...PRICE_FIELDS,
  ...VOLUME_FIELDS,
  ...TREND_FIELDS,
  ...COMPANY_FIELDS,
]

/** What the screener has conditions for: numbers and names. */
export type ScreenField = (NumberField | NameField) & {
  group: ScreenGroupId
  /** The field of the table, with its parameters. */
  ref: { id: string; args: number[] }
}

const GROUPS: Record<FieldPlace, ScreenGroupId> = {
  price: 'price',
  limits: 'price',
  dates: 'price',
  volume: 'volume',
  flow: 'volume',
  dragonTiger: 'volume',
  average: 'trend',
  momentum: 'trend',
  band: 'trend',
  value: 'company',
  company: 'company',
  auction: 'auction',
}

export const SCREEN_FIELDS: readonly ScreenField[] = STOCK_FIELDS.flatMap(toScreenFields)

const BY_ID = new Map(SCREEN_FIELDS.map((field) => [field.id, field]))

export function findField(id: string, market: ScreenMarket): ScreenField | undefined {
  const field = BY_ID.get(id)
  return field && isOffered(field, market) ? field : undefined
}

export function isOffered({ markets }: Pick<StockField, 'markets'>, market: ScreenMarket): boolean {
  return markets?.includes(market) ?? true
}

/** The screener's conditions have no parameters, so a field with one is offered with a few usual values. */
function toScreenFields(field: StockField): ScreenField[] {
  const group = GROUPS[field.place]
  const ref = { id: field.id, args: [] }
  if (field.kind === 'category') return [{ ...field, group, ref }]
  if (field.kind !== 'number' && field.kind !== 'percent') return []
  const { screened, ...plain } = field
  if (!screened) return [{ ...plain, group, ref: { id: field.id, args: usualParameters(field) } }]
  return screened.values.map((value) => ({
    ...plain,
    group,
    id: `${screened.prefix}${value}`,
    ref: { id: field.id, args: [value] },
    label: fillTexts(screened.label, { n: value }),
    parameters: field.parameters?.map((parameter) => ({ ...parameter, usual: value })) ?? [],
  }))
}
