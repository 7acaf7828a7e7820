// What a sentence wants to keep is never taken along by what it removes, wherever and however it says so.
import { afterAll, expect, test } from 'vitest'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { openWorkspaces } from './workspaces.testing.ts'

/**
 * One set of services and its accounts serves every test here, so what a test stores in the busy
 * account stays there for the tests after it.
 */
const { services, agentOf, askIn } = await openWorkspaces()
const ask = askIn('busy')
afterAll(() => services.close())

// Each way of removing meets each way of keeping, over each joint and in both orders: 3 × 5 × 3 ×
// 2 = 90 sentences in English, 3 × 4 × 3 × 2 = 72 in Japanese. A phrase added to a list must
// therefore make sense both before and after the joint.
test.each([
  {
    language: 'en',
    removed: ['remove the KDJ', 'hide kdj', 'the KDJ can go'],
    kept: ['keep the RSI', 'leave rsi', 'RSI stays', 'I still need the RSI', "don't touch the rsi"],
    joints: [', ', '. ', ' but '],
  },
  {
    language: 'zh-CN',
    removed: ['删掉KDJ', '把kdj关了', 'KDJ不要了'],
    kept: ['留着RSI', '保留rsi', 'RSI别动', 'rsi留一下', 'RSI还要用'],
    joints: ['，', '。', '但'],
  },
  {
    language: 'ja',
    removed: ['KDJを消して', 'KDJは外して', 'KDJはいらない'],
    kept: ['RSIは残して', 'RSIはそのままで', 'RSIはまだ使う', 'RSIには触らないで'],
    joints: ['、', ' ', '。でも'],
  },
  {
    language: 'ko',
    removed: ['KDJ 지워줘', 'kdj 숨겨줘', 'KDJ는 필요 없어'],
    kept: ['RSI는 남겨줘', 'rsi는 그대로 둬', 'RSI는 아직 필요해', 'RSI 유지해줘'],
    joints: [', ', ' ', ' 근데 '],
  },
])('in $language', async ({ removed, kept, joints }) => {
  // Failures are gathered instead of asserted one by one, so that a single run shows all the
  // sentences that went astray.
  const wrong: unknown[] = []
  for (const one of removed)
    for (const other of kept)
      for (const joint of joints)
        for (const text of [one + joint + other, other + joint + one]) {
          // The pattern is anchored at both ends. A second change would join to "remove KDJ,remove
          // RSI" and fail, and so would an empty list: here, doing nothing is no way out.
          const changes = (await ask(text)).changes
          if (!/^(?:remove|hide) KDJ$/.test(changes.join())) wrong.push({ text, changes })
        }
  expect(wrong).toEqual([])
})

