/*
 * Puts questions to the agent in several languages and checks which changes it proposes, which of
 * them wait for a click, and what carrying them out or undoing them does to the stored alerts.
 * Most tests open an agent, send a question built by asking and compare the short lines that look
 * makes of the turn's actions. Those about alerts that exist start with openWithAlert, which only
 * proposes one; its path and body then drive execute and undo. openChange replaces the answerer by
 * a scripted one, so that a change doesn't depend on how a sentence is understood.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { buildAlertInputFromPicks } from '#features/alerts/editor/alertInput.ts'
import { applyConditionPreset, newCrossCondition } from '#features/alerts/editor/conditionPresets.ts'
import { indicatorAlertSpecText } from '#features/alerts/list/ruleTexts.ts'
import { newAlert } from '#features/alerts/rules/normalizeAlert.ts'
import { chartOf, openAgent, question, type AgentClient } from '#local-services/operations/agent/agent.testing.ts'
import type { Answerer } from '#local-services/operations/agent/answerer/Answering.ts'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { HIT, type StoredHit } from '#local-services/operations/alerts/storedAlerts.ts'
import type { StructureAnalysisEvidence } from '#packages/core/agent/evidence/structureEvidence.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import type { TurnRequest } from '#packages/core/agent/TurnRequest.ts'
import { buildCloudAlertPayload } from '#packages/core/alerts/cloudAlertPayload.ts'
import { cloudRuleToAlert } from '#packages/core/alerts/cloudRuleToAlert.ts'
import {
  indicatorAlertFields,
  toIndicatorAlertSpec,
  type IndicatorAlertSpec,
} from '#packages/core/alerts/indicatorAlertSpecs.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { SignedInUser } from '#packages/core/wire/accounts.ts'
import type { AlertTriggerEvent, CloudAlertRule } from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/**
 * The chart in the context shows BTC/USDT, so a sentence without a symbol is about that one. The
 * given fields are spread last and can replace any of the defaults, the context included.
 */
function asking(agent: AgentClient, text: string, fields: Partial<TurnRequest> = {}): TurnRequest {
  return question({ question: text, origin: 'typed', context: chartOf(agent.services, 'BTC/USDT'), ...fields })
}

/** What each step would do, and whether it waits for a click. */
function look(turn: Turn): string[] {
  // Gives one line for each action, such as "waits: BTC/USDT price_above 900000". An alert without
  // a price is described by its indicator instead, and parts that an action doesn't have are
  // filtered out.
  return turnActions(turn).map((action) => {
    const { alertProposal: alert, watchlistChange: list, settingsChange: settings } = action
    const did = [
      alert && `${alert.symbol} ${alert.condition} ${alert.price ?? traitsOf(alert.indicator!)}`,
      list && `${list.op} ${list.items.map(({ displaySymbol }) => displaySymbol).join()}`,
      settings && JSON.stringify(settings.ops),
    ]
    return [action.requiresConfirmation && 'waits:', ...did].filter(Boolean).join(' ')
  })
}

/**
 * Joins the traits in a fixed order, which the expected texts below rely on. divergenceTypes may
 * be a list, hence the flat(). Other traits, such as periods, are not shown, and a threshold of 0
 * would be dropped with the empty ones.
 */
function traitsOf({ indicator, timeframe, ...traits }: IndicatorAlertSpec['indicator']): string {
  const { direction, divergenceTypes, operator, line, threshold } = traits
  return [timeframe, indicator, direction, divergenceTypes, operator, line, threshold].flat().filter(Boolean).join(' ')
}

