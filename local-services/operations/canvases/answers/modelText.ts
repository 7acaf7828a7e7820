// Reads what a language model has written. Its figures become facts with their sources, which the model has no say in.
import { figuresIn, type ReadFigures } from '#local-services/operations/agent/model/facts/figures.ts'
import type { ReviewFact, ReviewRichText } from '#packages/core/canvas/ReviewCanvas.ts'
import { joinTold, plainTell, tellFact } from './facts.ts'
import type { Section } from './Section.ts'

/** Counts and places of a list are no figures that anybody would look up. */
const HIGHEST_FREE_NUMBER = 10
const HEADLINE_LENGTH = 160
const TABLE_ROW = /^\s*\|(.*)\|\s*$/
const TABLE_RULE = /^[\s|:-]+$/

export interface Founding {
  read: ReadFigures
  /** Names a piece of evidence for the reader. */
  nameSource: (id: string) => string
  /** The user's own words, whose figures need no source. */
  prompt: string
  /** Takes the figures that nothing holds. */
  unfounded: Set<string>
}

/** The first line is the headline, and the first table the table. */
export function readModelText(written: string, founding: Founding): Omit<Section, 'notes'> {
  const rows: string[][] = []
  const paragraphs: ReviewRichText[] = []
  for (const line of written.split('\n')) {
    const row = TABLE_ROW.exec(line)
    if (row && !TABLE_RULE.test(line)) rows.push(row[1]!.split('|').map((cell) => withoutMarkup(cell)))
    else if (!row && withoutMarkup(line)) paragraphs.push(foundFigures(withoutMarkup(line), founding))
  }
  const [columns, ...body] = rows
  const hasHeadline = paragraphs.length > 0 && paragraphs[0]!.text.length <= HEADLINE_LENGTH
  return {
    headline: hasHeadline ? paragraphs[0]! : null,
    paragraphs: hasHeadline ? paragraphs.slice(1) : paragraphs,
    table: columns
      ? { columns, rows: body.map((cells) => ({ cells: columns.map((_, place) => readCell(cells[place], founding)) })) }
      : null,
  }
}

/** The text with a fact in the place of each figure that somebody has read. */
export function foundFigures(words: string, { read, nameSource, prompt, unfounded }: Founding): ReviewRichText {
  const asked = new Set(figuresIn(prompt).map(({ value }) => value))
  const parts: ReviewRichText[] = []
  let end = 0
  for (const figure of figuresIn(words)) {
    const isFree = figure.value <= HIGHEST_FREE_NUMBER && Number.isInteger(figure.value) && !figure.isPercent
    if (isFree || asked.has(figure.value)) continue
    const sources = read.sourcesOf(figure)
    if (!sources) unfounded.add(figure.text)
    if (!sources?.[0]) continue
    const start = figure.end - figure.text.length
    const fact: ReviewFact = { text: figure.text, value: figure.value, source: nameSource(sources[0]), tone: null }
    parts.push(plainTell(words.slice(end, start)), tellFact(fact)!)
    end = figure.end
  }
  return joinTold([...parts, plainTell(words.slice(end))], '')
}

function readCell(cell: string | undefined, founding: Founding): ReviewRichText | null {
  return cell ? foundFigures(cell, founding) : null
}

/** A result shows plain text, where the marks of markdown would only be in the way. */
function withoutMarkup(line: string): string {
  return line
    .replace(/^\s*(?:#{1,6}\s+|[-*+]\s+|>\s*|```.*$)/, '')
    .replaceAll(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replaceAll(/\*\*|__|`/g, '')
    .replaceAll(/<[^>]*>/g, '')
    .trim()
}
