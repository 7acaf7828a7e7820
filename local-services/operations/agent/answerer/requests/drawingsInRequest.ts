// Which drawings a request is about.
import { BUILTIN_DRAWING_TYPES } from '#chart/drawings/catalogue/drawingTypes.ts'
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withoutDates } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { nameAtStartOf } from '#local-services/operations/agent/answerer/newNameIn.ts'
import { pricesIn, withoutCounts } from '#local-services/operations/agent/answerer/prices.ts'
import { anyWord, anyWordOf, findKey, holdsAny, toWords } from '#local-services/operations/agent/answerer/words.ts'
import { withPricesInDigits } from '#local-services/operations/agent/answerer/spokenPrices.ts'
import { withoutQuotations } from './requestIn.ts'

/** What the user can have drawn. Without a type, all drawings are meant. */
const DRAWINGS: Record<string, string> = {
  trendLine: '趋势线|斜线|trend line|trend lines|trendline|trendlines|トレンドライン|斜め線|추세선',
  horizontalLine:
    '水平线|横线|horizontal line|horizontal lines|horizontal one|horizontal ones|horizontals|hline|hlines|水平線|横線|수평선|가로선',
  verticalLine: '竖线|垂直线|竖直线|vertical line|vertical lines|verticals|縦線|垂直線|세로선|수직선',
  fibRetracement:
    '斐波那契|黄金分割|费波那契|费波|fibonacci|fibonacci retracement|fib retracement|fib|fibs|retracements|フィボナッチ|フィボ|피보나치|피보',
  rectangle: '矩形|方框|箱体|框|rectangle|rectangles|box|boxes|zone|zones|長方形|四角|ボックス|사각형|박스|네모',
  channel: '通道线|平行通道|通道|channel|channels|parallel channel|チャネルライン|チャネル|채널 선|채널',
  pitchfork: '音叉|叉子线|pitchfork|pitchforks|ピッチフォーク|피치포크',
  gann: '江恩线|江恩扇|甘氏扇形|江恩|甘氏|甘氏线|gann fan|gann box|gann|ギャン|갠',
  arrow: '箭头标记|箭头|arrow|arrows|矢印|화살표 표시|화살표',
  text: '文字标注|文字备注|文字|备注|注释|便签|文字注记|注解|便利贴|text|texts|note|notes|text notes|label|labels|テキスト|メモ|注釈|메모 글자|글자|글씨|메모|텍스트',
  '': '绘图|画线|划线|画图|画的线|画的东西|画的|标记|标注|线|drawing|drawings|drew|scribbles|mark|marks|line|lines|描画|マーク|ライン|線|드로잉|그림|표시|선',
}
const NAMES = Object.fromEntries(Object.entries(DRAWINGS).map(([type, words]) => [type, anyWord(words)]))
const DRAWING_WORDS = toWords(DRAWINGS)

/** "帮我删掉" says nothing of whose they are. */
export const OWN = anyWord(
  '(?<![帮给替])我的?|my|mine|i drew|i made|i have drawn|i have made|私の|自分[ので]|내가?|제가?',
)
export const AGENTS = anyWordOf({
  'zh-CN': '你的|你画|你标|AI画|AI标|标注|标记',
  en: "your|yours|ai|ai's|agent's|you drew|you made|you just drew|you have drawn|you have made|mark|marks|annotations",
  ja: 'あなたの|エージェントの|AIが|マーク',
  ko: '네가|에이전트|표시한',
})

/** "The last line", "the red one". */
export const ONE_OF_THEM =
  /\b(?:last|latest|newest|first|oldest|upper|lower|red|green|blue|yellow|orange|purple)\b|最[后後新早]|第[一二三]|[红绿蓝橙紫]|黄(?!金)|上面|下面|最后|最後|赤|緑|青|마지막|첫|빨간|파란|초록/i

/** Neither bars nor averages are drawn by hand: "陽線を赤に", "make the 20-day line red". */
const NO_DRAWINGS =
  /[阳陽阴陰K格][线線]|半?年线|[季月周日]线|(?:唐奇安|布林带?|肯特纳|维加斯)通道|\b(?:donchian|bollinger|keltner|vegas) channels?\b|\b\d+[\s-]*(?:days?|weeks?) lines?\b|(?<!\d)\d+\s*(?:[日天周週](?:均)?[线線]|일선)/gi

/** An empty text stands for drawings of any type, and undefined for none. */
export function findDrawingType(text: string): string | undefined {
  return findKey(text.replaceAll(NO_DRAWINGS, ' '), DRAWING_WORDS)
}

