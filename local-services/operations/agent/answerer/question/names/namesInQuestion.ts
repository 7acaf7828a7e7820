import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { spokenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { lookUp, lookUpWritten } from '#local-services/data/catalogue/searchCatalogue.ts'
import type { Language, Texts } from '#local-services/operations/api/languages.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { contractNamed, matchName, soundingLike } from '#local-services/operations/agent/tools/findInstruments.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { MarketCode } from '#packages/core/markets/marketCode.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { lowerText, withPlainWidth } from '#packages/core/records/trimmedText.ts'
import { AT_PRICE, IS_PRICE } from '#local-services/operations/agent/answerer/question/dates/dateRules.ts'
import { withoutTimes } from '#local-services/operations/agent/answerer/question/dates/datesInQuestion.ts'
import { figuresNotTold } from '#local-services/operations/agent/answerer/question/figureWords.ts'
import { withIndicatorCodes } from './indicatorNames.ts'
import { isMarketIndex, marketIndexNamed } from './namedMarkets.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/question/dates/timeframesInQuestion.ts'
import { TOPIC_WORDS } from '#local-services/operations/agent/answerer/question/topicWords.ts'
import { BOARD, EASTERN, namesExchange, unlistedCodesIn } from './unlistedCodes.ts'
import { COMPANY, CURRENCY_PAIR, WELL_KNOWN } from './wellKnownNames.ts'
import { anyWordOf, BEYOND_FIGURES, holdsAny } from '#local-services/operations/agent/answerer/question/words.ts'

/** The page adds each unclear name with those that it could mean. */
export const UNCLEAR: Texts = {
  'zh-CN': '还不清楚问的是哪个标的。',
  'zh-TW': '還不清楚問的是哪個標的。',
  en: 'It is not clear which instrument this is about.',
  ja: 'どの銘柄についての質問かがわかりません。',
  ko: '어느 종목에 대한 질문인지 분명하지 않습니다.',
}

/** Words that say nothing about what is asked. What is left of a question without them can be a name. */
const FILLERS = anyWordOf({
  'zh-CN':
    '下一次|下次|中长期|中短期|这票|这支|(?<!应)该股(?!东)|啥时候|啥|咋样|咋|一手|每手|先看一下|先看看|先看下|看下|再说说|说说|说一下|说下|讲下|聊下|讲讲|聊聊|跟|顺便|现金流|单日最大|前[二三四五六七八九]?十[大名]?|十大|[哪第每]一?个?[天周月年]|历史上|告诉我|一盎司|每盎司|一股|每股|一桶|是多少|是(?= )|什么时候|有什么|什么|哪些|几天|那么|那|还有|还|比|帮我|我想|我|想买点|想买|买点|买|卖掉|卖|能不能|可以|能|给我|请问|请|多少|有没有|是否|这家|那家|公司|今年|去年|每年|它|看看|看一下|一下|解释|这个|那个|这张|这只|这根|股票|标的|图表|图|最近|最后|现在|今天|目前|怎么|样|的|呢|吗|了|和|K线',
  'zh-TW': '这档|K棒',
  en: "one|over|during|per|ounce|barrel|how|how's|is|are|was|has|does|do|the|a|an|of|for|on|in|at|it|its|they|them|their|this|that|these|those|what|what's|about|and|now|today|please|next|tell|show|explain|me|been|there|any|new|latest|recent|where|much|last|mark|with|from|by|than|between|i|my|you|can|did|say|mean|just|going|right|so|far|whats|wheres|hows|up|down|or|chart|market|markets|index|benchmark|stocks|stock|coin|bar|bars|candle|want to|some|good",
  ja: 'いくら|いくつ|ですか|ください|について|教えて|チャート|ローソク足|銘柄|この|その|今日|最近|いま|今|どう|どの|は|の|が|を|で|と|に|か|買|最後|現在',
  ko: '얼마예요|얼마인가요|얼마|어떤가요|어때요|어때|알려줘|알려주세요|차트|종목|지금|오늘|최근|이|그|은|는|가|의|을|를|에|대해',
})

/** A name may follow, as at the beginning of a question. */
const LEAD_IN = /^[\s，]*(?:请问?|麻烦|帮我|给我|我?想知道|告诉我|[查看问](?:一下|下|询|查|看))+/

/** Says nothing beside an instrument, and is what "How's the market?" asks about. */
const MARKET = /\b(?:markets?|index|benchmark|stocks)\b/i

/** What may be a symbol or a code: AAPL, 600519.SH, BTC/USDT, okx:BTCUSDT, AU(T+D).SGE. */
const SYMBOL = /[a-z\d]+(?:\(t\+d\))?(?:[.:/][a-z\d]+)*/gi
/** "$rivn" */
const TAGGED_CODE = /(?<=\$)[a-z]{2,5}(?![a-z\d])/gi
/** A code with its exchange can mean nothing else, so one that doesn't exist is asked back about. */
const QUALIFIED_CODE = /^(?:\d{4}\.t|(?:\d{4,6}|[a-z]{1,5}\d{3,4})\.[a-z]{2,4})$/i
/** Of a mainland share. Round numbers are amounts. */
const SHARE_CODE = /^(?:00[0-3]|30[01]|60[0135]|68[89])(?!000)\d{3}$/
/** They are codes where a name stands: "600000's volume", "the P/E of 600000". */
const ROUND_CODE =
  /(?<=^\W*|\b(?:of|for) )60[0135]000(?![\d.,]|\s*(?:[股元块万]|shares?|yuan|dollars?|rmb|usd))|60[0135]000(?=['’]s\b)/gi
/** A shorter bare number is a year, a price or a count. */
const SHORT_NUMBER = /^\d{1,4}$/
const TICKER = /^[A-Z]{3,5}$/
const LATIN = /^[a-z]/i
const MAX_NAME_LENGTH = 40
/** Characters. A longer question says enough besides, and sounding out all of its words would hold up everybody. */
const MAX_SOUNDED_OUT = 200
/** Each takes a search through the whole catalogue. Nobody compares so many instruments. */
const MAX_WORDS_LOOKED_UP = 100
/** Shorter ones begin too many names. */
const SHORT_NAME = /^(?:[a-z]{1,2}|\p{Script=Han})$/iu
const KATAKANA = /^[\p{Script=Katakana}ー]+$/u
const SHORT_KOREAN = /^\p{Script=Hangul}{1,2}$/u
/** "RIVN price today" */
const UNLISTED_CODE = /^[A-Z]{4,5}$/
/** Names like "Tesla Motors" or "TSLA". */
const LATIN_NAME = /^(?!List$)(?:[A-Z][a-z]+(?: [A-Z][a-z]+)*|[A-Z]{4,5})$/
/** What a comparison can be with beside an instrument. */
const GENERAL = anyWordOf({
  'zh-CN': '大盘|市场|行业|板块|同行|同业|历史|以往|平时|往常|其他|别的|自己|成本|负债|存款|利率|国债|通胀',
  'zh-TW': '产业|类股|通膨',
  en: 'january|february|march|april|may|june|july|august|september|october|november|december|monday|tuesday|wednesday|thursday|friday|others|peers|usual|average|before',
  ja: '市場|業界|業種|過去|普段|他|同業',
  ko: '시장|업종|업계|평소|이전|전일|전날|평균|다른',
})
/** Ends of words for times and figures: 同期, 平均, 成本价. */
const NO_NAME_END = /[期前后天日周月年均盘价面率量额线位向度势性]$/
/**
 * "和X比", "比X低", "lower than X", "Xと比べて", "X와 비교": what stands there is meant as a name, whether it is listed or
 * not. A "#" is a symbol that has been found before.
 */
const COMPARED_WITH = [
  /(?:和|跟|与|同)\s*(#|[\p{Script=Han}a-z\d]{2,10}?)\s*(?:相比|相较|对比|比)/iu,
  // Neither 量比 (the volume ratio) nor 同比 (on the year) compares with what follows.
  /(?<![量同环占亏价相对])比\s*(#|(?![较起是还哪谁])[\p{Script=Han}a-z\d]{3,10}?)\s*(?:更|还|要|高|低|强|弱|贵|便宜|多|少|大|小|好|差)/iu,
  /\b(?:[Cc]ompared? (?:it |this )?(?:with|to)|[Vv]ersus|[Vv]s\.?|[Tt]han|[Aa]gainst)\s+(#|[A-Z][\w&]+(?: [A-Z][\w&]+)*)/u,
  /(#|[\p{Script=Katakana}ー\p{Script=Han}a-z\d]{2,12})\s*と比べ/iu,
  /(#|[\p{Script=Hangul}a-z\d]{2,12}?)\s*(?:이랑|랑|와|과) ?비교/iu,
]

const JOINS = String.raw`\s*(?:,|、|，|\b(?:and|or|vs\.?|versus)\b|和|与|跟|还是|と|랑|와|과)\s*`
const BESIDE_SYMBOL = new RegExp(`#${JOINS}([A-Z]{3,5})(?![A-Za-z])|(?<![A-Za-z])([A-Z]{3,5})${JOINS}#`)

/** "那茅台呢", "what about Tesla?", "Tesla's chart": this too is meant as a name. */
const SPOKEN_OF = [
  /^\s*(?:那么?|那么|还有)?\s*(#|[\p{Script=Han}a-z\d]{2,10}?)(?:股票)?呢/iu,
  /^\s*(?:[Aa]nd|[Ww]hat about|[Hh]ow about|[Ww]hat of)\s+(#|[A-Z][\w&]+(?: [A-Z][\w&]+)*)\s*\?/u,
  /\b[Cc]harts? (?:of|for)\s+(#|[A-Z][\w&]+(?: [A-Z][\w&]+)*)/u,
  /(#|\b(?!The\b|Show\b|Open\b)[A-Z][\w&]+)['’]s chart\b/u,
]
/** What else is asked so. */
const NO_NAMES =
  /^[跟和与]|比$|同期|增[长加]|减少|提高|下降|[我你它这那是会能要什怎哪谁了]|风险|机会|原因|后来|然后|接下来|结论|其[他它余]|别的/

export interface QuestionNames {
  /** The parts that name instruments, as they were written. */
  names: readonly string[]
  /** Whether it names what another one is compared with. */
  isComparison: boolean
  /** What is left without them and without words that are understood. */
  rest: string
}

/** Answering one question asks some eight times for the names in its parts, which took a tenth of the whole answer. */
const MAX_TEXTS_KNOWN = 100
const known = new WeakMap<Catalogue, LruMap<string, QuestionNames>>()

/**
 * Finds symbols and whole names anywhere. A part of a name, and one that is not listed, count only when nothing else is
 * left of the question: "How is Lanchuan doing?", but not "Does the bank holiday matter?" Whatever stands in `titles` is
 * the name of something else.
 */
export function namesInQuestion(text: string, catalogue: Catalogue, titles: readonly string[] = []): QuestionNames {
  if (titles.length > 0) return findNames(text, catalogue, titles)
  const texts = known.get(catalogue) ?? new LruMap(MAX_TEXTS_KNOWN)
  known.set(catalogue, texts)
  const names = texts.get(text) ?? findNames(text, catalogue, [])
  texts.set(text, names)
  return names
}

function findNames(text: string, catalogue: Catalogue, titles: readonly string[]): QuestionNames {
  const untitled = titles
    .flatMap((title) => [title, simplifiedText(title)])
    .map((title) => lowerText(withPlainWidth(title)))
    .filter(Boolean)
    .toSorted((a, b) => b.length - a.length)
    .reduce((left, title) => left.replace(wholeNamePattern(title), ' '), text)
  // A strategy may be called "Weekly stop".
  const question = takeTimeframe(withoutTimes(untitled)).rest.replace(LEAD_IN, '')
  const found = new Set<string>()
  const take = (name: string) => {
    found.add(name)
    return ' # '
  }
  const codes = EASTERN.test(question) ? /^[a-z]{3,5}$/i : TICKER
  const words = [...new Set(question.match(SYMBOL))].filter(mayBeSymbol).slice(0, MAX_WORDS_LOOKED_UP)
  const tagged = new Set([...(question.match(TAGGED_CODE) ?? []), ...(question.match(ROUND_CODE) ?? [])])
  const symbols = new Set(words.filter((word) => tagged.has(word) || isSymbol(word, catalogue, codes)))
  const withoutSymbols = question.replaceAll(SYMBOL, (text) => (symbols.has(text) ? take(text) : text))
  // "AAPL or TSLA": a symbol beside one that is listed is asked back about, or another instrument would be told in its place.
  const beside = BESIDE_SYMBOL.exec(withoutSymbols)?.slice(1).find(Boolean)
  if (beside && !INDICATOR_META_MAP.has(beside)) take(beside)
  const compared = findMeant(withoutSymbols, COMPARED_WITH, catalogue)
  const meant = compared ?? findMeant(withoutSymbols, SPOKEN_OF, catalogue)
  const withoutCompared = meant && meant !== '#' ? withoutSymbols.replace(meant, take) : withoutSymbols
  // A golden cross is not about gold.
  const named = withoutCompared.replaceAll(TOPIC_WORDS, ' ').replaceAll(/['’]s\b/g, ' ')
  const lowerCase = named.toLowerCase()
  const rest = fullNamesOf(catalogue)
    .filter((name) => lowerCase.includes(name))
    .reduce((text, name) => text.replace(wholeNamePattern(name), take), named)
    .replaceAll(BEYOND_FIGURES, ' ')
    .replaceAll(FILLERS, ' ')
    .replaceAll(/[^\p{L}\d&%+\-./:_ ]/gu, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim()
  if (found.size === 0) {
    const pairs = question
      .match(CURRENCY_PAIR)
      ?.map((pair) => pair.replace(/ (?:to|in|vs) | /i, '/').replace(/[是等于能兑换合可以]+[多少几]+/, '兑'))
    for (const name of pairs ?? question.match(WELL_KNOWN) ?? question.match(COMPANY) ?? []) take(name)
  }
  // "中信银行的净利率": the figure is no part of the name.
  const figures = found.size === 0 ? figuresNotTold(rest, '') : []
  const name = figures.reduce((left, figure) => left.replace(figure, ' '), rest).trim()
  const isName = found.size === 0 && isNameAlone(name, question, catalogue)
  if (found.size === 0 && !isName) for (const code of unlistedCodesIn(rest, question)) take(code)
  // "砚禾气车现在什么价" has one wrong character.
  if (found.size === 0 && !isName && question.length <= MAX_SOUNDED_OUT) {
    const words = rest.split(' ').filter((word) => /^\p{Script=Han}{3,8}$/u.test(word))
    const [misspelt] = words.filter((word) => soundingLike(catalogue, word).length > 0)
    if (misspelt) take(misspelt)
  }
  return {
    isComparison: compared !== undefined,
    ...(isName
      ? { names: [marketIndexNamed(name) ?? name], rest: '' }
      : { names: inOrder([...found], question), rest }),
  }
}

/** As a comparison should list them. */
function inOrder(names: readonly string[], text: string): string[] {
  const placeOf = (name: string) => text.toLowerCase().indexOf(name.toLowerCase())
  return names.toSorted((one, other) => placeOf(one) - placeOf(other))
}

/** Whether a text such as "那茅台呢" or "And AAPL yesterday?" asks nothing by itself. */
export function saysOnlyNames(text: string, catalogue: Catalogue): boolean {
  const { names } = namesInQuestion(text, catalogue)
  const rest = names.reduce((left, name) => left.replaceAll(name, ' '), takeTimeframe(withoutTimes(text)).rest)
  return !MARKET.test(rest) && !/[\p{L}\d]/u.test(rest.replaceAll(FILLERS, ' '))
}

/** The name or the "#" that stands where one of the patterns has a name. */
function findMeant(text: string, patterns: readonly RegExp[], catalogue: Catalogue): string | undefined {
  for (const pattern of patterns) {
    const [, name] = pattern.exec(text) ?? []
    if (name === undefined) continue
    if (name === '#') return name
    // "比特币低于" begins with a name, and compares nothing.
    const isOther = NO_NAMES.test(name) || holdsAny(name, GENERAL, TOPIC_WORDS, BEYOND_FIGURES)
    if (isOther || INDICATOR_META_MAP.has(name) || startsNameAfter('比', name, catalogue)) continue
    // "和瀚辰银行和砚禾汽车对比" compares with both.
    const parts = name.split(/[和跟与及、]/)
    if (parts.length > 1 && parts.some((part) => matchName(catalogue, part).length > 0)) continue
    // A Latin symbol that is listed has become a "#", so this is no "USD".
    if (LATIN.test(name) && !LATIN_NAME.test(name)) continue
    const isUnlisted = !NO_NAME_END.test(name) && name.replaceAll(FILLERS, '').trim().length >= 2
    if (isUnlisted || matchName(catalogue, name).length > 0) return name
  }
  return undefined
}

function isNameAlone(text: string, question: string, catalogue: Catalogue): boolean {
  // The number of "RSI(7)" is no name.
  if (!/\p{L}/u.test(text) || text.length > MAX_NAME_LENGTH || SHORT_NAME.test(text)) return false
  // "How far off the high?" is not about the offshore yuan.
  const isPart = /^[a-z]{3,4}$/.test(text) ? wholeNamePattern(text) : undefined
  if (
    matchName(catalogue, text).some(
      (one) =>
        !isPart ||
        spokenNamesOf(one)
          .concat(one.displaySymbol)
          .some((name) => isPart.test(name)),
    )
  )
    return true
  if (!holdsAny(question, TOPIC_WORDS) || INDICATOR_META_MAP.has(text)) return false
  if (UNLISTED_CODE.test(text)) return true
  // An English sentence begins with a capital letter.
  return !question.trim().startsWith(text) && LATIN_NAME.test(text)
}

function mayBeSymbol(text: string): boolean {
  if (namesExchange(text)) return true
  const isWord = SHORT_NUMBER.test(text) || holdsAny(text, FILLERS) || holdsAny(text, TOPIC_WORDS)
  return !isWord && text.length <= MAX_NAME_LENGTH
}

/** `codes` are those of coins. */
function isSymbol(text: string, catalogue: Catalogue, codes: RegExp): boolean {
  if (
    contractNamed(text, catalogue) !== undefined ||
    QUALIFIED_CODE.test(text) ||
    SHARE_CODE.test(text) ||
    namesExchange(text) ||
    lookUpWritten(catalogue, text).length > 0
  )
    return true
  return codes.test(text) && lookUp(catalogue, `${text}/USDT`).length > 0
}

/** In these markets, every share goes by four digits, which elsewhere are a year or a price. */
const MARKETS_OF_FOUR_DIGITS: Partial<Record<Language, MarketCode>> = { ja: 'JP', 'zh-TW': 'TW' }
const FOUR_DIGITS = new RegExp(
  String.raw`(?<![\w.,:/-]|[到至]\s*|${AT_PRICE})\d{4}(?!\s*(?:[年月日号天周週股株张枚点本根个%％]|まで|だっ)|[.,:/-]?\w|${IS_PRICE})`,
  'gi',
)

/** "7334の最近のニュースは？": with its market, such a code is a name like any other. */
export function withMarketOfCodes(question: string, { markets, request, language }: Reading): string {
  const { catalogue } = markets
  const shown = request.context && catalogue.find(request.context.instrumentId)?.market
  const own = Object.values(MARKETS_OF_FOUR_DIGITS).find((market) => market === shown)
  const market = own ?? MARKETS_OF_FOUR_DIGITS[language]
  if (!market) return question
  return question.replaceAll(FOUR_DIGITS, (code) => {
    return catalogue.findBySymbol(`${code}.${market}`)?.displaySymbol ?? code
  })
}

/** The instruments that a question names without a doubt. */
export function idsNamedIn(question: string, catalogue: Catalogue): string[] {
  return namesInQuestion(withIndicatorCodes(question), catalogue).names.flatMap((name) => {
    const matches = matchName(catalogue, name)
    return matches.length === 1 ? matches[0]!.instrumentId : []
  })
}

export function withoutNames(text: string, catalogue: Catalogue): string {
  return namesInQuestion(text, catalogue).names.reduce((rest, name) => rest.replaceAll(name, ' '), text)
}

/** Names that aren't listed, beside one that is. Left out in silence, they would seem to be part of the answer. */
export function unlistedNamesIn(rest: string, question: string): string[] {
  return [...new Set([...unlistedCodesIn(rest, question), ...(rest.match(WELL_KNOWN) ?? [])])]
}

/** "恒晨药业今天涨了吗" names a company that isn't listed, and asks for no industry. */
export function asksOnlyAboutUnlisted(question: string, catalogue: Catalogue): boolean {
  const { names, rest } = namesInQuestion(question, catalogue)
  const [name = '', ...others] = names
  // The index of a market is named by its symbol, which the question needn't hold.
  const isName =
    name.replace(COMPANY, '') === '' ||
    unlistedCodesIn(name, question).some((code) => question.includes(code)) ||
    companiesMissing(question, catalogue).includes(name)
  return name !== '' && isName && others.length === 0 && (rest === '' || rest === name) && !BOARD.test(question)
}

/** Well-known names that the catalogue lacks, as in "Is Tesla in my watchlist?" */
export function companiesMissing(question: string, catalogue: Catalogue): string[] {
  return (question.match(WELL_KNOWN) ?? []).filter((name) => matchName(catalogue, name).length === 0)
}

/** What may be names where several things are compared. One alone may be anything. */
export function namesLeftIn(rest: string): string[] {
  const words = wordsLeftIn(rest)
  return words.length > 1 ? words : []
}

/** "瀚辰银行和白酒哪个强" and "Which is stronger, AAPL or liquor?" mean both as names, whether they are listed or not. */
const CHOSEN_FROM =
  /([\p{Script=Han}]{2,8}?)(?:和|与|跟|还是)([\p{Script=Han}]{2,8}?)\s*(?:哪[个只支]|谁)|\b(?:([a-z]{3,}) )?or ([a-z]{3,})(?=\W*(?:$|which|who|what))/iu
/** The same where particles show what is a name. */
const CHOSEN_FROM_TWO = [
  /([\p{Script=Katakana}\p{Script=Han}ー]{2,})と([\p{Script=Katakana}\p{Script=Han}ー]{2,}?)(?:[、，,はの]|では|うち|方)*(?:どちら|どっち)/u,
  /(\p{Script=Hangul}{2,}?)(?:이랑|랑|와|과|하고) ?([\p{Script=Hangul}A-Z]{2,}?)(?:은|는)? ?(?:중|둘|뭐|누가|어느)/u,
]

/** Parts of names, such as "黄金" beside the name of another instrument, and what that one is compared with. */
export function partNamesIn(rest: string, question: string, catalogue: Catalogue): string[] {
  const asked = withoutTimes(question)
  const chosenFrom = CHOSEN_FROM.exec(asked)?.slice(1) ?? []
  const two = CHOSEN_FROM_TWO.flatMap((pattern) => pattern.exec(asked)?.slice(1) ?? [])
  const words = wordsLeftIn(rest)
    .slice(0, MAX_WORDS_LOOKED_UP)
    .filter((word) => chosenFrom.includes(word) || matchName(catalogue, word).length > 0)
  return [...new Set([...two.filter((name) => !holdsAny(name, GENERAL, TOPIC_WORDS)), ...words])]
}

function wordsLeftIn(rest: string): string[] {
  return rest
    .split(' ')
    .filter(
      (word) => !holdsAny(word, GENERAL) && !isMarketIndex(word) && /^(?:\p{Script=Han}{2,8}|[a-z]{3,})$/iu.test(word),
    )
}

/** "比特币多少钱" holds the name of a coin, and compares nothing. */
function startsNameAfter(first: string, text: string, catalogue: Catalogue): boolean {
  return matchName(catalogue, first + text.slice(0, 2)).length > 0
}

/** What a text names and when, without what it asks of it. */
export function withoutTopics(text: string): string {
  return text.replaceAll(TOPIC_WORDS, ' ')
}

const fullNames = new WeakMap<Catalogue, string[]>()

/** Longest first, so that a name inside another one is not taken for it. */
function fullNamesOf(catalogue: Catalogue): string[] {
  let names = fullNames.get(catalogue)
  if (!names) {
    const texts = new Set(catalogue.instruments.flatMap(spokenNamesOf).map((name) => name.toLowerCase()))
    fullNames.set(catalogue, (names = [...texts].toSorted((a, b) => b.length - a.length)))
  }
  return names
}

function wholeNamePattern(name: string): RegExp {
  const text = name.replaceAll(/[$()*+.?[\\\]^{|}]/g, String.raw`\$&`)
  if (/^[a-z]/.test(name)) return new RegExp(String.raw`(?<![a-z\d])${text}(?![a-z\d])`, 'iu')
  // "ドローダウン" holds the name of the Dow.
  if (KATAKANA.test(name)) return new RegExp(String.raw`(?<![\p{Script=Katakana}ー])${text}(?!ン)`, 'iu')
  // "이유가" (the reason) holds "유가" (the price of oil).
  return new RegExp(SHORT_KOREAN.test(name) ? String.raw`(?<!\p{Script=Hangul})${text}` : text, 'iu')
}
