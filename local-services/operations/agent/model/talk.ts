import { Failure } from '#local-services/operations/api/failures.ts'
import type { EarlierExchange } from './earlierTalk.ts'
import type { ModelMessage, ToolCall } from './server/ModelServer.ts'
import { NEEDED_TOKENS } from './server/ModelSettings.ts'
import type { EncodedPicture } from './server/pictures.ts'

/** A token is counted as three bytes, which no language exceeds. */
export const MAX_INPUT_BYTES = NEEDED_TOKENS * 3
/** A picture takes up some 2,000 tokens, however large its file is. */
const PICTURE_BYTES = 2000 * 3
const MAX_RESULT_BYTES = 12_000
/** What a message has besides its text. */
const MESSAGE_BYTES = 50
/** Still tells the most of a result. */
const SHORT_RESULT_BYTES = 3000
const MIN_RESULT_BYTES = 500
/** The names of the columns, and the line below them. */
const TABLE_HEAD_LINES = 2
/** Tried one after the other, until a result fits: how many items of a list or rows stay, and how many characters of a text. */
const CUTS = [
  [400, 12_000],
  [200, 8000],
  [100, 4000],
  [50, 2000],
  [25, 1000],
  [12, 500],
  [6, 250],
  [3, 250],
  [1, 250],
] as const

interface Round {
  /** What the model wrote beside its calls. */
  text: string
  /** Some servers refuse the results of calls without the reasoning that came before them. */
  thoughts: Record<string, unknown>
  calls: readonly ToolCall[]
  /** What each call has returned. */
  results: readonly ReadResult[]
}

/** A result, and the text of it that a model reads while there is room. */
export interface ReadResult {
  record: unknown
  text: string
}

export function readResult(record: unknown): ReadResult {
  return { record, text: fitRecord(record, MAX_RESULT_BYTES) }
}

/** All that a model is told in one turn. */
export interface Talk {
  rules: string
  /** The conversation so far, the oldest first. What the model could not take in is gone from it. */
  earlier: readonly EarlierExchange[]
  question: string
  /** What was read before the model is asked, each with the name of its tool. */
  found: readonly { name: string; result: ReadResult }[]
  /** Those that came with the question. */
  pictures: readonly EncodedPicture[]
  rounds: Round[]
}

/** Stands below the last result when no further call is possible. */
const ANSWER_NOW = 'No more calls are possible. Answer the question now, with what you have read.'

interface Writing {
  resultBytes: number
  keepsThoughts: boolean
  mustAnswer: boolean
}

/**
 * Writes a talk for the model, within what it can take in: the oldest turns go first, then rows of long results. The
 * model's own reasoning goes before too little is left of these, and makes room for them again. `besides` are the bytes of
 * what is sent along.
 */
export function composeMessages(talk: Talk, besides: number, { mustAnswer = false } = {}): ModelMessage[] {
  const writing: Writing = { resultBytes: MAX_RESULT_BYTES, keepsThoughts: true, mustAnswer }
  for (;;) {
    const messages = write(talk, writing)
    const bytes = messages.reduce((sum, message) => sum + bytesOf(message), besides)
    if (bytes + talk.pictures.length * PICTURE_BYTES <= MAX_INPUT_BYTES) return messages
    // "And yesterday?" is about the last exchange, so long results are cut before that goes.
    const hasResults = talk.rounds.length + talk.found.length > 0
    const hasLongResults = hasResults && writing.resultBytes > SHORT_RESULT_BYTES
    const hasThoughts = writing.keepsThoughts && talk.rounds.some(({ thoughts }) => Object.keys(thoughts).length > 0)
    if (talk.earlier.length > (hasLongResults || hasThoughts ? 1 : 0)) talk.earlier = talk.earlier.slice(1)
    else if (hasThoughts && !hasLongResults)
      Object.assign(writing, { keepsThoughts: false, resultBytes: MAX_RESULT_BYTES })
    else if (hasResults && writing.resultBytes > MIN_RESULT_BYTES) writing.resultBytes /= 2
    else throw new Failure('CHART_AGENT_MODEL_INPUT_BUDGET')
  }
}

/** Without its pictures. */
export function bytesOf(message: ModelMessage): number {
  const { calls, thoughts } = message.role === 'assistant' ? message : {}
  const besides = calls ? Buffer.byteLength(JSON.stringify([calls, thoughts])) : 0
  return Buffer.byteLength(message.content) + besides + MESSAGE_BYTES
}

