/*
 * Renders the card of a turn's actions in a browser and compares its words with literal English
 * ones. `SAMPLES` holds a payload and its expected card per kind, `proposing` turns samples into a
 * pending turn, and `open` renders that with a runner whose `settle` is a mock. Tests that only
 * read go through `show`, which takes the texts and unmounts, while those that click or type use
 * `open` and leave the card mounted. Later tests lay a changed payload or outcome over a sample,
 * so an edit to a sample reaches their expectations too.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { page } from 'vitest/browser'
import '#agent/actions/registerActionKinds.ts'
import { ActionRunner } from '#agent/actions/running/ActionRunner.ts'
import { ActionRunnerContext, type ActionRunning } from '#agent/actions/running/ActionRunnerContext.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import type { ActionPayload, AgentAction } from '#packages/core/agent/actions/AgentAction.ts'
import type { AlertChange } from '#packages/core/agent/actions/memberActions.ts'
import type { AgentShape, ChartOp } from '#packages/core/agent/actions/ChartOp.ts'
import type { ReviewOp } from '#packages/core/agent/actions/ReviewChange.ts'
import { sampleContext, sampleRequest, sampleTurn } from '#packages/core/agent/samples.testing.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { openWorkspace } from '#state/workspace/workspace.testing.ts'
import { TurnAction } from './TurnAction.tsx'

beforeEach(async () => {
  await openWorkspace()
  await speak('en')
})

/**
 * A sample's key in `SAMPLES` is the field of the action that takes the payload. `card` leaves out
 * two lines, which the first test adds: `Waiting` after the title and `Cancel` at the end. Thus
 * `Settings`, `Chart type: Line`, `Change` is compared as `Settings`, `Waiting`, `Chart type:
 * Line`, `Change`, `Cancel`.
 */
interface Sample<Payload> {
  type: string
  payload: Payload
  /** What the card says, from its title to the word on its button. */
  card: string[]
  /** What has to be read before the click in a plan, too. */
  names: string[]
  /**
   * Set by the `chartOps` sample alone, as is `authority`. For the others `proposing` leaves the
   * key out instead of setting it to undefined.
   */
  chartTarget?: AgentAction['chartTarget']
  authority?: AgentAction['authority']
}

