// What an answer says when a request was not carried out, or when it isn't clear what it means.
import type { Texts } from '#local-services/operations/api/languages.ts'

/**
 * Callers pick an entry by its key and then a language. `satisfies` checks the languages of each
 * entry and still keeps the keys, so a misspelt key fails to compile. `{request}` stands inside
 * quotation marks here and must come without its own, unlike `{words}`. `{reason}` is the start of
 * a sentence, so it has no full stop in the languages where a comma follows. The English and
 * Korean texts of `pressForRest` begin with a space because they follow another sentence. `unsure`
 * and `pressForRest` speak of a button below, so an answer with them needs one.
 */
export const REFUSALS = {
  /** `{words}` are the user's own, each in quotation marks. */
  notUnderstood: {
    'zh-CN': '没有改动，因为没看懂{words}。',
    'zh-TW': '沒有變更，因為沒看懂{words}。',
    en: 'Nothing has changed, since this was not understood: {words}.',
    ja: '{words}がわからなかったため、何も変更していません。',
    ko: '이해하지 못한 말이 있어 아무것도 바꾸지 않았습니다: {words}.',
  },
  averageOfWeeks: {
    'zh-CN': '均线按图上的K线计算。要加周均线，请先切到周线。',
    'zh-TW': '均線按圖上的K棒計算。要加週均線，請先切到週線。',
    en: 'An average counts the candles of its chart. Switch to weekly first to add one of weeks.',
    ja: '移動平均線は、表示中のローソク足で計算します。週単位の線は、週足に切り替えてから追加してください。',
    ko: '이동평균선은 차트의 봉으로 계산합니다. 주 단위 선은 주봉으로 바꾼 뒤 추가하세요.',
  },
  pressForRest: {
    'zh-CN': '其余的可以用下面的按钮完成。',
    'zh-TW': '其餘的可以用下面的按鈕完成。',
    en: ' Press below to do the rest.',
    ja: '残りは下のボタンで実行できます。',
    ko: ' 나머지는 아래 버튼으로 실행할 수 있습니다.',
  },
  /** Said once in a conversation. */
  plainWords: {
    'zh-CN': '{reason}，所以要说得简单些，例如「隐藏 RSI」。',
    'zh-TW': '{reason}，所以要說得簡單些，例如「隱藏 RSI」。',
    en: '{reason}, so simple words work best, as in "Hide RSI".',
    ja: '{reason}、「RSIを隠して」のように簡単な言葉で頼んでください。',
    ko: "{reason} 'RSI를 숨겨 줘'처럼 간단하게 요청하세요.",
  },
  nothingChanged: {
    'zh-CN': '这一项没有改动，因为这里做不到：「{request}」。',
    'zh-TW': '這一項沒有變更，因為這裡做不到：「{request}」。',
    en: 'This has changed nothing, since it isn\'t possible here: "{request}".',
    ja: 'この操作はここではできないため、何も変更していません：「{request}」。',
    ko: "여기서는 할 수 없는 작업이라 변경하지 않았습니다: '{request}'.",
  },
  noChart: {
    'zh-CN': '没有改动，因为这个提问没有附带图表：「{request}」。',
    'zh-TW': '沒有變更，因為這個提問沒有附帶圖表：「{request}」。',
    en: 'Nothing has changed, since no chart came with this request: "{request}".',
    ja: '変更はありません。この依頼にはチャートが添えられていません：「{request}」。',
    ko: "변경 사항이 없습니다. 이 요청에는 차트가 없습니다: '{request}'.",
  },
  /** One answer holds only so many changes. */
  notAll: {
    'zh-CN': '一次回答放不下全部改动，还没有做完：「{request}」。确认后请再说一遍。',
    'zh-TW': '一次回答放不下全部變更，還沒有做完：「{request}」。確認後請再說一次。',
    en: 'Not all of these changes fit into one answer, so some are still to be made: "{request}". Ask again once these are done.',
    ja: '一度の回答に収まらない変更があり、まだ残っています：「{request}」。これらが終わったら、もう一度頼んでください。',
    ko: "한 번의 답변에 모두 담을 수 없어 아직 남은 변경이 있습니다: '{request}'. 적용한 뒤 다시 요청하세요.",
  },
  nothingAsked: {
    'zh-CN': '没有改动。',
    'zh-TW': '沒有變更。',
    en: 'Nothing has changed.',
    ja: '変更はありません。',
    ko: '변경 사항이 없습니다.',
  },
  /** "Switch to the daily chart" when the chart shows days. */
  isSoAlready: {
    'zh-CN': '这一项没有改动，因为现在已经是这样：「{request}」。',
    'zh-TW': '這一項沒有變更，因為現在已經是這樣：「{request}」。',
    en: 'This has changed nothing, since it is so already: "{request}".',
    ja: 'すでにその状態のため、何も変更していません：「{request}」。',
    ko: "이미 그렇게 되어 있어 변경하지 않았습니다: '{request}'.",
  },
  /** "Pin BTC" when it isn't there. */
  notWatched: {
    'zh-CN': '自选股里没有它，所以没有改动：「{request}」。',
    'zh-TW': '自選股裡沒有它，所以沒有變更：「{request}」。',
    en: 'Nothing has changed, since it isn\'t in your watchlist: "{request}".',
    ja: 'ウォッチリストにないため、変更はありません：「{request}」。',
    ko: "관심종목에 없어 변경하지 않았습니다: '{request}'.",
  },
  cannotWait: {
    'zh-CN': '只有预警可以带条件，所以没有做：「{request}」。',
    'zh-TW': '只有警示可以帶條件，所以沒有做：「{request}」。',
    en: 'Only alerts can have a condition, so this has not been done: "{request}".',
    ja: '条件を付けられるのはアラートだけなので、実行していません：「{request}」。',
    ko: "조건을 붙일 수 있는 것은 알림뿐이라 실행하지 않았습니다: '{request}'.",
  },
  /** "Remove RSI from the right chart" */
  onAllCharts: {
    'zh-CN': '所有图表共用同样的指标和显示方式。',
    'zh-TW': '所有圖表共用同樣的指標和顯示方式。',
    en: 'All charts share their indicators and their look.',
    ja: 'インジケーターと表示方法は、すべてのチャートで共通です。',
    ko: '지표와 표시 방식은 모든 차트에 똑같이 적용됩니다.',
  },
  /** "Step forward" */
  noReplay: {
    'zh-CN': '没有正在进行的回放，所以没有改动：「{request}」。',
    'zh-TW': '沒有正在進行的回放，所以沒有變更：「{request}」。',
    en: 'Nothing has changed, since no replay is running: "{request}".',
    ja: 'リプレイ中ではないため、変更はありません：「{request}」。',
    ko: "진행 중인 리플레이가 없어 변경하지 않았습니다: '{request}'.",
  },
  whichDay: {
    'zh-CN': '还不清楚从哪一天开始回放。请说出日期，例如「从3月2日开始回放」。',
    'zh-TW': '還不清楚從哪一天開始回放。請說出日期，例如「從3月2日開始回放」。',
    en: 'It is not clear on which day the replay is to begin. Name it, as in "Replay from March 2".',
    ja: 'どの日からリプレイするのかがわかりません。「3月2日からリプレイして」のように日付を指定してください。',
    ko: "어느 날부터 리플레이할지 분명하지 않습니다. '3월 2일부터 리플레이해 줘'처럼 날짜를 지정하세요.",
  },
  noGroup: {
    'zh-CN': '自选股里没有这个分组，所以没有改动。',
    'zh-TW': '自選股裡沒有這個群組，所以沒有變更。',
    en: 'Your watchlist has no such group, so nothing has changed.',
    ja: 'ウォッチリストにそのグループがないため、変更はありません。',
    ko: '관심종목에 그런 그룹이 없어 변경하지 않았습니다.',
  },
  whichGroup: {
    'zh-CN': '有好几个分组，还不清楚指的是哪一个。请说出它的名字。',
    'zh-TW': '有好幾個群組，還不清楚指的是哪一個。請說出它的名字。',
    en: 'You have several groups. Say the name of the one that is meant.',
    ja: 'グループが複数あります。どのグループのことか、名前で指定してください。',
    ko: '그룹이 여러 개 있습니다. 어느 그룹인지 이름으로 지정하세요.',
  },
  oneByOne: {
    'zh-CN': '自选股要逐个移除。',
    'zh-TW': '自選股要逐個移除。',
    en: 'Stocks are removed from the watchlist one by one.',
    ja: 'ウォッチリストの銘柄は、ひとつずつ削除します。',
    ko: '관심종목은 하나씩 삭제합니다.',
  },
  noOrderFlow: {
    'zh-CN': '指数没有订单流。',
    'zh-TW': '指數沒有訂單流。',
    en: 'An index has no order flow.',
    ja: '指数にはオーダーフローがありません。',
    ko: '지수에는 오더플로우가 없습니다.',
  },
  noRedo: {
    'zh-CN': '撤销过的改动不能从这里重做。在图表上按 Ctrl+Y 重做绘图，其他改动再说一遍就行。',
    'zh-TW': '復原過的變更不能從這裡重做。在圖表上按 Ctrl+Y 重做繪圖，其他變更再說一次就行。',
    en: "What was undone can't be redone from here. Press Ctrl+Y on the chart for drawings, and ask again for any other change.",
    ja: '元に戻した変更は、ここではやり直せません。描画はチャート上でCtrl+Yを押してください。ほかの変更はもう一度頼んでください。',
    ko: '되돌린 변경은 여기서 다시 실행할 수 없습니다. 드로잉은 차트에서 Ctrl+Y를 누르고, 다른 변경은 다시 요청하세요.',
  },
  whichChart: {
    'zh-CN': '还不清楚指的是哪张图：「{request}」。',
    'zh-TW': '還不清楚指的是哪張圖：「{request}」。',
    en: 'It is not clear which chart is meant: "{request}".',
    ja: 'どのチャートのことかがわかりません：「{request}」。',
    ko: "어느 차트인지 분명하지 않습니다: '{request}'.",
  },
  unsure: {
    'zh-CN': '还不确定要改什么，所以没有动：「{request}」。是下面的意思，就点一下。',
    'zh-TW': '還不確定要改什麼，所以沒有動：「{request}」。是下面的意思，就點一下。',
    en: 'It is not clear what is to change, so nothing has: "{request}". If it is what the button below says, press it.',
    ja: '何を変更するのかがはっきりしないため、何も変えていません：「{request}」。下のボタンのとおりなら、押してください。',
    ko: "무엇을 바꿀지 분명하지 않아 그대로 두었습니다: '{request}'. 아래 버튼의 뜻이 맞으면 누르세요.",
  },
  /** One that was chosen behind "@", and deleted since. */
  alertMissing: {
    'zh-CN': '这个预警已经不在了：「{request}」。',
    'zh-TW': '這個警示已經不在了：「{request}」。',
    en: 'That alert no longer exists: "{request}".',
    ja: 'そのアラートはもうありません：「{request}」。',
    ko: "그 알림은 더 이상 없습니다: '{request}'.",
  },
} satisfies Record<string, Texts>

