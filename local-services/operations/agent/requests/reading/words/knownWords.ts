// The vocabulary as the cutting of texts looks it up.
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { Role, Word } from './Word.ts'
import { WordIndex } from './WordIndex.ts'
import { CHINESE_WORDS } from './chinese.ts'
import { ENGLISH_WORDS } from './english.ts'
import { JAPANESE_WORDS } from './japanese.ts'
import { KOREAN_WORDS } from './korean.ts'
import { TAIWANESE_WORDS } from './taiwanese.ts'
import { japaneseForms, koreanForms, type VerbForms } from './verbForms.ts'

export type Meaning = Pick<Word, 'role' | 'value' | 'number' | 'side' | 'isPlural'> & {
  /** Small letters would make it another word: "mom". */
  isInCapitals?: boolean
}

export interface Words {
  plain: WordIndex<Meaning>
  /** What stands behind a number: the 日线 of "20日线". */
  counted: WordIndex<Meaning>
  /** What stands before one, with what follows it: "차트 4개". */
  around: WordIndex<Meaning & { behind: string }>
}

const noWords = (): Words => ({ plain: new WordIndex(), counted: new WordIndex(), around: new WordIndex() })
const [WORDS, CHINESE, TAIWANESE, JAPANESE] = [noWords(), noWords(), noWords(), noWords()]
const HAN = /\p{Script=Han}/u

interface Language {
  /** Where its words with Chinese characters are known. These mean other things in Japanese, such as 上. */
  han: Words
  /** Where its verbs stand. */
  side: Word['side']
  formsOf?: (verb: string) => VerbForms
}

const CHINESE_ONES: Language = { han: CHINESE, side: 'either' }
/** Of the meanings of a word, those of the first table come first. */
const TABLES: readonly (readonly [table: string, language: Language])[] = [
  [CHINESE_WORDS, CHINESE_ONES],
  [ENGLISH_WORDS, { han: WORDS, side: 'before' }],
  [TAIWANESE_WORDS, { han: TAIWANESE, side: 'either' }],
  [JAPANESE_WORDS, { han: JAPANESE, side: 'behind', formsOf: japaneseForms }],
  [KOREAN_WORDS, { han: WORDS, side: 'behind', formsOf: koreanForms }],
]
/** In English, an "s" tells that all of them are meant. */
const COUNTABLE = new Set<Role>(['indicator', 'alerts', 'drawing', 'drawings'])

for (const [table, language] of TABLES)
  // Long rows go on in the next line, behind two blanks.
  for (const row of table.trim().replaceAll('\n  ', ' ').split('\n')) {
    const [head = '', words = ''] = row.split(';')
    const [role, value = ''] = head.trim().split(' ') as [Role, string?]
    for (const written of words.split(' ').filter(Boolean)) learn(written, role, value, language)
  }

function learn(written: string, role: Role, named: string, { han, side, formsOf }: Language): void {
  // "MA:60" is what 季线 means.
  const [value = '', number] = named.split(':')
  const isVerb = role === 'verb' || role === 'forbid'
  const hasSide = isVerb || role === 'not'
  const isEither = written.startsWith('~')
  const word = written.replace(/^~/, '').replaceAll('_', ' ').toLowerCase()
  const meaning: Meaning = {
    role,
    value,
    ...(number && { number: Number(number) }),
    ...(hasSide && { side: isEither ? 'either' : side }),
    ...(COUNTABLE.has(role) && /[a-z]s$/.test(word) && { isPlural: true }),
  }
  const words = HAN.test(word) ? han : WORDS
  // "Dont"
  if (word.includes("n't")) learn(written.replace("n't", 'nt'), role, named, { han, side })
  const forms = isVerb && formsOf?.(word)
  for (const form of forms ? forms.asking : [word]) addTo(words, form, meaning)
  for (const form of forms ? forms.wondering : []) addTo(words, form, { role: 'ask', value: '.' })
  for (const form of forms ? forms.denying : []) addTo(words, form, { ...meaning, role: 'forbid' })
}

function addTo({ plain, counted, around }: Words, word: string, meaning: Meaning): void {
  // Japanese is read as it was typed, unless it has no kana.
  for (const spelling of new Set([word, simplifiedText(word)])) {
    const [before = '', behind] = spelling.split('#')
    if (behind === undefined) plain.add(spelling, meaning)
    else if (before) around.add(before, { ...meaning, behind })
    else counted.add(behind.replace(/^[ -]/, ''), meaning)
  }
}

const FOR_JAPANESE = [WORDS, JAPANESE] as const
/** In Taiwan, 年線 is the average of 240 days, and elsewhere that of 250. */
const FOR_TAIWANESE = [WORDS, TAIWANESE, CHINESE] as const
const FOR_OTHERS = [WORDS, CHINESE, TAIWANESE] as const

export function vocabularyOf({
  isJapanese,
  isTaiwanese,
}: {
  isJapanese: boolean
  isTaiwanese?: boolean
}): readonly Words[] {
  return isJapanese ? FOR_JAPANESE : isTaiwanese ? FOR_TAIWANESE : FOR_OTHERS
}
