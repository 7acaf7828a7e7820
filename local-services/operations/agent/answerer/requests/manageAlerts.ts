// "Pause my alerts", "delete the alerts on AAPL": requests about alerts that the user has.
import { tellNoAlerts } from '#local-services/operations/agent/answerer/alertsTopic.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { namesInQuestion, UNCLEAR } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import { mentionedIn } from '#local-services/operations/agent/answerer/typedQuestion.ts'
import { anyWordOf, holdsAny, PRICE, priceIn, pricesIn } from '#local-services/operations/agent/answerer/words.ts'
import { quotedPrice } from '#local-services/operations/agent/wording/figures.ts'
import { FIRED } from '#local-services/operations/alerts/storedAlerts.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import { ALERT } from './alertConditions.ts'
import { OTHERS } from './verbs.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { saysOnly } from './fillers.ts'
import { listedInstrumentsIn } from './instrumentsInRequest.ts'
import { takeBack, wasAlertLast } from './lastChange.ts'
import { shiftIn, withPricesInDigits } from './spokenPrices.ts'

export const ALERTS = anyWordOf({
  'zh-CN': '价格预警|预警|提醒|闹钟|到价警示|警示',
  en: 'alert|alerts|price alert|price alerts|alarm|alarms',
  ja: 'アラート',
  ko: '알림|알람',
})

/** The verbs. What is asked is known already, and they name nothing. */
const VERBS = anyWordOf({
  'zh-CN':
    '取消静音|解除静音|停用|禁用|启用|重启|解除|重新|清掉|清了|清|撤了|撤|干掉|作废|移除|不要了|删除|删掉|删了|删|取消|清空|去掉|撤掉|关掉|关闭|关了|关|停掉|停了|停一下|先停|停|暂停|静音|别响|恢复|继续|重新打开|打开|开启|开起来|开回来|关着|停着|停一停|挂起|冻结|改成|改到|改为|调到|调成|移到|移动|换成|挪到|拿掉',
  en: 'disable|deactivate|enable|re-enable|reactivate|unmute|kill|wipe|scrap|freeze|hold|suspend|switch|off|delete|remove|cancel|clear|drop|get rid of|turn off|switch off|pause|mute|silence|stop alerting me|stop notifying me|stop|can go|no longer needed|move|change|set it|set|resume|restart|unpause|turn on|turn back on|back on',
  ja: 'ミュートを解除|ミュート|無効に|有効に|解除|クリア|削除して|削除|取り消して|取り消|消して|一時停止|停止|止めて|オフ|変更|移動|変えて|再開|オン',
  ko: '음소거|무음|비활성화|활성화|해제|없애|중지|삭제해(?: ?줘)?|삭제|취소해(?: ?줘)?|취소|지워|일시 중지|일시중지|일시정지|일시 정지|멈춰|꺼|끄|변경|바꿔|옮겨|재개|다시 켜|켜',
})
const MOVES = anyWordOf({
  'zh-CN': '改|调高|调低|调|往上|往下|上移|下移|移|挪|拖|提到|放回|换成|设|一点',
  en: 'change|move|set|lower|raise|drag|bump|shift|update|edit|adjust|make|put|back to|should be|up|down|instead',
  ja: '変更|変えて|移動|移し|上げて|下げて|ずらして|にして',
  ko: '변경|바꿔|옮겨|올려|내려|수정|맞춰',
})
const STOPS = /\bstop\b(?!-)|\b(?:turn off|switch off|mute|silence)\b|关(?![注于])|停|静音|止め|オフ|꺼|끄|멈/i
/** They say which alerts are meant: "Delete the paused alerts" pauses none. */
const PAUSED_ONES =
  /\b(?:paused|muted|stopped|disabled|inactive)\b(?= (?:price )?al(?:ert|arm))|已?经?(?:暂停|停用|停掉|停|静音)了?的|(?:一[时時])?停止中の|(?:일시 ?)?(?:중지|정지)된/i
export const RESUMES =
  /恢复|恢復|继续|重新|打[开開]|[开開][启起回着]|启用|回来|(?:取消|解除)(?:提醒|预警|警示)?的?(?:静音|暂停|停用)|\b(?:resume|restart|unpause|turn (?:back )?on|back on|alerts? on|again|unmute|(?:re-?)?enable|reactivate)\b|再开|再開|オンに|解除|有効|재개|켜|다시|(?<!비)활성화|해제/i