const { chartId, instrumentId } = sampleContext()
const apple = { instrumentId: 'us.stock.aapl', displaySymbol: 'AAPL', name: 'Apple' }
/**
 * One string serves as id, symbol and name, which is why these rows read `Bosch Bosch` where the
 * first reads `Apple AAPL`.
 */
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
    card: ['Chart', 'Add RSI 9 · chart 2', 'Nothing has changed yet.', 'Apply'],
    names: ['RSI 9', 'chart 2'],
  },
  symbolSwitch: {
    type: 'switch_symbol',
    payload: { chartId: 'chart-1', fromInstrumentId: instrumentId, toInstrumentId: 'us.stock.aapl', ...apple },
    card: ['Instrument', 'Apple (AAPL) · chart 2', 'Open Apple'],
    names: ['Apple', 'AAPL', 'chart 2'],
  },
  userDrawingEdit: {
    type: 'user_drawing_edit',
    payload: { chartId, instrumentId, ops: [{ drawingId: 'd', op: 'remove', rev: 'r', type: 'trendLine' }] },
    card: ['Your drawings', 'Delete: Trend line', "The chart's own undo brings them back.", 'Delete'],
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
    card: ['New alert', 'Alert on Apple AAPL: Price rises to 150', 'Once · told by this app, email', 'Set alert'],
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
    card: [
      'Alerts',
      'Delete 2 alerts',
      'Breakout AAPLPrice rises to 150',
      'Dip AAPLPrice rises to 150',
      'They stop at once. An undo sets them again.',
      'Delete',
    ],
    names: ['Breakout AAPL', 'Dip AAPL', '150'],
  },
  watchlistChange: {
    type: 'watchlist_change',
    payload: { op: 'remove', items: [apple, ...others] },
    card: [
      'Watchlist',
      'Remove 4 instruments from the watchlist',
      'Apple AAPL',
      'Bosch Bosch',
      'Cisco Cisco',
      'Dell Dell',
      'Remove',
    ],
    names: ['Apple', 'Dell'],
  },
  watchlistGroupChange: {
    type: 'watchlist_group_change',
    payload: { op: 'delete', groupId: 'g', groupName: 'Chips', count: 2 },
    card: ['Watchlist group', 'Delete the group Chips', 'Its 2 instruments stay in the watchlist.', 'Delete group'],
    names: ['Chips'],
  },
  watchlistReorder: {
    type: 'watchlist_reorder',
    payload: { items: [apple], position: 'first' },
    card: ['Watchlist order', 'Move Apple to the top of its market in the watchlist', 'Move'],
    names: ['Apple'],
  },
  settingsChange: {
    type: 'settings_change',
    payload: { ops: [{ setting: 'default_chart_type', chartType: 'line' }] },
    card: ['Settings', 'Chart type: Line', 'Change'],
    names: ['Line'],
  },
  notificationChange: {
    type: 'notification_change',
    payload: { op: 'mark_read', items: [{ id: 'n', title: 'New version', createdAt: '2026-01-02' }], count: 1 },
    card: ['Notifications', 'Mark notifications as read: 1', 'New version01-02 08:00', 'Mark as read'],
    names: ['New version'],
  },
  supportTicket: {
    type: 'support_ticket',
    payload: { subject: 'No prices', content: 'They stand still.', category: 'general', objectKeys: [] },
    card: ['Support ticket', 'General · No prices', 'They stand still.', 'Once sent, it cannot be taken back.', 'Send'],
    names: ['No prices', 'They stand still.'],
  },
  templateManage: {
    type: 'template_manage',
    payload: { op: 'delete', templateName: 'Mine' },
    card: ['Indicator template', 'Delete the template Mine', 'The indicators on your charts stay.', 'Delete'],
    names: ['Mine'],
  },
  drawingComposition: {
    type: 'drawing_composition',
    payload: { op: 'delete', compositionName: 'Levels', drawingCount: 3 },
    card: ['Drawing set', 'Delete the set Levels and its drawings: 3', 'The drawings on your charts stay.', 'Delete'],
    names: ['Levels'],
  },
  reviewChange: {
    type: 'review_change',
    payload: { date: '2026-01-02', ops: [{ op: 'remove_watch', selected: true, instrument: apple }] },
    card: ['Review change', 'Review of 2026-01-02 · 1 change', 'Remove from watch list Apple AAPL', 'Write 1 row'],
    names: ['Apple', 'Remove from watch list'],
  },
  scriptSave: {
    type: 'script_save',
    payload: { mode: 'create', title: 'Bands', kind: 'indicator', draftTurnId: 't', sourceSha256: 'a' },
    card: ['Saved script', 'Save "Bands" as a new script', 'Save'],
    names: ['Bands'],
  },
  scriptRun: {
    type: 'script_run',
    payload: { ...script, scriptId: 's', title: 'Bands' },
    card: ['Backtest', 'Backtest "Bands"', 'Run'],
    names: ['Bands'],
  },
  scriptManage: {
    type: 'script_manage',
    payload: { op: 'delete', items: ['Bands', 'Waves'].map((title) => ({ scriptId: title, title })) },
    card: ['Your scripts', 'Delete scripts: 2', 'Bands', 'Waves', 'Deleted scripts cannot be brought back.', 'Delete'],
    names: ['Bands', 'Waves'],
  },
  communityInstall: {
    type: 'community_install',
    payload: { scriptId: 's', title: 'Bands', kind: 'indicator', author: 'Ann' },
    card: [
      'Community script',
      'Install the indicator "Bands"',
      'Author: Ann',
      'Another user has written it. It joins your library and does not run by itself.',
      'Install',
    ],
    names: ['Bands', 'Ann'],
  },
  pineRun: {
    type: 'pine_run',
    payload: { ...script, draftTurnId: 't', draftId: 'd', title: 'Bands' },
    card: ['Backtest', 'Backtest "Bands"', "It runs on the chart's bars and changes nothing there.", 'Backtest'],
    names: ['Bands'],
  },
}