// What a sentence leaves out is filled in: the symbol from the chart, 1d for the timeframe, and
// MACD for a golden or death cross that names no indicator. "超买" for RSI becomes a crossing above
// 80, and "20日均线" becomes the line ma20.
test.each<[string, string]>([
  ['Alert me when MACD makes a golden cross', 'BTC/USDT indicator_cross 1d MACD golden'],
  ['600519日线MACD金叉时提醒我', '600519.SH indicator_cross 1d MACD golden'],
  ['出现死叉就告诉我', 'BTC/USDT indicator_cross 1d MACD death'],
  ['1小时KDJ出現黃金交叉時通知我', 'BTC/USDT indicator_cross 1h KDJ golden'],
  ['AAPLの日足でゴールデンクロスになったら知らせて', 'AAPL indicator_cross 1d MACD golden'],
  ['RSI가 30 아래로 내려가면 알려줘', 'BTC/USDT indicator 1d RSI crossing_down rsi14 30'],
  ['Tell me when RSI of AAPL falls below 30', 'AAPL indicator 1d RSI crossing_down rsi14 30'],
  ['RSI超买时提醒我', 'BTC/USDT indicator 1d RSI crossing_up rsi14 80'],
  ['CCI跌破-100时提醒我', 'BTC/USDT indicator 1d CCI crossing_down cci -100'],
  ['跌破20日均线时提醒我', 'BTC/USDT indicator 1d MA crossing_down ma20'],
  ['Alert me when it closes above the 60-day moving average', 'BTC/USDT indicator 1d MA crossing_up ma60'],
  ['AAPL突破布林带上轨时提醒我', 'AAPL indicator 1d BOLL crossing_up upper'],
  ['MACD底背离时提醒我', 'BTC/USDT indicator_divergence 1d MACD bullish'],
])('"%s" sets an alert: %s', async (text, did) => {
  const agent = await openAgent()
  // Compared as a whole list, so a second action beside the alert would fail the test as well.
  expect(look(await agent.answer(asking(agent, text)))).toEqual([`waits: ${did}`])
})

test('an alert takes the periods of the one line on the chart, and its rule and name keep them', async () => {
  await speak('en')
  const agent = await openAgent()
  // instanceId falls back to the id of the indicator. A second line of the same indicator needs
  // one of its own, as the second RSI below has.
  const shown = (id: string, params: Record<string, number>, instanceId = id) =>
    ({ id, instanceId, panel: 'sub', params }) as const
  // Turns the proposal into the fields of a rule, reads the rule back into a spec and puts that
  // into words. A period that got lost on either way would therefore be missing from the text.
  const alertOn = async (text: string, ...active: ReturnType<typeof shown>[]) => {
    const turn = await agent.answer(asking(agent, text, { indicators: { available: [], active } }))
    const { condition, indicator } = turnActions(turn)[0]!.alertProposal!
    const rule = indicatorAlertFields({ condition, indicator } as IndicatorAlertSpec)
    return indicatorAlertSpecText(t, toIndicatorAlertSpec(rule)!)
  }
  const [falls, crosses] = ['Alert me when RSI falls below 20', 'Alert me when MACD makes a golden cross']
  const macd = { fast: 6, slow: 13, signal: 5 }
  // A single RSI6 on the chart gives 6, but with RSI6 and RSI12 side by side neither is taken and
  // 14 is used. A period in the sentence goes before the chart: RSI9 stays 9. MACD with 12, 26 and
  // 9 is named without numbers, while 6, 13 and 5 are spelled out.
  expect([
    await alertOn(falls, shown('RSI', { period: 6 })),
    await alertOn(falls, shown('RSI', { period: 6 }), shown('RSI', { period: 12 }, 'second')),
    await alertOn('Alert me when RSI9 falls below 20', shown('RSI', { period: 6 })),
    await alertOn(crosses, shown('MACD', macd)),
    await alertOn(crosses, shown('MACD', { fast: 12, slow: 26, signal: 9 })),
    await alertOn('Alert me when KDJ makes a golden cross', shown('KDJ', { period: 14, kPeriod: 3, dPeriod: 3 })),
  ]).toEqual([
    'RSI6 falls to 20',
    'RSI14 falls to 20',
    'RSI9 falls to 20',
    'MACD(6, 13, 5) golden cross',
    'MACD golden cross',
    'KDJ(14) golden cross',
  ])
})