/** What else stands in a request that means all alerts, those of an instrument or those at a price. */
const AROUND = anyWordOf({
  'zh-CN':
    '只|刚才|线(?=[拖移挪])|还是|应该是|所有|全部|现有|这个|这些|那个|那些|一下|一个|价位|价格|价|帮我|给我|把|将|我|的|都|个|条|了|吧|请|在|到|从|元|块|和|跟|想|要|现在',
  en: 'only|turn|switch|the|my|all|every|both|of|on|for|at|to|from|please|price|and|it|one|ones|that|this|these|those|is|are|set|existing|running|now|a|an|i|you|with|again|then|paused|stopped',
  ja: 'すべて|全部|設定した|価格|私|この|ください|止めてた|止めた|して|円|を|の|は|に|で|へ|と|から|も|現在',
  ko: '해 주고|주고|하고|다|모든|전부|모두|전체|가격|멈춘|중지한|다시|시작|켜 ?주세요|해 줘|해줘|해 주세요|해주세요|내|줘|원|을|를|의|은|는|이|가|에|으로|로|과|와',
})
/** One alone, so that several can't be meant. */
const ONE =
  /\balert\b(?!.*\b(?:all|every|each|both)\b)(?<!\b(?:all|every|each|both)\b.*)|[这那](?:[个個条]|提醒|预警|警示)|一[个個条]|[こそあ]のアラート|(?:이|그) ?알림/i
/** The chart's. */
const THIS_INSTRUMENT =
  /\b(?:on|of|for) (?:this|the) (?:stock|share|instrument|chart|coin|fund)\b|这[只档](?:股票)?|这[个個](?:股票|标的|標的)|[它牠]的?|\bits\b|本股|这[张張]?图(?:上|表)?的?|この銘柄|이 종목/gi
/** A new price stands behind one of these, or before one in Japanese and Korean. */
const NEW_PRICE = /(?:\bto|[成到为為])\s*[$¥]?\s*\d[^a-z]*$|\d[\d.,]*\s*[円원]?\s*(?:に|으로|로)/i

const WHICH: Texts = {
  'zh-CN': '还不清楚指的是哪个预警。请说出标的或价位，例如「删除 2100 的预警」。',
  'zh-TW': '還不清楚指的是哪個警示。請說出標的或價位，例如「刪除 2100 的警示」。',
  en: 'It is not clear which alert is meant. Name its instrument or its price, as in "Delete the alert at 2100".',
  ja: 'どのアラートのことかがわかりません。「2100のアラートを削除して」のように、銘柄か価格で指定してください。',
  ko: "어느 알림인지 분명하지 않습니다. '2100 알림을 삭제해 줘'처럼 종목이나 가격을 지정하세요.",
}

const FOR_A_TIME =
  /小[时時]|分[钟鐘]|明[天早晚]|今[天晚]|[周週]末|半天|\b(?:until|till?|tonight|tomorrow|weekends?|for (?:an?|\d+|half)|hours?|minutes?)\b|明日|今夜|周末|週末|时间|時間|시간|내일|주말|밤/i

/** "Cancel that last alert" */
const JUST_SET = /刚|\b(?:last|just|latest)\b|さっき|今の|방금/i

/** "Its alerts" are those of the instrument that was named just before. */
const ITS = /[它牠]|\bits\b/i

export function stopsAlerts(text: string): boolean {
  return STOPS.test(text.replace(PAUSED_ONES, ' '))
}

/** "Stop alerting me" deletes nothing. */
export const removeAlerts: RequestHandler = async (answering, request) => {
  if (JUST_SET.test(request.text) && wasAlertLast(answering)) return takeBack(answering, request)
  // "Too many lines, clear them" is about no alerts.
  const isNamed = [ALERTS, ALERT].some((words) => holdsAny(`${request.before}\n${request.text}`, words))
  if (!isNamed && priceIn(request.text) === undefined && !wasAlertLast(answering)) return false
  return manageAlerts(answering, request, stopsAlerts(request.text) ? 'pause' : 'delete')
}

export const pauseAlerts: RequestHandler = (answering, request) => {
  return manageAlerts(answering, request, RESUMES.test(request.text) ? 'resume' : 'pause')
}

/** Moves an alert to another price. */
export const moveAlert: RequestHandler = async (answering, asked) => {
  const request = { ...asked, text: withPricesInDigits(asked.text) }
  if (priceIn(request.text) === undefined && !/[%％]/.test(request.text)) return false
  const shift = NEW_PRICE.test(request.text) ? undefined : shiftIn(request.text)
  return manageAlerts(answering, request, 'set_threshold', shift)
}

type AlertOp = 'delete' | 'pause' | 'resume' | 'set_threshold'

