// "Take that back", "make it red" and "remove it": requests about what the agent has just done, or about what was just named.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withoutCorrection } from '#local-services/operations/agent/answerer/followUps.ts'
import { holdsAny, PRICE, priceIn, withoutWords } from '#local-services/operations/agent/answerer/words.ts'
import type { ClauseKind } from '#local-services/operations/agent/classifier/classify.ts'
import type { EarlierAction } from '#local-services/operations/agent/tools/AgentTool.ts'
import { priceText } from '#local-services/operations/agent/wording/figures.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { ChartOp, ChartOpReceipt } from '#packages/core/agent/actions/ChartOp.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { ADD, GO, HIDES, OTHERS, SET, visibilityAskedIn } from './verbs.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import { findDrawingType, linePricesIn, linesAt, namesStandingLine, WHICH_DRAWING } from './drawingsInRequest.ts'
import { indicatorsNamedIn, shownIndicatorsIn, shownNames, styleIn } from './indicatorsInRequest.ts'
import { looksIn, withoutLooks } from './looks.ts'
import { withPricesInDigits } from './spokenPrices.ts'

const SEVERAL = /\b(?:them|those|these)\b|们|都/i

export const ABOUT_LAST = {
  nothing: {
    'zh-CN': '这次对话里没有可以撤回的改动。',
    'zh-TW': '這次對話裡沒有可以復原的變更。',
    en: 'Nothing has been changed in this conversation that could be taken back.',
    ja: 'この会話には、元に戻せる変更がありません。',
    ko: '이 대화에는 되돌릴 변경이 없습니다.',
  },
  waits: {
    'zh-CN': '那项改动还在等你确认，什么都没有变。',
    'zh-TW': '那項變更還在等你確認，什麼都沒有變。',
    en: 'That change still waits for your click, so nothing has happened yet.',
    ja: 'その変更はまだ確認待ちのため、何も変わっていません。',
    ko: '그 변경은 아직 확인을 기다리고 있어 바뀐 것이 없습니다.',
  },
  earlierWaits: {
    'zh-CN': '先前 {price} 的预警还在等你确认。不需要的话，点它卡片上的「取消」。',
    'zh-TW': '先前 {price} 的警示還在等你確認。不需要的話，點它卡片上的「取消」。',
    en: 'The alert at {price} still waits for your click. If you don\'t need it, press "Cancel" on its card.',
    ja: '先ほどの{price}のアラートはまだ確認待ちです。不要な場合は、そのカードの「キャンセル」を押してください。',
    ko: "앞서 제안한 {price} 알림은 아직 확인을 기다리고 있습니다. 필요하지 않으면 그 카드의 '취소'를 누르세요.",
  },
  which: {
    'zh-CN': '还不清楚指的是哪个指标。请说出名称，例如「去掉 RSI」。',
    'zh-TW': '還不清楚指的是哪個指標。請說出名稱，例如「去掉 RSI」。',
    en: 'It is not clear which indicator is meant. Name it, as in "Remove RSI".',
    ja: 'どのインジケーターのことかがわかりません。「RSIを削除して」のように指定してください。',
    ko: "어느 지표인지 분명하지 않습니다. 'RSI를 삭제해 줘'처럼 이름을 지정하세요.",
  },
  onCard: {
    'zh-CN': '点那项改动卡片上的「撤销」，就会恢复原样。',
    'zh-TW': '點那項變更卡片上的「復原」，就會恢復原樣。',
    en: 'Press "Undo" on the card of that change, and all is as before.',
    ja: 'その変更のカードにある「元に戻す」を押すと、元の状態に戻ります。',
    ko: "그 변경 카드의 '실행 취소'를 누르면 이전 상태로 돌아갑니다.",
  },
  onChart: {
    'zh-CN': '绘图要在图表上撤销：按 Ctrl+Z（Mac 上是 ⌘Z），手机上点撤销箭头。',
    'zh-TW': '繪圖要在圖表上復原：按 Ctrl+Z（Mac 上是 ⌘Z），手機上點復原箭頭。',
    en: 'Undo drawings on the chart itself: press Ctrl+Z (⌘Z on a Mac), or the undo arrow on a phone.',
    ja: '描画はチャート上で元に戻します。Ctrl+Z（Macでは⌘Z）、スマートフォンでは元に戻す矢印を押してください。',
    ko: '드로잉은 차트에서 되돌립니다. Ctrl+Z(Mac은 ⌘Z)를 누르거나 휴대폰에서는 실행 취소 화살표를 누르세요.',
  },
  stays: {
    'zh-CN': '那项改动无法撤销，会保持现状。',
    'zh-TW': '那項變更無法復原，會維持現狀。',
    en: 'That change cannot be undone, so it stays.',
    ja: 'その変更は元に戻せないため、そのまま残ります。',
    ko: '그 변경은 되돌릴 수 없어 그대로 유지됩니다.',
  },
  noColor: {
    'zh-CN':
      '能改颜色的是图上的指标和你自己的绘图，请说出是哪一个，例如「把均线改成红色」。K线的颜色可以说「绿涨红跌」。',
    'zh-TW':
      '能改顏色的是圖上的指標和你自己的繪圖，請說出是哪一個，例如「把均線改成紅色」。K棒的顏色可以說「綠漲紅跌」。',
    en: 'Indicators on the chart and your own drawings can have another color. Name one, as in "Make the moving average red". For the candles, say "green for rising prices".',
    ja: '色を変えられるのは、チャートのインジケーターと自分の描画です。「移動平均線を赤くして」のように指定してください。ローソク足は「上昇を緑に」と頼めます。',
    ko: "차트의 지표와 직접 그린 드로잉의 색을 바꿀 수 있습니다. '이동평균선을 빨간색으로 바꿔 줘'처럼 지정하세요. 캔들은 '상승을 초록색으로'라고 하세요.",
  },
} satisfies Record<string, Texts>

