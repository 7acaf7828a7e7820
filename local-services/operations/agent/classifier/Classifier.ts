import { readFileSync, renameSync, writeFileSync } from 'node:fs'

const LENGTH_BYTES = 4
const RARITY_DIGITS = 2

/** What training finds, as it is kept in a file. */
export interface ClassifierModel {
  kinds: readonly string[]
  /** How rare each known feature is among the examples, in the order of the weights. */
  rarities: ReadonlyMap<string, number>
  /** For each feature, one weight for each kind. */
  weights: Int8Array
  /** What a weight of 1 is worth. */
  scale: number
}

export interface Guess<Kind extends string = string> {
  kind: Kind
  /** Of all kinds together, 1. */
  probability: number
}

/** Tells of what kind a text is, by the features that it has in common with the examples. */
export class Classifier {
  private readonly places: ReadonlyMap<string, number>

  constructor(private readonly model: ClassifierModel) {
    this.places = new Map([...model.rarities.keys()].map((feature, place) => [feature, place]))
  }

  /** All kinds, the likeliest first. */
  guess(features: readonly string[]): Guess[] {
    const { kinds, rarities, weights, scale } = this.model
    const scores = kinds.map(() => 0)
    for (const [feature, value] of weighFeatures(features, rarities)) {
      const start = this.places.get(feature)! * kinds.length
      for (let kind = 0; kind < kinds.length; kind++) scores[kind]! += value * scale * weights[start + kind]!
    }
    toProbabilities(scores)
    return kinds
      .map((kind, index) => ({ kind, probability: scores[index]! }))
      .toSorted((a, b) => b.probability - a.probability)
  }
}

/**
 * How much each known feature says of a text: more when it is rare, and a little more when it stands there often. All of
 * them together have the length 1, so that a long text says no more than a short one.
 */
export function weighFeatures(features: readonly string[], rarities: ReadonlyMap<string, number>): Map<string, number> {
  const values = new Map<string, number>()
  for (const feature of features) if (rarities.has(feature)) values.set(feature, (values.get(feature) ?? 0) + 1)
  let squares = 0
  for (const [feature, count] of values) {
    const value = (1 + Math.log(count)) * rarities.get(feature)!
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

/** The file begins with the length of its first part, a JSON text that holds everything but the weights. */
export function writeModel(path: string, { kinds, rarities, weights, scale }: ClassifierModel): void {
  const facts = {
    kinds,
    scale,
    features: [...rarities.keys()],
    rarities: Array.from(rarities.values(), (rarity) => Number(rarity.toFixed(RARITY_DIGITS))),
  }
  const text = Buffer.from(JSON.stringify(facts))
  const length = Buffer.alloc(LENGTH_BYTES)
  length.writeUInt32LE(text.length)
  // Whoever reads it meanwhile must not find half a file.
  writeFileSync(`${path}.new`, Buffer.concat([length, text, new Uint8Array(weights.buffer)]))
  renameSync(`${path}.new`, path)
}

export function readModel(path: string): ClassifierModel {
  const file = readFileSync(path)
  const start = LENGTH_BYTES + file.readUInt32LE()
  const { kinds, scale, features, rarities } = JSON.parse(file.toString('utf8', LENGTH_BYTES, start)) as {
    kinds: string[]
    scale: number
    features: string[]
    rarities: number[]
  }
  return {
    kinds,
    scale,
    rarities: new Map(features.map((feature, index) => [feature, rarities[index]!])),
    weights: new Int8Array(file.buffer, file.byteOffset + start, file.length - start),
  }
}
