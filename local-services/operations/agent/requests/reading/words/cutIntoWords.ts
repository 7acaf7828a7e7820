// Cuts a typed text into known words, so that each character belongs to one.
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { numberAt } from './numbers.ts'
import { INDICATOR_WORDS } from './indicatorWords.ts'
import { vocabularyOf, type Meaning, type Words } from './knownWords.ts'
import { LONGEST_AVERAGE, type Role, type Word } from './Word.ts'
import { WordIndex } from './WordIndex.ts'

/** The text is in small letters and simplified characters. */
export interface TextToCut {
  text: string
  /** As it was typed, with each character in its place. */
  typed: string
  /** Those of the user's workspace: instruments, scripts, groups. */
  names: readonly Pick<WordIndex<Meaning>, 'at'>[]
  /** What was read before, such as dates, by its first character. */
  known: ReadonlyMap<number, Word>
  isJapanese: boolean
  isTaiwanese?: boolean
}

const KANA = /[\p{Script=Hiragana}\p{Script=Katakana}]/u

/** Without `language`, only kana tell a Japanese text from a Chinese one. */
export function readableText(
  typed: string,
  language?: string,
): Pick<TextToCut, 'text' | 'typed' | 'isJapanese' | 'isTaiwanese'> {
  const text = readableQuestion(typed, language).toLowerCase().replaceAll('’', "'")
  const isJapanese = KANA.test(text) || language?.startsWith('ja') === true
  return { text, typed, isJapanese, isTaiwanese: language === 'zh-TW' }
}

const COSTS: Partial<Record<Role, number>> = { drop: 1.1, ending: 1.1, instrument: 1.05, type: 1.02, days: 0.9 }
const UNKNOWN_COST = 8
const GUESS_COST = 4
/** Shorter words are one slip from too many others. */
const SHORTEST_GUESS = 5
/** Each unknown word is compared with a part of the vocabulary, and nobody types a request as long as this. */
const LONGEST_TEXT_TO_GUESS = 400

/** The cheapest way to cut the text, which is the one with the fewest words. */
export function cutIntoWords(given: TextToCut): Word[] {
  const { text } = given
  const best: ({ cost: number; word: Word } | undefined)[] = []
  for (let start = 0; start < text.length; start++) {
    const costBefore = start === 0 ? 0 : best[start]?.cost
    if (costBefore === undefined) continue
    for (const word of wordsAt(given, start)) {
      const cost = costBefore + costOf(word, text)
      const known = best[word.end]
      if (!known || cost < known.cost) best[word.end] = { cost, word }
      else if (known.word.start === start && word.role !== 'unknown') addMeaning(known.word, word)
    }
  }
  const words: Word[] = []
  for (let end = text.length; end > 0; end = words.at(-1)!.start) words.push(best[end]!.word)
  return joinUnknown(words.reverse(), text)
}

/** "Close" is a verb and a price. */
function addMeaning(word: Word, other: Word): void {
  const others = word.others ?? []
  const isNew = [word, ...others].every(({ role, value, number }) => {
    return role !== other.role || value !== other.value || number !== other.number
  })
  if (isNew) word.others = [...others, other]
}

/** A code such as 600519 is rather a share than a price. */
const CODE = /^(?:\d{5,}|0\d{3,})$/

function costOf({ role, isGuess, start, end }: Found, text: string): number {
  if (role === 'instrument' && CODE.test(text.slice(start, end))) return 0.95
  if (role === 'space' || role === 'stop') return 0
  return role === 'unknown' ? UNKNOWN_COST : isGuess ? GUESS_COST : (COSTS[role] ?? 1)
}

type Found = Word & { isGuess?: boolean }

function* wordsAt({ text, typed, names, known, isJapanese, isTaiwanese }: TextToCut, start: number): Generator<Found> {
  const vocabulary = vocabularyOf({ isJapanese, isTaiwanese })
  const read = known.get(start)
  if (read) yield read
  yield* signsAt(text, start, isJapanese)
  yield* countedAt(text, start, vocabulary)
  if (!isInsideWord(text, start)) {
    for (const index of [...vocabulary.map(({ plain }) => plain), INDICATOR_WORDS, ...names])
      for (const { word, meanings } of index.at(text, start))
        if (endsAt(text, start + word.length))
          for (const meaning of meanings)
            if (
              canStand(meaning, word, text, start) &&
              !(meaning.isInCapitals && typed.slice(start, start + word.length) !== word.toUpperCase())
            )
              yield { ...meaning, start, end: start + word.length }
    yield* aroundAt(text, start, vocabulary)
  }
  yield unknownAt(text, start)
}

