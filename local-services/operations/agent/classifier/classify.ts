import { resolve } from 'node:path'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { Classifier, readModel, type Guess } from './Classifier.ts'
import type { ExampleSet } from './examples.ts'
import { textFeatures, wordFeatures } from './textFeatures.ts'

/** What a clause asks for. The folder `examples/requests/` has a file for each, but for "question", which has the topics too. */
export type ClauseKind =
  | `indicator.${'add' | 'remove' | 'change' | 'hide'}`
  | `chart.${'open' | 'timeframe' | 'type' | 'view' | 'layout' | 'compare'}`
  | `draw.${'add' | 'change' | 'remove' | 'hide'}`
  | 'analysis.show'
  | `alert.${'add' | 'change' | 'remove' | 'pause'}`
  | `watch.${'add' | 'remove' | 'arrange'}`
  | 'replay'
  | 'training'
  | 'backtest'
  | 'script'
  | 'settings'
  | 'panel'
  | 'review'
  | 'share'
  | 'undo'
  /** A request that nothing here can carry out. */
  | 'other'
  /** Something shall not be done, or shall stay. */
  | 'keep'
  /** It asks for no change. */
  | 'question'

const classifiers = new Map<ExampleSet, Classifier>()

/**
 * What a clause of a request asks for, as learnt from the examples: all kinds, the likeliest first. It takes about a
 * tenth of a millisecond.
 */
export function classifyClause(clause: string, catalogue: Catalogue): Guess<ClauseKind>[] {
  return classifierOf('requests').guess(textFeatures(clause, catalogue)) as Guess<ClauseKind>[]
}

/**
 * What a question is about: the names of the topics in `answerer/topics.ts`, "change" for a request and "strange" for
 * what can't be told here, the likeliest first.
 */
export function classifyQuestion(question: string, catalogue: Catalogue): Guess[] {
  return classifierOf('topics').guess(textFeatures(question, catalogue))
}

const KATAKANA = /^[\p{Script=Katakana}ー]+$/u

/**
 * Whether next to nobody uses a word in questions. What people say of markets stands in many examples, so such a
 * word is a name more often than not. The word is in lower case.
 */
export function isRareWord(word: string): boolean {
  const isRare = (feature: string) => classifierOf('topics').isRare(feature)
  // "ファナック" ends as many other words do.
  return KATAKANA.test(word) ? wordFeatures(word).some(isRare) : wordFeatures(word).every(isRare)
}

/** The build writes these files, and so do tests and the development server. */
export function modelPath(set: ExampleSet): string {
  return resolve('dist/classifier', set)
}

/** Loaded with the first question, so that the services start without them. */
function classifierOf(set: ExampleSet): Classifier {
  let classifier = classifiers.get(set)
  if (!classifier) classifiers.set(set, (classifier = new Classifier(readModel(modelPath(set)))))
  return classifier
}
