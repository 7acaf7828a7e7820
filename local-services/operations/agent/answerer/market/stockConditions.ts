// What a question such as "Which shares rose more than 5 %?" asks of the stocks of a market.
import { nameOfCategory } from '#local-services/operations/agent/screener/fields/companyFields.ts'
import { findField, SCREEN_FIELDS, type ScreenField } from '#local-services/operations/agent/screener/fields/fields.ts'
import { fillText, joinList, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { readSentence } from '#local-services/operations/canvases/sentences/compileSentence.ts'
import { reword } from '#local-services/operations/canvases/sentences/spokenWords.ts'
import { measureOf } from '#local-services/operations/canvases/sentences/amounts.ts'
import { findMentions, sayingOf, type Mention } from '#local-services/operations/canvases/sentences/vocabulary.ts'
import type { ConditionLeaf, ConditionNode, ConditionOp, FieldRef } from '#packages/core/canvas/conditions.ts'
import { isGroup } from '#packages/core/canvas/conditionTree.ts'
import { formatRangeWithUnit, formatWithUnit } from '#packages/core/numbers/magnitudes.ts'
import { withSingleBlanks } from '#packages/core/records/trimmedText.ts'
import {
  isScreenLeaf,
  membersOf,
  type Comparison,
  type ScreenLeaf,
  type ScreenMarket,
  type ScreenNode,
  type ScreenOperator,
  type ScreenSpec,
  type ScreenUniverse,
} from '#packages/core/screen/ScreenSpec.ts'
import { ASKING, BEFORE_CUTTING, SPOKEN } from './spokenConditions.ts'
import { countAskedIn } from '#local-services/operations/agent/answerer/question/words.ts'

export interface StockConditions {
  /** Undefined when none of the conditions is one that the market's stocks can be searched by. */
  where: ScreenNode | undefined
  /** What the search leaves out by a switch of its own. */
  universe?: ScreenUniverse
  /** "The ten largest": how many are wanted of those that meet all conditions, by the first one. */
  first?: number
  /** What was asked for beside them and can't be searched by, as it was typed. */
  unmatched: string[]
}

/** What asks for one end of the market. The figure may stand within: "一番PERが低い". "The best stocks" have risen most. */
const SUPERLATIVES = [
  /最(?:[高大多]|(?<lowest>[低小少]))(?![价点位]|的?\s*\d+\s*%)的?/,
  /(?<!\bat )\b(?:highest|biggest|largest|most|best(?! (?:stock|share|compan))|(?<lowest>lowest|smallest|least|fewest))\b(?!\s*\d)/i,
  /(?:一番|いちばん|最も|最)(?<within>.*?)(?:高い|大きい|多い|(?<lowest>低い|小さい|少ない))/,
  /(?:가장|제일) ?(?<within>.*?)(?:높|크|큰|커|많|비[싼싸]|(?<lowest>낮|작|적))[은아가]?(?: ?거)?(?=[\s?]|$)/,
  /(?:排名?)?第一|排行榜?|排名\W*$|\branking(?: by)?\b|1位|ランキング|1위|순위/i,
]
/** What they say of the companies, and of the one that is looked for. */
const ANY_COMPANY =
  /上市公司|(?:どこの|どの)?(?:会社|企業|銘柄|株(?![価主数]))(?:[はが]|って)?(?:どこ|どれ|何)?(?:ですか)?|の?のは|(?:어느|어떤|무슨)? ?(?:회사|기업|종목|주식)[은는이가]?|\b(?:pays?|the)\b/gi
/** What such questions call the dividend yield. */
const PAID = /分红|派息|\bdividends?\b(?! yield)|配当(?!利回り)|배당(?!수익률)금?/i
/** "高换手率" and "low P/E" ask for a larger part. */
const HIGH_OR_LOW =
  /([高低])(市盈率|市净率|换手率?|成交额|市值|股息率|振幅|量比)(?![高低])|\b(low|high) (p\/?e|p\/?b|turnover rate|turnover|volume|market cap|dividend yield)\b|(低|高)(PER|PBR|配当利回り|回転率)|([저고])(PER|PBR|배당수익률|회전율)/gi
const WIDE_PART = 20
/** "時価総額が大きい順に", "PER 낮은". */
const EASTERN_ORDER =
  /(PER|PBR|時価総額|配当利回り|売買回転率|売買代金|出来高|시가총액|시총|배당수익률|회전율|거래대금|거래량)\s*(?:が|の)?\s*(低い|小さい|少ない|高い|大きい|多い|낮은|작은|적은|높은|큰|많은)(?:順に?| ?순서로| ?순으로| ?순)?/gi
const IN_ORDER = /顺|順|순/
const EASTERN_LOWEST = /[低小少]|낮|작|적/

/** "跌幅前五", "成交额前10名" and "涨幅最大的5只", but neither "前5%" nor "前五日". The strongest stand first in the list. */
const FIRST_FEW =
  /([涨跌]幅|市值|成交[额量]|换手率|净流入|股息率|振幅|量比)(?:(?:排名)?前\s*[\d二两三四五六七八九十]+(?![\d二两三四五六七八九十]|\s*(?:%|个?(?:交易)?[天日周月年]))[名位]?|最大的?(?=\s*[\d一二两三四五六七八九十]+\s*[只档支家]))/g
/** An amount of money that can be a price: "10元" and "$10", but neither "10亿元" nor "$2B". */
const PRICED =
  /\d\s*(?:元|块|yuan|dollars?|usd|cny)|\$\s*\d[\d.,]*(?![\d.,]|\s*(?:[kmbt]|[bmt]n|[a-z]+illion|thousand)(?![a-z]))/i

/** "主板10元以下放量的" */
const PRICE_ALONE =
  /(?<![\d.]|[涨跌][了幅]?\s*)\d+(?:\.\d+)?\s*(?:(?:到|至|[-~])\s*\d+(?:\.\d+)?\s*)?(?:元|块钱?)(?=以[上下内])/
const isInMoney = ({ field }: Mention) => ['price', 'money'].includes(measureOf(field))
/** A blank between two conditions is a pause: "股息率5%以上 市值500亿以上". */
const BLANK_AS_PAUSE =
  /(?<=(?:\d\s*(?:%|[万亿元块倍点]钱?)?|以[上下内]|[股票的]|有哪些)|(?<![不非除没别].{0,4})[\u4e00-\u9fff]{4})\s+(?=(?:股[价息]|总?市值|市盈|本益|市净|换手|[涨跌]幅|量比|[\d一二两三五十百]+(?:块|元|百?亿)以)\S*)/g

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

/** Undefined when the question names no condition, nor a figure that one could be about. */
export function readStockConditions(asTyped: string, asked: Asked): StockConditions | undefined {
  const question = withSingleBlanks(asTyped)
  const isOfIndustry = findMentions(question).some(({ field }) => field.id === 'industry')
  const rephrase = (clause: string) => toFields(clause, isOfIndustry)
  const { root, unmatched, typed } = readSentence(
    reword(question.replaceAll(BLANK_AS_PAUSE, '，'), BEFORE_CUTTING),
    rephrase,
  )
  const isOfSt = (node: ConditionNode) =>
    !isGroup(node) && node.field.id === 'isSpecialTreatment' && node.op === 'isFalse'
  const excludeSt = root.op === 'all' && root.children.some(isOfSt)
  const tree = excludeSt ? { ...root, children: root.children.filter((node) => !isOfSt(node)) } : root
  const clausesOf = (node: ConditionNode): readonly string[] =>
    isGroup(node) ? node.children.flatMap(clausesOf) : (typed.get(node.id) ?? [])
  const counted = termsOf(tree).filter((term) => countOf(term) !== undefined)
  // "The ten cheapest of the fifty largest" takes two searches.
  const isCountable = tree.op === 'all' && counted.length === 1
  const canSearch = (term: ConditionNode) =>
    toScreenTerm(term, asked.market) !== undefined && (isCountable || !counted.includes(term))
  // What the screener can't search by takes the whole clause with it.
  const lost = new Set(termsOf(tree).flatMap((term) => (canSearch(term) ? [] : clausesOf(term))))
  const isLost = (term: ConditionNode) => clausesOf(term).some((clause) => lost.has(clause))
  const [first] = counted.filter((term) => !isLost(term))
  // The list is sorted by its first figure.
  const ordered = first ? { ...tree, children: [first, ...tree.children.filter((node) => node !== first)] } : tree
  const where = toScreenNode(ordered, asked.market, isLost)
  const namesFigure = (clause: string) => findMentions(reword(rephrase(clause))).some(isFigure)
  // "How many stocks rose today?" has no number to search by, and a topic of its own.
  const isMeant =
    unmatched.some((clause) => /\d/.test(reword(clause)) && namesFigure(clause)) || [...lost].some(namesFigure)
  if (!where && !excludeSt && !isMeant) return undefined
  return {
    where,
    ...(excludeSt && { universe: { excludeSt } }),
    ...(first && { first: countOf(first)! }),
    unmatched: [...unmatched, ...lost].map((clause) => withoutAsking(clause) || clause),
  }
}

/** How many places of a ranking are asked for, if it isn't a part of the market. */
function countOf(term: ConditionNode): number | undefined {
  return isGroup(term) ? undefined : (term.rank?.top ?? undefined)
}

function isFigure({ field: { kind } }: Mention): boolean {
  return kind === 'number' || kind === 'percent'
}

/** Puts a clause into the words of the fields. "The lowest P/E" asks for one end of the market, or of an industry. */
function toFields(clause: string, isOfIndustry: boolean): string {
  const count = countAskedIn(clause)
  const [within, part] = count ? ['', `${count} `] : isOfIndustry ? ['业内', '20%'] : ['', '5%']
  const plain = withPlaceInRanking(reword(clause, SPOKEN), `${within}排名`, part!)
    .replaceAll(EASTERN_ORDER, (words, name: string, end: string) => {
      const field = name === '시총' ? '시가총액' : name
      const wanted = count || IN_ORDER.test(words) ? part : `${WIDE_PART}%`
      return `${field}${within}排名${EASTERN_LOWEST.test(end) ? '后' : '前'}${wanted}`
    })
    .replaceAll(HIGH_OR_LOW, (_, ...groups: unknown[]) => {
      const [side, name] = groups.filter((group) => typeof group === 'string') as [string, string]
      return `${name}${within}排名${/低|low|저/i.test(side) ? '后' : '前'}${WIDE_PART}%`
    })
    .replaceAll(FIRST_FEW, `$1${within}排名前${part}`)
    .replaceAll(ASKING, ' ')
    .replace(/^[\s:：]+/, '')
  if (!PRICED.test(plain)) return plain
  if (findMentions(plain).length === 0) return `price ${plain}`
  return findMentions(plain).some(isInMoney) ? plain : plain.replace(PRICE_ALONE, '股价$&')
}

/** "The lowest P/E": the figure with a place in the ranking, or the market value where only the size is spoken of. */
function withPlaceInRanking(clause: string, ranked: string, part: string): string {
  for (const words of SUPERLATIVES) {
    const found = words.exec(clause)
    if (!found) continue
    const { within = '', lowest } = found.groups ?? {}
    const rest = clause.replace(found[0], within).replaceAll(ANY_COMPANY, ' ').replace(PAID, '股息率')
    const place = `${ranked}${lowest ? '后' : '前'}${part}`
    // Whatever rose most has a topic of its own.
    const figure = findMentions(rest).find((mention) => isFigure(mention) && mention.field.id !== 'pctChg')
    if (figure) return `${rest.slice(0, figure.end)}${place}${rest.slice(figure.end)}`
    return sayingOf(rest.replaceAll(ASKING, ' ')) === '' ? `总市值${place}` : clause
  }
  return clause
}

const ASKING_AROUND = new RegExp(String.raw`^(?:${ASKING.source}|[\s的])+|(?:${ASKING.source}|[\s的?!])+$`, 'gi')

/** "管理层靠谱" of "管理层靠谱的股票有哪些" */
export function withoutAsking(clause: string): string {
  return clause.replaceAll(ASKING_AROUND, '')
}

/** The conditions of a tree, each with the "not" before it. */
function termsOf(node: ConditionNode): ConditionNode[] {
  return isGroup(node) && node.op !== 'not' ? node.children.flatMap(termsOf) : [node]
}

function toScreenNode(
  node: ConditionNode,
  market: ScreenMarket,
  isLost: (term: ConditionNode) => boolean,
): ScreenNode | undefined {
  if (!isGroup(node) || node.op === 'not') return isLost(node) ? undefined : toScreenTerm(node, market)
  const members = node.children.flatMap((child) => toScreenNode(child, market, isLost) ?? [])
  if (members.length === 0) return undefined
  return node.op === 'any' ? { any: members } : { all: members }
}

function toScreenTerm(term: ConditionNode, market: ScreenMarket): ScreenLeaf | undefined {
  if (!isGroup(term)) return toScreenLeaf(term, market)
  const [denied] = term.children
  const leaf = denied && !isGroup(denied) ? toScreenLeaf(denied, market) : undefined
  const op = leaf && OPPOSITES[leaf.op ?? '>=']
  return op && { ...leaf, op }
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
    const { within, pct, isLast = false } = rank
    if (within !== 'market' && within !== 'industry') return undefined
    if (pct !== null) return { ...leaf, op: comparison, pctRank: { within, value: pct } } satisfies ScreenLeaf
    // The search itself finds out where the last one stands.
    const ofAll = isLast ? ({ op: '<=', value: 100 } as const) : ({ op: '>=', value: 0 } as const)
    return op === 'lte'
      ? ({ ...leaf, op: ofAll.op, pctRank: { within, value: ofAll.value } } satisfies ScreenLeaf)
      : undefined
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
const FIRST_RANKED: Texts = {
  'zh-CN': '{label}排名前 {count} 名',
  'zh-TW': '{label}排名前 {count} 名',
  en: '{label} in the top {count}',
  ja: '{label}上位{count}銘柄',
  ko: '{label} 상위 {count}개',
}
const LAST_RANKED: Texts = {
  'zh-CN': '{label}排名后 {count} 名',
  'zh-TW': '{label}排名後 {count} 名',
  en: '{label} in the lowest {count}',
  ja: '{label}下位{count}銘柄',
  ko: '{label} 하위 {count}개',
}
const ANY: Texts = { 'zh-CN': '或', 'zh-TW': '或', en: ' or ', ja: 'または', ko: ' 또는 ' }
const SIGNS: Partial<Record<string, string>> = { '>=': '≥', '<=': '≤', '!=': '≠' }

const WITHOUT_ST: Texts = { 'zh-CN': '排除 ST', 'zh-TW': '排除 ST', en: 'Without ST', ja: 'STを除く', ko: 'ST 제외' }

/** Such as "Change > 5%, P/E < 20", so that a reader can check what was understood. */
export function tellSearch(
  { where, universe, first }: Pick<ScreenSpec, 'where' | 'universe'> & Pick<StockConditions, 'first'>,
  language: Language,
): string {
  const conditions = where ? [tellConditions(where, language, first)] : []
  return joinList(universe?.excludeSt ? [WITHOUT_ST[language], ...conditions] : conditions, language)
}

function tellConditions(node: ScreenNode, language: Language, first: number | undefined): string {
  if (isScreenLeaf(node)) return tellLeaf(node, language, first)
  const members = (membersOf(node) ?? []).map((member) => tellConditions(member, language, first))
  return 'any' in node ? members.join(ANY[language]) : joinList(members, language)
}

function tellLeaf(
  { field: id, op = '>=', value, pctRank, ref }: ScreenLeaf,
  language: Language,
  count: number | undefined,
): string {
  const field = SCREEN_FIELDS.find((one) => one.id === id)!
  const label = field.label[language]
  if (pctRank) {
    const isTop = op === '>=' || op === '>'
    const part = isTop ? 100 - pctRank.value : pctRank.value
    if (count !== undefined && part === 100) {
      return fillText((isTop ? FIRST_RANKED : LAST_RANKED)[language], { label, count })
    }
    return fillText((isTop ? RANKED : LOW_RANKED)[language], { label, part: Number(part.toFixed(1)) })
  }
  if (Array.isArray(value) && op !== 'between') {
    const names = value.map((name) => nameOfCategory(String(name), language))
    return `${label} ${op === 'notIn' ? '≠' : '='} ${joinList(names, language)}`
  }
  const unit = field.unit?.[language] ?? ''
  if (Array.isArray(value))
    return `${label} ${formatRangeWithUnit(value as [number, number], unit, language).join('–')}`
  const other = ref && SCREEN_FIELDS.find((one) => one.id === ref)?.label[language]
  return `${label} ${SIGNS[op] ?? op} ${other ?? formatWithUnit(Number(value), unit, language)}`
}
