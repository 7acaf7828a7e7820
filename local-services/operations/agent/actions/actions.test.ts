/*
 * Checks which action an answer proposes for a question, whether that action waits for a click,
 * and how it is settled afterwards. Most tests build a question with `asking`, let the agent
 * answer it, and compare the short form that `look` makes of the turn. Where only the need for a
 * click matters, a scripted answerer calls the tools itself, so the outcome doesn't hang on how
 * the words are understood. The later tests report back with a receipt, which has to carry the
 * action's id and the context hash of the turn it belongs to.
 */
import { expect, test } from 'vitest'
import {
  CHART_DISPLAY,
  chartOf,
  openAgent,
  question,
  type AgentClient,
} from '#local-services/operations/agent/agent.testing.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'

/**
 * Both the ALMA and the MA name contain 均线, and ALMA comes first, so "把均线加上" has to find MA by
 * more than the first name that contains the word. "Bollinger Bands" occurs only as an alias of
 * BOLL.
 */
const INDICATORS = {
  available: [
    { id: 'MACD', name: 'MACD', panel: 'sub' as const },
    { id: 'ALMA', name: 'ALMA Arnaud Legoux 均线', panel: 'main' as const },
    { id: 'MA', name: 'MA 移动平均线', panel: 'main' as const },
    { id: 'BOLL', name: 'BOLL 布林带', aliases: ['Bollinger Bands'], panel: 'main' as const },
  ],
  active: [],
}

/**
 * `fields` is spread last, so a test can replace any default, including the chart. A field passed
 * as undefined replaces its default as well.
 */
function asking(agent: AgentClient, text: string, fields: Partial<TurnRequest> = {}): TurnRequest {
  const context = chartOf(agent.services, '600519.SH')
  return question({
    question: text,
    origin: 'typed',
    context,
    indicators: INDICATORS,
    chartDisplay: CHART_DISPLAY,
    ...fields,
  })
}

/** What is proposed, and whether it waits for a click. */
function look({ status, action, answer }: Turn) {
  // Without an action the result has other keys, so comparing it with `toEqual` also proves that
  // nothing was proposed.
  if (!action) return { status, text: answer.interpretation !== '' }
  const { requiresConfirmation: waits, chartOps, symbolSwitch, userDrawingEdit } = action
  const ops = chartOps?.map((op) => {
    // An indicator operation keeps its details in a nested `indicator`, other kinds keep them
    // beside `kind`. Only strings are kept, in the order of the properties: opening MACD becomes
    // "indicator MACD open", while numbers and nested parameters drop out, which leaves "display
    // set_chart_params" for the brick size.
    const { kind, ...rest } = op as { kind: string; indicator?: object }
    return [kind, ...Object.values(rest.indicator ?? rest)].filter((value) => typeof value === 'string').join(' ')
  })
  // The outer array and `flat` bring a single symbol and a list of drawing edits into the same
  // shape, such as `['AAPL']` or `['remove trendLine']`.
  return {
    waits,
    did: ops ?? [symbolSwitch?.displaySymbol ?? userDrawingEdit?.ops?.map(({ op, type }) => `${op} ${type}`)].flat(),
  }
}

// A row with two entries expects both operations in one action and in this order, because changes
// of the same chart are gathered into a single step.
test.each<[string, string[]]>([
  ['Open MACD', ['indicator MACD open']],
  ['Add MACD and go to hourly bars', ['indicator MACD open', 'view set_timeframe 1h']],
  ['Switch to 1h', ['view set_timeframe 1h']],
  ['打开MACD，切换到1小时', ['indicator MACD open', 'view set_timeframe 1h']],
  ['切換到週線', ['view set_timeframe 1w']],
  ['MACDを追加して', ['indicator MACD open']],
  ['주봉으로 바꿔 줘', ['view set_timeframe 1w']],
  ['Show two charts', ['layout 1x2']],
  ['显示两张图', ['layout 1x2']],
  ['Use renko with a brick size of 10', ['display set_chart_type renko', 'display set_chart_params']],
  ['Add Bollinger Bands to the chart', ['indicator BOLL open']],
  ['打开布林带', ['indicator BOLL open']],
  ['把均线加上', ['indicator MA open']],
  ['Add MA and Bollinger Bands', ['indicator MA open', 'indicator BOLL open']],
  ['Open AAPL', ['AAPL']],
  ['打开AAPL', ['AAPL']],
])('"%s" is done at once', async (text, did) => {
  const agent = await openAgent()
  expect(look(await agent.answer(asking(agent, text)))).toEqual({ waits: false, did })
})

