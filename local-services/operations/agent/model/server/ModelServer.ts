import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { Failure } from '#local-services/operations/api/failures.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { NEEDED_TOKENS, type ModelSettings } from './ModelSettings.ts'
import { pictureToProtocol, writeWithPictures, type EncodedPicture } from './pictures.ts'
import { readReply, type Listening } from './readReply.ts'
import { busy, failureOf, readRefusal, retryDelayMs, unavailable, type Refusal } from './refusals.ts'

/** A model on a small machine reads slowly before it writes its first word. */
const LONGEST_SILENCE_MS = 3 * MINUTE_MS
/** From a server's last event to the end of its answer. */
const LONGEST_FAREWELL_MS = 200
/** Within the time that the page waits. */
const LONGEST_TRANSCRIPTION_MS = 40 * SECOND_MS
/** A minute of speech has some hundred words. */
const MAX_TRANSCRIPTION_BYTES = 2 ** 16
const UNKNOWN_FIELD = [400, 422]
/**
 * Fields that a question can do without, beside those that its model has added to the protocol's. Some servers refuse those
 * that they don't know.
 */
const OPTIONAL_FIELDS = ['stream_options', 'reasoning_effort', 'tool_choice']
/** No model's tokens hold so many on average. A server that counts fewer tokens hasn't read the whole. */
const MAX_BYTES_PER_TOKEN = 8

export interface ToolCall {
  /** Empty where the server gives none. */
  id: string
  name: string
  /** JSON, as the model wrote it. */
  arguments: string
  /** Further fields, which the server may want back. */
  others?: Record<string, unknown>
}

export type ModelMessage =
  | { role: 'system'; content: string }
  | { role: 'user'; content: string; pictures?: readonly EncodedPicture[] }
  | { role: 'assistant'; content: string; calls?: readonly ToolCall[]; thoughts?: Record<string, unknown> }
  | { role: 'tool'; content: string; callId: string }

export interface ModelTools {
  /** The JSON of the list, in the protocol's form. It is long, and the same for every question. */
  json: string
  names: ReadonlySet<string>
}

export interface ModelQuestion {
  model: string
  messages: readonly ModelMessage[]
  tools?: ModelTools | undefined
  /** The tools go along for the results that they have given, and none may be called any more. */
  mustAnswer?: boolean
  isThinking?: boolean
}

export interface ModelReply {
  text: string
  calls: readonly ToolCall[]
  /** Fields with the model's reasoning. Its server may want them back with the results of the calls. */
  thoughts: Record<string, unknown>
  tokens?: { read: number; written: number }
  /** There would have been more: a limit of length was reached, an error came, or the connection broke. */
  isCutOff?: boolean
  /** Whoever listens has cut it off. */
  isStopped?: boolean
}

interface Content {
  body: Buffer<ArrayBuffer> | Blob | FormData
  isJson?: boolean
  hasPictures?: boolean
}

interface Patience {
  signal: AbortSignal
  patienceMs: number
  onRetry?: () => void
  /** Whether the next try does without a field for which this one was refused. */
  leavesOut?: (refusal: Refusal) => boolean
}

const transcription = z.object({ text: z.string() })

const log = createLogger('Agent')

/**
 * Asks the one server that the settings name. Servers differ in how they write the protocol, so this reads whatever is
 * clear. Nothing that a server says about an error is passed on or logged, because it may repeat the key.
 */
export class ModelServer {
  /** Whether the server's count of tokens has been looked at for a long question, as any with tools is. */
  private isCounted = false
  /** By model, the optional fields without which it has answered after a refusal. */
  private readonly refusedFields = new Map<string, ReadonlySet<string>>()

  constructor(private readonly settings: ModelSettings) {}

