// Requests to draw on the chart, and to take drawings away.
import { shapesOfLevels } from '#local-services/operations/agent/actions/shapesOfLevels.ts'
import { term } from '#local-services/operations/agent/wording/terms.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { MARK } from './chartVerbs.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { findIndicators } from './indicatorRequests.ts'
import { tellUnreadable } from '#local-services/operations/agent/answerer/instrumentTopics.ts'
import { tellTrendLine } from '#local-services/operations/agent/answerer/patternTopics.ts'
import { takeBars, tellBars } from '#local-services/operations/agent/answerer/tellBars.ts'
import { tellMove, tellPrices } from '#local-services/operations/agent/answerer/tellSummary.ts'
import { findTopic } from '#local-services/operations/agent/answerer/topics.ts'
import {
  anyWordOf,
  ASKS_NOTHING,
  findKey,
  holdsAny,
  pricesIn,
  toWords,
  withoutCounts,
} from '#local-services/operations/agent/answerer/words.ts'

const OWN = anyWordOf({ 'zh-CN': '我的|我', 'zh-TW': '我的|我', en: 'my|mine', ja: '私の|自分の', ko: '내|제' })
const AGENTS = anyWordOf({
  'zh-CN': '你的|你画的|你标的',
  'zh-TW': '你的|你畫的|你標的',
  en: 'your|yours|the marks|these marks',
  ja: 'あなたの|エージェントの|マーク',
  ko: '네가|에이전트|표시한',
})

const LEVELS = anyWordOf({
  'zh-CN': '关键价位|关键位|支撑|阻力|压力位|压力|高低点|高点|低点',
  'zh-TW': '關鍵價位|關鍵位|支撐|壓力|阻力|高低點|高點|低點',
  en: 'level|levels|key level|key levels|support|resistance|highs and lows|high and low',
  ja: '節目|支持線|抵抗線|サポート|レジスタンス',
  ko: '주요 가격대|가격대|지지선|저항선|지지|저항',
})

