// Names that no list has, in small letters or in those of Japanese and Korean, where no capital marks them.
import { isRareWord } from '#local-services/operations/agent/classifier/classify.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { chineseSubjectIn } from './chineseSubject.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { figuresNotTold } from '#local-services/operations/agent/answerer/question/figureWords.ts'
import { correctSpelling } from '#local-services/operations/agent/answerer/question/spelling.ts'
import { TOPIC_WORDS } from '#local-services/operations/agent/answerer/question/topicWords.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

/** What is told of an instrument, and stands beside its name. */
const TOLD_EN =
  'news|headlines|price|chart|quote|volume|trend|earnings|results|dividends?|valuation|shares?|stock|levels|support|resistance|rsi|macd|return|high|low|clos(?:e|ing)|opening'
const TOLD_KO =
  '주가|주식|시세|가격|차트|거래량|거래대금|배당금?|실적|매출|영업이익|순이익|시가총액|시총|[종시고저]가|최[고저]가|추세|흐름|전망|지지|저항|[일주월]봉|\\d+일선|얼마|몇|어때|어떤|올랐|내렸|떨어'
/** "Did the rblx go up": what is asked right behind a name. */
const MOVES_EN = 'up|down|go|going|rise|fall|drop|close|open|hit|break'
/** Companies that go by an ordinary word, and are meant where nothing but a name can stand. */
const NAMES_THAT_ARE_WORDS = /^(?:snap|oracle|zoom|hood|shell|unity|block)$/
/** Capitals mark names by themselves. */
const WORD = String.raw`([a-z]{3,})(?=['’]s\b|(?![\p{L}\d'’-]))`
/** 楽天モバイル is one name. */
const NO_KATAKANA = String.raw`(?<![\p{Script=Katakana}\p{Script=Han}ー])`
/** With these, words end that are more than a name. */
const NO_KOREAN_ENDING = '(?<![폭세률량값선권은는이가을를에의도와과랑터별로서고면한된인할던만지해다])'
/** "The present price", "the fair price", "the first half" */
const NO_KOREAN_NAME = '(?!(?:적정|해당|현시점|반기|연중|전날|오전장|장초반)의? |이건 )'
/**
 * Where a question names what it is about. In small letters, a name is told from other words by its place, and because next
 * to nobody else uses it.
 */
const SUBJECTS = [
  // What the question before has asked stands behind "And rblx?"
  String.raw`^\W*(?:and|or|but) ${WORD}(?=\W*$|\?| (?:how|what)\b)`,
  String.raw`\b(?:how|what)(?:['’]?s|['’]?re| is| are| was| were| did| does| do| has| about) ${WORD}`,
  String.raw`^\W*(?:(?:and|so|ok|hey) )?(?:is|was|did|has|does|will|can|could) ${WORD}(?= )`,
  String.raw`^\W*(?:is|was|did|has|does|will|can|could) the ${WORD}(?= (?:stock |shares? )?(?:${MOVES_EN})\b)`,
  String.raw`\bthe ${WORD} (?:price|stock|shares|chart)\b`,
  String.raw`([a-z]{3,})['’]s `,
  String.raw`\b(?:price|volume|high|low|far|much|why) (?:did|does|has|is) ${WORD}`,
  String.raw`\b(?:going on|happening|wrong) with ${WORD}`,
  String.raw`\b(?:${TOLD_EN}) (?:of|for|on|in|at) ${WORD}`,
  String.raw`^\W*${WORD} (?:${TOLD_EN}|today|now)\b`,
  String.raw`${NO_KATAKANA}([\p{Script=Katakana}ー]{4,})(?=[の株は、 今]|って|いくら|最近|どう)`,
  String.raw`^[^\p{L}\d]*(\p{Script=Hangul}{2,}?)[은는]\?`,
  String.raw`^[^\p{L}\d]*${NO_KOREAN_NAME}(\p{Script=Hangul}{2})[은는이가]? (?:(?:지금|요즘|최근|현재|많이) )*(?:${TOLD_KO}|내렸|올랐|떨어)`,
  String.raw`^[^\p{L}\d]*${NO_KOREAN_NAME}(\p{Script=Hangul}{3,}?)${NO_KOREAN_ENDING}[은는이가의]? (?:(?:지금|오늘|어제|요즘|최근|현재|올해) )*(?:${TOLD_KO})`,
].map((pattern) => new RegExp(pattern, 'u'))
const ONE_WORD = /^[^\p{L}\d]*([a-z]{3,}|[\p{Script=Katakana}ー]{3,}|\p{Script=Hangul}{2,})[^\p{L}\d]*$/iu
/** Where a name may stand as well as another word. */
const LIKELY_PLACES = [
  String.raw`^\W*${WORD}`,
  String.raw`\b(?:happened to|of|for|on|in|with|vs|and|or|than|at|does|did|is|has) ${WORD}`,
  String.raw`(?<!\b(?:an?|the|my|your|its|their|this|that|on|any) )\b${WORD} (?:${TOLD_EN})\b`,
  String.raw`${NO_KATAKANA}([\p{Script=Katakana}ー]{4,})`,
  String.raw`^[^\p{L}\d]*(\p{Script=Hangul}{3,}?)${NO_KOREAN_ENDING}[은는이가의]?(?= )`,
].map((pattern) => new RegExp(pattern, 'gu'))
/** No names, but forms of verbs and qualities. */
const ENGLISH_FORMS = /(?:ing|ed|ly|ment|tions?|ness|able|ive|ical|ous|ish|est|ful|ity|ies|ier)$/

