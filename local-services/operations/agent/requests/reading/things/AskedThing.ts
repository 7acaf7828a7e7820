// One thing that a clause is about, with what is said of it.
import type {
  ChartMeant,
  Look,
  PriceMeant,
  RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Role, ThingKind, Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

export interface AskedThing {
  kind: ThingKind
  value: string
  number?: number | undefined
  isPlural?: boolean | undefined
  /** Its place in the text. */
  start: number
  end: number
  verb: string | undefined
  details: readonly Detail[]
  quote: string
  charts?: readonly ChartMeant[] | undefined
}

/** "Old" ones tell what is there: the 14 of "from 14 to 9". */
export type Detail = Word & { isOld?: boolean; isJoined?: boolean }

/** What the rows of `things.ts` know beside their thing: what was named before, and which charts there are. */
export interface Spoken {
  instrumentIds: readonly string[]
  /** Those that the last answer has put on a list, or opened: "move it to the top", "add it to my watchlist". */
  listedIds: readonly string[]
  /** By the chart that the user looks at. */
  shownId: string | undefined
  /** By the charts beside it. */
  otherIds: readonly string[]
  price?: number | undefined
  group?: string | undefined
  /** One that the same text creates. Instruments that it adds are for that one. */
  newGroup?: string | undefined
  /** One that was added, and that shows nothing of its own yet. */
  newChart?: ChartMeant | undefined
  chartCount: number
  /** As it was typed, without quotation marks. */
  textOf: (word: Pick<Word, 'start' | 'end' | 'value'>) => string
}

type WithoutQuote<Action> = Action extends unknown ? Omit<Action, 'quote'> : never
/** An action without the words that ask for it, which are those of the whole clause. */
export type UnquotedAction = WithoutQuote<RequestedAction>

export const detailsOf = ({ details }: AskedThing, role: Role) =>
  details.filter((word) => word.role === role && !word.isOld)
export const says = ({ details }: AskedThing, role: Role) => details.some((word) => word.role === role)

export function numbersOf({ details }: AskedThing): number[] | undefined {
  return numbersIn(details.filter(({ isOld }) => !isOld))
}

export function oldNumbersOf({ details }: AskedThing): number[] | undefined {
  return numbersIn(details.filter(({ isOld }) => isOld))
}

const COUNTS = new Set<Role>(['number', 'length', 'weeks'])

function numbersIn(details: readonly Detail[]): number[] | undefined {
  const numbers = details.flatMap(({ role, number }) => (COUNTS.has(role) ? number! : []))
  return numbers.length > 0 ? numbers : undefined
}

/** By the values that the role "look" has in the tables of words. */
export const LOOKS: Record<string, Look> = {
  red: { color: '#f23645' },
  green: { color: '#089981' },
  blue: { color: '#2962ff' },
  yellow: { color: '#f5a623' },
  orange: { color: '#ff6d00' },
  purple: { color: '#9c27b0' },
  pink: { color: '#f06292' },
  black: { color: '#131722' },
  grey: { color: '#9e9e9e' },
  white: { color: '#ffffff' },
  thick: { lineWidth: 3 },
  thin: { lineWidth: 1 },
  dashed: { lineStyle: 'dashed' },
  dotted: { lineStyle: 'dotted' },
  solid: { lineStyle: 'solid' },
}

export function lookOf(thing: AskedThing): Look | undefined {
  const looks = detailsOf(thing, 'look').map(({ value, number }) =>
    value === '#px' ? { lineWidth: number } : LOOKS[value]!,
  )
  // "White, yellow, purple" are for several lines.
  const areSeveral = looks.filter(({ color }) => color).length > 1
  return looks.length > 0 && !areSeveral ? Object.assign({}, ...looks) : undefined
}

export function instrumentsOf(thing: AskedThing): string[] | undefined {
  const named = detailsOf(thing, 'instrument').map(({ value }) => value)
  return named.length > 0 ? named : undefined
}

/** Those that are named, or that were spoken of. Undefined for the chart's own. */
export function instrumentsMeant(thing: AskedThing, spoken: Spoken): readonly string[] | undefined {
  const its = detailsOf(thing, 'it').map(({ value }) => value)
  const isListed = LISTS.has(thing.kind) || (thing.kind === 'watchlist' && its.length > 0)
  const ids = spoken.instrumentIds.length > 0 || !isListed ? spoken.instrumentIds : spoken.listedIds
  return instrumentsOf(thing) ?? (ids.length > 0 && !its.includes('shown') ? ids : undefined)
}

const LISTS = new Set<ThingKind>(['position', 'group'])

/** "The alerts of this stock", "its alerts" */
export function ownerOf(thing: AskedThing, { instrumentIds, shownId }: Spoken): readonly string[] | undefined {
  const [it] = detailsOf(thing, 'it')
  const shown = shownId === undefined ? undefined : [shownId]
  if (it?.value === 'its' && instrumentIds.length > 0) return instrumentIds
  return it?.value === 'shown' || it?.value === 'its' ? shown : undefined
}

type Field = 'open' | 'high' | 'low' | 'close'
const LEVELS = ['support', 'resistance'] as const

/** In Japanese the day before, and in Chinese two days before. */
const PREVIOUS_DAY: Record<string, string> = { 前日: '昨日' }

/** "At 1900 and 2000", "at yesterday's high", "at the support" */
export function pricesOf(thing: AskedThing, { price, textOf }: Spoken): PriceMeant[] {
  const daysOf = (at: number) => {
    // "From June's low to September's high"
    const isOfDays = ({ role }: Detail) => role === 'days'
    const own = thing.details.slice(0, at).findLast(isOfDays) ?? thing.details.slice(at).find(isOfDays)
    const text = own && textOf(own)
    return text && (PREVIOUS_DAY[text] ?? text)
  }
  const prices = thing.details.flatMap(({ role, value, number, isOld }, at): readonly PriceMeant[] => {
    if (isOld) return []
    switch (role) {
      case 'number':
        return [number!]
      case 'field':
        return (value === 'highLow' ? (['high', 'low'] as const) : [value as Field]).map((of) => ({
          of,
          days: daysOf(at),
        }))
      case 'levels':
        return LEVELS.flatMap((level) => (value === '.' || value === level ? { level } : []))
      case 'latest':
        return ['latest']
      default:
        return []
    }
  })
  return prices.length === 0 && price !== undefined ? [price] : prices
}
