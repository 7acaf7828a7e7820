// What the answerer without a model can do to the charts. It understands plain requests, and each needs a verb: "How is
// the weekly chart?" changes nothing.
import { shapesOfLevels } from '#local-services/operations/agent/actions/shapesOfLevels.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import { LANGUAGES, type Texts } from '#local-services/operations/api/languages.ts'
import { lookUp } from '#local-services/data/catalogue/searchCatalogue.ts'
import type { AgentIndicators } from '#packages/core/agent/workspaceState.ts'
import type { CHART_GRIDS } from '#packages/core/agent/actions/ChartOp.ts'
import { getIndicatorMeta } from '#packages/core/indicators/indicatorMeta.ts'
import type { AdvancedIndicatorType } from '#packages/core/indicators/IndicatorConfig.ts'
import type { Answering } from './Answering.ts'
import { withoutDates } from './datesInQuestion.ts'
import { changeDisplay } from './displayCommands.ts'
import { tellUnreadable } from './instrumentTopics.ts'
import { namesInQuestion, UNCLEAR } from './namesInQuestion.ts'
import { tellTrendLine } from './patternTopics.ts'
import { findTopic, tellExtremesOf } from './topics.ts'
import { anyWordOf, ASKS_NOTHING, holdsAny, priceIn } from './words.ts'

/**
 * Shares words such as "open" with GO, and what else the text names decides between them. "Open
 * MACD" adds an indicator, while "Open AAPL" over the chart of another instrument fails the
 * isAboutChart test in changeCharts and can get as far as openInstrument.
 */
const ADD = anyWordOf({
  'zh-CN': '打开|加上|添加|加入|加个|加一个|加|开启|显示|叠加',
  'zh-TW': '開啟|加上|新增|加入|加個|加一個|加|打開|顯示|疊加',
  en: 'add|open|put|turn on|switch on|overlay|display|enable',
  ja: '追加|開いて|表示して|オンにして|加えて|出して',
  ko: '추가|열어|켜|표시해|넣어',
})
/**
 * Wins over ADD and SET when changeCharts picks the op. If ADD matches as well, indicatorChanges
 * reads the verbs again clause by clause.
 */
const REMOVE = anyWordOf({
  'zh-CN': '去掉|关闭|关掉|关了|删除|删掉|删了|移除|清除|清空|擦掉|取消|隐藏',
  'zh-TW': '去掉|關閉|關掉|關了|刪除|刪掉|刪了|移除|清除|清空|擦掉|取消|隱藏',
  en: 'remove|close|delete|hide|turn off|switch off|erase|clear|take away',
  ja: '削除|消して|外して|閉じて|オフにして|消去',
  ko: '삭제|제거|지워|꺼|닫아|없애',
})
/**
 * Lets a text change the timeframe, the grid or the instrument. openInstrument also blanks these
 * words to lay bare the name, so the pattern needs the g flag: replaceAll throws a TypeError
 * without it.
 */
const GO = anyWordOf({
  'zh-CN': '切换到|切换成|切到|切换|换成|换到|改成|改为|调到|看|用|打开',
  'zh-TW': '切換到|切換成|切到|切換|換成|換到|改成|改為|調到|看|用|開啟|打開',
  en: 'go to|switch to|change to|change it to|set to|move to|go back to|use|show|show me|open|take me to',
  ja: '切り替え|変えて|変更|にして|表示して|開いて|見せて',
  ko: '바꿔|전환|변경|보여|열어|로 가',
})
/** Whatever follows one of these is meant to be a name, also one that is listed nowhere. */
const OPEN = anyWordOf({
  'zh-CN': '打开|切换到|换成|换到',
  'zh-TW': '開啟|打開|切換到|換成|換到',
  en: 'open|switch to|change to|go to|take me to',
  ja: '開いて|切り替え',
  ko: '열어|전환',
})
/**
 * Counts as opening in changeCharts, because new parameters reach an indicator through the same
 * op. A bare "Change RSI" yields no request, since without a verb of ADD there must be a parameter
 * to change.
 */
const SET = anyWordOf({
  'zh-CN': '改成|改为|设成|设为|设置为|调成|调到|调为',
  'zh-TW': '改成|改為|設成|設為|設定為|調成|調到|調為',
  en: 'set|change|adjust|make',
  ja: '変えて|変更|設定して',
  ko: '바꿔|변경|설정해',
})
const MARK = anyWordOf({
  'zh-CN': '标出|标记|标注|标上|标在|标到|画出|画上|画在|画到|标一下|画一下|画一条|画条|画根|画一根|画个',
  'zh-TW': '標出|標記|標註|標上|標在|標到|畫出|畫上|畫在|畫到|標一下|畫一下|畫一條|畫條|畫根|畫一根|畫個',
  en: 'mark|draw|plot|annotate',
  ja: '描いて|引いて|マークして|示して|印を',
  ko: '표시해|그려|그어',
})
/**
 * Tells the user's drawings from those of the agent: "Delete my lines" goes to
 * edit_member_drawings, and "Delete your lines", by the next list, to erase_chart_drawings.
 */
