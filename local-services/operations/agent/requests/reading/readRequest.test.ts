// How sentences are read: which verb is for which thing, what stays, and what refuses a request.
import { expect, test } from 'vitest'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { RequestedAction } from '#local-services/operations/agent/requests/RequestedAction.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { daysIn } from './words/daysIn.ts'
import { instrumentNamesOf } from './words/instrumentNames.ts'
import { readRequest } from './readRequest.ts'

const names = [instrumentNamesOf(new Catalogue(dayOfDateKey('2026-03-06')))]
const read = (text: string) => readRequest(text, { language: 'en', names, daysIn, before: [] })

/** "addIndicator MA 30" */
function told({ charts, ...action }: RequestedAction): string {
  const valuesOf = (value: unknown): unknown[] =>
    value !== null && typeof value === 'object'
      ? Object.values(value).flatMap(valuesOf)
      : value === undefined
        ? []
        : [value]
  return valuesOf([{ ...action, quote: undefined }, charts]).join(' ')
}

test.each([
  // A verb stands before its things, behind them, or on either side.
  ['add KDJ, hide the volume', 'addIndicator KDJ; volume false'],
  ['RSIは消してMACDを出して', 'removeIndicator RSI; addIndicator MACD'],
  ['去掉RSI加上KDJ', 'removeIndicator RSI; addIndicator KDJ'],
  ['KDJ删掉MACD加上', 'removeIndicator KDJ; addIndicator MACD'],
  ['KDJ 빼고 볼린저밴드 넣어줘', 'removeIndicator KDJ; addIndicator BOLL'],
  // Japanese and Korean verbs are known in the forms of requests, with what is said behind them.
  ['KDJを入れといてくれる？', 'addIndicator KDJ'],
  ['RSIを消さずに隠して', 'hideIndicator RSI'],
  ['RSI랑 MACD 좀 빼줄래요?', 'removeIndicator RSI; removeIndicator MACD'],
  ['RSI 지우지 말고 숨겨줘', 'hideIndicator RSI'],
  ['주봉으로 바꾼 다음 KDJ도 넣자', 'timeframe 1w; addIndicator KDJ'],
  ['RSIを消す代わりに週足にして', 'timeframe 1w'],
  ['RSI 끄고 대신 CCI 켜줘', 'removeIndicator RSI; addIndicator CCI'],
  ['코인 그룹 만들고 비트코인 넣어줘', 'createGroup 코인; watch global.crypto-spot.binance.btcusdt 코인'],
  ['1억 5천만원 넘으면 알려줘', 'alert 150000000 above'],
  // に tells where, or what something is to be.
  ['RSIは21にKDJを消して', 'setIndicator RSI 21; removeIndicator KDJ'],
  ['2500に水平線', 'draw horizontalLine 2500'],
  ['20日線を30日線に', 'setIndicator MA 30 20'],
  ['RSI를 12로 바꾸고 파란색으로', 'setIndicator RSI 12 #2962ff'],
  ['2100円に上がったら教えて', 'alert 2100 above'],
  // A list shares it.
  ['hide RSI, MACD and the grid', 'hideIndicator RSI; hideIndicator MACD; display showGrid false'],
  ['RSI、MACDを消して', 'removeIndicator RSI; removeIndicator MACD'],
  // It goes from the group, and the group stays.
  ['移出科技组', 'unwatch 科技'],
  // It reaches no thing that has got something else already.
  ['macd to 5 35 5 and rsi off', 'setIndicator MACD 5 35 5; removeIndicator RSI'],
  ['RSIを9にしてMACDは消して', 'setIndicator RSI 9; removeIndicator MACD'],
  ['15m chart with vwap and no averages', 'timeframe 15m; addIndicator VWAP; removeIndicator MA'],
  // What stands behind several things may be for each.
  ['5日线和10日线换成红色', 'setIndicator MA 5 #f23645; setIndicator MA 10 #f23645'],
  ['両方とも日足から4時間足に', 'timeframe 4h all'],
  ['均线只要5日和20日的，别的都不要', 'setIndicator MA 5 20'],
  // A correction takes back what was asked for just before.
  ['add KDJ and CCI, no, just CCI', 'addIndicator CCI'],
  ['加20MA，啊不是，50MA才對', 'addIndicator MA 50'],
  // Each detail goes to a thing that takes it.
  ['add a 50 day average and draw a line at 1900', 'addIndicator MA 50; draw horizontalLine 1900'],
  ['change the RSI from 14 to 9', 'setIndicator RSI 9 14'],
  ['把MACD换成KDJ', 'removeIndicator MACD; addIndicator KDJ'],
  ['set the RSI to 9 and make the averages red', 'setIndicator RSI 9; setIndicator MA #f23645'],
  ['make the RSI black', 'setIndicator RSI #131722'],
  // A chart that is named holds for what follows, unless there are several.
  ['on the right chart remove KDJ and add RSI', 'removeIndicator KDJ right; addIndicator RSI right'],
  ['left daily, right weekly', 'timeframe 1d left; timeframe 1w right'],
  ['split the screen, bitcoin on the right', 'grid 1x2; show global.crypto-spot.binance.btcusdt right'],
  // Why something is wanted asks for nothing more.
  ['hide the grid so I can see the candles, and then switch to weekly', 'display showGrid false; timeframe 1w'],
  ['Too many averages, keep only the 20', 'setIndicator MA 20'],
  // Nothing that was said is lost.
  ['set the 2000 line to 2010 and color it green', 'moveDrawing 2010 2000 one; setDrawings #089981 2010'],
  ['alert me if it goes up or down 5%', 'alert 5; alert -5'],
  ['create two groups, Metals and Coins', 'createGroup Metals; createGroup Coins'],
  [
    'cancel the 2100 alert and the Bitcoin one',
    'removeAlerts 2100 one; removeAlerts global.crypto-spot.binance.btcusdt one',
  ],
])('"%s"', (text, actions) => {
  const reading = read(text)
  expect({ isUnderstood: reading.isUnderstood, actions: reading.actions.map(told).join('; ') }).toEqual({
    isUnderstood: true,
    actions,
  })
})

