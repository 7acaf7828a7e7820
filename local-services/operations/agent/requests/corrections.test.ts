/*
 * Holds conversations with the agent and compares what each answer changed with an expected
 * string, to see that "it", "no, the other" or "undo that" are taken to mean what was done before.
 * A conversation is mostly written as one string whose texts are split at "|" and sent one after
 * the other, since a text gets its meaning from the answers before it. The conversations share the
 * services opened at the top, and alerts set in one remain for the next. That is why the order of
 * some tests and rows matters, and why new ones that set alerts should be placed with care.
 */
import { afterAll, expect, test } from 'vitest'
import { openWorkspaces, type WorkspaceName } from './workspaces.testing.ts'

/**
 * One set of workspaces serves the whole file and is closed after the last test. In talkIn the
 * turns follow one another in one conversation, and changes come as one string joined with "; ".
 * In askIn a turn stands alone unless it is given a conversationId, and changes come as a list.
 */
const { services, askIn, talkIn } = await openWorkspaces()
afterAll(() => services.close())

/** What each answer changes. Most texts set the one before right. */
const CHANGES = [
  'add KDJ',
  'remove KDJ; add OBV',
  'set OBV #f23645',
  'set OBV #2962ff',
  'draw horizontalLine 1900',
  'erase horizontalLine 1900; draw horizontalLine 1950',
  'timeframe 1w',
  'timeframe 1mo',
  'timeframe 1w',
  'hide MACD',
  'add MACD; hide RSI',
  'type line',
  'type area',
  'watch ETH/USDT',
  'watch BTC/USDT',
]

test.each([
  [
    'en',
    'Add KDJ|No, OBV|Make it red|No, blue|Draw a line at 1900|Make it 1950|Switch to weekly|Actually, monthly|' +
      'Put that back|Hide the MACD|I meant the RSI|Line chart|No, area|Add ETH to my watchlist|Sorry, BTC',
  ],
  [
    'zh-CN',
    '加个KDJ|不对，OBV|改成红色|不，蓝色|在1900画条线|改到1950|切到周线|不对，月线|' +
      '改回来|隐藏MACD|不是MACD，是RSI|折线图|不对，面积图|把ETH加自选|说错了，BTC',
  ],
  [
    'zh-TW',
    '加個KDJ|不對，OBV|改成紅色|不，藍色|在1900畫條線|改到1950|切到週線|不對，月線|' +
      '改回來|隱藏MACD|不是MACD，是RSI|折線圖|不對，面積圖|把ETH加自選|說錯了，BTC',
  ],
  [
    'ja',
    'KDJを追加して|いや、OBV|赤にして|やっぱり青|1900に線を引いて|1950にして|週足にして|やっぱり月足|' +
      '元に戻して|MACDを隠して|間違えた、RSI|ラインチャート|いや、エリア|ETHをウォッチリストに追加|違う、BTC',
  ],
  [
    'ko',
    'KDJ 추가해줘|아니, OBV|빨간색으로 바꿔줘|아니, 파란색|1900에 선 그어줘|1950으로 바꿔줘|주봉으로|아니, 월봉|' +
      '되돌려줘|MACD 숨겨줘|아니, RSI|라인 차트|아니, 영역 차트|ETH 관심종목에 추가|아니, BTC',
  ],
])('in %s, corrections are about what was done last', async (language, texts) => {
  // The conversation is new for each language, so no correction can reach back into another row.
  const talk = talkIn('plain', { responseLanguage: language })
  const changes: string[] = []
  // The texts have to wait for one another: sent together, "No, OBV" would have no KDJ to replace.
  for (const text of texts.split('|')) changes.push((await talk.say(text)).changes)
  expect(changes).toEqual(CHANGES)
})

// Between the two averages the look of the first is changed. "And the 60" must still be heard as
// another EMA, so the 20 keeps its red and an EMA 60 is added, rather than the 20 becoming a 60 or
// the colour being set again.
test.each([
  ['en', 'Add a 20 day EMA|Make it red|And the 60'],
  ['zh-CN', '加一条20日EMA|改成红色|还有60日的'],
  ['ja', '20日EMAを追加して|赤にして|60日EMAも'],
])('in %s, another average leaves the one whose look has changed', async (language, texts) => {
  const talk = talkIn('plain', { responseLanguage: language })
  const changes: string[] = []
  for (const text of texts.split('|')) changes.push((await talk.say(text)).changes)
  expect(changes).toEqual(['add EMA 20', 'set EMA #f23645', 'add EMA 60'])
})

