import { uniform } from '#local-services/market/random.ts'
import { toProbabilities, weighFeatures, type ClassifierModel } from './Classifier.ts'

export interface Lesson {
  kind: string
  features: readonly string[]
}

interface Sample {
  kind: number
  /** Where the weights of its features begin. */
  starts: Uint32Array
  values: Float32Array
}

const ROUNDS = 15
const FIRST_STEP = 8
/** How much shorter the steps become with each round. */
const STEP_FALL = 0.3
/** In each round, every weight loses this share of itself, so that no rare feature decides alone. */
const DECAY = 0.002
/** From a kind that is as good as ruled out, or certain, nothing more is learnt. */
const SMALL_ERROR = 1e-3
const MAX_WEIGHT = 127

/**
 * Finds the weights of a linear classifier (softmax) by going through the lessons again and again. The same lessons
 * always give the same weights.
 */
export function trainClassifier(lessons: readonly Lesson[]): ClassifierModel {
  const kinds = [...new Set(lessons.map(({ kind }) => kind))].toSorted()
  const rarities = raritiesOf(lessons)
  const starts = new Map([...rarities.keys()].map((feature, place) => [feature, place * kinds.length]))
  const samples = lessons.map(({ kind, features }): Sample => {
    const values = weighFeatures(features, (feature) => rarities.get(feature))
    return {
      kind: kinds.indexOf(kind),
      starts: Uint32Array.from(values.keys(), (feature) => starts.get(feature)!),
      values: Float32Array.from(values.values()),
    }
  })
  const weights = new Float32Array(rarities.size * kinds.length)
  const errors = new Float64Array(kinds.length)
  for (let round = 0; round < ROUNDS; round++) {
    shuffle(samples, round)
    const step = FIRST_STEP / (1 + STEP_FALL * round)
    for (const sample of samples) learn(weights, sample, errors, step)
    for (let index = 0; index < weights.length; index++) weights[index]! *= 1 - DECAY
  }
  const scale = weights.reduce((largest, weight) => Math.max(largest, Math.abs(weight)), 0) / MAX_WEIGHT
  return { kinds, rarities, scale, weights: Int8Array.from(weights, (weight) => Math.round(weight / scale)) }
}

/** Plain loops over arrays: this runs a million times. */
function learn(weights: Float32Array, { kind, starts, values }: Sample, errors: Float64Array, step: number): void {
  errors.fill(0)
  for (let feature = 0; feature < starts.length; feature++) {
    const [start, value] = [starts[feature]!, values[feature]!]
    for (let index = 0; index < errors.length; index++) errors[index]! += value * weights[start + index]!
  }
  toProbabilities(errors)
  errors[kind]! -= 1
  for (let index = 0; index < errors.length; index++) {
    const error = errors[index]!
    if (Math.abs(error) < SMALL_ERROR) continue
    for (let feature = 0; feature < starts.length; feature++) {
      weights[starts[feature]! + index]! -= step * error * values[feature]!
    }
  }
}

/** A feature of a single text tells nothing of others. */
function raritiesOf(lessons: readonly Lesson[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { features } of lessons) {
    for (const feature of new Set(features)) counts.set(feature, (counts.get(feature) ?? 0) + 1)
  }
  for (const [feature, count] of counts) {
    if (count > 1) counts.set(feature, Math.log(lessons.length / count))
    else counts.delete(feature)
  }
  return counts
}

function shuffle(list: unknown[], round: number): void {
  for (let index = list.length - 1; index > 0; index--) {
    const other = Math.floor(uniform(round, index) * (index + 1))
    ;[list[index], list[other]] = [list[other], list[index]]
  }
}
