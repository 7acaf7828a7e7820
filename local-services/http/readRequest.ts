// Each reader returns a checked value, or refuses the request with 400, naming the field and its limit.
import type { Context } from 'hono'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { InvalidField } from './Refusal.ts'
import { Turns } from './turns.ts'

export type Query = Record<string, string | undefined>
export type Body = Record<string, unknown>

/** Enough for any id, name or address. A field that needs more says so. */
const MAX_TEXT_LENGTH = 256
/** `JSON.stringify` and every other recursive walk overflow the stack on a few thousand levels. */
const MAX_JSON_DEPTH = 64
/** Parsing takes its time for values, far more than for bytes. This many take 50 ms at worst, as keys of one record. */
const MAX_JSON_VALUES = 50_000
const LONG_BODY_LENGTH = 2 ** 14

const codeOf = (character: string) => character.charCodeAt(0)
const QUOTE = codeOf('"')
const BACKSLASH = codeOf('\\')
const COMMA = codeOf(',')
const LIST_START = codeOf('[')
const LIST_END = codeOf(']')
const RECORD_START = codeOf('{')
const RECORD_END = codeOf('}')

export async function readBody(context: Context): Promise<Body> {
  return parseBody(context, await context.req.text())
}

/** For a long text, the check, the parsing and what the caller does next each get a turn, so that they never add up. */
export async function parseBody(context: Context, text: string, maxValues = MAX_JSON_VALUES): Promise<Body> {
  const ownTurn = () => (text.length > LONG_BODY_LENGTH ? Turns.of(context).next() : undefined)
  await ownTurn()
  checkJsonSize(text, maxValues)
  await ownTurn()
  const body = readRecord('The body', parseJson(text))
  await ownTurn()
  return body
}

/** Returns undefined without an "Authorization" header, and the empty text for a header that holds no bearer token. */
export function readBearer(context: Context): string | undefined {
  const header = context.req.header('Authorization')
  return header === undefined ? undefined : (/^Bearer +(\S+)$/i.exec(header)?.[1] ?? '')
}

export function readRecord(name: string, value: unknown): Body {
  if (!isPlainRecord(value)) throw new InvalidField(name, 'must be a JSON object')
  return value
}

export function readEntries(name: string, value: unknown, maxLength: number): [string, unknown][] {
  const record = readRecord(name, value)
  if (Object.keys(record).length > maxLength) throw new InvalidField(name, `may hold ${maxLength} keys at most`)
  return Object.entries(record)
}

export function readText(name: string, value: unknown, maxLength = MAX_TEXT_LENGTH): string {
  if (typeof value !== 'string') throw new InvalidField(name, 'must be a text')
  if (value.length > maxLength) throw new InvalidField(name, `may have ${maxLength} characters at most`)
  return value
}

export function readList(name: string, value: unknown, maxLength = Infinity): unknown[] {
  if (!Array.isArray(value)) throw new InvalidField(name, 'must be a list')
  if (value.length > maxLength) throw new InvalidField(name, `may hold ${maxLength} items at most`)
  return value
}

/** Reads a list of texts and drops duplicates. */
export function readTexts(name: string, value: unknown, maxLength?: number): string[] {
  return [...new Set(readList(name, value, maxLength).map((item) => readText(`Each item of ${name}`, item)))]
}

/** From a number or its digits; undefined when it is not given. */
export function readWhole(name: string, value: unknown, min = 0, max = Number.MAX_SAFE_INTEGER): number | undefined {
  if (value === undefined) return undefined
  const number = typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value
  if (typeof number === 'number' && Number.isInteger(number) && number >= min && number <= max) return number
  throw new InvalidField(name, `must be a whole number from ${min} to ${max}`)
}

export function readFlag(name: string, value: unknown): boolean {
  if (typeof value !== 'boolean') throw new InvalidField(name, 'must be true or false')
  return value
}

export function readChoice<Choice extends string>(name: string, value: unknown, choices: readonly Choice[]): Choice {
  const choice = choices.find((candidate) => candidate === value)
  if (!choice) throw new InvalidField(name, `must be one of ${choices.join(', ')}`)
  return choice
}

/** Counts the brackets and commas outside of strings, which is much cheaper than building the values. */
export function checkJsonSize(text: string, maxValues: number): void {
  let depth = 0
  let values = 0
  let isInString = false
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index)
    if (code === QUOTE) isInString = !isInString
    else if (isInString) index += code === BACKSLASH ? 1 : 0
    else if (code === COMMA) values++
    else if (code === LIST_END || code === RECORD_END) depth--
    else if (code === LIST_START || code === RECORD_START) {
      values++
      if (++depth > MAX_JSON_DEPTH) throw new InvalidField('The body', `may be ${MAX_JSON_DEPTH} levels deep at most`)
    }
  }
  if (values > maxValues) throw new InvalidField('The body', `may hold ${maxValues} values at most`)
}