const OWN = anyWordOf({ 'zh-CN': '我的|我', 'zh-TW': '我的|我', en: 'my|mine', ja: '私の|自分の', ko: '내|제' })
const AGENTS = anyWordOf({
  'zh-CN': '你的|你画的|你标的',
  'zh-TW': '你的|你畫的|你標的',
  en: 'your|yours|the marks|these marks',
  ja: 'あなたの|エージェントの|マーク',
  ko: '네가|에이전트|표시한',
})

/**
 * Tested before the other kinds of marks, so "Mark the high and low" draws the key levels and not
 * the extremes of a day.
 */
const LEVELS = anyWordOf({
  'zh-CN': '关键价位|关键位|支撑|阻力|压力位|压力|高低点|高点|低点',
  'zh-TW': '關鍵價位|關鍵位|支撐|壓力|阻力|高低點|高點|低點',
  en: 'level|levels|key level|key levels|support|resistance|highs and lows|high and low',
  ja: '節目|支持線|抵抗線|サポート|レジスタンス',
  ko: '주요 가격대|가격대|지지선|저항선|지지|저항',
})

/**
 * Too general to act on alone: changeCharts draws for it only when the text also holds a price.
 */
const LINES = anyWordOf({ 'zh-CN': '线', 'zh-TW': '線', en: 'line|lines', ja: '線|ライン', ko: '선' })
const ALL_INDICATORS = anyWordOf({
  'zh-CN': '所有指标|全部指标|所有的指标|指标都|指标全|清空图表',
  'zh-TW': '所有指標|全部指標|所有的指標|指標都|指標全',
  en: 'all indicators|all the indicators|all my indicators|every indicator|clear the chart|clean the chart|remove everything',
  ja: 'すべてのインジケーター|全部のインジケーター',
  ko: '모든 지표|지표 전부',
})
const ALL = anyWordOf({
  'zh-CN': '所有|全部',
  'zh-TW': '所有|全部',
  en: 'all|every',
  ja: 'すべて|全部',
  ko: '모든|전부',
})
const EXTREMES = anyWordOf({
  'zh-CN': '最高|最低',
  'zh-TW': '最高|最低',
  en: 'high|low|highest|lowest',
  ja: '高値|安値',
  ko: '고가|저가',
})
const HIGH = /high|高|고가/i
/**
 * The word boundary keeps "below" and "slow" from counting as a low, while "lowest" still does.
 */
const LOW = /\blow|低|安値|저가/i
/**
 * Narrower than MARK. The reply that lists what can be drawn is for verbs of drawing, and "Mark
 * this" does not bring it up.
 */
const DRAW = /画|畫|\bdraw\b|描い|引い|그려|그어/i
const CAN_DRAW: Texts = {
  'zh-CN':
    '能画的有：趋势线、关键价位、斐波那契回撤，以及某个价位的水平线，例如「在 2000 画一条线」。其他图形在左侧的绘图工具里。',
  'zh-TW':
    '能畫的有：趨勢線、關鍵價位、費波那契回檔，以及某個價位的水平線，例如「在 2000 畫一條線」。其他圖形在左側的繪圖工具裡。',
  en: 'A trend line, the key levels, a Fibonacci retracement, or a line at a price can be drawn, as in "Draw a line at 2000". For other shapes, take a drawing tool at the left of the chart.',
  ja: 'トレンドライン、節目となる価格、フィボナッチ・リトレースメント、「2000に線を引いて」のような水平線を描けます。ほかの図形は左側の描画ツールにあります。',
  ko: "추세선, 주요 가격대, 피보나치 되돌림, '2000에 선을 그려 줘'처럼 특정 가격의 수평선을 그릴 수 있습니다. 다른 도형은 왼쪽 드로잉 도구에 있습니다.",
}
/**
 * Matches "20日线" and "5周均线". The first contains "日线", a word for daily bars, so without this
 * pattern a request for a 20-day average would also switch the chart to 1d.
 */
const AVERAGE_DAYS = /\d+\s*[日周週天](?:均)?[线線]/g

