/*
 * Turns untrusted data into quotes, or throws at the first field that breaks a rule. Tables of
 * rules are made into checks by `recordCheck`, which accepts no unknown field. A snapshot reply
 * passes its own table and then `parseQuoteV3` for each quote. A streamed event ends in
 * `parseQuoteV3` too, after a looser snapshot has been rebuilt as a full quote.
 */
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { READINESS_VALUES } from './bars.ts'
import { ContractError, demandObject, isWhole } from './contract.ts'
import { QUOTE_BATCH_STATES, QUOTE_STATES, type QuoteSnapshotResponseV3, type QuoteV3 } from './quotes.ts'

/** What a field must hold, and the words in which a failure says so. */
type Rule = [holds: (value: unknown) => boolean, expected: string]

const TEXT: Rule = [(value) => typeof value === 'string' && value.trim() !== '', 'a non-empty string']
const WHOLE: Rule = [isWhole, 'an integer of at least 0']
/**
 * Undefined fails, so a required price must be sent, if only as null. Negative prices pass, unlike
 * negative amounts.
 */
const PRICE: Rule = [(value) => value === null || isFiniteNumber(value), 'a finite number or null']
const AMOUNT: Rule = [(value) => value === null || (isFiniteNumber(value) && value >= 0), 'a number from 0 or null']
const TEXTS: Rule = [(value) => Array.isArray(value) && value.every((id) => typeof id === 'string'), 'array of strings']
const oneOf = (choices: readonly unknown[]): Rule => [(value) => choices.includes(value), choices.join(' or ')]
/**
 * Admits undefined as well, but keeps the wording of the rule that it wraps.
 */
const optional = ([holds, expected]: Rule): Rule => [(value) => value === undefined || holds(value), expected]

/**
 * The type asks for a rule for each key of `QuoteV3`, optional ones included, so a new field there
 * needs a rule here to compile.
 */
const checkQuote = recordCheck<QuoteV3>({
  instrumentId: TEXT,
  state: oneOf(QUOTE_STATES),
  asOfMs: WHOLE,
  last: PRICE,
  open: PRICE,
  high: PRICE,
  low: PRICE,
  previousClose: PRICE,
  previousSettlement: optional(PRICE),
  volume: AMOUNT,
  turnover: AMOUNT,
  openInterest: optional(AMOUNT),
  revision: WHOLE,
})

/**
 * Checks only that `quotes` is an array; its elements are left to `parseQuoteSnapshotResponseV3`.
 */
const checkResponse = recordCheck<QuoteSnapshotResponseV3>({
  schemaVersion: oneOf([1]),
  apiVersion: oneOf(['v3']),
  state: oneOf(QUOTE_BATCH_STATES),
  readiness: oneOf(READINESS_VALUES),
  asOfMs: WHOLE,
  requestedCount: WHOLE,
  returnedCount: WHOLE,
  quotes: [Array.isArray, 'array'],
  deniedInstrumentIds: optional(TEXTS),
  rejectedInstrumentIds: optional(TEXTS),
})

/** Throws a `ContractError` that names the field, beginning with `path`. */
export function parseQuoteV3(value: unknown, path = 'quote'): QuoteV3 {
  const quote = checkQuote(value, path)
  // A rule sees one field alone, so this link between two fields is checked afterwards.
  if (quote.state === 'ready' && quote.last === null) throw new ContractError(`${path}.last: expected a price`)
  return quote
}

/** Reads the data of a "quote.upsert" event, which is either a `QuoteV3` or an identifier with a looser `snapshot`. */
export function parseStreamQuotePayload(value: unknown): QuoteV3 {
  // Without a `snapshot` record the value must be a strict quote, and anything else throws there.
  if (!isRecord(value) || !isRecord(value['snapshot'])) return parseQuoteV3(value)
  const snapshot = value['snapshot']
  // `||` rather than `??`, so that a price of 0 also becomes null and makes the quote unavailable.
  const last = figure(snapshot['last']) || null
  // Unreadable figures become null and an unreadable time becomes 0. The identifier is copied
  // unchecked and is judged by `parseQuoteV3` at the end.
  const quote: Record<string, unknown> = {
    instrumentId: value['instrumentId'],
    state: last === null ? 'unavailable' : 'ready',
    asOfMs: isWhole(snapshot['timeMs']) ? snapshot['timeMs'] : 0,
    last,
    open: figure(snapshot['open']),
    high: figure(snapshot['high']),
    low: figure(snapshot['low']),
    previousClose: figure(snapshot['previousClose']),
    volume: figure(snapshot['volume']),
    turnover: figure(snapshot['turnover']),
    revision: 1,
  }
  // Added only when the snapshot has the key, so that an absent field stays absent instead of
  // turning into null.
  if ('previousSettlement' in snapshot) quote['previousSettlement'] = figure(snapshot['previousSettlement'])
  if ('openInterest' in snapshot) quote['openInterest'] = figure(snapshot['openInterest'])
  // Still refuses what `figure` lets through, such as a negative volume.
  return parseQuoteV3(quote)
}

export function parseQuoteSnapshotResponseV3(value: unknown): QuoteSnapshotResponseV3 {
  const response = checkResponse(value, 'response')
  // Run for its exceptions alone. The index gives paths such as `response.quotes[1].colour`.
  response.quotes.forEach((quote, index) => parseQuoteV3(quote, `response.quotes[${index}]`))
  return response
}

/** Returns the check of a record that has the fields of `rules` and no others. */
function recordCheck<Checked>(rules: Record<keyof Checked, Rule>): (value: unknown, path: string) => Checked {
  const fields = Object.entries<Rule>(rules)
  return (value, path) => {
    const record = demandObject(value, path)
    // Unknown fields are reported before bad values. `Object.hasOwn` keeps a key such as
    // "toString" from passing as a rule through the prototype.
    for (const key in record) if (!Object.hasOwn(rules, key)) throw new ContractError(`${path}.${key}: unknown field`)
    // A missing field reads as undefined, which fails unless its rule is optional.
    for (const [key, rule] of fields)
      if (!rule[0](record[key])) throw new ContractError(`${path}.${key}: expected ${rule[1]}`)
    return record as Checked
  }
}

/**
 * Doesn't convert: the string "2" gives null, not 2.
 */
function figure(value: unknown): number | null {
  return isFiniteNumber(value) ? value : null
}
