// What a clause is about that names no thing of its own: "make it red", "delete the first one", "no, 50".
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { isNumber } from './corrected.ts'
import { isAboutOthers, othersOf } from './others.ts'
import { NO_THING, type Memory, type TextSoFar } from './TextSoFar.ts'
import type { Detail } from './things/AskedThing.ts'
import { takes } from './things/things.ts'
import { ADDING, CHANGING, TAKING_AWAY } from './words/verbs.ts'
import { AVERAGES, has, type Role, type ThingKind } from './words/Word.ts'

export function thingsOf(
  { clauses, memory, hasBegun }: TextSoFar,
  clause: Clause,
  verb: string | undefined,
  at: number,
): readonly ClauseThing[] {
  if (isAboutOthers(clause, clauses[at - 1])) return othersOf(clauses).map((kind) => ({ ...NO_THING, kind }))
  if (clause.things.length > 0) return spokenOfAgain(clause, memory, verb) ?? clause.things
  const details = clause.details.flatMap((word) => meantOf(word, memory, verb))
  // "The right one too" alone says nothing of them.
  if (verb === undefined && details.length === 0) return []
  // 全删了吧 behind a question or a refusal: nothing was done that it could be about.
  const isOfAll = details.length > 0 && details.every(({ role }) => role === 'all')
  if (isOfAll && hasBegun && memory.verb === undefined && TAKING_AWAY.has(verb)) return []
  if (memory.things.length === 0) return impliedBy(details, verb)
  // "Pause the AAPL alert, delete the other one"
  if (clause.places.length > 0 && memory.things.some(({ kind }) => OF_ONE.has(kind))) return []
  // "Cancel the first one". Nobody calls the only one so.
  const place = details.find(({ role, value }) => role === 'some' && value in PLACES)
  if (place) {
    const all = memory.things.flatMap(oneByOne)
    const said = details.filter((word) => word !== place)
    const meant = place.value === 'first' && all.length < 2 ? [] : all.slice(...PLACES[place.value]!)
    return meant.map((thing) => ({ ...thing, isOld: false, details: saidAgain(thing, said, verb) }))
  }
  return memory.things
    .filter((thing) => canBeMeant(thing, { details, verb, verbBefore: memory.verb }))
    .map((thing) => ({ ...thing, isOld: false, details: saidAgain(thing, details, verb) }))
}

/** A thing of the clause may be one that was spoken of before. */
function spokenOfAgain(
  { things: [thing, ...others], details }: Clause,
  memory: Memory,
  verb: string | undefined,
): readonly ClauseThing[] | undefined {
  if (!thing || others.length > 0) return undefined
  // 线加粗 behind "RSI" is about that one's line.
  const isItsLine = thing.value === 'line' && has(thing.details, 'look') && memory.things[0]?.kind === 'indicator'
  if (isItsLine && thing.details.every(({ role }) => role === 'look'))
    return memory.things.map((known) => ({ ...known, details: saidAgain(known, thing.details) }))
  // "Alert me at 2200", "cancel the alert"
  const alerts = memory.things.filter(({ kind }) => kind === 'alerts')
  const isPlain = thing.kind === 'alerts' && !thing.isPlural && thing.details.length + details.length === 0
  return isPlain && alerts.length === 1 && (TAKING_AWAY.has(verb) || verb === 'pause') ? alerts : undefined
}

/** Where nothing was spoken of before */
function impliedBy(details: readonly Detail[], verb: string | undefined): readonly ClauseThing[] {
  const [first] = details
  // 全部消して
  if (first && details.every(({ role }) => role === 'all') && (verb === 'remove' || verb === 'clear'))
    return [{ ...NO_THING, kind: 'chart', details: [{ ...first, value: 'everything' }] }]
  // "Make the 50 blue"
  const isOfAverage = details.some(isNumber) && has(details, 'look') && !TAKING_AWAY.has(verb)
  return isOfAverage ? [{ ...NO_THING, kind: 'indicator', value: 'MA', details: [...details] }] : []
}

