// The words by which the built-in compiler knows fields, comparisons and their joints. People mix languages, so the words
// of all five count everywhere. Chinese comes in simplified characters, whichever the user has typed: see `compileSentence`.
import { LANGUAGES } from '#local-services/operations/api/languages.ts'
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { BOARD_NAMES } from '#local-services/operations/agent/screener/fields/companyFields.ts'
import {
  CANVAS_FIELDS,
  isMarketField,
  isMemberField,
  type CanvasField,
} from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import type { ConditionOp } from '#packages/core/canvas/conditions.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'

/** A "not" that stands before what it denies. The words that merely begin with one, such as "不仅" and "未来", don't count. */
export const NOT_BEFORE = [
  String.raw`(?:排|剔|去|移)?除(?![权息])(?:了|去|掉)?(?:\s*(?:以外|之外|外))?|去掉|过滤掉?|避开|跳过|忽略|淘汰|[回规]避|屏蔽|[筛踢删扔]掉|勿|莫|(?<![级类特分])别(?:要|[买选])?`,
  String.raw`(?<!有)没有?|(?<!是)不(?![仅但只过断错管论])(?:要|是|在|想|会|能|看|选|买|考虑|包括|包含|含有?)?`,
  String.raw`非(?!常)|[无無](?![论线])|未(?![来必満])`,
  String.raw`\b(?:(?:do|does|did)\s+)?not\b|\b[a-z]+n['’]t\b|\b(?:non|no|without|never|except(?:\s+for)?|exclud(?:es?|ing)|avoid(?:ing)?|remov(?:e|ing)|skip(?:ping)?|ignor(?:e|ing)|other than|(?:all|any|(?:any|every)thing)(?:\s+stocks?)? but|(?:leav(?:e|ing)|filter(?:ing)?|throw(?:ing)?) out|get(?:ting)? rid of|discard(?:ing)?|omit(?:ting)?|hid(?:e|ing))\b-?`,
].join('|')
export const NOT_AFTER =
  '除外|以外|之外|を?除[くい]て?|(?:では|じゃ|してい)?(?<!少)な[いし]|제외(?:한|하고)?|아닌|아니고|않은|없는|말고|빼고|빼줘'
export const NOT = new RegExp(`${NOT_AFTER}|${NOT_BEFORE}`, 'gi')
/** "排除跌幅超过5%的", "5%超を除く" */
export const DENIES_ALL = new RegExp(String.raw`^\P{L}*(?:${NOT_BEFORE})|(?:${NOT_AFTER})\P{L}*$`, 'iu')
export const ENDS_WITH_NOT = new RegExp(String.raw`(?:${NOT_BEFORE})\s*$`, 'i')

/** Longer ones go first, since "股票" holds "股". Of the "股票" in "ST股票", the field's name "ST股" leaves "票". */
const FILLING =
  '帮我|告诉我|我想要|我要|我要求|我的要求|请|选出|找出|找|筛选|筛选出|筛出|挑选|挑出|其中|从中|要求|满足|符合|条件|所有|那些|股票|票|个股|公司|业|保留|留下|只|只看|只要|仅|仅限|把|就|最好|的|了|是|在|属于|有|过|当天|今天|今日|当日|目前|当前|现在|已|已经|仍|仍然|正在|最近|近|均|都|也要|还要|也|还|并|与|和|价|元|人民币|距离|距|离|为|中|所在|所属|处于|位于|收|收于|里|带|含|包含|具有|单日|(?<!上)榜|居|不仅|不但|不只|股|线|上|天|呢|吧|现在|現在|銘柄|株|本日|線|오늘|が|は|の|で|を|に|종목|인|이|가|은|는|의|선|에|에서|을|를|있는|있다|한'
    .split('|')
    .toSorted((a, b) => b.length - a.length)
    .join('|')
/** What says nothing in a clause. Any other letter that no field and no comparison takes may turn its meaning. */
const FILLERS = new RegExp(
  String.raw`(?:${FILLING}|\b(?:i want|and|stocks?|shares?|companies|company|that|those|ones|which|where|whose|with|have|has|had|is|are|be|its|their|the|a|an|of|in|on|at|by|was|were|only|all|find|show|keep|either|me|daily|one-day|currently|still|trades|stays|industry|sector|board|concept|today|yuan|cny|percent|ratio|closed|trading)\b|[^\p{L}\p{N}]+)`,
  'giu',
)

/** The words of a text that ask for something. Empty when none does. */
export function sayingOf(text: string): string {
  return text.replaceAll(FILLERS, '')
}

export interface Mention {
  field: CanvasField
  /** The number in a name such as "20-day average". */
  args: number[]
  start: number
  end: number
  /** For a name or a state of the field: what it is then asked to be. */
  value?: string
  /** "跌幅超过3%" means a change below −3 %. */
  isFall?: boolean
  /** "上涨" alone means any rise. */
  isMove?: boolean
}

