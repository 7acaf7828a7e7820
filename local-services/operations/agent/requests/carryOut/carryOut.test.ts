// Each kind of action, written by hand, in a workspace that holds more than it is about.
import { afterAll, expect, test } from 'vitest'
import { carryOut } from './carryOut.ts'
import {
  NOTHING_KEPT,
  type Kept,
  type RequestedAction,
} from '#local-services/operations/agent/requests/RequestedAction.ts'
import { openWorkspaces, type WorkspaceName } from '#local-services/operations/agent/requests/workspaces.testing.ts'

/**
 * Omit on the whole union would keep just the keys that all kinds share, and lose fields such as
 * indicatorId or prices. The conditional type takes the kinds one by one, so that a row is still
 * checked against its own kind.
 */
type Asked = RequestedAction extends infer Action ? (Action extends unknown ? Omit<Action, 'quote'> : never) : never

/**
 * What the next turn carries out. It is shared by all tests here, so it must be set before a
 * question is asked, and turns must not overlap: a second one would replace the actions of the
 * first.
 */
let asked: { actions: readonly RequestedAction[]; kept: Kept } = { actions: [], kept: NOTHING_KEPT }
/**
 * The callback reads the variable when a turn runs, not when the workspaces open. They are opened
 * before the tests are declared, because the tables below need instrument ids from the catalogue.
 */
const { services, askIn, talkIn } = await openWorkspaces((answering) => carryOut(answering, asked))
afterAll(() => services.close())

/**
 * Actions name instruments by id, while the expected changes show symbols. A symbol that the
 * catalogue lacks throws here, while the file loads, before a test has run.
 */
const idOf = (symbol: string) => services.operations.catalogue().findBySymbol(symbol)!.instrumentId
const [AAPL, BTC, ETH] = ['AAPL', 'BTC/USDT', 'ETH/USDT'].map(idOf) as [string, string, string]

/**
 * Runs one turn with the given actions. Rows expect the named workspace as it was at the start:
 * moving MA 20 to 30 gives 5,10,30,60, although the row before has set MA to 5,10. No row may
 * build on another.
 */
async function carriedOut(actions: readonly Asked[], name: WorkspaceName, kept: Partial<Kept> = {}) {
  // NOTHING_KEPT fills the lists that a row leaves out, since carryOut reads the length of
  // kept.charts and others without a check. All actions get the same quote, so a refusal that two
  // of them share is told once.
  asked = {
    actions: actions.map((action) => ({ ...action, quote: 'do it' }) as RequestedAction),
    kept: { ...NOTHING_KEPT, ...kept },
  }
  const turn = await askIn(name)('do it')
  // Changes are joined in the order in which they were proposed, and a turn that proposes nothing
  // gives an empty string.
  return { changes: turn.changes.join('; '), told: turn.answer.interpretation }
}

