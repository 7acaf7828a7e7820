import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'

const FOLDER = 'local-services/operations/agent/classifier/examples'
/** Of the second set: whatever is asked rather than requested. */
const QUESTION = 'question'
/** Of the topics: a request, which the second set tells apart. */
const CHANGE = 'change'

/** "topics" tells questions apart, and "requests" the clauses of a request. */
export type ExampleSet = 'topics' | 'requests'

export interface Example {
  language: string
  kind: string
  text: string
}

/** Without those that are settled, which `readLessons` adds. */
export function readExamples(set: ExampleSet): Example[] {
  return withQuestions(set, readFolder)
}

/** What the classifier learns from. */
export function readLessons(set: ExampleSet): Example[] {
  return [...readExamples(set).filter((example) => !isHeldOut(example)), ...withQuestions(set, readSettled)]
}

function withQuestions(set: ExampleSet, read: (set: ExampleSet) => Example[]): Example[] {
  const topics = read('topics')
  if (set === 'topics') return topics
  const requests = read('requests')
  // "Mark the key levels" is a request that a topic answers as well.
  const texts = new Set(requests.map(({ text }) => text))
  const questions = topics.filter(({ kind, text }) => kind !== CHANGE && !texts.has(text))
  return [...requests, ...questions.map((example) => ({ ...example, kind: QUESTION }))]
}

/**
 * Whether an example only measures how good the classifier is. This holds for a tenth of them, and must stay as it is:
 * with another rule, the classifier would be judged by what it has learnt.
 */
export function isHeldOut({ text }: Example): boolean {
  return createHash('sha256').update(text).digest()[0]! % 10 === 0
}

function readFolder(set: ExampleSet): Example[] {
  const folder = join(FOLDER, set)
  return readdirSync(folder).flatMap((file) => {
    const kind = basename(file, '.tsv')
    return readLines(join(folder, file)).map(([language = '', text = '']) => ({ language, kind, text }))
  })
}

/** What the product itself writes, and what its tests ask: all of it is learnt. */
function readSettled(set: ExampleSet): Example[] {
  return readLines(join(FOLDER, 'settled', `${set}.tsv`)).map(([kind = '', language = '', text = '']) => {
    return { language, kind, text }
  })
}

function readLines(file: string): string[][] {
  const lines = readFileSync(file, 'utf8').split('\n').filter(Boolean)
  return lines.map((line) => line.split('\t'))
}