test.each(['删掉所有指标，但是留下RSI', 'RSI 말고 나머지 지표 지워줘', 'RSI 빼고 다른 지표 삭제'])(
  '"%s" spares what shall stay',
  (text) => {
    expect(read(text)).toMatchObject({
      isUnderstood: true,
      actions: [{ kind: 'removeIndicators' }],
      kept: { indicators: [{ indicatorId: 'RSI' }] },
    })
  },
)

test.each([
  '描いた線を消すには',
  'RSI 지우는 법',
  '주요 가격대 알려줘',
  '다음 종목 순서 바꿔줘',
  // Only those that were spoken of have an order.
  '二つ目のアラートを22に',
  // Averages, and no prices.
  'alert me if the 20 crosses under the 60',
  // No question names a group.
  '群組最多可以建幾個',
  '红的那条是20日线吧',
  '新增群組要錢嗎',
  // One of the two names is a word that says nothing.
  '建两个组，股票和币',
  // By so much, not at that price.
  'Alert me if it drops 50 yuan',
  '100円上がったら教えて',
])('"%s" asks for nothing to be changed', (text) =>
  expect(read(text)).toMatchObject({ isUnderstood: false, actions: [] }),
)

test.each([
  ['Hide the RSI and move the legend', 'hideIndicator RSI', 'legend'],
  ['dark mode pls my eyes', 'theme dark', 'eyes'],
])('"%s" does nothing, and offers what was understood', (text, offered, unclear) => {
  const reading = read(text)
  expect({ ...reading, actions: reading.actions.map(told).join('; ') }).toMatchObject({
    isUnderstood: false,
    actions: offered,
    unclear: [expect.stringContaining(unclear)],
  })
})
