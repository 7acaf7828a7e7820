// Cuts the words of a text into clauses with one verb each: "hide the volume | add RSI and MACD". Each word belongs to one.
import type { Clause, ClauseReading } from './Clause.ts'
import { readClause } from './readClause.ts'
import { GAPS, type Said } from './saidIn.ts'
import { TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import { has, isVerb, type Role } from '#local-services/operations/agent/requests/reading/words/Word.ts'

const UNCLEAR_COST = 8
/** What a clause costs that goes on behind each of the gaps, and one that begins there. */
const GOES_ON = [0, 0.3, 0.3, 0.7, 3, 9]
const BEGINS = [1.6, 0.5, 0.5, 0, 0, 0]
/** "RSI, KDJ and MACD" */
const LIST_GOES_ON = 0.1
/** Longer ones would only take time. */
const LONGEST_CLAUSE = 18

interface Step {
  cost: number
  from: number
  clause: Clause
}

/** The cheapest way to cut them, found from left to right. */
export function clausesOf(said: readonly Said[]): Clause[] {
  const best: (Step | undefined)[] = []
  for (let from = 0; from < said.length; from++) {
    const before = best[from]
    if (from > 0 && !before) continue
    for (let end = from + 1; end <= Math.min(said.length, from + LONGEST_CLAUSE); end++) {
      // "Add a 20-day average, no, a 50-day one" begins anew.
      const last = said[end - 1]!
      if (end > from + 1 && (last.gap === GAPS.end || (last.isCorrection && !isVerb(last)))) break
      const read = readBetween(said, from, end, before?.clause)
      if (!read) continue
      const begins = from === 0 ? 0 : beginning(said[from]!)
      const cost = (before?.cost ?? 0) + begins + read.cost + goingOn(said.slice(from, end))
      const other = best[end]
      if (!other || cost < other.cost) best[end] = { cost, from, clause: read.clause }
    }
  }
  const clauses: Clause[] = []
  for (let end = said.length; end > 0; end = best[end]!.from) clauses.push(best[end]!.clause)
  return clauses.reverse()
}

/** The words as one clause. Only a single word can be one that nobody understands. */
function readBetween(
  said: readonly Said[],
  from: number,
  end: number,
  before: Clause | undefined,
): ClauseReading | undefined {
  const words = said.slice(from, end)
  const read = canBegin(said, from) ? readWords(said, from, end) : undefined
  const isAmiss =
    read &&
    (picksOne(words) ||
      (before && isTorn(said, from) && (maybePrice(said[from]!) || areApart(before, read.clause))) ||
      isTornApart(read, said, from, end))
  if (read && !isAmiss) return read
  return words.length === 1 ? unclear(words) : undefined
}

function readWords(said: readonly Said[], from: number, end: number): ClauseReading | undefined {
  const words = said.slice(from, end)
  if (words[0]!.role === 'oops') return takenBack(words)
  const isApart = from > 0 && endsBefore(said, from) && (said[end]?.gap ?? GAPS.end) >= GAPS.comma
  return isApart && asksToTell(words) ? question(words) : readClause(words)
}

const BEGINS_NOTHING = new Set<Role>(['just', 'to'])

function canBegin(said: readonly Said[], at: number): boolean {
  const { role, value } = said[at]!
  // 消さずに隠して: what denies a verb behind it belongs to what stands before.
  return at === 0 || !((role === 'not' && value === 'behind') || (isTorn(said, at) && BEGINS_NOTHING.has(role)))
}

/** The close of "use the weekly close" is a price. */
function maybePrice({ side, others = [] }: Said): boolean {
  return side === 'before' && others.some(({ role }) => role === 'field')
}

/** "Add the 100 and 200 day averages, the 200 in red" says more of one of several that have been named. */
function picksOne(words: readonly Said[]): boolean {
  return words.some(({ number, gap }, at) => {
    const before = words.slice(0, at).filter((word) => word.number !== undefined)
    const isPicked = before.some((word) => word.number === number) && before.some((word) => word.number !== number)
    // "KDJ 9 3 3"
    const isListed = gap < GAPS.comma && words[at - 1]?.number !== undefined
    return isPicked && !isListed && has(words.slice(at), 'look')
  })
}

/** Numbers rather belong to what stands before them. */
function beginning({ role, gap }: Said): number {
  return BEGINS[gap]! + (role === 'number' && gap === GAPS.none ? 0.2 : 0)
}

function isTornApart({ needs }: ClauseReading, said: readonly Said[], from: number, end: number): boolean {
  if (needs === 'pauses') return [from, end].some((at) => at > 0 && at < said.length && said[at]!.gap < GAPS.and)
  return needs === 'another clause' && (isTorn(said, from) || isTorn(said, end))
}

/** Whether nothing stands there between two words that belong together: 昨日引いた線 isn't about yesterday. */
function isTorn(said: readonly Said[], at: number): boolean {
  const [before, behind] = [said[at - 1], said[at]]
  // "Close" may be a price as well.
  const isVerbNext = behind?.side === 'before' && !behind.others?.some(({ role }) => role === 'field')
  return (
    before !== undefined &&
    behind?.gap === GAPS.none &&
    before.side !== 'behind' &&
    before.value !== 'behind' &&
    // 왼쪽엔 비트코인 오른쪽엔 이더리움
    behind.role !== 'place' &&
    before.role !== 'remark' &&
    !isVerbNext
  )
}

/** Who deletes "the weekly alert" or waits for "a weekly close" doesn't want the weekly chart. */
function areApart(one: Clause, other: Clause): boolean {
  const ends = ({ verb }: Clause) => TAKING_AWAY.has(verb) || verb === 'pause'
  if (one.kind === 'named' || other.kind === 'named') return false
  return (one.verb === undefined && ends(other)) || (other.verb === undefined && ends(one))
}

function goingOn(words: readonly Said[]): number {
  return words.slice(1).reduce((sum, { role, gap }, at) => {
    const isListed = role === words[at]!.role && gap <= GAPS.comma
    return sum + (isListed ? LIST_GOES_ON : GOES_ON[gap]!)
  }, 0)
}

const NOTHING = { verb: undefined, isVerbLast: false, things: [], details: [], spared: [], places: [] }

function unclear(words: readonly Said[]): ClauseReading {
  return { cost: UNCLEAR_COST, needs: undefined, clause: { ...NOTHING, kind: 'unclear', words } }
}

/** They tell what an alert waits for. */
const CONDITIONS = new Set<Role>(['number', 'percent', 'relation', 'sign', 'levels', 'when', 'alerts'])

/** "Add the OBV and explain what it shows", "… and tell me its price" */
function asksToTell(words: readonly Said[]): boolean {
  const isAlert = words[0]!.value === 'alert' && words.some(({ role }) => CONDITIONS.has(role))
  if (words[0]!.value === 'alert' && !isAlert && words.some(({ role }) => role === 'word' || role === 'field'))
    return true
  const at = words.findIndex(({ role, value }) => role === 'ask' && value === 'tell')
  return at >= 0 && !words.slice(0, at).some(isVerb) && !words.slice(1, at + 1).some(({ gap }) => gap >= GAPS.and)
}

function endsBefore(said: readonly Said[], at: number): boolean {
  return said[at]!.gap >= GAPS.and || said[at - 1]!.side === 'behind'
}

function question(words: readonly Said[]): ClauseReading {
  return { cost: 1, needs: undefined, clause: { ...NOTHING, kind: 'ask', words } }
}

/** "Remove the RSI, never mind" */
function takenBack(words: readonly Said[]): ClauseReading {
  return { cost: 0, needs: undefined, clause: { ...NOTHING, kind: 'taken back', words } }
}
