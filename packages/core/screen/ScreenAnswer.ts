// What the service answers about screens.
import { isText, itemsOf, optionalOf, recordOf, type Guard } from '#packages/core/records/guards.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import type { ScreenMarket, ScreenSpec } from './ScreenSpec.ts'

export const SCREEN_GROUPS = ['price', 'volume', 'trend', 'company', 'auction'] as const
export type ScreenGroupId = (typeof SCREEN_GROUPS)[number]

export const UNIVERSE_OPTIONS = ['excludeSt', 'excludeNewDays', 'includeSuspended'] as const
export type UniverseOption = (typeof UNIVERSE_OPTIONS)[number]

/** GET `screen/catalog`. Its labels are in the language of the request. */
export interface ScreenCatalog {
  market: ScreenMarket
  fields: ScreenCatalogField[]
  /** What the names of a field or of a universe list can be, by its id. */
  names: Record<string, ScreenName[]>
  universe: UniverseOption[]
  templates: { id: string; labelZh: string; spec: ScreenSpec }[]
}

export interface ScreenCatalogField {
  id: string
  labelZh: string
  unit?: string
  note?: string
  group: ScreenGroupId
  /** "category" for a field whose values are names. */
  kind: 'number' | 'percent' | 'category'
}

export interface ScreenName {
  id: string
  label: string
}

export type ScreenQuality = 'complete' | 'partial' | 'stale'

export interface ScreenColumn {
  key: string
  kind: 'instrument' | 'percent' | 'number' | 'text'
  label: string
}

export type ScreenCell = string | number | null

/** How many stocks were left after a condition. Paths are those of the chips. */
export interface ScreenFunnelStep {
  path: string
  count: number
}

/** What a result tells beside its rows; the evidence of an answer has the same. */
export interface ScreenHeader {
  spec: ScreenSpec
  /** 16 hexadecimal digits, the same for equal conditions. */
  specHash: string
  /** YYYY-MM-DD */
  tradeDate: string
  totalMatched: number
  /** The stocks that have a value for each condition. */
  eligibleRows: number
  universeRows: number
  funnel?: ScreenFunnelStep[]
  /** When nothing matches: the conditions without which something would. */
  relaxations?: ScreenFunnelStep[]
}

const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0
const isFunnel = optionalOf(itemsOf(recordOf({ path: isText, count: isCount })))

export const isScreenResultHeader: Guard<ScreenHeader> = recordOf({
  spec: (value: unknown): value is ScreenSpec => isPlainRecord(value),
  specHash: (value: unknown): value is string => isText(value) && /^[\da-f]{16}$/.test(value),
  tradeDate: (value: unknown): value is string => isText(value) && /^\d{4}-\d\d-\d\d$/.test(value),
  totalMatched: isCount,
  eligibleRows: isCount,
  universeRows: isCount,
  funnel: isFunnel,
  relaxations: isFunnel,
})

/** POST `screen:run`. */
export interface ScreenAnswer extends ScreenHeader {
  quality: ScreenQuality
  /** The moment of the figures. Pages with the same one are cut from the same list. */
  figuresAtMs: number
  columns: ScreenColumn[]
  rows: ScreenCell[][]
  notes: string[]
}

/** Why a search is refused, and at which of its chips. */
export interface ScreenIssue {
  path: string
  code: string
  message: string
}
