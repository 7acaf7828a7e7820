// Turns a sound request into one that no page would send.
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import type { Sending } from './Target.ts'

const DEPTH = 5000

/** None of them is a JSON object that a service takes. */
export const UNREADABLE_BODIES = [
  '{',
  '{"a":',
  '{"a":1,}',
  "{'a':1}",
  '{"a":NaN}',
  '{}{}',
  'null',
  '[]',
  '7',
  '"text"',
  'a=1&b=2',
  '\0',
  `{"a":${'['.repeat(DEPTH)}${']'.repeat(DEPTH)}}`,
  [0xff, 0xfe, 0x7b, 0x80],
].map((content) => Buffer.from(content))

const ODD_TEXTS = [
  ['', ' ', '\0', 'a\0b', '\ud800', '😀'.repeat(30), '\r\n\r\n', 'x'.repeat(300), 'x'.repeat(5000)],
  ['__proto__', 'constructor', 'toString', '../../users/me', "'; DROP TABLE docs; --", '%', '(', '<script>'],
  ['0', '-1', '1e999', 'NaN', '9007199254740991', '8640000000000001', '00000000', '99999999', '20260231'],
].flat()
/** JSON texts, because `JSON.stringify` can write neither an overflow nor a key named "__proto__". */
const ODD_VALUES = [
  ['null', 'true', 'false', '0', '-1', '0.5', '1e-320', '1e308', '1e999', '9007199254740991', '4294967296'],
  ['[]', '[null]', '[[]]', '[{}]', '[7]', '{}', '{"length":1e9}', '{"toString":0,"valueOf":0}'],
  ['{"__proto__":{"polluted":true}}', '{"constructor":[]}', '{"":null}'],
  ODD_TEXTS.map((text) => JSON.stringify(text)),
].flat()
/** As they stand in an address. */
const ODD_PARTS = [
  ...ODD_TEXTS.map((text) => encodeURIComponent(String(Buffer.from(text)))),
  '%',
  '%E0%A4%A',
  '%ED%A0%80',
  '..',
]

type Random = () => number

/** A part of a path that stands for an id. */
export interface OpenPart {
  index: number
  /** What the route wants after the id. */
  ending: string
}

export function withPart(path: string, { index, ending }: OpenPart, id: string): string {
  return path
    .split('/')
    .with(index, id + ending)
    .join('/')
}

export function pick<Item>(items: readonly Item[], random: Random): Item {
  return items[Math.floor(random() * items.length)]!
}

/** Spoils one place of the request: in its body, in its query, or in one of the path's ids. */
export function malform(sound: Sending, openParts: readonly OpenPart[], random: Random): Sending {
  const [path, query] = sound.path.split('?') as [string, string?]
  const { body } = sound
  const spoilers = openParts.map((part) => (): Partial<Sending> => {
    const spoiled = withPart(path, part, pick(ODD_PARTS, random))
    return { path: query ? `${spoiled}?${query}` : spoiled }
  })
  const spoilRest = (): Partial<Sending> => {
    if (sound.method === 'GET') return { path: `${path}?${spoilQuery(query ?? 'page=1&limit=1&id=1', random)}` }
    return { body: Buffer.isBuffer(body) ? spoilBytes(body, random) : Buffer.from(spoilJson(body ?? {}, random)) }
  }
  const isPathSpoiled = spoilers.length > 0 && random() < (body || query ? 0.2 : 0.7)
  return { ...sound, ...(isPathSpoiled ? pick(spoilers, random)() : spoilRest()) }
}

function spoilQuery(query: string, random: Random): string {
  const pairs = query.split('&')
  const chosen = pick(pairs, random)
  return pairs.map((pair) => (pair === chosen ? `${pair.split('=')[0]}=${pick(ODD_PARTS, random)}` : pair)).join('&')
}

function spoilBytes(bytes: Buffer, random: Random): Buffer {
  const at = Math.floor(random() * bytes.length)
  return random() < 0.5 ? bytes.subarray(0, at) : Buffer.from(bytes.with(at, Math.floor(random() * 256)))
}

/** Replaces one value, drops it, or gives it an odd key. Every value has about the same chance, however deep it lies. */
function spoilJson(value: unknown, random: Random): string {
  const entries = typeof value === 'object' && value ? Object.entries(value) : []
  const places = entries.flatMap(([key, inner]) => Array<string>(countValues(inner)).fill(key))
  if (random() * (places.length + 1) < 1) return pick(ODD_VALUES, random)
  const chosen = pick(places, random)
  const texts = entries.flatMap(([key, inner]) => {
    const labelOf = (name: string) => (isPlainRecord(value) ? `${JSON.stringify(name)}:` : '')
    if (key !== chosen) return labelOf(key) + JSON.stringify(inner)
    const dice = random()
    if (dice < 0.05) return []
    if (dice < 0.1) return labelOf(pick(ODD_TEXTS, random)) + JSON.stringify(inner)
    return labelOf(key) + spoilJson(inner, random)
  })
  return isPlainRecord(value) ? `{${texts.join()}}` : `[${texts.join()}]`
}

function countValues(value: unknown): number {
  const inner = typeof value === 'object' && value ? Object.values(value) : []
  return inner.reduce((count: number, item) => count + countValues(item), 1)
}