/** By the ids of the workspace. A longer word wins over one that it contains. */
const TIMEFRAMES: Record<string, Texts> = {
  intraday: { 'zh-CN': '分时', 'zh-TW': '分時', en: 'intraday', ja: '日中足', ko: '당일' },
  '1m': {
    'zh-CN': '1分钟|1分|一分钟',
    'zh-TW': '1分鐘|1分|一分鐘',
    en: '1m|1 min|1 minute|1-minute',
    ja: '1分足|1分',
    ko: '1분봉|1분',
  },
  '5m': {
    'zh-CN': '5分钟|5分|五分钟',
    'zh-TW': '5分鐘|5分|五分鐘',
    en: '5m|5 min|5 minute|5 minutes|5-minute',
    ja: '5分足|5分',
    ko: '5분봉|5분',
  },
  '15m': {
    'zh-CN': '15分钟|15分|十五分钟',
    'zh-TW': '15分鐘|15分|十五分鐘',
    en: '15m|15 min|15 minute|15 minutes|15-minute',
    ja: '15分足|15分',
    ko: '15분봉|15분',
  },
  '30m': {
    'zh-CN': '30分钟|30分|三十分钟',
    'zh-TW': '30分鐘|30分|三十分鐘',
    en: '30m|30 min|30 minute|30 minutes|30-minute',
    ja: '30分足|30分',
    ko: '30분봉|30분',
  },
  '1h': {
    'zh-CN': '1小时|一小时|小时线|小时图|60分钟',
    'zh-TW': '1小時|一小時|小時線|小時圖|60分鐘',
    en: '1h|1 h|1 hour|1-hour|hourly|one hour',
    ja: '1時間足|1時間|時間足',
    ko: '1시간봉|1시간|시간봉',
  },
  '2h': {
    'zh-CN': '2小时|两小时',
    'zh-TW': '2小時|兩小時',
    en: '2h|2 h|2 hours|2 hour|2-hour',
    ja: '2時間足|2時間',
    ko: '2시간봉|2시간',
  },
  '4h': {
    'zh-CN': '4小时|四小时',
    'zh-TW': '4小時|四小時',
    en: '4h|4 h|4 hours|4 hour|4-hour|four hour',
    ja: '4時間足|4時間',
    ko: '4시간봉|4시간',
  },
  '1d': { 'zh-CN': '日线|日K|日图', 'zh-TW': '日線|日K|日圖', en: '1d|daily|day chart', ja: '日足', ko: '일봉' },
  '1w': { 'zh-CN': '周线|周K|周图', 'zh-TW': '週線|周線|週K|週圖', en: '1w|weekly|week chart', ja: '週足', ko: '주봉' },
  '1mo': { 'zh-CN': '月线|月K|月图', 'zh-TW': '月線|月K|月圖', en: '1mo|monthly|month chart', ja: '月足', ko: '월봉' },
  '1q': { 'zh-CN': '季线', 'zh-TW': '季線', en: 'quarterly', ja: '四半期足', ko: '분기봉' },
  '1y': { 'zh-CN': '年线图|年K', 'zh-TW': '年線圖|年K', en: 'yearly|annual chart', ja: '年足', ko: '연봉' },
}

/**
 * Derived from the list of grids in the core package, so a key in the table below that is not in
 * that list fails to compile. Partial lets a grid go without words.
 */
type Grid = (typeof CHART_GRIDS)[number]
const GRIDS: Partial<Record<Grid, Texts>> = {
  '1x1': {
    'zh-CN': '一张图|单图|1张图|一个图表',
    'zh-TW': '一張圖|單圖|1張圖|一個圖表',
    en: 'one chart|single chart|1 chart|a single chart',
    ja: 'チャートを1つ|1つのチャート|1画面',
    ko: '차트 하나|차트 1개',
  },
  '1x2': {
    'zh-CN': '两张图|两个图表|2张图|双图|两个图|2个图',
    'zh-TW': '兩張圖|兩個圖表|2張圖|雙圖|兩個圖',
    en: 'two charts|2 charts',
    ja: 'チャートを2つ|2つのチャート|2画面',
    ko: '차트 두 개|차트 2개',
  },
  '1x3': {
    'zh-CN': '三张图|三个图表|3张图|三个图|3个图',
    'zh-TW': '三張圖|三個圖表|3張圖',
    en: 'three charts|3 charts',
    ja: 'チャートを3つ|3つのチャート',
    ko: '차트 세 개|차트 3개',
  },
  '2x2': {
    'zh-CN': '四张图|四个图表|4张图|四个图|4个图',
    'zh-TW': '四張圖|四個圖表|4張圖',
    en: 'four charts|4 charts',
    ja: 'チャートを4つ|4つのチャート',
    ko: '차트 네 개|차트 4개',
  },
  '2x3': {
    'zh-CN': '六张图|六个图表|6张图|六个图|6个图',
    'zh-TW': '六張圖|六個圖表|6張圖',
    en: 'six charts|6 charts',
    ja: 'チャートを6つ|6つのチャート',
    ko: '차트 여섯 개|차트 6개',
  },
  '3x3': {
    'zh-CN': '九张图|九个图表|9张图|九个图|9个图',
    'zh-TW': '九張圖|九個圖表|9張圖',
    en: 'nine charts|9 charts',
    ja: 'チャートを9つ|9つのチャート',
    ko: '차트 아홉 개|차트 9개',
  },
}

/** What the user can have drawn. Without a type, all drawings are meant. */
const DRAWINGS: Record<string, Texts> = {
  trendLine: {
    'zh-CN': '趋势线',
    'zh-TW': '趨勢線',
    en: 'trend line|trend lines|trendline|trendlines',
    ja: 'トレンドライン',
    ko: '추세선',
  },
  horizontalLine: {
    'zh-CN': '水平线',
    'zh-TW': '水平線',
    en: 'horizontal line|horizontal lines',
    ja: '水平線',
    ko: '수평선',
  },
  fibRetracement: {
    'zh-CN': '斐波那契',
    'zh-TW': '費波那契',
    en: 'fibonacci|fibonacci retracement|fib retracement|fib|retracements',
    ja: 'フィボナッチ',
    ko: '피보나치',
  },
  rectangle: {
    'zh-CN': '矩形',
    'zh-TW': '矩形',
    en: 'rectangle|rectangles|box|boxes',
    ja: '長方形|四角',
    ko: '사각형',
  },
  '': {
    'zh-CN': '绘图|画线|画的线|标记|标注|线',
    'zh-TW': '繪圖|畫線|畫的線|標記|標註|線',
    en: 'drawing|drawings|mark|marks|line|lines',
    ja: '描画|マーク|線',
    ko: '드로잉|표시|선',
  },
}