const LINES = anyWordOf({ 'zh-CN': '线', 'zh-TW': '線', en: 'line|lines', ja: '線|ライン', ko: '선' })
const ALL = anyWordOf({
  'zh-CN': '所有|全部',
  'zh-TW': '所有|全部',
  en: 'all|every',
  ja: 'すべて|全部',
  ko: '모든|전부',
})
/** The prices of some days that a line can be drawn at. */
const PRICES_OF_DAYS = {
  high: /high|高|고가/i,
  low: /\blow|低|安値|저가/i,
  close: /\bclos|收[盘盤]|昨收|終値|종가/i,
  open: /\bopen|开盘|開盤|始値|시가/i,
}
/** Of days that are over, these are the low and the high. */
const SUPPORT = /支撑|支撐|\bsupport|支持線|サポート|지지/i
const RESISTANCE = /阻力|压力|壓力|\bresistance|抵抗線|レジスタンス|저항/i
const DRAW = /画|畫|\bdraw\b|描い|引い|그려|그어/i
const VERTICAL = /\bvertical\b|[竖豎垂]直?[线線]|縦線|垂直|수직/i
const CAN_DRAW: Texts = {
  'zh-CN':
    '能画的有：趋势线、关键价位、斐波那契回撤，以及某个价位的水平线，例如「在 2000 画一条线」。其他图形在左侧的绘图工具里。',
  'zh-TW':
    '能畫的有：趨勢線、關鍵價位、費波那契回檔，以及某個價位的水平線，例如「在 2000 畫一條線」。其他圖形在左側的繪圖工具裡。',
  en: 'A trend line, the key levels, a Fibonacci retracement, or a line at a price can be drawn, as in "Draw a line at 2000". For other shapes, take a drawing tool at the left of the chart.',
  ja: 'トレンドライン、節目となる価格、フィボナッチ・リトレースメント、「2000に線を引いて」のような水平線を描けます。ほかの図形は左側の描画ツールにあります。',
  ko: "추세선, 주요 가격대, 피보나치 되돌림, '2000에 선을 그려 줘'처럼 특정 가격의 수평선을 그릴 수 있습니다. 다른 도형은 왼쪽 드로잉 도구에 있습니다.",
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
/** "The last line", "the red one". */
const ONE_OF_THEM =
  /\b(?:last|latest|newest|first|oldest|upper|lower|red|green|blue|yellow|orange|purple)\b|最[后後新早]|第[一二三]|[红紅绿綠蓝藍黄黃橙紫]|上面|下面|最後|赤|緑|青|마지막|첫|빨간|파란|초록/i
const HIDE = /\bhide\b|[隐隱]藏|非表示|숨겨|숨기/i
const WHICH: Texts = {
  'zh-CN': '还不清楚指的是哪一条。在图上选中它，就可以修改或删除。',
  'zh-TW': '還不清楚指的是哪一條。在圖上選取它，就可以修改或刪除。',
  en: 'It is not clear which one is meant. Select it on the chart to change or delete it.',
  ja: 'どれのことかがわかりません。チャートで選択すると、変更や削除ができます。',
  ko: '어느 것인지 분명하지 않습니다. 차트에서 선택하면 변경하거나 삭제할 수 있습니다.',
}
const DRAWING_WORDS = toWords(DRAWINGS)

/** Draws what the text asks for. "unknown" tells that it has said what can be drawn, and undefined that nothing is asked. */
export async function drawOnChart(answering: Answering, question: string): Promise<'drawn' | 'unknown' | undefined> {
  if (!holdsAny(question, MARK)) return undefined
  const quote = question.trim()
  const ofDays = withoutDates(question) === question ? [] : pricesOfDaysIn(answering, question)
  if (ofDays.length > 0) await markPrices(answering, { quote, prices: ofDays })
  else if (holdsAny(question, LEVELS)) await markLevels(answering, quote)
  else if (isBeyondDrawing(question)) {
    answering.write(CAN_DRAW[answering.reading.language])
    return 'unknown'
  } else if (findDrawingType(question) === 'trendLine') await drawTrendLine(answering, quote)
  else if (findDrawingType(question) === 'fibRetracement') await drawRetracement(answering, quote)
  else if (holdsAny(question, LINES) && linePricesIn(question).length > 0) await drawLinesAt(answering, quote)
  else if (DRAW.test(question) && (!findTopic(question) || findDrawingType(question) === 'horizontalLine')) {
    answering.write(CAN_DRAW[answering.reading.language])
    return 'unknown'
  } else return undefined
  return 'drawn'
}

/** An empty text stands for drawings of any type, and undefined for none. */
export function findDrawingType(text: string): string | undefined {
  return findKey(text, DRAWING_WORDS)
}

export async function removeDrawings(answering: Answering, question: string): Promise<boolean> {
  const { indicators, userDrawings } = answering.reading.request
  const type = findDrawingType(question)
  if (type === undefined) return false
  // The lines of an indicator are no drawings, and "均线" (moving average) holds the word for a line.
  if (type === '' && findIndicators(question, indicators).length > 0) return false
  if (type === '' && holdsAny(question, ALL) && userDrawings) {
    await answering.use('edit_member_drawings', { quote: question, op: 'remove', all: true })
  }
  if (ONE_OF_THEM.test(question) || namesLineAt(question)) {
    tellWhichDrawing(answering)
    return true
  }
  // "Delete the lines" may mean either. Those of the user are only touched when they are named as theirs.
  if (holdsAny(question, AGENTS) || (type === '' && !holdsAny(question, OWN))) {
    await answering.use('erase_chart_drawings', { quote: question })
  } else {
    const change = HIDE.test(question)
      ? { op: 'update' as const, patch: { visible: false } }
      : { op: 'remove' as const }
    await answering.use('edit_member_drawings', { quote: question, ...change, ...(type ? { type } : { all: true }) })
  }
  return true
}

type PriceOfDays = keyof typeof PRICES_OF_DAYS

function pricesOfDaysIn({ details, reading }: Answering, question: string): PriceOfDays[] {
  const named = (Object.keys(PRICES_OF_DAYS) as PriceOfDays[]).filter((price) => PRICES_OF_DAYS[price].test(question))
  if (named.length > 0 || !holdsAny(question, LEVELS)) return named
  const chart = reading.markets.catalogue.find(reading.request.context!.instrumentId)
  // The report knows the levels of today alone.
  if (!chart || !details.daysOf(chart)?.areOver) return []
  const [isSupport, isResistance] = [SUPPORT.test(question), RESISTANCE.test(question)]
  return isSupport === isResistance ? ['high', 'low'] : [isSupport ? 'low' : 'high']
}

/** "Mark yesterday's high". */
async function markPrices(
  answering: Answering,
  { quote, prices }: { quote: string; prices: PriceOfDays[] },
): Promise<void> {
  const summary = await tellBars(answering, takeBars(answering, undefined), [tellMove, tellPrices])
  if (!summary) return
  await answering.use('draw_on_chart', {
    quote,
    shapes: prices.map((price) => ({
      type: 'horizontalLine' as const,
      points: [{ price: summary[price] }],
      dashed: true,
    })),
  })
}

async function drawLinesAt(answering: Answering, quote: string): Promise<void> {
  const shapes = linePricesIn(quote).map((price) => ({ type: 'horizontalLine' as const, points: [{ price }] }))
  await answering.use('draw_on_chart', { quote, shapes })
}

/** Neither the date in "a line on March 3" nor the count in "3 lines" is a price. */
function linePricesIn(text: string): number[] {
  return pricesIn(withoutCounts(withoutDates(text)))
}

/** "The line at 2000". */
export function namesLineAt(text: string): boolean {
  return linePricesIn(text).length > 0
}

export function tellWhichDrawing(answering: Answering): void {
  answering.write(WHICH[answering.reading.language])
}

/** "A vertical line", and a trend line between prices that the text gives. */
function isBeyondDrawing(text: string): boolean {
  return VERTICAL.test(text) || (findDrawingType(text) === 'trendLine' && linePricesIn(text).length > 0)
}

/** Between the extremes of the bars that the chart shows, from the earlier to the later one. */
async function drawRetracement(answering: Answering, quote: string): Promise<void> {
  const { markets, request, turns } = answering.reading
  const { instrumentId, interval, adjustment, visibleFromMs: fromMs, visibleToMs: toMs } = request.context!
  const instrument = markets.catalogue.find(instrumentId)
  const range = { fromMs, toMs }
  const read = instrument && (await markets.barsBetween(instrument, interval, range, { adjustment, lead: 1, turns }))
  const bars = read?.bars ?? []
  if (bars.length < 2) return tellUnreadable(answering)
  const highest = bars.reduce((best, bar) => (bar.high > best.high ? bar : best))
  const lowest = bars.reduce((best, bar) => (bar.low < best.low ? bar : best))
  const points = [
    { time: new Date(highest.startMs).toISOString(), price: highest.high },
    { time: new Date(lowest.startMs).toISOString(), price: lowest.low },
  ]
  if (lowest.startMs < highest.startMs) points.reverse()
  await answering.use('draw_on_chart', { quote, shapes: [{ type: 'fibRetracement', points }] })
}

async function drawTrendLine(answering: Answering, quote: string): Promise<void> {
  const { line } = (await tellTrendLine(answering)) ?? {}
  if (!line) return
  const tone = line.direction === 'rising' ? 'support' : 'resistance'
  const text = term('trendLine', answering.reading.language)
  await answering.use('draw_on_chart', { quote, shapes: [{ type: 'ray', points: [line.from, line.to], tone, text }] })
}

/** Whether the text asks for marks of what an answer can tell, as in "How does it stand? Mark the key levels." */
export function marksLevels(text: string): boolean {
  return holdsAny(text, MARK) && holdsAny(text, LEVELS) && !holdsAny(text, ASKS_NOTHING)
}

/** The levels are told as well, unless the answer has some already: a line without its reason says little. */
async function markLevels(answering: Answering, quote: string): Promise<void> {
  const topic = answering.sections?.keyLevels.length ? undefined : findTopic(quote)
  if (topic && 'answer' in topic) await topic.answer(answering, undefined)
  const levels = answering.sections?.keyLevels ?? []
  if (levels.length > 0) await answering.use('draw_on_chart', { quote, shapes: shapesOfLevels(levels) })
}
