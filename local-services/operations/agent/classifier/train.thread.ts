import { workerData } from 'node:worker_threads'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { writeModel } from './Classifier.ts'
import { modelPath } from './classify.ts'
import { readLessons, type ExampleSet } from './examples.ts'
import { textFeatures } from './textFeatures.ts'
import { trainClassifier, type Manner } from './trainClassifier.ts'

/**
 * Measured with examples that were not learnt. Many questions fit two topics, while a clause asks for one thing. What
 * stands in a single question still helps with others, and in a single clause it does not.
 */
const MANNERS: Record<ExampleSet, Manner> = {
  topics: { leastLessons: 1, doubt: 0.05, sharpness: 1.5 },
  requests: { leastLessons: 2, doubt: 0, sharpness: 1 },
}

const { set } = workerData as { set: ExampleSet }
/** Any day will do, but always the same one, so that the same examples give the same model. */
const catalogue = new Catalogue(dayOfDateKey('2026-01-05'))
const lessons = readLessons(set).map(({ kind, text }) => ({ kind, features: textFeatures(text, catalogue) }))

writeModel(modelPath(set), trainClassifier(lessons, MANNERS[set]))
