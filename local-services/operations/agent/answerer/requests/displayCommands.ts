// Requests that change how the charts are drawn, open a panel beside them, or replay them.
import type { WorkspaceChange } from '#local-services/operations/agent/tools/actions/workspaceTools.ts'
import { sameText, type Texts } from '#local-services/operations/api/languages.ts'
import type { ChartType, ScaleType } from '#packages/core/chart/ChartSettings.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { datesInQuestion } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { anyWordOf, holdsAny } from '#local-services/operations/agent/answerer/words.ts'

/** The first row with a word of the request counts. `verb` says what has to be asked of it. */
const CHANGES: readonly { verb: 'show' | 'hide' | 'open'; words: Texts; change: WorkspaceChange }[] = [
  ...Object.entries({
    hollow: '空心K线|空心K線|空心K棒|空心蜡烛|空心蠟燭|hollow candles|hollow candlesticks|中空足|할로우 캔들',
    heikinashi: '平均K线|平均K線|平均K棒|heikin ashi|heikin-ashi|平均足|하이킨아시',
    renko: '砖形图|磚形圖|renko|練行足|렌코',
    area: '面积图|面積圖|山形图|area chart|エリアチャート|영역 차트',
    ohlc: '美国线|美國線|竹节线|ohlc bars|bar chart|バーチャート|바 차트',
    line: '折线图|折線圖|收盘线|收盤線|线形图|線形圖|line chart|ラインチャート|라인 차트',
    candle: '蜡烛图|蠟燭圖|普通K线|实心K线|candles|candlesticks|candlestick chart|ローソク足チャート|캔들 차트',
  }).map(([chartType, words]) => ({
    verb: 'show' as const,
    words: sameText(words),
    change: { what: 'chart_type' as const, chartType: chartType as ChartType },
  })),
  ...Object.entries({
    log: '对数|對數|log scale|logarithmic|logarithmic scale|対数|로그',
    percent: '百分比坐标|百分比座標|percent scale|percentage scale|パーセント目盛|퍼센트 축',
    linear: '普通坐标|普通座標|线性坐标|線性座標|linear scale|normal scale|通常の目盛|일반 축',
  }).map(([scale, words]) => ({
    verb: 'show' as const,
    words: sameText(words),
    change: { what: 'scale' as const, scale: scale as ScaleType },
  })),
  {
    verb: 'hide',
    words: sameText('成交量|volume|volume bars|volume pane|出来高|거래량'),
    change: { what: 'volume', shown: false },
  },
  {
    verb: 'show',
    words: sameText('成交量柱|成交量副图|成交量副圖|volume bars|volume pane|出来高バー|거래량 막대'),
    change: { what: 'volume', shown: true },
  },
  {
    verb: 'hide',
    words: sameText('网格|網格|格线|格線|grid lines|gridlines|the grid|グリッド|격자'),
    change: { what: 'switches', switches: { showGrid: false } },
  },
  {
    verb: 'show',
    words: sameText('网格|網格|格线|格線|grid lines|gridlines|the grid|グリッド|격자'),
    change: { what: 'switches', switches: { showGrid: true } },
  },
  ...Object.entries({
    orderflow: '订单流|訂單流|order flow|オーダーフロー|오더플로우',
    dragon: '龙虎榜|龍虎榜|dragon-tiger list|dragon tiger list|용호방',
    alerts: '预警|警示|alerts|アラート|알림',
    news: '资讯|新闻|新聞|news|ニュース|뉴스',
    watchlist: '自选股|自選股|自选|自選|watchlist|watch list|ウォッチリスト|관심종목',
    review: '复盘|複盤|review|daily review|振り返り|복기',
    education: '课程|課程|教学|教學|lessons|レッスン|강의',
    script_editor:
      '脚本编辑器|腳本編輯器|脚本工作室|腳本工作室|script editor|script studio|スクリプトスタジオ|스크립트 스튜디오',
  }).map(([panel, words]) => ({
    verb: 'open' as const,
    words: sameText(words),
    change: { what: 'panel' as const, panel },
  })),
]
/**
 * Keeps the order of `CHANGES`, which decides when words overlap: "show hollow candles" also holds
 * "candles", and gets hollow ones because that row stands before the one for plain candles. A new
 * row with a longer name has to go above the row whose words it contains.
 */
const ROWS = CHANGES.map((row) => ({ ...row, pattern: anyWordOf(row.words) }))

/** "Renko with a brick size of 10", or of 1%. */
const BRICK_SIZE =
  /(?:bricks?(?: size)?|[砖磚](?:[块塊]|形)?(?:的)?(?:大小|高度|尺寸)|レンガ(?:の(?:大きさ|サイズ|幅))?|벽돌 크기)\D{0,6}(\d+(?:\.\d+)?)\s*(%)?/i

