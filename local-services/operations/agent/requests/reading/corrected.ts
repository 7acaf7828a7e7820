// "No, 50", "oops, I meant the MACD": what the last answer has done is set right.
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import type { Spoken } from './things/AskedThing.ts'
import type { Clause, ClauseThing } from './clauses/Clause.ts'
import { actionsFor } from './things/things.ts'

const OPPOSITES: Record<string, string> = { add: 'remove', remove: 'add', hide: 'show', show: 'hide' }
/** The new one takes the place of the old one by itself. */
const SINGLE = new Set<ClauseThing['kind']>(['instrument', 'timeframe', 'type', 'scale', 'theme', 'panel'])

/** "Add AAPL to my watchlist", "sorry, BTC" */
function inPlaceOf(last: ClauseThing, { details, ...thing }: ClauseThing): ClauseThing {
  const isOfInstrument = thing.kind === 'instrument' && last.kind === 'watchlist'
  return isOfInstrument ? { ...last, details: [{ ...thing, role: thing.kind }] } : { ...thing, details }
}

/** Undefined when the clause asks for something by itself, or when nobody can tell what was meant instead. */
export function corrected(
  { verb, things: named, details }: Clause,
  { verb: lastVerb, things }: { verb: string | undefined; things: readonly ClauseThing[] },
  quote: string,
  spoken: Spoken,
): readonly RequestedAction[] | undefined {
  const [last, ...others] = things
  const ask = (thing: ClauseThing, itsVerb: string | undefined) =>
    actionsFor({ ...thing, quote, verb: itsVerb }, spoken)
  if (!last || others.length > 0 || (verb !== undefined && verb !== lastVerb)) return undefined
  if (named.length === 0) {
    const known = last.details.filter(({ role }) => role === 'number' || role === 'instrument')
    const old = known.map((word) => ({ ...word, isOld: word.role === 'number' }))
    return ask({ ...last, details: [...old, ...details] }, 'change')
  }
  const [one, ...more] = named
  const meant = one && inPlaceOf(last, one)
  if (!meant || more.length > 0 || meant.kind !== last.kind) return undefined
  if (SINGLE.has(meant.kind)) return ask(meant, 'change')
  const takenBack = lastVerb && OPPOSITES[lastVerb] ? ask(last, OPPOSITES[lastVerb]) : undefined
  const done = takenBack && ask(meant, lastVerb)
  return done && [...takenBack, ...done]
}
