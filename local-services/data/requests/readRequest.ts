// Each reader answers a checked value, or refuses the request with 400 and the name of what was wrong.
import type { Context } from 'hono'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { invalid } from './Refusal.ts'

export type Query = Record<string, string | undefined>

export async function readBody(context: Context): Promise<Record<string, unknown>> {
  // Anything that parses to something other than an object is refused here, so routes can look up
  // keys without checking the body first.
  return readRecord('The body', parseJson(await context.req.text()))
}

export function readRecord(name: string, value: unknown): Record<string, unknown> {
  if (!isRecord(value)) throw invalid(`${name} must be a JSON object.`)
  return value
}

export function readText(name: string, value: unknown): string {
  if (typeof value !== 'string') throw invalid(`${name} must be a text.`)
  return value
}

export function readList(name: string, value: unknown, maxLength = Infinity): unknown[] {
  if (!Array.isArray(value)) throw invalid(`${name} must be a list.`)
  if (value.length > maxLength) throw invalid(`${name} may hold ${maxLength} items at most.`)
  return value
}

/** Without repetitions. */
export function readTexts(name: string, value: unknown, maxLength?: number): string[] {
  // The length is checked before repetitions are dropped, so with a `maxLength` of 2 the list a,
  // a, b is refused although it holds two different texts. The first appearance of each text sets
  // the order.
  return [...new Set(readList(name, value, maxLength).map((item) => readText(`Each item of ${name}`, item)))]
}

/** From a number or its digits; undefined when it is not given. */
export function readWhole(name: string, value: unknown, min = 0, max = Number.MAX_SAFE_INTEGER): number | undefined {
  if (value === undefined) return undefined
  // Only plain digits are converted: '12' becomes 12, while '', '-1' and '1.5' stay texts and are
  // refused below.
  const number = typeof value === 'string' && /^\d+$/.test(value) ? Number(value) : value
  // The default `max` also refuses digits too long to be held exactly, which `Number` would
  // silently round.
  if (typeof number === 'number' && Number.isInteger(number) && number >= min && number <= max) return number
  throw invalid(`${name} must be a whole number from ${min} to ${max}.`)
}

export function readChoice<Choice extends string>(name: string, value: unknown, choices: readonly Choice[]): Choice {
  // Answering the entry found, not `value`, gives the caller the narrow type without a cast.
  const choice = choices.find((candidate) => candidate === value)
  if (!choice) throw invalid(`${name} must be one of ${choices.join(', ')}.`)
  return choice
}
