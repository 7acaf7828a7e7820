/** What can be changed. Each has rows in `things.ts`. */
export const THINGS = [
  'timeframe',
  'type',
  'scale',
  'theme',
  'colors',
  'direction',
  'grid',
  'chart',
  'view',
  'volume',
  'switch',
  'panel',
  'analysis',
  /** A part of one: the phases, the divergences. */
  'analysisPart',
  'instrument',
  'indicator',
  'indicators',
  'script',
  'rest',
  'drawing',
  'drawings',
  'levels',
  'alerts',
  'watchlist',
  'group',
  'position',
  'replay',
  'speed',
  'nextBar',
  'undo',
  /** What is in view, when nothing else takes them. */
  'days',
  'bars',
] as const
/** What is said of a thing. Some are things themselves, such as the instrument of an alert. */
const DETAILS = [
  'number',
  'percent',
  /** A count of days or bars: the 20 of "20 days". */
  'length',
  /** The 20 of "a 20-week average". */
  'weeks',
  /** A time of the day. */
  'clock',
  /** One of an indicator's settings, such as its standard deviations. */
  'param',
  'period',
  'pane',
  'look',
  'field',
  'latest',
  'relation',
  /** One of an indicator's lines: the upper band. */
  'band',
  /** "Between 1900 and 2000" */
  'between',
  'sign',
  'when',
  'repeat',
  'once',
  /** Why a line or an alert is wanted: "stop loss". */
  'purpose',
  'degree',
  /** Of drawings, "your" marks are those that the agent has drawn. */
  'agents',
  'name',
  'place',
  'newCharts',
  'beside',
  'into',
  'it',
  'all',
  'both',
  'some',
  /** "An average" is one of those that are there. */
  'one',
  'last',
] as const
/** What holds a sentence together, or says nothing by itself. */
const JOINTS = [
  'verb',
  /** A verb that is forbidden: "don't delete". */
  'forbid',
  'particle',
  'not',
  'just',
  'to',
  'object',
  'instead',
  'except',
  'and',
  'link',
  /** A thing that stands alone beside it shares the verb before: "the volume too". */
  'also',
  'or',
  'oops',
  'ask',
  'can',
  'called',
  'calledBefore',
  /** Only says more of the thing beside it: "the MACD indicator", "the RSI pane". */
  'word',
  /** "The hidden ones" can only be shown. */
  'hidden',
  /** "For now" */
  'moment',
  /** Tells why something is wanted: "too many lines". */
  'remark',
  'drop',
  /** Korean, and silent behind another word. */
  'ending',
  'space',
  'stop',
  /** Known, but nothing here deals with it: "tomorrow". */
  'strange',
  'unknown',
] as const

export type ThingKind = (typeof THINGS)[number]
export type Role = ThingKind | (typeof DETAILS)[number] | (typeof JOINTS)[number]

export interface Word {
  role: Role
  /** Which one, such as "RSI", or "." where the role says it all. */
  value: string
  /** Its place in the text. */
  start: number
  end: number
  /** The 20 of "20-day average". */
  number?: number
  /** "Alerts" are all of them. Chinese, Japanese and Korean have no plural. */
  isPlural?: boolean
  /** Where a verb stands: English ones before their things, Japanese and Korean ones behind them. */
  side?: 'before' | 'behind' | 'either'
  /** What else the word can mean. */
  others?: readonly Word[]
}

/** One indicator draws several of them, so that their periods tell which one is meant. */
export const AVERAGES = new Set(['MA', 'EMA'])
/** In bars. A larger number beside an average is a price. */
export const LONGEST_AVERAGE = 1000

/** Rather chosen than added: "weekly" asks for itself. */
export const CHOICES = new Set<Role>(['timeframe', 'type', 'scale', 'theme', 'colors', 'grid'])

const KINDS = new Set<Role>(THINGS)
export const isThing = (word: Word): word is Word & { role: ThingKind } => KINDS.has(word.role)
export const isVerb = ({ role }: Word) => role === 'verb' || role === 'forbid' || role === 'particle'
export const has = (words: readonly Word[], role: Role, value?: string) =>
  words.some((word) => word.role === role && (value === undefined || word.value === value))
