// The vocabulary as the cutting of texts looks it up.
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { VOCABULARY } from './vocabulary.ts'
import type { Role, Word } from './Word.ts'
import { WordIndex } from './WordIndex.ts'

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
/** By the columns of the vocabulary. The same characters mean other things in Chinese and in Japanese, such as 上. */
const HAN_WORDS = [CHINESE, WORDS, JAPANESE, WORDS]
const HAN = /\p{Script=Han}/u
/** Where the verbs of each column stand. */
const SIDES = ['either', 'before', 'behind', 'behind'] as const
/** In English, an "s" tells that all of them are meant. */
const COUNTABLE = new Set<Role>(['alerts', 'drawing'])

for (const row of VOCABULARY.trim().split('\n')) {
  const [head = '', ...cells] = row.split(';')
  const [role, value = ''] = head.trim().split(' ') as [Role, string?]
  for (const [column, cell] of cells.entries())
    for (const written of cell.split(' ').filter(Boolean)) learn(written, role, value, column)
}

function learn(written: string, role: Role, named: string, column: number): void {
  const word = written.replace(/^~/, '').replaceAll('_', ' ').toLowerCase()
  // "MA:60" is what 季线 means.
  const [value = '', number] = named.split(':')
  const isVerb = role === 'verb' || role === 'forbid'
  const meaning: Meaning = {
    role,
    value,
    ...(number && { number: Number(number) }),
    ...(isVerb && { side: written.startsWith('~') ? 'either' : SIDES[column]! }),
    ...(COUNTABLE.has(role) && /[a-z]s$/.test(word) && { isPlural: true }),
  }
  const { plain, counted, around } = HAN.test(word) ? HAN_WORDS[column]! : WORDS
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