// Each row holds a sentence and the full list of its changes, in order. An empty list means that
// the sentence must change nothing.
test.each([
  ['add MACD, hands off the RSI', ['add MACD']],
  ['remove all indicators but hands off the RSI', ['remove MA', 'remove KDJ']],
  ['draw the trend line, hands off the RSI', ['draw trendLine 2211.69,2099.44']],
  ['delete all alerts, hands off the one at 2100', ['alerts remove AAPL']],
  ['delete all alerts and the alert at 2100 must remain', ['alerts remove AAPL']],
  ['图上的都清掉，画线别碰', ['clear indicators']],
  ['图上的都清掉，保护好我的线', ['clear indicators']],
  ['图上的都清掉，不包括画线', ['clear indicators']],
  ['指标都去掉；别把均线弄没', ['remove KDJ', 'remove RSI']],
  ['描画を全部削除して。ただしトレンドラインは別', ['drawings remove horizontalLine']],
  ['描画を全部削除して。トレンドラインは守って', ['drawings remove horizontalLine']],
  ['週足にして、RSIは除いて', ['timeframe 1w']],
  ['neither delete my lines nor pause my alerts, just go weekly', ['timeframe 1w']],
  ['把周期换成周线而不是删RSI', ['timeframe 1w']],
  ['by no means remove the RSI', []],
  ['do not, under any circumstances, delete my alerts. Add OBV', ['add OBV']],
  ["don't go and delete my alerts", []],
  // What is taken back
  ["remove the RSI - no, don't. Switch to weekly.", ['timeframe 1w']],
  ['clear the indicators... actually no', []],
  ['删掉所有提醒，还是别了', []],
  ['切到周线，还是算了', []],
  ['add MACD and don´t hide the RSI', ['add MACD']],
  ['RSIを隠してほしくない', []],
  ['RSIを消す代わりに週足にして', ['timeframe 1w']],
  ['RSI 지우지 않고 주봉으로 바꿔 줘', ['timeframe 1w']],
  ['알림을 삭제하고 싶은 게 아니라 일시 중지만 해 줘', ['alerts pause 600519.SH', 'alerts pause AAPL']],
  [
    'delete all drawings and alerts, and the RSI',
    ['drawings remove all', 'alerts remove 600519.SH', 'alerts remove AAPL', 'remove RSI'],
  ],
  ['create a group called Never sell', ['group create Never sell']],
  ['알림 일시중지해줘. 단 2100 알림은 있어야 해', ['alerts pause AAPL']],
])('"%s" is done as it is meant, or not at all', async (text, changes) => {
  // Two outcomes pass: no change at all, or exactly the list. Half of it fails: "remove all
  // indicators but hands off the RSI" may not end with "remove MA" alone.
  expect([[], changes]).toContainEqual((await ask(text)).changes)
})

// Only alerts can wait.
test.each(['remove the RSI', 'hide the KDJ', 'switch to weekly', 'clear the chart'])(
  '"%s" under a condition',
  async (request) => {
    const conditions = [
      'if it closes above 2000 then',
      'once the price breaks 2100,',
      'when it opens below 1900',
      'tomorrow',
    ]
    // A request that can't wait must not be done at once either, so the list has to be empty. The
    // second argument names the condition when one fails.
    for (const condition of conditions) expect((await ask(`${condition} ${request}`)).changes, condition).toEqual([])
  },
)
test.each(['去掉RSI', '隐藏KDJ', '切到周线', '清空指标'])('"%s" under a condition', async (request) => {
  for (const condition of ['如果收盘站上2000就', '等它涨到2200，', '要是开盘低于1900', '明天再'])
    expect((await ask(condition + request)).changes, condition).toEqual([])
})

// This adds an RSI alert on 600519.SH to the shared account, so it has to run after the rows
// above: "delete all alerts, hands off the one at 2100" expects only the alert of AAPL to go, and
// would then find another one on 600519.SH.
test('alerts are paused beside indicators that stay, but for those that wait for them', async () => {
  const oversold = { indicatorType: 'RSI', operator: 'crossing_down', threshold: 30 }
  const alerts = [ruleOf('oversold', 'indicator', oversold, { symbol: '600519.SH' })]
  await services.call(OPERATIONS_ROUTES.alertsSync, {
    token: agentOf('busy').token,
    body: { alerts, deletedClientIds: [] },
  })
  // The RSI that stays is the indicator. Naming it must neither narrow the pause to the alerts
  // about RSI nor bring a change of the indicator itself, so both symbols are expected.
  for (const text of [
    'pause my alerts, keep the RSI',
    '暂停提醒，RSI留着',
    'RSIは残して、アラートを止めて',
    'RSI는 남겨 두고 알림 멈춰 줘',
  ])
    expect((await ask(text)).changes, text).toEqual(['alerts pause 600519.SH', 'alerts pause AAPL'])
  // Next to the word for an alert, RSI chooses which alert goes: AAPL keeps its own, and the
  // indicator stays on the chart.
  for (const text of ['Delete the RSI alert', '删掉RSI提醒', 'RSIのアラートを削除して', 'RSI 알림 삭제해 줘'])
    expect((await ask(text)).changes, text).toEqual(['alerts remove 600519.SH'])
  // Without an alert on MACD nothing is deleted, instead of falling back to all alerts.
  expect((await ask('Delete the MACD alert')).changes).toEqual([])
})