/**
 * Takes the samples in the order of the plan's steps. The ids count from 1 behind the turn's id,
 * so a turn `t` with two samples has the actions `t:1` and `t:2`. At least one sample is needed,
 * because the first action is also the turn's `action`.
 */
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
  // A lone sample leaves `actions` out, so the turn is a single action and not a plan. With two or
  // more, the list holds all of them, the first included.
  return { ...turn, action: actions[0]!, ...(actions.length > 1 && { actions }) }
}

function open(turn: Turn) {
  const running: ActionRunning = {
    runner: new ActionRunner({ turns: () => [turn], settle: vi.fn() }),
    disabled: false,
    syncing: new Map(),
  }
  return render(
    <ActionRunnerContext value={running}>
      <TurnAction turn={turn} />
    </ActionRunnerContext>,
  )
}

/** What the eye reads, line by line. */
const linesOf = (element: Element) => (element as HTMLElement).innerText.split('\n').filter((line) => line.trim())

/**
 * Unmounts before it returns, because `element()` asks for exactly one match and a card left from
 * an earlier call would be a second region. What it returns are plain strings, read while the card
 * is still in the page.
 */
async function show(turn: Turn) {
  const screen = await open(turn)
  const card = page.getByRole('region').element()
  const textsOf = (selector: string) => [...card.querySelectorAll(selector)].map(({ textContent }) => textContent)
  // `lines` follows the layout and leaves out blank lines, while the other three are the raw text
  // of the nodes, with nothing added between neighbouring parts. The confirming button comes
  // before `Cancel`, so it is the first. Without buttons the value is undefined.
  const shown = {
    lines: linesOf(card),
    text: card.textContent,
    rows: textsOf('li'),
    button: textsOf('.action-card__buttons button')[0],
  }
  await screen.unmount()
  return shown
}

test.each(Object.entries(SAMPLES))('a waiting %s says what it will do, alone and in a plan', async (field, sample) => {
  const [title, ...rest] = sample.card
  const alone = await show(proposing([field, sample]))
  expect(alone.lines).toEqual([title, 'Waiting', ...rest, 'Cancel'])
  // The plan's second step is the settings sample, so for `settingsChange` itself the same payload
  // comes twice, under different ids. Filtering for the names that are absent makes a failure list
  // exactly those.
  const planned = await show(proposing([field, sample], ['settingsChange', SAMPLES.settingsChange]))
  expect(sample.names.filter((name) => !planned.text.includes(name))).toEqual([])
})

