// "No, 50", "oops, I meant the MACD": what the last answer has done is set right.
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Detail, Spoken } from './things/AskedThing.ts'
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { actionsFor } from './things/things.ts'
import { has } from './words/Word.ts'

const OPPOSITES: Record<string, string> = { add: 'remove', remove: 'add', hide: 'show', show: 'hide' }
/** The new one takes the place of the old one by itself. */
const SINGLE = new Set<ClauseThing['kind']>(['instrument', 'timeframe', 'type', 'scale', 'theme', 'panel'])

/** "Add AAPL to my watchlist", "sorry, BTC" */
function inPlaceOf(last: ClauseThing, { details, ...thing }: ClauseThing): ClauseThing {
  const isOfInstrument = thing.kind === 'instrument' && last.kind === 'watchlist'
  return isOfInstrument ? { ...last, details: [{ ...thing, role: thing.kind }] } : { ...thing, details }
}

/** Undefined when the clause asks for something by itself, and "unclear" when several things may be meant. */
export function corrected(
  { verb, things: named, details }: Clause,
  { verb: lastVerb, things }: { verb: string | undefined; things: readonly ClauseThing[] },
  quote: string,
  spoken: Spoken,
): readonly RequestedAction[] | 'unclear' | undefined {
  const ask = (thing: ClauseThing, itsVerb: string | undefined) =>
    actionsFor({ ...thing, quote, verb: itsVerb }, spoken)
  if (things.length === 0 || (verb !== undefined && verb !== lastVerb)) return undefined
  if (named.length === 0) {
    // "Add the RSI and a 50-day average", "no, 60"
    const counted = things.filter((thing) => thing.details.some(isNumber))
    const [last = things[0]!, ...others] = details.some(isNumber) && things.length > 1 ? counted : things
    if (others.length > 0) return details.some(isNumber) ? 'unclear' : undefined
    const known = last.details.filter((word) => isNumber(word) || word.role === 'instrument')
    if (isOneOfSeveral(details, [last])) return 'unclear'
    const old = known.map((word) => ({ ...word, isOld: isNumber(word) }))
    return ask({ ...last, details: [...old, ...details] }, 'change')
  }
  const [one, ...more] = named
  if (!one || more.length > 0) return undefined
  const replaced = things.filter((last) => inPlaceOf(last, one).kind === last.kind)
  const [last, ...others] = replaced
  if (!last) return undefined
  // "Add KDJ and OBV", "no, MACD"
  if (others.length > 0) return 'unclear'
  const meant = inPlaceOf(last, one)
  if (SINGLE.has(meant.kind)) return ask(meant, 'change')
  const takenBack = lastVerb && OPPOSITES[lastVerb] ? ask(last, OPPOSITES[lastVerb]) : undefined
  const done = takenBack && ask(meant, lastVerb)
  return done && [...takenBack, ...done]
}

/** "Add the 20 and 50 day averages", "no, 60", or "alert me at 2150 and 1950", "change it to 2200" */
export function isOneOfSeveral(details: readonly Detail[], things: readonly ClauseThing[]): boolean {
  const before = things.flatMap((thing) => thing.details.filter(isNumber))
  const said = has(details, 'look') ? [] : details.filter(isNumber)
  return said.length === 1 && !said[0]!.isOld && before.length > 1
}

export const isNumber = ({ role }: Detail) => role === 'number' || role === 'length'
