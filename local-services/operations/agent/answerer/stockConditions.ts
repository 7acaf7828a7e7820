// What a question such as "Which shares rose more than 5 %?" asks of the stocks of a market.
import { nameOfCategory } from '#local-services/operations/agent/screener/fields/companyFields.ts'
import { findField, SCREEN_FIELDS, type ScreenField } from '#local-services/operations/agent/screener/fields/fields.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { findCanvasField, parametersOf } from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import { compileSentence } from '#local-services/operations/canvases/sentences/compileSentence.ts'
import { findMentions } from '#local-services/operations/canvases/sentences/vocabulary.ts'
import type { ConditionLeaf, ConditionNode, ConditionOp, FieldRef } from '#packages/core/canvas/conditions.ts'
import { isGroup } from '#packages/core/canvas/conditionTree.ts'
import { withRealMinus } from '#packages/core/numbers/decimals.ts'
import {
  isScreenLeaf,
  membersOf,
  type Comparison,
  type ScreenLeaf,
  type ScreenMarket,
  type ScreenNode,
  type ScreenOperator,
} from '#packages/core/screen/ScreenSpec.ts'

export interface StockConditions {
  /** Undefined when none of the conditions is one that the market's stocks can be searched by. */
  where: ScreenNode | undefined
  /** What was asked for beside them, and can't be searched by. */
  unmatched: string[]
}

const DIGITS = '一二三四五六七八九十'
const ENGLISH_DIGITS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven']
/** Before a figure. "Up 5 %" is a change, and "up to 5 %" is none. */
const FIGURE = String.raw`\s*(?:by |for )?(?=(?:more than|over|above|at least|less than|under|超|大于|大於|高于|高於|至少|不到)?\s*\d)`

/** "New highs", "at a 52-week low". The screener knows those of a year, which the answer tells with its conditions. */
const NEW_EXTREMES: readonly [words: RegExp, meaning: string][] = [
  [extremeOf('高', 'high', '高値', '(?:최고가|신고가)'), '距一年高点至少-1%'],
  [extremeOf('低', 'low', '安値', '(?:최저가|신저가)'), '距一年低点至多1%'],
]

function extremeOf(chinese: string, english: string, japanese: string, korean: string): RegExp {
  const patterns = [
    `(?:[创創][出下了]{0,2})?(?:[历歷]史|52[周週]|一年|年[内內])?新${chinese}`,
    String.raw`(?:\b(?:hit(?:ting)?|at|made|making|reach(?:ed|ing)?) )?(?:an? |their )?\b(?:new|all[- ]time|52[- ]week|yearly|record) ${english}s?\b`,
    `(?:上場来|年初来|昨年来|史上最)${japanese}`,
    `(?:사상 ?|역대 ?|52주 ?)?${korean}`,
  ]
  return new RegExp(patterns.join('|'), 'gi')
}

/** "52-week" in "a 52-week high" is no time that the question is about. */
export function withoutNewExtremes(question: string): string {
  return NEW_EXTREMES.reduce((text, [words]) => text.replaceAll(words, ' '), question)
}

