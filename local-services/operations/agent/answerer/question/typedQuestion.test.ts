/*
 * Asks a running workspace pairs of questions that should come to the same thing, and compares
 * what is told and changed. The first group pits symbols that are typed against names chosen
 * behind "@", the second pits spoken hesitation against a plain sentence. The last test stores an
 * alert and a script through the sync routes, then mentions them by the ids that come back. One
 * workspace and the agent "busy" serve the whole run, so what one test stores is there for those
 * after it.
 */
import { afterAll, expect, test } from 'vitest'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import type { Mention } from '#packages/core/agent/TurnRequest.ts'
import type { AlertSyncResponse } from '#packages/core/wire/alerts.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import type { ScriptSyncResponse } from '#packages/core/wire/scriptSync.ts'
import { openWorkspaces } from '#local-services/operations/agent/requests/workspaces.testing.ts'

const { services, agentOf, askIn } = await openWorkspaces()
const ask = askIn('busy')
afterAll(() => services.close())

/** Whatever is chosen behind "@" bears a name, which need not be the symbol that somebody would type. */
const SHOWN = [
  { symbol: '000001.SZ', name: 'My bank' },
  { symbol: 'BTC/USDT', name: 'Bitcoin' },
  { symbol: 'AAPL', name: 'Apple' },
]
/**
 * The ids have to be the catalogue's own, because typedQuestionOf looks up a mentioned instrument
 * by its id and leaves the name as it stands when none is found. A symbol that the catalogue lacks
 * stops the file here, before a test runs.
 */
const mentions = SHOWN.map(({ symbol, name }): Mention => {
  const { instrumentId: id } = services.operations.catalogue().findBySymbol(symbol)!
  return { kind: 'instrument', id, name }
})

// The digit is an index into SHOWN. A symbol written out, such as 600519.SH, stays typed in both
// versions, so mentioned and typed instruments also meet in one question. In the Chinese row the
// name touches the next word without a space.
test.each([
  'How does {0} stand? What is the P/E of 600519.SH?',
  'How does {0} stand? What is the P/E of {2}?',
  'Compare {2} with {1}',
  'What is the volume of {0}, {1}, {2} and 600519.SH?',
  'Add {0} and 600519.SH to my watchlist',
  'Open {1}',
  'Tell me when {2} falls to 100',
  '{0}走势如何？{2}的市盈率是多少？',
])('"%s" has the same answer with names typed and with names mentioned', async (text) => {
  const fill = (write: (one: (typeof SHOWN)[number]) => string) => {
    return text.replaceAll(/\{(\d)\}/g, (_, index: string) => write(SHOWN[Number(index)]!))
  }
  const typed = await ask(fill(({ symbol }) => symbol))
  const chosen = fill(({ name }) => `@${name}`)
  const turn = await ask(chosen, { mentions: mentions.filter(({ name }) => chosen.includes(`@${name}`)) })
  const told = ({ answer, action }: typeof turn) => ({
    text: answer.interpretation,
    needsClick: action?.requiresConfirmation,
  })
  expect({ ...told(turn), changes: turn.changes }).toEqual({ ...told(typed), changes: typed.changes })
  // A mention already says which instrument is meant, so nothing may be left to ask back. A
  // missing list counts as an empty one.
  expect(turn.targetClarifications ?? []).toEqual([])
})

test.each([
  { spoken: 'Um, is Bitcoin rising?', typed: 'is Bitcoin rising?' },
  { spoken: 'okay so what is uh the trend', typed: 'what is the trend' },
  { spoken: 'Hello, what is the trend?', typed: 'what is the trend?' },
  { spoken: 'hmm add MACD', typed: 'add MACD' },
  { spoken: '嗯，别删呃我的线', typed: '别删我的线' },
  { spoken: 'えーと、ビットコインは上がっていますか', typed: 'ビットコインは上がっていますか' },
  { spoken: '음, 비트코인 지금 어때', typed: '비트코인 지금 어때' },
])('"$spoken" is answered as without hesitation', async ({ spoken, typed }) => {
  // "okay so what is uh the trend" first loses "uh " to HESITATION, then "okay so " to OPENING,
  // which leaves the typed sentence.
  const [one, other] = [await ask(spoken), await ask(typed)]
  expect({ told: one.answer.interpretation, changes: one.changes }).toEqual({
    told: other.answer.interpretation,
    changes: other.changes,
  })
})