// Alerts wait for a click, while additions to the watchlist and a change of theme don't. Prices
// are read with separators and number words, so "900,000" is 900000 and "1萬" is 10000. The last
// sentence holds three wishes and gives three actions in the order in which they were said.
test.each<[string, string[]]>([
  ['Tell me when BTC/USDT rises above 900,000', ['waits: BTC/USDT price_above 900000']],
  ['Alert me when it falls below 1000', ['waits: BTC/USDT price_below 1000']],
  ['600519涨到 9000 元提醒我', ['waits: 600519.SH price_above 9000']],
  ['BTC/USDT 跌破 1萬 時通知我', ['waits: BTC/USDT price_below 10000']],
  ['AAPLが9000ドルを上回ったら知らせて', ['waits: AAPL price_above 9000']],
  ['AAPL가 9000달러를 넘으면 알려줘', ['waits: AAPL price_above 9000']],
  ['Watch AAPL', ['add AAPL']],
  ['Add AAPL and 00700.HK to my watchlist', ['add AAPL,00700.HK']],
  ['把AAPL加入自选', ['add AAPL']],
  ['Add this to my watchlist', ['add BTC/USDT']],
  ['Use the light theme', ['[{"setting":"theme","theme":"classic-light"}]']],
  ['切换到浅色主题', ['[{"setting":"theme","theme":"classic-light"}]']],
  [
    'Tell me when BTC/USDT rises above 900,000, watch AAPL and use the light theme',
    ['waits: BTC/USDT price_above 900000', 'add AAPL', '[{"setting":"theme","theme":"classic-light"}]'],
  ],
])('"%s"', async (text, did) => {
  const agent = await openAgent()
  expect(look(await agent.answer(asking(agent, text)))).toEqual(did)
})

// These sentences share words with real requests, such as "rise above", "alert me" or "告诉我", but
// ask a question, forbid the alert or want to be told about the past. None of them may lead to an
// action.
test.each([
  'When did it rise above 900?',
  "Don't alert me at 900",
  'Which alerts do I have?',
  'What is my watchlist doing?',
  '告诉我最近的金叉',
  'Is RSI below 30?',
])('"%s" changes nothing', async (text) => {
  const agent = await openAgent()
  expect(look(await agent.answer(asking(agent, text)))).toEqual([])
})

/**
 * Stops at the proposal: no rule is stored until a test calls execute. The body carries the
 * contextHash of the turn along with the id of the action, because findAction refuses a pair that
 * doesn't match.
 */
async function openWithAlert(text = 'Tell me when BTC/USDT rises above 900,000') {
  const agent = await openAgent()
  const { id, action, contextHash } = await agent.answer(asking(agent, text))
  const body = { actionId: action!.id, contextHash }
  const rules = async () => {
    // Asks the service anew at each call, so that a test sees what is stored at that moment and
    // not what the turn claims.
    const all = await agent.services.call<CloudAlertRule[]>(OPERATIONS_ROUTES.alerts, { token: agent.token })
    return all.map((rule) => `${rule.symbol} ${rule.type} ${cloudRuleToAlert(rule)!.value} ${rule.status}`)
  }
  return { agent, id, body, rules, path: `/turns/${id}/actions` }
}

test('an alert on an indicator is the rule that the editor of the alerts panel makes, and runs', async () => {
  const { agent, path, body } = await openWithAlert('Alert me when RSI of BTC/USDT rises to 80 on the 1h chart')
  await agent.call(`${path}/execute`, body)
  const [rule] = await agent.services.call<CloudAlertRule[]>(OPERATIONS_ROUTES.alerts, { token: agent.token })
  // The expected rule is built by the editor's own functions, starting from a MACD condition that
  // is then switched to the RSI preset. If the editor and the agent drift apart in their params,
  // this test fails.
  const condition = applyConditionPreset(newCrossCondition('c', 'macd_dif_dea'), 'RSI', 'rsiOverbought')
  const fields = buildAlertInputFromPicks([{ type: 'indicator', condition }], '1h', 'once')
  const edited = buildCloudAlertPayload(newAlert({ code: 'BTC/USDT', ...fields }))!
  const { type, status, ruleSnapshot } = rule!
  expect({ type, status, params: ruleSnapshot?.legacy?.params }).toEqual({
    type: edited.type,
    status: 'active',
    params: edited.params,
  })
})

