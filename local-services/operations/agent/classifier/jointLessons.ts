import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { hashText, mix, uniform } from '#local-services/market/random.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { readJoined, readLessons } from './examples.ts'
import { CUT, cutAtJoints, jointFeatures } from './joints.ts'
import type { Lesson } from './trainClassifier.ts'

const PAIRS = 6_000
/** Real sentences count so often, and outweigh the pairs, which are put together by chance. */
const WEIGHT = 3
/** One of so many questions is enough to learn what stands within one. */
const QUESTIONS = 3
const END = /[\s。.!！?？~～]+$/u

/** What people write between two requests. */
const BETWEEN: Record<string, readonly string[]> = {
  en: [', ', ' and '],
  zh: ['，', '，然后'],
  ja: ['、', ''],
  ko: [', ', ' '],
}
/** The ending of a Korean request, and what becomes of it before another one. */
const KOREAN_END = /(?:줘요?|주세요)$/
const KOREAN_GOES_ON = '주고'

/**
 * Teaches where one request ends and another begins: single requests have no such place, and two that are put together have
 * one. How people really do it stands in the examples that are joined.
 */
export function readJointLessons(catalogue: Catalogue): Lesson[] {
  const joined = readJoined()
  const known = new Set(joined.map((marked) => marked.replaceAll('|', '').replace(END, '')))
  const single = readLessons('requests').flatMap(({ kind, language, text }) => {
    const request = readableQuestion(text, language).replace(END, '')
    const key = hashText(request)
    const isLeftOut = (kind === 'question' && uniform(0, key) * QUESTIONS > 1) || known.has(request)
    return isLeftOut ? [] : { key, language: language.slice(0, 2), request }
  })
  const pairs = Array.from({ length: PAIRS }, (_, index) => {
    const { language, request } = pick(single, mix(1, index))
    const between = BETWEEN[language]!
    const sign = between[Math.floor(uniform(2, index) * between.length)]!
    const others = single.filter((one) => one.language === language)
    return `${request.replace(KOREAN_END, KOREAN_GOES_ON)}|${sign}${pick(others, mix(3, index)).request}`
  })
  const sentences = [
    ...single.map(({ request }) => request),
    ...pairs,
    ...Array.from({ length: WEIGHT }, () => joined).flat(),
  ]
  return sentences.flatMap((marked) => lessonsIn(marked, catalogue))
}

/** By the items' own keys and not by their places, so that one more example leaves nearly all pairs as they are. */
function pick<Item extends { key: number }>(items: readonly Item[], turn: number): Item {
  let picked = items[0]!
  let lowest = 1
  for (const item of items) {
    const drawn = uniform(turn, item.key)
    if (drawn < lowest) [picked, lowest] = [item, drawn]
  }
  return picked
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