// Hiding the grid comes between the red RSI and the wish for the old colour, so that wish is not
// about the latest change. The third answer changes nothing itself and speaks of a card. "Cancel
// that" then follows an answer without changes, and must not reach back to the grid or the RSI.
test('the last look is taken back, and what an earlier answer has done is not cancelled', async () => {
  const talk = talkIn('plain')
  const answers: { changes: string; told: string }[] = []
  for (const text of ['Make the RSI red', 'Hide the grid', 'Put the colour back how it was', 'Cancel that']) {
    answers.push(await talk.say(text))
  }
  // Just the keys listed here are compared, so the wording of the first two answers is left open.
  expect(answers).toMatchObject([
    { changes: 'set RSI #f23645' },
    { changes: 'display showGrid false' },
    { changes: '', told: expect.stringContaining('card') },
    { changes: '', told: 'Nothing has changed.' },
  ])
})

test.each<[WorkspaceName, string, string[]]>([
  // First, since the alerts of the others stay, which wait for different prices.
  [
    'two',
    'Show bitcoin on the right|Make it weekly|Pause my alerts|Turn them back on',
    [
      'show BTC/USDT @chart-1',
      'timeframe 1w @chart-1',
      'alerts pause 600519.SH; alerts pause AAPL',
      'alerts resume 600519.SH; alerts resume AAPL',
    ],
  ],
  [
    'plain',
    'Add ETH to my watchlist|Put it in Tech|Hide the MACD|Bring it back',
    ['watch ETH/USDT', 'watch ETH/USDT', 'hide MACD', 'add MACD'],
  ],
  [
    'plain',
    'Alert me when bitcoin reaches 120k|Add it to my watchlist',
    ['alert BTC/USDT above 120000', 'watch BTC/USDT'],
  ],
  [
    'plain',
    '涨到2200提醒我|或者跌到1900|取消提醒',
    ['alert 600519.SH above 2200', 'alert 600519.SH below 1900', 'alerts remove 600519.SH'],
  ],
  ['two', '右边换成周线|左边也一样', ['timeframe 1w @chart-1', 'timeframe 1w']],
  [
    'two',
    'Show silver on the right|The silver one to 4h|The silver chart to weekly',
    ['show XAG/USD @chart-1', 'timeframe 4h @chart-1', 'timeframe 1w @chart-1'],
  ],
  [
    'empty',
    'Add 50 and 200 day averages|Make the 50 blue and the 200 red',
    ['add MA 50; add MA 200', 'set MA 50 #2962ff; set MA 200 #f23645'],
  ],
  [
    'plain',
    'Alert me at 2150 and at 1950|Cancel the first one',
    ['alert 600519.SH above 2150; alert 600519.SH below 1950', 'alerts remove 600519.SH'],
  ],
  [
    'plain',
    '移動平均線を10と30に|30は50に|10は点線で|両方とも青',
    ['set MA 10,30', 'set MA 10,50', 'set MA 10 dotted', ''],
  ],
  // Of two things, a number is about the one that has such.
  ['empty', 'Add RSI and a 50 day average|No, 60', ['add RSI; add MA 50', 'set MA 60']],
  ['empty', 'Add 20 and 50 day averages|No, 60', ['add MA 20; add MA 50', '']],
  [
    'plain',
    'Alert me at 2150 and 1950|Change it to 2200',
    ['alert 600519.SH above 2150; alert 600519.SH below 1950', ''],
  ],
  // The other averages stay as they are.
  ['plain', 'Add a 100 day average|Make it green|No, 50', ['add MA 100', 'set MA 100 #089981', 'set MA 5,10,20,50,60']],
  ['plain', '加一条120日均线|改成黄色|算了，删掉', ['add MA 120', 'set MA 120 #f5a623', 'set MA 5,10,20,60']],
  [
    'plain',
    '加50日和200日均线|50日的改成蓝色|200日的不要',
    ['add MA 50; add MA 200', 'set MA 50 #2962ff', 'set MA 5,10,20,50,60'],
  ],
  [
    'plain',
    'Alert me at 2300|No 2350|And below 1860 too',
    ['alert 600519.SH above 2300', 'alerts move 600519.SH 2350', 'alert 600519.SH below 1860'],
  ],
  ['plain', '把Tech里的都移到科技', ['']],
  [
    'plain',
    'Draw a line at 1920|Make it red|Undo that',
    [
      'draw horizontalLine 1920',
      'erase horizontalLine 1920; draw horizontalLine 1920 #f23645',
      'erase horizontalLine 1920 #f23645; draw horizontalLine 1920',
    ],
  ],
  [
    'plain',
    '在1920画条线|改成红色|都撤销',
    [
      'draw horizontalLine 1920',
      'erase horizontalLine 1920; draw horizontalLine 1920 #f23645',
      'erase horizontalLine 1920 #f23645',
    ],
  ],
  ['plain', 'Remove the 20 day average|Add it again', ['set MA 5,10,60', 'add MA 20']],
  [
    'plain',
    '跌破1870提醒我|改1880|算了不用提醒了',
    ['alert 600519.SH below 1870', 'alerts move 600519.SH 1880', 'alerts pause 600519.SH'],
  ],
  [
    'plain',
    'Draw lines at 1900, 1950 and 2100|Move the 2100 one to 2120|Remove the one at 1950',
    [
      'draw horizontalLine 1900; draw horizontalLine 1950; draw horizontalLine 2100',
      'erase horizontalLine 2100; draw horizontalLine 2120',
      'erase horizontalLine 1950',
    ],
  ],
  // The user has a line at 2000, too, which stays.
  [
    'plain',
    'Draw a line at 2000|Make it red|Remove it',
    [
      'draw horizontalLine 2000',
      'erase horizontalLine 2000; draw horizontalLine 2000 #f23645',
      'erase horizontalLine 2000 #f23645',
    ],
  ],
  ['plain', 'Mark support and resistance|Remove them', ['draw levels', 'erase levels']],
  [
    'plain',
    'Draw lines at 1900 and 1902|Remove the one at 1900',
    ['draw horizontalLine 1900; draw horizontalLine 1902', 'erase horizontalLine 1900'],
  ],
  // The price tells which of two charts is meant.
  [
    'two',
    'Open gold on the right|Make it weekly|Alert me at 3800|Alert me at 2250',
    ['show XAU/USD @chart-1', 'timeframe 1w @chart-1', 'alert XAU/USD above 3800', 'alert 600519.SH above 2250'],
  ],
  // What is taken out of a group isn't the group.
  ['plain', 'Techから外して', ['']],
  ['plain', '把成交量去掉|算了，还是留着', ['volume off', 'volume on']],
  ['plain', 'Hide the volume|And the grid', ['volume off', 'display showGrid false']],
  ['plain', 'Remove the MACD|The RSI too|Bring them all back', ['remove MACD', 'remove RSI', 'add MACD; add RSI']],
])('in "%s", "%s" goes on with what the last answer has changed', async (name, texts, expected) => {
  // Each row has its own conversation, but the services behind it are those of the rows before.
  const talk = talkIn(name)
  const changes: string[] = []
  // An answer without changes adds an empty string, so the places in the list still match the
  // texts.
  for (const text of texts.split('|')) changes.push((await talk.say(text)).changes)
  expect(changes).toEqual(expected)
})

