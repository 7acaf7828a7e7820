// What a model's server means when it refuses a question. Nothing of its words is passed on, because they may repeat the key.
import { Failure } from '#local-services/operations/api/failures.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { NEEDED_TOKENS } from './ModelSettings.ts'

const LONGEST_RETRY_MS = 20 * SECOND_MS
const MAX_TEXT_LENGTH = 4096

/**
 * How servers put it that a question is longer than the model's memory. "Context" alone can also be where a fault lies,
 * as in "Invalid schema: In context=…".
 */
const TOO_LONG =
  /context[ _-]?(?:length|size|window|limit|overflow)|too long|too large|maximum.{0,20}(?:length|tokens)|token limit|tokens.{0,20} must be/i
/** What a server takes in within a minute can be less than one question. Waiting doesn't help then. */
const NEVER_TAKEN = /request too large/i
/** A picture or the description of a tool can be too long as well. */
const PICTURE_TOO_LARGE = /\b(?:image|picture)\b[^.]{0,60}(?:too (?:long|large)|exceeds \d+ ?MB)/i
const TOOL_AT_FAULT = /\btools?\[\d+\]/i
/** How they put it that a model has no eyes. */
const NO_PICTURES = /image|vision|multi-?modal|content.{0,20}(?:must be a string|type)/i
/** How they put it that a model can't call tools, or that the server must first be told in which form it does. */
const NO_TOOLS =
  /no endpoints[^.]{0,20} support tool|not support[^.]{0,40}\b(?:tools?|functions?)\b|\b(?:tools?|functions?|tool[ _-]choice)\b[^.]{0,40}(?:not (?:be )?(?:support|enabled)|unsupported|requires?)/i
const QUOTA = /quota|credit|billing/i
const SETTING_OF_STATUS: Record<number, string> = {
  401: 'KESTRUNE_MODEL_KEY',
  403: 'KESTRUNE_MODEL_KEY',
  404: 'KESTRUNE_MODEL_URL and KESTRUNE_MODEL_NAME',
}
const EXPLAINED = [400, 404, 413, 415, 422, 429, 500]
/** Too many requests, or a model that is still loading. The last status is no standard one. */
const BUSY = [429, 503, 529]
const SAYS_BUSY = /overloaded|rate[ _-]?limit/i

const log = createLogger('Agent')

export interface Refusal {
  status: number
  /** The beginning of what the server says. */
  text: string
  retryAfter: string | null
}

export async function readRefusal(response: Response): Promise<Refusal> {
  const { status, headers } = response
  return { status, text: await readBeginning(response), retryAfter: headers.get('Retry-After') }
}

interface Refused {
  hasPictures?: boolean | undefined
}

/** Returns the failure that the user is told of. */
export function failureOf({ status, text }: Refusal, refused: Refused): Failure {
  const explained = EXPLAINED.includes(status) ? explainedIn(text, refused) : undefined
  if (explained) return explained
  if (status === 413) return new Failure('CHART_AGENT_MODEL_INPUT_BUDGET')
  const setting = SETTING_OF_STATUS[status]
  return unavailable(`refuses with status ${status}${setting ? `. See ${setting}` : ''}`)
}

/** The same for an error that a server sends in place of its reply, after it has accepted the question. */
export function failureOfError(error: unknown, refused: Refused): Failure {
  const { code, status } = fieldsOf(error)
  const text = JSON.stringify(error).slice(0, MAX_TEXT_LENGTH)
  if ([code, status].some((number) => BUSY.includes(Number(number))) || SAYS_BUSY.test(text)) return busy()
  return explainedIn(text, refused) ?? unavailable('broke an answer off with an error')
}

function explainedIn(text: string, { hasPictures }: Refused): Failure | undefined {
  if (hasPictures && PICTURE_TOO_LARGE.test(text)) return new Failure('CHART_AGENT_IMAGE_INVALID')
  if (TOO_LONG.test(text) && !PICTURE_TOO_LARGE.test(text) && !TOOL_AT_FAULT.test(text)) {
    // Nothing longer is ever sent, so the user can't help it.
    log.warn(
      `The language model's server takes in too little text. Start it with a context of ${NEEDED_TOKENS} tokens.`,
    )
    return new Failure('CHART_AGENT_MODEL_INPUT_BUDGET', { reason: 'short_context' })
  }
  if (hasPictures && NO_PICTURES.test(text)) return new Failure('CHART_AGENT_IMAGE_UNSUPPORTED')
  if (!NO_TOOLS.test(text)) return undefined
  return unavailable(
    'refuses tools. Name a model in KESTRUNE_MODEL_NAME that can call them, or start the server so that it reads its calls',
  )
}

/** After how many milliseconds a busy server is worth another try. Undefined for any other answer. */
export function retryDelayMs({ status, text, retryAfter }: Refusal, earlierTries: number): number | undefined {
  if (!BUSY.includes(status) || NEVER_TAKEN.test(text)) return undefined
  if (QUOTA.test(text)) {
    log.warn("The language model's server refuses, because a quota or credit is used up.")
    return Infinity
  }
  // However soon it wants to be asked again, it isn't asked without end.
  const ownMs = earlierTries === 0 ? 0 : Math.min(2 ** (earlierTries - 1) * SECOND_MS, LONGEST_RETRY_MS)
  if (retryAfter === null) return Math.max(ownMs, SECOND_MS)
  const seconds = Number(retryAfter)
  const givenMs = Number.isFinite(seconds) ? seconds * SECOND_MS : Date.parse(retryAfter) - Date.now()
  return Math.max(ownMs, Number.isNaN(givenMs) ? LONGEST_RETRY_MS : givenMs)
}

/** The user keeps the chosen model, which is there. */
export function busy(): Failure {
  return new Failure('CHART_AGENT_RETRY_NEW_KEY', { reason: 'busy' })
}

/** `what` is for whoever runs the services. */
export function unavailable(what: string): Failure {
  log.warn(`The language model's server ${what}.`)
  return new Failure('CHART_AGENT_MODEL_UNAVAILABLE')
}

async function readBeginning(response: Response): Promise<string> {
  for await (const bytes of response.body ?? []) return new TextDecoder().decode(bytes.subarray(0, MAX_TEXT_LENGTH))
  return ''
}