// These name an interval, an indicator or an instrument without asking for a change of the chart.
// The last one asks for levels of AAPL while the chart shows 600519.SH, so they must not be drawn
// there.
test.each([
  'How is the weekly chart?',
  "Don't open MACD",
  'What does MACD say?',
  'Should I add to AAPL?',
  'Mark the key levels of AAPL',
])('"%s" changes nothing', async (text) => {
  const agent = await openAgent()
  expect(look(await agent.answer(asking(agent, text)))).toEqual({ status: 'completed', text: true })
})

test.each<[string, string[]]>([
  ['关闭均线', ['indicator MA close']],
  ['删除我的均线', ['indicator MA close']],
  ['Remove MACD and add Bollinger Bands', ['indicator MACD close', 'indicator BOLL open']],
  ['关闭MACD，打开布林带', ['indicator MACD close', 'indicator BOLL open']],
])('"%s" touches no drawing, and each indicator as it says', async (text, did) => {
  const agent = await openAgent()
  const { instrumentId } = chartOf(agent.services, '600519.SH')
  // A trend line of the user is there to be hit by mistake: 删除我的均线 speaks of deleting something of
  // the user's, yet means the moving average. An edit of the drawing would show up as "remove
  // trendLine".
  const drawings = [{ id: 'd1', rev: 'r1', type: 'trendLine', points: [] }]
  const userDrawings = { chartId: 'chart-0', instrumentId, total: 1, drawings }
  const active = ['MACD', 'MA'].map((id) => ({ id, instanceId: id, params: {}, panel: 'sub' as const }))
  const indicators = { ...INDICATORS, active }
  expect(look(await agent.answer(asking(agent, text, { userDrawings, indicators })))).toEqual({ waits: false, did })
})

test("the user's drawings are changed after a click alone, and the agent's levels at once", async () => {
  const agent = await openAgent()
  const { instrumentId } = chartOf(agent.services, '600519.SH')
  const drawing = { id: 'd1', rev: 'r1', type: 'trendLine', points: [] }
  const userDrawings = { chartId: 'chart-0', instrumentId, total: 1, drawings: [drawing] }
  const deleted = await agent.answer(asking(agent, 'Delete my trend lines', { userDrawings }))
  expect(look(deleted)).toEqual({ waits: true, did: ['remove trendLine'] })

  const { action, answerSections } = await agent.answer(asking(agent, 'Mark the key levels'))
  const [draw] = action!.chartOps!
  expect({ waits: action!.requiresConfirmation, drawn: draw!.kind === 'draw' && draw.shapes.length }).toEqual({
    waits: false,
    drawn: answerSections!.keyLevels.length,
  })
})

test('"Erase your marks" erases those on the instrument of the chart', async () => {
  const agent = await openAgent()
  // Marks the levels on one instrument and reports them as applied, with the shape ids as object
  // ids. The levels are one draw operation, hence the single result with index 0.
  const mark = async (symbol: string, conversationId?: string) => {
    const context = chartOf(agent.services, symbol)
    const { id, ...turn } = await agent.answer(asking(agent, 'Mark the key levels', { context, conversationId }))
    const ids = shapeIdsOf(turn)
    const { contextHash } = turn
    const chartOpResults = [{ index: 0, status: 'applied', objectIds: ids }]
    const receipt = { actionId: turn.action!.id, contextHash, state: 'applied', key: 'a', objectIds: ids }
    await agent.call(`/turns/${id}/actions/receipt`, { ...receipt, chartOpResults })
    return { ids, conversationId: turn.conversationId }
  }
  const { ids, conversationId } = await mark('600519.SH')
  // The second set lies on AAPL in the same conversation. The erase is asked from the chart of
  // 600519.SH, so it must name the first ids alone.
  await mark('AAPL', conversationId)
  const erased = await agent.answer(asking(agent, 'Erase your marks', { conversationId }))
  expect({ kind: erased.action?.chartOps?.[0]?.kind, ids: shapeIdsOf(erased) }).toEqual({ kind: 'erase', ids })
})

