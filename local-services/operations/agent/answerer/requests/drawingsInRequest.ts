// Which drawings a request is about.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import {
  anyWordOf,
  findKey,
  holdsAny,
  pricesIn,
  toWords,
  withoutCounts,
} from '#local-services/operations/agent/answerer/words.ts'
import type { Texts } from '#local-services/operations/api/languages.ts'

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
    en: 'horizontal line|horizontal lines|horizontal one|horizontal ones|horizontals',
    ja: '水平線',
    ko: '수평선',
  },
  fibRetracement: {
    'zh-CN': '斐波那契|黄金分割',
    'zh-TW': '費波那契|黃金分割',
    en: 'fibonacci|fibonacci retracement|fib retracement|fib|retracements',
    ja: 'フィボナッチ|フィボ',
    ko: '피보나치|피보',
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
const DRAWING_WORDS = toWords(DRAWINGS)

export const OWN = anyWordOf({ 'zh-CN': '我的|我', 'zh-TW': '我的|我', en: 'my|mine', ja: '私の|自分の', ko: '내|제' })
export const AGENTS = anyWordOf({
  'zh-CN': '你的|你画|你标|标注|标记',
  'zh-TW': '你的|你畫|你標|標註|標記',
  en: "your|yours|ai|ai's|agent's|you drew|you have drawn|mark|marks|annotations",
  ja: 'あなたの|エージェントの|マーク',
  ko: '네가|에이전트|표시한',
})

/** "The last line", "the red one". */
export const ONE_OF_THEM =
  /\b(?:last|latest|newest|first|oldest|upper|lower|red|green|blue|yellow|orange|purple)\b|最[后後新早]|第[一二三]|[红紅绿綠蓝藍黄黃橙紫]|上面|下面|最後|赤|緑|青|마지막|첫|빨간|파란|초록/i

const WHICH: Texts = {
  'zh-CN': '还不清楚指的是哪一条。在图上选中它，就可以修改或删除。',
  'zh-TW': '還不清楚指的是哪一條。在圖上選取它，就可以修改或刪除。',
  en: 'It is not clear which one is meant. Select it on the chart to change or delete it.',
  ja: 'どれのことかがわかりません。チャートで選択すると、変更や削除ができます。',
  ko: '어느 것인지 분명하지 않습니다. 차트에서 선택하면 변경하거나 삭제할 수 있습니다.',
}

/** Neither bars nor averages are drawn by hand: "陽線を赤に", "make the 20-day line red". */
const NO_DRAWINGS = /[阳陽阴陰][线線]|\d+[\s-]*(?:days?|weeks?) lines?\b|\d+\s*(?:[日天周週](?:均)?[线線]|일선)/gi

/** An empty text stands for drawings of any type, and undefined for none. */
export function findDrawingType(text: string): string | undefined {
  return findKey(text.replaceAll(NO_DRAWINGS, ' '), DRAWING_WORDS)
}

/** "Your drawings", and none of the user's. */
export function areAgentsDrawings(text: string): boolean {
  return holdsAny(text, AGENTS) && !holdsAny(text, OWN)
}

/** Neither the date in "a line on March 3" nor the count in "3 lines" is a price. */
export function linePricesIn(text: string): number[] {
  return pricesIn(withoutCounts(withoutDates(text)))
}

/** "The line at 2000". */
export function namesLineAt(text: string): boolean {
  return linePricesIn(text).length > 0
}

export function tellWhichDrawing(answering: Answering): void {
  answering.write(WHICH[answering.reading.language])
}