/**
 * One string holds the words of all languages here, which toWords accepts beside the tables by
 * language. The key is passed on as the tool of set_research_tool, and Record makes a new analysis
 * type without words a compile error.
 */
const ANALYSES: Record<AdvancedIndicatorType, string> = {
  CHANLUN: '缠论|纏論|chanlun',
  SMC: '聪明钱|聰明錢|smart money|smc|스마트 머니|スマートマネー',
  DOW_THEORY: '道氏|dow theory|ダウ理論|다우 이론',
  PATTERNS: '形态识别|型態辨識|patterns|パターン|패턴',
  RESONANCE: '共振|resonance|signal agreement|シグナル一致|신호 일치',
  DIVERGENCE_PANEL: '背离|背離|divergence|divergences|ダイバージェンス|다이버전스',
  VOLUME_PROFILE: '成交量分布|分價量圖|volume profile|価格帯別出来高|매물대',
  WYCKOFF: '威科夫|wyckoff|ワイコフ|와이코프',
  MAIN_FORCE: '主力行为|主力行為|main force|大口|주력',
}

/**
 * Carries out what the text asks for, if it asks for a change of a chart. Several changes of one chart go into one action,
 * as in "Add MACD and go to hourly bars". Returns false when the text is to be answered instead.
 */
export async function changeCharts(answering: Answering, question: string): Promise<boolean> {
  const { request } = answering.reading
  const { context, chartDisplay } = request
  // Both the context of the chart and its display settings are needed. The helpers below rely on
  // this check when they read the context without testing it again.
  if (!context || !chartDisplay || holdsAny(question, ASKS_NOTHING)) return false
  const quote = question.trim()
  // An empty list is common and means that the text names no instrument. The every below is then
  // true, so the request is taken to be about the chart on screen.
  const named = instrumentsIn(answering, question)
  const [removes, adds, sets] = [holdsAny(question, REMOVE), holdsAny(question, ADD), holdsAny(question, SET)]
  // Clearing ends the request: no drawing, timeframe or other change is read from the same text.
  if (removes && holdsAny(question, ALL_INDICATORS)) {
    await answering.use('set_chart_indicator', { quote, op: 'clear' })
    return true
  }
  if (removes && (await removeDrawings(answering, quote))) return true

  // What is asked of another instrument is not for this chart.
  const isAboutChart = named.every((id) => id === context.instrumentId)
  // Set by any change below and read twice: it lets a timeframe or grid in the same text go
  // through without a verb of its own, and it decides that the text needs no answer.
  let isDone = false
  // The promise passed in is already running; this waits for it. The flag is set even if a helper
  // found nothing to draw, while a rejection leaves it unset and goes on to the caller.
  const act = async (run: Promise<unknown>) => {
    await run
    isDone = true
  }
  // One branch at most runs, from the specific to the general. "Draw a trend line" also holds the
  // word "line", but findDrawingType prefers the longer words. "Draw a line at 2000" names no
  // special type and falls through to the branch that wants a price. The branch for extremes needs
  // a date, which shows as a text that withoutDates alters.
  if (isAboutChart && holdsAny(question, MARK)) {
    if (holdsAny(question, LEVELS)) await act(markLevels(answering, quote))
    else if (findDrawingType(question) === 'trendLine') await act(drawTrendLine(answering, quote))
    else if (findDrawingType(question) === 'fibRetracement') await act(drawRetracement(answering, quote))
    else if (holdsAny(question, LINES) && priceIn(question)) await act(drawLineAt(answering, quote))
    else if (withoutDates(question) !== question && holdsAny(question, EXTREMES))
      await act(markExtremes(answering, quote))
    else if (DRAW.test(question) && !findTopic(question)) {
      // Reached by a verb of drawing whose object fits none of the branches and no topic. It
      // replies and stops, so nothing else in the text is carried out.
      answering.write(CAN_DRAW[answering.reading.language])
      return true
    }
  }
  // Stays undefined when another instrument is named, which switches off the indicators and
  // analyses below. With verbs of both kinds this is only a starting value, as indicatorChanges
  // settles each clause.
  const op = !isAboutChart ? undefined : removes ? 'close' : adds || sets ? 'open' : undefined
  const changes = op ? indicatorChanges(question, op, request.indicators) : []
  // Analyses are looked up only if no indicator matched, so one phrase cannot open both.
  const analysis = op && changes.length === 0 ? findKey(question, ANALYSIS_WORDS) : undefined
  // Awaited one by one, so that the changes are applied in the order of the clauses.
  for (const change of changes) await act(answering.use('set_chart_indicator', { quote, ...change }))
  if (analysis) await act(answering.use('set_research_tool', { quote, op, tool: analysis }))
  const goes = holdsAny(question, GO)
  // A timeframe alone is not enough. "Add MACD and go to hourly bars" passes, and so does "Mark
  // the levels on the weekly chart" once the marks are done, but a question without a verb does
  // not.
  if (isAboutChart && (isDone || goes || adds)) {
    // The days of an average are no timeframe: "20日线".
    const timeframe = findKey(question.replaceAll(AVERAGE_DAYS, ' '), TIMEFRAME_WORDS)
    // Independent of the timeframe: "Show two charts with daily bars" changes both, in two
    // actions.
    const grid = findKey(question, GRID_WORDS)
    if (timeframe) await act(answering.use('set_chart_view', { quote, op: 'set_timeframe', timeframe }))
    if (grid) await act(answering.use('set_workspace', { quote, change: { what: 'grid', grid } }))
  }
  if (isDone) return true
  // Display settings are tried after the changes above have found nothing, and opening an
  // instrument comes last, because openInstrument may take whatever words are left for a name.
  const asks = { show: adds || goes || sets, hide: removes, open: holdsAny(question, OPEN) }
  if (isAboutChart && (await changeDisplay(answering, question, asks))) return true
  // "Show the volume of AAPL" asks about it.
  return goes && !findTopic(question) && openInstrument(answering, quote)
}

