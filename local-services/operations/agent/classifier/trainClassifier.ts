import { hashText, uniform } from '#local-services/market/random.ts'
import { STRANGENESS, toProbabilities, weighFeatures, type ClassifierModel } from './Classifier.ts'

export interface Lesson {
  kind: string
  features: readonly string[]
}

/** What suits one set of lessons and not another. */
export interface Manner {
  /** In how many lessons a feature must stand to be learnt. */
  leastLessons: 1 | 2
  /**
   * The share of each lesson that is left open, because other kinds would do as well. Without it, the classifier learns
   * hard lessons by heart.
   */
  doubt: number
  /** Doubt makes all probabilities too low. The scores are multiplied by this, so that they come true. */
  sharpness: number
}

interface Sample {
  /** Made of the lesson alone. With its place instead, one more lesson would change the order of all others. */
  key: number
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
/** So that the strangeness of a text weighs as much as one of its more common words. */
const STRANGENESS_RARITY = 3

/**
 * Finds the weights of a linear classifier (softmax) by going through the lessons again and again. The same lessons
 * always give the same weights.
 */
export function trainClassifier(lessons: readonly Lesson[], manner: Manner): ClassifierModel {
  const kinds = [...new Set(lessons.map(({ kind }) => kind))].toSorted()
  const rarest = Math.fround(Math.log(lessons.length))
  const rarities = raritiesOf(lessons, manner)
  const starts = new Map([...rarities.keys()].map((feature, place) => [feature, place * kinds.length]))
  const samples = lessons.map(({ kind, features }): Sample => {
    const values = weighFeatures(features, (feature) => rarities.get(feature), rarest)
    return {
      key: hashText([kind, ...features].join('\n')),
      kind: kinds.indexOf(kind),
      starts: Uint32Array.from(values.keys(), (feature) => starts.get(feature)!),
      values: Float32Array.from(values.values()),
    }
  })
  const weights = new Float32Array(rarities.size * kinds.length)
  const errors = new Float64Array(kinds.length)
  for (let round = 0; round < ROUNDS; round++) {
    const step = FIRST_STEP / (1 + STEP_FALL * round)
    for (const sample of inOrderOf(round, samples)) learn(weights, sample, errors, { step, doubt: manner.doubt })
    for (let index = 0; index < weights.length; index++) weights[index]! *= 1 - DECAY
  }
  const scale = weights.reduce((largest, weight) => Math.max(largest, Math.abs(weight)), 0) / MAX_WEIGHT
  return {
    kinds,
    rarities,
    rarest,
    scale: scale * manner.sharpness,
    weights: Int8Array.from(weights, (weight) => Math.round(weight / scale)),
  }
}

/** Plain loops over arrays: this runs a million times. */
function learn(
  weights: Float32Array,
  { kind, starts, values }: Sample,
  errors: Float64Array,
  { step, doubt }: { step: number; doubt: number },
): void {
  errors.fill(0)
  for (let feature = 0; feature < starts.length; feature++) {
    const [start, value] = [starts[feature]!, values[feature]!]
    for (let index = 0; index < errors.length; index++) errors[index]! += value * weights[start + index]!
  }
  toProbabilities(errors)
  errors[kind]! -= 1 - doubt
  for (let index = 0; index < errors.length; index++) {
    const error = errors[index]! - doubt / errors.length
    if (Math.abs(error) < SMALL_ERROR) continue
    for (let feature = 0; feature < starts.length; feature++) {
      weights[starts[feature]! + index]! -= step * error * values[feature]!
    }
  }
}

function raritiesOf(lessons: readonly Lesson[], { leastLessons }: Manner): Map<string, number> {
  const counts = new Map<string, number>()
  for (const { features } of lessons) {
    for (const feature of new Set(features)) counts.set(feature, (counts.get(feature) ?? 0) + 1)
  }
  for (const [feature, count] of counts) {
    if (count >= leastLessons) counts.set(feature, Math.fround(Math.log(lessons.length / count)))
    else counts.delete(feature)
  }
  for (const feature of STRANGENESS) counts.set(feature, STRANGENESS_RARITY)
  return counts
}

function inOrderOf(round: number, samples: readonly Sample[]): Sample[] {
  return samples
    .map((sample) => ({ sample, place: uniform(round, sample.key) }))
    .toSorted((a, b) => a.place - b.place)
    .map(({ sample }) => sample)
}
