// How lines are to look: their color, width and stroke.
import { numberOf } from '#local-services/operations/agent/answerer/datesInQuestion.ts'
import { anyWord, anyWordOf } from '#local-services/operations/agent/answerer/words.ts'
import { asPattern } from '#local-services/operations/agent/tools/member/watchlistGroups.ts'

export interface Look {
  color?: string
  /** In CSS px. */
  lineWidth?: number
  lineStyle?: 'solid' | 'dashed' | 'dotted'
}

const COLORS: Record<string, RegExp> = {
  '#f23645': anyWord('(?<!粉)红色|红的|红(?=虚?线)|(?<=线)红|[调改变换标涂]红|red|赤(?!三)|빨간|빨강|빨갛|빨갰'),
  '#089981': anyWord('绿色|绿的|绿(?=虚?线)|(?<=线)绿|[调改变换标涂]绿|green|緑|초록|녹색'),
  '#2962ff': anyWordOf({ 'zh-CN': '蓝', en: 'blue', ja: '青', ko: '파란|파랑|파랗' }),
  '#f5a623': anyWordOf({ 'zh-CN': '黄色|黄的|(?<=线)黄|[调改变换]黄', en: 'yellow', ja: '黄色', ko: '노란|노랑' }),
  '#ff6d00': anyWordOf({ 'zh-CN': '橙色|橘色|橙的', en: 'orange', ja: 'オレンジ', ko: '주황' }),
  '#9c27b0': anyWordOf({ 'zh-CN': '紫色', en: 'purple|violet', ja: '紫', ko: '보라' }),
  '#f06292': anyWordOf({ 'zh-CN': '粉色|粉红', en: 'pink', ja: 'ピンク', ko: '분홍|핑크' }),
  '#9e9e9e': anyWordOf({ 'zh-CN': '灰色|灰的|[调改变换]灰', en: 'gray|grey', ja: 'グレー|灰色', ko: '회색' }),
  '#ffffff': anyWordOf({ 'zh-CN': '白色|白的|[调改变换]白', en: 'white', ja: '白色|白く|白に', ko: '흰색|하얀' }),
}
const LOOKS: readonly { look: Look | ((found: RegExpExecArray) => Look); words: RegExp }[] = [
  ...Object.entries(COLORS).map(([color, { source }]) => {
    return { look: { color }, words: RegExp(`(?:${source})[色색]?い?`, 'gi') }
  }),
  // As a page of colors writes one.
  { look: ([code]) => ({ color: code.toLowerCase() }), words: /#[\da-f]{6}\b/gi },
  { look: { lineStyle: 'dashed' }, words: /虚线|\bdash(?:ed|es)?\b|破線|파선/gi },
  { look: { lineStyle: 'dotted' }, words: /点[线線]|\bdotted\b|\b(?:to|as|with|in) dots\b|点線|점선/gi },
  { look: { lineStyle: 'solid' }, words: /实线|\bsolid\b|実線|실선/gi },
  // "太细了" complains, and wants the opposite.
  {
    look: { lineWidth: 3 },
    words: /加粗|(?<!太)粗(?!细)|太细|(?<!too )\b(?:thick|bold)(?:er)?\b|\btoo thin\b|太[いくめ]|굵[게은]/gi,
  },
  {
    look: { lineWidth: 1 },
    words: /(?<![太粗详仔])细|太粗|(?<!too )\bthin(?:ner)?\b|\btoo thick\b|細[いくめ]|얇[게은]|가늘게|가는(?= )/gi,
  },
  // "两个像素", "3px", "line width 2", "粗细改成2"
  {
    look: ([, pixels, named]) => ({ lineWidth: numberOf(pixels ?? named) }),
    words:
      /(?:(?:粗细|线宽|\b(?:line )?(?:width|thickness)|太さ|굵기)[^\d一二两三四，。,]{0,10})?(?<!\d)(\d+|[一二两三四])\s*个?\s*(?:px|像素|pixels?|ピクセル|픽셀)|(?:粗细|线宽|\b(?:line )?(?:width|thickness)|太さ|굵기)[^\d一二两三四，。,]{0,10}(\d+|[一二两三四])/gi,
  },
]

/** In their order, with the words for them. */
export function looksIn(text: string): { look: Look; word: string; index: number }[] {
  const found = LOOKS.flatMap(({ look, words }) => {
    return [...text.matchAll(words)].map((match) => {
      return { look: typeof look === 'function' ? look(match) : look, word: match[0], index: match.index }
    })
  })
  return found.toSorted((one, other) => one.index - other.index)
}

/** The last one counts: "把红色那条换成橙色". */
export function colorIn(text: string): string | undefined {
  return looksIn(text).findLast(({ look }) => look.color)?.look.color
}

/** "5日线白色 10日线黄色": the part about each color. */
export function partsByColor(text: string): string[] {
  const places = looksIn(text).flatMap(({ look, index, word }) => (look.color ? { index, 0: word } : []))
  return partsBeside(text, places, (before) => /\d/.test(before))
}

/** The part about each word that was found. What the words belong to stands before all of them, or behind them. */
export function partsBeside(
  text: string,
  found: readonly { index: number; 0: string }[],
  isNamedIn: (before: string) => boolean,
): string[] {
  const words = found.toSorted((one, other) => one.index - other.index)
  const cuts = isNamedIn(text.slice(0, words[0]?.index))
    ? words.slice(0, -1).map(({ index, 0: word }) => index + word.length)
    : words.slice(1).map(({ index }) => index)
  return [0, ...cuts].map((start, part) => text.slice(start, cuts[part]))
}

export function withoutLooks(text: string): string {
  // "파랑으로 바꿔줘": with its ending, or a number before it would seem to change.
  return looksIn(text).reduce(
    (rest, { word }) => rest.replace(RegExp(`${asPattern(word)}(?:으?로(?= )|く)?`), ' '),
    text,
  )
}