type Word = Omit<Mention, 'args' | 'start' | 'end'> & { word: string }

/** Words for a rise or a fall of a figure. They win over the names of the fields. */
const MOVES: readonly { id: string; words: string; isFall?: boolean; isMove?: boolean }[] = [
  {
    id: 'pctChg',
    words:
      '上涨|上涨了|涨了|rose|risen|rising|gained|climbed|jumped|surged|went up|gainers|上昇した|上がった|値上がりした|상승한|오른',
    isMove: true,
  },
  {
    id: 'pctChg',
    words:
      '下跌|下跌了|跌了|fell|fallen|falling|dropped|declined|lost|went down|losers|下落した|下がった|値下がりした|하락한|내린|떨어진',
    isFall: true,
    isMove: true,
  },
  { id: 'pctChg', words: '跌幅|下落率|하락률', isFall: true },
  { id: 'pctChgDays', words: '{n}日跌幅|近{n}日跌幅|{n}日下落率|{n}일 하락률', isFall: true },
  { id: 'auctionGap', words: '高开', isMove: true },
  { id: 'auctionGap', words: '低开', isFall: true, isMove: true },
  { id: 'netInflow', words: '净流出|资金净流出', isFall: true, isMove: true },
  { id: 'mainNetInflow', words: '主力净流出|主力资金净流出', isFall: true, isMove: true },
  { id: 'holdingProfit', words: '浮亏|持仓亏损|持仓中亏损|持股亏损|持股中亏损', isFall: true, isMove: true },
]

/** "我的持仓" is "持仓", while "我的股票" may mean the holdings or the watchlist, and is not understood. */
const WHOSE = ['', '我', '我的', 'my ']

const WORDS: readonly Word[] = [
  ...MOVES.flatMap(({ id, words, ...move }) => {
    const field = CANVAS_FIELDS.find((one) => one.id === id)!
    return words.split('|').map((word) => ({ word, field, ...move }))
  }),
  ...CANVAS_FIELDS.filter((field) => !isMarketField(field)).flatMap((field) => {
    const names = [...Object.values(field.label), ...(field.aliases?.split('|') ?? [])]
    const words = [...names.map((word) => ({ word })), ...valuesOf(field)]
    return words.flatMap((own) =>
      [...new Set([own.word, simplifiedText(own.word)])].map((word) => ({ ...own, word, field })),
    )
  }),
].flatMap((own) => (isMemberField(own.field) ? WHOSE.map((whose) => ({ ...own, word: whose + own.word })) : own))

/** Names with a number, such as "20-day average". They go first, since they hold shorter names. */
const NUMBERED = WORDS.filter(({ word }) => word.includes('{n}'))
  .toSorted((a, b) => b.word.length - a.word.length)
  .map(({ word, ...meaning }) => ({ pattern: new RegExp(patternOf(word), 'gi'), meaning }))

/** All others in one expression, longer ones first, since "net inflow of turnover" holds "turnover". */
const PLAIN = WORDS.filter(({ word }) => !word.includes('{n}')).toSorted((a, b) => b.word.length - a.word.length)
const ANY_PLAIN = new RegExp(anyOf(PLAIN.map(({ word }) => word)), 'gi')
/** The first field with a name keeps it. */
const PLAIN_BY_NAME = new Map(PLAIN.toReversed().map((word) => [bareName(word.word), word]))

/** A clause is looked at from several sides, and a question of the agent's by several topics. */
const known = new LruMap<string, readonly Mention[]>(200)

/** The fields that a text names, in their order. No two of them overlap. */
export function findMentions(clause: string): readonly Mention[] {
  let mentions = known.get(clause)
  if (!mentions) known.set(clause, (mentions = readMentions(clause)))
  return mentions
}

function readMentions(clause: string): Mention[] {
  const mentions: Mention[] = []
  let rest = clause
  const take = (match: RegExpExecArray, mention: Omit<Mention, 'start' | 'end'>) => {
    const [start, end] = [match.index, match.index + match[0].length]
    mentions.push({ ...mention, start, end })
    // Whatever is taken is blanked out, so that the others keep their places.
    rest = `${rest.slice(0, start)}${'\0'.repeat(end - start)}${rest.slice(end)}`
  }
  for (const { pattern, meaning } of NUMBERED) {
    for (const match of rest.matchAll(pattern)) take(match, { ...meaning, args: [Number(match[1])] })
  }
  for (const match of rest.matchAll(ANY_PLAIN)) take(match, meaningOf(match[0]))
  // Japanese writes 半導体 for 半导体, and no industry has a Japanese name.
  const simplified = simplifiedText(rest)
  for (const match of simplified === rest ? [] : simplified.matchAll(ANY_PLAIN)) {
    const meaning = meaningOf(match[0])
    if (meaning.value !== undefined) take(match, meaning)
  }
  return mentions.toSorted((a, b) => a.start - b.start)
}