async function manageAlerts(
  answering: Answering,
  { text: asked, quote, before, spared, namesChart }: ClauseRequest,
  op: AlertOp,
  shift?: ReturnType<typeof shiftIn>,
): Promise<boolean | void> {
  // An alert at a stop isn't one that is to stop.
  const spoken = asked.replace(/(?<=\b(?:my|the|a) )stop(?= alert)/i, 'stop-loss').replace(shift?.words ?? '', ' ')
  const areForPaused = op === 'delete' && PAUSED_ONES.test(spoken)
  const text = areForPaused ? spoken.replace(PAUSED_ONES, ' ') : spoken
  // "Unmute the gold one, that alert": the last words ask for nothing.
  const isAsked =
    op === 'set_threshold' ? shift !== undefined || holdsAny(text, MOVES) : holdsAny(text, VERBS) || RESUMES.test(text)
  if (!isAsked) return false
  const { markets, request } = answering.reading
  const mentioned = mentionedIn(text, request, 'alert')
  if (mentioned.length > 0) {
    const unnamed = mentioned.reduce((rest, { name }) => rest.replaceAll(`@${name}`, ' '), text)
    const price = op === 'set_threshold' ? pricesIn(unnamed).at(-1) : undefined
    await answering.use('manage_alert', { quote, op, price, alertIds: mentioned.map(({ id }) => id) })
    return
  }
  const { names } = namesInQuestion(text.replaceAll(ALERTS, ' ').replaceAll(/\b(?:on|off)\b/g, ' '), markets.catalogue)
  const named = names.length > 0 ? await answering.use('find_instruments', { names }) : []
  if (names.length > 0 && !named?.length) return answering.say(UNCLEAR)
  const instrumentIds = (named ?? []).map(({ instrumentId }) => instrumentId)
  const spokenBefore = ITS.test(text) ? listedInstrumentsIn(answering, before) : []
  if (spokenBefore.length > 0) instrumentIds.push(...spokenBefore)
  else if (request.context && (namesChart || holdsAny(text, THIS_INSTRUMENT)))
    instrumentIds.push(request.context.instrumentId)
  const unnamed = names.reduce((rest, name) => rest.replaceAll(name, ' '), text).replaceAll(THIS_INSTRUMENT, ' ')
  const isMove = op === 'set_threshold'
  const tellWhich = () => answering.say(WHICH)
  // "The last alert" and "those above 2000" mean some of them, and so does a name that isn't listed.
  const isClear = saysOnly(
    unnamed,
    ALERTS,
    VERBS,
    PRICE,
    AROUND,
    ...(isMove ? [MOVES] : []),
    ...(spared.isAny ? [OTHERS] : []),
  )
  // Nothing here sets an end: "Mute the alerts for an hour".
  if (!isClear && op === 'pause' && FOR_A_TIME.test(unnamed)) return false
  if (!isClear || (isMove && !shift && !NEW_PRICE.test(unnamed))) return tellWhich()
  const prices = pricesIn(unnamed)
  const toPrice = isMove && !shift ? prices.pop() : undefined
  const found = await answering.use('list_alerts', {})
  const symbolsOf = (ids: readonly string[]) => ids.map((id) => markets.catalogue.find(id)?.displaySymbol)
  const symbols = symbolsOf(instrumentIds)
  const spokenOf = (found?.alerts ?? []).filter(({ symbol, condition }) => {
    const price = priceOf(condition)
    const isAtPrice = prices.length === 0 || prices.includes(price)
    const isMeant = isAtPrice && (symbols.length === 0 || symbols.includes(symbol))
    return isMeant && !spared.hasAlert(symbol, price)
  })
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
  const shown = namesNoOther && answering.instrument()?.displaySymbol
  const alertsMeant = isOne ? meant.filter(({ symbol }) => symbol === shown) : meant
  if (isOne && alertsMeant.length !== 1) return tellWhich()
  if (!shift) {
    await answering.use('manage_alert', { quote, op, price: toPrice, alertIds: alertsMeant.map(({ id }) => id) })
    return
  }
  for (const { id, symbol, condition } of alertsMeant) {
    const instrument = markets.catalogue.findBySymbol(symbol)
    const price = shift.moved(priceOf(condition))
    await answering.use('manage_alert', {
      quote,
      op,
      price: instrument ? quotedPrice(instrument, price) : price,
      alertIds: [id],
    })
  }
}

function priceOf(condition: Readonly<Record<string, unknown>>): number {
  return Number(condition['threshold'] ?? condition['price'])
}