  /** A `Failure` that it throws is meant for the user. What fails after the first words cuts the reply off instead. */
  async ask(question: ModelQuestion, listening: Listening): Promise<ModelReply> {
    const silence = new Silence(listening.signal)
    try {
      const { response, bytes } = await this.sendQuestion(question, silence)
      const tools = question.tools?.names
      const hasPictures = picturesOf(question).length > 0
      const reply = await readReply(response, listening, { silence, key: this.settings.key, tools, hasPictures })
      if (tools) this.checkCount(reply, bytes)
      return reply
    } catch (error) {
      listening.signal.throwIfAborted()
      throw error instanceof Failure ? error : unavailable('can’t be reached, or breaks off. See KESTRUNE_MODEL_URL')
    } finally {
      silence.end()
    }
  }

  /** Returns what is said in a WAV file. The prompt has names that may be among it. */
  async transcribe(
    audio: Buffer<ArrayBuffer>,
    { prompt, signal }: { prompt: string; signal: AbortSignal },
  ): Promise<string> {
    const form = new FormData()
    form.set('file', new Blob([audio], { type: 'audio/wav' }), 'voice.wav')
    form.set('model', this.settings.voiceName!)
    form.set('response_format', 'json')
    if (prompt) form.set('prompt', prompt)
    try {
      const patience = AbortSignal.any([signal, AbortSignal.timeout(LONGEST_TRANSCRIPTION_MS)])
      const response = await this.send('audio/transcriptions', () => ({ body: form }), {
        signal: patience,
        patienceMs: LONGEST_TRANSCRIPTION_MS,
      })
      const reply = transcription.safeParse(parseJson(await readShort(response)))
      if (!reply.success) throw unavailable('writes no speech down. See KESTRUNE_MODEL_VOICE')
      return reply.data.text.trim()
    } catch (error) {
      signal.throwIfAborted()
      throw error instanceof Failure ? error : unavailable('can’t be reached, or breaks off. See KESTRUNE_MODEL_URL')
    }
  }

  /** Some servers cut what their model can't take in, and say nothing. The model then hasn't read the question. */
  private checkCount({ tokens }: ModelReply, bytes: number): void {
    if (!tokens || this.isCounted) return
    this.isCounted = true
    if (tokens.read * MAX_BYTES_PER_TOKEN >= bytes) return
    log.warn(
      `The language model has read only ${tokens.read} tokens of a longer question. Its server probably cuts it: start it with a context of ${NEEDED_TOKENS} tokens.`,
    )
  }

  private async sendQuestion(question: ModelQuestion, silence: Silence) {
    const { model, messages, tools, isThinking, mustAnswer } = question
    const { canThink } = this.settings
    const pictures = picturesOf(question)
    const fields = {
      model,
      messages: messages.map(toProtocol),
      ...(tools && mustAnswer && { tool_choice: 'none' }),
      ...(canThink && { reasoning_effort: isThinking ? 'high' : 'low' }),
      stream: true,
      stream_options: { include_usage: true },
    }
    const optionalFields = [...OPTIONAL_FIELDS.filter((name) => name in fields), ...messages.flatMap(ownFieldsOf)]
    const refused = new Set(this.refusedFields.get(model))
    let json = ''
    const write = (): Content => {
      json = JSON.stringify(fields, (name, value: unknown) => (refused.has(name) ? undefined : value))
      const body = writeWithPictures(tools ? `{"tools":${tools.json},${json.slice(1)}` : json, pictures)
      return { body, isJson: true, hasPictures: pictures.length > 0 }
    }
    const response = await this.send('chat/completions', write, {
      signal: silence.signal,
      patienceMs: LONGEST_SILENCE_MS,
      // A model that has just been loaded needs as long for its first word as any other.
      onRetry: () => silence.break(),
      leavesOut({ status, text }) {
        // "reasoning" also stands in "reasoning_effort".
        const words = new Set(UNKNOWN_FIELD.includes(status) ? text.match(/\w+/g) : [])
        const field = optionalFields.find((name) => !refused.has(name) && words.has(name))
        if (field) refused.add(field)
        return field !== undefined
      },
    })
    // Only an answer shows that leaving the fields out has helped. A refusal that names a field may also ask for it.
    this.refusedFields.set(model, new Set([...(this.refusedFields.get(model) ?? []), ...refused]))
    return { response, bytes: json.length + (tools?.json.length ?? 0) }
  }