/** "How is rivn?", "リビアンの株価は？": what such a question is about, though nobody here knows it. */
export function rareNamesIn(question: string): string[] {
  const asked = withoutDates(question).toLowerCase().replaceAll(/\s+/g, ' ')
  // The last character of 목표주가, the price target, is also a particle.
  const figures = figuresNotTold(asked, '')
  // Whatever is told of an instrument stands where its price may stand.
  const ofPrice = figures.reduce(
    (text, figure) => text.replace(figure, /[a-z]$/.test(figure) ? 'price' : figure),
    asked,
  )
  const names = SUBJECTS.flatMap((pattern) => pattern.exec(ofPrice)?.[1] ?? []).filter((name) => {
    return !figures.some((figure) => figure.startsWith(name))
  })
  // A phone begins every question with a capital.
  const written = question.trim().replace(/^[A-Z](?=[a-z])/, (letter) => letter.toLowerCase())
  return [
    ...[...new Set(names)].filter((name) => written.includes(name) && mayBeName(name)),
    ...chineseSubjectIn(question),
  ]
}

/** "루닛 최근 3개월" and "lucid today" say nothing but a name and days. */
export function nameBesideDays(question: string): string[] {
  const rest = withoutDates(question)
  const name = rest === question ? undefined : ONE_WORD.exec(rest)?.[1]
  return name !== undefined && mayBeName(name.toLowerCase()) ? [name] : []
}

/**
 * What may be names, but isn't sure enough to be asked back about. `rest` is what nothing else has read of the question. In the
 * examples, every other one of them is a name, and one question in a hundred has any.
 */
export function doubtfulNamesIn(rest: string, question: string): string[] {
  const names = LIKELY_PLACES.flatMap((pattern) => Array.from(question.matchAll(pattern), ([, name]) => name!))
  return [...new Set(names)].filter((name) => rest.includes(name) && mayBeName(name))
}

/** Whether a word that stands in the place of a name is one, and not what people say of any instrument. */
export function mayBeCompany(word: string): boolean {
  return isRareWord(word) || NAMES_THAT_ARE_WORDS.test(word)
}

function mayBeName(word: string): boolean {
  return (
    mayBeCompany(word) &&
    !ENGLISH_FORMS.test(word) &&
    correctSpelling(word) === word &&
    !holdsAny(word, TOPIC_WORDS) &&
    !INDICATOR_META_MAP.has(word.toUpperCase()) &&
    figuresNotTold(word, '').length === 0
  )
}