/** People say it shorter than the names of the fields. Each row is applied to what the ones above it have made. */
const SPOKEN: readonly [words: RegExp, meaning: string | ((...match: string[]) => string)][] = [
  ...NEW_EXTREMES,
  [new RegExp(`[${DIGITS}](?=\\s*(?:天|日|连板|連板))`, 'g'), (digit) => String(DIGITS.indexOf(digit) + 1)],
  [
    new RegExp(String.raw`\b(?:${ENGLISH_DIGITS.join('|')})(?= (?:straight )?days)`, 'gi'),
    (word) => String(ENGLISH_DIGITS.indexOf(word.toLowerCase()) + 1),
  ],
  [/[连連][续續]?\s*(\d+)\s*[天日]\s*(?:都|收)?(?:上[涨漲]|[涨漲]|[阳陽])/g, '连涨天数至少$1'],
  [
    /(?:risen|rose|rising|up|gained)(?: for)? (\d+) (?:straight days|days(?: in a row| running)?)/gi,
    'rising days at least $1',
  ],
  [/(?<=(?:创业板|創業板|科创板|科創板|北交所|主板)[^，。]*)[涨漲](?:幅)?(?:得)?最[多大高好猛]/g, '涨幅排名前5%'],
  [/\bbank(?:ing)?(?= (?:stocks|shares))/gi, 'Banks'],
  [/\bchip(?= (?:stocks|shares))/gi, 'Semiconductors'],
  [/高股息(?:率)?(?!概念)|high(?:est)?[- ]dividends?(?: yields?)?/gi, '股息率排名前10%'],
  [/大市值|large[- ]caps?/gi, '总市值排名前10%'],
  [/放量上[涨漲]|ris(?:ing|en) on heavy volume|rose on heavy volume/gi, '涨幅至少2%，量比至少1.5'],
  [new RegExp(String.raw`(?<![涨漲])(?:下跌|跌)(?:了|幅)?${FIGURE}`, 'gi'), '跌幅'],
  [new RegExp(String.raw`上?[涨漲](?:了|幅)?${FIGURE}`, 'gi'), '涨幅'],
  [new RegExp(String.raw`\b(?:rose|risen|gained|climbed|jumped|surged|went up|up)\b${FIGURE}`, 'gi'), 'rise '],
  [new RegExp(String.raw`\b(?:lost|dropped|declined|went down|down)\b${FIGURE}`, 'gi'), 'fell '],
  [/超(?=\s*\d)/g, '超过'],
  // Who asks for those that rose 5 % doesn't mean 5.00 %.
  [/([涨跌]幅)\s*(\d+(?:\.\d+)?\s*[%％])(?!\s*(?:以|左右|到|至|-|~))/g, '$1至少$2'],
  [/(rise|fell)\s+(\d+(?:\.\d+)?\s*[%％])(?!\s*(?:to|or|-|~))/gi, '$1 at least $2'],
]
/** "连续3天下跌", "down 3 days in a row": the screener counts rising days alone. */
const FALLING_DAYS =
  /[连連][续續]?\s*\d+\s*[天日]\s*(?:都|收)?(?:下?跌|[阴陰])|\b(?:fallen|fell|falling|down|lost|dropped|declined)(?: for)? \d+ (?:straight )?days\b/i
/** What asks for stocks, and is no condition. */
const ASKING =
  /(?:的?前?[\d一二两兩三四五六七八九十百]+[只檔支家](?:股票|个股|個股)?|有没有|有沒有|有哪些|有什么|有什麼|哪些|哪几只|哪幾檔|哪只|哪檔|什么|什麼|帮我|幫我|看看|列出|列一下|查一下|搜索|搜一下|筛选|篩選|选股|選股|推荐|推薦|一下|几只|幾檔|个股|個股|股[里裡中]面?的?|当中|當中|的?(?:股票|个股|個股)|都|呢|吗|嗎|\b(?:which|what|are there|there are|any|list|give me|show me|screen for|screen|search for|look for|please|currently|right now|now|trading at|trading|trade at|trade|priced at|priced|cost|costing|some|do|did|by)\b)/gi
const EXTREME =
  /(?:市盈率|市净率|市淨率|股价|股價|价格|價格|市值|换手率|換手率|成交额|成交額|成交量|净流入|淨流入|股息率|振幅|量比)最(?:低|小|高|大|多)|\b(?:lowest|highest) [a-z/]+(?: (?:ratio|cap|value|price|yield|rate))?/gi
const IS_LOWEST = /最[低小]|lowest/i
const PRICED = /元|块|塊|\b(?:yuan|dollars?|usd|cny)\b|\$\s*\d/i

const OPS: Partial<Record<ConditionOp, Comparison>> = {
  gt: '>',
  gte: '>=',
  lt: '<',
  lte: '<=',
  eq: '=',
  ne: '!=',
}