// Five operations give five rows, compared before and after the user's input. The first holding
// lacks a cost and has an unverified quantity, and the fourth row has three candidates to pick
// from. The other rows have to stay as they are.
test('a change of the review tells what was read from where, and what is missing until it is typed', async () => {
  const held = { op: 'add_holding', selected: true, editable: true, instrument: apple } as const
  const ops: ReviewOp[] = [
    { ...held, quantity: 10, numbers: { quantity: 'unverified' }, source: 'image' },
    { ...held, quantity: 20, avgCost: 100, recordedTrades: 3, holdingId: 'h', accountName: 'Broker' },
    { op: 'set_battle_item', selected: true, instrument: apple, stance: 'probe', priceLevel: '150', reason: 'Gap' },
    { op: 'add_watch', selected: true, query: 'Ping', resolution: 'ambiguous', candidates: others },
    { op: 'append_note', selected: true, step: 'conclusion', text: 'Calm day' },
  ]
  await open(proposing(['reviewChange', { ...SAMPLES.reviewChange, payload: { date: '2026-01-02', ops } }]))
  // A function, because the rows are read once at the start and polled again after the input. The
  // numbers in the text fields don't appear in them, since `innerText` leaves out the value of an
  // input.
  const rows = () => page.getByRole('listitem').elements().map(linesOf)
  const holding = [
    'Add position Apple AAPL · Broker',
    'Quantity',
    'Avg cost',
    'Replaces the trades that you have recorded: 3',
  ]
  const plan = ['Write to battle plan Apple AAPL', 'Probe', 'Watch level: 150', 'Reason: Gap']
  // The options of a select belong to `innerText` whether chosen or not, so `choice` stays in the
  // row after `Cisco Cisco` is picked, and only the words before it change.
  const [choice, note] = [
    ['Pick one', 'Bosch Bosch', 'Cisco Cisco', 'Dell Dell'],
    ['Review note Conclusion', 'Calm day'],
  ]
  // The space after `AAPL` counts: `linesOf` drops blank lines but doesn't trim the others.
  const added = ['Add position Apple AAPL ', 'From image', 'Quantity']
  expect(rows()).toEqual([
    [...added, 'Please check', 'Avg cost', 'Not provided', 'No valid quantity or cost'],
    holding,
    plan,
    ['Add to watch list "Ping" matches several instruments. Pick one.', ...choice],
    note,
  ])
  // Both holdings have these fields, so `first()` picks the row that came from the image. With 99
  // typed for the missing cost and 11 over the unverified 10, `Please check`, `Not provided` and
  // `No valid quantity or cost` all have to go.
  await page.getByRole('textbox', { name: 'Avg cost' }).first().fill('99')
  await page.getByRole('textbox', { name: 'Quantity' }).first().fill('11')
  await page.getByRole('combobox').selectOptions('Cisco Cisco')
  await expect.poll(rows).toEqual([[...added, 'Avg cost'], holding, plan, ['Add to watch list Cisco', ...choice], note])
})

test('each line of a waiting change of the charts tells what it does', async () => {
  // Leaves `visible` out unless it is given, since that is a case of its own: `configure` reads
  // `Change RSI` without it, `Show RSI` with true and `Hide RSI` with false.
  const indicator = (op: 'open' | 'close' | 'configure', visible?: boolean): ChartOp => {
    return { kind: 'indicator', indicator: { op, indicatorId: 'RSI', ...(visible !== undefined && { visible }) } }
  }
  // Midnight at +08:00 is 16:00 of the day before in UTC, so reading `fromMs` in UTC would give
  // 2026-03-01, where the rows below expect 2026-03-02. The notification sample rests on the same
  // offset: its bare date parses as midnight UTC and is told as 08:00.
  const [fromMs, toMs] = [Date.parse('2026-03-02T00:00+08:00'), Date.parse('2026-03-05T00:00+08:00')]
  // Drawn twice with its own type and once as a trend line, to see that shapes are counted by
  // type: two of `horizontalLine` become `2 levels`, and the single other one is named without a
  // number.
  const shape: AgentShape = { id: 'a', type: 'horizontalLine', points: [], tone: 'neutral' }
  const renko = { renkoBrickSizeMode: 'fixed', renkoFixedBrickSize: 10 }
  // Each pair holds an operation and the row it has to give. All go into one payload, so the order
  // of the pairs is the order of the rows, and an operation told in two rows or in none would
  // shift those after it.
  const lines: [ChartOp, string][] = [
    [indicator('open'), 'Add RSI'],
    [indicator('close'), 'Remove RSI'],
    [indicator('configure'), 'Change RSI'],
    [indicator('configure', true), 'Show RSI'],
    [indicator('configure', false), 'Hide RSI'],
    [{ kind: 'indicator_clear', scope: 'indicators' }, 'Remove all indicators'],
    [{ kind: 'indicator_clear', scope: 'scripts' }, 'Remove all scripts'],
    [{ kind: 'indicator_clear', scope: 'all' }, 'Remove all indicators and scripts'],
    [{ kind: 'research_tool', op: 'open', tool: 'CHANLUN' }, 'Show ChanLun'],
    [{ kind: 'research_tool', op: 'close', tool: 'CHANLUN' }, 'Hide ChanLun'],
    [{ kind: 'draw', shapes: [shape, shape, { ...shape, type: 'trendLine' }] }, 'Draw 2 levels, Trend line'],
    [{ kind: 'erase', shapes: [shape, shape] }, 'Remove 2 Agent marks'],
    [{ kind: 'view', op: 'set_timeframe', interval: '1w' }, 'Switch to Weekly'],
    [{ kind: 'view', op: 'zoom_range', fromMs, toMs }, 'Show 2026-03-02 to 2026-03-05'],
    [{ kind: 'view', op: 'scroll_to', barMs: toMs }, 'Go to 2026-03-05'],
    [{ kind: 'layout', layout: '2x1' }, 'Show 2 charts · 2 × 1'],
    [{ kind: 'display', op: 'set_volume_pane', volumePane: false }, 'Hide volume'],
    [{ kind: 'display', op: 'set_chart_params', chartParams: renko }, 'Size by Fixed, Brick size 10'],
    [{ kind: 'display', op: 'set_display', display: { showGrid: false } }, 'Grid lines: off'],
    [{ kind: 'display', op: 'set_magnet', magnet: 'weak' }, 'Magnet: Weak'],
    [{ kind: 'display', op: 'set_scale', scale: 'log' }, 'Log scale'],
    [{ kind: 'display', op: 'set_scale', scale: 'linear' }, 'Linear scale'],
    [{ kind: 'replay', op: 'start', barMs: fromMs }, 'Start a replay at 2026-03-02'],
    [{ kind: 'replay', op: 'set_speed', speed: 5 }, 'Replay at 5×'],
    [{ kind: 'replay', op: 'step', steps: 3 }, 'Step 3 bars'],
    [{ kind: 'replay', op: 'exit' }, 'End the replay'],
  ]
  const payload = lines.map(([op]) => op)
  const { rows } = await show(proposing(['chartOps', { type: 'chart_ops', payload, names: [], card: [] }]))
  expect(rows).toEqual(lines.map(([, text]) => text))
})

