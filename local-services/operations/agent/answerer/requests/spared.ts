// What a request leaves as it is: "Remove everything except RSI", "除了KDJ，其他都删掉", "delete my lines but keep the box".
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { pricesIn } from '#local-services/operations/agent/answerer/prices.ts'
import { holdsAny, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { withoutUndefined } from '#packages/core/records/withoutUndefined.ts'
import type { Spared } from './ClauseRequest.ts'
import { areAgentsDrawings, findDrawingType, isDrawingOf, ONE_OF_THEM, OWN, wordsFor } from './drawingsInRequest.ts'
import { INDICATORS } from './indicatorRequests.ts'
import { areSomeAverages, indicatorsNamedIn, linesNamedIn, periodsNamedIn } from './indicatorsInRequest.ts'
import { listedInstrumentsIn, namesNothing } from './instrumentsInRequest.ts'
import { ALERTS, THIS_INSTRUMENT, waitsFor } from './manageAlerts.ts'
import { takenAwayBy } from './requestKinds.ts'
import { anyPattern, FORBIDDING, forbids, NOT_THE_OTHER, THAT_IS_NOT } from './requestIn.ts'
import {
  ADD,
  ANY_CHANGE,
  changesIn,
  ENDING,
  HIDES,
  LIST,
  OTHERS,
  PAUSE,
  REMOVE,
  SET,
  type Change,
  type Verb,
} from './verbs.ts'

/** What the request is about stands behind the exception. */
const REST = String.raw`(?=其[他它余]|所有|别的|[全都剩]|指[标標]|提醒|预警|警示|[把将]|[清删移去关隐]|画线|绘图)`
/** Chinese and Japanese may put the exception before what it is taken from. */
const OUTSIDE = '(?:以外|之外)[的のをは]?'
/** In each row, the group names what is to stay, up to the end of the list. */
const EXCEPTION = anyPattern(
  String.raw`(?<![清删移解去])除了?\s*(.{1,60}?)(?:${OUTSIDE}|外的?)[\s,，]*`,
  String.raw`除了\s*(.{1,60}?)的?[\s,，]*${REST}`,
  String.raw`[\s,，]*除了\s*(.+)$`,
  String.raw`(?<![是这那])不是\s*([^，。]{1,30}?)的(?=提醒|预警|警示|指标|画线|[都全])`,
  String.raw`${THAT_IS_NOT}(?:(?:for|on|about|from|of) )?(.+)$`,
  String.raw`[\s,，]*(?:只[留保剩]|但是?保留)[留着下]?\s*(.+)$`,
  // "Remove the KDJ instead of the RSI"
  String.raw`(?<=\b(?:remove|delete|hide|clear|close)\b.{1,40}) (?:instead of|rather than) (.+)$`,
  String.raw`[\s,，]*([^\s,，]{1,30}?)的?(?:除外|不算|(?:[은는만] ?)?빼고)$`,
  String.raw`^\W*(?:(?:except|xcept|exept|excpet)(?: for)?|apart from|other than|besides|excluding)\s+(.+),`,
  String.raw`^\W*(?:except(?: for)?|apart from|other than)\s+(.+?)\s+(?=${ANY_CHANGE})`,
  String.raw`[\s,]*\b(?:(?:except|xcept|exept|excpet)(?: for)?|apart from|other than|besides|excluding|with the exception of|save for|(?<=\b(?:all|every\w*)\b[^,]{0,40}\s)(?:but|bar|minus|without)(?! (?:keep|leave|do|not)\b))\s+(.+)$`,
  String.raw`(?:^(?!取消|暂停)|(?<=[、，,は]|[把将]|[清删移]除|[删关去停]掉|取消|暂停))\s*([^、，,清删除掉は]+?)(?:${OUTSIDE}|の?(?:じゃ|では)ない(?=アラート|指[标標]|インジケーター|[线線])|を除いて)[、\s]*`,
  // "RSIじゃなくてKDJを消して"
  String.raw`^((?:(?!${ANY_CHANGE}).)+?) ?(?:(?:じゃ|では)なくて?|말고|[이가] 아니라)[、,\s]*(?=.*(?:消|削除|非表示|[外隠]し|開いて|열어|(?:관심 ?종목|ウォッチリスト).*(?:추가|넣|追加|入れ)|止め|停止|지[워우]|삭제|제거|없애|숨[겨기]|[꺼끄]|중지|멈춰))`,
  String.raw`(?<=[워애겨]줘요?|주세요)[\s,]+(\S.{0,30}?)[은는만을를]? ?(?:빼고|제외하고|말고|남기고)[\s.]*$`,
  String.raw`^((?:(?!줘 ).)+?)[을를만은는]? ?(?:빼고(?=\s*\S)(?!.*(?:넣|추가))|말고(?= (?:다|모두|전부|모든|나머지)\s)|제외하고|제외한|남기고|(?:이외|외)의|(?:[이가] )?아닌(?= ?(?:알림|알람|지표|선|것|거|건)))\s*`,
)
/** A sentence of its own: "but keep the RSI", "RSI留着", "RSI는 남겨 줘". "Keep it simple" names nothing. */
export const KEEPS =
  /\bstill (?:need|use|want)\b|\bexcluded\b|\bhands off\b|\b(?:must|should|has to|have to|needs? to) remain\b|还(?:有用|要(?:[用看]|[\s。]*$)|需要)|まだ(?:使|必要|[要い]る)|아직 (?:필요|써|쓸)|\b(?:keep|leave|touch|protect|preserve|spare|stays?)\b(?! (?:it|me|things|an eye)\b)|不变[\s。]*$|^[^，。不想只]{1,12}(?<![重需主也])要[\s。]*$|保留|留[下着]|[就只]留(?=[^，。]{1,12}[那这]?[个条]?[的个条]\s*$)|留(?=\s*(?:\d|[a-z]{2,}|最[后近新]|[一两几][个条](?!图)|均[线線]|布林|提醒|预警|警示|画?线))|[别勿][动删碰]|不[动删碰]|(?<=别[^，。]*)弄[没丢坏]|保护好?|不包括|残(?:し(?:と(?:いて|く)|ておいて|て)?|す)|そのまま|触ら|守って|は(?:別(?:です|で)?|除いて(?:ください)?)[\s。]*$|남겨|남기|[놔냅][둬두]|유지|건드리|있어야 ?[해하합돼되됩]|(?<![行以])不(?:行|可以)[\s。！]*$|(?:ダメ|だめ)(?:です)?[\s。]*$|안 ?(?:돼|됩)|괜찮|두고(?=\s|$)|[은는] ?빼고[\s.]*$|^[\s，]*不是(?=[a-z])/i
/** "Delete all my alerts, leave one", "留一个" */
const HOW_MANY =
  /^\W*(?:(?:just|only) )?(?:one|two|some|a few)\W*$|^\P{L}*(?:[只就]是?)?\s*[一两几][个条](?:就[行好])?\P{L}*$/iu
/** "The AAPL one" */
export const ONE_ALERT = /\bones?\b|那[个条]|的(?=[停关删去取])|の(?=[はをも])|[거꺼것]/i
/** Nothing of these is touched by a request about drawings, indicators or alerts. */
const ELSEWHERE = /\b(?:watch ?list|volume|grid)\b|自选|成交量|网格|ウォッチ|出来高|관심|거래량/i
export const CANDLES =
  /\b(?:candles?|candlesticks?|bars)\b|K[线棒]|蜡烛|ローソク足|캔들|\bprice\b(?! (?:alert|label|line))|(?:价格|価格|가격)(?![提预警线])/i

/** "RSI和KDJ里面只删RSI", "of the RSI and KDJ, only remove the RSI": the request itself names what is meant. */
export const AMONG = anyPattern(
  String.raw`^[\s，]*[^，。只]+[和与跟及、][^，。只]+?(?:里面?|中间?|当中|之中)[\s，]*(?=只)`,
  String.raw`^\W*(?:(?:out )?of|between|among) [^,]+ and [^,]+?,? (?=(?:only|just)\b)`,
  String.raw`^[^、。]+と[^、。]+?(?:のうち|の中)(?:で|から)?[、\s]*(?=[^、。]+だけ)`,
  String.raw`^[^,.]+?(?:와|과|랑|하고) [^,.]+? ?중(?:에서?)?,? (?=[^,.]+만 )`,
)

/** "Let me see the RSI" asks for the same as "show the RSI". */
const TO_SEE = /^(\W*)(?:let me )?see (?!you\b|if\b|how\b|wh)/i

/** Takes out of a request what it makes an exception of. */
export function cutException(written: string): { things: string; spared: string } {
  const text = written.replace(NOT_THE_OTHER, ' ').replace(TO_SEE, '$1show ')
  const found = EXCEPTION.exec(text)
  if (!found) return { things: text, spared: '' }
  return { things: text.replace(found[0], ' ').trim(), spared: found.slice(1).find(Boolean)! }
}

/** What alone is wanted: "提醒只留AAPL的", "I want only RSI on the chart", "RSIだけにして". */
const ALONE_WANTED = anyPattern(
  String.raw`^[\s，]*(?:图上|指标|均线|提醒|预警)?我?(?:[只仅](?:想|需)?要|[只仅就](?:想|需)?(?:看|显示|保?[留剩]))(?:留|有|下|着)?([^，]+?)(?:就[行好够可]以?了?)?(?:，(?:其[他它余]|别)的?都?不要)?[\s。！]*$`,
  String.raw`^(?:.+，|指标|均线)?留([^，,]+?)的?(?:就[行好够可]以?了?|[，,](?:其[他它余]|别)的?(?:指标)?都?不要了?)[\s。！]*$`,
  String.raw`^\W*(?:I )?(?:(?:want|need|show|display|keep|leave) (?:only|just|nothing but)|(?:only|just) (?:want|need|show(?! me)|display|keep|leave|(?=(?:the )?(?:\d|candles\b|bars\b))))(?: to (?:see|have))? ?(?:the )?(.+?)(?: on (?:the|my) chart)?(?: please)?\W*$`,
  String.raw`^\W*(?:keep|show|display) (?:the )?((?:(?! on ).)+?) only\W*$`,
  String.raw`^\W*(?:(?:just|only|give me|show me|I want|I need) )*(?:the )?(.+?),? (?:and |but )?nothing else(?: on (?:the|my) chart)?(?: please)?\W*$`,
  String.raw`^(?:チャートに)?(.+?)(?:だけ|のみ)を?(?:に(?:して|したい)|でいい|表示|残して)\S*$`,
  String.raw`^(.+?)だけ(?:で|にして)?、?(?:他|ほか)(?:のもの)?は(?:全部)?(?:いらない|不要|なし)\S*$`,
  String.raw`^(?:차트에 )?(.+?)만 ?(?:보게 .+|(?:있으면|필요|남겨|보여|표시)\S*(?: ?(?:돼|줘|주세요)\S*)?\W*)$`,
  String.raw`^(.+?)만,? (?:다른 건|나머지는?) (?:다 )?(?:필요 ?없|빼)\S*$`,
)

export function aloneWantedIn(text: string): string {
  const wanted = text.replace(/^[\s，]*(?:另外|然后|顺便|再)/, '')
  return ALONE_WANTED.exec(wanted)?.slice(1).find(Boolean) ?? ''
}

/** Something that is to stay, in the words of the question. */
export interface Wish {
  text: string
  /** The changes that are forbidden. "Keep the RSI" forbids every change. */
  from: readonly Change[]
  /** The request that makes an exception of it. */
  of?: ClauseKind
}

/** What each verb does to things that are there. */
const CHANGES_OF: Partial<Record<Verb, readonly Change[]>> = {
  remove: ['remove'],
  off: ['remove', 'hide', 'pause'],
  hide: ['hide'],
  pause: ['pause'],
  set: ['change'],
  go: ['change'],
}

const NOT_THIS = /^\W*(?:(?:but|just|only|wait)\b\W*)*not\b/i

/** That nothing is to be done to what a text names. An exception from one request may still be changed by another. */
export function keeping(text: string, of?: ClauseKind): Wish {
  return of ? { text, of, from: ['remove', 'hide', 'pause'] } : { text, from: ['remove', 'hide', 'pause', 'change'] }
}

/**
 * What a clause forbids: "Don't delete my lines" this alone, "keep the RSI", "not the RSI" and "别动画线" every change, and
 * "don't add MACD" none.
 */
export function wishIn(text: string): Wish {
  // "線を描画するのはやめて" turns nothing off.
  const said = changesIn(text.replace(/の[はをも]?やめ/, ' ')).flatMap((verb) => CHANGES_OF[verb] ?? [])
  // "横线别藏"
  const from: readonly Change[] = said.length === 0 && HIDES.test(text) ? ['hide'] : said
  // "K线就行，其他都去掉"
  const keeps = from.length === 0 && (KEEPS.test(text) || NOT_THIS.test(text) || !forbids(text))
  return keeps ? keeping(text) : { text, from }
}

/** What a request takes from things that are there. Undefined for one that takes nothing from anybody. */
export function changeToForbid(kind: ClauseKind, change: Change | undefined): Change | undefined {
  if (kind.endsWith('.change')) return 'change'
  const takesAway = takenAwayBy(kind)
  if (change === 'toggle') return takesAway
  return takesAway && change !== 'show' && change !== 'resume' ? (change ?? takesAway) : undefined
}

/** What the wishes spare from a request of this kind. */
export function sparedBy(answering: Answering, wishes: readonly Wish[], kind: ClauseKind): Spared {
  const { indicators } = answering.reading.request
  const parts = wishes.flatMap(({ text }) => thingsIn(text))
  const drawings = parts.filter((part) => indicatorsNamedIn(part, indicators).length === 0)
  const ofUser = drawings.filter((part) => !areAgentsDrawings(part))
  const instrumentIds = parts.flatMap((part) => listedInstrumentsIn(answering, part))
  const symbols = instrumentIds.map((id) => answering.instrument(id)?.displaySymbol)
  if (wishes.some(({ text }) => holdsAny(text, THIS_INSTRUMENT))) symbols.push(answering.instrument()?.displaySymbol)
  const prices = parts.flatMap(pricesIn)
  const areAllAlerts = parts.some((part) => holdsAny(part, ALERTS) && namesNothing(part, ALERTS, OWN))
  // Of averages that share an indicator, one may stay as it is while the others change.
  const averages = (indicators?.active ?? []).flatMap(({ id: indicatorId = '' }) => {
    const texts = wishes.flatMap(({ text }) => {
      const ids = indicatorsNamedIn(text, indicators)
      return ids.length === 0 || ids.includes(indicatorId) ? text : []
    })
    const periods = new Set(texts.flatMap((text) => periodsNamedIn(text, indicatorId, indicators) ?? []))
    return periods.size > 0 ? { indicatorId, params: { periods: [...periods] } } : []
  })
  const named = parts.flatMap((part) => indicatorsNamedIn(part, indicators))
  // "Except the RSI one" is about an alert, and "keep the RSI" about the chart.
  const isOneAlert =
    named.length > 0 &&
    wishes.some(({ text, of = '' }) => of.startsWith('alert') || holdsAny(text, ALERTS) || ONE_ALERT.test(text))
  return {
    indicators: named.filter((id) => averages.every(({ indicatorId }) => indicatorId !== id)),
    averages,
    drawingTypes: ofUser.flatMap((part) => findDrawingType(part) ?? (isOwnAlone(part) ? '' : [])),
    areAgentsMarks: ofUser.length < drawings.length,
    hasAlert: (alert) =>
      areAllAlerts ||
      symbols.includes(alert.symbol) ||
      prices.includes(alert.price) ||
      named.some((id) => waitsFor(alert, id)),
    namesAlert: symbols.length + prices.length > 0 || isOneAlert,
    isAny: wishes.length > 0,
    // "删掉除了MACD之外的指标，提醒也删了": the first request knows what MACD is, so it is no alert.
    leavesSome: wishes.some(({ text }) => HOW_MANY.test(text.replace(KEEPS, ' ')) || areSomeAverages(text, indicators)),
    isUnclear: wishes.some(({ text, of = kind }) => {
      const isClear = (part: string) => [kind, of].some((one) => isKnown(answering, part, one))
      return thingsIn(text).some((part) => !isClear(part) && !isOfOtherKind(answering, part, kind))
    }),
  }
}

/** The workspace without what a request must leave alone, so that "all" means the others. */
export function withoutSpared(request: TurnRequest, { indicators: ids, drawingTypes }: Spared): TurnRequest {
  const { indicators, userDrawings } = request
  const drawings = (userDrawings?.drawings ?? []).filter(({ type }) => {
    return !drawingTypes.some((spared) => isDrawingOf(spared, type))
  })
  return withoutUndefined<TurnRequest>({
    ...request,
    indicators: indicators && {
      ...indicators,
      active: indicators.active.filter(({ id = '', instanceId }) => !ids.includes(id) && !ids.includes(instanceId)),
    },
    userDrawings: userDrawings && {
      ...userDrawings,
      drawings,
      // Whether those that didn't travel with the question stay, their types decide on the page.
      total: drawingTypes.includes('') ? 0 : userDrawings.total - (userDrawings.drawings.length - drawings.length),
    },
  })
}

/** Each sort of things has a handler of its own. */
export function sortOf(text: string, { indicators }: TurnRequest): 'alert' | 'draw' | 'indicator' | undefined {
  if (indicatorsNamedIn(text, indicators).length > 0 || holdsAny(text, INDICATORS)) return 'indicator'
  return holdsAny(text, ALERTS) ? 'alert' : findDrawingType(text) === undefined ? undefined : 'draw'
}

/** "消さずに", "삭제하고 싶은 게 아니라" */
const DENIED = RegExp(
  `(?:${REMOVE.source}|${PAUSE.source})(?=\\s?[\\p{Script=Hiragana}\\p{Script=Hangul}])${ENDING}`,
  'giu',
)
/** The things that a text names, each by itself. */
export function thingsIn(text: string): string[] {
  const things = text.replace(KEEPS, ' ').replaceAll(DENIED, ' ').replace(FORBIDDING, ' ')
  return withoutWords(things, ADD, REMOVE, SET, PAUSE)
    .split(LIST)
    .filter((part) => !namesNothing(part))
}

/** Whether a request names one of the things that such an exception could name. */
export function namesSome(answering: Answering, text: string, kind: ClauseKind): boolean {
  return text.split(LIST).some((part) => !namesNothing(part) && isKnown(answering, part, kind))
}

/** What "delete the rest" is about: whatever is like that which stays. Beside the candles or "my drawings", these are the indicators. */
export function kindOfOthers(answering: Answering, stays: readonly string[]): ClauseKind | undefined {
  const isOf = (kind: ClauseKind) => stays.some((text) => namesSome(answering, text, kind))
  const isBesides = stays.some((text) => CANDLES.test(text) || thingsIn(text).some(isOwnAlone))
  if (isBesides || isOf('indicator.remove')) return 'indicator.remove'
  if (isOf('draw.remove')) return 'draw.remove'
  return isOf('alert.remove') && stays.some((text) => holdsAny(text, ALERTS)) ? 'alert.remove' : undefined
}

function isKnown(answering: Answering, part: string, kind: ClauseKind): boolean {
  const areNamed = indicatorsNamedIn(part, answering.reading.request.indicators)
  if (/^(?:alert|watch)/.test(kind))
    return [areNamed, listedInstrumentsIn(answering, part), pricesIn(part)].some((names) => names.length > 0)
  // "The 5 and 10 day averages"
  const besides = part.replaceAll(/\d+[\s-]*(?:days?\b|[日天周일])?/g, ' ')
  const isPeriod = kind.startsWith('indicator') && !/\d{4}/.test(part) && namesNothing(besides)
  // Of an average that the chart lacks, nobody could tell what is to stay.
  const isShown = (id: string) => linesNamedIn(part, id, answering.reading.request.indicators)?.length !== 0
  if (isPeriod || areNamed.some(isShown)) return true
  return kind.startsWith('draw') && Boolean(findDrawingType(part)) && !ONE_OF_THEM.test(part)
}

/** "Mine", "the lines that I drew" */
function isOwnAlone(part: string): boolean {
  return holdsAny(part, OWN) && namesNothing(part, OWN, ...wordsFor(''))
}

function isOfOtherKind({ reading }: Answering, part: string, kind: ClauseKind): boolean {
  // "Clear your drawings but keep mine"
  if (kind.startsWith('draw') && (isOwnAlone(part) || areAgentsDrawings(part))) return true
  // Among alerts, "the price" may be that of one.
  const others = kind.startsWith('alert') ? [/K[线棒]|candle/i] : [CANDLES, /\bchart\b|チャート|차트/i]
  const sort = sortOf(part, reading.request)
  return holdsAny(part, OTHERS, ELSEWHERE, ...others) || (sort !== undefined && !kind.startsWith(sort))
}
