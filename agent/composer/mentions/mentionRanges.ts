// A mention stands in the question as "@" and a name. These follow it while the text around it changes.
import { AGENT_SCHEMA_LIMITS } from '#packages/core/agent/schemaLimits.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'

export interface MentionRange {
  mention: Mention
  /** Offsets into the text, with the "@". */
  start: number
  end: number
}

export interface MentionOption {
  key: string
  mention: Mention
  detail?: string
}

/** In Unicode code points. */
const MAX_NAME_LENGTH = AGENT_SCHEMA_LIMITS.Mention.name.maxLength
const MAX_QUERY_LENGTH = 24
export const { maxItems: MAX_MENTIONS } = AGENT_SCHEMA_LIMITS.TurnRequest.mentions
/** A letter or digit right after a name would make it another one. Chinese goes on without a space. */
export const CONTINUES_NAME = /^[A-Za-z\d_]/
export const BEFORE_ADDRESS = /[A-Za-z\d._-]$/

const textOf = ({ name }: Mention) => `@${name}`

/** What is being typed after an "@", up to the caret. Japanese input methods write it in full width. */
export function findMentionQuery(text: string, caret: number): { start: number; query: string } | undefined {
  const before = text.slice(0, caret)
  const start = Math.max(before.lastIndexOf('@'), before.lastIndexOf('＠'))
  const query = before.slice(start + 1)
  if (start < 0 || /\s/.test(query) || query.length > MAX_QUERY_LENGTH) return undefined
  return BEFORE_ADDRESS.test(before.slice(0, start)) ? undefined : { start, query }
}

export function insertMention(
  text: string,
  { start, query }: { start: number; query: string },
  mention: Mention,
): { text: string; caret: number } {
  const inserted = `${textOf(mention)} `
  const rest = text.slice(start + 1 + query.length).replace(/^ /, '')
  return { text: text.slice(0, start) + inserted + rest, caret: start + inserted.length }
}

/** Where the mentions stand, each at its first place that no other has. */
export function findMentionRanges(text: string, mentions: readonly Mention[]): MentionRange[] {
  const ranges: MentionRange[] = []
  // The longest first: a name may begin another one.
  for (const mention of mentions.toSorted((a, b) => b.name.length - a.name.length)) {
    for (let start = text.indexOf(textOf(mention)); start >= 0; start = text.indexOf(textOf(mention), start + 1)) {
      const range = { mention, start, end: start + textOf(mention).length }
      const isTaken = ranges.some((other) => range.start < other.end && other.start < range.end)
      if (isTaken || !isWhole(text, range)) continue
      ranges.push(range)
      break
    }
  }
  return ranges.toSorted((a, b) => a.start - b.start)
}

/** Moves the ranges along with a change of the text. Those that the change has touched are gone. */
export function remapMentionRanges(oldText: string, newText: string, ranges: readonly MentionRange[]): MentionRange[] {
  if (oldText === newText) return [...ranges]
  let prefix = 0
  while (prefix < Math.min(oldText.length, newText.length) && oldText[prefix] === newText[prefix]) prefix++
  let [oldEnd, newEnd] = [oldText.length, newText.length]
  while (oldEnd > prefix && newEnd > prefix && oldText[oldEnd - 1] === newText[newEnd - 1])
    [oldEnd, newEnd] = [oldEnd - 1, newEnd - 1]
  return ranges
    .filter(({ start, end }) => end <= prefix || start >= oldEnd)
    .map((range) => {
      const shift = range.end <= prefix ? 0 : newEnd - oldEnd
      return { ...range, start: range.start + shift, end: range.end + shift }
    })
    .filter((range) => isWhole(newText, range))
}

/**
 * The mentions that are still in the text after a change. Of the `earlier` ones, those return whose names stand there
 * whole again, as after an undo or a paste.
 */
export function mentionsAfterChange(
  oldText: string,
  newText: string,
  mentions: readonly Mention[],
  earlier: readonly Mention[] = [],
): Mention[] {
  const ranges = findMentionRanges(oldText, mentions)
  const left = new Set(remapMentionRanges(oldText, newText, ranges).map(({ mention }) => mention))
  const marked = new Set(ranges.map(({ mention }) => mention))
  // A question from another screen names its object without the "@".
  const kept = mentions.filter(
    (mention) => left.has(mention) || (!marked.has(mention) && newText.includes(mention.name)),
  )
  const gone = earlier.filter(({ name }) => !kept.some((other) => other.name === name))
  const back = findMentionRanges(newText, [...kept, ...gone]).map(({ mention }) => mention)
  return [...kept, ...back.filter((mention) => !kept.includes(mention))].slice(0, MAX_MENTIONS)
}

/** Gives options of one name different ones, since a question could not tell them apart, nor from those it `has`. */
export function disambiguateMentionNames(
  options: readonly MentionOption[],
  has: readonly Mention[] = [],
): MentionOption[] {
  const taken = new Set<string>()
  return options.map((option, index) => {
    const { key, mention, detail } = option
    let { name } = mention
    const isOthers =
      options.some((other) => other.key !== key && other.mention.name === name) ||
      has.some((other) => other.id !== mention.id && other.name === name)
    if (isOthers) {
      const addition = detail || `${mention.kind} ${mention.id.slice(-8)}`
      name = `${cutText(name, Math.max(1, MAX_NAME_LENGTH - Array.from(addition).length - 3))} · ${addition}`
    }
    if (taken.has(name)) name = `${cutText(name, MAX_NAME_LENGTH - 4)} ${index + 1}`
    taken.add(name)
    return { ...option, mention: { ...mention, name } }
  })
}

function isWhole(text: string, { mention, start, end }: MentionRange): boolean {
  return (
    text.slice(start, end) === textOf(mention) &&
    !CONTINUES_NAME.test(text.slice(end)) &&
    !BEFORE_ADDRESS.test(text.slice(0, start))
  )
}
