// "Pause my alerts", "delete the alerts on AAPL": requests about alerts that the user has.
import { tellNoAlerts } from '#local-services/operations/agent/answerer/alertsTopic.ts'
import { isFarFrom } from '#local-services/operations/agent/answerer/followUps.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { mentionedIn } from '#local-services/operations/agent/answerer/typedQuestion.ts'
import { ABOVE, BELOW, PRICE, priceIn, pricesIn } from '#local-services/operations/agent/answerer/prices.ts'
import { anyWord, anyWordOf, holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { REFUSALS, WHICH_ALERT } from '#local-services/operations/agent/wording/refusals.ts'
import { FIRED } from '#local-services/operations/alerts/storedAlerts.ts'
import { ALERT, takeIndicator, withoutReasonToTrade } from './alertConditions.ts'
import { forbids } from './requestIn.ts'
import { ALL_VERBS, ANY_ONE, BOTH, changesIn, LIST, OTHERS, PAUSED_ONES, REST, saysOnly, takesAway } from './verbs.ts'
import type { RequestHandler } from './ClauseRequest.ts'
import { findNamed, listedInstrumentsIn } from './instrumentsInRequest.ts'
import { lastChange, takeBack } from './lastChange.ts'
import { moveIn, withPricesInDigits } from '#local-services/operations/agent/answerer/spokenPrices.ts'

export const ALERTS = anyWord('(?:价格)?预警|提醒|闹钟|(?:到价)?警示|alerts?|price alerts?|alarms?|アラート|알림|알람')

/** What else stands in a request that means all alerts, those of an instrument or those at a price. */
const AROUND = [
  ALERTS,
  ...ALL_VERBS,
  PRICE,
  ABOVE,
  BELOW,
  anyWordOf({
    'zh-CN':
      '太多了|旧的(?=.*\\d)|之前的(?=.*\\d)|先|清|撤|不要了|继续|开起来|开回来|关着|停着|挂起|所有|只|刚才|线(?=[拖移挪])|应该是|现有|价位|价格|价|到|从|元|块',
    en: "'s|’s|too many|old(?= .*\\d)|previous(?= .*\\d)|freeze|hold|switch|turn|off|drop|stop alerting me|stop notifying me|no longer needed|turn back on|only|for|at|price|one|ones|existing|running|with|paused|stopped",
    ja: 'ミュートを|無効に|オフ|オン|設定した|価格|私|円|へ',
    ko: '무음|일시|전체|가격|멈춘|중지한|시작|원|과|와',
  }),
]
const MOVES = anyWord(
  '改到|移到|移动|换成|挪到|改|调高|调低|调|往上|往下|上移|下移|移|挪|拖|提到|放回|设|一点|move|lower|raise|drag|bump|shift|update|edit|should be|down|instead|移動|移し|上げて|下げて|ずらして|옮겨|올려|내려|수정|맞춰|까지',
)
/** One alone, so that several can't be meant. */
const ONE =
  /\balert\b(?!.*\b(?:all|every|each|both)\b)(?<!\b(?:all|every|each|both)\b.*)|[这那](?:[个条]|提醒|预警|警示)|一[个条]|[こそあ]のアラート|(?:이|그) ?알림/i
/** The chart's. */
export const THIS_INSTRUMENT =
  /\b(?:on|of|for) (?:this|the) (?:stock|share|instrument|chart|coin|fund)\b|这[只档](?:股票)?|这个(?:股票|标的)|[它牠]的?|\bits\b|本股|这张?图(?:上|表)?的?|この銘柄|이 종목/gi
/** A new price stands behind one of these, or before one in Japanese and Korean. */
export const NEW_PRICE =
  /(?:\bto|\bmake\b.*\balert|[成到为]|[改换](?=\s*\d))\s*(?:below|above|under|over|[涨跌]到|[跌突升]破|[低高]于)?\s*[$¥]?\s*\d[^a-z]*$|\d[\d.,]*\s*[円원]?\s*(?:に|으로|로)/i

const FOR_A_TIME =
  /小时|分钟|明[天早晚]|今[天晚日]|[周週]末|[\d一两二三几半]天|\b(?:until|till?|today|tonight|overnight|tomorrow|weekends?|for (?:an?|\d+|half)|hours?|minutes?)\b|明日|今夜|周末|週末|时间|時間|시간|내일|주말|밤/i

/** "Cancel that last alert" */
const JUST_SET = /刚|\b(?:last|just|latest)\b|さっき|今の|방금/i

/** "Its alerts" are those of the instrument that was named just before. */
const ITS = /[它牠]|\bits\b/i

const OPS = {
  remove: 'delete',
  hide: 'pause',
  pause: 'pause',
  show: 'resume',
  resume: 'resume',
  change: 'set_threshold',
} as const

/** Deletes, pauses and resumes alerts, or moves them to another price. */
export const manageAlerts: RequestHandler = async (answering, request) => {
  const { before, spared, namesChart, change } = request
  if (change === undefined || change === 'toggle') return false
  const op = OPS[change]
  const isMove = op === 'set_threshold'
  const asked = withPricesInDigits(request.text)
  if (isMove && priceIn(asked) === undefined && !/[%％]/.test(asked)) return false
  const shift = isMove && !NEW_PRICE.test(asked) ? moveIn(asked) : undefined
  const { markets, request: workspace } = answering.reading
  const mentioned = mentionedIn(asked, workspace, 'alert')
  // "Too many lines, clear them" is about no alerts.
  const isSpokenOf = holdsAny(`${before}\n${asked}`, ALERTS, ALERT) || priceIn(asked) !== undefined
  const isNamed = request.isForAll || mentioned.length > 0 || isSpokenOf
  const isLast = !isNamed || JUST_SET.test(asked) || (ONE.test(asked) && saysOnly(asked, ALERTS, ...ALL_VERBS))
  if (op === 'delete' && isLast && lastChange(answering)?.action.alertProposal) return takeBack(answering, request)
  if (op === 'delete' && !isNamed) return false
  // "Cancel the 2100 alert and the AAPL one"
  const parts = isMove ? [] : asked.replaceAll(/(?<=\d),(?=\d{3})/g, '').split(LIST)
  const areOfName = parts.map((part) => listedInstrumentsIn(answering, part).length > 0)
  const areClearParts = parts.every((part, place) => areOfName[place] !== pricesIn(part).length > 0)
  if (areClearParts && new Set(areOfName).size > 1) {
    for (const part of parts) {
      answering.startLine()
      await manageAlerts(answering, { ...request, text: part, before: asked })
    }
    return
  }
  // An alert at a stop isn't one that is to stop.
  const spoken = withoutReasonToTrade(asked)
    .replace(/(?<=\b(?:my|the|a) )stop(?= alert)/i, 'stop-loss')
    .replace(shift?.words ?? '', ' ')
  const areForPaused = op === 'delete' && PAUSED_ONES.test(spoken)
  const text = areForPaused ? spoken.replace(PAUSED_ONES, ' ') : spoken
  if (ANY_ONE.test(text)) return answering.say(WHICH_ALERT)
  if (mentioned.length > 0) {
    const unnamed = mentioned.reduce((rest, { name }) => rest.replaceAll(`@${name}`, ' '), text)
    const price = op === 'set_threshold' ? pricesIn(unnamed).at(-1) : undefined
    return answering.use('manage_alert', { op, price, alertIds: mentioned.map(({ id }) => id) })
  }
  const { names } = namesInQuestion(text.replaceAll(ALERTS, ' ').replaceAll(/\b(?:on|off)\b/g, ' '), markets.catalogue)
  const found = names.length > 0 ? await findNamed(answering, names) : []
  if (names.length > 0 && found.length === 0) return
  const said = tellsWhichAlert(before, text) ? before : ''
  const spokenBefore = said || ITS.test(text) ? listedInstrumentsIn(answering, before) : []
  const symbols = [...found, ...spokenBefore].map((id) => answering.instrument(id)?.displaySymbol)
  const isOfChart = spokenBefore.length === 0 && (namesChart || holdsAny(text, THIS_INSTRUMENT))
  if (isOfChart) symbols.push(answering.instrument()?.displaySymbol)
  const besides = names.reduce((rest, name) => rest.replaceAll(name, ' '), text).replaceAll(THIS_INSTRUMENT, ' ')
  // "Delete the RSI alert"
  const { name: indicator, rest: unnamed } = isMove ? { name: undefined, rest: besides } : takeIndicator(besides)
  // "The last alert" and "those above 2000" mean some of them, and so does a name that isn't listed.
  // Beside "Alert me at 1900" or "Delete the AAPL alert", the others are those that the answer leaves alone so far.
  const changed = answering.proposals.flatMap(({ payload: { alertProposal, alertChange } }) => {
    return alertProposal ? '' : (alertChange?.items ?? []).map(({ alertId }) => alertId)
  })
  const haveOthers = spared.isAny || (changed.length > 0 && REST.test(text))
  const isClear = saysOnly(unnamed, ...AROUND, ...(isMove ? [MOVES] : []), ...(haveOthers ? [OTHERS] : []))
  // "把AAPL的提醒换成比特币12万", "mute the alerts for an hour": an alert stays with its instrument, and nothing here sets an end.
  const isBeyond = isMove ? names.length > 1 : op === 'pause' && !isClear && FOR_A_TIME.test(unnamed)
  if (isBeyond) return answering.say(REFUSALS.nothingChanged, { request: answering.asWritten(answering.quote) })
  if (!isClear || (isMove && !shift && !NEW_PRICE.test(unnamed))) return answering.say(WHICH_ALERT)
  const prices = pricesIn(`${said} ${unnamed}`)
  const toPrice = isMove && !shift ? prices.pop() : undefined
  const listed = (await answering.use('list_alerts', {}))?.alerts ?? []
  const alerts = listed.map((alert) => {
    return { ...alert, price: Number(alert.condition['threshold'] ?? alert.condition['price']) }
  })
  // "Delete all alerts except Apple's" when there is none on what was understood.
  const namesKept = !isMove && (spared.namesAlert || spared.isUnclear)
  if (namesKept && !alerts.some(spared.hasAlert)) return answering.say(WHICH_ALERT)
  const isMeant = (one: (typeof alerts)[number]) => !spared.hasAlert(one) && !(haveOthers && changed.includes(one.id))
  const own = alerts.filter((one) => {
    const isOfNamed = symbols.length === 0 || symbols.includes(one.symbol)
    return isOfNamed && (!indicator || waitsFor(one, indicator)) && isMeant(one)
  })
  if (indicator && own.length === 0) return answering.say(WHICH_ALERT)
  const atPrices = own.filter(({ price }) => prices.length === 0 || prices.includes(price))
  const [isHigher, isLower] = [ABOVE, BELOW].map((words) => !isMove && holdsAny(unnamed, words))
  const [lowest, highest] = [Math.min(...prices), Math.max(...prices)]
  const idOf = (symbol: string) => markets.catalogue.findBySymbol(symbol)?.instrumentId
  // "The alert below 1500" is about no share that costs 200.
  const beyond = own.filter(({ symbol, price }) => {
    const isBeyond = (isHigher && price > lowest) || (isLower && price < highest)
    return isBeyond && (atPrices.length > 0 || !isFarFrom(answering, prices[0], idOf(symbol)))
  })
  // "Delete all alerts above 2000" means those that are higher. With one at 2000 itself, or others of another instrument, it
  // may mean fewer.
  const isOneSide = isHigher !== isLower && new Set(beyond.map(({ symbol }) => symbol)).size === 1
  const areClear = atPrices.length === 0 ? isOneSide : ONE.test(unnamed)
  if (beyond.length > 0 && !areClear) return answering.say(WHICH_ALERT)
  const spokenOf = atPrices.length === 0 ? beyond : atPrices
  const matching = spokenOf.filter(({ status = 'active', statusReason }) => {
    if (areForPaused) return status !== 'active' && statusReason !== FIRED
    return op === 'delete' || isMove || (status === 'active') === (op === 'pause')
  })
  // They run already, or are paused already.
  if (spokenOf.length > 0 && matching.length === 0) return
  // Whoever resumes "my alerts" means those that were paused, as long as there are any.
  const paused = op === 'resume' ? matching.filter(({ statusReason }) => statusReason !== FIRED) : []
  const meant = paused.length > 0 ? paused : matching
  if (meant.length === 0) return tellNoAlerts(answering)
  const isForOne = shift ? unnamed.search(OTHERS) < 0 : isMove || ONE.test(unnamed)
  const isOne = meant.length > Math.max(1, prices.length) && isForOne
  // "Delete the alert" is about the chart's own, if it has only one. "Make it 21" names no alert.
  const namesNoOther = holdsAny(text, ALERTS) && pricesIn(before).length === 0
  // "Move the alert to 160" is about none that waits for thousands.
  const near = meant.filter(({ symbol }) => namesNoOther && !isFarFrom(answering, toPrice, idOf(symbol)))
  const ofChart = near.filter(({ symbol }) => symbol === answering.instrument()?.displaySymbol)
  const alertsMeant = !isOne ? meant : ofChart.length > 0 ? ofChart : near
  const areOthers = BOTH.test(text) && names.length + prices.length === 0 && meant.length !== 2
  if (areOthers || (isOne && alertsMeant.length !== 1)) return answering.say(WHICH_ALERT)
  if (!shift) return answering.use('manage_alert', { op, price: toPrice, alertIds: alertsMeant.map(({ id }) => id) })
  for (const { id, symbol, price: from } of alertsMeant) {
    const instrument = markets.catalogue.findBySymbol(symbol)
    const moved = shift.moved(from)
    const price = instrument ? quotedPrice(instrument, moved) : moved
    await answering.use('manage_alert', { op, price, alertIds: [id] })
  }
}

export function waitsFor({ condition }: { condition: Record<string, unknown> }, indicator: string): boolean {
  return RegExp(`"${indicator}(?![a-z])`, 'i').test(JSON.stringify(condition))
}

/** "I don't need the AAPL one, | delete the alert", "2100的不要了，| 提醒删掉" */
export function tellsWhichAlert(text: string, next: string): boolean {
  const isThat = /\bone\b|的不[要用]/.test(text) && changesIn(text).length === 0 && !forbids(next)
  return isThat && takesAway(next) && holdsAny(next, ALERTS) && saysOnly(next, ALERTS, ...ALL_VERBS)
}