// The counterpart of the table above: follow-ups that are easily taken too far. A row also names
// the language, since some words are unclear in just one of them. An empty string is mostly the
// point of the row: after "Wobble the RSI" is refused, "Remove it" must not take away the MACD
// added before.
test.each<[WorkspaceName, string, string, string[]]>([
  // 下の may be an alert, a line or an indicator.
  ['plain', 'ja', '2150になったら教えて|下のは削除', ['alert 600519.SH above 2150', '']],
  ['empty', 'zh-TW', '畫1900跟2100兩條線|上面那條刪掉', ['draw horizontalLine 1900; draw horizontalLine 2100', '']],
  // Nothing is gone that could come back.
  ['empty', 'en', 'Draw a line at 1900|No wait, bring it back', ['draw horizontalLine 1900', '']],
  // What was refused is what the user spoke of last.
  ['empty', 'zh-TW', '加MACD跟KD|KD不要了|換成RSI|週期9', ['add MACD; add KDJ', 'remove KDJ', '', 'set RSI 9']],
  ['empty', 'en', 'Add MACD|Wobble the RSI|Remove it', ['add MACD', '', '']],
  ['plain', 'zh-TW', '把美股科技ETF加進自選|放到科技群組', ['', '']],
  ['plain', 'en', 'Make a group named coins for them', ['']],
  ['plain', 'zh-TW', '把美股科技ETF加進自選|到600提醒我', ['', '']],
  // "The first one" is one of all that were spoken of.
  [
    'empty',
    'en',
    'Draw lines at 1700 and 1800|Delete the first one',
    ['draw horizontalLine 1700; draw horizontalLine 1800', 'erase horizontalLine 1700'],
  ],
  // Of the alerts, and not of the chart.
  ['plain', 'zh-CN', '到2200提醒我|把RSI弄得花哨一点|全删了吧', ['alert 600519.SH above 2200', '', '']],
  // These are two averages, and no prices.
  ['plain', 'en', 'Alert me if the 20 crosses under the 60', ['']],
  ['two', 'en', 'BTC on both', ['show BTC/USDT @chart-1; show BTC/USDT']],
  // "Both", "all" and "only … again" say more than what was done last.
  [
    'two',
    'zh-CN',
    '左边改成4小时|右边改成4小时|两个都换回日线',
    ['timeframe 4h; timeframe 1d @chart-1', 'timeframe 4h @chart-1', 'timeframe 1d @chart-1; timeframe 1d'],
  ],
  ['plain', 'ko', 'rsi 숨겨|macd도|rsi만 다시 보여줘|기간 21로', ['hide RSI', 'hide MACD', 'add RSI', 'set RSI 21']],
])('in "%s" (%s), "%s" touches nothing that was not meant', async (name, language, texts, expected) => {
  // The language is passed on because these rows aren't grouped by it.
  const talk = talkIn(name, { responseLanguage: language })
  const changes: string[] = []
  for (const text of texts.split('|')) changes.push((await talk.say(text)).changes)
  expect(changes).toEqual(expected)
})

