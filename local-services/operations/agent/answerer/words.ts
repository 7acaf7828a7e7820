import type { Texts } from '#local-services/operations/api/languages.ts'

/** Words that say nothing about what is asked. What is left of a question without them can be a name. */
const FILLERS: Texts<string[]> = {
  'zh-CN': [
    '帮我',
    '请问',
    '请',
    '看看',
    '看一下',
    '一下',
    '这个',
    '那个',
    '最近',
    '现在',
    '今天',
    '目前',
    '怎么',
    '样',
    '的',
    '呢',
    '吗',
    '了',
    '和',
  ],
  'zh-TW': [
    '幫我',
    '請問',
    '請',
    '看看',
    '看一下',
    '一下',
    '這個',
    '那個',
    '最近',
    '現在',
    '今天',
    '目前',
    '怎麼',
    '樣',
    '的',
    '呢',
    '嗎',
    '了',
    '和',
  ],
  en: [
    'how',
    "how's",
    'is',
    'are',
    'was',
    'has',
    'does',
    'do',
    'the',
    'a',
    'an',
    'of',
    'for',
    'on',
    'in',
    'at',
    'it',
    'its',
    'this',
    'that',
    'what',
    "what's",
    'about',
    'and',
    'now',
    'today',
    'please',
    'tell',
    'show',
    'me',
    'been',
    'there',
    'where',
    'much',
    'big',
  ],
  ja: [
    'ですか',
    'ください',
    'について',
    '教えて',
    'この',
    'その',
    '今日',
    '最近',
    'いま',
    '今',
    'どう',
    'どの',
    'は',
    'の',
    'が',
    'を',
    'で',
    'と',
    'に',
    'か',
  ],
  ko: [
    '어떤가요',
    '어때요',
    '어때',
    '알려줘',
    '알려주세요',
    '지금',
    '오늘',
    '최근',
    '이',
    '그',
    '은',
    '는',
    '가',
    '의',
    '을',
    '를',
    '에',
    '대해',
  ],
}

const LATIN = /^[a-z]/i
const FILLER_WORDS = allWords(FILLERS)

export function allWords(texts: Texts<string[]>): string[] {
  return Object.values(texts).flat()
}

/** Whole words only, in a language that has spaces. */
export function holdsWord(text: string, word: string): boolean {
  return text.search(wordPattern(word)) >= 0
}

/** Longer words go first, so that none is cut by a shorter one inside it. */
export function withoutWords(text: string, words: readonly string[] = FILLER_WORDS): string {
  const longestFirst = words.toSorted((a, b) => b.length - a.length)
  return longestFirst.reduce((rest, word) => rest.replaceAll(wordPattern(word), ' '), text)
}

const patterns = new Map<string, RegExp>()

function wordPattern(word: string): RegExp {
  let pattern = patterns.get(word)
  if (!pattern) {
    pattern = LATIN.test(word) ? new RegExp(String.raw`(?<![a-z\d])${word}(?![a-z\d])`, 'gi') : new RegExp(word, 'g')
    patterns.set(word, pattern)
  }
  return pattern
}
