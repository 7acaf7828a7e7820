// Cuts a question into what it asks for, one thing after the other.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { Guess } from '#local-services/operations/agent/classifier/Classifier.ts'
import { withNameSigns } from '#local-services/operations/agent/classifier/textFeatures.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/indicatorNames.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { WELL_KNOWN } from '#local-services/operations/agent/answerer/wellKnownNames.ts'
import {
  ABOVE,
  BELOW,
  holdsAny,
  PRICE,
  pricesIn,
  withoutWords,
} from '#local-services/operations/agent/answerer/words.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { ALERT, ENDS_ON, REACHES, waitsForSeveral } from './alertConditions.ts'
import {
  ADD,
  ALL_VERBS,
  ANY_CHANGE,
  BLANK_AT_VERB,
  changeAskedBy,
  changesIn,
  cutAtVerbs,
  hasChartVerb,
  HIDES,
  PAUSE,
  REMOVE,
  saysOnly,
  takesAway,
  turnsOff,
  visibilityAskedIn,
  type Change,
} from './verbs.ts'
import { chartsInRequest, nameOtherCharts } from './chartsInRequest.ts'
import { findDrawingType } from './drawingsInRequest.ts'
import { cutException, KEEPS, LIST, wishIn } from './spared.ts'
import { INDICATORS, REST } from './indicatorRequests.ts'
import { indicatorsNamedIn, ONLY_PERIODS, shownIndicatorsIn, withIndicatorNames } from './indicatorsInRequest.ts'
import { namesNothing } from './instrumentsInRequest.ts'
import { colorIn, withoutLooks } from './looks.ts'
import { ALERTS } from './manageAlerts.ts'
import { INTO_IT, NEW_GROUP, WATCHLIST } from './memberRequests.ts'
import { forbids, isOrder, requestIn, withoutForbidding, withoutPoliteness } from './requestIn.ts'

/** A point within a number or a short form such as "U.S." ends nothing. */
const SENTENCE_END = /(?<=[?!？！。;；\n]|(?<=[\p{L}\d]{3}|\p{Script=Hangul}|[^\s]\s+\d+[a-z]?)\.(?=\s))/u
/** May stand between two things that are asked for. A comma within a number doesn't. */
const JOINT = RegExp(
  `(${[
    String.raw`,(?!\d)\s*(?:(?:and|then|but|also|while)\b ?)*|[，、]|\b(?:and|then|but)\b(?: (?:then|also)\b)*`,
    String.raw`(?<=\b(?:on|off)) (?=[a-z]+ (?:on|off)\b)|(?<=[a-z])(?<!\b(?:can|could|would|will) you) (?=i mean(?:t)? |just (?:turn|switch|pause|mute|hide|stop) |not (?:[a-z]+ ){0,2}[a-z]+\W*$)`,
    '(?<!合)并(?![且列排])|然后|然後|(?<=了)(?=重新[画标加])|接着|接著|并且|並且|顺便|順便|同时|同時|但是?|不过|不過',
    '(?<=[^\\s，]{3}\\s?)(?<!不)再(?!次|见|見)|(?<=[^\\s，]{3})(?:看看|看一下)(?=.{2})',
    String.raw`(?<=\bleft [^,.]{1,12}) (?=right\b)|(?<=\bright [^,.]{1,12}) (?=left\b)`,
    '(?<=左边[^，。]{1,12})(?<![和跟])(?=右边)|(?<=右边[^，。]{1,12})(?<![和跟])(?=左边)',
    '(?<=上面[^，。]{1,12})(?<![和跟])(?=下面)|(?<=下面[^，。]{1,12})(?<![和跟])(?=上面)',
    '(?<=(?:[し消出]|外し|変え|描い|引い|入れ|開い|加え)て)(?=[^\\s、。!！?？]{4})(?!くだ|下さ|くれ|も(?!う)|は|ほし|欲し|おい|おき|いる|いま|いい|から|しま)',
    `(?<=[せさえらかけめわれ]ずに)(?=.{2})|(?<=(?:らない|不要だ?|ません)(?:から|ので)|(?:${ANY_CHANGE})(?:じゃ|では)なく(?:て(?!も))?)(?=.{2})`,
    String.raw`그리고|(?<![라다자냐]고)(?<!(?<!지[는도]?|${ANY_CHANGE}) 말고)(?<=[가-힣]고|하되)\s|(?<=지만|는데)\s`,
  ].join('|')})`,
  'iu',
)

/** "If it drops below 1900", "在1900、2000": this says nothing without what follows. */
const CONDITION =
  /^\W*(?:at|在|到)?\s*\d[\d.]*\s*$|^[\s，]*(?:怎[么样]|如何|能不能|可不可以|为什么)[\s，]*$|^\W*(?:if|when|once|as soon as|after)\b|^[\s，]*(?:如果|要是|等|一旦|万一|当)|(?:时|時|就|的话|的話|たら|れば|면)\s*$/i
/** Something has to happen first. The bounds keep a long text that repeats such words from taking seconds. */
export const WAITS =
  /\b(?:if|when|once|as soon as|after|until)\b.{0,200}(?:\d|\b(?:above|below|over|under|cross\w*|close[sd]?|opens?|breaks?|falls?|rises?|drops?)\b)|(?:如果|要是|一旦|等|当|[到过過破上下])[^，。]{0,40}\d[^，。]{0,40}(?:就|再|(?<!小)[时時]|的话|的話)|(?:突破|跌破|站上|金叉|死叉|收[盘盤])[^，。]{0,40}(?:就|再|之?[后後])|たら|れば|(?:[으하가오르지넘되])면 (?!돼|됩|되[고니요])/i
/** "No, the weekly one" takes the place of what was asked for just before. */
export const CORRECTS =
  /^\W*(?:不[对是]|[哦噢]不|说?错了|no(?=\W*$|\s*[,，.!]|\s+(?:i|the|make|not|wait|sorry|it|that|to|go)\b)|nope|sorry|wait|i mean(?:t)?|いや|違う|아니|아니요)(?=$|[\s,，、.。!！])[\s,，、.。!！]*(?:是|应该是|i mean(?:t)?|make that)?\s*/iu