export function hasChartVerb(text: string): boolean {
  // OPEN is not listed because each of its words is in GO too. Keep it so when adding one:
  // openInstrument strips the words of GO and would otherwise leave the new verb in the name.
  return [ADD, REMOVE, GO, MARK, SET].some((verbs) => holdsAny(text, verbs))
}

async function openInstrument(answering: Answering, question: string): Promise<boolean> {
  const { request, markets, language } = answering.reading
  const { mentions = [] } = request
  const mention = mentions.find(({ kind }) => kind === 'instrument')
  // Takes away the mention and the verbs, so that what remains should be the name and nothing
  // else.
  const text = question.replace(mention ? `@${mention.name}` : '', ' ').replaceAll(GO, ' ')
  const { names, rest } = namesInQuestion(text, markets.catalogue)
  const isOpening = holdsAny(question, OPEN)
  const isName = names.length === 1 && rest === ''
  // With a mention, any further name or word means that more is asked than opening it. Without
  // one, either a single known name must be the whole text, or a verb of OPEN must be followed by
  // something. "Open Foo" is therefore searched for even if Foo is unknown, while "Show Foo" is
  // left to be answered.
  if (mention ? names.length > 0 || rest !== '' : !isName && !(isOpening && rest)) return false
  // The search can add a clarification as a side effect. Comparing the counts tells whether this
  // call did, apart from any that were there before.
  const unclearBefore = answering.clarifications.length
  const found = mention ? undefined : await answering.use('find_instruments', { names: isName ? names : [rest] })
  const instrumentId = mention?.id ?? found?.[0]?.instrumentId
  if (instrumentId) await answering.use('switch_chart_symbol', { quote: question, instrumentId })
  else if (answering.clarifications.length > unclearBefore) answering.write(UNCLEAR[language])
  // True even when nothing was found: the request was understood, and the caller must not answer
  // it a second time.
  return true
}

/** The ids of the instruments that the question names, by their symbols or in full. A verb is no name. */
function instrumentsIn({ reading }: Answering, question: string): string[] {
  const { request, markets } = reading
  // Mentions carry ids, so when there are any the names in the rest of the text are not looked up.
  const mentioned = (request.mentions ?? []).filter(({ kind }) => kind === 'instrument').map(({ id }) => id)
  if (mentioned.length > 0) return mentioned
  const text = [ADD, REMOVE, GO, MARK].reduce((rest, verbs) => rest.replaceAll(verbs, ' '), question)
  const { names } = namesInQuestion(text, markets.catalogue)
  // Takes the first match for a name. A name without a match adds nothing, so it does not stop the
  // request from counting as one for the current chart.
  return names.flatMap((name) => lookUp(markets.catalogue, name)[0]?.instrumentId ?? [])
}

/** An empty text stands for drawings of any type, and undefined for none. */
export function findDrawingType(text: string): string | undefined {
  return findKey(text, DRAWING_WORDS)
}

async function removeDrawings(answering: Answering, question: string): Promise<boolean> {
  const { indicators, userDrawings } = answering.reading.request
  // Compare with undefined and not by truth: the empty text is falsy but stands for drawings of
  // any type.
  const type = findDrawingType(question)
  if (type === undefined) return false
  // The lines of an indicator are no drawings, and "均线" (moving average) holds the word for a line.
  if (type === '' && findIndicators(question, indicators).length > 0) return false
  // "Delete all the lines" clears both sides: the user's drawings here, and then the agent's marks
  // below, since the text has no type and no "my".
  if (type === '' && holdsAny(question, ALL) && userDrawings) {
    await answering.use('edit_member_drawings', { quote: question, op: 'remove', all: true })
  }
  // "Delete the lines" may mean either. Those of the user are only touched when they are named as theirs.
  if (holdsAny(question, AGENTS) || (type === '' && !holdsAny(question, OWN))) {
    await answering.use('erase_chart_drawings', { quote: question })
  } else {
    // A named type comes here even without "my": "Delete the trend lines" removes the user's
    // drawings of type trendLine. "Delete my lines" has no type and asks for all of them.
    await answering.use('edit_member_drawings', { quote: question, op: 'remove', ...(type ? { type } : { all: true }) })
  }
  return true
}

