import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'

const CHANNEL = '<|channel|>'
const TOOL_CALLS = '[TOOL_CALLS]'
/** How models mark the reasoning that they write into their text. The last form goes on with the answer at its end. */
const THOUGHTS: readonly (readonly [start: string, end: string])[] = [
  ['<think>', '</think>'],
  ['<thinking>', '</thinking>'],
  ['<thought>', '</thought>'],
  ['[THINK]', '[/THINK]'],
  [`${CHANNEL}analysis<|message|>`, `${CHANNEL}final<|message|>`],
]
/** What stands around a call where a server doesn't know the form of its model's calls. */
const CALLS: readonly (readonly [start: string, end: string])[] = [
  ['<tool_call>', '</tool_call>'],
  ['<function=', '</function>'],
  [`${CHANNEL}commentary to=`, '<|call|>'],
  // Such a call ends where the next one begins.
  [TOOL_CALLS, TOOL_CALLS],
]
/** Some announce calls with these, or say that they have finished. */
const SIGNALS = [
  '<|python_tag|>',
  '</tool_call>',
  '<|start|>assistant',
  `${CHANNEL}commentary<|message|>`,
  '<|end|>',
  '<|return|>',
  '<|im_end|>',
  '<|eot_id|>',
  '<|eom_id|>',
]
const MARKS = [...THOUGHTS.flat(), ...CALLS.map(([start]) => start), ...SIGNALS]
const MARK = new RegExp(MARKS.map((mark) => mark.replaceAll(/[|[\]]/g, String.raw`\$&`)).join('|'))
/** A call may also come as bare JSON, when the reply has nothing else. */
const JSON_STARTS = ['', '```json\n', '```\n'].flatMap((fence) => [`${fence}{`, `${fence}[{`])
const JSON_IN_FENCE = /^\s*(?:```(?:json)?\s*)?(\[?\{[^]*\}\]?)\s*(?:```)?\s*$/
/** Inside an object, a comma stands there, and a text has no line break. */
const BETWEEN_CALLS = /(?<=\})\s*\n\s*(?=\{)/
/** `<parameter=bars>5</parameter>` or `<arg_key>bars</arg_key><arg_value>5</arg_value>` */
const TAGGED_ARGUMENT =
  /<(?:parameter=([^<>]+)>|arg_key>([^<>]+)<\/arg_key>\s*<arg_value>)\n?([^]*?)\n?<\/(?:parameter|arg_value)>/g
/** Of characters. While a text may be such JSON, each piece is looked through together with all before it. */
const LONGEST_JSON = 2 ** 14
const LONGEST_CALL = 2 ** 18
/** A shorter key would be found in ordinary words. */
const SHORTEST_SECRET = 8
const STAND_IN = '***'

interface Passing {
  text: string
  /** What was passed on before was no part of the answer. */
  restarts?: boolean
}

/** A call as it stands in a text. */
export interface WrittenCall {
  name: string
  /** JSON. */
  arguments: string
}

interface ReplyTextOptions {
  /** Must not be passed on. */
  secret?: string | undefined
  /** The names of the tools that the model may call. */
  tools?: ReadonlySet<string> | undefined
}

/**
 * What of a model's reply is its answer, piece by piece. Some models write their reasoning and their calls into it, and some
 * gateways answer with an error that repeats the key. None of that is passed on.
 */
export class ReplyText {
  /** The calls that the text has held so far. */
  readonly calls: WrittenCall[] = []
  private held = ''
  /** What ends the part that is no text: reasoning, or a call. */
  private awaited: string | undefined
  /** Up to here, `held` has been looked through for it. */
  private searched = 0
  /** Blanks before the answer's first word are left out. */
  private hasWords = false
  private readonly secret: string
  private readonly tools: ReadonlySet<string>

  constructor({ secret = '', tools = new Set() }: ReplyTextOptions = {}) {
    this.secret = secret.length >= SHORTEST_SECRET ? secret : ''
    this.tools = tools
  }

  add(piece: string): Passing {
    this.held += piece
    if (this.secret) this.held = this.held.replaceAll(this.secret, STAND_IN)
    let [text, restarts] = ['', false]
    while (this.awaited === undefined || this.skip(this.awaited)) {
      const found = MARK.exec(this.held)
      if (!found) break
      const [mark] = found
      const before = this.held.slice(0, found.index)
      if (SIGNALS.includes(mark) && this.mayBeCall(before)) {
        this.held = before + this.held.slice(found.index + mark.length)
        continue
      }
      text += this.take(found.index)
      this.held = this.held.slice(mark.length)
      const [start, end] = [...THOUGHTS, ...CALLS].find((pair) => pair.includes(mark)) ?? []
      // A call may follow on these thoughts as well as the answer.
      if (mark === start) this.awaited = mark.startsWith(CHANNEL) && !isCallEnd(end) ? CHANNEL : end
      else if (mark === end && !isCallEnd(mark)) {
        // Only the end of the reasoning is marked.
        text = ''
        restarts = true
        this.hasWords = false
      }
    }
    if (this.awaited === undefined && !this.mayBeCall()) text += this.take(this.held.length - this.openLength())
    return { text, ...(restarts && { restarts }) }
  }

  end(): string {
    const { held, awaited } = this
    this.held = ''
    // The last mark of a call is often missing.
    if (isCallEnd(awaited)) this.readCalls(held)
    if (awaited !== undefined || (this.mayBeCall(held) && this.readBareCalls(held))) return ''
    this.held = held
    return this.take(held.length)
  }

  /** Passes over what isn't text. Returns false while its end is still to come. */
  private skip(end: string): boolean {
    const index = this.held.indexOf(end, this.searched)
    this.searched = 0
    if (index >= 0) {
      if (isCallEnd(end)) this.readCalls(this.held.slice(0, index))
      const beginsNext = end === CHANNEL || end === TOOL_CALLS
      this.held = this.held.slice(beginsNext ? index : index + end.length)
      this.awaited = undefined
      return true
    }
    // Thoughts can be long, and nobody needs them.
    if (!isCallEnd(end) || this.held.length > LONGEST_CALL) this.held = this.held.slice(1 - end.length)
    else this.searched = Math.max(0, this.held.length - end.length)
    return false
  }

  private take(length: number): string {
    const text = this.held.slice(0, length)
    this.held = this.held.slice(length)
    const answer = this.hasWords ? text : text.trimStart()
    this.hasWords ||= answer !== ''
    return answer
  }

  /** How much of the end may still become a mark or the key. */
  private openLength(): number {
    return Math.max(...[...MARKS, this.secret].map((wanted) => overlap(this.held, wanted)))
  }

  /** Whether nothing has come but the beginning of what may be a call. */
  private mayBeCall(held = this.held): boolean {
    const beginning = held.trimStart()
    const isPossible = this.tools.size > 0 && !this.hasWords && beginning !== '' && held.length <= LONGEST_JSON
    return isPossible && JSON_STARTS.some((start) => start.startsWith(beginning) || beginning.startsWith(start))
  }

  private readBareCalls(text: string): boolean {
    const count = this.calls.length
    const written = JSON_IN_FENCE.exec(text)?.[1] ?? ''
    if (!written.split(BETWEEN_CALLS).every((call) => this.readCalls(call))) this.calls.length = count
    return this.calls.length > count
  }

  /** Between marks, the name need not be right: the model then learns which tools there are. */
  private readCalls(text: string): boolean {
    const isMarked = this.awaited !== undefined
    return callsIn(parseJson(text.trim()) ?? (isMarked ? taggedCall(text) : undefined)).every((call) => {
      if (!isPlainRecord(call) || typeof call['name'] !== 'string') return false
      const name = plainToolName(call['name'])
      const { arguments: args = call['parameters'] ?? {} } = call
      if (!isMarked && !this.tools.has(name)) return false
      this.calls.push({ name, arguments: typeof args === 'string' ? args : JSON.stringify(args) })
      return true
    })
  }
}

function isCallEnd(mark: string | undefined): boolean {
  return CALLS.some(([, end]) => end === mark)
}

/** Some models write the name of the tool, and then its arguments as JSON, perhaps behind "[ARGS]", or each between tags. */
function taggedCall(text: string): object | undefined {
  const [, name] = /^\s*(?:<function=)?([\w.:/-]+)/.exec(text) ?? []
  const tagged = [...text.matchAll(TAGGED_ARGUMENT)].map(([, key, other = '', value]) => [(key ?? other).trim(), value])
  const json = tagged.length > 0 ? undefined : parseJson(/\{[^]*\}/.exec(text)?.[0] ?? '')
  return name ? { name, arguments: json ?? Object.fromEntries(tagged) } : undefined
}

/** Models write one call or a list, and some wrap them as the protocol does. */
function callsIn(written: unknown): unknown[] {
  const calls = (isPlainRecord(written) && written['tool_calls']) || written
  const list: unknown[] = Array.isArray(calls) ? calls : [calls]
  return list.map((call) => (isPlainRecord(call) && call['function']) || call)
}

/**
 * Without the name of a space, as in "functions.calculate_summary". The name goes back to the server, and some refuse one
 * with signs that no tool has.
 */
export function plainToolName(name: string): string {
  return (
    name
      .split(/[.:/]/)
      .at(-1)!
      .replaceAll(/[^\w-]/g, '_') || 'unnamed'
  )
}

/** How much of the end of a text is the beginning of another one. */
function overlap(text: string, wanted: string): number {
  let length = Math.min(text.length, Math.max(0, wanted.length - 1))
  while (length > 0 && !text.endsWith(wanted.slice(0, length))) length--
  return length
}