/** For whoever says neither which things are to go nor which are to stay. */
export const NAME_EACH: Texts = {
  'zh-CN': '还不清楚要去掉哪些。请逐个说出来，例如「去掉 MACD 和 RSI」。',
  'zh-TW': '還不清楚要去掉哪些。請逐個說出來，例如「去掉 MACD 和 RSI」。',
  en: 'It is not clear what is to go. Name each, as in "Remove MACD and RSI".',
  ja: '何を削除するのかがわかりません。「MACDとRSIを削除して」のように、ひとつずつ指定してください。',
  ko: "무엇을 삭제할지 분명하지 않습니다. 'MACD와 RSI를 삭제해 줘'처럼 하나씩 지정하세요.",
}

/** What stands around the price in "No, at 2200" and "不对，是到2200元". */
const AROUND_PRICE = /\b(?:at|to)\b|[在到元吧]/gi
/** "Make it 2200", "改成2200". With the code of a share, "改成600519" asks for its chart. */
const NEW_PRICE =
  /^[\s，]*(?:make it|change (?:it|that) to|改[成为為到])\s*(?!0\d|(?:30|60|68)\d{4}\b)(?=\d[\d.,]*[k万]?\s*元?吧?[\s.!。！]*$)/i

/**
 * "No, I meant 2200" proposes the alert of the last answer at this price. Returns false for any other correction, and when
 * the alert is set already.
 */
export async function correctAlert(answering: Answering, question: string): Promise<boolean> {
  const correction = withoutCorrection(question).replace(NEW_PRICE, '')
  const price = priceIn(correction)
  const isPriceAlone = !/[\p{L}\d]/u.test(correction.replace(PRICE, ' ').replaceAll(AROUND_PRICE, ' '))
  if (price === undefined || !isPriceAlone) return false
  const { markets } = answering.reading
  const last = answering.reading.earlierTurns().at(-1)
  const [action, ...others] = last ? turnActions(last) : []
  const { instrumentId, price: earlier } = action?.alertProposal ?? {}
  if (!instrumentId || earlier === undefined || others.length > 0 || action?.state === 'applied') return false
  const proposed = await answering.use('create_price_alert', { quote: question.trim(), instrumentId, price })
  const instrument = markets.catalogue.find(instrumentId)
  if (proposed && instrument && action?.state === 'pending') {
    answering.say(ABOUT_LAST.earlierWaits, { price: priceText(instrument, earlier) })
  }
  return proposed !== undefined
}

/** What may stand beside a color, a number or "hide" when nothing is named. */
const AROUND_DETAIL =
  /参数|周期|週期|颜色|[它把再吧成为為点要的粗细細]|\b(?:it|that|them|this|period|length|color|colour|line|to|into|a|an|the|now|please|in|again)\b|期间|期間|色|それ|これ|して|[をはにで]|기간|해 ?(?:줘|주세요)|[日天]的?|\bdays?\b|일|색|그거|이거|[을를로]|으로/gi

/**
 * What a text asks for that names nothing but a detail, such as "make it 9" or "换成红色", after an indicator was added or
 * changed.
 */
