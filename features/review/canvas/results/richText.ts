// An answer's text with its facts: the figures that can be looked up.
import { getLocale } from '#app/i18n/i18n.ts'
import type { AnswerCell } from '#agent/answers/blocks/answerNumbers.ts'
import { withLabel } from '#app/i18n/joinTexts.ts'
import type { ReviewFact, ReviewRichText } from '#packages/core/canvas/ReviewCanvas.ts'

/**
 * Facts stay whole in their segment, so that a view can show the source and tone and not just the
 * text.
 */
export type RichSegment = { kind: 'text'; text: string } | { kind: 'fact'; fact: ReviewFact }

/** "5 days" and "3只", but neither "31.2%" nor "39.1M": their signs belong to the number. */
const NUMBER_WITH_UNIT =
  /^([+−-]?\d[\d,]*(?:\.\d+)?(?:[KMBT](?![A-Za-z])|[万亿萬億兆만억조]+)?)(\s*)([^\d\s%.,][^\d]*)$/
/**
 * A unit may have six characters at most: "5 days" is numeric, "10 minutes" is not.
 */
const NUMERIC = /^[+−-]?\d[\d,]*(?:\.\d+)?\s*(?:%|[^\d\s][^\d]{0,5})?$/
const FACT_PLACE = /^\{(\d+)\}/

export interface NumberWithUnit {
  number: string
  separator: string
  unit: string
}

/**
 * "5 days" gives "5", " " and "days", which joined restore the trimmed text. "31.2%" gives
 * undefined.
 */
export function splitNumberAndUnit(text: string): NumberWithUnit | undefined {
  const [, number, separator, unit] = NUMBER_WITH_UNIT.exec(text.trim()) ?? []
  return number && unit ? { number, separator: separator ?? '', unit } : undefined
}

export function isNumericText(text: string): boolean {
  return NUMERIC.test(text.trim())
}

export function parseRichText({ text, facts }: ReviewRichText): RichSegment[] {
  const segments: RichSegment[] = []
  let running = ''
  // Has to run before a fact is pushed and once at the end, or words would land behind the fact or
  // be lost.
  const endText = () => {
    if (running) segments.push({ kind: 'text', text: running })
    running = ''
  }
  for (let at = 0; at < text.length; at++) {
    const character = text[at]!
    const place = character === '{' ? FACT_PLACE.exec(text.slice(at)) : null
    const fact = place && facts[Number(place[1])]
    // Doubled braces are tested before places, so "{{0}}" reads as "{0}" and not as a fact in
    // braces. A place whose number has no fact falls through to the last branch and stays as
    // written.
    if ((character === '{' || character === '}') && text[at + 1] === character) {
      running += character
      at++
    } else if (place && fact) {
      endText()
      segments.push({ kind: 'fact', fact })
      // The loop itself adds the last step: "{12}" is four long, so `at` moves by three here.
      at += place[0].length - 1
    } else {
      running += character
    }
  }
  endText()
  return tidySpaces(segments)
}

export function richTextPlain(value: ReviewRichText): string {
  return parseRichText(value)
    .map((segment) => (segment.kind === 'fact' ? segment.fact.text : segment.text))
    .join('')
}

/** A cell that is one fact sorts by its value, any other by its text. */
export function richTextCell(value: ReviewRichText): AnswerCell {
  const text = richTextPlain(value)
  const sourced = parseRichText(value).flatMap((segment) =>
    segment.kind === 'fact' && segment.fact.source ? [segment.fact] : [],
  )
  const [only] = sourced
  // One sourced fact among other words still gives its source to the cell, but not its value or
  // tone.
  const isWhole = sourced.length === 1 && only!.text.trim() === text.trim()
  const provenance =
    sourced.length === 1 ? only!.source! : sourced.map((fact) => withLabel(fact.text, fact.source!)).join(' · ')
  return {
    text,
    sortValue: isWhole ? (only!.value ?? text) : text,
    ...(isWhole && only!.tone && { tone: only!.tone }),
    ...(provenance && { provenance }),
  }
}

/** A writer can't know how each figure will read, so units may stand twice, and blanks may lack. */
function tidySpaces(segments: RichSegment[]): RichSegment[] {
  const [before, after] = spacingRules()
  // The copies take the edits to the words around each fact. The facts are shared with the answer
  // and are only read.
  const tidied = segments.map((segment) => ({ ...segment }))
  tidied.forEach((segment, index) => {
    if (segment.kind !== 'fact') return
    const fact = segment.fact.text.trim()
    const [previous, next] = [tidied[index - 1], tidied[index + 1]]
    const parts = splitNumberAndUnit(fact)
    if (next?.kind === 'text') {
      // The writer's unit goes, the fact's stays: "5 days" before " days ago" leaves " ago".
      if (parts && startsWithWord(next.text.trimStart(), parts.unit)) {
        next.text = next.text.trimStart().slice(parts.unit.length)
      } else if (!parts && /[\d%]$/.test(fact) && after.test(next.text)) {
        next.text = ` ${next.text}`
      }
    }
    // Facts are handled in order, so this sees the text as the fact before it left it.
    if (previous?.kind === 'text' && isNumericText(fact) && before.test(previous.text)) previous.text += ' '
  })
  // Cutting a unit can leave a text empty.
  return tidied.filter((segment) => segment.kind === 'fact' || segment.text !== '')
}

/** "d" doesn't begin "days". */
function startsWithWord(text: string, word: string): boolean {
  // Looks at the unit's last letter and the one after it. For "d" in "days" that is "da", two
  // letters, so the word goes on. For "days" in "days ago" it is "s ", so the word ends there.
  return text.startsWith(word) && !/^[A-Za-z]{2}/.test(text.slice(word.length - 1))
}

/** Letters are always apart from figures. Chinese characters are too, but not in Japanese. */
function spacingRules(): [before: RegExp, after: RegExp] {
  // `before` tests the end of the text ahead of a figure, `after` the start of the text behind it.
  return getLocale() === 'ja' ? [/[A-Za-z]$/, /^[A-Za-z]/] : [/[A-Za-z\p{Script=Han}]$/u, /^[A-Za-z\p{Script=Han}]/u]
}