/** "Mark yesterday's high". */
async function markExtremes(answering: Answering, quote: string): Promise<void> {
  const summary = await tellExtremesOf(answering)
  // Without a summary there is no price to mark, and the request ends here.
  if (!summary) return
  const { high, low } = summary
  const [wantsHigh, wantsLow] = [HIGH, LOW].map((words) => words.test(quote))
  // Equal flags mean both prices. "Mark yesterday's high" gives true and false, so just the high
  // is drawn; "the highest and lowest" gives two lines.
  const prices = wantsHigh === wantsLow ? [high, low] : [wantsHigh ? high : low]
  await answering.use('draw_on_chart', {
    quote,
    shapes: prices.map((price) => ({ type: 'horizontalLine' as const, points: [{ price }], dashed: true })),
  })
}

async function drawLineAt(answering: Answering, quote: string): Promise<void> {
  // changeCharts comes here only after priceIn found a price in the same question, and the
  // non-null assertion depends on that.
  const price = priceIn(quote)!
  await answering.use('draw_on_chart', { quote, shapes: [{ type: 'horizontalLine', points: [{ price }] }] })
}

/** Between the extremes of the bars that the chart shows, from the earlier to the later one. */
async function drawRetracement(answering: Answering, quote: string): Promise<void> {
  const { markets, request, turns } = answering.reading
  // The interval, adjustment and visible range are those of the chart, so the points lie on bars
  // that the user sees.
  const { instrumentId, interval, adjustment, visibleFromMs: fromMs, visibleToMs: toMs } = request.context!
  const instrument = markets.catalogue.find(instrumentId)
  const range = { fromMs, toMs }
  const read = instrument && (await markets.barsBetween(instrument, interval, range, { adjustment, lead: 1, turns }))
  const bars = read?.bars ?? []
  // Covers an instrument that the catalogue lacks, a failed read and a range with a single bar. A
  // retracement needs two points.
  if (bars.length < 2) return tellUnreadable(answering)
  // The strict comparison keeps the first bar among equals, here and for the lowest.
  const highest = bars.reduce((best, bar) => (bar.high > best.high ? bar : best))
  const lowest = bars.reduce((best, bar) => (bar.low < best.low ? bar : best))
  const points = [
    { time: new Date(highest.startMs).toISOString(), price: highest.high },
    { time: new Date(lowest.startMs).toISOString(), price: lowest.low },
  ]
  // The list starts with the high. If the low is 90 on Monday and the high 120 on Thursday, it is
  // turned round to run from 90 up to 120. When one bar holds both extremes, the high stays first.
  if (lowest.startMs < highest.startMs) points.reverse()
  await answering.use('draw_on_chart', { quote, shapes: [{ type: 'fibRetracement', points }] })
}

async function drawTrendLine(answering: Answering, quote: string): Promise<void> {
  // The fallback to an empty object lets a missing result and a result without a line end the same
  // way, with nothing drawn.
  const { line } = (await tellTrendLine(answering)) ?? {}
  if (!line) return
  // Any direction other than rising is drawn as resistance.
  const tone = line.direction === 'rising' ? 'support' : 'resistance'
  const text = term('trendLine', answering.reading.language)
  await answering.use('draw_on_chart', { quote, shapes: [{ type: 'ray', points: [line.from, line.to], tone, text }] })
}

/** Whether the text asks for marks of what an answer can tell, as in "How does it stand? Mark the key levels." */
export function marksLevels(text: string): boolean {
  // Has the same exclusion as changeCharts, so a text that changes nothing there does not ask for
  // marks here either.
  return holdsAny(text, MARK) && holdsAny(text, LEVELS) && !holdsAny(text, ASKS_NOTHING)
}

/** The levels are told as well, unless the answer has some already: a line without its reason says little. */
async function markLevels(answering: Answering, quote: string): Promise<void> {
  // Zero levels count as none, so the topic is then told first. The check for an answer method
  // passes over topics that have only answerMarket, such as checkupTopic.
  const topic = answering.sections?.keyLevels.length ? undefined : findTopic(quote)
  if (topic && 'answer' in topic) await topic.answer(answering, undefined)
  // Read again after the topic has answered, because that answer can fill the sections.
  const levels = answering.sections?.keyLevels ?? []
  if (levels.length > 0) await answering.use('draw_on_chart', { quote, shapes: shapesOfLevels(levels) })
}

/**
 * The groups do not capture on purpose: split would put captured text among the clauses.
 */
const CLAUSE_END = /[,，、;；。]|\b(?:and|then)\b|然后|然後|并|並|再/i

interface IndicatorRequest {
  op: 'open' | 'close'
  /**
   * For a closing request this may also be the id of one instance on the chart, as shownAs returns
   * it.
   */
  indicatorId: string
  /**
   * Averages with several lines take periods as a list; the others take a single period.
   */
  params?: Record<string, number | number[]>
}

