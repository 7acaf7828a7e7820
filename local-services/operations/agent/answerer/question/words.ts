import { toDigits } from '#local-services/operations/canvases/sentences/spokenWords.ts'
import { LANGUAGES, type Texts } from '#local-services/operations/api/languages.ts'

const LATIN = /^[a-z]/i

/**
 * Finds any of the words in a text, longer ones first. Each text of the lists holds words with "|" between them. People
 * mix languages, so those of all five count. A language with spaces has whole words.
 */
export function anyWordOf(...lists: Partial<Texts>[]): RegExp {
  const words = lists.flatMap((list) => Object.values(list).flatMap((text) => text.split('|')))
  const longestFirst = [...new Set(words)].toSorted((a, b) => b.length - a.length)
  const latin = longestFirst.filter((word) => LATIN.test(word)).join('|')
  const others = longestFirst.filter((word) => !LATIN.test(word))
  const whole = latin && String.raw`(?<![a-z\d])(?:${latin})(?![a-z\d])`
  return new RegExp([whole, ...others].filter(Boolean).join('|'), 'gi')
}

/** For a short list, whose words of all languages are one text. */
export function anyWord(words: string): RegExp {
  return anyWordOf({ en: words })
}

export function holdsAny(text: string, ...lists: readonly RegExp[]): boolean {
  return lists.some((words) => text.search(words) >= 0)
}

/** The keys of the rows whose words a text holds. */
export function keysIn<Key extends string>(text: string, rows: Record<Key, RegExp>): Key[] {
  return (Object.keys(rows) as Key[]).filter((key) => holdsAny(text, rows[key]))
}

/** Takes the words of several lists out of a text, a longer one before those that it contains. */
export function withoutWords(text: string, ...lists: readonly RegExp[]): string {
  const found = lists.flatMap((words) => [...text.matchAll(words)]).toSorted((a, b) => b[0].length - a[0].length)
  return found.reduce((rest, { index, 0: word }) => {
    const end = index + word.length
    return rest.slice(index, end) === word ? rest.slice(0, index) + ' '.repeat(word.length) + rest.slice(end) : rest
  }, text)
}

const KEEPING: Texts = {
  'zh-CN':
    '能拿(?![回来几])|拿得住|能不能拿|可以拿(?![回来])|值得拿|继续拿|拿着吗|能持有|可以持有|继续持有|持有还是|还是持有',
  'zh-TW': '抱得住|可以抱|继续抱|抱着吗',
  en: 'should i hold|should i still hold|can i hold|can i still hold|would you hold|keep holding|worth holding|still a hold|hold or sell|sell or hold',
  ja: '持っていて|持ってて|持ち続け|保有し続け|保有していて',
  ko: '들고 가도|들고 있어도|보유해도|계속 보유|홀딩해도',
}
/** "还能拿吗", "Should I hold?" */
export const ASKS_TO_KEEP = anyWordOf(KEEPING)

/** Words that ask for a reason, a forecast or advice. The figures are told then too, but they don't answer. */
export const BEYOND_FIGURES = anyWordOf(KEEPING, {
  'zh-CN':
    '超预期|为什么|为何|原因|预测|未来(?=[一二两三四五六半\\d]个?[周月年])|接下来(?=[一二两三四五六半\\d]个?[周月年])|会不会|会涨|会跌|明天|下周|应该|该不该|该买|该卖|该(?=\\s*吗)|入场|要不要|能不能买|能不能追|能买|可以买|可以进(?=\\s*[吗么])|该跑|上车|合适|抄底|买入|卖出|建议',
  'zh-TW': '买进',
  en: 'beat|good company|would you put the|would you put a|would you put my|why|because|will|predict|forecast|tomorrow|next week|should|would you take|would you get in|would you enter|would you wait|buy|sell|worth buying|good entry|time to get in|time to get out|advice',
  ja: 'なぜ|理由|予想|予測|明日|来週|べき|買い|売り|入っても',
  ko: '왜|이유|예측|전망|내일|다음 주|사도|들어가도|사야|팔아야|매수|매도',
})