/** Of requests about what the agent has done last. */
export const ABOUT_LAST = {
  nothing: {
    'zh-CN': '这次对话里没有可以撤回的改动。',
    'zh-TW': '這次對話裡沒有可以復原的變更。',
    en: 'Nothing has been changed in this conversation that could be taken back.',
    ja: 'この会話には、元に戻せる変更がありません。',
    ko: '이 대화에는 되돌릴 변경이 없습니다.',
  },
  waits: {
    'zh-CN': '那项改动还在等你确认，什么都没有变。',
    'zh-TW': '那項變更還在等你確認，什麼都沒有變。',
    en: 'That change still waits for your click, so nothing has happened yet.',
    ja: 'その変更はまだ確認待ちのため、何も変わっていません。',
    ko: '그 변경은 아직 확인을 기다리고 있어 바뀐 것이 없습니다.',
  },
  earlierWaits: {
    'zh-CN': '先前 {price} 的预警还在等你确认。不需要的话，点它卡片上的「取消」。',
    'zh-TW': '先前 {price} 的警示還在等你確認。不需要的話，點它卡片上的「取消」。',
    en: 'The alert at {price} still waits for your click. If you don\'t need it, press "Cancel" on its card.',
    ja: '先ほどの{price}のアラートはまだ確認待ちです。不要な場合は、そのカードの「キャンセル」を押してください。',
    ko: "앞서 제안한 {price} 알림은 아직 확인을 기다리고 있습니다. 필요하지 않으면 그 카드의 '취소'를 누르세요.",
  },
  which: {
    'zh-CN': '还不清楚指的是哪个指标。请说出名称，例如「去掉 RSI」。',
    'zh-TW': '還不清楚指的是哪個指標。請說出名稱，例如「去掉 RSI」。',
    en: 'It is not clear which indicator is meant. Name it, as in "Remove RSI".',
    ja: 'どのインジケーターのことかがわかりません。「RSIを削除して」のように指定してください。',
    ko: "어느 지표인지 분명하지 않습니다. 'RSI를 삭제해 줘'처럼 이름을 지정하세요.",
  },
  whichAverage: {
    'zh-CN': '还不清楚指的是哪条均线。请连同周期再说一次，例如「加一条30日均线」或「去掉20日均线」。',
    'zh-TW': '還不清楚指的是哪條均線。請連同週期再說一次，例如「加一條30日均線」或「去掉20日均線」。',
    en: 'It is not clear which average is meant. Ask again with its period, as in "Add a 30-day average" or "Remove the 20-day average".',
    ja: 'どの移動平均線のことかがわかりません。「30日移動平均線を追加して」や「20日移動平均線を削除して」のように、期間を付けてもう一度指定してください。',
    ko: "어느 이동평균선인지 분명하지 않습니다. '30일 이동평균선을 추가해 줘'나 '20일 이동평균선을 삭제해 줘'처럼 기간을 붙여 다시 말씀해 주세요.",
  },
  onCard: {
    'zh-CN': '点那项改动卡片上的「撤销」，就会恢复原样。',
    'zh-TW': '點那項變更卡片上的「復原」，就會恢復原樣。',
    en: 'Press "Undo" on the card of that change, and all is as before.',
    ja: 'その変更のカードにある「元に戻す」を押すと、元の状態に戻ります。',
    ko: "그 변경 카드의 '실행 취소'를 누르면 이전 상태로 돌아갑니다.",
  },
  onCards: {
    'zh-CN': '有些改动要在各自的卡片上撤销。',
    'zh-TW': '有些變更要在各自的卡片上復原。',
    en: 'Some changes have to be undone on their own cards.',
    ja: '一部の変更は、それぞれのカードで元に戻してください。',
    ko: '일부 변경은 각 카드에서 되돌려야 합니다.',
  },
  onChart: {
    'zh-CN': '绘图要在图表上撤销：按 Ctrl+Z（Mac 上是 ⌘Z），手机上点撤销箭头。',
    'zh-TW': '繪圖要在圖表上復原：按 Ctrl+Z（Mac 上是 ⌘Z），手機上點復原箭頭。',
    en: 'Undo drawings on the chart itself: press Ctrl+Z (⌘Z on a Mac), or the undo arrow on a phone.',
    ja: '描画はチャート上で元に戻します。Ctrl+Z（Macでは⌘Z）、スマートフォンでは元に戻す矢印を押してください。',
    ko: '드로잉은 차트에서 되돌립니다. Ctrl+Z(Mac은 ⌘Z)를 누르거나 휴대폰에서는 실행 취소 화살표를 누르세요.',
  },
  stays: {
    'zh-CN': '那项改动无法撤销，会保持现状。',
    'zh-TW': '那項變更無法復原，會維持現狀。',
    en: 'That change cannot be undone, so it stays.',
    ja: 'その変更は元に戻せないため、そのまま残ります。',
    ko: '그 변경은 되돌릴 수 없어 그대로 유지됩니다.',
  },
} satisfies Record<string, Texts>

