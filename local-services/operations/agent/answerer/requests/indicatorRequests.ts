// Requests about the indicators on the charts.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { mentionedIn } from '#local-services/operations/agent/answerer/typedQuestion.ts'
import { takeTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { anyWord, holdsAny, onlyKeyIn } from '#local-services/operations/agent/answerer/words.ts'
import { ABOUT_LAST, NO_INDICATORS, WHICH_DRAWING } from '#local-services/operations/agent/wording/refusals.ts'
import { styledLineCount } from '#packages/core/agent/actions/indicatorSettings.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import * as inRequest from './indicatorsInRequest.ts'
import { findDrawingType, lineAt, linePricesIn, namesStandingLine } from './drawingsInRequest.ts'
import { withPricesInDigits } from '#local-services/operations/agent/answerer/spokenPrices.ts'
import { withIndicatorNames } from '#local-services/operations/agent/answerer/spokenIndicatorNames.ts'
import { showTimeframe } from './displayRequests.ts'
import { looksIn, partsByColor, withoutLooks } from './looks.ts'
import { ALL_VERBS, LIST, OTHERS, REPLACES, saysOnly, turnsOff, visibilityAskedIn } from './verbs.ts'
import { closeIndicator, lastChange, lastDrawings, lastIndicators, takeBack } from './lastChange.ts'

/** Which takes the indicators away, and leaves the drawings. */
export const CLEARS_CHART =
  /清(?:空|理|干净)图表?|图表?[都全上]?清(?:空|理|干净)|\b(?:clear|clean(?: up)?) (?:(?:the|my) )?chart\b|チャートを(?:クリア|きれいに)|차트를? ?(?:정리|비[워우])/gi
export const INDICATORS = RegExp(
  `${anyWord('指标|indicators|インジケーター|指標|지표|인디케이터').source}|${CLEARS_CHART.source}`,
  'gi',
)
/** "这个指标", "the last indicator" */
const ONE_INDICATOR =
  /(?:[这那哪该]个?|最[后後新]|刚[才刚]?|第.个?)[^，。些堆]{0,8}(?:指[标標]|副图)|\b(?:this|that|last|latest|first|newest)\b[^,]*\bindicator\b|\bindicator (?:I|you|we|that)\b|この(?:指标|指標|インジ)|(?:이|그|마지막) ?지표/i
/** "趋势类指标", "the indicators I added last week": nobody says which. */
const SOME_INDICATORS =
  /(?:[类种種]|上[周次]|新加|昨|其中|没用|多余|重[复複]|[一几两二三]个|网格线?|不用的)[^，。]{0,4}指[标標]|\b(?:an|one|some|few|two|three|which|momentum|trend|volume|useless)\b[^,]*\bindicators?\b|[1-9一二三][つ個]|하나|[1-9한두세] ?개|\bindicators (?:I|you|we|that)\b/i
/** The part of the chart whose indicators are meant. */
const PLACES = {
  sub: /副图|下面|下方|底下|下边|\bsub-?pan(?:el|e)s?\b|\b(?:at|on|from) the bottom\b|\bbottom indicators\b|\bpan(?:el|e)s below\b|サブパネル|下のパネル|하단|보조 ?지표/i,
  main: /主图|K[线棒]上|\boverlays\b|\bon the (?:price|main) chart\b|メインチャート|메인 ?차트/i,
} as const
const SUB_PANELS = /副图|\bsub-?pan(?:el|e)s\b/i
/** "Weekly pivots" and "the daily VWAP" have periods of their own, whatever the chart shows. */
const OWN_PERIOD = /\b(?:intraday|daily|weekly|monthly|quarterly|yearly) (?:anchored )?(?:vwap|pivots?)\b/i
/**
 * What no setting here does, though the text names an indicator: "move the RSI above the MACD", "smooth it", "把锚定VWAP的起点挪到3月",
 * "add a 50 line to the RSI".
 */
const BEYOND_SETTINGS =
  /\b(?:levels|combine|merge|smooth|shift|anchor|double|halve|recolou?r|reset|transparent|\d+ line|(?:for|means) (?:up|down|ris\w+|fall\w+)|settings$|panels|readouts?|labels?|(?:one|same|own) pane|positions?|places)\b|位置|[顺順]序|順番|위치|순서|放(?:到|在)?[左右]|合[到并在]|(?<!指数)平滑|起点|偏移|往[前后左右][移挪]|翻倍|换[个一][^，。]{0,2}颜色|中线|底色|填充|\bfill\b|数值|名字|标签|透明|只显示\d(?!\d*[日天周])|[打开]的?[^，。]*设置$|起点を|시작점/i
const BECOMES_ANOTHER = /[改换]成?|\b(?:to|for|with)\b|(?:じゃ|では)なくて?|말고|を(?=.+に)|[을를](?=.+로)/i

export const addIndicators: RequestHandler = async (answering, request) => {
  if (BEYOND_SETTINGS.test(request.text)) return false
  const { indicators } = answering.reading.request
  const scripts = scriptsToRunIn(request.text, answering)
  for (const { id } of scripts) await answering.use('run_script', { script: id })
  const text = scripts.reduce((rest, { name }) => rest.replaceAll(`@${name}`, ' '), request.text)
  if (await replaceIndicators(answering, { ...request, text })) return
  const indicatorIds = inRequest.indicatorsNamedIn(text, indicators)
  // "Show MACD only on the daily"
  const areRestricted =
    indicatorIds.length > 0 && indicatorIds.every((id) => inRequest.detailsIn(text, id)?.visibleTimeframes)
  if (areRestricted) return changeIndicators(answering, request)
  // "Add an average line at 2000" wants no moving average: no period has so many digits.
  if (indicatorIds.join() === 'MA' && /\d{4}|\d\.\d/.test(withoutDates(text))) return false
  const { timeframe } = takeTimeframe(text.replace(OWN_PERIOD, ' '))
  if (timeframe && indicatorIds.length > 0) await showTimeframe(answering, timeframe)
  for (const indicatorId of indicatorIds) await openIndicator(answering, { ...request, text }, indicatorId)
  return scripts.length + indicatorIds.length > 0
}

/** The mentioned scripts that no chart can show, such as strategies. The user's own indicators are found by their names. */
function scriptsToRunIn(text: string, { reading: { request } }: Answering): Mention[] {
  const isListed = ({ name }: Mention) => request.indicators?.available.some((entry) => entry.name === name)
  return mentionedIn(text, request, 'script').filter((script) => !isListed(script))
}

/** Removes, hides or shows indicators, or some of their lines. "Hide" keeps the settings, and "show" brings them back. */
export const removeIndicators: RequestHandler = async (answering, request) => {
  const { text, spared, before } = request
  const { indicators } = answering.reading.request
  const named = inRequest.indicatorsNamedIn(text, indicators)
  // "把KDJ的J线去掉"
  const isLine = named.some((id) => inRequest.linesCalledIn(text, id).length > 0)
  const change = request.change === 'remove' && isLine ? 'hide' : request.change
  const isRemoval = change === 'remove'
  // The button "Show or hide an indicator" says neither.
  const isToggled = change === 'toggle' || (answering.isChosen && change === undefined)
  if (!isRemoval && !isToggled && change !== 'show' && change !== 'hide') return false
  if (BEYOND_SETTINGS.test(text) || scriptsToRunIn(text, answering).length > 0) return false
  if (inRequest.areSomeAverages(text, indicators)) return answering.say(ABOUT_LAST.whichAverage)
  const place = onlyKeyIn(text, PLACES)
  if (named.length === 0 && !place && SOME_INDICATORS.test(text)) return answering.say(ABOUT_LAST.which)
  const areAll = named.length === 0 && meansAllIndicators(request)
  // "I don't need RSI. Remove it.", "均线挡住K线了，先隐藏"
  const said = withIndicatorNames(before)
  const spokenOf = named.length > 0 || areAll ? [] : inRequest.shownIndicatorsIn(said, indicators)
  const isSpokenOf = spokenOf.length === 1
  if (isRemoval && named.length === 0 && !areAll && !isSpokenOf) {
    // "Remove the 50" doesn't mean a BOLL that was added last.
    const [period = ''] = /\d+/.exec(text) ?? []
    const isLast = period === '' || lastChange(answering)?.action.authority?.quote.includes(period)
    return takeBack(answering, request, isLast ? undefined : [])
  }
  if (isRemoval && areAll && spared.indicators.length + spared.averages.length === 0) {
    if (indicators?.active.length === 0) return answering.say(NO_INDICATORS)
    if (!place) return answering.use('set_chart_indicator', { op: 'clear' })
  }
  // Of many, the next answer goes on where this one had no more room.
  const isSoAlready = (isShown: boolean) => !isRemoval && !isToggled && isShown === (change === 'show')
  const all = inRequest.shownNames(indicators, ({ panel, visible = true }) => {
    return (!place || panel === place) && !isSoAlready(visible)
  })
  const missing = named.filter((id) => !inRequest.shownIndicator(id, indicators))
  const others = areAll ? all : isSpokenOf ? spokenOf : lastIndicators(answering)
  const meant = named.length > 0 ? [...inRequest.shownIndicatorsIn(text, indicators), ...missing] : others
  const asked = areAll ? text : isSpokenOf ? said : withLastLines(answering, text, before)
  for (const indicatorId of meant) {
    const entry = inRequest.shownIndicator(indicatorId, indicators)
    const isSeen = isToggled ? !entry || entry.visible === false : change === 'show'
    // "Remove the averages, but leave the 20"
    const lines = inRequest.linesNamedIn(asked, indicatorId, indicators, spared)
    // What the chart lacks can be opened, and needs no hiding.
    if (!entry || lines?.length === 0) {
      if (isSeen) await openIndicator(answering, request, indicatorId)
    } else if (isRemoval) await closeIndicator(answering, indicatorId, lines)
    else await showIndicator(answering, text, indicatorId, isSeen, lines)
  }
  return isRemoval || areAll || meant.length > 0
}

/** Shows or hides an indicator, or some of its lines. */
async function showIndicator(answering: Answering, text: string, id: string, isSeen: boolean, lines?: number[]) {
  const { indicators } = answering.reading.request
  // "Show it again" is also about lines that were hidden alone.
  const isAgain = isSeen && inRequest.indicatorsNamedIn(text, indicators).length === 0
  const meant = lines ?? (isAgain ? inRequest.linesOf(id, indicators) : undefined)
  const style = meant && { lineVisibility: inRequest.styleOfLines(meant, isSeen) }
  const visible = lines && !isSeen ? undefined : isSeen
  await answering.use('set_chart_indicator', { op: 'configure', indicatorId: id, style, visible })
}

/** The indicator whose averages are to go, or to be seen, by their periods alone: "Remove the 50", "把5和10删掉". */
export function ownerOfPeriods(text: string, indicators?: AgentIndicators): string | undefined {
  const periods = (text.match(/\d+/g) ?? []).map(Number)
  if (periods.length === 0 || visibilityAskedIn(text) === undefined) return undefined
  if (!saysOnly(text, /\d+/g, RegExp(LIST, 'gi'), ...ALL_VERBS)) return undefined
  const [owner, ...others] = inRequest.shownNames(indicators, ({ params }) => {
    return periods.every((period) => [params['periods']].flat().includes(period))
  })
  return others.length === 0 ? owner : undefined
}

export const changeIndicators: RequestHandler = async (answering, request) => {
  const { text } = request
  const { indicators } = answering.reading.request
  const named = inRequest.indicatorsNamedIn(inRequest.withoutParameterNames(text), indicators)
  const indicatorIds = named.length > 0 ? named : lastIndicators(answering)
  if (indicatorIds.length > 0 && indicatorIds.every((id) => inRequest.detailsIn(text, id))) {
    for (const indicatorId of indicatorIds) {
      const op = inRequest.shownIndicator(indicatorId, indicators) ? 'configure' : 'open'
      await answering.use('set_chart_indicator', { op, indicatorId, ...inRequest.detailsIn(text, indicatorId) })
    }
    return
  }
  if (BEYOND_SETTINGS.test(text) || scriptsToRunIn(text, answering).length > 0) return false
  // "Make the short average red"
  if (inRequest.areSomeAverages(withoutLooks(text), indicators)) return answering.say(ABOUT_LAST.whichAverage)
  // "Set the RSI to 9 and color it purple" opens it with both.
  const hasLook = looksIn(text).length > 0
  const changed = indicatorIds.filter((id) => (hasLook ? setsParams : inRequest.paramsIn)(text, id, indicators))
  if (hasLook && changed.length === 0) return restyle(answering, request)
  // "均线那组去掉10", "MACD without the signal line"
  const isTaken = turnsOff(text) && named.some((id) => inRequest.linesNamedIn(text, id, indicators)?.length)
  if (isTaken) return removeIndicators(answering, { ...request, change: 'remove' })
  if (await replaceIndicators(answering, request)) return
  // One that the chart lacks is opened with the settings that were asked for.
  for (const indicatorId of changed) await openIndicator(answering, request, indicatorId)
  return changed.length > 0
}

/** "The line" may also be that of an indicator, and several drawings are never meant by it. */
const NAMES_DRAWINGS =
  /\b(?:drawings?|lines|marks|my|all)\b|[画绘]|我的|所有|全部|都|标[记注]|描画|すべて|드로잉|모든|전부|모두/i

/** Gives an indicator, some of its lines or drawings another color, width or stroke. Returns false when the text names none. */
export const restyle: RequestHandler = async (answering, { text, before, details, spared }) => {
  const { request } = answering.reading
  const look = details.takeLook()
  if (Object.keys(look).length === 0) return false
  const { indicators } = request
  const isNamed = inRequest.indicatorsNamedIn(text, indicators).length > 0
  const indicatorIds = isNamed ? inRequest.shownIndicatorsIn(text, indicators) : lastIndicators(answering)
  const type = findDrawingType(withoutLooks(text)) ?? (namesStandingLine(text) ? '' : undefined)
  const last = lastDrawings(answering, text)
  if (!isNamed && type === undefined && last)
    return answering.use('edit_member_drawings', { op: 'update', ...last, patch: look })
  if (!isNamed && type !== undefined && request.userDrawings) {
    const [price, ...others] = linePricesIn(withPricesInDigits(text))
    const line = price === undefined || others.length > 0 ? undefined : lineAt(answering, price)
    const isOneOfMany = type === '' && !NAMES_DRAWINGS.test(text) && request.userDrawings.drawings.length > 1
    if (price === undefined ? isOneOfMany : !line) return answering.say(WHICH_DRAWING)
    const which = line ? { ids: [line.id] } : type ? { type } : { all: true }
    return answering.use('edit_member_drawings', { op: 'update', ...which, patch: look })
  }
  if (indicatorIds.length === 0) return answering.say(ABOUT_LAST.noColor)
  // "把红色那条均线换成橙色", "5日线白色 10日线黄色"
  if (looksIn(text).filter(({ look: { color } }) => color).length > 1) return answering.say(ABOUT_LAST.which)
  for (const indicatorId of indicatorIds) {
    const style = inRequest.styleIn(withLastLines(answering, text, before), look, indicatorId, indicators, spared)
    if (!style) return answering.say(ABOUT_LAST.which)
    await answering.use('set_chart_indicator', { op: 'configure', indicatorId, style })
  }
}

/** "Add a 200-day average", "make it purple": the text with the words for what it is about, so that the other averages stay. */
function withLastLines(answering: Answering, text: string, before: string): string {
  const { indicators } = answering.reading.request
  if (/\d/.test(withoutLooks(text)) || inRequest.indicatorsNamedIn(text, indicators).length > 0) return text
  const said = before || answering.read(lastChange(answering)?.action.authority?.quote ?? '')
  const named = withIndicatorNames(said)
  const isLine = lastIndicators(answering).some((id) => inRequest.linesNamedIn(named, id, indicators)?.length)
  return isLine ? named : text
}

async function openIndicator(answering: Answering, { text, details }: ClauseRequest, indicatorId: string) {
  const { indicators } = answering.reading.request
  const params = inRequest.paramsIn(withoutLooks(text), indicatorId, indicators)
  // "Add an average" alone opens the usual ones where the chart has none.
  const isAnySeen = inRequest.periodsShown(indicatorId, indicators) !== undefined || looksIn(text).length > 0
  if (!params && isAnySeen && inRequest.areSomeAverages(text, indicators)) return answering.say(ABOUT_LAST.whichAverage)
  // "Add VWAP 20", which has no such setting
  if (!params && inRequest.indicatorsNamedIn(text, indicators).length === 1)
    details.leaveOut(/\d[\d.]*/.exec(takeTimeframe(withoutDates(withoutLooks(text))).rest)?.[0] ?? '')
  const opened = { id: indicatorId, instanceId: indicatorId, params: params ?? {}, panel: 'main' as const }
  const after = { available: [], active: [opened] }
  // Of many averages, only the first ones have a width.
  const haveWidths = inRequest.linesOf(indicatorId, after).length <= styledLineCount(indicatorId)
  // Of "the 20 and 60 day averages in red and blue", no line would get the color that it is to have.
  const look = partsByColor(text).length > 1 ? {} : details.takeLook(({ lineWidth }) => haveWidths || !lineWidth)
  const style = inRequest.styleIn(text, look, indicatorId, after)
  // Averages that are there need only be seen.
  const isSet = params && String(params['periods']) !== String(inRequest.periodsShown(indicatorId, indicators) ?? '')
  await answering.use('set_chart_indicator', { op: 'open', indicatorId, params: isSet ? params : undefined, style })
}

/** Of several averages, "make the 20-day one red" names a line, and "change the 20-day one to 30" sets it. */
function setsParams(text: string, id: string, indicators?: AgentIndicators): boolean {
  const params = inRequest.paramsIn(withoutLooks(text), id, indicators)
  const shown = inRequest.periodsShown(id, indicators)
  const periods = params?.['periods']
  return Array.isArray(periods) ? !(shown ?? periods).every((period) => periods.includes(period)) : params !== undefined
}

/** "先把指标藏起来" means all of them, and so does "副图先收起来" for a part of the chart. */
function meansAllIndicators({ text, isForAll, spared, before }: ClauseRequest): boolean {
  const isForOthers = spared.indicators.length + spared.averages.length > 0 || holdsAny(before, INDICATORS)
  const namesAll = !ONE_INDICATOR.test(text) && (holdsAny(text, INDICATORS) || SUB_PANELS.test(text))
  return isForAll || (isForOthers && holdsAny(text, OTHERS)) || namesAll
}

/** "RSI换OBV", "Replace RSI and KDJ with OBV". Returns false when nothing on the chart is to make room for another one. */
async function replaceIndicators(answering: Answering, request: ClauseRequest): Promise<boolean> {
  if (!REPLACES.test(request.text)) return false
  const text = request.text.replace(/用(.+?)来?(?:替换|代替|替代|取代|换掉?)(.+)/, '$2换成$1')
  const { indicators } = answering.reading.request
  const named = inRequest.indicatorsNamedIn(text, indicators)
  const old = named.filter((id) => inRequest.shownIndicator(id, indicators))
  const next = named.filter((id) => !old.includes(id))
  // "Switch the SMA to an EMA" beside an EMA: what is to go isn't there.
  const [first = '', last = ''] = text.split(BECOMES_ANOTHER, 2)
  const gone = inRequest.indicatorsNamedIn(first, indicators)
  const isReversed = gone.length > 0 && !gone.some((id) => old.includes(id))
  if (old.length === 0 || next.length === 0 || isReversed) return false
  // "Replace the 5-day average with an EMA" leaves the other averages, and the EMA has 5 days.
  const periods = /\d/.test(last) ? last : first.replaceAll(/[a-z]+/gi, ' ')
  for (const indicatorId of inRequest.shownIndicatorsIn(text, indicators))
    await closeIndicator(answering, indicatorId, inRequest.linesNamedIn(first, indicatorId, indicators))
  for (const id of next) await openIndicator(answering, { ...request, text: `${id} ${periods}` }, id)
  return true
}