/**
 * Draw and erase operations both carry `shapes`, so this reads either one. Other operations, or no
 * action at all, add no ids.
 */
function shapeIdsOf({ action }: Pick<Turn, 'action'>): string[] {
  return (action?.chartOps ?? []).flatMap((op) => ('shapes' in op ? op.shapes.map(({ id }) => id) : []))
}

// A click is needed only when the change would hit the chart being replayed. Opening AAPL replaces
// what `chart-0` shows, and two charts leave no room for `chart-2`, while `chart-1` stays.
test.each<[string, string, boolean]>([
  ['Show two charts', 'chart-1', false],
  ['Show two charts', 'chart-2', true],
  ['Open AAPL', 'chart-0', true],
  ['Open AAPL', 'chart-1', false],
])('"%s" during a replay on %s waits for a click: %s', async (text, chartId, waits) => {
  const agent = await openAgent()
  const { action } = await agent.answer(asking(agent, text, { replay: { chartId, speed: 1 } }))
  expect(action?.requiresConfirmation).toBe(waits)
})

const MACD = { op: 'open', indicatorId: 'MACD' }
/**
 * Without a quote the proposal counts as a mark that belongs to the answer, not as something the
 * user asked for.
 */
const opensMacd = (quote?: string): Answerer => {
  return async (answering) => {
    await answering.call('set_chart_indicator', { ...MACD, quote })
  }
}

// The question is "Please add MACD" unless a row replaces it. A quote that isn't found in the
// question, such as "delete all", leaves the authority without words. One that is found can still
// fail, because of a negation beside it, a script's name around it or the origin of the question.
test.each<[string, Answerer, Partial<TurnRequest>, boolean]>([
  ["the user's words", opensMacd('add MACD'), {}, false],
  ['words that the user has not written', opensMacd('delete all'), {}, true],
  ['words that stand beside a "don\'t"', opensMacd('add MACD'), { question: "Don't add MACD, explain it" }, true],
  ['no words, as a mark of the answer', opensMacd(), {}, false],
  ['a question that another screen has filled in', opensMacd('add MACD'), { origin: 'prefill' }, true],
  [
    'the name of a script',
    opensMacd('add MACD'),
    { question: 'What is @add MACD now?', mentions: [{ kind: 'script', id: 's1', name: 'add MACD now' }] },
    true,
  ],
  ['a suggested question', opensMacd('add MACD'), { origin: 'follow_up' }, true],
  [
    'a headline that was read before',
    async (answering) => {
      await answering.use('read_market_news', {})
      await opensMacd('add MACD')(answering)
    },
    {},
    true,
  ],
  [
    'a headline that was read after',
    async (answering) => {
      // Actions are composed once from all proposals, with a single `hasOthersWords` for the whole
      // answer, so reading the news after the proposal counts as much as reading it before.
      await opensMacd('add MACD')(answering)
      await answering.use('read_market_news', {})
    },
    {},
    true,
  ],
  [
    'a change that the user would be asked about',
    async (answering) => {
      // The quote is in the question here, so it is the clearing itself that calls for the click.
      await answering.call('set_chart_indicator', { op: 'clear', quote: 'add MACD' })
    },
    {},
    true,
  ],
])('an action on the ground of %s', async (_name, answerer, fields, waits) => {
  const agent = await openAgent(answerer)
  const { action, createdAt } = await agent.answer(asking(agent, 'Please add MACD', fields))
  // An action that needs no click has no `expiresAt`, so the creation time stands in for it and
  // the difference is 0.
  const leftMinutes = (Date.parse(action!.expiresAt ?? createdAt) - Date.parse(createdAt)) / MINUTE_MS
  // They are counted from the end of the answer, which a busy machine writes for a while.
  expect({ waits: action!.requiresConfirmation, leftMinutes: Math.min(15, Math.floor(leftMinutes)) }).toEqual({
    waits,
    leftMinutes: waits ? 15 : 0,
  })
})