/** The types of drawings that a word stands for: "channel" and "text" are whole categories of them. */
export function typesNamed(named: string): readonly string[] {
  return Object.keys((BUILTIN_DRAWING_TYPES as Record<string, object>)[named] ?? { [named]: '' })
}

/** Whether a drawing of the user is one of those that a word stands for. */
export function isDrawingOf(named: string, type: string): boolean {
  return named === '' || typesNamed(named).includes(type)
}

/** The words for these drawings, and for drawings in general. */
export function wordsFor(named: string): RegExp[] {
  return [NAMES[named]!, NAMES['']!]
}

/** "Your drawings", and none of the user's. The marks in "箭头标记" are arrows. */
export function areAgentsDrawings(text: string): boolean {
  const type = findDrawingType(text)
  return holdsAny(type ? text.replaceAll(NAMES[type]!, ' ') : text, AGENTS) && !holdsAny(text, OWN)
}

/** Neither the date in "a line on March 3" nor the count in "3 lines" is a price. */
export function linePricesIn(text: string): number[] {
  return pricesIn(withoutCounts(withoutDates(text)))
}

/** What a line is to be called: "标上压力", 'label it "base 2"'. In quotation marks it may stand anywhere: "标注“止损”在1700". */
const LABELS =
  '(?:标上|(?:并|分别|[，,]\\s*(?:分别)?)标注[为成]?(?!\\s*\\d)|标注?[为成]|写[上着]|注明|备注|叫(?!我)[做它]?|\\b(?:label(?:l?ed)?|call(?:ed)?(?! me\\b)|named?|saying|says|with the (?:text|label))(?: it| them)?(?: as)?\\b)\\s*'
const LABEL = RegExp(`${LABELS}(?=[^\\s"“「『])(.+)`, 'i')
const LABEL_BEFORE = /([^\s、。,.]{1,30}?)(?:と(?:書い|メモし)て|이?라고 ?(?:적어|써)) ?\S*$/i
const QUOTED_LABEL = RegExp(
  `(?:${LABELS})?["“「『']([^"”」』']{1,30})["”」』'](?:(?:と|이?라고) ?(?:メモ|書い\\S*|적어\\S*|써\\S*)?)?`,
  'i',
)

/** The phrases are all that gives these names: "call it Stop and target". Without a price, "标上支撑" names no line. */
export function takeLabels(text: string) {
  const labels: string[] = []
  const phrases: string[] = []
  let rest = text
  for (let found = labelIn(text); found; found = labelIn(rest)) {
    phrases.push(found.phrase)
    labels.push(found.label)
    rest = rest.replace(found.phrase, ' ')
  }
  const isOfLine = linePricesIn(withPricesInDigits(withoutQuotations(rest))).length > 0
  return isOfLine ? { labels, phrases, rest } : { labels: [], phrases: [], rest: text }
}

export function labelIn(text: string): { phrase: string; label: string } | undefined {
  const [written = '', behind = ''] = LABEL.exec(text) ?? []
  const name = nameAtStartOf(behind)
  const plain = name && [written.slice(0, written.length - behind.length + name.length), name]
  const [phrase, label] = QUOTED_LABEL.exec(text) ?? (plain || LABEL_BEFORE.exec(text)) ?? []
  return phrase && label ? { phrase, label: label.trim() } : undefined
}

/** How far a line may lie from the price by which it is named. */
const SAME_PRICE = 0.005

/** The user's only horizontal line near a price, or the only one at all. Undefined when several could be meant. */
export function lineAt({ reading }: Answering, price: number | undefined, lineId?: string) {
  const { drawings = [] } = reading.request.userDrawings ?? {}
  const lines = drawings.filter(({ id, type }) => type === 'horizontalLine' && id === (lineId ?? id))
  const [line, ...others] = lines.filter(({ points }) => price === undefined || isNear(points[0]!.price, price))
  return others.length === 0 ? line : undefined
}

export function isNear(price: number, named: number): boolean {
  return Math.abs(price / named - 1) <= SAME_PRICE
}

/** "The one at 2000", "一万四那条": it stands there already. */
export function namesStandingLine(text: string): boolean {
  const written = withPricesInDigits(text)
  return STANDS.test(written) && linePricesIn(written).length > 0
}
const STANDS =
  /\d(?:的|[那这])[那这]?一?[条根]|[那这][条根][^，。]{0,4}\d|\bthe (?:one|line) (?:at|on) \d|\d(?:の線|에 있는 선)/i