test('a changed alert tells from what to what, and a long list how many more there are', async () => {
  const [alert] = SAMPLES.alertChange.payload.items
  // Each copy gets an id of its own, from 0 to 11, but keeps the name `Breakout`. With 12 alerts
  // the card has to say `and 4 more`, which leaves 8 for it to list.
  const many = Array.from({ length: 12 }, (_, index) => ({ ...alert!, alertId: `${index}` }))
  // Each change is laid over the `delete` sample, so it brings its own `op` and `items`, along
  // with the fields that this operation tells, such as a new name or the values before and after.
  const changes: [Partial<AlertChange>, string][] = [
    [{ op: 'set_threshold', items: [{ ...alert!, fromValue: 150, toValue: 160 }] }, '150 → 160'],
    [{ op: 'rename', items: [{ ...alert!, toName: 'Peak' }] }, 'becomes "Peak"'],
    [
      { op: 'set_frequency', items: [{ ...alert!, fromFrequency: 'once', toFrequency: 'every_time' }] },
      'Once → Every time',
    ],
    [
      { op: 'restore_snapshot', items: [{ ...alert!, snapshotVersion: 3, toCondition: alert!.condition }] },
      'Price rises to 150 · version 3, --',
    ],
    [{ op: 'delete_by_symbol', items: many }, 'Price rises to 150'],
  ]
  for (const [change, told] of changes) {
    const payload = { ...SAMPLES.alertChange.payload, ...change }
    const { lines } = await show(proposing(['alertChange', { ...SAMPLES.alertChange, payload }]))
    // Index 3 is the first alert, after the title, `Waiting` and the sentence. Its parts are
    // joined without a space, so the first change has to read `Breakout AAPL150 → 160`.
    expect(lines[3]).toBe(`Breakout AAPL${told}`)
    // Compares by identity: only the last change holds `many` itself, so the others are checked
    // for not having this line.
    expect(lines.includes('and 4 more')).toBe(change.items === many)
  }
})

const TOLD_ALERT = ['Alert on Apple AAPL: Price rises to 150', 'Once · told by this app, email']

