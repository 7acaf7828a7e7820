// Requests that leave out what the answer before was about: "Add MACD", "and BOLL", "make it red", "remove it".
import { classifyClause, type ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import { priceText } from '#local-services/operations/agent/wording/figures.ts'
import { groupNamedIn } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { ABOUT_LAST } from '#local-services/operations/agent/wording/refusals.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { INDICATOR_META_MAP } from '#packages/core/indicators/indicatorMeta.ts'
import { scalarText } from '#packages/core/records/readFields.ts'
import type { Answering } from './Answering.ts'
import {
  correctsRequest,
  earlierQuestion,
  isFarFrom,
  lastAnswered,
  namesIndicatorAlone,
  spokenOfBefore,
  toldFigures,
  withoutCorrection,
} from './followUps.ts'
import { withIndicatorCodes } from './indicatorNames.ts'
import { namesInQuestion, saysOnlyNames } from './namesInQuestion.ts'
import { chartsInRequest } from './requests/chartsInRequest.ts'
import { ALERT, REACHES } from './requests/alertConditions.ts'
import { certainly, clauseOf, CORRECTS, isTimeframeAlone, QUESTION_END, type Clause } from './requests/clauses.ts'
import { CLEARS_CHART } from './requests/indicatorRequests.ts'
import { indicatorsNamedIn, periodsShown } from './requests/indicatorsInRequest.ts'
import { namesNothing } from './requests/instrumentsInRequest.ts'
import { lastAdded, lastDrawings, lastIndicators, lastLine, PLACES } from './requests/lastChange.ts'
import { looksIn, withoutLooks } from './requests/looks.ts'
import { ALERTS } from './requests/manageAlerts.ts'
import { forbids, requestIn } from './requests/requestIn.ts'
import { ONE_ALERT, sortOf } from './requests/spared.ts'
import {
  ADD,
  ALL_VERBS,
  changeAskedBy,
  changesIn,
  GO,
  HIDES,
  OTHERS,
  PAUSE,
  REMOVE,
  REST,
  saysOnly,
  SET,
  takesAway,
  type Change,
  visibilityAskedIn,
} from './requests/verbs.ts'
import { ABOVE, BELOW, PRICE, priceIn } from './prices.ts'
import { holdsAny, withoutWords } from './words.ts'

/** Oscillators such as RSI and CCI stay below it, and most prices of the charts don't. */
const MAX_FIGURE = 200
/** Above it, "take that back" is no request for the thing itself to go. */
const SURE_TO_UNDO = 0.6

/** "And BOLL" after "add MACD", "add it" after "What's the RSI?" */
export function requestGoingOn(answering: Answering): Clause | undefined {
  const { question, reading } = answering
  const more = oneMoreIn(answering) ?? otherAlertIn(answering)
  if (more) return asked(more)
  // "The first one" is no chart here.
  if (lastAdded(answering, question).length > 0)
    return asked({ kind: 'indicator.remove', change: 'remove', things: '' })
  // "The AAPL alert can go" sounds like a remark, but asks for it.
  const isRemark = classifyClause(question, reading.markets.catalogue)[0]!.kind === 'question'
  const isRemoval = changesIn(question).join() === 'remove' && requestIn(question) !== undefined
  if (isRemark && isRemoval && sortOf(question, reading.request) === 'alert')
    return clauseOf(question, certainly('alert.remove'))
  // "That can go"
  if (isRemark && isRemoval && saysOnly(question, REMOVE)) return clauseOf(question, certainly('indicator.remove'))
  if (leavesOpenWhat(question)) return asked({ kind: 'indicator.remove', things: question, spared: 'some' })
  const isUnwanted = NOT_WANTED.test(question)
  // "Add it to the other chart", "draw a line there"
  const isTaken = takesAway(question)
  const ofChart = isTaken ? undefined : chartsInRequest(question, reading.request)
  const plain = (ofChart?.rest ?? question).replace(A_LINE, ' ')
  const isOther = (isTaken && holdsAny(question, OTHERS)) || OPENS_CHART.test(question)
  const isVerbAlone = !isOther && namesNothing(plain, ...ALL_VERBS, ALERT) && requestIn(question) !== undefined
  // "Alert me above 70" after "What's the RSI?"
  const isFigure = holdsAny(plain, ALERT) && namesNothing(plain, ALERT, ABOVE, BELOW, REACHES, PRICE)
  const figure = priceIn(plain) ?? Infinity
  const isOfIndicator = isFigure && figure <= MAX_FIGURE && isFarFrom(answering, figure)
  const thing = isUnwanted || isVerbAlone || isOfIndicator ? thingBefore(answering) : undefined
  if (!thing) return undefined
  if (isUnwanted) return asked({ kind: 'indicator.remove', change: 'remove', things: thing })
  // In an alert, the indicator stands before the level that it is to cross.
  const things = isOfIndicator ? `${thing} ${question}` : `${question} ${thing}`
  const [own] = classifyClause(question, reading.markets.catalogue)
  const guesses = classifyClause(`${plain} ${thing}`, reading.markets.catalogue)
  const isUndone = own!.kind === 'undo' && own!.probability > SURE_TO_UNDO
  const isMeant = !isUndone && /^(?:indicator|draw\.add|alert\.add)/.test(guesses[0]!.kind)
  // Of BTC's support, the chart of another instrument can show nothing.
  const other = guesses[0]!.kind === 'alert.add' ? '' : (spokenOfBefore(answering) ?? '')
  return isMeant ? { ...clauseOf(question, guesses), things: `${things} ${other}` } : undefined

  function asked({ kind, change, things: named, spared = '' }: OneMore): Clause {
    const clause = clauseOf(question, certainly(kind))
    return { ...clause, things: named, spared: spared || clause.spared, ...(change && { meant: change }) }
  }
}

/** The chart itself is to open or to close. */
const OPENS_CHART = /\b(?:open|close)\b.*\bchart\b|(?:打开|关[闭掉]?)[^，。]{0,4}图|チャートを[開閉]|차트\S* ?[열닫]/i
const A_LINE = /\b(?:an? )?line\b|一?[条根]?[线線]|선/i

/** "不要了" after "加个MACD" */
const NOT_WANTED =
  /^[\s，]*(?:算了|还是)?[，\s]*(?:[这那]个|它)?不要了吧?[\s。！]*$|^\W*I (?:don['’]?t|no longer) (?:want|need) (?:it|that|this)(?: any ?more)?\W*$|^\s*(?:やっぱり)?(?:[こそ]れは)?(?:もう)?(?:いらない|要らない)(?:です)?[\s。]*$|^\s*(?:[이그]건 |이제 )*필요 ?없어요?[\s.]*$/i

interface OneMore {
  kind: ClauseKind
  change?: Change
  things: string
  spared?: string
}

/** "And BOLL", "KDJ too", "还有2300": the thing alone, without a verb of its own. */
const ONE_MORE =
  /^\W*(?:and|also|plus)\b(?: also\b)?(.+?)(?: too| as well)?[\s.!]*$|^[\s，]*(?:还有|还要|再?加上|再来一?[个条]?|以及|和)(.+?)[\s。！]*$|^\s*(?:あと|それと|그리고|또)[、,]? ?(.+?)[も도]?[\s.。]*$|^(.+?)(?:,? (?:too|as well)|也(?:是|要|一样)?|も(?:お願い(?:します)?)?|도(?: ?부탁해요?)?)[\s.!。！]*$/i

/** What the last answer has done is to be done with one more thing, or in another way. */
function oneMoreIn(answering: Answering): OneMore | undefined {
  const { question, reading } = answering
  const last = lastAnswered(answering)
  const corrected = question.replace(CORRECTS, '').replace(ACTUALLY, '')
  // "Weekly", but after "What's the RSI?" it asks for another figure, and "周KD" always does. "加季線" adds an average.
  const isTimeframe =
    isTimeframeAlone(corrected) &&
    !forbids(corrected) &&
    !/加|\badd\b/i.test(corrected) &&
    indicatorsNamedIn(corrected, reading.request.indicators).length === 0
  const isAnswered = last && toldFigures(last) && changesIn(corrected).length === 0
  if (isTimeframe && !QUESTION_END.test(question) && !isAnswered) return { kind: 'chart.timeframe', things: corrected }
  const action = last && turnActions(last).at(-1)
  if (!action) return undefined
  const { alertProposal, watchlistChange, watchlistGroupChange: ofGroup, chartOps } = action
  const group = ofGroup?.name ?? ofGroup?.groupName
  if (group && ITS_GROUP.test(question) && !groupNamedIn(question, reading)) {
    const things = question.replace(ITS_GROUP, ` "${group}" group `)
    const [guess] = classifyClause(things, reading.markets.catalogue)
    if (guess!.kind.startsWith('watch')) return { kind: guess!.kind, things }
  }
  const op = chartOps?.at(-1)
  if (op?.kind === 'indicator' && detailOfLast(answering, corrected) === 'indicator.change') {
    // "Thicker please", "no, blue"
    if (looksIn(corrected).length > 0) return { kind: 'indicator.change', things: corrected }
    // "Add EMA 50", "make it 100": only the one that was asked for gives way.
    const { indicatorId, params } = op.indicator
    const asked: string[] = earlierQuestion(answering, last).match(/\d+/g) ?? []
    const shown = [params?.['periods'] ?? periodsShown(indicatorId, reading.request.indicators) ?? []]
      .flat()
      .map(Number)
    const old = shown.length === 1 ? shown : shown.filter((period) => asked.includes(String(period)))
    const [period] = /\d+/.exec(corrected) ?? []
    if (old.length === 1 && period) return { kind: 'indicator.change', things: `${indicatorId} ${old[0]} to ${period}` }
  }
  // "No, MACD". Whatever was there before the answer stays.
  if (op?.kind === 'indicator' && op.indicator.op === 'open' && correctsRequest(answering) && isIndicator(corrected)) {
    const isNew = action.chartOpResults?.at(-1)?.objectIds.some((id) => id.includes('#'))
    return isNew
      ? { kind: 'indicator.change', things: `replace ${op.indicator.indicatorId} with ${corrected}` }
      : { kind: 'indicator.add', things: corrected }
  }
  const elsewhere = SAME.test(question) ? sameElsewhere(answering, last, question.replace(SAME, ' ')) : undefined
  if (elsewhere) return elsewhere
  const isPrice = priceIn(question) !== undefined && namesNothing(question, PRICE, ADD, ABOVE, BELOW, REACHES)
  if (alertProposal && isPrice)
    return { kind: 'alert.add', things: `${alertProposal.indicator?.indicator ?? ''} ${question}` }
  const things = ONE_MORE.exec(question)?.slice(1).find(Boolean)
  if (!things) return undefined
  const isLevel = LEVEL.test(things) && namesNothing(things.replace(LEVEL, ' '))
  if (op?.kind === 'draw' && (isPrice || isLevel)) return { kind: 'draw.add', things }
  if (watchlistChange && saysOnlyNames(things, reading.markets.catalogue))
    return { kind: `watch.${watchlistChange.op}`, things }
  if (!op || !isIndicator(things)) return undefined
  // "Weekly", "MACD too"
  if (op.kind !== 'indicator') return { kind: 'indicator.add', things }
  const { op: way, visible } = op.indicator
  if (way === 'open') return { kind: 'indicator.add', things }
  if (way === 'close') return { kind: 'indicator.remove', change: 'remove', things }
  return visible === undefined ? undefined : { kind: 'indicator.hide', change: visible ? 'show' : 'hide', things }
}

/** "Rename it to Spirits", "把苹果也放进去", "改名为核心" */
const ITS_GROUP =
  /\b(?:(?:that|this|the) group|it)\b|[这那]个?[分群]?组|它|(?<=放进)去|里面|[そこ]のグループ|それ|[그이] ?그룹|그거|거기|^(?=改名|重命名)/i

/** "图太乱了，清理一下", "tidy up the chart" */
const TIDIES =
  /(?:[太好很真]|有点)乱|乱七八糟|[清整]理|收拾|\b(?:too |so )?(?:clutter(?:ed)?|messy|a mess)\b|\b(?:tidy|clean|declutter)\b|ごちゃごちゃ(?:してる|しすぎ)?|散らかって?|片付け|整理|きれいに|(?:너무 )?(?:지저분|어수선|복잡)\S*|정리|치워|깔끔하게/gi
const SCREEN = /\bit['’]s\b|图表?|画面|屏幕|ので|から|화면/gi

/** Something is to go, and nobody can tell what: "tidy up the chart", and "delete the second one" without a list. */
function leavesOpenWhat(question: string): boolean {
  const verb = PLACES.slice(1).reduce((rest, place) => rest.replace(place, ' '), question)
  const isOfPlace = verb !== question && changesIn(question).join() === 'remove' && saysOnly(verb, ...ALL_VERBS)
  // "太乱了，去掉" is about what was added last.
  const isOfMess = holdsAny(question, TIDIES) && changesIn(question.replaceAll(TIDIES, ' ')).length === 0
  return isOfPlace || (isOfMess && !holdsAny(question, CLEARS_CHART) && saysOnly(question, TIDIES, SCREEN))
}

/** "Delete the AAPL one" or "the second one" after "What are my alerts?", and then "pause the rest". */
function otherAlertIn(answering: Answering): OneMore | undefined {
  const { question, reading } = answering
  const last = reading.earlierTurns().at(-1)
  const sort = sortOf(question, reading.request)
  if (!last || !takesAway(question) || HIDES.test(question) || (sort && sort !== 'alert')) return undefined
  const kind = holdsAny(question, PAUSE) ? 'alert.pause' : 'alert.remove'
  const wasAsked = holdsAny(earlierQuestion(answering, last), ALERTS)
  const changes = turnActions(last).filter(({ alertProposal, alertChange }) => alertProposal ?? alertChange)
  const place = wasAsked && changes.length === 0 ? PLACES.findIndex((words) => holdsAny(question, words)) : -1
  if (place >= 0) {
    // Each line of a list ends with the level of its alert.
    const levels = last.answer.interpretation.match(/^- .+/gm)?.map((line) => priceIn(line.split(' · ').at(-1)!)) ?? []
    const level = levels.at(place - 1)
    const isClear = level !== undefined && levels.indexOf(level) === levels.lastIndexOf(level)
    const verb = question.replace(PLACES[place]!, ' ')
    return { kind, things: isClear ? `${verb} ${level} alert` : `${verb} one of the alerts` }
  }
  if (sort) return undefined
  const changed = changes.at(-1)?.alertChange
  const saysNoMore = saysOnly(question, OTHERS, ...ALL_VERBS)
  // "Delete it" after a list
  const isListed = wasAsked && changes.length === 0 && saysNoMore
  const isOne = isListed ? !SEVERAL.test(question) : ONE_ALERT.test(question) && (changed || wasAsked)
  const things = `${question.replace(isOne ? ONE_ALERT : REST, ' ')} ${isOne ? 'alert' : 'alerts'}`
  if (isOne || isListed) return { kind, things }
  if (!changed || !REST.test(question) || !saysNoMore) return undefined
  const spared = changed.items.map(({ symbol, condition: { params } }) => {
    return scalarText(params['threshold'] ?? params['price']) ?? symbol
  })
  return { kind, things, spared: spared.join(', ') }
}

const isIndicator = (text: string) => namesIndicatorAlone(text.replaceAll(/\d+/g, ' '))

/** "Same on the right chart", "比特币也一样", "ビットコインも同じく". */
const SAME =
  /\b(?:do )?(?:the )?same(?: thing| again)?(?: (?:on|for|with|to|in))?\b|[也都]?(?:同样|一样)的?|[もは]?同じ(?:く|ように)?(?:して)?|[도은는]? ?(?:똑같이|마찬가지로?)(?: 해 ?줘)?/i

/** What the last answer has done is to be done on another chart, or for another instrument and perhaps at another price. */
function sameElsewhere(answering: Answering, last: Turn, rest: string): OneMore | undefined {
  const { request, markets } = answering.reading
  const { alertProposal, symbolSwitch, chartOps } = turnActions(last).at(-1)!
  const op = chartOps?.at(-1)
  const timeframe = op?.kind === 'view' && op.op === 'set_timeframe' ? op.interval : ''
  const indicators = chartOps?.flatMap((one) => (one.kind === 'indicator' ? one.indicator.indicatorId : [])) ?? []
  const shown = symbolSwitch?.displaySymbol ?? (timeframe || indicators.join(' '))
  const kind = symbolSwitch ? 'chart.open' : timeframe ? 'chart.timeframe' : 'indicator.add'
  if (shown && chartsInRequest(rest, request)) return { kind, things: `${shown} ${rest}` }
  if (!saysOnlyNames(rest.replaceAll(PRICE, ' '), markets.catalogue)) return undefined
  if (alertProposal) {
    // Its level is that of the indicator, whereas a price would be far from that of another instrument.
    const asked = alertProposal.indicator && priceIn(rest) === undefined ? earlierQuestion(answering, last) : ''
    const { names } = namesInQuestion(asked, markets.catalogue)
    return { kind: 'alert.add', things: `${names.reduce((left, name) => left.replace(name, ' '), asked)} ${rest}` }
  }
  // All charts share their indicators.
  return op?.kind === 'indicator' || timeframe ? { kind: 'chart.open', things: `${rest} ${timeframe}` } : undefined
}

const LEVEL = /support|resistance|支撑|阻力|压力位?|支持線|サポート|抵抗線|지지선?|저항선?/i
const SEVERAL = /\b(?:them|those|these|both|all)\b|们|都|全|すべて|それら|모두|다(?=\s)|것들/i

/**
 * What a verb alone is about: "What's the RSI?", "add it". It is the indicator or the level that the last question has named,
 * or the indicator that the last answer has changed. Of averages that share an indicator, one alone may have been meant.
 */
function thingBefore(answering: Answering): string | undefined {
  const { question, reading } = answering
  const last = lastAnswered(answering)
  if (!last) return undefined
  const actions = turnActions(last)
  const changed = actions.flatMap(({ chartOps = [] }) =>
    chartOps.flatMap((op) => (op.kind === 'indicator' ? op.indicator.indicatorId.split(/[.#]/)[0]! : [])),
  )
  const asked = withIndicatorCodes(earlierQuestion(answering, last))
  const named = (asked.match(/[a-z]+/gi) ?? []).filter((word) => INDICATOR_META_MAP.has(word.toUpperCase()))
  const things = actions.length > 0 ? changed : named.length > 0 ? named : (asked.match(RegExp(LEVEL, 'gi')) ?? [])
  const [thing, ...others] = new Set(things)
  const { active = [] } = reading.request.indicators ?? {}
  const isOfMany = active.some(({ id, params }) => id === thing && [params['periods']].flat().length > 1)
  return isOfMany || (others.length > 0 && !SEVERAL.test(question)) ? undefined : [thing, ...others].join(' ')
}

/** What may stand beside a color, a number or "hide" when nothing is named. */
const AROUND_DETAIL =
  /参数|周期|颜色|[它们把再吧成为点要的粗细細]|\b(?:it|that|them|of|this|period|length|color|colour|line|to|into|a|an|the|now|please|in|again)\b|期间|期間|色|それ|これ|く?して|[をはにで]|기간|(?:해 ?)?(?:줘요?|주세요)|[日天]的?|\bdays?\b|일|색|그거|이거|[을를로]|으로/gi

/**
 * What a text asks for that names nothing but a detail, such as "make it 9" or "换成红色", after an indicator was added or
 * changed.
 */
export function detailOfLast(answering: Answering, text: string): ClauseKind | undefined {
  const sort = lastDrawings(answering, text) ? 'draw' : 'indicator'
  const isGone = sort === 'draw' && changesIn(text).join() === 'remove'
  const verbs = [SET, GO, ADD, ...(isGone ? [REMOVE, OTHERS] : [])]
  const rest = withoutWords(withoutLooks(text).replace(HIDES, ' '), ...verbs).replaceAll(AROUND_DETAIL, ' ')
  if (/\p{L}/u.test(rest) || (sort === 'indicator' && lastIndicators(answering).length === 0)) return undefined
  // "Hide the 50" is about that average, whatever was changed last.
  if (/\d/.test(text) && HIDES.test(text)) return undefined
  if (looksIn(text).length > 0 || /\d/.test(text)) return `${sort}.change`
  if (isGone) return 'draw.remove'
  return visibilityAskedIn(text) === undefined ? undefined : `${sort}.hide`
}

const ACTUALLY = /^\W*(?:actually|wait|hmm)\b[\s,]*|^[\s，]*(?:还是|算了)[\s，]*|^\s*やっぱり?[\s、]*|^\s*역시\s*/i
/** What stands around the price in "No, at 2200", "不对，是到2200元" and "2200に変えて". */
const AROUND_PRICE = /\b(?:at|to)\b|[在到元吧]|[円원]?(?:に(?:変えて|して|動かして)|으?로 ?(?:바꿔|옮겨|해) ?줘)/gi
/** "Make it 2200", "改成2200". With the code of a share, "改成600519" asks for its chart. */
const NEW_PRICE =
  /^[\s，]*(?:make it|(?:change|move|set) (?:it|that) (?:to|at)|(?:把[它这那]条?线?)?[改移挪][成为到])\s*(?!0\d|(?:30|60|68)\d{4}\b)(?=\d[\d.,]*[k万]?\s*元?吧?[\s.!。！]*$)/i

/**
 * "No, I meant 2200" moves the line or the alert of the last answer to this price, or proposes the alert anew as long as it
 * isn't set. "Pause it" and "resume it" are about that alert, too. Returns false for any other request.
 */
export async function changeLast(answering: Answering, question: string): Promise<boolean> {
  answering.quote = question.trim()
  const last = lastAnswered(answering)
  const [action, ...others] = last ? turnActions(last) : []
  if (!action || others.length > 0 || answering.proposals.length > 0) return false
  const changed = action.alertChange?.items.map(({ alertId }) => alertId) ?? []
  const alertIds = action.alertProposal ? (action.objectIds ?? []) : changed
  const op = changeAskedBy('alert.pause', question)
  const isPaused = (op === 'pause' || op === 'resume') && holdsAny(question, PAUSE) && namesNothing(question, PAUSE)
  if (isPaused && action.state === 'applied' && alertIds.length === 1)
    return (await answering.use('manage_alert', { op, alertIds })) !== undefined
  const correction = withoutCorrection(question.replace(ACTUALLY, '')).replace(NEW_PRICE, '')
  const price = priceIn(correction)
  const isPriceAlone = !/[\p{L}\d]/u.test(correction.replace(PRICE, ' ').replaceAll(AROUND_PRICE, ' '))
  if (price === undefined || !isPriceAlone) return false
  const line = action.chartOps && lastLine(answering)
  if (line) {
    await answering.use('erase_chart_drawings', { ids: [line.id] })
    const shapes = [{ type: 'horizontalLine' as const, points: [{ price }] }]
    return (await answering.use('draw_on_chart', { shapes })) !== undefined
  }
  const { instrumentId, price: earlier } = action.alertProposal ?? {}
  if (!instrumentId || earlier === undefined) return false
  if (action.state === 'applied')
    return (await answering.use('manage_alert', { op: 'set_threshold', price, alertIds })) !== undefined
  const proposed = await answering.use('create_price_alert', { instrumentId, price })
  const instrument = answering.instrument(instrumentId)
  if (proposed && instrument && action.state === 'pending') {
    answering.say(ABOUT_LAST.earlierWaits, { price: priceText(instrument, earlier) })
  }
  return proposed !== undefined
}