/**
 * Has no placeholders, so it can be shown as it stands. Unlike the text for alerts below, it
 * doesn't ask for a name or a price: the way out that it offers is to select the drawing on the
 * chart. It covers both changing and deleting, so one text serves either request. It belongs to
 * drawings, while the marks of the agent have their own texts further down.
 */
export const WHICH_DRAWING: Texts = {
  'zh-CN': '还不清楚指的是哪一条。在图上选中它，就可以修改或删除。',
  'zh-TW': '還不清楚指的是哪一條。在圖上選取它，就可以修改或刪除。',
  en: 'It is not clear which one is meant. Select it on the chart to change or delete it.',
  ja: 'どれのことかがわかりません。チャートで選択すると、変更や削除ができます。',
  ko: '어느 것인지 분명하지 않습니다. 차트에서 선택하면 변경하거나 삭제할 수 있습니다.',
}

/**
 * The 2100 is part of the example and is not filled in, so it is the same whatever alerts there
 * are. The text offers two ways to say which alert is meant, by its instrument or by its price,
 * and the example shows the second. Users are likely to repeat the example with their own number,
 * so a new wording should still be a request that the agent understands, in each of the five
 * languages.
 */
export const WHICH_ALERT: Texts = {
  'zh-CN': '还不清楚指的是哪个预警。请说出标的或价位，例如「删除 2100 的预警」。',
  'zh-TW': '還不清楚指的是哪個警示。請說出標的或價位，例如「刪除 2100 的警示」。',
  en: 'It is not clear which alert is meant. Name its instrument or its price, as in "Delete the alert at 2100".',
  ja: 'どのアラートのことかがわかりません。「2100のアラートを削除して」のように、銘柄か価格で指定してください。',
  ko: "어느 알림인지 분명하지 않습니다. '2100 알림을 삭제해 줘'처럼 종목이나 가격을 지정하세요.",
}