interface Asked {
  market: ScreenMarket
  language: Language
}

/** Undefined when the question names no condition. */
export function readStockConditions(question: string, asked: Asked): StockConditions | undefined {
  const spoken = SPOKEN.reduce(
    (text, [words, meaning]) => text.replaceAll(words, meaning as string),
    question.normalize('NFKC'),
  )
  const { extremes, rest } = takeExtremes(spoken, asked.market)
  const sentence = rest.replaceAll(ASKING, ' ')
  const plain = compileSentence(sentence)
  // "Under 10 yuan" means the price.
  const isPriced = extremes.length === 0 && plain.root.children.length === 0 && PRICED.test(sentence)
  const { root, unmatched } = isPriced
    ? compileSentence(`price ${sentence.replaceAll(/块钱?|塊錢?|\b(?:yuan|dollars?|usd|cny)\b|\$/gi, ' ')}`)
    : plain
  const left = [...unmatched]
  const where = toScreenNode(root, asked, left)
  if (extremes.length > 0) return { where: { all: [...(where ? [where] : []), ...extremes] }, unmatched: left }
  return root.children.length > 0 || FALLING_DAYS.test(spoken) ? { where, unmatched: left } : undefined
}

/** "The lowest P/E among bank stocks": those at one end of the market, or of their industry. */
function takeExtremes(text: string, market: ScreenMarket): { extremes: ScreenLeaf[]; rest: string } {
  const extremes: ScreenLeaf[] = []
  const isOfIndustry = findMentions(text).some(({ field }) => field.id === 'industry')
  const [within, part] = isOfIndustry ? (['industry', 20] as const) : (['market', 5] as const)
  const rest = text.replaceAll(EXTREME, (words) => {
    const [mention] = findMentions(words).filter(({ field: { kind } }) => kind === 'number' || kind === 'percent')
    const field = mention && fieldOf({ id: mention.field.id, args: parametersOf(mention.field, mention) }, market)
    if (!field) return words
    const isLowest = IS_LOWEST.test(words)
    const value = isLowest ? part : 100 - part
    extremes.push({ field: field.id, op: isLowest ? '<=' : '>=', pctRank: { within, value } })
    return ' '
  })
  return { extremes, rest }
}

/** Puts the names of what can't be searched by into `left`. */
function toScreenNode(node: ConditionNode, asked: Asked, left: string[]): ScreenNode | undefined {
  if (!isGroup(node)) {
    const leaf = toScreenLeaf(node, asked.market)
    if (!leaf) left.push(findCanvasField(node.field.id)!.label[asked.language])
    return leaf
  }
  const members = node.children.flatMap((child) => toScreenNode(child, asked, left) ?? [])
  if (members.length === 0) return undefined
  if (node.op !== 'not') return node.op === 'all' ? { all: members } : { any: members }
  const opposites = members.flatMap((member) => oppositeOf(member) ?? [])
  if (opposites.length === members.length) return { all: opposites }
  // Without its negation a condition would find the very stocks that were to be left out.
  left.push(tellConditions({ all: members }, asked.language))
  return undefined
}

const OPPOSITES: Partial<Record<ScreenOperator, ScreenOperator>> = {
  '>=': '<',
  '>': '<=',
  '<=': '>',
  '<': '>=',
  '=': '!=',
  '!=': '=',
  in: 'notIn',
  notIn: 'in',
}

function oppositeOf(node: ScreenNode): ScreenLeaf | undefined {
  const op = isScreenLeaf(node) ? OPPOSITES[node.op ?? '>='] : undefined
  return op && { ...(node as ScreenLeaf), op }
}