  /** A busy server, or one whose model is still loading, is asked again until the time is over. */
  private async send(
    path: string,
    write: () => Content,
    { signal, patienceMs, onRetry, leavesOut }: Patience,
  ): Promise<Response> {
    const endMs = Date.now() + patienceMs
    let content = write()
    for (let tries = 0; ; tries++) {
      const response = await this.post(path, content, signal)
      if (response.ok) return response
      const refusal = await readRefusal(response)
      if (leavesOut?.(refusal)) {
        content = write()
        continue
      }
      const delayMs = retryDelayMs(refusal, tries)
      if (delayMs === undefined) throw failureOf(refusal, content)
      if (Date.now() + delayMs >= endMs) throw busy()
      await wait(delayMs, undefined, { signal })
      onRetry?.()
    }
  }

  private post(path: string, { body, isJson }: Content, signal: AbortSignal): Promise<Response> {
    const { url, key } = this.settings
    return fetch(new URL(`${url.pathname.replace(/\/+$/, '')}/${path}`, url), {
      method: 'POST',
      // The question was meant for this server, and for no other to which it may point.
      redirect: 'error',
      signal,
      headers: {
        ...(isJson && { 'Content-Type': 'application/json' }),
        ...(key && { Authorization: `Bearer ${key}` }),
      },
      body,
    })
  }
}

function picturesOf({ messages }: ModelQuestion): EncodedPicture[] {
  return messages.flatMap((message) => (message.role === 'user' && message.pictures) || [])
}

/** The names of what the model has given beside its text and its calls. Some servers refuse even that. */
function ownFieldsOf(message: ModelMessage): string[] {
  if (message.role !== 'assistant') return []
  return [message.thoughts, ...(message.calls ?? []).map(({ others }) => others)].flatMap((own) =>
    Object.keys(own ?? {}),
  )
}

function toProtocol(message: ModelMessage): object {
  if (message.role === 'user') return { role: 'user', content: contentOf(message) }
  if (message.role === 'tool') return { role: 'tool', tool_call_id: message.callId, content: message.content }
  if (message.role !== 'assistant' || !message.calls) return message
  const calls = message.calls.map(({ id, name, arguments: args, others }) => {
    // Some servers can't read their model's own words again when these are no JSON.
    const text = isPlainRecord(parseJson(args)) ? args : '{}'
    return { ...others, id, type: 'function', function: { name, arguments: text } }
  })
  return { ...message.thoughts, role: 'assistant', content: message.content, tool_calls: calls }
}

function contentOf({ content, pictures = [] }: Extract<ModelMessage, { role: 'user' }>): string | object[] {
  return pictures.length > 0 ? [{ type: 'text', text: content }, ...pictures.map(pictureToProtocol)] : content
}

/** Without a reason, the browser's own error would be made for nobody. */
const OVER = 'over'

/** Aborts with the turn, and when the server has given no sign of life for too long. */
class Silence {
  private readonly tooLong = new AbortController()
  private timer = this.startTimer()
  readonly signal: AbortSignal

  constructor(turn: AbortSignal) {
    this.signal = AbortSignal.any([turn, this.tooLong.signal])
  }

  break(): void {
    this.timer.refresh()
  }

  /** Nothing more is to come. */
  expectEnd(): void {
    clearTimeout(this.timer)
    this.timer = setTimeout(() => this.tooLong.abort(OVER), LONGEST_FAREWELL_MS)
  }

  /** Also ends a reply that nobody reads to its end. */
  end(): void {
    clearTimeout(this.timer)
    this.tooLong.abort(OVER)
  }

  private startTimer(): NodeJS.Timeout {
    return setTimeout(() => this.tooLong.abort(), LONGEST_SILENCE_MS)
  }
}

async function readShort(response: Response): Promise<string> {
  const pieces: Uint8Array[] = []
  let length = 0
  for await (const bytes of response.body ?? []) {
    pieces.push(bytes)
    length += bytes.length
    if (length > MAX_TRANSCRIPTION_BYTES) return ''
  }
  return Buffer.concat(pieces).toString()
}
