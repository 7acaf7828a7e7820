// What is to become of the things of a clause that has no verb of its own: "hide the RSI, the MACD", "and the grid".
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { GAPS } from './clauses/saidIn.ts'
import type { TextSoFar } from './TextSoFar.ts'
import { actionsFor, canBe } from './things/things.ts'
import { namesOne } from './thingsOf.ts'
import { TAKING_AWAY } from './words/verbs.ts'
import { AVERAGES, CHOICES, has } from './words/Word.ts'

/** `isCorrection` tells that the clause takes the place of the one before. */
export function verbOf(soFar: TextSoFar, clause: Clause, at: number, isCorrection: boolean): string | undefined {
  const { clauses, memory, goesOn } = soFar
  const { verb, things, details } = clause
  // "Remove the MACD and change to KDJ"
  const isInstead = things.length > 0 && things.every(isPlainIndicator) && TAKING_AWAY.has(clauses[at - 1]?.verb)
  if (verb !== undefined) return isInstead && (verb === 'change' || verb === 'set') ? 'add' : verb
  // "Draw lines at 1700 and 1800, the 1800 one red"
  const isOfOne = has(details, 'look') && memory.things.some((thing) => namesOne(thing, details))
  if (things.length === 0 && isOfOne) return 'set'
  if (isCorrection) return verbOfCorrected(soFar, clause)
  const isOfLastAnswer = at === 0 && goesOn && memory.things.length > 0
  if (isOfLastAnswer && !(things.length > 0 && things.every(isChosen))) return verbGoingOn(soFar, clause)
  return verbBeside(soFar, clause, at)
}

const isPlainIndicator = ({ kind, details }: ClauseThing) => kind === 'indicator' && details.length === 0
const isChosen = ({ kind }: ClauseThing) => CHOICES.has(kind) || kind === 'view' || kind === 'days' || kind === 'bars'

/** "Weekly, no, monthly", and "weekly, no, the MACD" */
function verbOfCorrected({ memory }: TextSoFar, { things }: Clause): string | undefined {
  const isAlike = memory.things.some(({ kind }) => things.some((thing) => thing.kind === kind))
  if (things.length === 0 || isAlike) return memory.verb
  const areInstruments = things.every(({ kind }) => kind === 'instrument')
  const isOfList = memory.things.some(({ kind }) => kind === 'watchlist' || kind === 'group')
  // "Then Sony"
  return areInstruments && !isOfList ? 'show' : 'add'
}

/** "And the 120", behind an answer that has changed something */
function verbGoingOn(soFar: TextSoFar, clause: Clause): string | undefined {
  const { memory } = soFar
  const { things, details } = clause
  // "Make it red", "and the 120": another average, and not in its place.
  const isCounted = [...things, ...details].some(({ number }) => number !== undefined)
  if (isCounted && memory.verb === 'set' && memory.things.every(({ value }) => AVERAGES.has(value))) return 'add'
  // "Alert me at 2300", "no, 2350", "and below 1900 too": another alert
  const isMoved = memory.verb === 'move' && memory.things[0]?.kind === 'alerts'
  if (isMoved && things.length === 0 && !details.some(({ isOld }) => isOld)) return 'alert'
  // "Hide the volume", "and the grid"
  const isAlsoGone = TAKING_AWAY.has(memory.verb) && things.every(({ kind }) => canBe(kind, memory.verb))
  return isAlsoGone ? memory.verb : verbOfCorrected(soFar, clause)
}

/** That of the clause before ("hide RSI, MACD") or of the one behind ("RSI、MACDを消して"). */
function verbBeside({ clauses, goesOn, spoken }: TextSoFar, { things, words }: Clause, at: number): string | undefined {
  if (things.length === 0) return undefined
  const before = clauses.slice(0, at).findLast((clause) => clause.verb)
  // 4時間足にして、ボリンジャーバンドも
  const isBeside = goesOn && before?.things.every(({ kind }) => CHOICES.has(kind) || kind === 'instrument')
  if (isBeside && things.every(isPlainIndicator)) return 'add'
  // "Turn the crosshair off and the grid too"
  const isAlso = goesOn && TAKING_AWAY.has(clauses[at - 1]?.verb)
  // "Hide the volume, the grid", but "the RSI pane" behind "close the lower one" only says which.
  const isListed = words[0]!.gap >= GAPS.and && before && !before.isVerbLast && before.things.length > 0
  const asks = (thing: ClauseThing) => actionsFor({ ...thing, verb: undefined, quote: '' }, spoken) !== undefined
  const canStand = isListed ? things.every(asks) : things.every(({ kind }) => canBe(kind, undefined))
  if (!isAlso && canStand) return undefined
  const behind = clauses.slice(at + 1).find((clause) => clause.verb)
  return before ? before.verb : behind?.isVerbLast ? behind.verb : undefined
}