test.each<{ actions: Asked[]; in?: WorkspaceName; kept?: Partial<Kept>; changes: string }>([
  { actions: [{ kind: 'addIndicator', indicatorId: 'KDJ' }], changes: 'add KDJ' },
  { actions: [{ kind: 'addIndicator', indicatorId: 'MA', numbers: [30] }], changes: 'add MA 30' },
  { actions: [{ kind: 'setIndicator', indicatorId: 'MA', numbers: [5, 10] }], changes: 'set MA 5,10' },
  { actions: [{ kind: 'setIndicator', indicatorId: 'MA', old: [20], numbers: [30] }], changes: 'set MA 5,10,30,60' },
  { actions: [{ kind: 'setIndicator', indicatorId: 'MACD', numbers: [6, 13, 5] }], changes: 'set MACD 6,13,5' },
  { actions: [{ kind: 'setIndicator', indicatorId: 'MA', look: { color: '#f23645' } }], changes: 'set MA #f23645' },
  { actions: [{ kind: 'removeIndicator', indicatorId: 'MA', numbers: [60] }], changes: 'set MA 5,10,20' },
  { actions: [{ kind: 'hideIndicator', indicatorId: 'RSI' }], changes: 'hide RSI' },
  { actions: [{ kind: 'removeIndicators' }], changes: 'clear indicators' },
  {
    actions: [{ kind: 'removeIndicators' }],
    kept: { indicators: [{ indicatorId: 'RSI' }] },
    changes: 'remove MA; remove MACD',
  },
  // "Keep the 20-day average, and remove all else"
  {
    actions: [{ kind: 'removeIndicators' }],
    kept: { indicators: [{ indicatorId: 'MA', numbers: [20] }] },
    changes: 'set MA 20; remove MACD; remove RSI',
  },
  {
    actions: [{ kind: 'addIndicator', indicatorId: 'BOLL', charts: ['right'] }],
    in: 'two',
    changes: 'add BOLL @chart-1',
  },
  { actions: [{ kind: 'timeframe', timeframe: 'longer' }], changes: 'timeframe 1w' },
  {
    actions: [{ kind: 'timeframe', timeframe: '1w', charts: ['all'] }],
    in: 'two',
    changes: 'timeframe 1w @chart-1; timeframe 1w',
  },
  // The right chart may follow the left one, and is to stay as it is.
  {
    actions: [{ kind: 'timeframe', timeframe: '5m', charts: ['left'] }],
    in: 'two',
    changes: 'timeframe 5m; timeframe 1d @chart-1',
  },
  {
    actions: [
      { kind: 'show', instrumentId: AAPL, charts: ['left'] },
      { kind: 'show', instrumentId: BTC, charts: ['right'] },
    ],
    changes: 'grid 1x2; show AAPL; show BTC/USDT @chart-1',
  },
  {
    actions: [
      { kind: 'grid', grid: '1x2' },
      { kind: 'timeframe', timeframe: '1w', charts: ['right'] },
    ],
    changes: 'grid 1x2; show 600519.SH @chart-1; timeframe 1w @chart-1',
  },
  { actions: [{ kind: 'closeCharts', charts: ['right'] }], in: 'two', changes: 'grid 1x1' },
  { actions: [{ kind: 'view', view: { days: 'last Friday' } }], changes: 'view 2026-02-27' },
  { actions: [{ kind: 'view', view: { days: '3 months' } }], changes: 'view 2025-12-07 – 2026-03-07' },
  { actions: [{ kind: 'draw', type: 'horizontalLine', prices: [1900] }], changes: 'draw horizontalLine 1900' },
  {
    actions: [{ kind: 'draw', type: 'horizontalLine', prices: [{ of: 'high', days: 'yesterday' }] }],
    changes: 'draw horizontalLine 2043.3',
  },
  { actions: [{ kind: 'draw', type: 'rectangle', prices: [1900, 2000] }], changes: 'draw rectangle 1900,2000' },
  { actions: [{ kind: 'draw', type: 'trendLine' }], changes: 'draw trendLine 2211.69,2099.44' },
  { actions: [{ kind: 'draw', type: 'fibonacci' }], changes: 'draw fibonacci 2211.69,1972.57' },
  {
    actions: [
      {
        kind: 'draw',
        type: 'fibonacci',
        prices: [
          { of: 'low', days: 'january' },
          { of: 'high', days: 'february' },
        ],
      },
    ],
    changes: 'draw fibonacci 1979.58,2092.57',
  },
  { actions: [{ kind: 'drawLevels' }], changes: 'draw levels' },
  { actions: [{ kind: 'moveDrawing', to: 1950 }], changes: 'drawings move horizontalLine 1950' },
  { actions: [{ kind: 'removeDrawings', howMany: 'all' }], changes: 'drawings remove all' },
  {
    actions: [{ kind: 'removeDrawings', howMany: 'all' }],
    kept: { drawings: [{ type: 'trendLine' }] },
    changes: 'drawings remove horizontalLine',
  },
  { actions: [{ kind: 'hideDrawings' }], changes: 'drawings hide all' },
  {
    actions: [{ kind: 'alert', condition: { price: { percent: 5 } } }],
    changes: 'alert 600519.SH above 2143.8',
  },
  {
    actions: [{ kind: 'alert', condition: { indicator: { name: 'RSI', sign: 'falls_to', level: 30 } } }],
    changes: 'alert 600519.SH RSI below 30',
  },
  { actions: [{ kind: 'moveAlert', prices: [2100], to: 2200 }], changes: 'alerts move 600519.SH 2200' },
  {
    actions: [{ kind: 'moveAlert', to: { percent: 1 }, howMany: 'all' }],
    changes: 'alerts move 600519.SH 2121; alerts move AAPL 151.5',
  },
  {
    actions: [{ kind: 'addIndicator', indicatorId: 'KDJ' }, { kind: 'removeIndicators' }],
    changes: 'add KDJ; remove MA; remove MACD; remove RSI',
  },
  {
    actions: [{ kind: 'addChart' }, { kind: 'timeframe', timeframe: '5m', charts: ['last'] }],
    changes: 'grid 1x2; show 600519.SH @chart-1; timeframe 5m @chart-1',
  },
  { actions: [{ kind: 'pauseAlerts' }], changes: 'alerts pause 600519.SH; alerts pause AAPL' },
  { actions: [{ kind: 'removeAlerts', howMany: 'one' }], changes: 'alerts remove 600519.SH' },
  {
    actions: [{ kind: 'removeAlerts', howMany: 'all' }],
    kept: { alerts: [{ instrumentIds: [AAPL] }] },
    changes: 'alerts remove 600519.SH',
  },
  { actions: [{ kind: 'watch', instrumentIds: [BTC] }], changes: 'watch BTC/USDT' },
  { actions: [{ kind: 'watch', instrumentIds: [AAPL], group: 'tech' }], changes: 'group move Tech AAPL' },
  {
    actions: [
      { kind: 'createGroup', group: 'Coins' },
      { kind: 'watch', instrumentIds: [BTC, ETH], group: 'Coins' },
    ],
    changes: 'group create Coins; group move Coins BTC/USDT; group move Coins ETH/USDT',
  },
  {
    actions: [
      { kind: 'startReplay', days: 'last month' },
      { kind: 'stepReplay', steps: 5 },
    ],
    changes: 'replay start 2026-02-01; replay step 5',
  },
  { actions: [{ kind: 'priceColors', colors: 'green_up' }], changes: 'colors green_up' },
  // What is so already is no news beside a change.
  {
    actions: [
      { kind: 'timeframe', timeframe: '1d' },
      { kind: 'addIndicator', indicatorId: 'KDJ' },
    ],
    changes: 'add KDJ',
  },
])('$changes', async ({ actions, in: name = 'plain', kept, changes }) => {
  // The exact match also fails on a change too many or in another order. What the answer says is
  // not looked at here.
  expect((await carriedOut(actions, name, kept)).changes).toBe(changes)
})