test('an alert and a script that are mentioned are the ones that are meant', async () => {
  const { token } = agentOf('busy')
  const alerts = [ruleOf('Stays if red', 'price_above', { price: 3000, threshold: 3000 }, { symbol: '600519.SH' })]
  // The title holds "buy", which BEYOND_FIGURES reads as a wish for advice. Behind "@" it has to
  // count as a name.
  const code = '//@version=5\nindicator("Buy and hold")\nplot(close)'
  const scripts = [{ localId: '1', title: 'Buy and hold', code, kind: 'indicator' }]
  const stored = await services.call<AlertSyncResponse>(OPERATIONS_ROUTES.alertsSync, {
    token,
    body: { alerts, deletedClientIds: [] },
  })
  const { created } = await services.call<ScriptSyncResponse>(OPERATIONS_ROUTES.scriptsSync, {
    token,
    body: { scripts, deletedCloudIds: [] },
  })
  const alert: Mention = {
    kind: 'alert',
    id: stored.data.find(({ name }) => name === 'Stays if red')!.id,
    name: 'Stays if red',
  }
  const changeAlert = async (text: string) => (await ask(text, { mentions: [alert] })).changes
  // The three requests run in this order on one stored alert. The move comes after the delete and
  // must still find it.
  expect({
    pause: await changeAlert('Pause the alert @Stays if red'),
    delete: await changeAlert('删除@Stays if red'),
    move: await changeAlert('Move @Stays if red to 3100'),
  }).toEqual({
    pause: ['alerts pause 600519.SH'],
    delete: ['alerts remove 600519.SH'],
    move: ['alerts move 600519.SH 3100'],
  })
  // "other" isn't among the alerts sent above, yet the response has to list it: the workspace
  // holds it already, on AAPL.
  const low: Mention = { kind: 'alert', id: stored.data.find(({ name }) => name === 'other')!.id, name: 'other' }
  const both = await ask('Pause @Stays if red and @other', { mentions: [alert, low] })
  expect(both.changes).toEqual(['alerts pause 600519.SH', 'alerts pause AAPL'])
  const script: Mention = { kind: 'script', id: created[0]!, name: 'Buy and hold' }
  const { action } = await ask('Add @Buy and hold', { mentions: [script] })
  expect(action?.scriptRun?.title).toBe('Buy and hold')
  const removed = await ask('Remove @Buy and hold', { mentions: [script] })
  expect({ told: removed.answer.interpretation, changes: removed.changes }).toEqual({
    told: 'Scripts are renamed and deleted in the list of the script studio. Open one there to edit or optimize it.',
    changes: [],
  })

  // Both mentions go along with every text, though each text names one. mentionedIn passes over a
  // mention whose "@" name isn't there.
  const tellsOf = async (text: string) => (await ask(text, { mentions: [alert, script] })).answer.interpretation
  expect(await tellsOf('What is @Stays if red?')).toMatch(/^Running alerts: /)
  expect(await tellsOf('Rename @Buy and hold to Turtle')).toMatch(/^Scripts are renamed and deleted/)
  expect(await tellsOf('Explain @Buy and hold')).toMatch(/^No language model is set here/)

  // Another device has deleted these since they were chosen. One has a name that could be an instrument's.
  for (const [verb, name] of [
    ['Backtest', 'Old cross'],
    ['Backtest', 'Turtle'],
    ['Add', 'Turtle'],
    ['Explain', 'Turtle'],
  ]) {
    const turn = await ask(`${verb} @${name}`, { mentions: [{ kind: 'script', id: 'gone', name: name! }] })
    expect({ told: turn.answer.interpretation, changes: turn.changes }).toEqual({
      told: `"${name}" no longer exists.`,
      changes: [],
    })
  }
  for (const verb of ['Pause', 'Delete']) {
    // The comma and "or" within the name must not split the request. The expected answer quotes it
    // whole.
    const turn = await ask(`${verb} @Buy, or replay`, {
      mentions: [{ kind: 'alert', id: 'gone', name: 'Buy, or replay' }],
    })
    expect({ told: turn.answer.interpretation, changes: turn.changes }).toEqual({
      told: `That alert no longer exists: "${verb} @Buy, or replay".`,
      changes: [],
    })
  }

  // One that draws on the chart is on the page's list of indicators.
  const listed = { id: 'script:1', name: 'Buy and hold', panel: 'sub' } as const
  const shown = { id: 'script:1', instanceId: 'script:1', params: {}, panel: 'sub' } as const
  const available = [{ id: 'RSI', name: 'RSI', panel: 'sub' } as const, listed]
  // With no `active` given, the script is on the list but not on the chart.
  const change = async (text: string, ...active: (typeof shown)[]) => {
    return (await ask(text, { mentions: [script], indicators: { available, active } })).changes
  }
  expect(await change('Add @Buy and hold')).toEqual(['add script:1'])
  // Removing works here because the script is passed as active. The same words without that
  // changed nothing above and pointed to the script studio.
  expect(await change('Remove @Buy and hold', shown)).toEqual(['remove script:1'])
})
