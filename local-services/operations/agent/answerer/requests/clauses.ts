// Cuts a question into what it asks for, one thing after the other.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { beginsAnother, classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { Guess } from '#local-services/operations/agent/classifier/Classifier.ts'
import { cutAtJoints, joinedAgain, type Joint } from '#local-services/operations/agent/classifier/joints.ts'
import { withNameSigns } from '#local-services/operations/agent/classifier/textFeatures.ts'
import { withIndicatorCodes } from '#local-services/operations/agent/answerer/indicatorNames.ts'
import { takeTimeframe, timeframesIn } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { WELL_KNOWN } from '#local-services/operations/agent/answerer/wellKnownNames.ts'
import { ABOVE, BELOW, PRICE, pricesIn } from '#local-services/operations/agent/answerer/prices.ts'
import { anyWord, EXCEPTS, holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { ALERT, namesIndicator, REACHES, withoutReasonToTrade } from './alertConditions.ts'
import {
  ADD,
  ALL_VERBS,
  changeAskedBy,
  changesIn,
  GO,
  hasChartVerb,
  HIDES,
  LIST,
  OTHERS,
  PAUSE,
  REMOVE,
  REPLACES,
  REST,
  saysOnly,
  SET,
  SHOWS,
  takesAway,
  turnsOff,
  visibilityAskedIn,
  type Change,
} from './verbs.ts'
import { chartsInRequest, placesIn, THE_OTHERS } from './chartsInRequest.ts'
import { findDrawingType, labelIn, OWN, wordsFor } from './drawingsInRequest.ts'
import { saysPriceColors } from './settingsRequests.ts'
import { aloneWantedIn, AMONG, CANDLES, cutException, KEEPS, ONE_ALERT, sortOf, thingsIn, wishIn } from './spared.ts'
import { CLEARS_CHART, INDICATORS, ownerOfPeriods } from './indicatorRequests.ts'
import { areSomeAverages, indicatorsNamedIn, linesCalledIn } from './indicatorsInRequest.ts'
import { setsNamedParameter, shownIndicator, shownIndicatorsIn } from './indicatorsInRequest.ts'
import { withIndicatorNames } from '#local-services/operations/agent/answerer/spokenIndicatorNames.ts'
import { namesNothing } from './instrumentsInRequest.ts'
import { colorIn, looksIn, withoutLooks } from './looks.ts'
import { ALERTS, NEW_PRICE, THIS_INSTRUMENT } from './manageAlerts.ts'
import { UNTIL } from './ClauseRequest.ts'
import { cutAtVerbs, type Part } from './cutAtVerbs.ts'
import { SCALES, SWITCHES } from './displayRequests.ts'
import { withoutGrid } from './layoutRequests.ts'
import { INTO_IT, NEW_GROUP, WATCHLIST } from './memberRequests.ts'
import { anyPattern, forbids, INSERTED, requestIn, withoutPoliteness, withoutQuotations } from './requestIn.ts'
import { analysesIn, chartTypeIn } from './chartChoicesInRequest.ts'

/** "Ping me somewhere around 1900" names a price as "around 1900" does, and "2100짜리 알림" one as "2100 알림" does. */
const VAGUELY = /\bsomewhere (?=(?:around|near|about)\b)|(?<=\d)짜리/gi

/** "Delete my lines so that I can see the candles", "删掉画线，免得挡着K线": what it is for asks for nothing. */
const PURPOSE = /,? so (?:that )?I can see\b.*$|[\s，,]*(?:免得|省得|以免).*$/i

/** The request before isn't meant any more: "Delete my alerts, never mind", "全删了，算了别删". */
const RETRACTION = [
  String.raw`(?:\b(?:actually|wait|oh|no|or rather|better),? )*\b(?:never ?mind|forget (?:it|that|about it)|(?:just )?(?:kidding|joking)|scratch that|no (?:way|thanks)|(?:actually|wait),? no|(?<=\b(?:actually|wait|no|better|or rather),? )(?:don['’]?t|do not|not)|(?<=\b(?:actually|wait|no),? )(?:leave|keep) (?:it|them))(?:\W*$|[.!] )`,
  String.raw`(?:还是|那)?(?:算了吧?(?:还是)?(?:(?:别|不要?|先不)(?:删|清|动|改|关|加|弄|用)?)?|(?<=还是)别|开(?:个|你)?玩笑)[了的]?吧?(?:，别当真)?[\s。！]*$`,
  String.raw`(?:いや、?)?やっぱり?(?:いい|やめ(?:て|ておく|とく)?|なし)(?:です|や|わ)?\P{L}*$`,
  String.raw`(?:아니야?,? ?)?(?:됐어|취소|그만둬)요?\P{L}*$`,
].join('|')
export const RETRACTS = RegExp(String.raw`^\P{L}*(?:${RETRACTION})`, 'iu')

/** A point within a number or a short form such as "U.S." ends nothing. What is taken back, is so in a sentence of its own. */
const SENTENCE_END = RegExp(
  String.raw`(?<=[?!？！。;；\n]|(?<=[\p{L}\d'’]{3}|\p{Script=Hangul}|[^\s]\s+\d+[a-z]?)\.(?=\s))|(?<=(?:\.\.|[…,，、–-])\s?)(?<!\b(?:actually|wait|oh|no|better), ?)(?=${RETRACTION})`,
  'iu',
)
/** "No, the weekly one" takes the place of what was asked for just before. */
export const CORRECTS =
  /^\W*(?:actually,? )?(?:不[对是]|[哦噢]不|说?错了|no(?=\W*$|\s*[,，.!]|\s+(?:i|the|make|not|wait|sorry|it|that|to|go)\b)|nope|sorry|wait|i mean(?:t)?|いや|違う|아니|아니요)(?=$|[\s,，、.。!！隠止])[\s,，、.。!！]*(?:是|应该是|i mean(?:t)?|make that)?\s*/iu

export const PLEASE_SHOW = /^\s*[+＋]|\b(?:please|pls|plz)\b|お願い|부탁/i
export const QUESTION_END = /[?？吗呢]\s*$/u

/** Below it, the classifier doesn't know what a part asks for. */
const SURE = 0.5
/** The verbs that put something on a list. "Open BTC" asks for its chart. */
const LISTS = /\b(?:add|put|move)\b|(?<!叠)加|新增|放(?!大)|进来|追加|入れ|추가|넣어/i
const INTO_OTHER = /\b(?:to|in|into) (?!it\b|there\b|that\b)/i

/** What stands between names and numbers. */
const BETWEEN =
  /[的和与跟及或]|一起|\b(?:the|and|or|both|too|as well|please|pls|plz)\b|お願い(?:し(?:ます|たい))?|부탁(?:해요?|드려요?|합니다)?|[をはがとやも]|와|과|랑|을|를|도|은|는/gi

export const ONLY_THIS = /^[\s，]*[只就]|^\W*(?:only|just)\b|だけ|만(?=\W*$)/i
/** Something on the chart is not wanted, which asks for it to go. */
const UNWANTED = anyPattern(
  String.raw`^[\s，]*(?:算了|还是|那|就|也)?我?(?:再也)?(?:(?:不想?|别)再?(?:要|用|看[到见]?|需要)(?!了)(?:看|用)?|(?:不带|无)(?!提醒|预警|.*的))(.+?)了?[\s。！]*$`,
  String.raw`^\W*(?:I )?(?:really )?(?:do not|don['’]?t|no longer|never) (?:want|wanna|need|like)(?:(?: to)? see)?(?: any)? (.+?)(?: any ?(?:more|longer)| again)?\W*$`,
  String.raw`^[\s，]*(?:算了)?(.+?)(?:都?(?:别|不想?)(?:要|用|看)了|都不[要用看]|也?不要|不用看了)[\s。！]*$`,
  String.raw`^\W*(?:no(?: more| need (?:for|of))?|without)(?: the)? (.+?)(?: please| any ?more)?\W*$`,
  String.raw`^(?:もう)?(.+?)[はがも也都]?(?:もう)?(?:(?<!(?:アラート|通知)は?)なしで?|[い要]らない|[い要]りません|不要|必要(?:ない|ありません)|見たく(?:ない|ありません)|見せ?なくても?いい|邪魔)(?:です|から|ので|し|けれ?ど)?[\s。]*$`,
  String.raw`^(.+?)(?:은|는|이|가|도)? ?(?:이제 |더 ?이상 )?(?:(?<!알[림람] ?)없이|필요 ?없(?:어요?|고|으니까?|습니다)|안 ?써요?|안 ?(?:보여(?: ?줘)?|봐)도 ?(?:돼|되)\S*|됐(?:고|어요?)|보기 ?싫(?:어요?|고|습니다))[\s.]*$`,
)
/** "I'm in a meeting, mute the alerts": a reason needs no answer beside the request. */
export const REASON = anyPattern(
  String.raw`^\W*(?:I(?:['’]?m| am| have|['’]ve)|it(?:['’]?s| is)|they(?:['’]re)?|that(?:['’]?s| is)|going to|gonna)\b[^?]*$`,
  '^(?![\\s，]*(?:再|也|顺便)?[把将]|.*(?:什么|怎|哪|谁|几|多少|吗)).*了[啊啦吧]?[\\s。，,!！]*$',
  // "看不懂，加个均线吧"
  '^[\\s，]*(?:我|还|都|也)*(?:[看搞弄]?不|没有?)(?!.*(?:什么|怎|哪|谁|几|多少|吗|么))[^？?]{1,6}$',
  '^[^?？]*(?:太[^平阳陽\\p{Script=Hiragana}]{1,3}|看不清.*|开会中?呢?|上班|休息)[\\s。，,!！]*$|^[\\s，]*(?:免得|省得|以免)',
  '(?:から|ので|し|けど)[\\s、。]*$',
  '(?:니까?|는데|어서|아서)[\\s,.]*$',
)
/** "别显示成交量" asks for the same as "hide the volume". */
const NOT_SHOWN =
  /(?:别|不要|不用|(?<=能|可以|能否|请)不)再?显示了?|\b(?:(?:do|(?:can|could|would|will) you(?: please)?) not|don['’]?t) (?:show|display)\b(?! me)|[をは]?表示しないで|(?:표시하|보여 ?주)지 ?(?:마세요|마|말고)/i
const NOT_WATCHED = /^(.+?)[也都]?(?:别|不要|不用)再?[放留]?在?自选股?里?了?[\s。！]*$/
/** "Don't alert me", and maybe of what. */
const NOT_ALERTED = anyPattern(
  '^[\\s，]*(?:[让把])?(?:提醒|预警|警示)?[都先也]*(?:别|不要|不用)再?[响吵叫]了?[\\s。！]*$',
  '^[\\s，]*(?:先|以后|我)?(?:别|不要|不用|不想)再?(?:收到)?(?:提醒|通知)我?(.*?)了?[\\s。！]*$',
  '^([^，]+?)[也都]?(?:别|不要|不用)再?(?:提醒|通知)我?了[\\s。！]*$|^[\\s，]*(?:别|不要|不用)再?在(.+?)(?:提醒|通知)我?了?[\\s。！]*$',
  String.raw`^\W*(?:stop (?:alert|notify|ping|messag)ing|(?:do not|don['’]?t) (?:alert|notify|ping|message)) me(?: (?:about|on|for) (.+?))?(?: any ?more)?\W*$`,
  '^\\s*(?:もう)?(?:(.+)の)?(?:通知|アラート)は?(?:もう)?(?:しないで|いらない|不要|やめて)[\\s。]*$',
  '^\\s*(?:이제 )?(?:알리지|알려 ?주지|알림 보내지) ?(?:마|말아)\\S*\\W*$|^\\s*(?:(.+?) )?알림 ?(?:그만(?: 보내)?|필요 ?없)\\S*$',
)
const NO_ALERT =
  /^\W*no alerts?\b|^[\s，]*(?:不用|不要|别)(?:再|加|设)?(?:提醒|预警|通知)|^[\s，]*(?:别|其[他它])的都?(?:不用|不需要)[\s。！]*$|^\s*(?:アラート|通知)は?(?:[い要]らない|不要|なし)|^\s*알[림람]은? ?(?:필요 ?없|없이|안 ?해)/i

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

export function certainly(kind: ClauseKind): Clause['guesses'] {
  return [{ kind, probability: 1 }]
}

/** The same clause as a request of this kind, whatever the classifier takes it for. */
function asking(clause: Omit<Clause, 'guesses'>, kind: ClauseKind, said: Partial<Clause> = {}): Clause {
  return { ...clause, ...said, guesses: certainly(kind) }
}

export function clauseOf(text: string, guesses: Clause['guesses']): Clause {
  return { text, guesses, ...cutException(text) }
}

/**
 * Returns the parts of the question that ask for something of their own. Where they begin is learnt. What a part leaves out,
 * it has from those beside it. It pauses after each part, since a pasted text has thousands.
 */
export function* clausesOf(question: string, request: TurnRequest, catalogue: Catalogue) {
  const guessesOf = (text: string): Clause['guesses'] => {
    const bare = withoutLooks(text)
    // "Add OBV in red" adds it, whatever its look is.
    const isAdded = holdsAny(bare, ADD)
    const said = holdsAny(text, ALERT) ? withoutReasonToTrade(text) : text
    const guesses = classifyClause(isAdded ? bare : said, catalogue)
    // "The 10-day average yellow", but not "the yellow average"
    const [look] = looksIn(text)
    // "Make all three averages red"
    const around = [SET, OTHERS, /\b(?:two|three|four)\b/gi]
    const styled = look && !isAdded ? withIndicatorNames(withoutWords(text.slice(0, look.index), ...around)) : ''
    if (namesIndicatorIn(styled, request) && isNameAlone(styled, catalogue)) return certainly('indicator.change')
    const plain = chartsInRequest(text, request)?.rest
    // The words for a chart would make it a request about charts: "All charts to 4h", "put two lines on the right chart".
    const besides = plain === undefined ? guesses : classifyClause(plain, catalogue)
    const isOfChart = guesses[0]!.kind === 'chart.layout' && !besides[0]!.kind.startsWith('draw')
    return isOfChart || besides[0]!.kind === 'question' || besides[0]!.probability < SURE ? guesses : besides
  }
  const read = (text: string): Clause => {
    const { things } = cutException(text)
    const guesses = guessesOf(things)
    const setting = settingIn(things, request)
    const isKnown = RegExp(`^(?:panel|analysis|${setting?.split('.')[0]})`).test(guesses[0]!.kind)
    const otherwise = saidOtherwiseIn(text, request, catalogue)
    return otherwise ?? clauseOf(text, setting && !isKnown ? certainly(setting) : guesses)
  }
  const parts: Clause[] = []
  const sentences = question.split(SENTENCE_END).filter((sentence) => /[\p{L}\d]/u.test(sentence))
  const pieces = sentences.flatMap((sentence): Part[] => {
    const plain = withoutPoliteness(sentence.replace(/\.\s*$/, ''))
      .replace(AMONG, '')
      .replace(VAGUELY, '')
      .replace(INSERTED, ' ')
      .replace(PURPOSE, '')
    // Nobody writes requests that long, and a pasted text would take seconds.
    if (question.length > LONGEST_REQUESTS) return [{ text: plain }]
    const others = sentences.filter((one) => one !== sentence).join(' ')
    return cutAtVerbs(plain, others)
  })
  for (const { text: plain, kept } of pieces) {
    if (kept !== undefined) {
      parts.push(asking({ text: plain, things: '', spared: kept }, 'keep'))
      continue
    }
    // "추세선 빼고 드로잉 다 지워 줘", "remove everything except the candles and my lines", but not "RSI 빼고 MACD 넣어 줘"
    const isException = ({ left, right }: Joint) => {
      const goesOn = EXCEPTS.test(left) && CANDLES.test(left) && changesIn(right).length === 0
      const isAll = /(?:빼고|제외하고|말고)\s*$/.test(left) && /(?:^|\s)(?:다|전부|모두|모든|나머지)\s/.test(right)
      // "Once the price breaks 2100, delete my lines"
      const isCondition = CONDITION_ALONE.test(left) && !hasChartVerb(left.replaceAll(/\b(?:open|clos)\w*/gi, ' '))
      // "蓝色，粗一点，| 加个60日均线", "add a blue, | thick average"
      const isLook = plain.startsWith(left) && saysOnlyLooks(left) && !hasVerb(left) && !REASON.test(left)
      return goesOn || isAll || isCondition || isLook || UNFINISHED.test(withoutLooks(left))
    }
    const isApart = ({ left, sign, right }: Joint) => {
      // "Alert me at 2300 | weekly"
      const isScale = holdsAny(right, ...SCALES) && saysOnly(right, ...SCALES, AXIS)
      const isOfChart = (isScale || isTimeframeAlone(right)) && isPriceAlert(left)
      // "What is MACD, | add it"
      const isOnIt = changesIn(right).length > 0 && saysOnly(right, ...ALL_VERBS)
      const isAsked = isOnIt && /[,，]/.test(sign) && WHAT_IS.test(left) && changesIn(left).length === 0
      // "要MACD，| 其他指标都删掉"
      const areOthers = BEGINS_WITH_REST.test(right) && takesAway(right) && !EXCEPTS.test(left)
      // "Draw the trend line, | hands off the RSI"
      const stays = BEGINS_WITH_KEEPS.test(right) && changesIn(left).length > 0 && forbids(right)
      // "Get rid of all this mess, | just the candles"
      const isOfAll = takesAway(left) && sortOf(left, request) === undefined
      const areCandles = isOfAll && CANDLES.test(aloneWantedIn(right))
      // "線は消すんじゃなくて | 隠して", "알림을 삭제하는 게 아니라 | 멈춰 줘"
      const isDenied = DENIED.test(`${left.slice(-REACH)}|${right.slice(0, 2)}`) && forbids(left)
      const isInstead = isDenied && [left, right].every((part) => changesIn(part).length > 0)
      // "Delete my lines, and also | weekly"
      const isAlso = /also/i.test(sign) && takesAway(left) && isTimeframeAlone(right.split(/[,，]/, 1)[0]!)
      const isTheme = /\S/.test(sign) && THEME.test(right)
      return (
        isOfChart || isAsked || isInstead || isAlso || isTheme || (sign !== '' && (areOthers || stays || areCandles))
      )
    }
    const isTakenBack = RETRACTS.test(plain)
    const isCut = (joint: Joint) =>
      !isTakenBack &&
      (isApart(joint) || beginsAnother(joint, catalogue)) &&
      !saysNothing(joint.left) &&
      !forbidsTogether(joint) &&
      !isException(joint) &&
      // "提醒我的时候不要响"
      !(/时候/.test(joint.sign) && saysOnly(joint.left, ALERT)) &&
      !isOfSameAlert(joint, catalogue)
    const isAddition = (part: string, before: string) => {
      // "Set an alert on BTC, 5% down"
      const isCondition = NEW_ALERT.test(before) && CONDITION.test(part) && !namesInstrument(part, catalogue)
      // "加两条均线，| 20日红色，| 60日蓝色"
      const counted = withIndicatorNames(before.split(/[,，、:：]/, 1)[0]!)
      const isPeriod = /\d/.test(part) && saysOnly(withoutLooks(part), PERIODS, ADD)
      const isOfThem = isPeriod && !/\d/.test(counted) && holdsAny(counted, AVERAGES)
      // "Bitcoin in 15m, | 1h and 4h side by side"
      const isList = timeframesIn(before.slice(-12)).length > 0 && changesIn(part).length === 0 && !forbids(before)
      const areTimeframes = isList && placesIn(part).length === 0 && namesTimeframesAlone(part)
      // "Put the left | and the middle chart on weekly"
      const isChart = namesChartAlone(part, request) || (namesChartAlone(before, request) && placesIn(part).length > 0)
      // "Draw a line at 2100 as resistance | and 1950 as support"
      const isAtPrice = /^\W*\d[\d.,]* as (?:support|resistance)\W*$/i.test(part)
      // "Show only the candles | and my trend line"
      const isKept = CANDLES.test(aloneWantedIn(before)) && namesDrawingsAlone(part, request)
      // "Delete my trend lines | and horizontal lines"
      const isChanged = takesAway(before) || visibilityAskedIn(before) !== undefined
      const type = isChanged && sortOf(before, request) === 'draw' ? findDrawingType(part) : undefined
      const isDrawn = type !== undefined && saysOnly(part, ...wordsFor(type), OWN)
      // "Pause @Low | and @High"
      const isMention = MENTION.test(part) && saysOnly(part, RegExp(MENTION, 'gi'))
      // "Make rising candles red | and falling green"
      const areColors = [before, part].every(saysPriceColors)
      const isSetting = areColors || saysOnlyLooks(part) || setsNamedParameter(part)
      // "Delete all drawings | and alerts, and the RSI"
      const isThing = (one: string) => {
        return saysOnly(one, ALERTS) || (namesIndicatorIn(one, request) && isNameAlone(one, catalogue))
      }
      const areAlerts = holdsAny(before, REMOVE) && holdsAny(`${before} ${part}`, ALERTS)
      return (
        (areAlerts && part.split(LIST).every(isThing)) ||
        isCondition ||
        isKept ||
        isDrawn ||
        isAtPrice ||
        isOfThem ||
        areTimeframes ||
        isChart ||
        isMention ||
        isSetting
      )
    }
    for (const text of yield* cutAtJoints(plain, isCut, isAddition)) {
      const { text: before = '' } = parts.at(-1) ?? {}
      // A new group takes the instruments that are named with it.
      const isFilled = NEW_GROUP.test(withoutQuotations(before)) && LISTS.test(text) && !holdsAny(text, WATCHLIST)
      // "比特币到90万通知我，我要卖出0.1个": the reason is no request of its own.
      const isReason = isReasonFor(before, text) || isReasonFor(text, before)
      const goesOn = isReason || (isFilled && !INTO_OTHER.test(text) && namesInstrument(text, catalogue))
      if (goesOn) parts.pop()
      parts.push(...perThing(read(goesOn ? joinedAgain(before, text, question) : text), request, catalogue))
      yield
    }
  }
  // "Remove everything, just leave the candles", "只留K线，其他都去掉"
  const candles = parts.find(({ text }) => CANDLES.test(text) && !holdsAny(text, REMOVE))?.text
  const areDrawingsNamed = parts.some(({ text }) => text !== candles && findDrawingType(text) !== undefined)
  const found = parts.flatMap((clause) => {
    // "Just the candles, hide my lines"
    const areLines = clause.guesses[0]!.kind === 'draw.remove' && clause.meant === 'remove'
    if (clause.text === candles) return areLines && areDrawingsNamed ? [] : clause
    const all = candles ? perSort({ ...clause, spared: 'candles' }, request) : []
    return all.length > 0 ? all : clause
  })
  const clauses: Clause[] = []
  const removing = found.filter(({ text, meant }) => meant || takesAway(text))
  const readBesideOthers = (clause: Clause, index: number): Clause => {
    const before = found[index - 1]
    // "But leave the RSI", beside a request to remove others, "K线就行，其他都去掉"
    const { text: behind = '' } = found.slice(index).find(({ text }) => text !== clause.text) ?? {}
    const stays = (REST.test(behind) && SUFFICES.test(clause.text)) || (!clause.meant && KEEPS.test(clause.text))
    const isOnlySpared = stays && !holdsAny(clause.text, REMOVE) && removing.some(({ text }) => text !== clause.text)
    // "Alerts gone, lines stay"
    const goes = GONE.test(clause.text) && [before, found[index + 1]].some((one) => one && KEEPS.test(one.text))
    const sort = goes ? sortOf(clause.text, request) : undefined
    if (sort) return asking(clause, `${sort}.remove`, { things: clause.things.replace(GONE, ' '), meant: 'remove' })
    // "Add it to my watchlist, no alerts"
    const isNotAdded = before && /add$|open$/.test(before.guesses[0]!.kind) && NO_ALERT.test(clause.text)
    if (isOnlySpared || isNotAdded) return asking(clause, 'keep', { meant: undefined })
    // "KDJ는 보이고 RSI는 숨겨": alone, the first part would ask for a figure.
    const isOtherHidden = [before, found[index + 1]].some((one) => one && visibilityAskedIn(one.text) === false)
    const isShown = /^(?:question|indicator\.change)$/.test(clause.guesses[0]!.kind) && visibilityAskedIn(clause.text)
    const namesIndicator = namesIndicatorIn(withIndicatorNames(clause.text), request)
    if (isOtherHidden && isShown && requestIn(clause.text) && namesIndicator)
      return asking(clause, 'indicator.hide', { meant: 'show' })
    // "Add MACD, but not the histogram"
    const [added = ''] =
      before?.guesses[0]!.kind === 'indicator.add' ? indicatorsNamedIn(before.text, request.indicators) : []
    if (forbids(clause.text) && changesIn(clause.text).length === 0 && linesCalledIn(clause.text, added).length > 0)
      return asking(clause, 'indicator.hide', { things: `${added} ${clause.text}`, meant: 'hide' })
    // "Explain the MACD and add it", "我的画线呢，调出来"
    const asked = before && asks(before) ? withIndicatorNames(before.text) : ''
    const areDrawings = findDrawingType(asked) !== undefined && visibilityAskedIn(clause.text) === true
    const spokenOf = indicatorsNamedIn(asked, request.indicators).join(' ') || (areDrawings ? 'lines' : '')
    if (spokenOf && hasVerb(clause.text) && namesNothing(clause.text, ...ALL_VERBS, RegExp(SHOWS, 'gi')))
      return { ...read(`${clause.text} ${spokenOf}`), text: clause.text }
    const same = before && sameAs(clauses.at(-1)!, clause, request)
    if (same) return same
    // "15m, MACD, alert me above 2100": beside a request, a mere name asks for it to be shown.
    const isBesideRequest = found.some((one) => one.text !== clause.text && !asks(one))
    // "AAPL 15m, no indicators"
    if (isBesideRequest && isToBeShown(clause.text, request, catalogue)) return asking(clause, 'chart.timeframe')
    const isWanted = isBesideRequest || PLEASE_SHOW.test(clause.text)
    if (isWanted && isNameAlone(clause.text, catalogue) && namesMissingIndicator(clause.text, request))
      return asking(clause, 'indicator.add')
    // "周线，不要均线", "换成MACD不要RSI"
    const beside = [before, found[index + 1]].filter((one) => one !== undefined)
    const [kind] = beside.flatMap((one) => kindAfter(one, clause, request, catalogue) ?? [])
    return kind ? asking(clause, kind) : clause
  }
  for (const [index, clause] of found.entries()) {
    clauses.push(readBesideOthers(clause, index))
    yield
  }
  // "Clear the chart but keep my trend lines": the other drawings are to go as well.
  const cleared = clauses.find(({ things, guesses }) => {
    return guesses[0]!.kind === 'indicator.remove' && holdsAny(things, CLEARS_CHART)
  })
  const stays = clauses.map(({ text, guesses, spared }) => (guesses[0]!.kind === 'keep' ? text : spared))
  if (cleared && stays.some((text) => sortOf(text, request) === 'draw' && findDrawingType(text)))
    clauses.push(asking(cleared, 'draw.remove', { things: 'drawings', isForAll: true, meant: 'remove' }))
  return clauses
}

const DENIED = /(?:ずに|ないで|なくて?|代わりに|[말않]고|아니라|대신)\s*\|(?!いい)/
/** Characters on both sides of a joint. What stands farther away denies nothing there, and would take seconds in a long text. */
const REACH = 30
/** "Add MACD, and then | the light theme" */
const THEME =
  /^\W*(?:use )?(?:the )?(?:light|dark) (?:theme|mode)\b|^(?:还有|也)?(?:请?用|换成?)?[浅深亮暗]色(?:主题|模式)/i
/** A search for the words would go on to the end of a long text. */
const BEGINS_WITH_REST = RegExp(`^(?:${REST.source})`, REST.flags)
const BEGINS_WITH_KEEPS = RegExp(`^(?:${KEEPS.source})`, KEEPS.flags)
const WHAT_IS = /^\W*what(?:['’]s| is| are| does)\b/i
const LONGEST_REQUESTS = 400
const AVERAGES =
  /均[线線]|移[动動]平均[线線]?|이평선|이동평균선?|(?<!\d)\d+\s*[日天周週月]|\b(?:(?:simple|exponential|moving|days?|weeks?|\d+-day) ?)*averages?\b/gi

/** What a text asks for that names nothing but what a chart can show: "거래량은 빼 줘", "把KD拿掉", "the others on weekly". */
function settingIn(text: string, request: TurnRequest): ClauseKind | undefined {
  const isGone = turnsOff(text)
  if (forbids(text) || !(isGone || hasVerb(text) || holdsAny(text, OTHERS))) return undefined
  if (holdsAny(text, ...SWITCHES) && saysOnly(text, ...SWITCHES, ...ALL_VERBS)) return 'chart.view'
  // "加季线" adds an average.
  const isAdded = /加|\badd\b|追加|추가/i.test(text)
  if (!isGone && !isAdded && isTimeframeAlone(withoutWords(text, OTHERS))) return 'chart.timeframe'
  const named = withIndicatorNames(withoutWords(withoutLooks(text), ADD, REMOVE, GO, SET, OTHERS))
  const others = withoutIndicators(named).replaceAll(/\d+/g, ' ')
  if (!namesIndicatorIn(named, request) || !saysOnly(others, /\b(?:on|off)\b/gi)) return undefined
  return isGone ? 'indicator.remove' : 'indicator.add'
}

export function isTimeframeAlone(text: string): boolean {
  const { timeframe, rest } = takeTimeframe(withoutWords(text, GO))
  return timeframe !== undefined && namesNothing(rest)
}

function namesTimeframesAlone(text: string): boolean {
  const { timeframe, rest } = takeTimeframe(withoutGrid(text))
  return timeframe !== undefined && (namesNothing(rest, GO) || namesTimeframesAlone(rest))
}

const CONDITION_ALONE =
  /^\W*(?:if|when|once|unless|as soon as|tomorrow)\b|^[\s，]*(?:如果|要是|一旦|万一|等(?!等|会|下))|(?:たら|れば|면)\s*$/i
/** "除|左图外全部换成周线", "all charts but | the left one", "…, on the left chart | put a line at 1500" */
const UNFINISHED =
  /^\W*(?:should|shall|must) (?:I|we)\b|\b(?:must|may|should|shall|do|does)\s*$|^\W*(?:except|apart from|other than)\b[^,]*$|的时候\s*$|(?<![清删移解去削消除])除\s*$|\b(?:all|every) charts?(?: but)?\s*$|(?:,|\band|\bthen) on the (?:left|right)(?: chart| one)?\s*$|[가-힣a-z](?:[와과]|이?랑)$|(?:\ban?|[一个][条根])\s*$/i

/** "Put the left", "and the right one" */
function namesChartAlone(text: string, request: TurnRequest): boolean {
  const rest = placesIn(text).length > 0 ? chartsInRequest(text, request)?.rest : undefined
  return rest !== undefined && saysOnly(rest, /\b(?:put|set|switch|change|make|one)\b/gi)
}

/** An alert behind "@", as `withMentionsAlike` writes it. */
const MENTION = /alert[\ue100-\ue1ff]/i

/** It doesn't say yet what the alert is to wait for. */
const NEW_ALERT =
  /^(?!.*\d)(?:.*[设加建][^，。]{0,4}(?:提醒|预警|警示)|.*\b(?:set|add|create|put)\b.*\balerts?\b|.*アラートを?(?:設定|追加|作)|.*알림을? ?(?:설정|추가|만들))/i
const CONDITION =
  /^(?=.*\d)(?:.*[涨跌升降破到高低]|.*\b(?:up|down|above|below|over|under|at|rises?|falls?|drops?|hits?|reach\w*)\b|.*[上下]|.*(?:이상|이하|오르|내리|떨어|넘))/i

const PERIODS =
  /\d+[\s-]*(?:[日天][均线線]*|days?(?: one)?\b|일선?)?|[色색用是]|もう|[一两二三四几][条根本]|\b(?:one|two|three|four|more|another)\b/gi

function isPriceAlert(text: string): boolean {
  return holdsAny(text, ALERT) && pricesIn(takeTimeframe(text).rest).length > 0 && !namesIndicator(text)
}
const AXIS = anyWord('with|scale|坐标|轴|スケール|目盛り?|스케일|축')

/** They forbid nothing by themselves. */
const BY_NO_MEANS = /\bno (?:means|account|circumstances|way)\W*$/i

/** "RSIを隠して|ほしくない", "by no means|remove the RSI" */
function forbidsTogether({ left, sign, right }: Joint): boolean {
  const sides = [left.slice(-REACH), right.slice(0, REACH)]
  const areApart = sides.some(forbids) && !BY_NO_MEANS.test(sides[0]!)
  return !/[,，、]/.test(sign) && !areApart && forbids(sides.join(sign))
}

/** "Now" and "ok" ask for nothing. Longer texts do, and reading each of them would take seconds in all. */
function saysNothing(text: string): boolean {
  return text.length < 20 && saysOnly(text)
}

/**
 * "AAPL跌到200，| 升破260提醒我", "keep an eye on Tesla, | tell me at 200", "tell me once it's over 2100 | and when it falls to
 * 1900": an alert is asked for beside one of its prices alone.
 */
function isOfSameAlert({ left, right }: Joint, catalogue: Catalogue): boolean {
  const isCondition = (part: string) => {
    const isPriceOf = isNameAlone(part.replaceAll(WELL_KNOWN, ' ').replace(/で$/, ''), catalogue)
    return (isPriceOf || WAITS.test(part)) && pricesIn(part).length > 0 && changesIn(part).length === 0
  }
  if (holdsAny(left, ALERT)) {
    const isFirst = left.search(ALERT) < left.search(/\d/)
    return isFirst && isCondition(right) && !holdsAny(right, ALERT) && !forbids(right)
  }
  const isWatched = WATCHES.test(left) && pricesIn(right).length > 0 && !namesInstrument(right, catalogue)
  const next = right.slice(0, Math.max(0, right.search(ALERT)))
  return holdsAny(right, ALERT) && (isWatched || [left, next].every(isCondition))
}
const WATCHES = /盯|\b(?:watch|keep an eye on|monitor)\b(?! ?list)|見(?:てお|張)|지켜/i

const WAITS = /^\W*(?:(?:or|and) )?(?:when|if|once)\b|[到破上]\s*[$¥]?\d/i

function isReasonFor(alert: string, text: string): boolean {
  const isOfAlert = holdsAny(alert, ALERT) && !takesAway(alert)
  return isOfAlert && withoutReasonToTrade(text) !== text && requestIn(text) !== undefined
}

/** "Make it thicker | and blue", "太粗了，| 调细点", and what a line is to be called: "line at 1950, | dashed, | call it stop". */
function saysOnlyLooks(text: string): boolean {
  const plain = withoutLooks(text)
  const rest = plain.replace(labelIn(plain)?.phrase ?? '', '').replaceAll(NAME_SIGNS, ' ')
  return rest !== text && !holdsAny(rest, ALERT) && saysOnly(rest, OF_LOOKS)
}
const NAME_SIGNS = /[\ua000-\ua48c]+/g
const OF_LOOKS = /调|用|一?点|颜?色|线条?|\b(?:colou?r|line)\b|[색선]/gi

/** Alone, "alerts gone" may only tell what has happened. */
const GONE = /(?<!\b(?:is|are|was|were|have|has) )\bgone\W*$/i

/**
 * "Hide the volume, the grid too", "别删画线，提醒也是", "don't remove RSI, only KDJ": what has no verb of its own shares that of
 * the clause before.
 */
function sameAs(before: Clause, clause: Clause, request: TurnRequest): Clause | undefined {
  const { text } = clause
  const isForbidden = !before.meant && forbids(before.text)
  const isOther = isForbidden && ONLY_THIS.test(text)
  if ((!isOther && !TOO.test(text)) || hasVerb(text.replace('画线', ' ')) || forbids(text)) return undefined
  const things = clause.things.replace(TOO, ' ')
  const kind = kindOf(things, request)
  if (isForbidden && !isOther) return kind && asking(clause, 'keep')
  // "还有几个画线" asks how many there are.
  if (requestIn(text) === undefined || /几|多少|몇|いくつ|何[本個]/.test(text)) return clause
  const asked = before.meant ?? changeAskedBy(before.guesses[0]!.kind, before.things)
  const change = isOther ? wishIn(before.text).from[0] : asked
  // Only alerts can pause.
  const meant = change === 'pause' && kind !== 'alert.remove' ? 'hide' : change
  return kind && meant && /remove|hide|pause/.test(meant) ? asking(clause, kind, { things, meant }) : undefined
}
const TOO =
  /^[\s，]*(?:还有|以及|连同)|也(?:是|一样|一起)?[\s。！]*$|\b(?:also|too|as well)\b|も(?:です|同じ)?[\s。]*$|(?<=[가-힣])도(?:요| 같이)?[\s.]*$/i

/** What a request is that removes or hides such things. A crosshair is no line of the user's. */
function kindOf(things: string, request: TurnRequest): ClauseKind | undefined {
  if (holdsAny(things, ...SWITCHES)) return 'chart.view'
  if (analysesIn(things).wanted.length > 0) return 'analysis.show'
  const sort = sortOf(things, request)
  return sort && `${sort}.remove`
}

/** "Clear all drawings and indicators", "delete my alerts and lines" */
function perThing(clause: Clause, request: TurnRequest, catalogue: Catalogue): Clause[] {
  // "别删我的线，把指标清一清", "delete my alerts and lines?"
  if (!clause.meant && requestIn(clause.text) === undefined) return [clause]
  const { things, guesses, meant = changeAskedBy(guesses[0]!.kind, things) } = clause
  const all = perSort(clause, request)
  if (all.length > 0) return all
  const isSeen = guesses[0]!.kind.endsWith('.hide') && meant === 'show'
  const change = isSeen || HIDES.test(things) ? meant : 'remove'
  // "Remove every line and alert for AAPL", "删掉AAPL的线和提醒"
  const [owner = ''] = /\b(?:for|on|of) (?:(?! and )[^,])+$|^[^和与跟及、，]+的/i.exec(things) ?? []
  const whose = namesInstrument(owner, catalogue) || holdsAny(owner, THIS_INSTRUMENT) ? owner : ''
  const parts = new Map<ClauseKind, { things: string; isForAll: boolean }>()
  for (const part of isSeen || clause.meant || holdsAny(things, REMOVE) ? things.split(LIST) : []) {
    const kind = kindOf(part, request)
    const isIndicator = kind?.startsWith('indicator') ?? false
    const owned = isIndicator || part.includes(whose) ? part : `${part} ${whose}`
    const isForAll = isIndicator && !namesIndicatorIn(part, request)
    if (kind) parts.set(kind, { things: `${parts.get(kind)?.things ?? ''} ${owned}`, isForAll })
  }
  // "I want only RSI and MACD", of which the chart lacks one.
  const wanted = clause.isForAll ? indicatorsNamedIn(clause.spared, request.indicators) : []
  const missing = wanted.filter((id) => namesMissingIndicator(id, request))
  const added = clauseOf(
    missing.length < wanted.length ? missing.join(', ') : clause.spared,
    certainly('indicator.add'),
  )
  if (missing.length > 0) return [{ ...added, text: clause.spared }, clause]
  if (parts.size < 2) return [clause]
  return [...parts].map(([kind, part]) => asking(clause, kind, { ...part, meant: change }))
}

/** "Bring it all back", "hide everything but the candles": one for each sort of things that the chart has. */
function perSort(clause: Clause, { indicators, userDrawings }: TurnRequest): Clause[] {
  const { things, spared } = clause
  const isSeen = visibilityAskedIn(things)
  const isOnChart = spared === '' && ON_CHART.test(things) && !holdsAny(things, CLEARS_CHART)
  const isAboutAll = isSeen ? spared === '' : isSeen === false && (isOnChart || CANDLES.test(spared))
  const known = [OTHERS, THINGS, ...ALL_VERBS, ...[HIDES, SHOWS].map((words) => RegExp(words, 'gi'))]
  // "K线以外的先藏起来" needs no word for the others.
  const namesAll = spared !== '' || holdsAny(things, OTHERS)
  if (!isAboutAll || !namesAll || findDrawingType(things) !== undefined || !saysOnly(things, ...known)) return []
  const way = isSeen ? 'show' : HIDES.test(things) ? 'hide' : 'remove'
  const isMeant = ({ visible }: { visible?: boolean }) => isSeen === (visible === false)
  // Of what the agent has drawn, the question says nothing.
  const shown = { indicator: indicators?.active, draw: way === 'remove' ? [{}] : userDrawings?.drawings }
  const sorts = (['indicator', 'draw'] as const).filter((sort) => shown[sort]?.some(isMeant))
  const said = { spared: thingsIn(spared).join(', '), meant: way, isForAll: true } as const
  return sorts.map((sort) =>
    asking(clause, `${sort}.remove`, { ...said, things: sort === 'draw' ? 'drawings' : 'indicators' }),
  )
}

const THINGS = anyWord('东西|things|stuff|もの|物|있는|것들?|거')
const ON_CHART = /\bchart\b|图[上里中表]|チャート|차트/i

const SUFFICES =
  /就[行好够]|够了|可以了|只[要看用留]|\b(?:just|only|enough|fine|all I (?:need|want))\b|だけ|[가-힣]만(?=\s)|충분/i

/** What a chart is to show, without a verb: "AAPL 15m", "右边以太坊4小时", "the others on weekly". */
function isToBeShown(text: string, request: TurnRequest, catalogue: Catalogue): boolean {
  const rest = (chartsInRequest(text, request)?.rest ?? text).replace(THE_OTHERS, ' ').replaceAll(SHOWN_ON, ' ')
  return takeTimeframe(rest).timeframe !== undefined && isNameAlone(rest, catalogue)
}
const SHOWN_ON = /\b(?:on|in|at|to|with|one)\b|[放看の]|에/gi

/** What a clause asks for that leaves out what the one before has said. */
function kindAfter(before: Clause, clause: Clause, request: TurnRequest, catalogue: Catalogue): ClauseKind | undefined {
  const { text } = clause
  if (clause.meant || requestIn(text) === undefined) return undefined
  const [{ kind }] = before.guesses as [Guess<ClauseKind>]
  // "Add MACD and two averages, 30 and 60"
  const isAverage = holdsAny(text, AVERAGES) && saysOnly(text.replaceAll(AVERAGES, ' '), PERIODS)
  if (/^indicator\.(?:add|remove|hide)$/.test(kind) && isAverage && namesIndicatorIn(withIndicatorNames(text), request))
    return kind
  // "把KDJ删掉，换成MACD"
  const isInstead = clause.guesses[0]!.kind === 'indicator.change'
  if (kind === 'indicator.remove' && isInstead && namesMissingIndicator(text, request)) return 'indicator.add'
  // "Make the trend line red and the horizontal one blue"
  if (/\.(?:add|change)$/.test(kind) && colorIn(text) && !hasChartVerb(text) && !KEEPS.test(text)) return kind
  // "画一条2200的线并提醒"
  if (kind === 'draw.add' && holdsAny(text, ALERT) && namesNothing(text, ALERT)) return 'alert.add'
  const ofAlert = holdsAny(before.text, ALERT, ALERTS) ? alertKindIn(text, catalogue) : undefined
  if (ofAlert) return ofAlert
  // "把AAPL从自选里去掉，加上BTC"
  const plain = text.replace(INTO_IT, ' ').replaceAll(/^[\s，]*[再还也换]|进来|(?:줘요?|주세요)\W*$/g, ' ')
  const names = withoutWords(plain, ADD, REMOVE)
  if (!kind.startsWith('watch') || !namesInstrument(names, catalogue) || !isNameAlone(names, catalogue))
    return undefined
  return holdsAny(text, REMOVE) ? 'watch.remove' : LISTS.test(text) ? 'watch.add' : undefined
}

/** What is asked for beside an alert, where only a price, an instrument or "the others" say of which: "…, pause the AAPL one". */
function alertKindIn(text: string, catalogue: Catalogue): ClauseKind | undefined {
  const named = withNameSigns(text.replaceAll(WELL_KNOWN, ' # '), '#', catalogue)
  const around = [ADD, REMOVE, PAUSE, SET, OTHERS, RegExp(REPLACES, 'gi'), PRICE, ALERT, ABOVE, BELOW, REACHES]
  const isOne = takesAway(text) && ONE_ALERT.test(text)
  if (!(/[\d#]/.test(named) || REST.test(text)) || !(isOne || namesNothing(named, ...around))) return undefined
  if (takesAway(text)) return holdsAny(text, PAUSE) ? 'alert.pause' : 'alert.remove'
  if (pricesIn(text).length > 1 && NEW_PRICE.test(text)) return 'alert.change'
  return /\d/.test(text) ? 'alert.add' : undefined
}

function namesInstrument(text: string, catalogue: Catalogue): boolean {
  return withNameSigns(text.replaceAll(WELL_KNOWN, ' # '), '#', catalogue).includes('#')
}

function namesIndicatorIn(text: string, { indicators }: TurnRequest): boolean {
  return indicatorsNamedIn(text, indicators).length > 0
}

/** "不要KDJ，要MACD": what the chart lacks or hides is wanted in place of the one before. */
function namesMissingIndicator(text: string, { indicators }: TurnRequest): boolean {
  const isHidden = (id: string) => shownIndicator(id, indicators)!.visible === false
  return indicatorsNamedIn(text, indicators).length > 0 && shownIndicatorsIn(text, indicators).every(isHidden)
}

/** "The trend lines", but neither "an average" nor what is still to be drawn. "Lines" alone may be those of an indicator. */
function namesDrawingsAlone(text: string, request: TurnRequest): boolean {
  if (/要|^\s*(?:(?:[两几][条根])?线|lines)\s*$/.test(text)) return false
  return findDrawingType(text) !== undefined && !namesIndicatorIn(text, request) && !hasChartVerb(text)
}

const MOVES_ALERT =
  /^(?=.*(?:提醒|预警|警示|\balert\b|アラート|알림))(?=.*(?:不要|别|取消|删|去掉|\b(?:forget|cancel|delete|drop|not|don['’]?t)\b|いらない|消|필요 ?없|취소)).*\d.*[，,、]\s*(?:(?:就|那)?(?:换成?|改[成到为]?|i want it at|make it|set it (?:at|to))\s*\d[\d.,]*\s*(?:元|块|吧)*|\d[\d.,]*\s*(?:円?に(?:して|変えて)|원?으?로 ?(?:해|바꿔) ?줘))[\s.。!！]*$/i
const INSTEAD_OF_PRICE = /(\d[\d.,]*) ?(?:instead of|rather than|, ?not|而?不是) ?(?:at )?(\d[\d.,]*)/i
/** "不要KDJ" wants it to go, while "不要删KDJ" and "I don't want to pause my alerts" don't want that to happen. */
function unwantedThingIn(text: string): string {
  const thing = UNWANTED.exec(text)?.slice(1).find(Boolean) ?? ''
  return changesIn(thing).length === 0 && !TOUCHES.test(thing) ? thing : ''
}
const TOUCHES = /^\s*(?:touch\w*|changes?\b|碰|动|设)|(?:提醒|通知|叫)我|[할울끌출길뺄꿀앨] ?$/i

/** "只留RSI" wants the others of its sort to go. */
function onlyIn(text: string, request: TurnRequest, catalogue: Catalogue): Clause | undefined {
  // "均线只留60日的，红色"
  const alone = aloneWantedIn(text.replace(/，[^，]*$/, (part) => (saysOnlyLooks(part) ? '' : part)))
  if (alone === '') return undefined
  const clause = { text, things: text, spared: '' }
  if (isOneChart(alone, request)) return asking(clause, 'chart.layout', { meant: 'change' })
  const named = withIndicatorNames(text)
  const [id = '', ...others] = indicatorsNamedIn(named, request.indicators)
  // "只留一条均线" doesn't say which.
  if (areSomeAverages(named, request.indicators)) return asking(clause, 'indicator.remove', { meant: 'remove' })
  // "Keep only the 20 and 60 day averages" sets exactly these, and leaves other indicators alone.
  const havePeriods = /\d/.test(alone) && 'periods' in (INDICATOR_META_MAP.get(id)?.defaultParams ?? {})
  if (havePeriods && others.length === 0 && !REST.test(text))
    return asking(clause, 'indicator.change', { meant: 'change' })
  const sort = areCandlesAlone(alone) ? 'indicator' : sortOf(text, request)
  // "只看K线" is only for now.
  const meant = /[看显]|\b(?:see|show|display)\b|見|表示|보|표시/i.test(text) ? 'hide' : 'remove'
  // "선만 표시해 줘" asks for a line to be drawn.
  const isNew = sort === 'draw' && changesIn(text).includes('mark')
  // "Show only the AAPL alerts" asks for a list, and "only the red line" doesn't say which.
  const hidesNone = meant === 'hide' && (sort === 'alert' || isNew || colorIn(alone))
  // "Just show hollow candles" asks for that type of chart.
  const isType = (chartTypeIn(alone, { isAsked: false }) ?? 'candle') !== 'candle'
  if (!sort || hidesNone || isType || (id && !isNameAlone(alone.replace(CANDLES, ' '), catalogue))) return undefined
  return asking(clause, `${sort}.remove`, { things: id ? '' : `${meant} all`, spared: alone, meant, isForAll: true })
}

/** "Just the candles and my lines", but neither "the price of AAPL" nor "the last 50 bars". */
function areCandlesAlone(text: string): boolean {
  const others = text.replaceAll(RegExp(CANDLES, 'gi'), ' ').replaceAll(VOLUME, ' ')
  return CANDLES.test(text) && (findDrawingType(others) !== undefined || namesNothing(others))
}
const VOLUME = /\bvolume\b|(?:成交)?量|出来高|거래량/gi

function isOneChart(text: string, request: TurnRequest): boolean {
  const chart = chartsInRequest(text, request)
  return chart?.chartIds.length === 1 && namesNothing(chart.rest)
}

/** What a text asks for that says what is not wanted, or what alone is. */
function saidOtherwiseIn(text: string, request: TurnRequest, catalogue: Catalogue): Clause | undefined {
  const clause = { text, things: text, spared: '' }
  const asks = (kind: ClauseKind, meant: Change, said: Partial<Clause> = {}) => asking(clause, kind, { meant, ...said })
  // "2100的提醒取消，改成2200", "Alert me at 2150 instead of 2100"
  const instead = holdsAny(text, ALERT) ? INSTEAD_OF_PRICE.exec(text)?.slice(1).toReversed() : undefined
  const prices = MOVES_ALERT.test(text) ? pricesIn(text) : (instead ?? [])
  if (prices.length === 2) return asks('alert.change', 'change', { things: `alert at ${prices.join(' to ')}` })
  // "Remove the 50", "把5和10隐藏"
  const things = unwantedThingIn(text)
  const owner = ownerOfPeriods(things ? `remove ${things}` : text, request.indicators)
  const { things: besides, spared } = cutException(text)
  const meant = things ? 'remove' : undefined
  if (owner) return asking(clause, 'indicator.remove', { things: `${owner} ${text}`, spared, meant })
  // "Not RSI, MACD"
  const [, old = '', wanted = ''] = /^\W*not (?:the )?([^,]+), ?([^,]+)$/i.exec(text) ?? []
  if ([old, wanted].every((name) => namesIndicatorIn(name, request) && isNameAlone(name, catalogue)))
    return asks('indicator.change', 'change', { things: `replace ${old} with ${wanted}` })
  const [, preferred = '', other = ''] = PREFERS.exec(text) ?? []
  if (namesIndicatorIn(preferred, request) && namesIndicatorIn(other, request))
    return asks('indicator.remove', 'remove', { things: other, spared: preferred })
  const only = onlyIn(text, request, catalogue)
  if (only) return only
  // "Make the averages red, except the 20": alone, it takes nothing away.
  if (besides === '' && LEAVES_OUT.test(text) && changesIn(text).length === 0) return asking(clause, 'keep', { spared })
  // "Without volume and with Bollinger bands", "RSI都不要，MACD要"
  const along = /^\W*with (.+)$|^[\s，]*(.+?)要[\s。]*$/i.exec(text)?.slice(1).find(Boolean) ?? ''
  if (namesMissingIndicator(along, request) && isNameAlone(along, catalogue))
    return asks('indicator.add', 'show', { things: along })
  // "明日まで通知しないで", "stop alerting me about AAPL"
  const [until = ''] = UNTIL.exec(text) ?? []
  const [isQuiet, ...quiet] = NOT_ALERTED.exec(text.replace(until, ' ')) ?? []
  const alerted = quiet.find(Boolean) ?? ''
  if (isQuiet && (alerted === '' || namesInstrument(alerted, catalogue) || pricesIn(alerted).length > 0))
    return asks('alert.pause', 'pause', { things: `${until} ${alerted && `alerts ${alerted}`}` })
  // "右边的图不要了"
  if (isOneChart(things, request)) return asks('chart.layout', 'remove', { things })
  // "别显示成交量", and also "不要网格"
  const isHidden = NOT_SHOWN.test(text)
  const hidden = isHidden ? text.replace(NOT_SHOWN, ' ') : things
  const kind = kindOf(hidden, request)
  if (kind && (isHidden || kind === 'chart.view')) return asks(kind, 'hide', cutException(hidden))
  const isIndicator = isNameAlone(things.replace(/^\s*[那这][条个]/, ''), catalogue)
  const areAll = holdsAny(things, INDICATORS, OTHERS) && saysOnly(things, INDICATORS, OTHERS)
  if (areAll || (isIndicator && namesIndicatorIn(things, request)))
    return asks('indicator.remove', 'remove', { things })
  // "No more alerts please" asks to be left alone, and not for all of them to be deleted.
  const isAtPrice = holdsAny(things, ABOVE, BELOW) && pricesIn(things).length > 0
  if (holdsAny(things, ALERTS) || isAtPrice)
    return asks('alert.remove', saysOnly(things, ALERTS) && !THAT_ONE.test(things) ? 'pause' : 'remove', { things })
  // "自选里的AAPL不要了", "原油别放自选了"
  const watched = NOT_WATCHED.exec(text)?.[1] ?? (/自选/.test(things) ? things : '')
  if (namesInstrument(watched, catalogue)) return asks('watch.remove', 'remove', { things: watched })
  // "600那条线不要了"
  if (!namesDrawingsAlone(things, request)) return undefined
  // A screenshot is to be without them for now.
  const way = /^\W*(?:(?:no|without) [a-z]+\W*$|不带|无)|なし|없이/i.test(text) ? 'hide' : 'remove'
  return asks('draw.remove', way, { things })
}

function hasVerb(text: string): boolean {
  // "破2050叫我", but not "的预警" behind a blank
  const asksForAlert = holdsAny(text, ALERT) && /[到破我设]|\bme\b|て|줘/.test(text)
  return asksForAlert || changesIn(text).length > 0 || visibilityAskedIn(text) !== undefined
}

const LEAVES_OUT = /^\W*(?:except|xcept|exept|excpet|apart|other than|besides|除|\S*(?:除外|以外|不算|제외하고))/i
/** "I need RSI and KDJ, not the averages" */
const PREFERS = /^\W*I (?:need|want) ([^.]+?)[,，\s]+not the ([^,.]+)\W*$/i

function asks({ text, guesses }: Clause): boolean {
  return !forbids(text) && (/^(?:question|backtest)$/.test(guesses[0]!.kind) || requestIn(text) === undefined)
}

const THAT_ONE = /^\W*(?:that|the|my|those)\b|^[\s，]*[那这][个条]/i

/** "我回来了，提醒打开". What names something, such as "BTC不看了", is part of the request. */
export function givesReason(text: string, { text: next }: Clause, request: TurnRequest, catalogue: Catalogue): boolean {
  if (!REASON.test(text) || requestIn(next) === undefined) return false
  const sort = sortOf(withIndicatorNames(text).replaceAll(INDICATORS, ' '), request)
  return !sort && !/\d/.test(text) && !namesInstrument(text, catalogue) && !hasChartVerb(text)
}

/** Whether a text is nothing but the name of an instrument, an indicator or a timeframe, with or without numbers. */
export function isNameAlone(text: string, catalogue: Catalogue): boolean {
  const { rest } = takeTimeframe(text)
  const named = withNameSigns(withoutIndicators(rest).toLowerCase(), '#', catalogue)
  return !/\p{L}/u.test(named.replaceAll(BETWEEN, ' '))
}

function withoutIndicators(text: string): string {
  const isIndicator = (word: string) => INDICATOR_META_MAP.has(word.toUpperCase())
  const rest = withIndicatorCodes(text).replaceAll(/[a-z]+/gi, (word) => (isIndicator(word) ? ' ' : word))
  return rest.replaceAll(AVERAGES, ' ')
}
