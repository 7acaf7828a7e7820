import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { uniform } from '#local-services/market/random.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { readJoined, readLessons } from './examples.ts'
import { CUT, cutAtJoints, jointFeatures } from './joints.ts'
import type { Lesson } from './trainClassifier.ts'

const PAIRS = 12_000
/** The share of pairs whose first request has something around it. */
const AROUND = 0.4
/** Real sentences count so often, and outweigh the pairs, which are put together by chance. */
const WEIGHT = 3
/** One of so many questions is enough to learn what stands within one. */
const QUESTIONS = 3
const SEVERAL_SENTENCES = /[。！？；]\s*\S|[.!?;]\s+\S/u
const END = /[\s。.!！?？~～]+$/u

interface Manner {
  /** What people write between two requests. */
  between: readonly string[]
  /** What they put around one of them, and what belongs to it. */
  around: readonly (readonly [place: RegExp, words: string])[]
}

/** The ending of a Korean request, and what becomes of it before another one. Only then may a mere blank part them. */
const KOREAN_END = /(?:줘요?|주세요)$/
const KOREAN_GOES_ON = '주고'
/** With its verb. Not all that comes of it is good Korean, but the endings are what tells where a request ends. */
const KOREAN_REQUEST = /해? ?(?:줘요?|주세요)$/

const MANNERS: Record<string, Manner> = {
  en: {
    between: [', ', ' and ', ', then ', ', and ', ' ', ' and then ', ', but '],
    around: [
      [/^/, "don't "],
      [/^/, 'no need to '],
      [/^/, "I don't want to "],
      [/^/, 'once it falls to 1500 '],
      [/$/, ' in red'],
      [/$/, ' for the last 3 months'],
    ],
  },
  zh: {
    between: ['，', '，', '，然后', ' ', '，再', '，顺便', ''],
    around: [
      [/^/, '不要'],
      [/^/, '先别'],
      [/^/, '不用'],
      [/^/, '跌破1500就'],
      [/$/, '，红色'],
      [/$/, '，最近三个月的'],
    ],
  },
  ja: {
    between: ['、', '、', '', 'それから'],
    around: [
      [/して$/, 'しないで'],
      [/して$/, 'する必要はありません'],
      [/を(\p{Script=Han}{2,4})して$/u, 'の$1は不要'],
      [/^/, '1500を割ったら'],
      [/^/, '赤で'],
      [/^/, '過去3か月で'],
    ],
  },
  ko: {
    between: [', ', ' 그리고 ', ' ', ' '],
    around: [
      [KOREAN_REQUEST, '하지 말고'],
      [KOREAN_REQUEST, '할 필요 없고'],
      [KOREAN_REQUEST, '는 필요 없고'],
      [/^/, '1500 아래로 떨어지면 '],
      [/^/, '빨간색으로 '],
      [/^/, '최근 3개월간 '],
    ],
  },
}

/**
 * Teaches where one request ends and another begins: single requests have no such place, and two that are put together have
 * one. How people really do it stands in the examples that are joined.
 */
export function readJointLessons(catalogue: Catalogue): Lesson[] {
  const joined = readJoined()
  const known = new Set(joined.map((marked) => marked.replaceAll('|', '').replace(END, '')))
  const single = readLessons('requests').flatMap(({ kind, language, text }, index) => {
    const request = readableQuestion(text, language).replace(END, '')
    const isLeftOut =
      (kind === 'question' && index % QUESTIONS > 0) || SEVERAL_SENTENCES.test(text) || known.has(request)
    return isLeftOut ? [] : { language: language.slice(0, 2), request }
  })
  const requestsIn = (language: string) => single.filter((one) => one.language === language)
  const byLanguage = new Map(Object.keys(MANNERS).map((language) => [language, requestsIn(language)]))
  const pairs = Array.from({ length: PAIRS }, (_, index) => {
    const pick = <Item>(items: readonly Item[], turn: number) => items[Math.floor(uniform(turn, index) * items.length)]!
    const { language, request } = pick(single, 1)
    const { between, around } = MANNERS[language]!
    const [place, words] = uniform(2, index) < AROUND ? pick(around, 3) : [END, '']
    const one = request.replace(place, words).replace(KOREAN_END, KOREAN_GOES_ON)
    const joint = pick(between, 4)
    if (language === 'ko' && joint === ' ' && !one.endsWith('고')) return ''
    return `${one}|${joint}${pick(byLanguage.get(language)!, 5).request}`
  })
  const sentences = [
    ...single.map(({ request }) => request),
    ...pairs,
    ...Array.from({ length: WEIGHT }, () => joined).flat(),
  ]
  return sentences.flatMap((marked) => lessonsIn(marked, catalogue))
}

/** The sentence has a "|" wherever something else begins. */
function lessonsIn(marked: string, catalogue: Catalogue): Lesson[] {
  const sentence = marked.replaceAll('|', '')
  const cuts = [...marked.matchAll(/\|/g)].map(({ index }, count) => index - count)
  const lessons: Lesson[] = []
  let lastCut = 0
  const cutting = cutAtJoints(sentence, (joint) => {
    const end = sentence.length - joint.right.length
    const isCut = cuts.some((cut) => cut > lastCut && cut >= end - joint.sign.length && cut <= end)
    if (isCut) lastCut = end
    lessons.push({ kind: isCut ? CUT : 'whole', features: jointFeatures(joint, catalogue) })
    return isCut
  })
  while (!cutting.next().done);
  return lessons
}