const REPLAY = anyWordOf({ 'zh-CN': '回放', 'zh-TW': '回放', en: 'replay', ja: 'リプレイ', ko: '리플레이' })
/**
 * These count only beside a word of `REPLAY`, so broad ones such as "open" or "从" do no harm to
 * other requests: "从3月回放" is a start, though it has no other verb.
 */
const START = anyWordOf({
  'zh-CN': '开始|启动|打开|从',
  'zh-TW': '開始|啟動|開啟|打開|從',
  en: 'start|begin|open|run',
  ja: '開始|始めて',
  ko: '시작',
})
const END = anyWordOf({
  'zh-CN': '退出|结束|停止|关闭|关掉',
  'zh-TW': '退出|結束|停止|關閉|關掉',
  en: 'stop|end|exit|quit|leave|close',
  ja: '終了|やめて|停止',
  ko: '종료|중지|끝내',
})

/**
 * A word from here isn't enough for a zoom. The request must name days too, since "只看" may just as
 * well stand before a chart type.
 */
const ZOOM = anyWordOf({
  'zh-CN': '放大到|缩放到|只看|只显示|定位到|跳到',
  'zh-TW': '放大到|縮放到|只看|只顯示|定位到|跳到',
  en: 'zoom to|zoom in on|zoom into|scroll to|jump to',
  ja: 'ズーム|移動して',
  ko: '확대|이동해',
})

/** Returns false when the request is about something else. */
export async function changeDisplay(
  answering: Answering,
  question: string,
  asks: Record<'show' | 'hide' | 'open', boolean>,
): Promise<boolean> {
  // Three readings are tried in turn: a replay, a span of days, then the table. The first that
  // fits ends the work. The trimmed request goes along with each tool call as its `quote`.
  const quote = question.trim()
  if (holdsAny(question, REPLAY) && (holdsAny(question, START) || holdsAny(question, END))) {
    // An ending word wins over a starting one: "open the chart and stop the replay" holds both
    // "open" and "stop", and exits.
    const op = holdsAny(question, END) ? 'exit' : 'start'
    await answering.use('control_replay', {
      quote,
      op,
      ...(op === 'start' && { from: replayStart(answering, question) }),
    })
    // True says that the request was understood, not that the tool accepted it, as the result of
    // `use` isn't looked at here.
    return true
  }
  // Without days the span is undefined, and the request goes on to the table.
  const span = holdsAny(question, ZOOM) ? spanIn(answering, question) : undefined
  if (span) {
    await answering.use('set_chart_view', { quote, op: 'zoom_range', ...span })
    return true
  }
  // The verb has to be asked for as well, so "hide the grid" passes over the row that shows it. If
  // both verbs are asked for, the hiding row wins, as it stands first.
  const row = ROWS.find(({ verb, pattern }) => asks[verb] && holdsAny(question, pattern))
  // No tool has been used by now, so the caller is free to try another reading.
  if (!row) return false
  await answering.use('set_workspace', { quote, change: row.change })
  // "Renko with a brick size of 10" gives `size` "10" and no `isPercent`, hence a fixed size of
  // 10; "brick size 1%" gives a percentage of 1. Without a size both are undefined.
  const [, size, isPercent] = BRICK_SIZE.exec(question) ?? []
  if (size && row.change.what === 'chart_type' && row.change.chartType === 'renko') {
    const settings = isPercent
      ? { renkoBrickSizeMode: 'percent', renkoPercentBrickSize: Number(size) }
      : { renkoBrickSizeMode: 'fixed', renkoFixedBrickSize: Number(size) }
    // A second change, made after the chart type is set, because one change carries either the
    // type or the settings.
    await answering.use('set_workspace', { quote, change: { what: 'settings', settings } })
  }
  return true
}

/** The days that the request names, on the chart's instrument. */
function spanIn({ reading }: Answering, question: string): { from: string; to: string } | undefined {
  const { catalogue } = reading.markets
  const days = datesInQuestion(question, catalogue.day)
  // The request must come with a chart context, or this throws. The schedule is the instrument's
  // own, since it sets when a day's bar begins.
  const schedule = catalogue.find(reading.request.context!.instrumentId)?.schedule
  // Callers have their own way on from here: a zoom is dropped, and a replay starts in the middle
  // of the chart.
  if (!days || !schedule) return undefined
  // The end of the last day, since its bars lie within it.
  const [from, to] = [schedule.dailyBarTime(days.from), schedule.dailyBarTime(days.to + 1)]
  return { from: new Date(from).toISOString(), to: new Date(to).toISOString() }
}

/** On the day that the request names, else in the middle of what the chart shows. */
function replayStart(answering: Answering, question: string): string {
  // Only the beginning of a named span is used. With no span, a chart showing 1000 to 3000 ms
  // starts its replay at 2000.
  const { visibleFromMs, visibleToMs } = answering.reading.request.context!
  // "From last month" names its beginning.
  return (
    spanIn(answering, question.replaceAll(/\bfrom /gi, ''))?.from ??
    new Date((visibleFromMs + visibleToMs) / 2).toISOString()
  )
}
