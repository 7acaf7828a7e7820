// Reads the reply of a language model's server, in each of the forms that servers write.
import { z } from 'zod'
import { Failure } from '#local-services/operations/api/failures.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { consumeSseBlocks } from '#packages/core/wire/consumeSseBlocks.ts'
import type { ModelReply, ToolCall } from './ModelServer.ts'
import { failureOfError, unavailable } from './refusals.ts'
import { plainToolName, ReplyText } from './ReplyText.ts'

/** No honest piece of an answer is longer, and neither are a whole answer that comes in one, and all calls of a reply. */
const MAX_UNREAD_CHARACTERS = 2 ** 20
/** Small models sometimes repeat a call without end. A reply is complete with these. */
const MAX_CALLS_OF_REPLY = 50
/** With this, a server says that its answer is complete. */
const LAST_EVENT = '[DONE]'
/** Fields of a message in which models keep their reasoning. */
const THOUGHTS = /^(?:reasoning|thinking|extra_content)/

const callPiece = z.looseObject({
  index: z.number().nullish(),
  id: z.string().nullish(),
  function: z
    .object({
      name: z.string().nullish(),
      arguments: z.union([z.string(), z.record(z.string(), z.unknown())]).nullish(),
    })
    .nullish(),
})
const messagePiece = z
  .looseObject({
    content: z.union([z.string(), z.array(z.unknown())]).nullish(),
    refusal: z.string().nullish(),
    tool_calls: z.array(callPiece).nullish(),
  })
  .nullish()
/** One event of a stream, or the whole answer of a server that doesn't stream. */
const replyPiece = z.object({
  error: z.unknown().optional(),
  choices: z
    .array(z.object({ delta: messagePiece, message: messagePiece, finish_reason: z.string().nullish() }))
    .nullish(),
  usage: z.object({ prompt_tokens: z.number(), completion_tokens: z.number() }).nullish().catch(undefined),
})
type CallPiece = z.output<typeof callPiece>

const log = createLogger('Agent')

export interface Listening {
  signal: AbortSignal
  /** Receives each piece of the text. It cuts the reply off by returning false. */
  onText?: (piece: string) => boolean | void
  /** The text so far was the model's reasoning. */
  onRestart?: () => void
}

interface Reading {
  /** Is told of every sign of life, and when no more is to come. */
  silence: { break(): void; expectEnd(): void }
  key: string | undefined
  /** The tools that the model may call. */
  tools: ReadonlySet<string> | undefined
  hasPictures: boolean
}

export async function readReply(
  response: Response,
  { signal, onText, onRestart }: Listening,
  { silence, key, tools, hasPictures }: Reading,
): Promise<ModelReply> {
  const reply: ModelReply = { text: '', calls: [], thoughts: {} }
  const calls = new ReplyCalls()
  const text = new ReplyText({ secret: key, tools })
  const pass = (part: string) => {
    reply.text += part
    return part === '' || onText?.(part) !== false
  }
  let isBegun = false
  let isFinished = false
  let isTooLong = false
  let isHeldBack = false
  try {
    for await (const data of readPieces(response, silence)) {
      if (data === LAST_EVENT) {
        isFinished = true
        continue
      }
      const piece = readJson(data)
      if (piece.error) throw failureOfError(piece.error, { hasPictures })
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
      const message = choice.delta ?? choice.message ?? {}
      addThoughts(reply.thoughts, message)
      for (const call of message.tool_calls ?? []) calls.add(call, { isWhole: !choice.delta })
      if (calls.characters > MAX_UNREAD_CHARACTERS) throw unavailable('writes a call without end')
      if (calls.list.length > MAX_CALLS_OF_REPLY) {
        isFinished = true
        break
      }
      const content = textOf(message.content) + (message.refusal ?? '')
      if (!content) continue
      const { text: part, restarts } = text.add(content)
      if (restarts) {
        reply.text = ''
        onRestart?.()
      }
      if (!pass(part)) return { ...reply, isStopped: true }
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
  const written = text.calls.map((call): ToolCall => ({ id: '', ...call }))
  return {
    ...reply,
    calls: [...calls.list, ...written].slice(0, MAX_CALLS_OF_REPLY),
    ...((isTooLong || !isFinished) && { isCutOff: true }),
  }
}

/** Some servers send a text as a list of parts, of which those with reasoning are no answer. */
function textOf(content: string | unknown[] | null | undefined): string {
  if (!Array.isArray(content)) return content ?? ''
  return content
    .map((part) => {
      if (!isPlainRecord(part)) return typeof part === 'string' ? part : ''
      const { type = 'text', text } = part
      return String(type).endsWith('text') && typeof text === 'string' ? text : ''
    })
    .join('')
}

/** Texts and lists come in pieces. */
function addThoughts(thoughts: Record<string, unknown>, message: Record<string, unknown>): void {
  for (const [field, piece] of Object.entries(message)) {
    if (!THOUGHTS.test(field) || piece === null || piece === undefined) continue
    const known = thoughts[field]
    if (typeof known === 'string' && typeof piece === 'string') thoughts[field] = known + piece
    else if (Array.isArray(known) && Array.isArray(piece)) known.push(...(piece as unknown[]))
    else thoughts[field] = piece
  }
}

/** The calls of a reply, put together from their pieces. */
class ReplyCalls {
  readonly list: ToolCall[] = []
  /** All arguments together. */
  characters = 0
  /** The call to which the next piece of an index belongs. Some servers give none, or one to several calls. */
  private readonly latest = new Map<number | undefined, ToolCall>()

  add({ index, id, function: part, type: _type, ...others }: CallPiece, { isWhole }: { isWhole: boolean }): void {
    const given = part?.arguments ?? ''
    const args = typeof given === 'string' ? given : JSON.stringify(given)
    this.characters += args.length
    const known = this.latest.get(index ?? undefined)
    if (known && !(part?.name && (isWhole || beginsNext(known, { index, id, args })))) {
      // Some gateways begin with an empty record, and send the arguments behind it.
      known.arguments = known.arguments === '{}' && args.trim() ? args : known.arguments + args
      Object.assign((known.others ??= {}), others)
    } else if (part?.name) {
      const call = { id: id ?? '', name: plainToolName(part.name), arguments: args, others }
      this.latest.set(index ?? undefined, call)
      this.list.push(call)
    }
  }
}

/** Whether a piece with a name belongs to another call than the latest one of its index. */
function beginsNext(known: ToolCall, { index, id, args }: Pick<CallPiece, 'index' | 'id'> & { args: string }): boolean {
  if (id && id !== known.id) return true
  const isComplete = parseJson(known.arguments) !== undefined
  return id ? isComplete && args.trim() !== '' : isComplete || typeof index !== 'number'
}

/** The data of each event up to the last, or the one text of a server that doesn't stream. */
async function* readPieces(response: Response, silence: Reading['silence']): AsyncGenerator<string> {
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
