import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import '#agent/actions/registerActionKinds.ts'
import { ActionRunner } from '#agent/actions/running/ActionRunner.ts'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { ActionPayload, AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import { sampleContext, sampleRequest, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { TurnAction } from './TurnAction.tsx'

beforeEach(async () => {
  await openWorkspace()
  await speak('en')
})

interface Sample<Payload> {
  type: string
  payload: Payload
  /** What has to be read before the click. */
  names: string[]
  chartTarget?: AgentAction['chartTarget']
  authority?: AgentAction['authority']
}

const { chartId, instrumentId } = sampleContext()
const apple = { instrumentId: 'us.stock.aapl', displaySymbol: 'AAPL', name: 'Apple' }
const others = ['Bosch', 'Cisco', 'Dell'].map((name) => ({ ...apple, instrumentId: name, displaySymbol: name, name }))
const script = { kind: 'strategy', sourceSha256: 'a', target: 'sandbox', mode: 'backtest' } as const

/** One action of each kind. The compiler asks for a row when a kind joins. */
const SAMPLES: { [Field in keyof ActionPayload]-?: Sample<NonNullable<ActionPayload[Field]>> } = {
  chartOps: {
    type: 'chart_ops',
    payload: [{ kind: 'indicator', indicator: { op: 'open', indicatorId: 'RSI', params: { period: 9 } } }],
    chartTarget: { chartId: 'chart-1', instrumentId, interval: '1d' },
    // Once it is done, this is one line about marks.
    authority: { basis: 'answer_annotation', quote: '', reasons: [] },
    names: ['RSI 9', 'chart 2'],
  },
  symbolSwitch: {
    type: 'switch_symbol',
    payload: { chartId: 'chart-1', fromInstrumentId: instrumentId, toInstrumentId: 'us.stock.aapl', ...apple },
    names: ['Apple', 'AAPL', 'chart 2'],
  },
  userDrawingEdit: {
    type: 'user_drawing_edit',
    payload: { chartId, instrumentId, ops: [{ drawingId: 'd', op: 'remove', rev: 'r', type: 'trendLine' }] },
    names: ['Delete', 'Trend line'],
  },
  alertProposal: {
    type: 'create_price_alert',
    payload: {
      ...apple,
      symbol: 'AAPL',
      condition: 'price_above',
      operator: 'crossing_up',
      price: 150,
      frequency: 'once',
      channels: ['email'],
    },
    names: ['Apple', '150', 'Once', 'email'],
  },
  alertChange: {
    type: 'alert_change',
    payload: {
      op: 'delete',
      items: ['Breakout', 'Dip'].map((name) => ({
        alertId: name,
        version: 1,
        name,
        symbol: 'AAPL',
        condition: { type: 'price_above', params: { threshold: 150 } },
      })),
    },
    names: ['Breakout AAPL', 'Dip AAPL', '150'],
  },
  watchlistChange: {
    type: 'watchlist_change',
    payload: { op: 'remove', items: [apple, ...others] },
    names: ['Apple', 'Dell'],
  },
  watchlistGroupChange: {
    type: 'watchlist_group_change',
    payload: { op: 'delete', groupId: 'g', groupName: 'Chips', count: 2 },
    names: ['Chips'],
  },
  watchlistReorder: { type: 'watchlist_reorder', payload: { items: [apple], position: 'first' }, names: ['Apple'] },
  settingsChange: {
    type: 'settings_change',
    payload: { ops: [{ setting: 'default_chart_type', chartType: 'line' }] },
    names: ['Line'],
  },
  notificationChange: {
    type: 'notification_change',
    payload: { op: 'mark_read', items: [{ id: 'n', title: 'New version', createdAt: '2026-01-02' }], count: 1 },
    names: ['New version'],
  },
  supportTicket: {
    type: 'support_ticket',
    payload: { subject: 'No prices', content: 'They stand still.', category: 'general', objectKeys: [] },
    names: ['No prices', 'They stand still.'],
  },
  templateManage: { type: 'template_manage', payload: { op: 'delete', templateName: 'Mine' }, names: ['Mine'] },
  drawingComposition: {
    type: 'drawing_composition',
    payload: { op: 'delete', compositionName: 'Levels', drawingCount: 3 },
    names: ['Levels'],
  },
  reviewChange: {
    type: 'review_change',
    payload: { date: '2026-01-02', ops: [{ op: 'remove_watch', selected: true, instrument: apple }] },
    names: ['Apple', 'Remove from watch list'],
  },
  scriptSave: {
    type: 'script_save',
    payload: { mode: 'create', title: 'Bands', kind: 'indicator', draftTurnId: 't', sourceSha256: 'a' },
    names: ['Bands'],
  },
  scriptRun: { type: 'script_run', payload: { ...script, scriptId: 's', title: 'Bands' }, names: ['Bands'] },
  scriptManage: {
    type: 'script_manage',
    payload: { op: 'delete', items: ['Bands', 'Waves'].map((title) => ({ scriptId: title, title })) },
    names: ['Bands', 'Waves'],
  },
  communityInstall: {
    type: 'community_install',
    payload: { scriptId: 's', title: 'Bands', kind: 'indicator', author: 'Ann' },
    names: ['Bands', 'Ann'],
  },
  pineRun: {
    type: 'pine_run',
    payload: { ...script, draftTurnId: 't', draftId: 'd', title: 'Bands' },
    names: ['Bands'],
  },
}

function proposing(...samples: [string, Sample<unknown>][]): Turn {
  const turn = sampleTurn(sampleRequest({ context: sampleContext() }), { status: 'pending_action' })
  const actions = samples.map(([field, { type, payload, chartTarget, authority }], index): AgentAction => ({
    type,
    id: `${turn.id}:${index + 1}`,
    state: 'pending',
    contextHash: turn.contextHash,
    requiresConfirmation: true,
    ...(chartTarget && { chartTarget }),
    ...(authority && { authority }),
    [field]: payload,
  }))
  return { ...turn, action: actions[0]!, ...(actions.length > 1 && { actions }) }
}

async function show(turn: Turn) {
  const running: ActionRunning = {
    runner: new ActionRunner({ turns: () => [turn], settle: vi.fn() }),
    disabled: false,
    syncing: new Map(),
  }
  const screen = await render(
    <ActionRunnerContext value={running}>
      <TurnAction turn={turn} />
    </ActionRunnerContext>,
  )
  const text = page.getByRole('region').element().textContent
  await screen.unmount()
  return text
}

test.each(Object.entries(SAMPLES))('a waiting %s names its object, alone and in a plan', async (field, sample) => {
  const missingIn = (text: string) => sample.names.filter((name) => !text.includes(name))
  const alone = await show(proposing([field, sample]))
  const planned = await show(proposing([field, sample], ['settingsChange', SAMPLES.settingsChange]))
  expect({ alone: missingIn(alone), planned: missingIn(planned) }).toEqual({ alone: [], planned: [] })
})

test('a waiting change of settings names each of them', async () => {
  const payload: ActionPayload['chartOps'] = [
    { kind: 'display', op: 'set_chart_params', chartParams: { renkoBrickSizeMode: 'fixed', renkoFixedBrickSize: 10 } },
    { kind: 'display', op: 'set_display', display: { showGrid: false } },
  ]
  const text = await show(proposing(['chartOps', { type: 'chart_ops', payload, names: [] }]))
  expect(text).toContain('Size by Fixed, Brick size 10')
  expect(text).toContain('Grid lines: off')
})