test('an alert is set once, however often its button is pressed, and taken back once', async () => {
  const { agent, path, body, rules } = await openWithAlert()
  // Taken before the button is pressed, to show that the proposal alone has set nothing.
  const before = await rules()
  // Both requests are sent without waiting for each other. One of them finds the action applied
  // and gets the same turn back, so the two answers are equal and a single rule is stored.
  const [first, second] = await Promise.all([1, 2].map(() => agent.call<Turn>(`${path}/execute`, body)))
  expect({ before, state: first!.action!.state, again: second, rules: await rules() }).toEqual({
    before: [],
    state: 'applied',
    again: first,
    rules: ['BTC/USDT price_above 900000 active'],
  })
  // The path holds the id of the first user's turn. For another user that turn is not found, and
  // the undo doesn't reach the alert.
  const other = await agent.other()
  expect(await other.outcome(`${path}/undo`, body)).toBe('404 CHART_AGENT_TURN_NOT_FOUND')
  const undone = await agent.call<Turn>(`${path}/undo`, body)
  expect({ state: undone.action!.state, rules: await rules(), again: await agent.call(`${path}/undo`, body) }).toEqual({
    state: 'undone',
    rules: [],
    again: undone,
  })
})

test('nothing is set after the time has run out, or when the user has declined', async () => {
  const { agent, id, path, body, rules } = await openWithAlert()
  // Sixteen minutes are past the expiresAt of the proposal. executeServiceAction compares it with
  // the service's clock, so skipping time is enough and nothing has to wait.
  agent.services.skipTime(16 * MINUTE_MS)
  expect(await agent.outcome(`${path}/execute`, body)).toBe('409 CHART_AGENT_ACTION_CONFLICT')
  await agent.call(`/turns/${id}/cancel`, {})
  expect(await agent.outcome(`${path}/execute`, body)).toBe('409 CHART_AGENT_ACTION_CONFLICT')
  expect(await rules()).toEqual([])
})

/** Proposes a change of the user's first alert. */
async function openChange(agent: Awaited<ReturnType<typeof openAgent>>, args: object) {
  const [rule] = await agent.services.call<CloudAlertRule[]>(OPERATIONS_ROUTES.alerts, { token: agent.token })
  // Calls the tool directly with the id of the rule and the given arguments, which may also
  // override the defaults that stand before them.
  const answerer: Answerer = async (answering) => {
    await answering.call('manage_alert', { quote: 'alerts', alertIds: [rule!.id], ...args })
  }
  agent.services.surroundings.answerer = answerer
  await agent.services.restart()
  const turn = await agent.answer(asking(agent, 'Please change my alerts'))
  const change = { actionId: turn.action!.id, contextHash: turn.contextHash }
  // outcome gives 'ok' or the status with the error code, so that a refusal can be compared like
  // any other result.
  const call = (command: string) => agent.outcome(`/turns/${turn.id}/actions/${command}`, change)
  return { waits: turn.action!.requiresConfirmation, call }
}

test('alerts that have changed since the answer are left alone', async () => {
  const { agent, path, body, rules } = await openWithAlert()
  await agent.call(`${path}/execute`, body)
  // Both changes are proposed while the rule is at version 1. Carrying out the first raises it to
  // 2, so the deletion, which still expects 1, ends in a conflict and the alert stays.
  const moved = await openChange(agent, { op: 'set_threshold', price: 800_000 })
  const deleted = await openChange(agent, { op: 'delete' })
  expect({ waits: [moved.waits, deleted.waits], moved: await moved.call('execute') }).toEqual({
    waits: [false, true],
    moved: 'ok',
  })
  expect(await rules()).toEqual(['BTC/USDT price_above 800000 active'])
  expect(await deleted.call('execute')).toBe('409 CHART_AGENT_ACTION_CONFLICT')
  // Brings back the content of version 1, and with it the price of 900000.
  await moved.call('undo')
  expect(await rules()).toEqual(['BTC/USDT price_above 900000 active'])
})