export function detailOfLast(answering: Answering, text: string): ClauseKind | undefined {
  const rest = withoutWords(withoutLooks(text).replace(HIDES, ' '), SET, GO, ADD).replaceAll(AROUND_DETAIL, ' ')
  if (/\p{L}/u.test(rest) || lastIndicators(answering).length === 0) return undefined
  if (looksIn(text).length > 0 || /\d/.test(text)) return 'indicator.change'
  return visibilityAskedIn(text) === undefined ? undefined : 'indicator.hide'
}

/**
 * Takes back what the agent has done last. "I don't need RSI. Remove it." means the indicator that stands in the words
 * before, whose ids are `spokenOf`.
 */
export async function takeBack(
  answering: Answering,
  { text, quote, before }: ClauseRequest,
  { spokenOf = [], isMeant }: { spokenOf?: readonly string[]; isMeant?: (action: AgentAction) => boolean } = {},
): Promise<void> {
  if (spokenOf.length > 1 && !SEVERAL.test(text)) return answering.say(ABOUT_LAST.which)
  for (const indicatorId of spokenOf) {
    await answering.use('set_chart_indicator', { quote, op: 'close', indicatorId })
  }
  if (spokenOf.length > 0) return
  if (findDrawingType(before)) return answering.say(WHICH_DRAWING)
  const last = lastChange(answering, isMeant)
  // "Delete everything" takes nothing back.
  if (!last) return answering.say(holdsAny(text, OTHERS) ? NAME_EACH : ABOUT_LAST.nothing)
  if (last.action.state === 'pending') return answering.say(ABOUT_LAST.waits)
  const steps = reverse(last)
  if (!steps) return answering.say(ABOUT_LAST[placeOfUndo(last.action)])
  for (const step of steps) await step(answering, quote)
}

/** Where the user can take back what the agent can't. */
function placeOfUndo({ type, undoable, scriptManage, scriptSave }: AgentAction): 'onCard' | 'onChart' | 'stays' {
  if (type === 'user_drawing_edit') return 'onChart'
  const isFinal =
    undoable === false ||
    ['support_ticket', 'pine_run', 'script_run'].includes(type) ||
    (scriptManage !== undefined && scriptManage.op !== 'rename') ||
    (scriptSave !== undefined && scriptSave.mode !== 'create')
  return isFinal ? 'stays' : 'onCard'
}

/** What was declined, has failed or is undone already is no change. */
export function lastChange(
  { reading }: Answering,
  isMeant: (action: AgentAction) => boolean = () => true,
): EarlierAction | undefined {
  return reading.earlierActions().findLast(({ action }) => {
    return (action.state === 'applied' || action.state === 'pending') && isMeant(action)
  })
}

export function wasAlertLast(answering: Answering): boolean {
  return lastChange(answering)?.action.alertProposal !== undefined
}

/** The only line that the last change has drawn, if it is still there. */
export function lastLine(answering: Answering): { id: string; price: number } | undefined {
  const { state, chartOps = [], chartOpResults = [] } = lastChange(answering)?.action ?? {}
  const lines = chartOps.flatMap((op) => (op.kind === 'draw' ? op.shapes : []))
  const [id, ...others] = chartOpResults.flatMap(({ status, objectIds }) => (status === 'applied' ? objectIds : []))
  const isAlone = state === 'applied' && chartOps.length === 1 && lines.length === 1 && others.length === 0
  return isAlone && id && lines[0]!.type === 'horizontalLine' ? { id, price: lines[0]!.points[0]!.price } : undefined
}

type Step = (answering: Answering, quote: string) => Promise<unknown>

/** Undefined when the page alone knows what was there before. */
function reverse({ action, interval }: EarlierAction): Step[] | undefined {
  const { chartOps, chartOpResults = [], symbolSwitch, watchlistChange, objectIds = [] } = action
  if (symbolSwitch) {
    const { chartId, fromInstrumentId: instrumentId } = symbolSwitch
    if (!instrumentId) return undefined
    return [(answering, quote) => answering.use('switch_chart_symbol', { quote, chartId, instrumentId })]
  }
  if (watchlistChange?.op === 'add') {
    const instrumentIds = watchlistChange.items.map((item) => item.instrumentId)
    return [(answering, quote) => answering.use('change_watchlist', { quote, op: 'remove', instrumentIds })]
  }
  if (action.type === 'create_price_alert' && objectIds.length > 0) {
    return [(answering, quote) => answering.use('manage_alert', { quote, op: 'delete', alertIds: objectIds })]
  }
  const chart = { chartId: action.chartTarget?.chartId, interval }
  const done = chartOpResults.filter(({ status }) => status === 'applied')
  const steps = done.map((result) => reverseOp(chartOps?.[result.index], result, chart))
  return steps.length > 0 && steps.every((step) => step !== undefined) ? steps.toReversed() : undefined
}