function toScreenLeaf({ field: ref, op, value, range, rhs, rank, seq }: ConditionLeaf, market: ScreenMarket) {
  if (ref.id === 'limitState' && Array.isArray(value) && value.join() === 'up' && market === 'CN') {
    return { field: 'limitUpDays', op: '>=', value: 1 } satisfies ScreenLeaf
  }
  const field = fieldOf(ref, market)
  if (!field || seq) return undefined
  const leaf = { field: field.id }
  if (range && op === 'between') return { ...leaf, op, value: range } satisfies ScreenLeaf
  if (Array.isArray(value)) {
    const isIn = op === 'in' || op === 'containsAny'
    return isIn || op === 'notIn' || op === 'containsNone'
      ? ({ ...leaf, op: isIn ? 'in' : 'notIn', value } satisfies ScreenLeaf)
      : undefined
  }
  const comparison = OPS[op]
  if (!comparison) return undefined
  if (rank) {
    const { within, pct } = rank
    const isKnown = pct !== null && (within === 'market' || within === 'industry')
    return isKnown ? ({ ...leaf, op: comparison, pctRank: { within, value: pct } } satisfies ScreenLeaf) : undefined
  }
  if (rhs) {
    const other = rhs.field && rhs.scale === 1 && rhs.offset === 0 ? fieldOf(rhs.field, market) : undefined
    return other && ({ ...leaf, op: comparison, ref: other.id } satisfies ScreenLeaf)
  }
  return typeof value === 'number' ? ({ ...leaf, op: comparison, value } satisfies ScreenLeaf) : undefined
}

/** The screener has a field with a number once for each usual one, such as "ma20". */
function fieldOf({ id, args }: Pick<FieldRef, 'id' | 'args'>, market: ScreenMarket): ScreenField | undefined {
  const found = SCREEN_FIELDS.find(({ ref }) => ref.id === id && ref.args.join() === args.join())
  return found && findField(found.id, market)
}

const RANKED: Texts = {
  'zh-CN': '{label}排名前 {part}%',
  'zh-TW': '{label}排名前 {part}%',
  en: '{label} in the top {part}%',
  ja: '{label}上位{part}%',
  ko: '{label} 상위 {part}%',
}
const LOW_RANKED: Texts = {
  'zh-CN': '{label}排名后 {part}%',
  'zh-TW': '{label}排名後 {part}%',
  en: '{label} in the lowest {part}%',
  ja: '{label}下位{part}%',
  ko: '{label} 하위 {part}%',
}
const ANY: Texts = { 'zh-CN': '或', 'zh-TW': '或', en: ' or ', ja: 'または', ko: ' 또는 ' }
const SIGNS: Partial<Record<string, string>> = { '>=': '≥', '<=': '≤', '!=': '≠' }

/** Such as "Change > 5%, P/E < 20", so that a reader can check what was understood. */
export function tellConditions(node: ScreenNode, language: Language): string {
  if (isScreenLeaf(node)) return tellLeaf(node, language)
  const members = (membersOf(node) ?? []).map((member) => tellConditions(member, language))
  return 'any' in node ? members.join(ANY[language]) : joinList(members, language)
}

function tellLeaf({ field: id, op = '>=', value, pctRank, ref }: ScreenLeaf, language: Language): string {
  const field = SCREEN_FIELDS.find((one) => one.id === id)!
  const label = field.label[language]
  if (pctRank) {
    const isTop = op === '>=' || op === '>'
    const part = isTop ? 100 - pctRank.value : pctRank.value
    return fillText((isTop ? RANKED : LOW_RANKED)[language], { label, part })
  }
  if (Array.isArray(value) && op !== 'between') {
    const names = value.map((name) => nameOfCategory(String(name), language))
    return `${label} ${op === 'notIn' ? '≠' : '='} ${joinList(names, language)}`
  }
  const unit = field.unit?.[language] ?? ''
  if (Array.isArray(value)) return `${label} ${value.join('–')}${unit}`
  const other = ref && SCREEN_FIELDS.find((one) => one.id === ref)?.label[language]
  return `${label} ${SIGNS[op] ?? op} ${other ?? withRealMinus(`${value}${unit}`)}`
}