const ANY = new Set<Role>(['it', 'all', 'both'])

function canBeMeant(
  thing: ClauseThing,
  {
    details,
    verb,
    verbBefore,
  }: { details: readonly Detail[]; verb: string | undefined; verbBefore: string | undefined },
): boolean {
  const { kind, value } = thing
  if (!details.every(({ role }) => ANY.has(role) || takes(kind, verb, role))) return false
  if (kind !== 'indicator') return true
  // "Both" are more than the one that was spoken of last.
  if (has(details, 'both') && thing.details.filter(isNumber).length === 1) return false
  // What was thrown out is no "it" for a number or a color.
  if (verbBefore === 'remove' && (verb === undefined || CHANGING.has(verb))) return false
  // "Remove the 50" is about an average or a line.
  return !(TAKING_AWAY.has(verb) && details.some(isNumber)) || AVERAGES.has(value)
}

/** Of the meanings of a word, the one that makes sense beside "it": "and below 1900", "remove the one at 1950". */
function meantOf(word: Detail, { things }: Memory, verb: string | undefined): Detail[] {
  const meanings = [word, ...(word.others ?? [])]
  const meant = meanings.find(({ role }) => role === 'drop' || things.some(({ kind }) => takes(kind, verb, role)))
  return meant?.role === 'drop' ? [] : [{ ...word, ...meant }]
}

/** Which of those that were spoken of. */
const PLACES: Record<string, [start: number, end?: number]> = { first: [0, 1], second: [1, 2], last: [-1] }

/** "Lines at 1700 and 1800" are two. */
function oneByOne(thing: ClauseThing): ClauseThing[] {
  const numbers = thing.details.filter(isNumber)
  if (numbers.length < 2 || !(OF_ONE.has(thing.kind) || AVERAGES.has(thing.value))) return [thing]
  const others = thing.details.filter((word) => !isNumber(word))
  return numbers.map((number) => ({ ...thing, details: [number, ...others] }))
}

const OF_ONE = new Set<ThingKind>(['alerts', 'drawing', 'watchlist', 'group'])
/** They tell which of several things is meant. */
const TELLING = new Set<Role>(['number', 'instrument', 'name', 'agents'])

/** What is said now, with what tells which of several things was spoken of before. */
function saidAgain(thing: ClauseThing, said: readonly Detail[], verb?: string): Detail[] {
  const isNamed = OF_ONE.has(thing.kind) || AVERAGES.has(thing.value)
  // 所有的都暂停 is about more than the alerts that were set last.
  const areAll = thing.kind === 'alerts' && has(said, 'all') && !has(said, 'it')
  // "Move the alert at 2100, delete AAPL's"
  if (!isNamed || areAll || has(said, 'instrument')) return [...said]
  // "Move the 2100 one to 2120", "remove the 50"
  const tellsWhich = said.some(({ isOld }) => isOld) || TAKING_AWAY.has(verb) || ADDING.has(verb)
  // 10は点線で
  const isOfOne = verb === undefined && has(said, 'look')
  const isNumbered = said.some(isNumber) && (tellsWhich || isOfOne || namesOne(thing, said))
  const isChanged = said.some((word) => isNumber(word) || word.role === 'look')
  const known = thing.details.filter(
    ({ role, isOld }) => !isOld && TELLING.has(role) && !(role === 'number' && isNumbered),
  )
  return [...known.map((word) => ({ ...word, isOld: isChanged && word.role === 'number' })), ...said]
}

/** Whether one of the numbers that were spoken of is said again: "the 1800 one", behind lines at 1700 and 1800. */
export function namesOne({ details }: Pick<ClauseThing, 'details'>, said: readonly Detail[]): boolean {
  const before = details.filter(isNumber)
  return before.length > 1 && said.some((word) => isNumber(word) && before.some(({ number }) => number === word.number))
}
