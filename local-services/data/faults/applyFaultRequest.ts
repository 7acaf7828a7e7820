/*
 * Lets a test steer the running service: a request body is checked and then changes the clock and
 * the active faults, and a middleware makes routes slow or failing as those faults say. Each kind
 * of fault has a table entry with one check per field, and readFault applies it before anything is
 * added. The two halves meet only in the Faults object, where the request adds route faults and
 * the middleware uses them up.
 */
import { setTimeout as wait } from 'node:timers/promises'
import type { MiddlewareHandler } from 'hono'
import type { Sources } from '#local-services/data/Sources.ts'
import { readChoice, readList, readRecord, readWhole } from '#local-services/http/readRequest.ts'
import { invalid, Refusal } from '#local-services/http/Refusal.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { isBarInterval } from '#packages/core/wire/bars.ts'
import { FRESHNESS_STATES } from '#packages/core/wire/stream.ts'
import { SERIES_CONDITIONS, type Fault } from './Fault.ts'
import type { Faults } from './Faults.ts'

type Check = (value: unknown) => boolean

const text: Check = (value) => typeof value === 'string'
/**
 * Number.isSafeInteger is false for anything but a number, so the text "5" fails and Number()
 * converts nothing here.
 */
const whole: Check = (value) => Number.isSafeInteger(value) && Number(value) >= 0
const wholes: Check = (value) => Array.isArray(value) && value.every(whole)
const figures: Check = (value) => isRecord(value) && Object.values(value).every(Number.isFinite)
const failureStatus: Check = (value) => whole(value) && Number(value) >= 400 && Number(value) <= 599
/**
 * Compares without conversion, so the text "true" does not pass for true.
 */
const oneOf =
  (choices: readonly unknown[]): Check =>
  (value) =>
    choices.includes(value)
/**
 * Only an absent field is let through. A null still goes to the inner check.
 */
const optional =
  (check: Check): Check =>
  (value) =>
    value === undefined || check(value)

const SERIES = { instrumentId: text, interval: isBarInterval }
const COUNTED = { times: optional(whole) }

/**
 * The mapped type asks for a check of every field of every kind, optional ones included, so a
 * field added to Fault does not compile until it has a check here.
 */
const FIELDS: { [F in Fault as F['kind']]: Record<Exclude<keyof F, 'kind'>, Check> } = {
  missingFromHttp: { ...SERIES, ...COUNTED, startsMs: wholes },
  missingFromStream: { ...SERIES, startsMs: wholes },
  series: { ...SERIES, ...COUNTED, condition: oneOf(SERIES_CONDITIONS) },
  correctedBar: { ...SERIES, startMs: whole, prices: figures },
  invalidatedBar: { ...SERIES, startMs: whole },
  sequences: { ...COUNTED, mode: oneOf(['repeated', 'lowered']) },
  noConnectedFrame: COUNTED,
  silence: {},
  cut: {},
  streamLimit: { max: whole },
  instrumentLimit: { max: whole },
  status: { state: oneOf(FRESHNESS_STATES.filter((state) => state !== 'live')) },
  resync: { shards: optional(wholes), instrumentId: optional(text), restart: optional(oneOf([true, false])) },
  errorFrame: { code: text, retryAfterMs: optional(whole), action: optional(oneOf(['resubscribe'])) },
  route: {
    ...COUNTED,
    path: text,
    status: optional(failureStatus),
    code: optional(text),
    retryAfterSeconds: optional(whole),
    delayMs: optional(whole),
  },
}

/**
 * The clock may not be set past the year 2100. Every day up to the clock's is computed, so a mistyped date would hang
 * the service.
 */
const LATEST_START_MS = Date.UTC(2100, 0, 1)

/**
 * Applies `{clear?: true, clock?: {startMs?, speed?}, add?: Fault[]}`, in that order. A request with any invalid field
 * changes nothing.
 */
export function applyFaultRequest({ clock, faults }: Sources, body: Record<string, unknown>): void {
  // Everything is read and checked up to the speed before the first change is made. Moving a read
  // below the clearing would let a bad request take effect in part.
  const added = readList('add', body['add'] ?? []).map(readFault)
  const time = readRecord('clock', body['clock'] ?? {})
  const startMs = readWhole('startMs', time['startMs'], 0, LATEST_START_MS)
  const speed = readWhole('speed', time['speed'])

  // Clearing comes first, or it would lift the faults that the same request adds.
  if (body['clear'] === true) faults.clear()
  clock.set({ startMs, speed })
  for (const fault of added) faults.add(fault)
}

function readFault(value: unknown): Fault {
  const fault = readRecord('A fault', value)
  const kind = readChoice('kind', fault['kind'], Object.keys(FIELDS) as Fault['kind'][])
  // An absent field reaches its check as undefined, which only the optional checks accept.
  for (const [field, check] of Object.entries<Check>(FIELDS[kind])) {
    if (!check(fault[field])) throw invalid(`The ${field} of the fault ${kind} is missing or wrong.`)
  }
  return fault as Fault
}

export function failRoutes(faults: Faults): MiddlewareHandler {
  return async (context, next) => {
    // Each request to exactly this path uses up one occurrence. With times at 2, the third request
    // is answered as usual.
    const fault = faults.strike('route', ({ path }) => path === context.req.path)
    // With ref off, a pending delay does not keep the process from exiting.
    if (fault?.delayMs) await wait(fault.delayMs, undefined, { ref: false })
    if (!fault?.status) return next()
    // The default code applies only if the fault names none: 429 gives rate_limited, any other
    // status requested_fault.
    const { status, code = status === 429 ? 'rate_limited' : 'requested_fault', retryAfterSeconds } = fault
    return new Refusal(status, code, 'A test asked for this failure.').toResponse(
      retryAfterSeconds === undefined ? {} : { 'Retry-After': String(retryAfterSeconds) },
    )
  }
}