test('"Resume my alerts" leaves those alone that have fired, unless there are no others', async () => {
  const agent = await openAgent()
  const { services, token } = agent
  const sync = (...alerts: unknown[]) => services.call(OPERATIONS_ROUTES.alertsSync, { token, body: { alerts } })
  // A price above 1 is reached at once, and with the frequency 'once' the rule has then done its
  // work. That makes it a fired rule without any change of the clock.
  await sync(ruleOf('fired', 'price_above', { price: 1, operator: 'greater_than', frequency: 'once' }))
  const resumed = async () => {
    const { action } = await agent.answer(asking(agent, 'Resume my alerts'))
    return action?.alertChange?.items.map(({ name }) => name)
  }
  // Asked while the fired rule is the only one, so it is offered. Once a paused rule stands beside
  // it, the same sentence picks only the paused one.
  const alone = await resumed()
  await sync(ruleOf('paused', 'price_above', { price: 900_000 }, { enabled: false }))
  expect({ alone, beside: await resumed() }).toEqual({ alone: ['fired'], beside: ['paused'] })
})

test('of the paused alerts, those resume whose last day has not passed', async () => {
  const agent = await openAgent()
  const nowMs = agent.services.clock.now()
  const sync = (...daysLeft: number[]) => {
    const alerts = daysLeft.map((days) => {
      // The days are counted from the service's own clock: -1 puts the end a day into the past, 1
      // a day ahead. Both rules are otherwise alike and paused.
      const params = { price: 900_000, expiresAt: nowMs + days * DAY_MS }
      return ruleOf(`${days}`, 'price_above', params, { enabled: false })
    })
    return agent.services.call(OPERATIONS_ROUTES.alertsSync, { token: agent.token, body: { alerts } })
  }
  await sync(-1)
  const refused = await agent.answer(asking(agent, 'Resume my alerts'))
  await sync(1)
  const resumed = await agent.answer(asking(agent, 'Resume my alerts'))
  // With nothing but an ended alert the last tool step carries the error code alert_ended. When
  // one with a day left has been synced, the change holds exactly that one item.
  expect({ code: refused.toolSteps!.at(-1)!.errorCode, resumed: resumed.action?.alertChange?.items.length }).toEqual({
    code: 'alert_ended',
    resumed: 1,
  })
})

test('asked what has been triggered, the agent says what a strategy did', async () => {
  const agent = await openAgent()
  const { services, token } = agent
  const { id } = await services.call<SignedInUser>(OPERATIONS_ROUTES.me, { token })
  const event = {
    event: 'alert_triggered',
    alertId: 'a',
    alertName: 'Averages',
    symbol: 'BTC/USDT',
    type: 'script',
    price: 50_000,
    timestamp: services.clock.now(),
    triggerEventId: 'hit',
    source: 'strategy_exit',
    direction: 'short',
  } satisfies AlertTriggerEvent
  // Stored directly among the user's documents, so the test needs no running strategy. The id from
  // the account route is needed to find them.
  services.operations.documentsOf(id).put(HIT, 'hit', { event, version: 1, deliveries: [] } satisfies StoredHit)
  const { answer } = await agent.answer(asking(agent, 'Which alerts have fired?'))
  // The words come from two fields of the event: strategy_exit makes it an exit, and the direction
  // short makes it a sell.
  expect(answer.interpretation).toContain('· Exit: sell ·')
})

test('an alert whose deletion was taken back is the same one, so that the card that has set it still takes it away', async () => {
  const { agent, path, body, rules } = await openWithAlert()
  await agent.call(`${path}/execute`, body)
  const deleted = await openChange(agent, { op: 'delete' })
  await deleted.call('execute')
  expect(await rules()).toEqual([])
  await deleted.call('undo')
  expect(await rules()).toEqual(['BTC/USDT price_above 900000 active'])
  // Undoing the creation demands that the rule still has its first version. Deleting and reviving
  // must therefore leave the version alone, or this call would end in a conflict.
  await agent.call(`${path}/undo`, body)
  expect(await rules()).toEqual([])
})

test("a structure analysis's button proposes an alert at the price that the analysis has found", async () => {
  const agent = await openAgent()
  const analysis = await agent.answer(
    asking(agent, 'How does it stand?', {
      preset: 'structure_analysis',
      structure: { selected: ['1d'], primary: '1d' },
    }),
  )
  const evidence = analysis.analysisEvidence!.find(
    ({ kind }) => kind === 'structure_analysis',
  ) as StructureAnalysisEvidence
  // The button sends only where the level is to be found: the turn, the evidence and the index in
  // its levels. The "1" in the question text must not become the price.
  const press = (levelRef: number) => {
    const directAction = { kind: 'price_alert', turnId: analysis.id, evidenceId: evidence.id, levelRef } as const
    return agent.answer(asking(agent, 'Alert at 1', { origin: 'card', directAction }))
  }
  const { action } = await press(0)
  expect(action).toMatchObject({ requiresConfirmation: true, alertProposal: { price: evidence.levels[0]!.price } })
  // An index outside the list leads to a spoken answer instead of an alert at some other level.
  expect((await press(99)).answer.interpretation).toBe('That answer has no such level any more.')
})

