// One thing that a clause is about, with what is said of it.
import type { ChartMeant, Look, PriceMeant } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Role, ThingKind, Word } from './Word.ts'

export interface AskedThing {
  kind: ThingKind
  value: string
  number?: number | undefined
  /** Its place in the text. */
  start: number
  end: number
  verb: string | undefined
  details: readonly Detail[]
  quote: string
  charts?: readonly ChartMeant[] | undefined
}

/** "Old" ones tell what is there: the 14 of "from 14 to 9". */
export type Detail = Word & { isOld?: boolean }

/** What was said before, in the same sentence or in the last answer. */
export interface Spoken {
  instrumentIds: readonly string[]
  price?: number | undefined
  group?: string | undefined
  /** A chart was added, and shows nothing of its own yet. */
  isChartNew?: boolean
  /** The words that a detail stands for in the text. */
  textOf: (word: Pick<Word, 'start' | 'end'>) => string
}

const LOOKS: Record<string, Look> = {
  red: { color: '#f23645' },
  green: { color: '#089981' },
  blue: { color: '#2962ff' },
  yellow: { color: '#f5a623' },
  orange: { color: '#ff6d00' },
  purple: { color: '#9c27b0' },
  pink: { color: '#f06292' },
  grey: { color: '#9e9e9e' },
  white: { color: '#ffffff' },
  thick: { lineWidth: 3 },
  thin: { lineWidth: 1 },
  dashed: { lineStyle: 'dashed' },
  dotted: { lineStyle: 'dotted' },
  solid: { lineStyle: 'solid' },
}

export function asked({ quote, charts }: AskedThing) {
  return charts ? { quote, charts } : { quote }
}

export const detailsOf = ({ details }: AskedThing, role: Role) =>
  details.filter((word) => word.role === role && !word.isOld)
export const says = ({ details }: AskedThing, role: Role) => details.some((word) => word.role === role)

export function numbersOf(thing: AskedThing): number[] | undefined {
  const numbers = [...detailsOf(thing, 'number'), ...detailsOf(thing, 'length')].map(({ number }) => number!)
  return numbers.length > 0 ? numbers : undefined
}

export function oldNumbersOf({ details }: AskedThing): number[] | undefined {
  const numbers = details.flatMap(({ role, isOld, number }) => {
    return isOld && (role === 'number' || role === 'length') ? number! : []
  })
  return numbers.length > 0 ? numbers : undefined
}

/** The last one of each sort counts: "thick red, no, blue". */
export function lookOf(thing: AskedThing): Look | undefined {
  const looks = detailsOf(thing, 'look').map(({ value, number }) =>
    value === '#px' ? { lineWidth: number } : LOOKS[value]!,
  )
  return looks.length > 0 ? Object.assign({}, ...looks) : undefined
}

export const instrumentsOf = (thing: AskedThing): string[] => detailsOf(thing, 'instrument').map(({ value }) => value)

type Field = 'open' | 'high' | 'low' | 'close'

/** "At 1900 and 2000", "at yesterday's high", "at the support". */
export function pricesOf(thing: AskedThing, { price, textOf }: Spoken): PriceMeant[] {
  const [days] = detailsOf(thing, 'days').map(textOf)
  const prices = thing.details.flatMap(({ role, value, number, isOld }): PriceMeant[] => {
    if (isOld) return []
    if (role === 'number') return [number!]
    if (role === 'field')
      return (value === 'highLow' ? (['high', 'low'] as const) : [value as Field]).map((of) => ({ of, days }))
    if (role === 'levels' && value !== '.') return [{ level: value as 'support' | 'resistance' }]
    return role === 'latest' ? ['latest'] : []
  })
  return prices.length === 0 && price !== undefined ? [price] : prices
}
