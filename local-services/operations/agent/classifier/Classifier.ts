import { readFileSync, renameSync, writeFileSync } from 'node:fs'

const WORD_BYTES = 4
/**
 * Features that tell how much of a text the examples hardly know, in tenths. What people ask about markets is made of
 * words that others have used, and what has nothing to do with them is not.
 */
export const STRANGENESS = Array.from({ length: 11 }, (_, tenths) => `?${tenths}`)

/** What training finds. */
export interface ClassifierModel {
  kinds: readonly string[]
  /** How rare each known feature is among the examples, in the order of the weights. */
  rarities: ReadonlyMap<string, number>
  /** The rarity of a feature that a single example has. */
  rarest: number
  /** For each feature, one weight for each kind. */
  weights: Int8Array
  /** What a weight of 1 is worth. */
  scale: number
}

/**
 * The same as it lies in a file, ready for use: building a map of all features would hold everybody up for a moment. Each
 * feature has its place by its hash, and the hashes are sorted. That two have the same one is rare, and does little harm.
 */
interface StoredModel {
  kinds: readonly string[]
  scale: number
  rarest: number
  hashes: Uint32Array
  rarities: Float32Array
  weights: Int8Array
}

export interface Guess<Kind extends string = string> {
  kind: Kind
  /** Of all kinds together, 1. */
  probability: number
}

/** Tells of what kind a text is, by the features that it has in common with the examples. */
export class Classifier {
  constructor(private readonly model: StoredModel) {}

  /** All kinds, the likeliest first. */
  guess(features: readonly string[]): Guess[] {
    const { kinds, rarities, rarest, weights, scale, hashes } = this.model
    const places = new Map(
      [...features, ...STRANGENESS].map((feature) => [feature, findPlace(hashes, hashOf(feature))]),
    )
    const scores = kinds.map(() => 0)
    for (const [feature, value] of weighFeatures(features, (one) => rarities[places.get(one)!], rarest)) {
      const start = places.get(feature)! * kinds.length
      for (let kind = 0; kind < kinds.length; kind++) scores[kind]! += value * scale * weights[start + kind]!
    }
    toProbabilities(scores)
    return kinds
      .map((kind, index) => ({ kind, probability: scores[index]! }))
      .toSorted((a, b) => b.probability - a.probability)
  }

  /** Whether at most one of the examples has a feature. */
  isRare(feature: string): boolean {
    const { hashes, rarities, rarest } = this.model
    const place = findPlace(hashes, hashOf(feature))
    return place < 0 || rarities[place]! >= rarest
  }
}

/**
 * How much each known feature says of a text: more when it is rare, and a little more when it stands there often. All of
 * them together have the length 1, so that a long text says no more than a short one.
 */
export function weighFeatures(
  features: readonly string[],
  rarityOf: (feature: string) => number | undefined,
  rarest: number,
): Map<string, number> {
  const values = new Map<string, number>()
  const strange = features.filter((feature) => (rarityOf(feature) ?? rarest) >= rarest)
  const strangeness = STRANGENESS[Math.floor((10 * strange.length) / (features.length || 1))]!
  for (const feature of [...features, strangeness]) {
    if (rarityOf(feature) !== undefined) values.set(feature, (values.get(feature) ?? 0) + 1)
  }
  let squares = 0
  for (const [feature, count] of values) {
    const value = (1 + Math.log(count)) * rarityOf(feature)!
    values.set(feature, value)
    squares += value * value
  }
  const length = Math.sqrt(squares)
  for (const [feature, value] of values) values.set(feature, value / length)
  return values
}

export function toProbabilities(scores: { [index: number]: number; length: number }): void {
  let highest = -Infinity
  for (let index = 0; index < scores.length; index++) highest = Math.max(highest, scores[index]!)
  let sum = 0
  for (let index = 0; index < scores.length; index++) sum += scores[index] = Math.exp(scores[index]! - highest)
  for (let index = 0; index < scores.length; index++) scores[index]! /= sum
}

/** The file begins with the length of a JSON text, which holds what is no list of numbers. */
export function writeModel(path: string, { kinds, rarities, rarest, weights, scale }: ClassifierModel): void {
  const features = Array.from(rarities, ([feature, rarity], place) => ({ hash: hashOf(feature), rarity, place }))
  features.sort((a, b) => a.hash - b.hash)
  const json = JSON.stringify({ kinds, scale, rarest, count: features.length })
  const text = Buffer.from(json.padEnd(Math.ceil(json.length / WORD_BYTES) * WORD_BYTES))
  const parts = [
    Uint32Array.of(text.length),
    text,
    Uint32Array.from(features, ({ hash }) => hash),
    Float32Array.from(features, ({ rarity }) => rarity),
    ...features.map(({ place }) => weights.subarray(place * kinds.length, (place + 1) * kinds.length)),
  ]
  // Whoever reads it meanwhile must not find half a file.
  writeFileSync(
    `${path}.new`,
    Buffer.concat(parts.map((part) => new Uint8Array(part.buffer, part.byteOffset, part.byteLength))),
  )
  renameSync(`${path}.new`, path)
}

export function readModel(path: string): StoredModel {
  // A copy begins where numbers of four bytes may begin.
  const { buffer } = new Uint8Array(readFileSync(path))
  const [length] = new Uint32Array(buffer, 0, 1) as unknown as [number]
  const start = WORD_BYTES + length
  const { count, ...facts } = JSON.parse(Buffer.from(buffer, WORD_BYTES, length).toString()) as {
    kinds: string[]
    scale: number
    rarest: number
    count: number
  }
  return {
    ...facts,
    hashes: new Uint32Array(buffer, start, count),
    rarities: new Float32Array(buffer, start + count * WORD_BYTES, count),
    weights: new Int8Array(buffer, start + 2 * count * WORD_BYTES),
  }
}

/** FNV-1a. */
function hashOf(feature: string): number {
  let hash = 0x811c9dc5
  for (let index = 0; index < feature.length; index++) hash = Math.imul(hash ^ feature.charCodeAt(index), 0x01000193)
  return hash >>> 0
}

/** Returns -1 for a hash that is not among them. */
function findPlace(sorted: Uint32Array, hash: number): number {
  let [low, high] = [0, sorted.length - 1]
  while (low <= high) {
    const middle = (low + high) >> 1
    const found = sorted[middle]!
    if (found === hash) return middle
    if (found < hash) low = middle + 1
    else high = middle - 1
  }
  return -1
}