function meaningOf(name: string): Omit<Mention, 'start' | 'end'> {
  const { word: _word, ...meaning } = PLAIN_BY_NAME.get(bareName(name))!
  return { ...meaning, args: [] }
}

/** What is left of a text beside its mentions. */
export function without(clause: string, mentions: readonly Mention[]): string {
  let [rest, end] = ['', 0]
  for (const mention of mentions) {
    rest += `${clause.slice(end, mention.start)} `
    end = mention.end
  }
  return rest + clause.slice(end)
}

/** In the order in which they are tried: "不低于" holds "低于". */
export const COMPARISONS: readonly [op: ConditionOp, words: RegExp][] = [
  ['crossUp', /上穿|向上突破|金叉|黄金交叉|crosses? (?:above|up|over)|上抜け|ゴールデンクロス|골든크로스|상향 돌파/i],
  ['crossDown', /下穿|向下跌破|死叉|死亡交叉|crosses? (?:below|down|under)|下抜け|デッドクロス|데드크로스|하향 돌파/i],
  [
    'gte',
    /大于(?:或者?)?等于|不低于|不少于|不小于|至少|起码|达到|[及或]?以上|>=|≥|(?:greater|higher|more) than or equal to|at least|or (?:more|above|over|higher|greater)|no less than|at or above|이상/i,
  ],
  [
    'lte',
    /小于(?:或者?)?等于|不高于|不超过|不大于|至多|最多|[及或]?以下|以内|<=|≤|(?:less|lower|fewer) than or equal to|at most|or (?:less|below|under|lower|fewer)|no more than|at or below|up to|이하|이내/i,
  ],
  [
    'gt',
    /大于|高于|超[过過]|多于|站上|站在|突破|上方|之上|强于|>|above|over|more than|greater than|higher than|exceeds?|より(?:大き|高)い?|超える|上回る|の上|より上|上回って(?:いる)?|超えて(?:いる)?|超えた|超|초과|넘는|넘은|보다 (?:크|높)|(?:보다 )?위(?!안)/i,
  ],
  [
    'lt',
    /小于|低于|少于|不到|不足|跌破|下方|之下|弱于|<|below|under|less than|lower than|fewer than|より(?:小さ|低)い?|未満|下回る|の下|より下|下回って(?:いる)?|割って(?:いる)?|割った|割れ|미만|보다 (?:작|낮)|(?:보다 )?아래/i,
  ],
  ['eq', /等于|=|equals?|同じ|같/i],
]

function valuesOf(field: CanvasField): { word: string; value: string }[] {
  if (field.kind === 'state') {
    return Object.entries(field.states)
      .filter(([value]) => value !== 'none')
      .flatMap(([value, names]) => LANGUAGES.map((language) => ({ word: names[language], value })))
  }
  if (field.kind !== 'category') return []
  if (field.id === 'board') {
    return Object.entries(BOARD_NAMES).flatMap(([value, names]) =>
      LANGUAGES.map((language) => ({ word: names[language], value })),
    )
  }
  return boardsOf('CN', field.id === 'industry' ? 'industry' : 'concept').flatMap((board) =>
    [...writtenNamesOf(board), singularOf(board.names.en)].map((word) => ({
      word,
      value: board.names.zh,
    })),
  )
}

/** "Bank stocks" are those of "Banks". */
function singularOf(name: string): string {
  return name.replace(/(?<=[a-z]{3})s$/, '')
}

/** "{n}" stands for a number. A Latin word ends where its letters do. */
function patternOf(word: string): string {
  const [before, after] = [/^[a-z\d]/i.test(word) ? '(?<![a-z])' : '', /[a-z]$/i.test(word) ? '(?![a-z])' : '']
  return before + escaped(word).replaceAll('{n}', String.raw`\s*(\d{1,3})\s*`) + after
}

function escaped(word: string): string {
  return word.replaceAll(/[.*+?^$()[\]\\|/]/g, String.raw`\$&`).replaceAll(/\s+/g, String.raw`\s*`)
}

/**
 * One pattern for all words, in their order. Those with the same first character stand together behind a look at it, since
 * trying a thousand words at each place of a long text would take 20 ms.
 */
function anyOf(words: readonly string[]): string {
  const byStart = new Map<string, string[]>()
  for (const word of new Set(words)) {
    const start = word[0]!.toLowerCase()
    byStart.set(start, [...(byStart.get(start) ?? []), patternOf(word)])
  }
  return [...byStart].map(([start, own]) => `(?=${escaped(start)})(?:${own.join('|')})`).join('|')
}

function bareName(word: string): string {
  return word.replaceAll(/\s/g, '').toLowerCase()
}
