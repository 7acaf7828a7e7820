import { setTimeout as wait } from 'node:timers/promises'
import { z } from 'zod'
import { Failure } from '#local-services/operations/api/failures.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import type { ModelSettings } from './ModelSettings.ts'
import { ReplyText } from './ReplyText.ts'
import { pictureToProtocol, writeWithPictures, type EncodedPicture } from './pictures.ts'

/** A model on a small machine reads slowly before it writes its first word. */
const LONGEST_SILENCE_MS = 3 * MINUTE_MS
/** From a server's last event to the end of its answer. */
const LONGEST_FAREWELL_MS = 200
const LONGEST_RETRY_MS = 20 * SECOND_MS
/** Within the time that the page waits. */
const LONGEST_TRANSCRIPTION_MS = 40 * SECOND_MS
/** A minute of speech has some hundred words. */
const MAX_TRANSCRIPTION_BYTES = 2 ** 16
/** No honest piece of an answer is longer, and neither are a whole answer that comes in one, and all calls of a reply. */
const MAX_UNREAD_CHARACTERS = 2 ** 20
/** Small models sometimes repeat a call without end. A reply is complete with these. */
const MAX_CALLS_OF_REPLY = 50

/** With this, a server says that its answer is complete. */
const LAST_EVENT = '[DONE]'

export interface ToolCall {
  id: string
  name: string
  /** JSON, as the model wrote it. */
  arguments: string
}

export type ModelMessage =
  | { role: 'system'; content: string }
  | { role: 'user'; content: string; pictures?: readonly EncodedPicture[] }
  | { role: 'assistant'; content: string; calls?: ToolCall[] }
  | { role: 'tool'; content: string; callId: string }

export interface ModelQuestion {
  model: string
  messages: readonly ModelMessage[]
  /** The JSON of the list, in the protocol's form. It is long, and the same for every question. */
  tools?: string
  isThinking?: boolean
}

export interface ModelReply {
  text: string
  calls: ToolCall[]
  tokens?: { read: number; written: number }
  /** There would have been more: a limit of length was reached, an error came, or the connection broke. */
  isCutOff?: boolean
}

interface Content {
  body: Buffer<ArrayBuffer> | Blob | FormData
  isJson?: boolean
  hasPictures?: boolean
}

interface Listening {
  signal: AbortSignal
  /** Receives each piece of the text. It cuts the reply off by returning false. */
  onText?: (piece: string) => boolean | void
  /** The text so far was the model's reasoning. */
  onRestart?: () => void
}

const callPiece = z.object({
  index: z.number().nullish(),
  id: z.string().nullish(),
  function: z.object({ name: z.string().nullish(), arguments: z.string().nullish() }).nullish(),
})
const messagePiece = z.object({ content: z.string().nullish(), tool_calls: z.array(callPiece).nullish() }).nullish()
/** One event of a stream, or the whole answer of a server that doesn't stream. */
const replyPiece = z.object({
  error: z.unknown().optional(),
  choices: z
    .array(z.object({ delta: messagePiece, message: messagePiece, finish_reason: z.string().nullish() }))
    .nullish(),
  usage: z.object({ prompt_tokens: z.number(), completion_tokens: z.number() }).nullish().catch(undefined),
})

const transcription = z.object({ text: z.string() })

const log = createLogger('Agent')

/**
 * Asks the one server that the settings name. Servers differ in how they write the protocol, so this reads whatever is
 * clear. Nothing that a server says about an error is passed on or logged, because it may repeat the key.
 */
export class ModelServer {
  constructor(private readonly settings: ModelSettings) {}

  /** A `Failure` that it throws is meant for the user. What fails after the first words cuts the reply off instead. */
  async ask(question: ModelQuestion, listening: Listening): Promise<ModelReply> {
    const silence = new Silence(listening.signal)
    try {
      const response = await this.sendQuestion(question, silence.signal)
      return await readReply(response, listening, { silence, key: this.settings.key })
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
      const response = await this.send('audio/transcriptions', { body: form }, patience)
      const reply = transcription.safeParse(parseJson(await readShort(response)))
      if (!reply.success) throw unavailable('writes no speech down. See KESTRUNE_MODEL_VOICE')
      return reply.data.text.trim()
    } catch (error) {
      signal.throwIfAborted()
      throw error instanceof Failure ? error : unavailable('can’t be reached, or breaks off. See KESTRUNE_MODEL_URL')
    }
  }