// `line` is the whole card while closed, and `details` is what a click adds below it. In the first
// case two of four items have a result, so the count is `1 of 2`, index 1 puts the failure on
// `Bosch`, and `Cisco` and `Dell` get no word. The code `unheard_of` is told as plain `Failed`,
// while `action_expired` reads `Expired`. A ticket that was sent shows no word for its outcome.
test.each<{ field: keyof typeof SAMPLES; change: Partial<AgentAction>; line: string; details: string[] }>([
  {
    field: 'watchlistChange',
    change: {
      state: 'applied',
      itemResults: [
        { index: 0, status: 'applied' },
        { index: 1, status: 'failed', errorCode: 'unheard_of' },
      ],
    },
    line: 'Remove 4 instruments from the watchlist · 1 of 2 done',
    details: ['Remove 4 instruments from the watchlist', 'Apple AAPL', 'Bosch BoschFailed', 'Cisco Cisco', 'Dell Dell'],
  },
  { field: 'alertProposal', change: { state: 'cancelled' }, line: `${TOLD_ALERT[0]} · Canceled`, details: TOLD_ALERT },
  {
    field: 'alertProposal',
    change: { state: 'failed', errorCode: 'action_expired' },
    line: `${TOLD_ALERT[0]} · Expired`,
    details: TOLD_ALERT,
  },
  {
    field: 'reviewChange',
    change: { state: 'failed', errorCode: 'review_changed' },
    line: 'Review of 2026-01-02 · 1 change · Failed: You changed this entry since; not overwritten',
    details: ['Review of 2026-01-02 · 1 change', 'Remove from watch list Apple AAPL'],
  },
  {
    field: 'notificationChange',
    change: { state: 'undone' },
    line: 'Mark notifications as read: 1 · Undone',
    details: ['Mark notifications as read: 1', 'New version01-02 08:00'],
  },
  {
    field: 'supportTicket',
    change: { state: 'applied' },
    line: 'Send the ticket "No prices"',
    details: ['General · No prices', 'They stand still.', 'You find it under Support.'],
  },
])('one line tells what has become of it, and opens: $line', async ({ field, change, line, details }) => {
  const turn = proposing([field, SAMPLES[field]])
  await open({ ...turn, status: 'completed', action: { ...turn.action!, ...change } })
  const card = page.getByRole('region')
  expect(linesOf(card.element())).toEqual([line])
  await card.getByRole('button', { name: line }).click()
  await expect.poll(() => linesOf(card.element())).toEqual([line, ...details])
})

test('a plan tells of each step what has become of it', async () => {
  // The order matters twice: it pairs each field with the outcome at the same index, and it is the
  // order of the expected lines.
  const fields = ['watchlistReorder', 'symbolSwitch', 'settingsChange', 'templateManage'] as const
  const plan = proposing(...fields.map((field): [string, Sample<unknown>] => [field, SAMPLES[field]]))
  // A cancelled step is told by its code: `step_failed` reads `Failed`, like a step whose state is
  // failed, while `plan_aborted` reads `Not done`.
  const outcomes: Partial<AgentAction>[] = [
    { state: 'applied' },
    { state: 'failed', errorCode: 'unheard_of' },
    { state: 'cancelled', errorCode: 'step_failed' },
    { state: 'cancelled', errorCode: 'plan_aborted' },
  ]
  const actions = plan.actions!.map((action, index) => ({ ...action, ...outcomes[index] }))
  // `action` is replaced together with `actions`, because it is the first step held a second time
  // and would otherwise stay pending.
  await open({ ...plan, status: 'completed', action: actions[0]!, actions })
  await page.getByRole('region').getByRole('button').first().click()
  // `linesOf` reads once without waiting, so the list must be visible before the comparison.
  await expect.element(page.getByRole('list')).toBeVisible()
  expect(linesOf(page.getByRole('list').element())).toEqual([
    'Move Apple to the top of its market in the watchlistDone',
    'Apple (AAPL) · chart 2Failed',
    'Chart type: LineFailed',
    'Delete the template MineNot done',
  ])
})

