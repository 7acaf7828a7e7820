import type { Texts } from '#local-services/operations/api/languages.ts'

const LATIN = /^[a-z]/i

/**
 * Finds any of the words in a text, longer ones first. Each text of the lists holds words with "|" between them. People
 * mix languages, so those of all five count. A language with spaces has whole words.
 */
export function anyWordOf(...lists: Texts[]): RegExp {
  const words = lists.flatMap((list) => Object.values(list).flatMap((text) => text.split('|')))
  const longestFirst = [...new Set(words)].toSorted((a, b) => b.length - a.length)
  const latin = longestFirst.filter((word) => LATIN.test(word)).join('|')
  const others = longestFirst.filter((word) => !LATIN.test(word)).join('|')
  return new RegExp(String.raw`(?<![a-z\d])(?:${latin})(?![a-z\d])|${others}`, 'gi')
}

export function holdsAny(text: string, words: RegExp): boolean {
  return text.search(words) >= 0
}