/** Of requests for alerts. */
export const ABOUT_ALERT = {
  isAtPercent: {
    'zh-CN': '较现价 {change} 就是 {price}。',
    'zh-TW': '較現價 {change} 就是 {price}。',
    en: '{change} from the present price is {price}.',
    ja: '現在値から{change}の価格は{price}です。',
    ko: '현재가 대비 {change} 가격은 {price}입니다.',
  },
  canWaitFor: {
    'zh-CN': '预警可以等一个价位、一个涨跌幅或一个指标信号，例如「跌破1900提醒我」或「MACD金叉时提醒我」。',
    'zh-TW': '警示可以等一個價位、一個漲跌幅或一個指標訊號，例如「跌破1900提醒我」或「MACD黃金交叉時提醒我」。',
    en: 'An alert can wait for a price, for a change in percent or for an indicator, as in "Alert me below 1900" or "Alert me when MACD makes a golden cross".',
    ja: 'アラートは、価格、騰落率、インジケーターのサインを待つことができます。例：「1900を下回ったら知らせて」「MACDがゴールデンクロスしたら知らせて」',
    ko: "알림은 가격, 등락률, 지표 신호를 기다릴 수 있습니다. 예: '1900 아래로 내려가면 알려 줘', 'MACD 골든크로스가 나오면 알려 줘'",
  },
  lastDay: {
    'zh-CN': '预警的最后有效日在它的编辑窗口里设置。',
    'zh-TW': '警示的最後有效日在它的編輯視窗裡設定。',
    en: 'The last day of an alert is set in its editor.',
    ja: 'アラートの有効期限は、編集画面で設定します。',
    ko: '알림의 마지막 날은 편집 창에서 설정합니다.',
  },
  isThere: {
    'zh-CN': '价格已经到了 {price}，所以没有为它设预警。',
    'zh-TW': '價格已經到了 {price}，所以沒有為它設警示。',
    en: 'The price has reached {price} already, so no alert is set for it.',
    ja: '価格はすでに{price}に達しているため、そのアラートは設定していません。',
    ko: '이미 {price}에 도달해 해당 알림은 설정하지 않았습니다.',
  },
} satisfies Record<string, Texts>

