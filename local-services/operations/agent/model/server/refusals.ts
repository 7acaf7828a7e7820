// What a model's server means when it refuses a question. Nothing of its words is passed on, because they may repeat the key.
import { Failure } from '#local-services/operations/api/failures.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { NEEDED_TOKENS } from './ModelSettings.ts'

const LONGEST_RETRY_MS = 20 * SECOND_MS

/**
 * How servers put it that a question is longer than the model's memory. "Context" alone can also be where a fault lies,
 * as in "Invalid schema: In context=…".
 */
const TOO_LONG =
  /context[ _-]?(?:length|size|window|limit|overflow)|too long|too large|maximum.{0,20}(?:length|tokens)|token limit/i
/** A picture or the description of a tool can be too long as well. */
const PART_TOO_LONG = /\b(?:image|picture)\b[^.]{0,60}too (?:long|large)|\btools?\[\d+\]/i
/** How they put it that a model has no eyes. */
const NO_PICTURES = /image|vision|multi-?modal|content.{0,20}(?:must be a string|type)/i
/** How they put it that a model can't call tools, or that the server must first be told in which form it does. */
const NO_TOOLS =
  /not support[^.]{0,40}\b(?:tools?|functions?)\b|\b(?:tools?|functions?|tool[ _-]choice)\b[^.]{0,40}(?:not (?:be )?(?:support|enabled)|unsupported|requires?)/i
const QUOTA = /quota|credit|billing/i
const SETTING_OF_STATUS: Record<number, string> = {
  401: 'KESTRUNE_MODEL_KEY',
  403: 'KESTRUNE_MODEL_KEY',
  404: 'KESTRUNE_MODEL_URL and KESTRUNE_MODEL_NAME',
}
const EXPLAINED = [400, 404, 413, 415, 422, 500]
/** Too many requests, or a model that is still loading. */
const BUSY = [429, 503]

const log = createLogger('Agent')

/** Returns the failure that the user is told of. */
export async function failureOf(response: Response, { hasPictures }: { hasPictures?: boolean }): Promise<Failure> {
  const { status } = response
  const text = EXPLAINED.includes(status) ? await readBeginning(response) : ''
  if (TOO_LONG.test(text) && !PART_TOO_LONG.test(text)) {
    // Nothing longer is ever sent, so the user can't help it.
    log.warn(
      `The language model's server takes in too little text. Start it with a context of ${NEEDED_TOKENS} tokens.`,
    )
    return new Failure('CHART_AGENT_MODEL_INPUT_BUDGET', { reason: 'short_context' })
  }
  if (hasPictures && NO_PICTURES.test(text)) return new Failure('CHART_AGENT_IMAGE_UNSUPPORTED')
  if (status === 413) return new Failure('CHART_AGENT_MODEL_INPUT_BUDGET')
  if (NO_TOOLS.test(text)) {
    return unavailable(
      'refuses tools. Name a model in KESTRUNE_MODEL_NAME that can call them, or start the server so that it reads its calls',
    )
  }
  const setting = SETTING_OF_STATUS[status]
  return unavailable(`refuses with status ${status}${setting ? `. See ${setting}` : ''}`)
}

/** After how many milliseconds a busy server is worth another try. Undefined for any other answer. */
export async function retryDelayMs(response: Response, earlierTries: number): Promise<number | undefined> {
  if (!BUSY.includes(response.status)) return undefined
  if (QUOTA.test(await readBeginning(response))) {
    log.warn("The language model's server refuses, because a quota or credit is used up.")
    return Infinity
  }
  // However soon it wants to be asked again, it isn't asked without end.
  const ownMs = earlierTries === 0 ? 0 : Math.min(2 ** (earlierTries - 1) * SECOND_MS, LONGEST_RETRY_MS)
  const given = response.headers.get('Retry-After')
  if (given === null) return Math.max(ownMs, SECOND_MS)
  const seconds = Number(given)
  const givenMs = Number.isFinite(seconds) ? seconds * SECOND_MS : Date.parse(given) - Date.now()
  return Math.max(ownMs, Number.isNaN(givenMs) ? LONGEST_RETRY_MS : givenMs)
}

/** `what` is for whoever runs the services. */
export function unavailable(what: string): Failure {
  log.warn(`The language model's server ${what}.`)
  return new Failure('CHART_AGENT_MODEL_UNAVAILABLE')
}

async function readBeginning(response: Response): Promise<string> {
  for await (const bytes of response.body ?? []) return new TextDecoder().decode(bytes.subarray(0, 4096))
  return ''
}
