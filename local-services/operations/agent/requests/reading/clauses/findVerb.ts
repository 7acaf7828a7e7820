// Finds the verb of a clause, and whether it asks for something or forbids it.
import { GAPS, type Said } from './saidIn.ts'
import { ADDING, SHOWING, TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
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

/** "The line to 155", but 2500に水平線 is a new one. */
function pointsTo(words: readonly Said[]): boolean {
  const to = words.findLastIndex(({ role }) => role === 'to')
  return to >= 0 && !words.slice(to).some(({ role }) => role === 'alerts' || role === 'drawing' || role === 'levels')
}

const ALONE = new Set<Role>(['indicator', 'drawing'])

/** They add nothing to another verb: "make it invisible", 加上看看. */
const WEAK = ['want', 'see', 'set', 'show']

/** Undefined when a clause has several verbs, or one that makes no sense beside its other words. */
export function findVerb(given: readonly Said[]): FoundVerb | undefined {
  const words = withParticle(given)
  const verbs = words.filter(isVerb)
  const nots = words.filter(({ role }) => role === 'not')
  // "Don't hide the averages, make them red" are two.
  const isTwo =
    has(verbs, 'forbid') &&
    verbs.length > 1 &&
    words.some(({ start, gap }) => start > verbs[0]!.start && gap >= GAPS.comma)
  if (isTwo) return undefined
  const [verb, ...others] = joined(withoutWeak(withoutNeedless(verbs, words), words))
  if (others.length > 0 || nots.length > 1 || (verb && nots[0] && !areBeside(verb, nots[0], words))) return undefined
  const rest = words.filter((word) => !isVerb(word) && word.role !== 'not')
  const behind = words.slice(words.findIndex(({ start }) => start === verb?.start))
  const verbAt = verb ? rest.filter((word) => !behind.includes(word)).length : -1
  const moved = withDirection(verb, rest)
  const found = { side: verb?.side, verbAt, words: moved.rest }
  const meant = meaningOf(moved.verb, nots[0], moved.rest)
  return meant && { ...found, ...meant }
}

const WAYS: Record<string, string> = { rises: 'raise', falls: 'lower' }

/** To "move the line up 20" is to raise it. */
function withDirection(
  verb: Said | undefined,
  rest: readonly Said[],
): { verb: Said | undefined; rest: readonly Said[] } {
  const way = verb?.value === 'move' ? rest.find(({ role, value }) => role === 'relation' && value in WAYS) : undefined
  if (!verb || !way) return { verb, rest }
  return { verb: { ...verb, value: WAYS[way.value]! }, rest: rest.filter((word) => word !== way) }
}

/** "Add it to the list, no alerts" are two wishes. */
function areBeside(verb: Said, not: Said, words: readonly Said[]): boolean {
  const [first, last] = [Math.min(verb.start, not.start), Math.max(verb.start, not.start)]
  const between = words.filter(({ start }) => start > first && start <= last)
  if (between.some(({ gap }) => gap >= GAPS.comma)) return false
  // "Not monthly, I want weekly"
  if (verb.value === 'want' && not.value === 'want') return between.length === 1
  return not.start < verb.start || !between.some(isThing)
}

type Meaning = Pick<FoundVerb, 'kind' | 'verb'> & Partial<FoundVerb>

function meaningOf(verb: Said | undefined, not: Said | undefined, rest: readonly Said[]): Meaning | undefined {
  const { role, value } = verb ?? {}
  // "Show the hidden ones"
  if (has(rest, 'hidden') && !SHOWING.has(value) && value !== 'on' && value !== 'open' && value !== 'resume')
    return undefined
  if (role === 'forbid') return not ? undefined : { kind: 'forbid', verb: value }
  if (value === 'keep' || value === 'only') {
    // "Keep the 20 and 60 day averages only"
    const kind = has(rest, 'just') ? 'only' : value
    return not ? undefined : { kind, verb: kind }
  }
  if (not) return denied(verb, not, rest)
  // "No alert needed" is no wish to delete others.
  if (value === 'needless')
    return rest.length > 0 && rest.every((word) => word.role === 'alerts')
      ? { kind: 'forbid', verb: 'needless' }
      : { kind: 'do', verb: 'remove' }
  if (has(rest, 'just') && isOnlyThese(verb, rest)) {
    return { kind: 'only', verb: isAveraged(rest) || value === 'want' ? 'only' : 'hide' }
  }
  // "The line at 150 to 155", "lower it to 20". "Lower it by 20" is no place that anybody knows.
  const isOpen = !verb || value === 'raise' || value === 'lower' || (value === 'want' && !has(rest, 'alerts'))
  const isTo = isOpen && pointsTo(rest)
  return { kind: 'do', verb: isTo ? 'change' : value, isTo }
}

/** "Show only the RSI" hides the others, and "only the 20-day average" removes other averages. */
function isOnlyThese(verb: Said | undefined, rest: readonly Said[]): boolean {
  const things = rest.filter((word) => isThing(word) && word.role !== 'chart')
  if (things.length === 0) return false
  if (isAveraged(rest)) return !has(rest, 'look') && (!verb || SHOWING.has(verb.value))
  // 只看均线行吗 may ask whether they are enough.
  const isSeen = verb?.value === 'see' && (verb.side === 'before' || things.every(({ value }) => value === 'candles'))
  const areCounted = rest.some(({ number }) => number !== undefined)
  // 只看收盤價的線 is no line that is drawn.
  const isPlain = !areCounted && !has(rest, 'field') && !has(rest, 'look')
  return (
    (isSeen || verb?.value === 'show' || verb?.value === 'want') &&
    isPlain &&
    things.every((thing) => ALONE.has(thing.role) || thing.value === 'candles')
  )
}

function isAveraged(rest: readonly Said[]): boolean {
  return (
    rest.some(({ number }) => number !== undefined) && rest.filter(isThing).every(({ value }) => AVERAGES.has(value))
  )
}

/** What "not" makes of a verb, or of the words alone. */
function denied(verb: Said | undefined, not: Said, rest: readonly Said[]): Meaning | undefined {
  const value = verb?.value
  const things = rest.filter(isThing)
  if (things.length > 0 && things.every((thing) => CHOICES.has(thing.role))) {
    // "Weekly, not monthly"
    const isFirst = rest.every(({ start }) => start > not.start)
    if (!verb && (!isFirst || things.length > 1)) return undefined
    if (!verb || SHOWING.has(value) || value === 'set') return { kind: 'forbid', verb: 'change' }
  }
  // "Without volume and with Bollinger bands" are two.
  if (has(rest, 'object', 'with')) return undefined
  // "Delete the horizontal line, not the trend line"
  const isBehind = things.length > 0 && things.every(({ start }) => start > not.start)
  if (!verb && not.value === 'is' && isBehind) return { kind: 'keep', verb: 'keep' }
  // "No grid please"
  if (!verb || value === 'want')
    return verb || not.value === 'want' ? { kind: 'do', verb: 'without', side: 'either', words: rest } : undefined
  if (value === 'follow' || (value === 'guard' && has(rest, 'instrument'))) return { kind: 'do', verb: 'unfollow' }
  if (value === 'alert') {
    // "Don't alert me at 2100" is about one that is there.
    const isOfOne = has(rest, 'number') || has(rest, 'instrument')
    const words = [...rest, { ...verb, role: 'alerts' as const, value: '.' }]
    return { kind: isOfOne ? 'do' : 'forbid', verb: isOfOne ? 'pause' : 'alert', words }
  }
  if (SHOWING.has(value)) return { kind: 'do', verb: 'hide' }
  return { kind: 'forbid', verb: ADDING.has(value) ? 'add' : value }
}

/** RSIは不要 removes it, and 停止は不要 forbids the verb before. */
function withoutNeedless(verbs: readonly Said[], words: readonly Said[]): readonly Said[] {
  const needless = verbs.findIndex(({ value }) => value === 'needless')
  if (needless < 0) return verbs
  const [before, last] = [verbs[needless - 1], verbs[needless]!]
  const between = words.filter(({ start }) => before && start > before.start && start <= last.start)
  // 提醒不要了 is about the alert.
  const isNoun = between.length === 1 && (before?.side === 'either' || before?.value === 'alert')
  const isOne = before && !isNoun && between.every(({ gap }) => gap < GAPS.blank)
  return isOne
    ? verbs.flatMap((verb) => (verb === last ? [] : verb === before ? { ...verb, role: 'forbid' as const } : verb))
    : verbs
}

function withoutWeak(verbs: readonly Said[], words: readonly Said[]): readonly Said[] {
  // 别用折线了，换K线 has two verbs.
  const isRefused = (verb: Said) => words[words.findIndex(({ start }) => start === verb.start) - 1]?.role === 'not'
  // 删掉MACD再弄个 begins another request.
  const isApart = (verb: Said) => {
    return verb !== verbs[0] && verb.gap === GAPS.and && !verb.others?.some(({ role }) => role === 'drop')
  }
  return WEAK.reduce((left, weak) => {
    // "Hidden ones shown" asks for the opposite of "hide".
    const isStrong = ({ value }: Said) => {
      return value !== weak && value !== 'keep' && value !== 'only' && !(weak === 'show' && TAKING_AWAY.has(value))
    }
    return left.some(isStrong) ? left.filter((verb) => verb.value !== weak || isRefused(verb) || isApart(verb)) : left
  }, verbs)
}

const OPPOSITES: Record<string, string> = { pause: 'resume', mute: 'resume', hide: 'show' }

/** Each verb once. To cancel a pause is to resume: 取消静音. */
function joined(verbs: readonly Said[]): readonly Said[] {
  const isNew = ({ role, value }: Said, at: number) =>
    verbs.findIndex((other) => other.role === role && other.value === value) === at
  const distinct = verbs.filter(isNew)
  // 继续播放 says it twice.
  if (distinct.length === 2 && has(distinct, 'verb', 'resume') && has(distinct, 'verb', 'play'))
    return distinct.slice(1)
  const cancelled = distinct.find(({ value }) => value in OPPOSITES)
  const isCancelled = distinct.length === 2 && cancelled && has(distinct, 'verb', 'cancel')
  return isCancelled ? [{ ...cancelled, value: OPPOSITES[cancelled.value]! }] : distinct
}

const WITH_PARTICLES = new Set(['set', 'change', 'see', 'add', 'show', 'want'])
/** "Bring it back" is "bring it", and "the RSI back" needs no other verb. */
const VERB_OF: Record<string, string> = { back: 'show', out: 'remove' }

/** "Turn the grid on" ends in its verb; in "the alerts on AAPL" the same word is none. "Off" always means it. */
function withParticle(words: readonly Said[]): readonly Said[] {
  const isLast = (at: number) => words.slice(at + 1).every(({ role, value }) => role === 'it' || value === 'want')
  // "Take BTC off my watchlist and put ETH on it" are two.
  const isTwo = (word: Said) =>
    word.role === 'particle' &&
    words.some((other) => isVerb(other) && other.role !== 'particle' && other.start > word.start)
  if (words.some((word) => word.value === 'off' && isTwo(word))) return [...words, ...words.filter(isVerb)]
  const particle = words.find(
    ({ role, value }, at) => role === 'particle' && (value === 'off' || value === 'out' || isLast(at)),
  )
  const verbs = words.filter((word) => isVerb(word) && word.role !== 'particle')
  const isBack = particle?.value === 'back'
  const areAlerts = has(words, 'alerts')
  const isOther = verbs.some(({ value }) => !WITH_PARTICLES.has(value)) || (isBack && !areAlerts && verbs.length > 0)
  if (!particle || isOther) return words.filter(({ role }) => role !== 'particle')
  // "Bring the alerts back"
  const value = isBack && areAlerts ? 'resume' : (VERB_OF[particle.value] ?? particle.value)
  return words.flatMap((word) => {
    if (word === particle) return { ...word, role: 'verb' as const, value, side: 'either' as const }
    return isVerb(word) ? [] : word
  })
}