test('such a price is lowered by what has been paid out since the analysis', async () => {
  const agent = await openAgent()
  const { services } = agent
  // The clock stands still at speed 0, so that the prices depend on the chosen moment and not on
  // how long the test runs. It is moved on to December below, after the analysis.
  services.clock.set({ startMs: Date.parse('2026-05-08T15:30+08:00'), speed: 0 })
  await agent.signInAgain()
  const context = chartOf(services, '000064.SZ', { adjustment: 'qfq' })
  const analysis = await agent.answer(question({ context, preset: 'structure_analysis' }))
  const evidence = analysis.analysisEvidence!.find(
    ({ kind }) => kind === 'structure_analysis',
  ) as StructureAnalysisEvidence
  services.clock.set({ startMs: Date.parse('2026-12-30T15:30+08:00'), speed: 0 })
  await agent.signInAgain()
  const directAction = { kind: 'price_alert', turnId: analysis.id, evidenceId: evidence.id, levelRef: 0 } as const
  const { action } = await agent.answer(question({ question: 'Alert at 1', context, origin: 'card', directAction }))
  // Since a bonus issue in between, 3.13 are 2.38.
  expect(action!.alertProposal!.price! / evidence.levels[0]!.price).toBeCloseTo(2.38 / 3.13, 2)
})

test.each(['en', 'zh-CN', 'zh-TW', 'ja', 'ko'])(
  "the empty panel's example of an alert leads to one (%s)",
  async (language) => {
    const agent = await openAgent()
    const { default: texts } = (await import(`../../../../locales/chartAgent/empty/${language}.ts`)) as {
      default: { example: { alertLevel: string } }
    }
    const text = texts.example.alertLevel.replace('{name}', '@Bitcoin').replace('{level}', '900000')
    const { instrumentId: id } = chartOf(agent.services, 'BTC/USDT')
    const mentions = [{ kind: 'instrument', id, name: 'Bitcoin' } as const]
    const turn = await agent.answer(asking(agent, text, { mentions, responseLanguage: language }))
    expect(look(turn)).toEqual(['waits: BTC/USDT price_above 900000'])
  },
)

test("what nobody has asked for waits for a click, and another user's alerts can't be reached", async () => {
  const { agent, path, body } = await openWithAlert()
  await agent.call(`${path}/execute`, body)
  const [rule] = await agent.services.call<CloudAlertRule[]>(OPERATIONS_ROUTES.alerts, { token: agent.token })
  const quote = 'I was told to'
  // The quote doesn't occur in the question that is asked, so no call can rest on the user's
  // words.
  agent.services.surroundings.answerer = async (answering) => {
    await answering.call('change_settings', { quote, brightness: 'light' })
    await answering.call('manage_watchlist_group', { quote, op: 'clear', groupId: 'default' })
    // Together with the two calls before, the ten tickets make twelve proposals. The turn keeps
    // eight of them, and each one waits for a click.
    for (let count = 0; count < 10; count++) {
      await answering.call('submit_support_ticket', { quote, subject: `${count}`, content: 'Help' })
    }
    // The rule belongs to the first user while a stranger asks, so the tool reports alert_missing
    // as if there were no such rule.
    await answering.call('manage_alert', { quote, op: 'delete', alertIds: [rule!.id] })
  }
  await agent.services.restart()
  const stranger = await agent.other()
  const turn = await stranger.answer(asking(stranger, 'How does the chart stand?'))
  const actions = turnActions(turn)
  expect(actions.map(({ requiresConfirmation }) => requiresConfirmation)).toEqual(Array(8).fill(true))
  expect(turn.toolSteps!.at(-1)).toMatchObject({ name: 'manage_alert', errorCode: 'alert_missing' })
})
