// The vocabulary as the cutting of texts looks it up.
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { VOCABULARY } from './vocabulary.ts'
import type { Role, Word } from './Word.ts'
import { WordIndex } from './WordIndex.ts'
import { JAPANESE_WORDS } from './words/japanese.ts'
import { KOREAN_WORDS } from './words/korean.ts'
import { TAIWANESE_WORDS } from './words/taiwanese.ts'
import { japaneseForms, koreanForms, type VerbForms } from './words/verbForms.ts'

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
const [WORDS, CHINESE, JAPANESE] = [noWords(), noWords(), noWords()]
const HAN = /\p{Script=Han}/u

interface Language {
  /** Where its words with Chinese characters are known. These mean other things in Japanese, such as 上. */
  han: Words
  /** Where its verbs stand. */
  side: Word['side']
  formsOf?: (verb: string) => VerbForms
}

const ENGLISH_ONES: Language = { han: WORDS, side: 'before' }
const CHINESE_ONES: Language = { han: CHINESE, side: 'either' }
const JAPANESE_ONES: Language = { han: JAPANESE, side: 'behind', formsOf: japaneseForms }
const KOREAN_ONES: Language = { han: WORDS, side: 'behind', formsOf: koreanForms }
/** With the languages of their columns. */
const TABLES: readonly (readonly [string, ...Language[]])[] = [
  [VOCABULARY, CHINESE_ONES, ENGLISH_ONES],
  [TAIWANESE_WORDS, CHINESE_ONES],
  [JAPANESE_WORDS, JAPANESE_ONES],
  [KOREAN_WORDS, KOREAN_ONES],
]
/** In English, an "s" tells that all of them are meant. */
const COUNTABLE = new Set<Role>(['indicator', 'alerts', 'drawing', 'drawings'])

for (const [table, ...languages] of TABLES)
  // Long rows go on in the next line, behind two blanks.
  for (const row of table.trim().replaceAll('\n  ', ' ').split('\n')) {
    const [head = '', ...cells] = row.split(';')
    const [role, value = ''] = head.trim().split(' ') as [Role, string?]
    for (const [column, language] of languages.entries())
      for (const written of (cells[column] ?? '').split(' ').filter(Boolean)) learn(written, role, value, language)
  }

function learn(written: string, role: Role, named: string, { han, side, formsOf }: Language): void {
  // "MA:60" is what 季线 means.
  const [value = '', number] = named.split(':')
  const isVerb = role === 'verb' || role === 'forbid'
  const isEither = written.startsWith('~')
  const word = written.replace(/^~/, '').replaceAll('_', ' ').toLowerCase()
  const meaning: Meaning = {
    role,
    value,
    ...(number && { number: Number(number) }),
    ...(isVerb && { side: isEither ? 'either' : side }),
    ...(COUNTABLE.has(role) && /[a-z]s$/.test(word) && { isPlural: true }),
  }
  const words = HAN.test(word) ? han : WORDS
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

const [FOR_JAPANESE, FOR_OTHERS] = [
  [WORDS, JAPANESE],
  [WORDS, CHINESE],
] as const

export function vocabularyOf(isJapanese: boolean): readonly Words[] {
  return isJapanese ? FOR_JAPANESE : FOR_OTHERS
}
