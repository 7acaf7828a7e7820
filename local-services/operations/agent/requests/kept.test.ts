// What a sentence wants to keep is never taken along by what it removes, wherever and however it says so.
import { afterAll, expect, test } from 'vitest'
import { ruleOf } from '#local-services/operations/alerts/alerts.testing.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { changesOf, openWorkspace } from './requests.testing.ts'

const { services, agent, ask } = await openWorkspace()
afterAll(() => services.close())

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
  const wrong: unknown[] = []
  for (const one of removed)
    for (const other of kept)
      for (const joint of joints)
        for (const text of [one + joint + other, other + joint + one]) {
          const changes = changesOf(await ask(text))
          if (!/^KDJ (?:close|hide)$/.test(changes.join())) wrong.push({ text, changes })
        }
  expect(wrong).toEqual([])
})

test.each([
  ['add MACD, hands off the RSI', ['MACD open']],
  ['remove all indicators but hands off the RSI', ['MA close', 'KDJ close']],
  ['draw the trend line, hands off the RSI', ['ray 2211.69 2099.44 Trend line']],
  ['delete all alerts, hands off the one at 2100', ['delete other']],
  ['delete all alerts and the alert at 2100 must remain', ['delete other']],
  ['图上的都清掉，画线别碰', ['clear indicators']],
  ['图上的都清掉，保护好我的线', ['clear indicators']],
  ['图上的都清掉，不包括画线', ['clear indicators']],
  ['指标都去掉；别把均线弄没', ['KDJ close', 'RSI close']],
  ['描画を全部削除して。ただしトレンドラインは別', ['remove level']],
  ['描画を全部削除して。トレンドラインは守って', ['remove level']],
  ['週足にして、RSIは除いて', ['1w']],
  ['neither delete my lines nor pause my alerts, just go weekly', ['1w']],
  ['把周期换成周线而不是删RSI', ['1w']],
  ['by no means remove the RSI', []],
  ['do not, under any circumstances, delete my alerts. Add OBV', ['OBV open']],
  ["don't go and delete my alerts", []],
  // What is taken back
  ["remove the RSI - no, don't. Switch to weekly.", ['1w']],
  ['clear the indicators... actually no', []],
  ['删掉所有提醒，还是别了', []],
  ['切到周线，还是算了', []],
  ['add MACD and don´t hide the RSI', ['MACD open']],
  ['RSIを隠してほしくない', []],
  ['RSIを消す代わりに週足にして', ['1w']],
  ['RSI 지우지 않고 주봉으로 바꿔 줘', ['1w']],
  ['알림을 삭제하고 싶은 게 아니라 일시 중지만 해 줘', ['pause own', 'pause other']],
  [
    'delete all drawings and alerts, and the RSI',
    ['remove line', 'remove level', 'delete own', 'delete other', 'RSI close'],
  ],
  ['create a group called Never sell', ['create group Never sell']],
  ['알림 일시중지해줘. 단 2100 알림은 있어야 해', ['pause other']],
])('"%s" is done as it is meant, or not at all', async (text, changes) => {
  expect([[], changes]).toContainEqual(changesOf(await ask(text)))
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
    for (const condition of conditions) expect(changesOf(await ask(`${condition} ${request}`)), condition).toEqual([])
  },
)
test.each(['去掉RSI', '隐藏KDJ', '切到周线', '清空指标'])('"%s" under a condition', async (request) => {
  for (const condition of ['如果收盘站上2000就', '等它涨到2200，', '要是开盘低于1900', '明天再'])
    expect(changesOf(await ask(condition + request)), condition).toEqual([])
})

test('alerts are paused beside indicators that stay, but for those that wait for them', async () => {
  const oversold = { indicatorType: 'RSI', operator: 'crossing_down', threshold: 30 }
  const alerts = [ruleOf('oversold', 'indicator', oversold, { symbol: '600519.SH' })]
  await services.call(OPERATIONS_ROUTES.alertsSync, { token: agent.token, body: { alerts, deletedClientIds: [] } })
  for (const text of [
    'pause my alerts, keep the RSI',
    '暂停提醒，RSI留着',
    'RSIは残して、アラートを止めて',
    'RSI는 남겨 두고 알림 멈춰 줘',
  ])
    expect(changesOf(await ask(text)), text).toEqual(['pause own', 'pause other'])
  for (const text of ['Delete the RSI alert', '删掉RSI提醒', 'RSIのアラートを削除して', 'RSI 알림 삭제해 줘'])
    expect(changesOf(await ask(text)), text).toEqual(['delete oversold'])
  expect(changesOf(await ask('Delete the MACD alert'))).toEqual([])
})
