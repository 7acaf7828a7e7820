import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import { figuresIn, type ReadFigures } from './figures.ts'
import { indicatorFiguresIn } from './indicatorFigures.ts'

const HIGHEST_FREE_NUMBER = 10
const FENCE = /^\s*```/
/** An assignment, a comment or a call at the beginning of a line. */
const CODE = /^\s*(?:\/\/|[\w.]+\(|(?:\w+ )?\w+\s*:?=(?!=))/
/** Full stops of all five languages. One between digits is a decimal point, and "Dec. 15" is a date. */
const SENTENCE =
  /[^.!?。！？]*(?:(?:[.!?](?!\s|$)|\.(?<=\b(?:Jan|Feb|Mar|Apr|Aug|Sept?|Oct|Nov|Dec)\.)(?=\s\d))[^.!?。！？]*)*(?:[.!?。！？]+["'”’)）」』*_]*\s*|$)/g
const ENDING = /[\s.!?。！？:：|"'”’)）」』]*$/
/** Left where the model's own references stood. */
const BLANK_BEFORE_STOP = /^\s+(?=[.!?。！？])/

export interface HeldText {
  text: string
  /** Figures that nothing has told the model. */
  unfounded: string[]
}

/**
 * Writes the sources into a model's answer: each sentence ends with the references of its figures. The model has no say
 * in them. Figures of the question, small numbers, and the settings of the indicators that a sentence names need none.
 */
export function holdToFacts(
  answer: string,
  read: ReadFigures,
  question: string,
  indicators?: AgentIndicators,
): HeldText {
  const asked = new Set(figuresIn(question).map(({ value }) => value))
  const unfounded = new Set<string>()
  const cite = (sentence: string) => {
    const ids = new Set<string>()
    let isOfIndicator: ReturnType<typeof indicatorFiguresIn> | undefined
    for (const figure of figuresIn(sentence)) {
      const sources = read.sourcesOf(figure)
      const isFree = figure.value <= HIGHEST_FREE_NUMBER && Number.isInteger(figure.value) && !figure.isPercent
      if (isFree || asked.has(figure.value)) continue
      if (!sources) {
        isOfIndicator ??= indicatorFiguresIn(sentence, indicators)
        if (!isOfIndicator(figure)) unfounded.add(figure.text)
      } else if (sources[0] && !sources.some((id) => ids.has(id))) ids.add(sources[0])
    }
    if (ids.size === 0) return sentence
    const end = sentence.search(ENDING)
    const ending = sentence.slice(end).replace(BLANK_BEFORE_STOP, '')
    return `${sentence.slice(0, end)} ${[...ids].map((id) => `[${id}]`).join(' ')}${ending}`
  }

  const lines = answer.split('\n')
  for (let index = 0; index < lines.length; index++) {
    const line = lines[index]!
    if (FENCE.test(line)) {
      const end = lines.findIndex((other, place) => place > index && FENCE.test(other))
      const block = lines.slice(index + 1, end < 0 ? undefined : end)
      // Between fences, a reference would be seen as it is written. A script has numbers of its own.
      if (!block.some((other) => CODE.test(other))) block.forEach(cite)
      index += block.length + 1
    } else {
      // A row of a table is one statement.
      lines[index] = line.trim().startsWith('|') ? cite(line) : line.replaceAll(SENTENCE, cite)
    }
  }
  return { text: lines.join('\n'), unfounded: [...unfounded] }
}

/** Whether a text has a figure with a source to show. */
export function citesSources(text: string, read: ReadFigures): boolean {
  return holdToFacts(text, read, '').text !== text
}
