// Requests about the indicators on the charts.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { mentionedIn } from '#local-services/operations/agent/answerer/typedQuestion.ts'
import { findTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { anyWordOf, holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import type { ClauseRequest, RequestHandler } from './ClauseRequest.ts'
import {
  indicatorsNamedIn,
  lacksPeriods,
  paramsIn,
  periodsWithout,
  shownAs,
  shownIndicatorsIn,
  unmistakable,
} from './indicatorsInRequest.ts'
import { showTimeframe } from './chartRequests.ts'
import { HIDES, OTHERS } from './chartVerbs.ts'
import { lastIndicators, restyle, takeBack } from './lastChange.ts'

export const ALL_INDICATORS = anyWordOf({
  'zh-CN': '所有指标|全部指标|所有的指标|指标都|指标全|清空图表|清空指标|其他指标|别的指标',
  'zh-TW': '所有指標|全部指標|所有的指標|指標都|指標全|清空圖表|清空指標|其他指標|別的指標',
  en: 'all indicators|all the indicators|all my indicators|all other indicators|every indicator|the indicators|my indicators|clear the chart|clean the chart|remove everything',
  ja: '指標を全部|指標をすべて|指標全部|全部の指標|すべてのインジケーター|全部のインジケーター|インジケーターを全部|インジケーターをすべて',
  ko: '모든 지표|지표 전부|지표를 전부|지표 다|지표를 모두',
})
export const INDICATORS = anyWordOf({
  'zh-CN': '指标',
  'zh-TW': '指標',
  en: 'indicators',
  ja: 'インジケーター|指標',
  ko: '지표',
})
/** "Delete the marks on the KDJ" is about no indicator. */
const MARKS = /标记|標記|标注|標註|画线|畫線|\b(?:marks?|drawings?|annotations?)\b|マーク|描画|표시한|드로잉/i
/** "Add EMA 200 and remove the rest": what has just been added is none of it. */
export const REST = /其[他它余餘]|[别別]的|剩下|\b(?:rest|others?|else)\b|残り|ほか|他の|나머지/i
/** "Weekly pivots" and "the daily VWAP" have periods of their own, whatever the chart shows. */
const OWN_PERIOD = /\b(?:intraday|daily|weekly|monthly|quarterly|yearly) (?:anchored )?(?:vwap|pivots?)\b/i
/** SMA has one period, and MA several of the same average: "add SMA 20, 50 and 200". */
const SEVERAL_PERIODS = /\bsma\W*\d+\D+\d/i
/** Another indicator takes the place of the first. */
const REPLACES =
  /[换換]|替|\b(?:replace|swap|switch|instead)\b|代わり|入れ替え|置き換え|を.+に(?:変|し)|대신|바꿔|빼고|말고|(?:じゃ|では)なくて?/i

interface Replacement {
  old: string[]
  next: string[]
}

export const addIndicators: RequestHandler = async (answering, request) => {
  const { quote } = request
  const { indicators } = answering.reading.request
  const scripts = scriptsToRunIn(request.text, answering)
  for (const { id } of scripts) await answering.use('run_script', { quote, script: id })
  const typed = scripts.reduce((rest, { name }) => rest.replaceAll(`@${name}`, ' '), request.text)
  const text = SEVERAL_PERIODS.test(typed) ? typed.replaceAll(/\bsma/gi, 'MA') : typed
  const replaced = replacedIn(text, indicators)
  if (replaced) return replaceIndicator(answering, request, replaced)
  const indicatorIds = indicatorsNamedIn(text, indicators)
  const { timeframe } = findTimeframe(text.replace(OWN_PERIOD, ' ')) ?? {}
  if (timeframe && indicatorIds.length > 0) await showTimeframe(answering, quote, timeframe)
  for (const indicatorId of indicatorIds) {
    const params = paramsIn(text, indicatorId, indicators)
    await answering.use('set_chart_indicator', { quote, op: 'open', indicatorId, ...(params && { params }) })
  }
  return scripts.length + indicatorIds.length > 0
}

/**
 * The mentioned scripts that can't be put on a chart, such as strategies. Their names may hold that of an indicator. The
 * user's own indicators are on the list of indicators, and are found by their names there.
 */
function scriptsToRunIn(text: string, { reading: { request } }: Answering): Mention[] {
  const isListed = ({ name }: Mention) => request.indicators?.available.some((entry) => entry.name === name)
  return mentionedIn(text, request, 'script').filter((script) => !isListed(script))
}

export const removeIndicators: RequestHandler = async (answering, request) => {
  const { text, quote, kept, before } = request
  if (MARKS.test(text) || scriptsToRunIn(text, answering).length > 0) return false
  const { indicators } = answering.reading.request
  const stays = shownIndicatorsIn(REST.test(text) ? `${kept}\n${before}` : kept, indicators)
  const close = async (indicatorIds: readonly string[]) => {
    const isShown = (id: string) => indicators?.active.some((entry) => entry.id === id || entry.instanceId === id)
    for (const indicatorId of indicatorIds.filter((id) => isShown(id) && !stays.includes(id))) {
      await answering.use('set_chart_indicator', { quote, op: 'close', indicatorId })
    }
  }
  const named = indicatorsNamedIn(text, indicators)
  if (named.length > 0) {
    if (named.length === 1 && lacksPeriods(text, named[0]!, indicators)) return
    const fewer = named.length === 1 ? periodsWithout(text, named[0]!, indicators) : undefined
    if (!fewer) return close(named.flatMap((id) => shownAs(id, indicators)))
    await answering.use('set_chart_indicator', {
      quote,
      op: 'open',
      indicatorId: named[0]!,
      params: { periods: fewer },
    })
    return
  }
  const isForOthers = stays.length > 0 || holdsAny(before, INDICATORS)
  if (holdsAny(text, ALL_INDICATORS) || (isForOthers && holdsAny(text, OTHERS))) {
    if (stays.length === 0) await answering.use('set_chart_indicator', { quote, op: 'clear' })
    else await close(unmistakable(indicators))
    return
  }
  return takeBack(answering, request, shownIndicatorsIn(before, indicators))
}

export const changeIndicators: RequestHandler = async (answering, request) => {
  const { text, quote } = request
  if (scriptsToRunIn(text, answering).length > 0) return false
  if ((await restyle(answering, request)) !== false) return
  const { indicators } = answering.reading.request
  const replaced = replacedIn(text, indicators)
  if (replaced) return replaceIndicator(answering, request, replaced)
  const named = indicatorsNamedIn(text, indicators)
  const indicatorIds = named.length > 0 ? named : lastIndicators(answering)
  const changes = indicatorIds.flatMap((indicatorId) => {
    const params = paramsIn(text, indicatorId, indicators)
    return params ? [{ indicatorId, params }] : []
  })
  const [next, ...more] = named.filter((id) => !indicators?.active.some((entry) => entry.id === id))
  // "KDJ不要了，换成OBV" names the one that is to go before.
  if (changes.length === 0 && next && more.length === 0 && REPLACES.test(text)) {
    for (const old of shownIndicatorsIn(request.before, indicators)) {
      await answering.use('set_chart_indicator', { quote, op: 'close', indicatorId: old })
    }
    await answering.use('set_chart_indicator', { quote, op: 'open', indicatorId: next })
    return
  }
  // One that the chart lacks is opened with the settings that were asked for.
  for (const change of changes) await answering.use('set_chart_indicator', { quote, op: 'open', ...change })
  return changes.length > 0
}

/** "Hide" keeps the settings, and "show" brings them back. */
export const hideIndicators: RequestHandler = async (answering, { text, quote, kept }) => {
  if (scriptsToRunIn(text, answering).length > 0) return false
  const { indicators } = answering.reading.request
  const visible = !HIDES.test(text)
  const stays = shownIndicatorsIn(kept, indicators)
  const named = indicatorsNamedIn(text, indicators)
  const isForAll = holdsAny(text, ALL_INDICATORS) || (stays.length > 0 && holdsAny(text, OTHERS))
  const all = isForAll ? unmistakable(indicators) : []
  const others = all.length > 0 ? all : lastIndicators(answering)
  const shown = named.length > 0 ? shownIndicatorsIn(text, indicators) : others
  for (const indicatorId of shown.filter((id) => !stays.includes(id))) {
    await answering.use('set_chart_indicator', { quote, op: 'configure', indicatorId, visible })
  }
  const missing = named.filter((id) => !indicators?.active.some((entry) => entry.id === id))
  for (const indicatorId of missing) {
    await answering.use('set_chart_indicator', { quote, op: visible ? 'open' : 'close', indicatorId })
  }
  return named.length + shown.length > 0
}

/** Those of the chart that are to go, and those that take their place: "RSI换OBV", "Replace RSI and KDJ with OBV". */
function replacedIn(text: string, indicators: AgentIndicators | undefined): Replacement | undefined {
  if (!REPLACES.test(text) || /\d/.test(text)) return undefined
  const named = indicatorsNamedIn(text, indicators)
  const isShown = (id: string) => indicators?.active.some((entry) => entry.id === id)
  const [old, next] = [named.filter(isShown), named.filter((id) => !isShown(id))]
  return old.length > 0 && next.length > 0 ? { old, next } : undefined
}

async function replaceIndicator(
  answering: Answering,
  { quote }: ClauseRequest,
  { old, next }: Replacement,
): Promise<void> {
  const shown = old.flatMap((id) => shownAs(id, answering.reading.request.indicators))
  for (const indicatorId of shown) await answering.use('set_chart_indicator', { quote, op: 'close', indicatorId })
  for (const indicatorId of next) await answering.use('set_chart_indicator', { quote, op: 'open', indicatorId })
}