/**
 * Names the four things that can be drawn on request: a trend line, key levels, a Fibonacci
 * retracement and a horizontal line at a price. The list is written out in each language and not
 * built from the code that draws, so a further kind means changing all five sentences. The 2000 is
 * a fixed example, not a placeholder. Everything else is left to the drawing tools, which the text
 * places at the left of the chart, so it also depends on where the page has them.
 */
export const CAN_DRAW: Texts = {
  'zh-CN':
    '能画的有：趋势线、关键价位、斐波那契回撤，以及某个价位的水平线，例如「在 2000 画一条线」。其他图形在左侧的绘图工具里。',
  'zh-TW':
    '能畫的有：趨勢線、關鍵價位、費波那契回檔，以及某個價位的水平線，例如「在 2000 畫一條線」。其他圖形在左側的繪圖工具裡。',
  en: 'A trend line, the key levels, a Fibonacci retracement, or a line at a price can be drawn, as in "Draw a line at 2000". For other shapes, take a drawing tool at the left of the chart.',
  ja: 'トレンドライン、節目となる価格、フィボナッチ・リトレースメント、「2000に線を引いて」のような水平線を描けます。ほかの図形は左側の描画ツールにあります。',
  ko: "추세선, 주요 가격대, 피보나치 되돌림, '2000에 선을 그려 줘'처럼 특정 가격의 수평선을 그릴 수 있습니다. 다른 도형은 왼쪽 드로잉 도구에 있습니다.",
}

