/*
 * Checks where sentences are split into separate requests, in several languages. One helper runs
 * the cutting to its end and lets `beginsAnother` decide at each joint. The first test compares
 * the result with marked sentences and tolerates a share of misses, while the second lists
 * sentences where no miss is allowed.
 */
import { expect, test } from 'vitest'
import { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { dayOfDateKey } from '#packages/core/markets/zones/days.ts'
import { beginsAnother } from './classify.ts'
import { cutAtJoints } from './joints.ts'

const catalogue = new Catalogue(dayOfDateKey('2026-03-06'))

function cut(sentence: string): string[] {
  const cutting = cutAtJoints(sentence, (joint) => beginsAnother(joint, catalogue))
  // The generator yields nothing but pauses. The parts are its return value, which a `for...of`
  // loop would drop.
  let step = cutting.next()
  while (!step.done) step = cutting.next()
  return step.value
}

/** None of them is learnt. Each has a "|" wherever something else begins. */
const UNSEEN = `
stick a bollinger band on there| and lose the volume
get the stochastic off my chart|, then flip it to hourly
put me on the daily| and show the grid again
ditch every alert| but spare my trend lines
log scale please| and hide the crosshair
turn the averages blue|, drop the RSI|, and ping me at 1950
I'm done with KDJ|, swap in OBV
make it a line chart| and undo the last drawing
nudge me if it tops 2300|, otherwise leave everything alone
switch to 30 minutes| then start a replay from March 2
what does the MACD tell me| and could you put a line at the support
show the 5, 10 and 20 day averages
add Apple, Tesla and Nvidia to my watchlist
alert me when it breaks 2200 or falls below 1900
draw a line from yesterday's low to today's high
remove RSI and KDJ from the chart
weekly candles| with no averages
rename the group Tech to Chips| and pin it
resume my alerts| but not the one on AAPL
把布林带去了|，顺手切到30分钟
K线换成空心的|，均线加粗
先把提醒静音|，等会我自己开
图太花|，只留均线
加个威廉指标|，颜色用紫色
周线看一下|，别动我画的线
删了那条2000的线|，在2050重新画
把茅台加进自选|再设个2300的提醒
网格关掉|十字光标打开
这两天忙|，提醒全停
帮我把MACD和KDJ都收起来
涨到2200或者跌到1900都喊我
画一条从昨天最低到今天最高的线
MACD去掉|换上OBV|顺便切日线
不要动提醒|，把画的线清了
RSI参数改成14|，超买线标红
打开苹果的图|，加到自选里
放大一点|，成交量藏起来
ボリンジャーを入れて|、日足に戻して
出来高を隠して|グリッドを出して
KDJはもういらない|、OBVにして
アラートは残して|線だけ全部消して
2300を超えたら教えて|、1900の線も引いて
5日と20日の移動平均線を出して
テスラをウォッチリストに入れて|、右のチャートで開いて
週足にしたら|RSIも追加して
볼린저밴드 넣고| 일봉으로 돌려줘
거래량 숨기고| 격자 켜 줘
알림은 놔두고| 선만 싹 지워줘
KDJ는 필요 없으니까| OBV로 바꿔줘
2300 넘으면 알려주고| 1900에 선 그어줘
5일선하고 20일선 보여줘
테슬라 관심종목에 넣어줘|, 그리고 차트도 열어줘
RSI 기간 14로 바꾸고| 빨간색으로 해줘
`

/** Two or three points below what is reached, as in `classify.test.ts`. */
test('most sentences that it has not learnt are cut where something else begins', () => {
  const sentences = UNSEEN.trim().split('\n')
  const wrong = sentences.filter((marked) => {
    const [parts, found] = [marked.split('|'), cut(marked.replaceAll('|', ''))]
    // Found parts lack the joining sign, which the marked ones keep in front: " and lose the
    // volume" ends with "lose the volume". Equal counts come first, so that `found[index]` exists.
    return parts.length !== found.length || !parts.every((part, index) => part.endsWith(found[index]!))
  })
  // With 53 sentences, 8 wrong ones pass (15.1) and 9 fail (17.0).
  expect((100 * wrong.length) / sentences.length, wrong.join('\n')).toBeLessThan(16)
})

test.each([
  '你为什么把我的线删了',
  '清指标不清画线',
  '千万别把线删了',
  'please do not delete my lines',
  'KDJ 지우지 마',
  '線の削除は不要',
])('"%s" is never cut between a verb and what takes it back', (sentence) => {
  // Between 别 and 把 `JOINT` offers no place at all, but in "为什么把" it does, and there the callback
  // has to decline.
  expect(cut(sentence).filter((part) => /^(?:把|清画线|delete|마|不要)/.test(part))).toEqual([])
})
