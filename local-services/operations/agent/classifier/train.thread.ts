import { workerData } from 'node:worker_threads'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { writeModel } from './Classifier.ts'
import { modelPath } from './classify.ts'
import { readLessons, type ExampleSet } from './examples.ts'
import { textFeatures } from './textFeatures.ts'
import { trainClassifier } from './trainClassifier.ts'

const { set } = workerData as { set: ExampleSet }
/** Any day will do, but always the same one, so that the same examples give the same model. */
const catalogue = new Catalogue(dayOfDateKey('2026-01-05'))
const lessons = readLessons(set).map(({ kind, text }) => ({ kind, features: textFeatures(text, catalogue) }))

writeModel(modelPath(set), trainClassifier(lessons))