test('the button of a change of the review counts the rows that are ticked', async () => {
  // `index > 0` leaves Bosch unticked and Cisco and Dell ticked, so the button starts at 2.
  // Ticking Bosch makes 3, and unticking Dell makes 2 again, with Bosch and Cisco left.
  const ops = others.map((instrument, index) => ({ op: 'remove_watch', selected: index > 0, instrument }) as const)
  await open(proposing(['reviewChange', { ...SAMPLES.reviewChange, payload: { date: '2026-01-02', ops } }]))
  const button = (name: string) => expect.element(page.getByRole('button', { name })).toBeVisible()
  await button('Write 2 rows')
  await page.getByRole('checkbox', { name: 'Bosch' }).click()
  await button('Write 3 rows')
  await page.getByRole('checkbox', { name: 'Dell' }).click()
  await button('Write 2 rows')
  expect(page.getByRole('checkbox', { checked: true }).elements()).toHaveLength(2)
})

const colors = (priceColors: object) => ({ ops: [{ setting: 'price_colors', priceColors }] })

// What `change` doesn't name stays as in the sample: `pause` keeps its two alerts, hence `Pause 2
// alerts`, and `clear` keeps the group `Chips` and its count of 2. A change that gives `items`
// replaces the whole list, so `add` with one instrument names `Apple` in place of a number.
test.each<[keyof typeof SAMPLES, change: object, sentence: string, button: string]>([
  ['alertChange', { op: 'pause' }, 'Pause 2 alerts', 'Pause'],
  ['alertChange', { op: 'resume' }, 'Resume 2 alerts', 'Resume'],
  ['watchlistChange', { op: 'add', items: [apple] }, 'Add Apple to the watchlist', 'Add'],
  ['watchlistGroupChange', { op: 'clear' }, 'Remove everything in Chips from the watchlist: 2', 'Remove all'],
  ['watchlistGroupChange', { op: 'rename', name: 'Cars' }, 'Rename the group Chips to Cars', 'Rename'],
  [
    'watchlistGroupChange',
    { op: 'create', name: 'Cars', items: [apple] },
    'Create the group Cars with Apple',
    'Create',
  ],
  ['watchlistGroupChange', { op: 'move', direction: 'out', items: [apple] }, 'Take Apple out of Chips', 'Move'],
  ['watchlistReorder', { position: 'last' }, 'Move Apple to the end of its market in the watchlist', 'Move'],
  ['settingsChange', colors({ preset: 'red_up' }), 'Price colors: red for rising', 'Change'],
  ['settingsChange', colors({ preset: 'green_up' }), 'Price colors: green for rising', 'Change'],
  [
    'settingsChange',
    colors({ up: '#112233', down: '#445566' }),
    'Price colors: #112233 rising, #445566 falling',
    'Change',
  ],
  ['notificationChange', { op: 'delete_read' }, 'Delete all read notifications: 1', 'Delete'],
  ['templateManage', { op: 'update' }, 'Replace the template Mine with the indicators on the chart', 'Replace'],
  ['templateManage', { op: 'rename', name: 'Other' }, 'Rename the template Mine to Other', 'Rename'],
  ['drawingComposition', { op: 'apply' }, 'Add the drawings of the set Levels to this chart: 3', 'Add to chart'],
  [
    'scriptManage',
    { op: 'rename', items: [{ scriptId: 's', title: 'Bands', newTitle: 'Waves' }] },
    'Rename "Bands" to "Waves"',
    'Rename',
  ],
])('a waiting %s %j asks to do that', async (field, change, sentence, button) => {
  const { payload, ...sample } = SAMPLES[field]!
  const { lines, ...shown } = await show(
    proposing([field, { ...sample, payload: { ...(payload as object), ...change } }]),
  )
  // Index 2 is the sentence, after the title and `Waiting`. Both values are compared as one
  // object, so a failure shows the pair.
  expect({ sentence: lines[2], button: shown.button }).toEqual({ sentence, button })
})