/** The page alone knows the older ones, and the notes that are pinned inside an indicator's panel. */
export const OTHER_MARKS: Texts = {
  'zh-CN': '这里只能清除这次对话在图上画的标注。其他标注，点图上的「Agent 标注」就能清除。',
  'zh-TW': '這裡只能清除這次對話在圖上畫的標註。其他標註，點圖上的「Agent 標註」就能清除。',
  en: 'Only marks that this conversation has drawn over the prices can be removed from here. "Agent marks" on the chart clears all others.',
  ja: 'ここで消せるのは、この会話で価格の上に描いたマークだけです。ほかのマークは、チャート上の「エージェントのマーク」から消せます。',
  ko: "여기서는 이 대화에서 가격 위에 그린 표시만 지울 수 있습니다. 다른 표시는 차트의 '에이전트 표시'에서 지울 수 있습니다.",
}

/**
 * `{tab}` follows the word for settings directly, inside the quotation marks, so its value must
 * bring its own space or separator. With " > Chart" the English text reads "Settings > Chart", and
 * with an empty value just "Settings". The three settings that can be changed from a conversation
 * are spelled out in each language: the theme, the colours of rising and falling prices, and the
 * type of new charts. If a fourth is added, all five sentences have to name it, or they will send
 * the user elsewhere for it.
 */
export const OTHER_SETTINGS: Texts = {
  'zh-CN': '这里只能改主题、涨跌颜色和新图表的类型。其他能改的都在「设置{tab}」里。',
  'zh-TW': '這裡只能改主題、漲跌顏色和新圖表的類型。其他能改的都在「設定{tab}」裡。',
  en: 'Only the theme, the colours of rising and falling prices and the type of new charts can be changed here. All other settings stand under "Settings{tab}".',
  ja: 'ここで変更できるのは、テーマ、値上がり・値下がりの色、新しいチャートの種類だけです。ほかの設定はすべて「設定{tab}」にあります。',
  ko: "여기서는 테마, 상승·하락 색, 새 차트의 유형만 바꿀 수 있습니다. 다른 설정은 모두 '설정{tab}'에 있습니다.",
}

/**
 * States only what the chart holds. It doesn't say that nothing has changed, as many of the
 * refusals above do, so it can also stand as the plain answer to a question about the indicators.
 * It has no placeholder and doesn't repeat the request, so where several requests are answered
 * together, the reader can't tell from this text alone which of them it belongs to.
 */
export const NO_INDICATORS: Texts = {
  'zh-CN': '图上没有指标。',
  'zh-TW': '圖上沒有指標。',
  en: 'The chart has no indicators.',
  ja: 'チャートにインジケーターはありません。',
  ko: '차트에 지표가 없습니다.',
}

/** "Hide it" behind a line that an answer has drawn. */
export const HIDES_MARKS: Texts = {
  'zh-CN': '没有改动。点图上「Agent 标注」旁边的眼睛，就能隐藏或显示它们。',
  'zh-TW': '沒有變更。點圖上「Agent 標註」旁邊的眼睛，就能隱藏或顯示它們。',
  en: 'Nothing has changed. Press the eye beside "Agent marks" on the chart to hide or show them.',
  ja: '変更はありません。チャート上の「エージェントのマーク」の横にある目を押すと、表示と非表示を切り替えられます。',
  ko: "변경 사항이 없습니다. 차트의 '에이전트 표시' 옆에 있는 눈을 누르면 숨기거나 표시할 수 있습니다.",
}

/**
 * Speaks of the user's own drawings, and each language says so: "你的", "自分の", "직접 그린". It can
 * therefore be true while marks of the agent are still to be seen, for which OTHER_MARKS and
 * HIDES_MARKS have the words. Dropping that word in a translation would make the sentence
 * contradict such a chart. It also speaks of this one chart, and says nothing of drawings on
 * others.
 */
export const NO_DRAWINGS: Texts = {
  'zh-CN': '这张图上没有你的绘图。',
  'zh-TW': '這張圖上沒有你的繪圖。',
  en: 'You have no drawings on this chart.',
  ja: 'このチャートに自分の描画はありません。',
  ko: '이 차트에 직접 그린 드로잉이 없습니다.',
}