test('a receipt settles an action once, and another device learns that it came too late', async () => {
  const agent = await openAgent()
  const { id, action, contextHash } = await agent.answer(asking(agent, 'Open MACD'))
  const path = `/turns/${id}/actions/receipt`
  const receipt = { actionId: action!.id, contextHash, state: 'applied', key: 'a', objectIds: ['MACD#1'] }
  const settled = await agent.call<Turn>(path, receipt)
  expect(settled).toMatchObject({ status: 'completed', action: { state: 'applied', objectIds: ['MACD#1'] } })
  expect(settled.toolSteps!.map(({ state }) => state)).toEqual(['applied'])
  const other = await agent.other()
  // These run one after another, and the undo has to be last because it changes the state that the
  // others are checked against. Repeating key `a` returns the settled turn unchanged, whereas key
  // `b` is a conflict. Actions are numbered from 1 and this turn has one, so `:2` names none.
  expect({
    again: await agent.call(path, receipt),
    otherDevice: await agent.outcome(path, { ...receipt, key: 'b' }),
    foreignHash: await agent.outcome(path, { ...receipt, contextHash: 'f'.repeat(64) }),
    otherAction: await agent.outcome(path, { ...receipt, actionId: `${id}:2` }),
    otherUser: await other.outcome(path, receipt),
    undone: (await agent.call<Turn>(path, { ...receipt, state: 'undone', key: 'c' })).action!.state,
  }).toEqual({
    again: settled,
    otherDevice: '409 CHART_AGENT_ACTION_CONFLICT',
    foreignHash: '400 CHART_AGENT_INVALID_RECEIPT',
    otherAction: '400 CHART_AGENT_INVALID_RECEIPT',
    otherUser: '404 CHART_AGENT_TURN_NOT_FOUND',
    undone: 'undone',
  })
})

test('cancelling a finished turn ends the action that waits', async () => {
  const agent = await openAgent()
  // The action needs no click but is still `pending`, since no receipt has reported it as applied.
  // That is why cancelling the completed turn can still end it.
  const { id } = await agent.answer(asking(agent, 'Open MACD'))
  const cancelled = await agent.call<Turn>(`/turns/${id}/cancel`, {})
  expect(cancelled).toMatchObject({ status: 'cancelled', action: { state: 'cancelled' } })
  expect(await agent.call(`/turns/${id}/cancel`, {})).toEqual(cancelled)
})

test('the button of an answer draws its key levels', async () => {
  const agent = await openAgent()
  const source = await agent.answer(asking(agent, 'Where are the key levels?'))
  const { conversationId, answerSections } = source
  // `sourceTurnId` ties the request to the earlier answer, whose levels are to be drawn as they
  // were given there.
  const request = {
    mode: 'mark_key_levels' as const,
    sourceTurnId: source.id,
    conversationId,
    origin: 'direct' as const,
  }
  const { action, sourceTurnId } = await agent.answer(asking(agent, 'Mark on the chart', request))
  const [op] = action!.chartOps!
  // The price of a shape's first point is compared with that of its level, label by label and in
  // the same order. An operation of another kind gives an empty list.
  const drawn = op!.kind === 'draw' ? op!.shapes.map(({ text, points }) => [text, points[0]!.price]) : []
  expect({ sourceTurnId, drawn }).toEqual({
    sourceTurnId: source.id,
    drawn: answerSections!.keyLevels.map(({ label, price }) => [label, price]),
  })
})