/** "Is that high?" */
export const IS_HIGH = [
  String.raw`\bis (?:that|this|it) (?:(?:very|really|too|rather|quite) )?(?:high|low)\b`,
  '(?:算|是)?(?:不是)?(?:很|偏|太)?[高低](?:吗|不[高低])',
  '(?:高い|低い)(?:です|のです|ほうです|方です)か',
  '(?:높은|낮은) ?(?:거|편|건)(?:이?야|인가요|이에요|예요)',
].join('|')
/** It is about the figure that was told last. */
export const ASKS_IF_HIGH = new RegExp(
  String.raw`^(?:and |[这那]个?|[それこ]+は|[그이](?:거|게|건) )?(?:${IS_HIGH})\P{L}*$`,
  'iu',
)

/** What moved a price can't be told by rules, but what was published may tell it. */
export const WHY = /为什么|为何|为啥|原因|怎么回事|\b(?:why|what caused|what moved)\b|なぜ|理由|왜|이유/i

/** "Don't open MACD" and "Should I add MACD?" ask for no change. */
export const ASKS_NOTHING = anyWordOf({
  'zh-CN': '不要|(?<![特分区级类个识])别(?![的人处])|不用|为什么|是否|该不该|怎么|如何|吗',
  'zh-TW': '',
  en: "don't|do not|not|never|without|why|should|how|what|when|does|is|are",
  ja: 'しないで|ないで|なぜ|べき|どう|ですか',
  ko: '하지 마|말고|왜|어떻게|나요|까요',
})

/** "前十大股东", "top 10 gainers", "成交额最大的5只". */
const COUNT_ASKED =
  /(?:前|排名前)\s*(\d{1,2}|[二三四五六七八九]?十|[三四五六七八九])(?![\d天日周月年%％])|\b(?:top|first) (\d{1,2})\b(?!%)|\b(\d{1,2}) (?:largest|biggest|best|worst|strongest|weakest|smallest|top|most|stocks|companies)\b|(\d{1,2}|[二三四五六七八九]?十|[三四五六七八九])[只支档家](?!均)|(\d{1,2}) ?(?:銘柄|社|종목|개(?!월))|上位(\d{1,2})|상위 ?(\d{1,2})/i

/** How many lines the answer is to have. */
export function countAskedIn(question: string): number | undefined {
  const written = COUNT_ASKED.exec(question)?.slice(1).find(Boolean)
  return written === undefined ? undefined : Number(toDigits(written))
}

export type Words<Key> = readonly { key: Key; word: string }[]

export function toWords<Key extends string>(rows: Partial<Record<Key, Partial<Texts> | string>>): Words<Key> {
  const words = Object.entries<Partial<Texts> | string | undefined>(rows).flatMap(([key, row]) => {
    const lists = typeof row === 'object' ? LANGUAGES.map((language) => row[language] ?? '') : [row ?? '']
    return lists.flatMap((list) =>
      list
        .toLowerCase()
        .split('|')
        .filter(Boolean)
        .map((word) => ({ key: key as Key, word })),
    )
  })
  return words.toSorted((a, b) => b.word.length - a.word.length)
}

const SPELT = /[a-z\d]/

/** "MA" is no part of "MACD", while Chinese has no spaces. */
export function holdsWord(text: string, word: string): boolean {
  for (let start = text.indexOf(word); start >= 0; start = text.indexOf(word, start + 1)) {
    const [before, after] = [text[start - 1] ?? '', text[start + word.length] ?? '']
    const isApart = !(SPELT.test(before) && SPELT.test(word[0]!)) && !(SPELT.test(after) && SPELT.test(word.at(-1)!))
    if (isApart) return true
  }
  return false
}