// What is undone comes in reverse order: volume and grid were hidden, so the grid returns first
// and then the volume. A value goes back to what it was, so an alert moved from 2100 to 2200
// returns to 2100. A removed average is added, while one changed from 20 to 30 is restored by
// setting the full list.
test.each([
  { text: 'Hide the volume and the grid', undone: 'display showGrid true; volume on' },
  { text: 'Pause the AAPL alert', undone: 'alerts resume AAPL' },
  { text: 'Move the 2100 alert to 2200', undone: 'alerts move 600519.SH 2100' },
  { text: 'Remove the 20-day average', undone: 'add MA 20' },
  { text: 'Change the 20-day average to 30', undone: 'set MA 5,10,20,60' },
])('"$text" is undone: $undone', async ({ text, undone }) => {
  const talk = talkIn('plain')
  await talk.say(text)
  // The changes of the first answer aren't compared. Had it done nothing, there would be nothing
  // to undo and this comparison would fail.
  expect((await talk.say('Undo that')).changes).toBe(undone)
})

// Uses askIn, since the alert must still be waiting for its click when the second text arrives.
test('an alert that waits for its click is no alert yet, and the answer says so', async () => {
  const ask = askIn('plain')
  const { conversationId } = await ask('Alert me at 1850')
  // The conversationId ties this turn to the one that proposed the alert. Without it, the answer
  // couldn't know of a waiting alert at 1850.
  const turn = await ask('Pause the 1850 alert', { conversationId })
  // The pattern is tied to the start, so the answer has to open with the reason. The price is told
  // with two decimals, though the user wrote 1850.
  expect({ changes: turn.changes, told: turn.answer.interpretation }).toEqual({
    changes: [],
    told: expect.stringMatching(/^The alert at 1850\.00 still waits for your click/),
  })
})

// Last, since the alerts of the others stay.
test('所有的都暂停 is about more than the alert that was set last', async () => {
  const talk = talkIn('plain', { responseLanguage: 'zh-CN' })
  await talk.say('跌到1950提醒我')
  // This conversation sets an alert for another instrument, so a pause for AAPL shows that older
  // alerts are meant too. The rest is left open, because it depends on the alerts that earlier
  // tests have set.
  expect((await talk.say('所有的都暂停')).changes).toContain('alerts pause AAPL')
})