/** The request before isn't meant any more: "Delete my alerts, never mind", "全删了，算了别删". */
export const RETRACTS =
  /^\W*(?:(?:actually|wait|oh|no),? )*(?:never ?mind|forget (?:it|that|about it)|(?:just )?kidding|scratch that|(?:actually|wait),? no|(?<=\b(?:actually|wait|no),? )(?:leave|keep) (?:it|them))\W*$|^[\s，]*(?:还是|那)?算了吧?(?:还是)?(?:(?:[别別]|不要?|先不)(?:删|清|[动動]|改|[关關]|加|弄|用)?)?了?吧?[\s。！]*$|^\W*やっぱり?(?:いい|やめ(?:て|ておく|とく)?|なし)(?:です|や|わ)?\W*$|^\W*(?:아니야?,? ?)?(?:됐어|취소|그만둬)요?\W*$/i

export const QUESTION_END = /[?？吗呢]\s*$/u
const TIMEFRAME: Guess<ClauseKind> = { kind: 'chart.timeframe', probability: 1 }
const OPEN: Guess<ClauseKind> = { kind: 'chart.open', probability: 1 }

/** Below it, the classifier doesn't know what a part asks for. */
const SURE = 0.5
const ASIAN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/u
/** Such an English part has no verb of its own: "the one at 2200", "to my watchlist", "Foobar to my list", "resistance". */
const BARE =
  /^\W*(?:#|the|an?|one|my|both|all|to|at|on|of|with|for|in|from|\d[\d.]*)(?![a-z])|^\W*[a-z]+[^\w#]*$|^\W*(?!add|put|save)[a-z]+ to my\b/i
const AVERAGES =
  /均[线線]|移[动動]平均[线線]?|이평선|이동평균선?|(?<!\d)\d+\s*[日天周週月]|\b(?:(?:simple|exponential|moving|days?|weeks?|\d+-day) ?)*averages?\b/gi
const KEEPS_AN_EYE = /^[^，。]{0,3}(?:盯|看[着著])|^\W*(?:please )?keep an eye on it\b/i
const TAKES_OUT = /빼고\s*$/
/** The verbs that put something on a list. "Open BTC" asks for its chart. */
const LISTS = /\b(?:add|put)\b|(?<!叠)加|新增|追加|入れ|추가|넣어/i
/** "Create a group and put AAPL in it" asks for one thing. */
const GOES_ON = /\b(?:it|them)\b|其中|里面|[进進]去/i
const NOUNS = /指标|指標|参数/g
/** What stands between names and numbers. */
const BETWEEN =
  /[的和与跟及或]|一起|\b(?:the|and|or|both|too|as well|please)\b|[をはがとやも]|와|과|랑|을|를|도|은|는/gi

/** "只留RSI和MACD", "别的都不要" */
const ONLY = /只[留保剩]|だけ残して|만 남기/
/** "I want only RSI on the chart", "RSIだけにして" */
const ALONE_WANTED =
  /^\W*(?:I )?(?:(?:want|need) (?:only|just)|(?:only|just) (?:want|need))(?: to (?:see|have))? (?:the )?(.+?)(?: on (?:the|my) chart)?(?: please)?\W*$|^[\s，]*(?:图上)?我?只(?:想|需)?要(?:留|有)?(.+?)(?:就[行好够可]以?了?)?[\s。！]*$|^(.+?)だけ(?:に(?:して|したい)|でいい)\S*$|^(.+?)만 ?(?:있으면|필요)\S*(?: ?돼\S*)?\W*$/iu
const ONLY_THIS = /^[\s，]*[只就]|^\W*(?:only|just)\b|だけ|만(?=\W*$)/i
const OTHERS_UNWANTED = /^[\s，]*((?:其[他它余]的?|[别別]的|剩下的?)全?都?)(?:不要|不用|不需要)了?[\s。！]*$/
/** Beside the bars. */
const UNWANTED_VIEW =
  /^\W*(?:不要|不需要|no|without)(?: the)? ?(网格|格[线線]|成交量|grid ?lines|grid|volume(?: bars)?)\W*$|^\W*(网格[线線]?|成交量|グリッド|出来高|격자|거래량)(?:也|は|도|은)? ?(?:不要|不用|いらない|필요 ?없)\S*\s*$/i
/** Something on the chart is not wanted, which asks for it to go. */
const UNWANTED = RegExp(
  [
    String.raw`^[\s，]*(?:算了|还是|那|就)?我?(?:再也)?(?:不想?|[别別])再?(?:要|用|看[到见]?|需要)(?!了)(?:看|用)?(.+?)了?[\s。！]*$`,
    String.raw`^\W*(?:I )?(?:really )?(?:do not|don['’]?t|no longer|never) (?:want|wanna|need|like)(?:(?: to)? see)? (.+?)(?: any ?(?:more|longer)| again)?\W*$`,
    String.raw`^[\s，]*(?:算了)?(.+?)(?:都?(?:[别別]|不想?)(?:要|用|看)了|都不[要用看])[\s。！]*$`,
    String.raw`^\W*(?:no(?: more)?|without)(?: the)? (.+?)(?: please)?\W*$`,
    String.raw`^(?:もう)?(.+?)[はがも也都]?(?:もう)?(?:[い要]らない|[い要]りません|不要|必要(?:ない|ありません)|見たく(?:ない|ありません)|邪魔)(?:です|から|ので|し)?[\s。]*$`,
    String.raw`^(.+?)(?:은|는|이|가|도)? ?(?:이제 |더 ?이상 )?(?:필요 ?없(?:어요?|고|으니까?|습니다)|안 ?써요?|됐(?:고|어요?)|보기 ?싫(?:어요?|고|습니다))[\s.]*$`,
  ].join('|'),
  'iu',
)
/** "I'm in a meeting, mute the alerts": a reason needs no answer beside the request. */
export const REASON = RegExp(
  [
    String.raw`^\W*(?:I(?:['’]?m| am| have|['’]ve)|it(?:['’]?s| is)|they(?:['’]re)?|that(?:['’]?s| is)|going to|gonna)\b[^?]*$`,
    '^(?!.*(?:什么|怎|哪|[谁誰]|几|多少|吗)).*了[啊啦吧]?[\\s。，,!！]*$',
    '^[^?？]*(?:太[^平阳陽]{1,3}|看不清.*|[开開]会中?呢?|上班|休息)[\\s。，,!！]*$',
    '(?:から|ので|し|けど)[\\s、。]*$',
    '(?:니까?|는데|어서|아서)[\\s,.]*$',
  ].join('|'),
  'iu',
)
/** "别显示成交量" asks for the same as "hide the volume". */
const NOT_SHOWN =
  /(?:[别別]|不要|不用|(?<=能|可以|能否|请)不)再?显示了?|\b(?:(?:do|(?:can|could|would|will) you(?: please)?) not|don['’]?t) (?:show|display)\b(?! me)|[をは]?表示しないで|(?:표시하|보여 ?주)지 ?(?:마세요|마|말고)/i
const NOT_WATCHED = /^(.+?)[也都]?(?:[别別]|不要|不用)再?[放留]?在?自[选選]股?里?了?[\s。！]*$/
const NOT_ALERTED =
  /^[\s，]*(?:[让把])?(?:提醒|预警|警示)?[都先也]*(?:[别別]|不要|不用)再?[响響吵叫]了?[\s。！]*$|^[\s，]*(?:先|以后|以後)?(?:[别別]|不要|不用)再?(?:提醒|通知)我?了?[\s。！]*$|^\W*(?:do not|don['’]?t) (?:alert|notify|ping|message) me(?: any ?more)?\W*$|^\W*もう通知しないで\W*$|^\W*(?:이제 )?(?:알리지|알려 ?주지) ?(?:마|말아)\S*\W*$/i
const NO_ALERT = /^\W*no alerts?\b/i
/** "先别显示四个图" only waits with something. */
const SURE_TO_HIDE = 0.8
const HIDES_THINGS = /^(?:indicator|draw)\.hide$|^chart\.view$|^analysis\.show$/

export interface Clause {
  /** As it stands in the question. */
  text: string
  /** Its words for what it is about, or those of the clause before: "just pause them". */
  things: string
  /** What it makes an exception of. */
  spared: string
  /** What it may ask for, the likeliest first. */
  guesses: readonly Guess<ClauseKind>[]
  /** What is to be done where its verb says otherwise: "不要KDJ" and "别显示成交量" want these to go. */
  meant?: Change
  /** All things of its kind are meant, though it names none: "只留RSI". */
  isForAll?: boolean
}

export function clauseOf(text: string, guesses: Clause['guesses']): Clause {
  return { text, guesses, ...cutException(text) }
}

/**
 * Characters. Whatever follows such a long part belongs to it, and both are read together at the end. To read them anew with
 * each further part took ten seconds for the longest question.
 */
const MAX_JOINED_LENGTH = 1000

/**
 * Returns the parts of the question that ask for something of their own. A name or a number belongs to the part before it,
 * as in "Add AAPL, TSLA to my watchlist", and a condition to what waits for it.
 *
 * It pauses after each part, since a part that goes on is read anew as a whole: a thousand of them take a second.
 */
export function* clausesOf(
  question: string,
  request: TurnRequest,
  catalogue: Catalogue,
): Generator<undefined, Clause[]> {
  const guessesOf = (text: string): Clause['guesses'] => {
    const asked = classifyClause(text, catalogue)
    // "加ma60，红色"
    const guesses = asked[0]!.probability < SURE ? classifyClause(withoutLooks(text), catalogue) : asked
    const plain = chartsInRequest(text, request)?.rest
    // "5m on the right"
    const isTimeframe = plain !== undefined && takeTimeframe(plain).timeframe && isNameAlone(plain, catalogue)
    if (isTimeframe && !namesInstrument(plain, catalogue)) return [TIMEFRAME]
    // "BTC on the right" would be a name alone, and "add a second chart" no request.
    const needsChart = plain === undefined || guesses[0]!.kind === 'chart.layout' || isNameAlone(plain, catalogue)
    // Elsewhere, the words for a chart would make it a request about charts.
    if (needsChart) {
      const [{ kind, probability }] = guesses as [Guess<ClauseKind>]
      const isUnknown = probability < SURE || kind === 'question' || kind === 'other'
      const isOpened = isUnknown && plain !== undefined && namesInstrument(plain, catalogue)
      return isOpened && isNameAlone(plain, catalogue) ? [OPEN] : guesses
    }
    const plainGuesses = classifyClause(plain, catalogue)
    return plainGuesses[0]!.probability >= SURE ? plainGuesses : guesses
  }
  const read = (text: string): Clause => {
    return saidOtherwiseIn(text, request, catalogue) ?? clauseOf(text, guessesOf(cutException(text).things))
  }
  const cutAtBlanks = function* (clause: Clause): Generator<undefined, Clause[]> {
    const texts = clause.text.length > MAX_JOINED_LENGTH ? [] : partsOf(clause.text)
    if (texts.length < 2) return [clause]
    const parts: Clause[] = []
    for (const text of texts) {
      const [last, next] = [parts.at(-1), read(text)]
      const isApart = last && (standsAlone(text) || forbids(last.text)) && isCutBetween(last, next, request, catalogue)
      if (last && !isApart) parts.splice(-1, 1, read(last.text + text))
      else parts.push(next)
      yield
    }
    return parts.length < 2 ? [clause] : parts
  }
  const found: Clause[] = []
  const sentences = question.split(SENTENCE_END).filter((sentence) => /[\p{L}\d]/u.test(sentence))
  for (const sentence of sentences) {
    const clauses: Clause[] = []
    let joint = ''
    for (const [index, part] of withoutPoliteness(sentence).split(JOINT).entries()) {
      const last = clauses.at(-1)
      if (index % 2 === 1 || !/[\p{L}\d]/u.test(part)) {
        joint += part
        continue
      }
      if (last && last.text.length > MAX_JOINED_LENGTH) {
        last.text += joint + part
        joint = ''
        continue
      }
      const next = read(last ? part : joint + part)
      const whole = last && !isCutBetween(last, next, request, catalogue) && read(last.text + joint + part)
      // "Find Disney and open it" would be a question as a whole.
      const isLost = whole && asks(whole) && !asks(next) && changesIn(part).length > 0
      if (whole && !isLost) clauses.splice(-1, 1, whole)
      else clauses.push(next)
      joint = ''
      yield
    }
    const end = clauses.at(-1)
    if (end && end.text.length > MAX_JOINED_LENGTH) clauses.splice(-1, 1, read(end.text))
    for (const clause of clauses) {
      for (const one of yield* cutAtBlanks(clause)) found.push(...perThing(one, request))
      yield
    }
  }
  const clauses: Clause[] = []
  const removing = found.filter(({ text, meant }) => meant || takesAway(text))
  const readBesideOthers = (clause: Clause, index: number): Clause => {
    if (saysWhatStays(clause, found[index + 1]) && removing.some(({ text }) => text !== clause.text)) {
      return { ...clause, guesses: [{ kind: 'keep', probability: 1 }] }
    }
    const before = found[index - 1]
    // "Add it to my watchlist, no alerts"
    const isAdded = before && /add$|open$/.test(before.guesses[0]!.kind)
    if (isAdded && NO_ALERT.test(clause.text))
      return { text: clause.text, things: '', spared: '', guesses: [{ kind: 'keep', probability: 1 }] }
    const last = clauses.at(-1)
    const other = (before && otherThan(before, clause, request)) ?? (last && sameAs(last, clause, request, catalogue))
    if (other) return other
    // "BTC 빼고 ETH 넣어줘"
    if (TAKES_OUT.test(clause.text) && found[index + 1]?.guesses[0]!.kind === 'watch.add') {
      return { ...clause, guesses: [{ kind: 'watch.remove', probability: 1 }], meant: 'remove' }
    }
    const [{ kind: own, probability }] = clause.guesses as [Guess<ClauseKind>]
    // "거래량 숨기고 그리드도 꺼줘"
    const isLikeBefore = own === before?.guesses[0]!.kind && probability < SURE && requestIn(clause.text) !== undefined
    const kind = before && (isLikeBefore ? own : kindAfter(before, clause, request, catalogue))
    return kind ? { ...clause, guesses: [{ kind, probability: 1 }] } : clause
  }
  for (const [index, clause] of found.entries()) {
    clauses.push(readBesideOthers(clause, index))
    yield
  }
  return clauses
}

/** "Hide the volume, the grid too", "别删画线，提醒也是": what has no verb of its own shares that of the clause before. */
function sameAs(before: Clause, clause: Clause, request: TurnRequest, catalogue: Catalogue): Clause | undefined {
  if (clause.meant || !TOO.test(clause.text) || hasVerb(clause.text.replace(NO_VERB, ' ')) || forbids(clause.text))
    return undefined
  if (!before.meant && forbids(before.text)) return { ...clause, guesses: [{ kind: 'keep', probability: 1 }] }
  // "还有几个画线" asks how many there are.
  if (requestIn(clause.text) === undefined || ASKS_COUNT.test(clause.text)) return undefined
  const change = before.meant ?? changeAskedBy(before.guesses[0]!.kind, before.things)
  // Only alerts can pause.
  const meant = change === 'pause' ? 'hide' : change
  if (meant !== 'remove' && meant !== 'hide') return undefined
  const things = clause.things.replace(TOO, ' ')
  const guesses = classifyClause(`hide ${things}`, catalogue)
  // A crosshair is no line of the user's.
  const sort = guesses[0]!.kind === 'chart.view' ? undefined : sortOf(things, request)
  return { ...clause, things, meant, ...(sort ? toChange(sort, meant) : { guesses }) }
}
const ASKS_COUNT = /几|多少|몇|いくつ|何[本個]/
/** Things whose names begin like "draw". */
const NO_VERB = /画线|그리드/
const TOO =
  /^[\s，]*(?:还有|以及|连同)|也(?:是|一样|一起)?[\s。！]*$|\b(?:also|too|as well)\b|も(?:です|同じ)?[\s。]*$|(?<=[가-힣])도(?:요| 같이)?[\s.]*$/i

/** Each sort of things has a handler of its own. */
export function sortOf(text: string, { indicators }: TurnRequest): 'alert' | 'draw' | 'indicator' | undefined {
  if (indicatorsNamedIn(text, indicators).length > 0 || holdsAny(text, INDICATORS)) return 'indicator'
  return holdsAny(text, ALERTS) ? 'alert' : findDrawingType(text) === undefined ? undefined : 'draw'
}

export function toChange(
  sort: NonNullable<ReturnType<typeof sortOf>>,
  change: Change | undefined,
): Pick<Clause, 'guesses'> {
  const kind = sort === 'alert' || change === 'remove' ? (`${sort}.remove` as const) : (`${sort}.hide` as const)
  return { guesses: [{ kind, probability: 1 }] }
}

/** "Clear all drawings and indicators", "delete my alerts and lines" */
function perThing(clause: Clause, request: TurnRequest): Clause[] {
  const { things, guesses, meant = changeAskedBy(guesses[0]!.kind, things) } = clause
  const isSeen = guesses[0]!.kind.endsWith('.hide') && meant === 'show'
  const change = isSeen || HIDES.test(things) ? meant : 'remove'
  const parts = new Map<ReturnType<typeof sortOf>, { things: string; isForAll: boolean }>()
  for (const part of isSeen || clause.meant || holdsAny(things, REMOVE) ? things.split(LIST) : []) {
    const isNamed = namesIndicatorIn(part, request)
    // "别删我的线，把指标清一清"
    if (forbids(part)) return [clause]
    const sort = sortOf(part, request)
    const others = parts.get(sort)?.things ?? ''
    if (sort) parts.set(sort, { things: `${others} ${part}`, isForAll: sort === 'indicator' && !isNamed })
  }
  // "I want only MACD", which the chart lacks.
  const isMissing = clause.isForAll && namesMissingIndicator(clause.spared, request)
  if (isMissing && ALONE_WANTED.test(clause.text))
    return [
      clause,
      { text: clause.text, things: clause.spared, spared: '', guesses: [{ kind: 'indicator.add', probability: 1 }] },
    ]
  if (parts.size < 2) return [clause]
  return [...parts].map(([sort, part]) => ({ ...clause, ...part, meant: change, ...toChange(sort!, change) }))
}

/** "Don't remove RSI, only KDJ" wants the same to be done to something else. */
function otherThan(forbidden: Clause, clause: Clause, request: TurnRequest): Clause | undefined {
  const isOther = ONLY_THIS.test(clause.text) && !clause.meant && !speaksOfChange(clause)
  if (!isOther || forbidden.meant || !forbids(forbidden.text)) return undefined
  const [meant] = wishIn(forbidden.text).from
  const sort = sortOf(clause.text, request)
  return meant && sort && { ...clause, meant, ...toChange(sort, meant) }
}

/** "But leave the RSI", beside a request to remove others. */
function saysWhatStays({ text, meant }: Clause, next: Clause | undefined): boolean {
  return !meant && (KEEPS.test(text) || isEnough(text, next?.text)) && !holdsAny(text, REMOVE)
}

/** "K线就行，其他都去掉" */
function isEnough(text: string, next = ''): boolean {
  return REST.test(next) && holdsAny(next, REMOVE) && SUFFICES.test(text) && !hasChartVerb(text)
}
const SUFFICES =
  /就[行好够]|够了|可以了|只[要看用]|\b(?:just|only|enough|fine|all I (?:need|want))\b|だけ|[가-힣]만(?=\s)|충분/i

/** What a clause asks for that leaves out what the one before has said. */
function kindAfter(before: Clause, clause: Clause, request: TurnRequest, catalogue: Catalogue): ClauseKind | undefined {
  const { text } = clause
  if (clause.meant || requestIn(text) === undefined) return undefined
  const [{ kind }] = before.guesses as [Guess<ClauseKind>]
  // "不要KDJ，要MACD", "把KDJ删掉，换成MACD"
  const isInstead = isUnwanted(before) || clause.guesses[0]!.kind === 'indicator.change'
  if (kind === 'indicator.remove' && isInstead && namesMissingIndicator(text, request)) return 'indicator.add'
  // "去掉KDJ，周线"
  const mayBeElsewhere =
    /^(?:(?:indicator|draw|watch)\.(?!change)|chart\.(?:type|view)|settings|alert\.(?:remove|pause))/.test(kind)
  if (mayBeElsewhere && isTimeframeAlone(text)) return 'chart.timeframe'
  // "Hide the 50 day but show the 200 day"
  if (kind.endsWith('.hide') && clause.guesses[0]!.probability < SURE && areOpposite(before.text, text)) return kind
  // "Make the trend line red and the horizontal one blue"
  if (/\.(?:add|change)$/.test(kind) && namesColors(before.text, text) && !hasChartVerb(text)) return kind
  // "비트코인 열고 관심종목에 넣고"
  const joinsList = [ADD, WATCHLIST].every((words) => holdsAny(text, words)) && !namesInstrument(text, catalogue)
  if (kind === 'chart.open' && joinsList) return 'watch.add'
  // "Set an alert at 2100 and pause the AAPL one"
  const isThatAlert =
    kind.startsWith('alert') && ONE_ALERT.test(text) && (/\d/.test(text) || namesInstrument(text, catalogue))
  if (isThatAlert && takesAway(text)) return holdsAny(text, PAUSE) ? 'alert.pause' : 'alert.remove'
  // "Alert me at 2200. And at 1900."
  if (kind === 'alert.add' && pricesIn(text).length > 0) {
    return namesNothing(text.replaceAll(PRICE, ' '), ALERT, ABOVE, BELOW, REACHES) ? kind : undefined
  }
  // "把AAPL从自选里去掉，加上BTC"
  const names = withoutWords(
    text.replace(INTO_IT, ' ').replaceAll(/^[\s，]*[再还也]|(?:줘요?|주세요)\W*$/g, ' '),
    ADD,
    REMOVE,
  )
  // A new group takes the instruments that are named with it.
  const isNewGroup = kind === 'watch.arrange' && NEW_GROUP.test(before.text)
  if (isNewGroup || !kind.startsWith('watch') || !namesInstrument(names, catalogue) || !isNameAlone(names, catalogue))
    return undefined
  return holdsAny(text, REMOVE) ? 'watch.remove' : LISTS.test(text) ? 'watch.add' : undefined
}

const ONE_ALERT = /\bones?\b|那[个個条條]|的(?=[停关删去取])|の(?=[はをも])|[거꺼것]/i

function namesInstrument(text: string, catalogue: Catalogue): boolean {
  return withNameSigns(text.replaceAll(WELL_KNOWN, ' # '), '#', catalogue).includes('#')
}

function namesIndicatorIn(text: string, { indicators }: TurnRequest): boolean {
  return indicatorsNamedIn(text, indicators).length > 0
}

/** "不要KDJ，要MACD": what the chart lacks is wanted in place of the one before. */
function namesMissingIndicator(text: string, { indicators }: TurnRequest): boolean {
  return indicatorsNamedIn(text, indicators).length > 0 && shownIndicatorsIn(text, indicators).length === 0
}

/** Whether a clause only says of something on the chart that it isn't wanted. */
export function isUnwanted({ text, meant, guesses }: Clause): boolean {
  return meant !== undefined && guesses[0]!.kind === 'indicator.remove' && !holdsAny(text, REMOVE)
}

/** "The trend lines", but neither "an average" nor what is still to be drawn. "Lines" alone may be those of an indicator. */
function namesDrawingsAlone(text: string, request: TurnRequest): boolean {
  if (/要|^\s*(?:(?:[两几][条根])?[线線]|lines)\s*$/.test(text)) return false
  return findDrawingType(text) !== undefined && !namesIndicatorIn(text, request) && !hasChartVerb(text)
}

function namesColors(...texts: string[]): boolean {
  return texts.every((text) => colorIn(text) !== undefined)
}

/** "Keep only the 20 and 60 day averages" sets exactly these, and leaves other indicators alone. */
function keepsOnlyPeriods(text: string, { indicators }: TurnRequest): boolean {
  if (!/\d/.test(text) || !ONLY_PERIODS.test(text)) return false
  const [id, ...others] = indicatorsNamedIn(withIndicatorNames(text), indicators)
  const shown = indicators?.active.find((entry) => entry.id === id)?.params['periods']
  return others.length === 0 && Array.isArray(shown)
}
const ONLY_CANDLES =
  /[只就][留剩][下着]?(?:K线|蜡烛图?)[\s。！]*$|(?:^\s*|\b(?:leave|keep|want) )(?:only|just) (?:the )?(?:candles|bars|price)(?: please)?\W*$|^ローソク足だけ|^캔들만 남/i

/** "不要KDJ" wants it to go, while "不要删KDJ" and "I don't want to pause my alerts" don't want that to happen. */
function unwantedThingIn(text: string): string {
  const thing = UNWANTED.exec(text)?.slice(1).find(Boolean) ?? ''
  return changesIn(thing).length === 0 && !TOUCHES.test(thing) ? thing : ''
}
const TOUCHES = /^\s*(?:touch\w*|碰|动|设)/i

/** What a text asks for that says what is not wanted, or what alone is. */
function saidOtherwiseIn(text: string, request: TurnRequest, catalogue: Catalogue): Clause | undefined {
  const { indicators } = request
  const asks = (kind: ClauseKind, meant: Change, said: Partial<Clause> = {}): Clause => {
    return { text, things: text, spared: '', guesses: [{ kind, probability: 1 }], meant, ...said }
  }
  if (keepsOnlyPeriods(text, request)) return asks('indicator.change', 'change')
  const isHidden = HIDES.test(text)
  if (ONLY_CANDLES.test(text))
    return asks(isHidden ? 'indicator.hide' : 'indicator.remove', isHidden ? 'hide' : 'remove', { isForAll: true })
  const others = OTHERS_UNWANTED.exec(text)?.[1]
  if (others) return asks('indicator.remove', 'remove', { things: others })
  const exception = cutException(text)
  // "只留1500的" is about alerts.
  if (exception.things === '' && ONLY.test(text) && indicatorsNamedIn(exception.spared, indicators).length > 0)
    return asks('indicator.remove', 'remove', { ...exception, isForAll: true })
  const alone = ALONE_WANTED.exec(text)?.slice(1).find(Boolean) ?? ''
  if (namesIndicatorIn(alone, request) && isNameAlone(alone, catalogue))
    return asks('indicator.remove', 'remove', { things: '', spared: alone, isForAll: true })
  const view = UNWANTED_VIEW.exec(text)?.slice(1).find(Boolean)
  if (view) return asks('chart.view', 'hide', { things: view })
  if (NOT_ALERTED.test(text)) return asks('alert.pause', 'pause', { things: '' })
  if (NOT_SHOWN.test(text)) {
    const things = text.replace(NOT_SHOWN, ' ')
    const [{ kind, probability }] = classifyClause(`hide ${things}`, catalogue) as [Guess<ClauseKind>]
    if (HIDES_THINGS.test(kind) && probability > SURE_TO_HIDE) return asks(kind, 'hide', cutException(things))
  }
  const things = unwantedThingIn(text)
  const isIndicator = isNameAlone(things.replace(/^\s*[那这][条个]/, ''), catalogue)
  if (isIndicator && shownIndicatorsIn(things, indicators).length > 0)
    return asks('indicator.remove', 'remove', { things })
  // "No more alerts please" asks to be left alone, and not for all of them to be deleted.
  const isAtPrice = [ABOVE, BELOW].some((words) => holdsAny(things, words)) && pricesIn(things).length > 0
  if (holdsAny(things, ALERTS) || isAtPrice)
    return saysOnly(things, ALERTS) && !THAT_ONE.test(things)
      ? asks('alert.pause', 'pause', { things })
      : asks('alert.remove', 'remove', { things })
  // "自选里的AAPL不要了", "原油别放自选了"
  const watched = NOT_WATCHED.exec(text)?.[1] ?? (/自选/.test(things) ? things : '')
  if (namesInstrument(watched, catalogue)) return asks('watch.remove', 'remove', { things: watched })
  // "600那条线不要了"
  return namesDrawingsAlone(things, request) ? asks('draw.remove', 'remove', { things }) : undefined
}

/** The parts of a text that have nothing but a blank between them, or not even that. */
function partsOf(text: string): string[] {
  // "先不加OBV" would lose its "not".
  const mayBeTight = (part: string) => requestIn(part) !== undefined
  return joined(text.split(BLANK_AT_VERB), standsAlone).flatMap((part) => {
    return mayBeTight(part) ? joined(cutAtVerbs(part), asksForChange) : [part]
  })
}

/** Joins the pieces until each of them stands alone. */
function joined(pieces: readonly string[], standsAlone: (text: string) => boolean): string[] {
  const isVerbFirst = hasVerb(pieces[0]!)
  return pieces.reduce<string[]>((parts, part, index) => {
    const last = parts.at(-1)
    // Of "去掉 均线 加上 布林带" and "RSI 追加 KDJ 削除", the third piece is the start of a part.
    const begins = index < pieces.length - 1 && hasVerb(part) === isVerbFirst
    // "提醒不是删除 是暂停"
    const goesOn = last !== undefined && forbids(last) && [last, part].every((one) => changesIn(one).length > 0)
    // Of "提醒 不要 关", the second piece may forbid the third.
    const isForbidden = last !== undefined && ENDS_FORBIDDING.test(last) && takesAway(part)
    const isCut = last === undefined || goesOn || (!isForbidden && standsAlone(last) && (begins || standsAlone(part)))
    return isCut ? [...parts, part] : [...parts.slice(0, -1), last + part]
  }, [])
}

function hasVerb(text: string): boolean {
  return changesIn(text).length > 0 || visibilityAskedIn(text) !== undefined || asksForAlert(text)
}

/** "破2050叫我", but not "的预警" behind a blank. */
function asksForAlert(text: string): boolean {
  return holdsAny(text, ALERT) && /[到破我设]|\bme\b|て|줘/.test(text)
}

const ENDS_FORBIDDING = /(?:不要|不用|[别別])\s*$/

function asksForChange(text: string): boolean {
  return hasVerb(text) && !namesNothing(withoutLooks(text), ...ALL_VERBS)
}

/** Whether a text has a verb and a thing, forbids or asks. */
function standsAlone(text: string): boolean {
  const isForbidden = forbids(text)
  const hasThing = !namesNothing(withoutForbidding(text), ...ALL_VERBS)
  // "How do I" asks nothing without what follows.
  const isAsked = ASIAN.test(text) && requestIn(text) === undefined
  const hasWish = isForbidden || isAsked || hasVerb(text) || [KEEPS, UNWANTED].some((words) => words.test(text))
  return (hasThing && hasWish) || (isForbidden && changesIn(text).length > 0) || isTimeframeAlone(text)
}

function isTimeframeAlone(text: string): boolean {
  const { timeframe, rest } = takeTimeframe(text)
  return timeframe !== undefined && namesNothing(rest)
}

/** Whether two parts ask for something of their own: each has a verb, and a thing for it. */
function isCutBetween(one: Clause, other: Clause, request: TurnRequest, catalogue: Catalogue): boolean {
  if (isEnough(one.text, other.text)) return true
  if (RETRACTS.test(other.text) || isOrder(one.text) !== isOrder(other.text)) return true
  // "Put the 50 and 200 day averages on"
  const isListOfNumbers = /\d\s*$/.test(one.text) && /^\W*(?:the )?\d/i.test(other.text)
  if (isListOfNumbers && namesNothing(one.text.replaceAll(/\d/g, ' '), ...ALL_VERBS)) return false
  // "去掉RSI，不对，是KDJ"
  if (CORRECTS.test(one.text) && !/\p{L}/u.test(one.text.replace(CORRECTS, ''))) return false
  if (
    otherThan(one, other, request) ||
    nameOtherCharts(one.text, other.text) ||
    /^(?:watch|chart|alert\.(?!add))/.test(kindAfter(one, other, request, catalogue) ?? '')
  )
    return true
  if ((asks(one) && isAside(other)) || (asks(other) && (isAside(one) || LEAVES_ASIDE.test(one.text)))) return false
  // "BTC 빼고 ETH 넣어줘" asks for both, and "BTC 빼고 다 지워줘" makes an exception.
  if (TAKES_OUT.test(one.text)) return holdsAny(other.text, ADD)
  const isPauseAlone = one.meant === 'pause' && standsAlone(other.text)
  if (!isPauseAlone && [one, other].some(({ things }) => things === '')) return false
  // "I don't want to delete my alerts, just pause them"
  const [isSpared, isNextSpared] = [one, other].map(({ text }) => forbids(text) || KEEPS.test(text))
  if (isSpared !== isNextSpared && [one, other].every(speaksOfChange)) return true
  if (givesReason(one.text, other, request, catalogue)) return true
  if (isDetail(one.text, other.text) || goesOn(one, other, request, catalogue)) return false
  const isCondition = CONDITION.test(one.text) && !hasChartVerb(one.text)
  // "Make the trend line red and the horizontal one blue"
  const isLike = namesColors(one.text, other.text) && kindAfter(one, other, request, catalogue) !== undefined
  const isNextBare = !other.meant && !isLike && isBare(other.things, catalogue)
  if (isCondition || isBare(one.text, catalogue) || isNextBare) return false
  const isSure = ({ text, guesses }: Clause) => {
    return (
      guesses[0]!.probability >= SURE || forbids(text) || [WAITS, KEEPS, UNWANTED].some((words) => words.test(text))
    )
  }
  return (isSure(one) && (isLike || isSure(other))) || areOpposite(one.text, other.text)
}

/** Whether one thing is to be seen, and another one not. */
function areOpposite(...texts: [string, string]): boolean {
  const [isSeen, isNextSeen] = texts.map(visibilityAskedIn)
  const [change, next] = texts.map((text) => changesIn(text)[0])
  const areOtherChanges = change !== undefined && next !== undefined && next !== change
  return texts.every(standsAlone) && (areOtherChanges || (isSeen !== undefined && isNextSeen === !isSeen))
}

function speaksOfChange({ text, guesses }: Clause): boolean {
  const isTimeframe = guesses[0]!.kind === 'chart.timeframe'
  return isTimeframe || changesIn(text).length > 0 || KEEPS.test(text) || holdsAny(text, ALERT)
}

/** "加ma60，红色", "alert me below 1700, only once", "打开回放，从2月18日起", "the alerts, delete": it has no thing of its own. */
function isDetail(one: string, text: string): boolean {
  if (BEGINS_DETAIL.test(text)) return true
  if (hasChartVerb(text) || changesIn(text).length > 0)
    return !hasChartVerb(one) && namesNothing(text, ...ALL_VERBS, WATCHLIST)
  if (holdsAny(text, ALERT) && !holdsAny(one, ALERT)) return false
  const plain = withoutLooks(withoutDates(text.replace(ENDS_ON, ' '))).replaceAll(PRICE, ' ')
  return namesNothing(plain, ALERT, ABOVE, BELOW, REACHES)
}
const BEGINS_DETAIL =
  /^[\s，]*(?:(?:[别別]|不要|不用)再?(?:改|[换換]|[动動]|变|切)[\s。！]*$|(?:放大|[缩縮]小|[调調][大小])[一点點些]*[\s。！]*$|(?:就|名[字称]?)*(?:叫|[为為])|标上|写[上着]|注明|一根一?根|逐根|[从自](?=.*\d))|^\W*(?:called|named|call it|label it)\b|^\s*[「『][^」』]+[」』]と/i

/** Whether the second part is about the same thing as the first: "Add BTC to my list and pin it", "blue for up, red for down". */
function goesOn(one: Clause, other: Clause, request: TurnRequest, catalogue: Catalogue): boolean {
  const [kind, next] = [one, other].map(({ guesses }) => guesses[0]!.kind) as [ClauseKind, ClauseKind]
  // "I want to follow bitcoin, add it"
  if (kind === 'watch.add' && next === kind) return !namesInstrument(other.text, catalogue)
  // "盯着点，破10块喊我" puts nothing on a list.
  if (KEEPS_AN_EYE.test(one.text) && next === 'alert.add') return true
  // "加个MACD，参数用8 17 9"
  if (kind === 'indicator.add' && next === 'indicator.change' && /\d/.test(other.text))
    return !namesIndicatorIn(withIndicatorNames(other.text), request) && !namesColors(other.text)
  // "Red for up, green for down" is one setting.
  if ([kind, next].includes('settings') && namesColors(one.text, other.text)) return true
  if (waitsForSeveral(`${one.text}，${other.text}`)) return true
  // "回测一下突破策略，用周线", "记一下，今天卖了200股"
  if (kind === 'backtest') return changesIn(other.text).length === 0
  if (kind === 'review') return next === 'question' && !QUESTION_END.test(other.text)
  // "新建分组芯片，把AAPL放进去"
  if (kind === 'watch.arrange' && /^watch\.a|^chart\.open/.test(next) && NEW_GROUP.test(one.text))
    return GOES_ON.test(other.text) || (LISTS.test(other.text) && !holdsAny(other.text, WATCHLIST))
  if (kind !== next) return false
  // "设置一下MACD，快线10慢线20"
  const isSetting = kind === 'indicator.change' && !hasChartVerb(other.text) && !namesIndicatorIn(other.text, request)
  return isSetting || GOES_ON.test(other.text) || (ONE_CHOICE.has(kind) && !forbids(one.text + other.text))
}
/** The last word counts: "A smaller timeframe, 30 minutes", "turn off Heikin Ashi and give me candles". */
const ONE_CHOICE = new Set<ClauseKind>(['chart.type', 'chart.timeframe', 'undo'])

function asks({ text, guesses }: Clause): boolean {
  return !forbids(text) && (/^(?:question|backtest)$/.test(guesses[0]!.kind) || requestIn(text) === undefined)
}

/**
 * Whether a part belongs to the question beside it: "By Dow theory, was the last swing lower?", "weekly chart, where's the
 * average", "that golden cross alert, has it hit yet". It would be a request if it stood alone.
 */
function isAside({ text, meant, guesses }: Clause): boolean {
  const { kind } = guesses[0]!
  const isNoun =
    /^(?:analysis\.show|chart\.(?:open|view|timeframe)|draw\.add|indicator\.(?:add|change))$/.test(kind) ||
    (kind === 'alert.add' && THAT_ONE.test(text)) ||
    (kind === 'watch.add' && IN_LIST.test(text))
  return isNoun && !meant && !hasChartVerb(text) && !turnsOff(text) && !MOVES_VIEW.test(text)
}
/** "不看均线，就说前高前低" */
const LEAVES_ASIDE = /^[\s，]*不看[^了]+$/
const IN_LIST = /^[\s，在]*自[选選]股?[里中]?的?\s*$/
const MOVES_VIEW = /\b(?:zoom|scroll|jump)\b|放大|[缩縮]小|拉近|跳到|ズーム|拡大|확대|축소/i
const THAT_ONE = /^\W*(?:that|the|my|those)\b|^[\s，]*[那这][个個条]/i

/** "我回来了，提醒打开". What names something, such as "BTC不看了", is part of the request. */
export function givesReason(
  text: string,
  { text: next, guesses }: Clause,
  request: TurnRequest,
  catalogue: Catalogue,
): boolean {
  if (!REASON.test(text) || BEGINS_DETAIL.test(next) || requestIn(next) === undefined || isBare(next, catalogue))
    return false
  const [{ kind, probability }] = guesses as [Guess<ClauseKind>]
  const isSure = probability >= SURE && !/^(?:question|keep|other|alert\.add)$/.test(kind)
  const namesThing =
    /\d/.test(text) ||
    holdsAny(text, ALERTS) ||
    findDrawingType(text) !== undefined ||
    namesIndicatorIn(withIndicatorNames(text), request) ||
    namesInstrument(text, catalogue)
  return isSure && !namesThing && !hasChartVerb(text)
}

/** "RSI off" */
const SWITCHED = /\w (?:on|off)\W*$/i

/** Whether a part has no verb of its own: "RSI", "the one at 2200", "周线". */
function isBare(text: string, catalogue: Catalogue): boolean {
  return (
    isNameAlone(
      text
        .replace(/^\s*[把将]|(?:で|に|으?로)\s*$/g, ' ')
        .replaceAll(NOUNS, ' ')
        .replaceAll(/(?<=\d)[万千]/g, ' '),
      catalogue,
    ) ||
    (!ASIAN.test(text) && !SWITCHED.test(text) && BARE.test(withSigns(text, catalogue)))
  )
}

/** Whether a text is nothing but the name of an instrument, an indicator or a timeframe, with or without numbers. */
export function isNameAlone(text: string, catalogue: Catalogue): boolean {
  const { timeframe, rest } = takeTimeframe(text)
  if (timeframe) return isNameAlone(rest, catalogue)
  const named = withSigns(rest, catalogue)
  return !/\p{L}/u.test(named.replaceAll(AVERAGES, ' ').replaceAll(BETWEEN, ' '))
}

function withSigns(text: string, catalogue: Catalogue): string {
  const signed = withNameSigns(withIndicatorCodes(text).toLowerCase(), '#', catalogue)
  return signed.replaceAll(/[a-z]+/g, (word) => (INDICATOR_META_MAP.has(word.toUpperCase()) ? '#' : word))
}
