/*
 * Checks how a request is told from a sentence that only sounds like one, in English, Chinese,
 * Japanese and Korean. The first two tables go through `requestIn`, which gives undefined or the
 * request without its polite frame. The third asks `isForbiddenIn` whether the words around a
 * quote deny it. The rows share no state.
 */
import { expect, test } from 'vitest'
import { isForbiddenIn, requestIn } from './requestIn.ts'

test.each([
  // Forbidden, or not needed
  "don't delete my alerts",
  'Don’t delete my alerts',
  'dont remove RSI',
  'no need to delete the trend line',
  "I didn't ask you to remove RSI",
  'could you please not delete my alerts?',
  '先别删MACD',
  '我没让你删除RSI',
  '不想删掉预警',
  '没必要删除均线',
  'アラートを削除しないでください',
  'MACDを追加する必要はありません',
  '알림 지우지 마',
  'MACD 추가할 필요 없어',
  // Asked about
  'what happens if I remove the average?',
  'can I delete my alerts later?',
  'where can I delete alerts',
  'do I need to remove MACD first?',
  'any way to remove all indicators?',
  'I wonder whether to remove RSI',
  'if I switch to weekly, do I lose my drawings?',
  'remove RSI?',
  '删掉均线会怎样',
  '切换到周线会不会丢画线',
  '删除预警在哪里',
  '预警删了还能恢复不',
  '要不要在1700设個提醒',
  'アラートを削除できますか',
  'RSIを削除する方法',
  '누가 알림을 삭제했어?',
  // Told, heard or quoted
  'I accidentally removed the MACD',
  'my friend told me to remove the RSI',
  'he said "delete all alerts"',
  'the button "Delete all alerts" has gone',
  '我昨天删了提醒',
  '我保存了策略',
  '不小心把均线删掉了',
  '均线被删了',
  '你删了我的预警',
  '朋友让我删除MACD',
  '每次删除均线都会卡',
  '打开AAPL之后图是空的',
  'ダークモードに変えたら見えない',
  '昨日アラートを削除しました',
  '친구가 MACD를 삭제했어',
])('"%s" asks for no change', (text) => {
  // "remove RSI?" has no polite start, so its question mark stays and `TALKS` matches it. "Can you
  // remove the MACD?" loses both ends first and passes below.
  expect(requestIn(text)).toBeUndefined()
})

test.each([
  ['Remove the MACD', 'Remove the MACD'],
  ['Can you remove the MACD?', 'remove the MACD'],
  ["I'd like you to remove RSI", 'remove RSI'],
  ["Don't forget to alert me at 2100", 'alert me at 2100'],
  ['Tell me when it reaches 2100', 'Tell me when it reaches 2100'],
  ['可以帮我把均线去掉吗？', '帮我把均线去掉'],
  ['别忘了跌破1900提醒我', '跌破1900提醒我'],
  ['把刚才画的线删了', '把刚才画的线删了'],
  ['把提醒都删了吧，不需要了', '把提醒都删了吧，不需要了'],
  ['把其他指标删掉', '把其他指标删掉'],
  ['把我的预警删了', '把我的预警删了'],
  ['我想把均线删了', '我想把均线删了'],
  ['打开形态识别', '打开形态识别'],
  ['“到 2000 提醒我”', '“到 2000 提醒我”'],
  ['MACDを消してくれますか', 'MACDを消してくれますか'],
  ['2100を超えたら知らせて', '2100を超えたら知らせて'],
  ['RSI 추가해 줄래?', 'RSI 추가해 줄래?'],
])('"%s" asks for "%s"', (text, request) => {
  // Without a polite start nothing is cut, so "RSI 추가해 줄래?" comes back whole: `POLITE_ENDING`
  // outweighs its question mark.
  expect(requestIn(text)).toBe(request)
})

test.each([
  ["Please don't add MACD, just tell me what it says", 'add MACD', true],
  ["Don't add RSI, MACD or KDJ", 'MACD', true],
  ['MACDを追加しないで、説明して', 'MACDを追加', true],
  ['MACD 추가하지 마세요', 'MACD 추가', true],
  ['先别加MACD，说说它的意思', '加MACD', true],
  ["I don't like RSI, add MACD", 'add MACD', false],
  ['Add MACD, not RSI', 'Add MACD', false],
  ["Don't forget to add MACD", 'add MACD', false],
  ['加MACD，不要RSI', '加MACD', false],
  ['週足に変えて。でも線は消さないで', '週足に変えて。', false],
  ['不要KDJ，要MACD', '要MACD', false],
  ["I don't want to delete my alerts, just pause them", 'just pause them', false],
])('"%s" forbids "%s": %s', (text, quote, isForbidden) => expect(isForbiddenIn(text, quote)).toBe(isForbidden))