const PAUSE = /[ \u3000()（）]*[,，。.、;；!！:：~～…\n]+\s*|[ \u3000()（）]+/y
/** "Add an indicator: MACD" is one request. */
const BLANK = /^[ \u3000()（）]*(?:[:：] *)?$/
const QUESTION = /\s*[?？]+\s*/y
const QUOTED = /[“「『«"]([^“”「」『』«»"\n]{1,60})[”」』»"]|'([^'\n]{1,60})'(?![a-z])/y
/** "14:30", 10時30分 */
const CLOCK = /\d{1,2}(?::\d{2}|[点時]\d{1,2}分|시 ?\d{1,2}분)(?: ?[ap]m)?/y
const PERIOD_SIGN = /[。.!！;；\n]/

function* signsAt(text: string, start: number, isJapanese: boolean): Generator<Found> {
  const pause = matchAt(PAUSE, text, start)
  if (pause) {
    const role = BLANK.test(pause) ? 'space' : 'stop'
    const value = PERIOD_SIGN.test(pause) ? 'end' : pause === '、' && !isJapanese ? 'list' : ''
    yield { role, value, start, end: start + pause.length }
  }
  const question = matchAt(QUESTION, text, start)
  if (question) yield { role: 'ask', value: '?', start, end: start + question.length }
  const clock = matchAt(CLOCK, text, start)
  if (clock) yield { role: 'clock', value: '.', start, end: start + clock.length }
  const quoted = matchAt(QUOTED, text, start)
  if (quoted) yield { role: 'name', value: '', start, end: start + quoted.length }
}

/** A number, alone or with what it counts. */
function* countedAt(text: string, start: number, vocabulary: readonly Words[]): Generator<Found> {
  // "CCI below -100"
  const isNegative = text[start] === '-' && !/[a-z\d]/.test(text[start - 1] ?? '')
  if (isNegative) yield* negativeAt(text, start)
  const number = numberAt(text, start)
  if (!number) return
  const end = start + number.length
  const from = /[ -]/.test(text[end] ?? '') ? end + 1 : end
  for (const { word, meanings } of vocabulary.flatMap(({ counted }) => [...counted.at(text, from)]))
    if (endsAt(text, from + word.length))
      for (const meaning of meanings) {
        // "One day" is no average, and the line of "2000 선" neither.
        // "A bit"
        if (text.startsWith('一点', start)) continue
        // "005930 daily" names a share.
        const isCode = CODE.test(text.slice(start, end)) && meaning.role !== 'number'
        // "600 선" is a line, and "20선" an average.
        const isApart = from > end && /^[가-힣]$/.test(word)
        const isNoAverage = isApart || /[a-z]/.test(text[start]!) || number.value > LONGEST_AVERAGE
        const isOther = isCode || (meaning.role === 'indicator' && isNoAverage)
        if (!isOther) yield { ...meaning, number: number.value, start, end: from + word.length }
      }
  if (number.isPlain && !/[a-z%％]/.test(text[end] ?? ''))
    yield { role: 'number', value: '#', number: number.value, start, end }
}

function* negativeAt(text: string, start: number): Generator<Found> {
  const number = numberAt(text, start + 1)
  if (number?.isPlain) {
    const end = start + 1 + number.length
    yield { role: 'number', value: '#', number: -number.value, start, end }
  }
}

function* aroundAt(text: string, start: number, vocabulary: readonly Words[]): Generator<Found> {
  for (const { word, meanings } of vocabulary.flatMap(({ around }) => [...around.at(text, start)])) {
    const from = start + word.length
    const number = numberAt(text, text[from] === ' ' ? from + 1 : from)
    if (!number) continue
    const end = (text[from] === ' ' ? from + 1 : from) + number.length
    for (const { behind, ...meaning } of meanings)
      if (text.startsWith(behind, end)) yield { ...meaning, number: number.value, start, end: end + behind.length }
  }
}

const LATIN_WORD = /[a-z]+(?:['’][a-z]+)?/y

function unknownAt(text: string, start: number): Found {
  const word = matchAt(LATIN_WORD, text, start) ?? String.fromCodePoint(text.codePointAt(start)!)
  const end = start + word.length
  const guess = word.length < SHORTEST_GUESS || text.length > LONGEST_TEXT_TO_GUESS ? undefined : guessFor(word)
  return guess ? { ...guess, start, end, isGuess: true } : { role: 'unknown', value: '', start, end }
}

/** The one meaning that is a single slip away: "remve", "chnage". With another letter, "apple" would be "apply". */
function guessFor(word: string): Meaning | undefined {
  const near = vocabularyOf({ isJapanese: false })[0]!
    .plain.beginningWith(word[0]!)
    // "I removed it" tells what was done.
    .filter((known) => isOneSlip(word, known.word) && word !== `${known.word}d`)
    .flatMap(({ meanings }) => meanings)
  return new Set(near.map(({ role, value }) => `${role} ${value}`)).size === 1 ? near[0] : undefined
}

function isOneSlip(one: string, other: string): boolean {
  if (Math.abs(one.length - other.length) > 1 || other.length < SHORTEST_GUESS) return false
  let same = 0
  while (same < one.length && one[same] === other[same]) same++
  const [rest, otherRest] = [one.slice(same), other.slice(same)]
  const isSwapped = rest[0] === otherRest[1] && rest[1] === otherRest[0] && rest.slice(2) === otherRest.slice(2)
  return isSwapped || rest.slice(1) === otherRest || rest === otherRest.slice(1)
}

const ENDINGS = new Set<Role>(['ending', 'to', 'object', 'just', 'and', 'also'])

/** Endings follow a word. Korean words of one syllable begin one, unless they may be endings. */
function canStand({ role }: Meaning, word: string, text: string, start: number): boolean {
  const before = text[start - 1] ?? ' '
  const isBehind = !/[\s,，.。、]/.test(before)
  if (role === 'ending') return isBehind
  const isKorean = /^[가-힣]/.test(word)
  if (!isKorean || (word.length > 1 && !ENDINGS.has(role))) return true
  return ENDINGS.has(role) ? isBehind : !/[가-힣]/.test(before)
}

function isInsideWord(text: string, start: number): boolean {
  const [before = '', first] = [text[start - 1], text[start]!]
  return /[a-z]/.test(first) ? /[a-z'’]/.test(before) : /\d/.test(first) && /[\d.]/.test(before)
}

/** Neither a letter nor a digit goes on. */
function endsAt(text: string, end: number): boolean {
  return !/[a-z][a-z]|\d\d/.test(text.slice(end - 1, end + 1))
}

function matchAt(pattern: RegExp, text: string, start: number): string | undefined {
  pattern.lastIndex = start
  return pattern.exec(text)?.[0]
}

const HAN = /^\p{Script=Han}+$/u

/** Unknown characters beside one another are one word, with a small one between them: 花里胡哨. What looks like an ending within a Korean one is none: 반도체. */
function joinUnknown(words: readonly Word[], text: string): Word[] {
  const joined: Word[] = []
  let torn = -1
  for (const word of words) {
    const whole = text.slice(joined[torn]?.start, word.end)
    const isAround = torn === joined.length - 2 && joined.at(-1)?.role === 'drop' && HAN.test(whole)
    const isOne = torn === joined.length - 1 || isAround || /^[가-힣]+$/.test(whole)
    // The endings of verbs belong to no noun: the 인 of 코인.
    const isPart = word.role === 'unknown' || (word.value === 'verb' && torn === joined.length - 1)
    if (isPart && torn >= 0 && isOne) joined.push({ ...joined.splice(torn)[0]!, end: word.end })
    else joined.push(word)
    if (isPart) torn = joined.findLastIndex(({ role }) => role === 'unknown')
  }
  return joined
}
