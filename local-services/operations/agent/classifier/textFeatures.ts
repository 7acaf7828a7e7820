import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { spokenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { usualPricesOf } from '#local-services/market/catalogue/usualNames.ts'
import { readableQuestion, simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { MEANINGS } from './meanings.ts'

/** Stands for any name or symbol of the catalogue. No text that somebody types holds this character. */
export const SIGN = '\u{E000}'
export const NUMBER = /\d+(?:[.,]\d+)*/g
const SYMBOL = /[a-z\d]+(?:\(t\+d\))?(?:[.:/][a-z\d]+)*/gi
/** A shorter bare number is a year, a price or a count. */
const SHORT_NUMBER = /^\d{1,4}$/
/** Each name begins with at least two characters that few others begin with. */
const START_LENGTH = 2
const SPELT = /[a-z\d]/
/** Written without spaces between words, or with endings on them. */
const EASTERN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}\u{E000}]/u
const EASTERN_RUNS = [1, 2, 3]
const OTHER_RUNS = [3, 4]
/** Each two of them are a feature of their own, and a pasted text has hundreds. */
const MAX_MEANINGS = 20

/**
 * By what the classifier knows a text: its words, pairs of words, short runs of characters, and what its words mean in any
 * language. Training and asking must read a text in the same way.
 */
export function textFeatures(text: string, catalogue: Catalogue): string[] {
  const named = withNameSigns(readableQuestion(text.normalize('NFKC').toLowerCase()), SIGN, catalogue)
  const plain = named
    .replaceAll(NUMBER, '0')
    .replaceAll(/[^\p{L}\p{M}\p{N}\u{E000}]+/gu, ' ')
    .trim()
  const features: string[] = []
  const words = plain.split(' ').filter((word) => !EASTERN.test(word))
  for (const [index, word] of words.entries()) {
    features.push(`=${word}`)
    if (index > 0) features.push(`=${words[index - 1]} ${word}`)
  }
  const padded = ` ${plain} `
  for (let start = 0; start < padded.length; start++) {
    for (const length of EASTERN_RUNS) {
      const run = padded.slice(start, start + length)
      if (run.length === length && EASTERN.test(run)) features.push(run)
    }
    for (const length of OTHER_RUNS) {
      const run = padded.slice(start, start + length)
      if (run.length === length && !EASTERN.test(run)) features.push(run)
    }
  }
  const meanings = meaningsIn(named)
  const kinds = [...new Set(meanings)].toSorted()
  const pairs = kinds.flatMap((one, index) => kinds.slice(index + 1).map((other) => `#${one} #${other}`))
  return [...features, ...meanings.map((one) => `#${one}`), ...pairs]
}

/** Those that a text has because of a single word in it: where words have no spaces between them, its longest runs. */
export function wordFeatures(word: string): string[] {
  const length = EASTERN_RUNS.at(-1)!
  if (!EASTERN.test(word)) return [`=${word}`]
  return Array.from({ length: Math.max(1, word.length - length + 1) }, (_, start) => word.slice(start, start + length))
}

const MEANING_OF = new Map(
  MEANINGS.flatMap((row) => {
    const words = row.split('|')
    // A Japanese word without kana stands in a text that is read as Chinese.
    return words.flatMap((word) => [simplifiedText(word), word].map((one) => [one, words[0]!] as const))
  }),
)
const WORDS = groupByStart(MEANING_OF.keys(), 1)

function meaningsIn(text: string): string[] {
  const meanings: string[] = []
  for (let index = 0; index < text.length && meanings.length < MAX_MEANINGS;) {
    const word = WORDS.get(text[index]!)?.find((word) => text.startsWith(word, index) && isWhole(text, index, word))
    if (word) meanings.push(MEANING_OF.get(word)!)
    index += word?.length ?? 1
  }
  return meanings
}

/**
 * Puts one sign in the place of each name and symbol of the catalogue. Names hold words that mean a topic, such as 银行. The
 * text is in lower case.
 */
function withNameSigns(text: string, sign: string, catalogue: Catalogue): string {
  const withoutSymbols = text.replaceAll(SYMBOL, (word) => {
    return !SHORT_NUMBER.test(word) && lookUp(catalogue, word).length > 0 ? sign : word
  })
  const byStart = namesByStart(catalogue)
  let plain = ''
  for (let index = 0; index < withoutSymbols.length;) {
    const names = byStart.get(withoutSymbols.slice(index, index + START_LENGTH))
    const name = names?.find((name) => withoutSymbols.startsWith(name, index) && isWhole(withoutSymbols, index, name))
    plain += name ? sign : withoutSymbols[index]
    index += name?.length ?? 1
  }
  return plain
}

function isWhole(text: string, index: number, name: string): boolean {
  const isInside = (one = '', other = '') => SPELT.test(one) && SPELT.test(other)
  return !isInside(text[index - 1], name[0]) && !isInside(name.at(-1), text[index + name.length])
}

const knownNames = new WeakMap<Catalogue, ReadonlyMap<string, readonly string[]>>()

/** In lower case. */
function namesByStart(catalogue: Catalogue): ReadonlyMap<string, readonly string[]> {
  let byStart = knownNames.get(catalogue)
  if (!byStart) {
    const names = new Set(catalogue.instruments.flatMap(spokenNamesOf).map((name) => name.toLowerCase()))
    for (const { displaySymbol } of catalogue.instruments)
      for (const price of usualPricesOf(displaySymbol)) names.delete(price)
    knownNames.set(catalogue, (byStart = groupByStart(names, START_LENGTH)))
  }
  return byStart
}

/** By their first characters, so that few words are compared at each place of a text. The longest of a group come first. */
function groupByStart(words: Iterable<string>, length: number): ReadonlyMap<string, readonly string[]> {
  const groups = new Map<string, string[]>()
  for (const word of [...words].toSorted((a, b) => b.length - a.length)) {
    const start = word.slice(0, length)
    const group = groups.get(start)
    if (group) group.push(word)
    else groups.set(start, [word])
  }
  return groups
}
