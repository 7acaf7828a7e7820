// Finds out what a clause wants of its things: that something is done with them, that they stay, or that others go.
import { GAPS, type Said } from './saidIn.ts'
import { verbsMeant, withParticle } from './verbsMeant.ts'
import { ADDING, SHOWING } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import {
  AVERAGES,
  CHOICES,
  has,
  isThing,
  isVerb,
  type Role,
  type Word,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

export type ClauseKind =
  | 'do'
  /** Something is to stay as it is. */
  | 'keep'
  /** Something must not be done. */
  | 'forbid'
  /** Something is to stay, and the others are to go. */
  | 'only'

export interface FoundVerb {
  kind: ClauseKind
  /** Without a verb, but with a mark such as "to" that tells where something is to go. */
  isTo?: boolean
  verb: string | undefined
  side: Word['side']
  /** How many of the other words stand before it. */
  verbAt: number
  /** The clause without it. */
  words: readonly Said[]
}

type Wish = Pick<FoundVerb, 'kind' | 'verb'> & Partial<FoundVerb>

/** Undefined when a clause has several verbs, or one that makes no sense beside its other words. */
export function findVerb(given: readonly Said[]): FoundVerb | undefined {
  const words = withParticle(given)
  // "Don't hide the averages, make them red" are two.
  const isTwo = has(words, 'forbid') && words.slice(1).some(({ gap }) => gap >= GAPS.comma)
  const [verb, ...others] = verbsMeant(words)
  const not = words.find(({ role }) => role === 'not')
  if (others.length > 0 || (verb && not && !areBeside(verb, not, words))) return undefined
  const rest = words.filter((word) => !isVerb(word) && word.role !== 'not')
  const verbAt = verb ? rest.filter(({ start }) => start < verb.start).length : -1
  if (isTwo && words.filter(isVerb).length > 1) return undefined
  const moved = withDirection(verb, rest)
  const wish = not ? denied(moved.verb, not, moved.rest) : wished(moved.verb, moved.rest)
  return wish && { side: verb?.side, verbAt, words: moved.rest, ...wish }
}

const WAYS: Record<string, string> = { rises: 'raise', falls: 'lower' }

/** To "move the line up 20" is to raise it. */
function withDirection(verb: Said | undefined, rest: readonly Said[]) {
  const way = verb?.value === 'move' ? rest.find(({ value }) => value in WAYS) : undefined
  return way
    ? { verb: { ...verb!, value: WAYS[way.value]! }, rest: rest.filter((word) => word !== way) }
    : { verb, rest }
}

/** "Add it to the list, no alerts" are two wishes. */
function areBeside(verb: Said, not: Said, words: readonly Said[]): boolean {
  const [first, last] = [Math.min(verb.start, not.start), Math.max(verb.start, not.start)]
  const between = words.filter(({ start }) => start > first && start <= last)
  return between.every(({ gap }) => gap < GAPS.comma) && (not.start < verb.start || !between.some(isThing))
}

function wished(verb: Said | undefined, rest: readonly Said[]): Wish | undefined {
  const { role, value } = verb ?? {}
  // "Show the hidden ones"
  if (has(rest, 'hidden') && !SHOWING.has(value) && value !== 'on') return undefined
  if (role === 'forbid') return { kind: 'forbid', verb: value }
  // "Keep the 20 and 60 day averages only"
  if (value === 'only' || (value === 'keep' && has(rest, 'just'))) return { kind: 'only', verb: 'only' }
  if (value === 'keep') return { kind: 'keep', verb: 'keep' }
  // "No alert needed" is no wish to delete others.
  if (value === 'needless')
    return rest.length > 0 && rest.every((word) => word.role === 'alerts')
      ? { kind: 'forbid', verb: 'needless' }
      : { kind: 'do', verb: 'remove' }
  if (has(rest, 'just') && isOnlyThese(verb, rest)) return { kind: 'only', verb: value === 'want' ? 'only' : 'hide' }
  // "The line at 150 to 155", "lower it to 20". "Lower it by 20" is no place that anybody knows.
  const isOpen = !verb || value === 'raise' || value === 'lower' || (value === 'want' && !has(rest, 'alerts'))
  const isTo = isOpen && pointsTo(rest)
  return { kind: 'do', verb: isTo ? 'change' : value, isTo }
}

/** "The line to 155", but 2500に水平線 is a new one. */
function pointsTo(words: readonly Said[]): boolean {
  const to = words.findLastIndex(({ role }) => role === 'to')
  return to >= 0 && !words.slice(to).some(({ role }) => role === 'alerts' || role === 'drawing')
}

const ALONE = new Set<Role>(['indicator', 'drawing'])

/** "Show only the RSI" hides the others, and "only the 20-day average" removes other averages. */
function isOnlyThese(verb: Said | undefined, rest: readonly Said[]): boolean {
  const things = rest.filter((word) => isThing(word) && word.role !== 'chart')
  const areCounted = rest.some(({ number }) => number !== undefined)
  if (things.length === 0) return false
  if (areCounted) return things.every(({ value }) => AVERAGES.has(value)) && (!verb || SHOWING.has(verb.value))
  // 只看均线行吗 may ask whether they are enough.
  const areCandles = things.every(({ value }) => value === 'candles')
  const isSeen = verb?.value === 'see' && (verb.side === 'before' || areCandles)
  const isAlone = things.every((thing) => ALONE.has(thing.role) || thing.value === 'candles')
  return isAlone && (isSeen || verb?.value === 'show' || verb?.value === 'want')
}

/** What "not" makes of a verb, or of the words alone. */
function denied(verb: Said | undefined, not: Said, rest: readonly Said[]): Wish | undefined {
  const value = verb?.value
  const things = rest.filter(isThing)
  const isBehind = things.length > 0 && things.every(({ start }) => start > not.start)
  if (verb?.role === 'forbid' || value === 'keep' || value === 'only') return undefined
  if (things.length > 0 && things.every((thing) => CHOICES.has(thing.role))) {
    // "Weekly, not monthly"
    if (!verb && (!isBehind || things.length > 1)) return undefined
    if (!verb || SHOWING.has(value)) return { kind: 'forbid', verb: 'change' }
  }
  // "Without volume and with Bollinger bands" are two.
  if (has(rest, 'object', 'with')) return undefined
  // "Delete the horizontal line, not the trend line"
  if (!verb && not.value === 'is' && isBehind) return { kind: 'keep', verb: 'keep' }
  // "No grid please"
  if (value === 'want' || (!verb && not.value === 'want'))
    return { kind: 'do', verb: 'without', side: not.side, verbAt: rest.filter(({ start }) => start < not.start).length }
  if (!verb) return undefined
  if (value === 'alert') {
    // "Don't alert me at 2100" is about one that is there.
    const isOfOne = has(rest, 'number') || has(rest, 'instrument')
    const words = [...rest, { ...verb, role: 'alerts' as const, value: '.' }]
    return { kind: isOfOne ? 'do' : 'forbid', verb: isOfOne ? 'pause' : 'alert', words }
  }
  if (SHOWING.has(value)) return { kind: 'do', verb: 'hide' }
  return { kind: 'forbid', verb: ADDING.has(value) ? 'add' : value }
}
