import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { uniform } from '#local-services/market/random.ts'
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
  const single = readLessons('requests').flatMap(({ kind, language, text }, index) => {
    const request = readableQuestion(text, language).replace(END, '')
    const isLeftOut = (kind === 'question' && index % QUESTIONS > 0) || known.has(request)
    return isLeftOut ? [] : { language: language.slice(0, 2), request }
  })
  const pairs = Array.from({ length: PAIRS }, (_, index) => {
    const pick = <Item>(items: readonly Item[], turn: number) => items[Math.floor(uniform(turn, index) * items.length)]!
    const { language, request } = pick(single, 1)
    const others = single.filter((one) => one.language === language)
    return `${request.replace(KOREAN_END, KOREAN_GOES_ON)}|${pick(BETWEEN[language]!, 2)}${pick(others, 3).request}`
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