function reverseOp(
  op: ChartOp | undefined,
  { objectIds }: ChartOpReceipt,
  { chartId, interval: timeframe }: { chartId: string | undefined; interval: string | undefined },
): Step | undefined {
  if (op?.kind === 'draw') {
    return (answering, quote) => answering.use('erase_chart_drawings', { quote, chartId, ids: objectIds })
  }
  if (op?.kind === 'indicator' && op.indicator.op === 'open') {
    // One that was there before has no layer in its name, and belongs to the user.
    const [indicatorId] = objectIds.filter((id) => id.includes('#'))
    if (!indicatorId) return undefined
    return (answering, quote) => {
      return answering.use('set_chart_indicator', {
        quote,
        chartId,
        op: 'close',
        indicatorId: plainName(indicatorId, answering),
      })
    }
  }
  if (op?.kind === 'view' && op.op === 'set_timeframe' && timeframe) {
    return (answering, quote) => answering.use('set_chart_view', { quote, chartId, op: 'set_timeframe', timeframe })
  }
  return undefined
}

/** "The line" may also be that of an indicator, and several drawings are never meant by it. */
const NAMES_DRAWINGS =
  /\b(?:drawings?|lines|marks|my|all)\b|[画绘]|我的|所有|全部|都|[标標][记記注]|描画|すべて|드로잉|모든|전부|모두/i

/** Gives an indicator, some of its lines or drawings another color, width or stroke. Returns false when the text names none. */
export const restyle: RequestHandler = async (answering, { text, quote, details }) => {
  const { request } = answering.reading
  const look = details.takeLook()
  if (Object.keys(look).length === 0) return false
  const { indicators } = request
  const isNamed = indicatorsNamedIn(text, indicators).length > 0
  const shown = shownIndicatorsIn(text, indicators)
  const indicatorIds = isNamed ? shown : lastIndicators(answering)
  const named = findDrawingType(withoutLooks(text))
  const type = named ?? (namesStandingLine(text) ? '' : undefined)
  if (!isNamed && type !== undefined && request.userDrawings) {
    const [price, ...others] = linePricesIn(withPricesInDigits(text))
    if (price !== undefined) {
      const [line, ...more] = others.length > 0 ? [] : linesAt(answering, price)
      if (!line || more.length > 0) return answering.say(WHICH_DRAWING)
      await answering.use('edit_member_drawings', { quote, op: 'update', ids: [line.id], patch: look })
      return
    }
    const isUnclear = type === '' && !NAMES_DRAWINGS.test(text) && request.userDrawings.drawings.length > 1
    if (isUnclear) return answering.say(WHICH_DRAWING)
    const which = type ? { type } : { all: true }
    await answering.use('edit_member_drawings', { quote, op: 'update', ...which, patch: look })
    return
  }
  if (indicatorIds.length === 0) return answering.say(ABOUT_LAST.noColor)
  // "把红色那条均线换成橙色", "5日线白色 10日线黄色"
  if (looksIn(text).filter(({ look: { color } }) => color).length > 1) return answering.say(ABOUT_LAST.which)
  for (const indicatorId of indicatorIds) {
    const style = styleIn(text, look, indicatorId, indicators)
    if (!style) return answering.say(ABOUT_LAST.which)
    await answering.use('set_chart_indicator', { quote, op: 'configure', indicatorId, style })
  }
}

/** The card of the change shows the name, so one that leaves no doubt is enough. */
function plainName(instanceId: string, { reading }: Answering): string {
  const [type = instanceId] = instanceId.split(/[.#]/)
  return shownNames(reading.request.indicators, ({ id }) => id === type).includes(type) ? type : instanceId
}

/** Those that the last change has opened or set, in this answer or in an earlier one. */
export function lastIndicators(answering: Answering): string[] {
  const proposed = answering.proposals.flatMap(({ payload }) => payload.chartOps ?? []).at(-1)
  if (proposed) return proposed.kind === 'indicator' ? [proposed.indicator.indicatorId] : []
  const { state, chartOps = [], chartOpResults = [] } = lastChange(answering)?.action ?? {}
  // Until the page has reported, it goes by its type.
  if (state === 'pending') return chartOps.flatMap((op) => (op.kind === 'indicator' ? op.indicator.indicatorId : []))
  return chartOpResults.flatMap(({ index, status, objectIds }) => {
    return status === 'applied' && chartOps[index]?.kind === 'indicator'
      ? objectIds.map((id) => plainName(id, answering))
      : []
  })
}
