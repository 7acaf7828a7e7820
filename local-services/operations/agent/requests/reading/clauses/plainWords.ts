// Takes words out of a clause that say nothing beside others, and gives some their meaning there.
import { ANY_GROUP } from './namesInText.ts'
import { GAPS, type Said } from './saidIn.ts'
import {
  CHOICES,
  has,
  isVerb,
  type Role,
  type Word,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

export function plainWords(words: readonly Said[]): readonly Said[] {
  const steps = [
    withRepeated,
    withoutMoment,
    withTheme,
    withPanels,
    withAlternatives,
    withAllCharts,
    withNamedGroups,
    withoutGeneral,
  ]
  return steps.reduce((before, step) => step(before), words)
}

/** "Cancel the 2100 alert and the AAPL one": such a word stands for the thing before. */
function withRepeated(words: readonly Said[]): readonly Said[] {
  const at = words.findLastIndex(({ role, value }) => role === 'some' && value === 'one')
  const named = words.findLastIndex(({ role }, place) => place < at && (role === 'alerts' || role === 'drawing'))
  const isOther = named >= 0 && words.slice(named + 1, at + 1).some(({ gap }) => gap >= GAPS.and)
  if (!isOther) return words
  const { role, value, isPlural } = words[named]!
  return words.map((word, place) => (place === at ? { ...word, role, value, isPlural, others: undefined } : word))
}

/** What is turned off "for a moment" is hidden. */
function withoutMoment(words: readonly Said[]): readonly Said[] {
  if (!has(words, 'moment')) return words
  const isShort = has(words, 'indicator') || has(words, 'indicators')
  return words.flatMap((word) => {
    if (word.role === 'moment') return []
    return isShort && word.value === 'off' ? { ...word, value: 'hide' } : word
  })
}

/** "Make the background white" */
function withTheme(words: readonly Said[]): readonly Said[] {
  const brightness: Record<string, string> = { white: 'light', black: 'dark' }
  if (!has(words, 'word', 'background')) return words
  const themed = words.map((word) => {
    const isMeant = word.role === 'look' && word.value in brightness
    return isMeant ? { ...word, role: 'theme' as const, value: brightness[word.value]! } : word
  })
  return has(themed, 'theme') ? themed.filter(({ value }) => value !== 'background') : words
}

/** アラートのパネル */
function withPanels(words: readonly Said[]): readonly Said[] {
  return words.flatMap((word, at) => {
    const isOfList = (other: Said | undefined) => other?.role === 'alerts' || other?.role === 'watchlist'
    const isPanel = isOfList(word) && words[at + 1]?.role === 'word' && words[at + 1]!.value === 'pane'
    return isPanel ? { ...word, role: 'panel' as const, value: word.role } : word
  })
}

/** "Alert me at 2150 or 1900" wants both. */
function withAlternatives(words: readonly Said[]): readonly Said[] {
  return has(words, 'alerts') || has(words, 'verb', 'alert') ? words.filter(({ role }) => role !== 'or') : words
}

/** 四个图都切到5分钟 is about the charts that are there. */
function withAllCharts(words: readonly Said[]): readonly Said[] {
  const verb = words.findIndex(isVerb)
  const at = words.findIndex(({ role, value }, place) => {
    return role === 'grid' && value === '#charts' && (words[place + 1]?.role === 'all' || place < verb)
  })
  const isOther = words.some(({ role }) => role !== 'grid' && CHOICES.has(role))
  if (at < 0 || !isOther) return words
  return words.flatMap((word, place) => {
    return place === at
      ? { ...word, role: 'place' as const, value: 'all' }
      : place === at + 1 && word.role === 'all'
        ? []
        : word
  })
}

const LISTED = new Set<Role>(['instrument', 'name', 'to', 'and', 'object'])

const NAMING = new Set(['rename', 'create', 'change'])

/** "Rename the Tech group to Chips": what no other word explains is a name. */
function withNamedGroups(words: readonly Said[]): readonly Said[] {
  // "Put AAPL in 'Tech'"
  const isListed = words.every(
    ({ role, value }) => LISTED.has(role) || value === 'put' || value === 'add' || value === 'move',
  )
  if (isListed && has(words, 'instrument') && has(words, 'name'))
    return words.map((word) => (word.role === 'name' ? { ...word, role: 'group' as const, value: 'named' } : word))
  // "Change the order of the groups" names none.
  const isNaming = words.some(
    (word) => isVerb(word) && NAMING.has(word.value) && (word.value !== 'change' || has(words, 'to')),
  )
  if (!isNaming) return words
  // "A watchlist called Swing trades" is a group.
  const isGroup = ({ role, value }: Word) => role === 'watchlist' || (role === 'panel' && value === 'watchlist')
  const withGroup =
    has(words, 'group') || !has(words, 'name')
      ? words
      : words.map((word) => (isGroup(word) ? { ...word, role: 'group' as const, value: '.', others: undefined } : word))
  // "Make a group called Chips with Foobar": a new group has one name.
  if (!has(withGroup, 'group') || (has(words, 'verb', 'create') && has(words, 'name'))) return withGroup
  return withGroup.map((word) => (word.role === 'unknown' ? { ...word, role: 'name' as const } : word))
}

/** By what they say more of, which has to stand beside them. */
const SAY_MORE: Record<string, readonly Role[]> = {
  indicators: ['indicator'],
  drawings: ['drawing', 'indicator', 'levels', 'analysis'],
  'word analysis': ['analysis'],
  'word indicator': ['indicator'],
  'word pane': ['indicator', 'volume', 'analysis', 'panel', 'watchlist', 'alerts'],
}

/** By what they say more of anywhere in the clause. */
const SAY_MORE_ANYWHERE: Record<string, ReadonlySet<Role>> = {
  candles: new Set([
    'type',
    'timeframe',
    'days',
    'bars',
    'instrument',
    'view',
    'replay',
    'look',
    'grid',
    'colors',
    'direction',
  ]),
  bars: new Set(['timeframe', 'days', 'instrument', 'view', 'replay']),
  axis: new Set(['scale', 'switch']),
  name: new Set(['name']),
  price: new Set(['relation', 'number', 'percent', 'alerts', 'field', 'scale', 'switch']),
  color: new Set(['look', 'direction', 'colors', 'theme']),
  width: new Set(['look']),
  size: new Set(['type']),
}

/** "The MACD indicator", "the RSI line" and "hollow candles" name one thing each. */
function withoutGeneral(words: readonly Said[]): readonly Said[] {
  return words.filter((word, at) => {
    const { role, value } = word
    const anywhere = SAY_MORE_ANYWHERE[value]
    // "Change the line to candles" has a verb between them.
    const isNear = (place: number) =>
      words[place]!.role !== 'type' || !words.slice(Math.min(at, place), Math.max(at, place)).some(isVerb)
    if (anywhere)
      return !words.some((other, place) => other.value !== value && anywhere.has(other.role) && isNear(place))
    if (role === 'it' && value === '.' && ANY_GROUP.has(words[at + 1]?.value ?? '') && words[at + 1]!.role === 'group')
      return !words.some((other) => other.role === 'name' || (other.role === 'group' && !ANY_GROUP.has(other.value)))
    if (role === 'group' && ANY_GROUP.has(value))
      return !words.some((other) => other.role === role && other.value !== value)
    // "The horizontal one"
    if (role === 'some' && value === 'one' && word.gap === GAPS.none && words[at - 1]?.role === 'drawing') return false
    if (role === 'speed' && value === '.') return !words.some((other) => other.role === role && other.value !== value)
    const key = role === 'word' ? `word ${value}` : role === 'drawing' && value === 'line' ? 'drawings' : role
    const isBeside = (other: Said | undefined, gap: number) => {
      return other !== undefined && gap <= GAPS.blank && SAY_MORE[key]!.includes(other.role) && other.value !== value
    }
    // RSI那条线
    const [before, behind] = [words.slice(0, at).findLast(({ role: other }) => other !== 'it'), words[at + 1]]
    // 구간 박스 says twice what it is.
    if (role === 'drawing' && word.gap <= GAPS.blank && before?.role === role && before.value === value) return false
    // 画一条MACD的线 is about the MACD, and 画线趋势线 about the trend line. "A line and the RSI" are two.
    const isLineBefore = key === 'drawings' && behind?.role !== 'drawing'
    return !(key in SAY_MORE && (isBeside(before, word.gap) || (!isLineBefore && isBeside(behind, behind?.gap ?? 0))))
  })
}