/** In "Remove MACD and add RSI" each half has its own verb. A half without one goes with the verb before it. */
function indicatorChanges(
  question: string,
  op: 'open' | 'close',
  indicators: AgentIndicators | undefined,
): IndicatorRequest[] {
  // Splits only when both kinds of verb occur. "Remove MACD and RSI" stays in one piece and closes
  // both.
  const hasBoth = holdsAny(question, REMOVE) && holdsAny(question, ADD)
  // Carried from clause to clause. In "Remove MACD, BOLL and add RSI" the second clause has no
  // verb and inherits close, then the third switches to open.
  let current = op
  return (hasBoth ? question.split(CLAUSE_END) : [question]).flatMap((clause): IndicatorRequest[] => {
    if (holdsAny(clause, REMOVE)) current = 'close'
    else if (holdsAny(clause, ADD)) current = 'open'
    const own = current
    // "MA20" and "20日线" are the average over 20 bars.
    const spelt = clause.replaceAll(/([a-z])(\d)/gi, '$1 $2').replaceAll(/(\d\s*[日天])([线線])/g, '$1均$2')
    // The text is tried as written first, and respelt only if that finds nothing. "MA20" fails at
    // first because holdsWord sees a digit right after the letters; as "MA 20" it matches.
    const named = findIndicators(clause, indicators)
    const found = named.length > 0 ? named : findIndicators(spelt, indicators)
    // Closing some lines of an average means opening it with the periods that remain. With 5, 20
    // and 60 shown, "Remove MA20" becomes an open with 5 and 60.
    const fewer = own === 'close' && found.length === 1 ? periodsWithout(clause, found[0]!, indicators) : undefined
    if (fewer) return [{ op: 'open', indicatorId: found[0]!, params: { periods: fewer } }]
    if (own === 'close')
      return found.flatMap((id) => shownAs(id, indicators)).map((indicatorId) => ({ op: own, indicatorId }))
    // A number is applied only when the clause names one indicator, since it would be unclear
    // which of several it belongs to.
    const params = found.length === 1 ? paramsIn(clause, found[0]!, indicators) : undefined
    // "Make the average longer" names no change that could be made.
    if (!params && !holdsAny(question, ADD)) return []
    return found.map((indicatorId) => ({ op: own, indicatorId, ...(params && { params }) }))
  })
}

/** "The 20-day average", "RSI(21)", "a period of 21". */
const PERIOD =
  /(\d{1,3})[\s-]*(?:日|天|周期|週期|根|day|days|period|bar|bars|일)?[\s-]*(?:simple |exponential )?(?:均|移动平均|移動平均|moving average|average|이동평균|[a-z]{2,5}\b|[线線])|(?:period|length|周期|週期|参数|參數|期間|기간)\D{0,8}(\d{1,3})|[a-z]{2,8}\s?\(?(\d{1,3})\)?(?!\d)|(?:to|成|为|為|到)\s*(\d{1,3})\b/i

/** What the text says of an indicator's period. One of several averages joins those that the chart has. */
function paramsIn(
  clause: string,
  id: string,
  { active = [] }: Partial<AgentIndicators> = {},
): IndicatorRequest['params'] {
  const { defaultParams = {} } = getIndicatorMeta(id) ?? {}
  // Numbers that belong to a timeframe must go first: in "Add RSI on 15 minute bars" the 15 is no
  // period. "20日线" has its day sign blanked before that, or its "日线" would be taken for a
  // timeframe.
  const { rest } = takeTimeframe(clause.replaceAll(AVERAGE_DAYS, (text) => text.replace(/[日周週天]/, ' ')))
  // Each alternative of PERIOD has its own group, and the one that matched is picked. No match
  // gives NaN, which the next line rejects together with 0.
  const period = Number(PERIOD.exec(rest)?.slice(1).find(Boolean))
  if (!period) return undefined
  if ('periods' in defaultParams) {
    const shown = active.find((entry) => entry.id === id)?.params['periods']
    // Takes each number in the text, not just the one that PERIOD found, so "MA 5, 10 and 20" adds
    // three lines.
    const named = (rest.match(/\d+/g) ?? []).map(Number)
    // With 5 and 10 shown, "Add MA20" gives 5, 10, 20, and a repeated number counts once. The
    // comparator is needed because the default order compares as text and puts 10 before 5.
    return { periods: [...new Set([...(Array.isArray(shown) ? shown : []), ...named])].toSorted((a, b) => a - b) }
  }
  return 'period' in defaultParams ? { period } : undefined
}

/** What is left of several averages when the text takes some of them away. Undefined when it means all. */
function periodsWithout(
  clause: string,
  id: string,
  { active = [] }: Partial<AgentIndicators> = {},
): number[] | undefined {
  const shown = active.find((entry) => entry.id === id)?.params['periods']
  const named = (clause.match(/\d+/g) ?? []).map(Number)
  const left = Array.isArray(shown) ? shown.filter((period) => !named.includes(period)) : []
  // Undefined makes the caller close the indicator as a whole. That happens when no period would
  // be left, when the text names none of those shown, and when the indicator has no list of
  // periods.
  return Array.isArray(shown) && left.length > 0 && left.length < shown.length ? left : undefined
}

/** "Remove the moving average" means all that the chart has. */
function shownAs(id: string, { active = [] }: Partial<AgentIndicators> = {}): string[] {
  const shown = active.filter((entry) => entry.id === id)
  // A single one is closed by the id of its kind. Several share that id, so each is addressed by
  // its instance.
  return shown.length > 1 ? shown.map(({ instanceId }) => instanceId) : [id]
}