// Each row has a single action, because carryOutOne leaves "is so already" unsaid beside other
// actions. Removing alerts without howMany finds two and asks which, while 'one' in the table
// above settles on the alert of the chart's own share. To keep an alert at 1500 that nobody has
// also asks, and deletes none.
test.each<{ action: Asked; in?: WorkspaceName; kept?: Partial<Kept>; says: string }>([
  { action: { kind: 'removeAlerts' }, says: 'which alert is meant' },
  {
    action: { kind: 'removeIndicator', indicatorId: 'RSI' },
    kept: { indicators: [{ indicatorId: 'RSI' }] },
    says: 'is so already',
  },
  { action: { kind: 'addIndicator', indicatorId: 'RSI' }, says: 'is so already' },
  { action: { kind: 'addIndicator', indicatorId: 'MA', numbers: [20], areWeeks: true }, says: 'Switch to weekly' },
  { action: { kind: 'timeframe', timeframe: '1w', charts: ['right'] }, says: 'which chart is meant' },
  { action: { kind: 'removeDrawings' }, says: 'which one is meant' },
  { action: { kind: 'removeIndicators' }, in: 'empty', says: 'no indicators' },
  { action: { kind: 'deleteGroup', group: 'Banks' }, says: 'no such group' },
  { action: { kind: 'pauseReplay' }, says: 'no replay is running' },
  {
    action: { kind: 'removeAlerts', howMany: 'all' },
    kept: { alerts: [{ prices: [1500] }] },
    says: 'which alert is meant',
  },
  { action: { kind: 'draw', type: 'horizontalLine', prices: [0.618] }, says: 'can be drawn' },
  { action: { kind: 'undo' }, says: 'could be taken back' },
])('$action.kind changes nothing, and the answer says "$says"', async ({ action, in: name = 'plain', kept, says }) => {
  const { changes, told } = await carriedOut([action], name, kept)
  // Comparing both at once shows the answer's words when an unexpected change turns up.
  expect({ changes, told }).toEqual({ changes: '', told: expect.stringContaining(says) })
})

test('more marks are drawn and erased than one operation holds, and an answer that is full says so', async () => {
  // One conversation for all four turns, so that the erasing turns find what the first has drawn.
  const talk = talkIn('empty')
  // Like carriedOut, but the turn continues the talk, and nothing is kept.
  const say = (action: Asked) => {
    asked = { actions: [{ ...action, quote: 'do it' } as RequestedAction], kept: NOTHING_KEPT }
    return talk.say('do it')
  }
  // Prices rise by 1 from 1500, so no two lines are the same: 40 lines end at 1539, and 150 at
  // 1649.
  const lines = (count: number) => Array.from({ length: count }, (_, index) => 1500 + index)
  const erase: Asked = { kind: 'removeDrawings', whose: 'agent', howMany: 'all' }
  const drawn = await say({ kind: 'draw', type: 'horizontalLine', prices: lines(40) })
  // The second turn starts after the first has ended, since array elements are awaited from left
  // to right. Promise.all would let both run on the same talk. The second finds no line left, and
  // so changes nothing.
  const [erased, again] = [await say(erase), await say(erase)]
  // When the last step is rejected with a code that starts with "too_many", carryOutOne says so
  // even if lines were proposed before it, because that check comes ahead of the one for changes.
  const full = await say({ kind: 'draw', type: 'horizontalLine', prices: lines(150) })
  // Splitting an empty string still gives one part, so a count of 1 could also mean no change.
  // That is why the second erasing is compared as text.
  expect({
    drawn: drawn.changes.split('; ').length,
    erased: erased.changes.split('; ').length,
    again: again.changes,
    full: full.told,
  }).toEqual({
    drawn: 40,
    erased: 40,
    again: '',
    full: expect.stringContaining('some are still to be made'),
  })
})