  private sendQuestion(question: ModelQuestion, signal: AbortSignal): Promise<Response> {
    const { model, messages, tools, isThinking } = question
    const { canThink } = this.settings
    const pictures = picturesOf(question)
    const json = JSON.stringify({
      model,
      messages: messages.map(toProtocol),
      ...(canThink && { reasoning_effort: isThinking ? 'high' : 'low' }),
      stream: true,
      stream_options: { include_usage: true },
    })
    const body = writeWithPictures(tools ? `{"tools":${tools},${json.slice(1)}` : json, pictures)
    return this.send('chat/completions', { body, isJson: true, hasPictures: pictures.length > 0 }, signal)
  }

  private async send(path: string, content: Content, signal: AbortSignal): Promise<Response> {
    const response = await this.post(path, content, signal)
    if (response.ok) return response
    if (response.status !== 429) throw await failureOf(response, content)
    await response.body?.cancel()
    await wait(retryDelayMs(response), undefined, { signal })
    const second = await this.post(path, content, signal)
    if (second.ok) return second
    throw await failureOf(second, content)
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

function toProtocol(message: ModelMessage): object {
  if (message.role === 'user') return { role: 'user', content: contentOf(message) }
  if (message.role === 'tool') return { role: 'tool', tool_call_id: message.callId, content: message.content }
  if (message.role !== 'assistant' || !message.calls) return message
  const calls = message.calls.map(({ id, ...call }) => ({ id, type: 'function', function: call }))
  return { role: 'assistant', content: message.content, tool_calls: calls }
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

async function readReply(
  response: Response,
  { signal, onText, onRestart }: Listening,
  { silence, key }: { silence: Silence; key: string | undefined },
): Promise<ModelReply> {
  const reply: ModelReply = { text: '', calls: [] }
  const calls = new Map<number, ToolCall>()
  const text = new ReplyText(key)
  const pass = (part: string) => {
    reply.text += part
    return part === '' || onText?.(part) !== false
  }
  let isBegun = false
  let isFinished = false
  let isTooLong = false
  let isHeldBack = false
  let callCharacters = 0
  try {
    for await (const data of readPieces(response, silence)) {
      if (data === LAST_EVENT) {
        isFinished = true
        continue
      }
      const piece = readJson(data)
      if (piece.error) throw unavailable('broke an answer off with an error')
      const { prompt_tokens: read, completion_tokens: written } = piece.usage ?? {}
      if (read !== undefined && written !== undefined) reply.tokens = { read, written }
      const [choice] = piece.choices ?? []
      if (!choice) continue
      isBegun = true
      // A whole message comes from a server that doesn't stream.
      isFinished ||= Boolean(choice.finish_reason ?? choice.message)
      isTooLong ||= choice.finish_reason === 'length'
      isHeldBack = choice.finish_reason === 'content_filter'
      if (isHeldBack) break
      const { content, tool_calls: callPieces } = choice.delta ?? choice.message ?? {}
      for (const call of callPieces ?? []) {
        addCallPiece(calls, call)
        callCharacters += call.function?.arguments?.length ?? 0
      }
      if (callCharacters > MAX_UNREAD_CHARACTERS) throw unavailable('writes a call without end')
      if (calls.size > MAX_CALLS_OF_REPLY) {
        isFinished = true
        break
      }
      if (!content) continue
      const { text: part, restarts } = text.add(content)
      if (restarts) {
        reply.text = ''
        onRestart?.()
      }
      if (!pass(part)) return { ...reply, isCutOff: true }
    }
  } catch (error) {
    signal.throwIfAborted()
    pass(text.end())
    if (!reply.text.trim()) throw error
    if (!(error instanceof Failure)) log.warn('The language model’s server broke off in the middle of an answer.')
    // The last call may lack its end.
    if (!isFinished) return { ...reply, isCutOff: true }
  }
  if (isHeldBack) throw new Failure('CHART_AGENT_RETRY_NEW_KEY', { reason: 'content_filtered' })
  if (!isBegun) throw unavailable('doesn’t answer in the chat-completions protocol. See KESTRUNE_MODEL_URL')
  pass(text.end())
  return {
    ...reply,
    calls: [...calls.values()].slice(0, MAX_CALLS_OF_REPLY),
    ...((isTooLong || !isFinished) && { isCutOff: true }),
  }
}

/** A call comes in pieces that share its index. Where that is missing, a new id or name begins the next call. */
function addCallPiece(calls: Map<number, ToolCall>, { index, id, function: part }: z.output<typeof callPiece>): void {
  const last = calls.size - 1
  const isNext = Boolean(part?.name) && (!id || id !== calls.get(last)?.id)
  // Some servers count the text before the calls as the first of them.
  const position = index ?? (isNext ? last + 1 : last)
  const known = calls.get(position)
  if (known) known.arguments += part?.arguments ?? ''
  else if (part?.name) {
    const name = plainToolName(part.name)
    calls.set(position, { id: id || `call-${calls.size + 1}`, name, arguments: part.arguments ?? '' })
  }
}

/**
 * Without the name of a space, as in "functions.calculate_summary". The name goes back to the server, and some refuse one
 * with signs that no tool has.
 */
function plainToolName(name: string): string {
  return name.split(/[.:/]/).at(-1)!.replaceAll(/[^\w-]/g, '_') || 'unnamed'
}

/** The data of each event up to the last, or the one text of a server that doesn't stream. */
async function* readPieces(response: Response, silence: Silence): AsyncGenerator<string> {
  let rest = ''
  let isOver = false
  const decoder = new TextDecoder()
  try {
    for await (const bytes of response.body ?? []) {
      // An answer that is read to its end leaves its connection to the next question.
      if (isOver) continue
      silence.break()
      const { frames, rest: unread } = consumeSseBlocks(rest + decoder.decode(bytes, { stream: true }))
      for (const { data } of frames) {
        if (data) yield data
        if (data === LAST_EVENT) {
          isOver = true
          silence.expectEnd()
          break
        }
      }
      if (unread.length > MAX_UNREAD_CHARACTERS) throw unavailable('sends pieces that are too long')
      rest = unread
    }
  } catch (error) {
    if (!isOver) throw error
  }
  if (isOver) return
  const isJson = /^\s*\{/.test(rest)
  if (isJson) yield rest
  else
    yield* consumeSseBlocks(`${rest}\n\n`)
      .frames.map(({ data }) => data)
      .filter(Boolean)
}

function readJson(text: string): z.output<typeof replyPiece> {
  try {
    return replyPiece.parse(JSON.parse(text))
  } catch {
    throw unavailable('sends what is not in the chat-completions protocol. See KESTRUNE_MODEL_URL')
  }
}

function retryDelayMs(response: Response): number {
  const seconds = Number(response.headers.get('Retry-After') ?? 1)
  return Math.min(Number.isFinite(seconds) ? seconds * SECOND_MS : LONGEST_RETRY_MS, LONGEST_RETRY_MS)
}

/**
 * How servers put it that a question is longer than the model's memory. "Context" alone can also be where a fault lies,
 * as in "Invalid schema: In context=…".
 */
const TOO_LONG =
  /context[ _-]?(?:length|size|window|limit|overflow)|too long|too large|maximum.{0,20}(?:length|tokens)|token limit/i
/** How they put it that a model has no eyes. */
const NO_PICTURES = /image|vision|multi-?modal|content.{0,20}(?:must be a string|type)/i
const SETTING_OF_STATUS: Record<number, string> = {
  401: 'KESTRUNE_MODEL_KEY',
  403: 'KESTRUNE_MODEL_KEY',
  404: 'KESTRUNE_MODEL_URL and KESTRUNE_MODEL_NAME',
}

async function failureOf(response: Response, { hasPictures }: Content): Promise<Failure> {
  const { status } = response
  const text = [400, 404, 413, 415, 422, 500].includes(status) ? await readBeginning(response) : ''
  if (hasPictures && NO_PICTURES.test(text)) return new Failure('CHART_AGENT_IMAGE_UNSUPPORTED')
  if (status === 413 || TOO_LONG.test(text)) return new Failure('CHART_AGENT_MODEL_INPUT_BUDGET')
  const setting = SETTING_OF_STATUS[status]
  return unavailable(`refuses with status ${status}${setting ? `. See ${setting}` : ''}`)
}

async function readBeginning(response: Response): Promise<string> {
  for await (const bytes of response.body ?? []) return new TextDecoder().decode(bytes.subarray(0, 4096))
  return ''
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

function unavailable(what: string): Failure {
  log.warn(`The language model's server ${what}.`)
  return new Failure('CHART_AGENT_MODEL_UNAVAILABLE')
}