/** The names by which those on the chart can be changed. */
export function findActiveIndicators(text: string, indicators: AgentIndicators | undefined): string[] {
  // Without a list of indicators nothing counts as shown and the result is empty.
  const isShown = (id: string) => indicators?.active.some((entry) => entry.id === id)
  return findIndicators(text, indicators)
    .filter(isShown)
    .flatMap((id) => shownAs(id, indicators))
}

/** Many names end in these, and alone they mean the plain one. */
const PLAIN_AVERAGE = ['均线', '均線', '移动平均', '移動平均', 'moving average', 'moving averages', '이평선'].map(
  (spelling) => ({ id: 'MA', spelling }),
)

/** Each word belongs to the indicator with the longest name that has it, and among equals to the first. */
function findIndicators(question: string, indicators: AgentIndicators | undefined): string[] {
  const available = indicators?.available ?? []
  const plain = available.some(({ id }) => id === 'MA') ? PLAIN_AVERAGE : []
  const others = available.flatMap(({ id, name, aliases = [] }) =>
    [id, name, ...aliases]
      // "BOLL 布林带" is called by either part.
      .flatMap((spelling) => [spelling, ...(spelling.match(CHINESE) ?? [])])
      .map((spelling) => ({ id, spelling: spelling.toLowerCase() })),
  )
  let text = question.toLowerCase()
  const found = new Set<string>()
  // Plain averages are put first and the sort is stable, so they win among equal lengths. A longer
  // name still goes before them: "exponential moving average" has 26 characters against 14 for
  // "moving average".
  for (const { id, spelling } of [...plain, ...others].toSorted((a, b) => b.spelling.length - a.spelling.length)) {
    if (spelling === '' || !holdsWord(text, spelling)) continue
    found.add(id)
    // Uses up the matched words, so that a shorter name inside them is not found too. The space
    // keeps the text on either side from joining into a new word.
    text = text.replaceAll(spelling, ' ')
  }
  return [...found]
}

/**
 * Lower case only, so both arguments of holdsWord must be in lower case before they arrive.
 */
const SPELT = /[a-z\d]/
/**
 * Runs of at least two characters, as a single one would turn up in too many unrelated words.
 */
const CHINESE = /\p{Script=Han}{2,}/gu

/** "MA" is no part of "MACD", while Chinese has no spaces. */
function holdsWord(text: string, word: string): boolean {
  // Goes on after a failed hit: in "macd ma" the first "ma" runs into a "c", and the second one
  // counts.
  for (let start = text.indexOf(word); start >= 0; start = text.indexOf(word, start + 1)) {
    const [before, after] = [text[start - 1] ?? '', text[start + word.length] ?? '']
    // A side is joined when Latin letters or digits touch there. So "5分" is not found in "15分",
    // but "日线" is found in "20日线", where a digit meets a Chinese character.
    const isApart = !(SPELT.test(before) && SPELT.test(word[0]!)) && !(SPELT.test(after) && SPELT.test(word.at(-1)!))
    if (isApart) return true
  }
  return false
}

/**
 * Must be sorted from the longest word to the shortest, as toWords leaves it, because the lookups
 * stop at the first hit.
 */
type Words<Key> = readonly { key: Key; word: string }[]

/** The timeframe that a text names, and the text without it. */
export function takeTimeframe(text: string): { timeframe?: string; rest: string } {
  const lowerCase = text.toLowerCase()
  const found = TIMEFRAME_WORDS.find(({ word }) => holdsWord(lowerCase, word))
  if (!found) return { rest: text }
  const start = lowerCase.indexOf(found.word)
  // Cut from the original text and not the lower-case copy, so the rest keeps its capitals.
  return { timeframe: found.key, rest: `${text.slice(0, start)} ${text.slice(start + found.word.length)}` }
}

/** Finds the row whose longest word stands in the question. */
function findKey<Key>(question: string, words: Words<Key>): Key | undefined {
  const text = question.toLowerCase()
  // The order of the list does the choosing: "trend line" comes before "line", so the specific row
  // wins.
  return words.find(({ word }) => holdsWord(text, word))?.key
}

function toWords<Key extends string>(rows: Partial<Record<Key, Texts | string>>): Words<Key> {
  const words = Object.entries<Texts | string | undefined>(rows).flatMap(([key, row]) => {
    // The words of all languages land in one list, so a question may use the terms of another
    // language than the reader's.
    const lists = typeof row === 'object' ? LANGUAGES.map((language) => row[language]) : [row ?? '']
    return lists.flatMap((list) =>
      list
        .toLowerCase()
        .split('|')
        .map((word) => ({ key: key as Key, word })),
    )
  })
  return words.toSorted((a, b) => b.word.length - a.word.length)
}

/**
 * Built once at load, after the tables above. Functions can use these lists when they are called
 * later, but code that ran earlier in the module would hit an uninitialised constant.
 */
const TIMEFRAME_WORDS = toWords(TIMEFRAMES)
const GRID_WORDS = toWords(GRIDS)
const DRAWING_WORDS = toWords(DRAWINGS)
const ANALYSIS_WORDS = toWords(ANALYSES)
