import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'

const FOLDER = 'local-services/operations/agent/classifier/examples'
/** Of the second set: whatever is asked rather than requested. */
const QUESTION = 'question'
/** Of the topics: a request, which the second set tells apart. */
const CHANGE = 'change'

/** "topics" tells questions apart, and "requests" the clauses of a request. */
export const SETS = ['topics', 'requests'] as const
export type ExampleSet = (typeof SETS)[number]

export interface Example {
  language: string
  kind: string
  text: string
}

export function readExamples(set: ExampleSet): Example[] {
  const topics = readFolder('topics')
  if (set === 'topics') return topics
  const questions = topics.filter(({ kind }) => kind !== CHANGE).map((example) => ({ ...example, kind: QUESTION }))
  return [...readFolder('requests'), ...questions]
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
    return readFileSync(join(folder, file), 'utf8')
      .split('\n')
      .filter(Boolean)
      .map((line) => {
        const [language = '', text = ''] = line.split('\t')
        return { language, kind, text }
      })
  })
}