function write({ rules, earlier, question, found, pictures, rounds }: Talk, writing: Writing): ModelMessage[] {
  const { resultBytes, keepsThoughts, mustAnswer } = writing
  const messages: ModelMessage[] = []
  /** Some servers refuse an empty answer. What came of its question stands before the next one, like all earlier changes. */
  let before: string[] = []
  for (const exchange of earlier) {
    const asked = [...before, exchange.question]
    before = exchange.changes ? [exchange.changes] : []
    if (exchange.answer) {
      messages.push({ role: 'user', content: asked.join('\n\n') }, { role: 'assistant', content: exchange.answer })
    } else before = [...asked, ...before]
  }
  const results = found.map(({ name, result }) => `(The result of ${name}:)\n${fitResult(result, resultBytes)}`)
  return [
    { role: 'system', content: rules },
    ...messages,
    { role: 'user', content: [...before, question, ...results].join('\n\n'), pictures },
    ...rounds.flatMap(({ text, thoughts, calls, results: read }, round): ModelMessage[] => [
      { role: 'assistant', content: text, calls, thoughts: keepsThoughts ? thoughts : withoutWords(thoughts) },
      ...calls.map(({ id }, index): ModelMessage => {
        const content = fitResult(read[index]!, resultBytes)
        const isLast = round === rounds.length - 1 && index === calls.length - 1
        return { role: 'tool', callId: id, content: isLast && mustAnswer ? `${content}\n\n${ANSWER_NOW}` : content }
      }),
    ]),
  ]
}

function withoutWords(thoughts: Record<string, unknown>): Record<string, unknown> {
  return Object.fromEntries(
    Object.entries(thoughts).flatMap(([field, value]) => (typeof value === 'string' ? [[field, '']] : [])),
  )
}

function fitResult({ record, text }: ReadResult, maxBytes: number): string {
  return maxBytes < MAX_RESULT_BYTES ? fitRecord(record, maxBytes) : text
}

function fitRecord(record: unknown, maxBytes: number): string {
  return typeof record === 'string' ? fitText(record, maxBytes) : fitJson(record, maxBytes)
}

/** A text with its long tables and lines cut until it fits. Rows stay whole, and each cut says how much is missing. */
function fitText(text: string, maxBytes: number): string {
  if (Buffer.byteLength(text) <= maxBytes) return text
  let shortest = text
  for (const [rows, characters] of CUTS) {
    shortest = cutTables(text, rows, characters)
    if (Buffer.byteLength(shortest) <= maxBytes) return shortest
  }
  const end = '\n(The rest is left out)'
  const start = Buffer.from(shortest)
    .subarray(0, maxBytes - end.length)
    .toString()
  return start.slice(0, start.lastIndexOf('\n')) + end
}

function cutTables(text: string, maxRows: number, characters: number): string {
  const kept: string[] = []
  let [row, leftOut] = [0, 0]
  for (const line of [...text.split('\n'), '']) {
    const isRow = line.trimStart().startsWith('|')
    row = isRow ? row + 1 : 0
    if (row > TABLE_HEAD_LINES + maxRows) leftOut++
    else {
      if (leftOut > 0) kept.push(`(${leftOut} more rows are left out)`)
      leftOut = 0
      kept.push(isRow ? line : (cut(line, maxRows, characters) as string))
    }
  }
  return kept.join('\n').trimEnd()
}

/** The JSON of a record, with its long lists and texts cut until it fits. Each cut says how much is missing. */
function fitJson(record: unknown, maxBytes: number): string {
  const whole = JSON.stringify(record) ?? 'null'
  if (Buffer.byteLength(whole) <= maxBytes) return whole
  for (const [items, characters] of CUTS) {
    const json = JSON.stringify(record, (_, part: unknown) => cut(part, items, characters)) ?? 'null'
    if (Buffer.byteLength(json) <= maxBytes) return json
  }
  return JSON.stringify({ error: 'The result is too long to be read.' })
}

function cut(part: unknown, items: number, characters: number): unknown {
  if (Array.isArray(part) && part.length > items) {
    return [...part.slice(0, items), `(${part.length - items} more are left out)`]
  }
  if (typeof part !== 'string' || part.length <= characters) return part
  return `${part.slice(0, characters)} (${part.length - characters} more characters are left out)`
}
