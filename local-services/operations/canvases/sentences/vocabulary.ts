// The words by which the built-in compiler knows fields, comparisons and their joints. People mix languages, so the words
// of all five count everywhere.
import { LANGUAGES } from '#local-services/operations/api/languages.ts'
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { BOARD_NAMES } from '#local-services/operations/agent/screener/fields/companyFields.ts'
import {
  CANVAS_FIELDS,
  isMarketField,
  type CanvasField,
} from '#local-services/operations/canvases/catalogue/canvasFields.ts'
import type { ConditionOp } from '#packages/core/canvas/conditions.ts'

export const OR = /\s*(?:或者|或是|或|\bor\b|\|\||または|もしくは|또는|이거나)\s*/gi
/** The "and" of "between 3% and 5%" joins no conditions. */
export const AND =
  /\s*(?:并且|並且|而且|同时|同時|以及|且|,(?!\d{3})|;|，|；|。|\n|(?<!\bbetween\s+[-−+]?\d[\d.,]*\s*[^\s\d]?\s*)\band\b|\bbut\b|&&?|かつ|그리고|이고|、(?!\d))\s*/gi

/** At the beginning of a clause, or after its subject. */
export const NOT =
  /^(?:不要|不是|不在|没有|沒有|排除|去掉|剔除|除去|非|无|無|未(?!来|來)|不|not|no|without|except|exclude|excluding)\s*|(?:を除く|ではない|제외|아닌)$/i

/** What may be left of a clause without saying anything. */
export const FILLERS =
  /(?:帮我|幫我|请|請|选出|選出|找出|找|要求|满足|符合|条件|條件|所有|那些|股票|个股|個股|公司|的|了|是|在|属于|屬於|有|过|過|当天|當天|今天|今日|当日|當日|目前|现在|均|都|并|與|与|和|价|價|元|距离|距離|\b(?:and|stocks?|shares?|companies|company|that|which|whose|with|have|has|had|is|are|be|its|their|the|a|an|of|in|on|at|was|were|only|all|find|show|me|industry|sector|board|concept|today|yuan|cny)\b|銘柄|が|は|の|で|を|に|종목|인|이|가|은|는|의|[\s.,:：!！?？"'“”‘’()（）%％]+)/gi

export interface Mention {
  field: CanvasField
  /** The number in a name such as "20-day average". */
  args: number[]
  start: number
  end: number
  /** For a name or a state of the field: what it is then asked to be. */
  value?: string
}

interface Word {
  word: string
  field: CanvasField
  value?: string
}

const WORDS: readonly Word[] = CANVAS_FIELDS.filter((field) => !isMarketField(field)).flatMap((field) => {
  const names = [...Object.values(field.label), ...(field.aliases?.split('|') ?? [])]
  return [...names.map((word) => ({ word, field })), ...valuesOf(field).map((own) => ({ ...own, field }))]
})

/** Names with a number, such as "20-day average". They go first, since they hold shorter names. */
const NUMBERED = WORDS.filter(({ word }) => word.includes('{n}')).map(({ word, field }) => ({
  pattern: new RegExp(patternOf(word), 'gi'),
  field,
}))

/** All others in one expression, longer ones first, since "net inflow of turnover" holds "turnover". */
const PLAIN = WORDS.filter(({ word }) => !word.includes('{n}')).toSorted((a, b) => b.word.length - a.word.length)
const ANY_PLAIN = new RegExp(PLAIN.map(({ word }) => patternOf(word)).join('|'), 'gi')
/** The first field with a name keeps it. */
const PLAIN_BY_NAME = new Map(PLAIN.toReversed().map((word) => [bareName(word.word), word]))

/** The fields that a text names, in their order. No two of them overlap. */
export function findMentions(clause: string): Mention[] {
  const mentions: Mention[] = []
  let rest = clause
  const take = (match: RegExpExecArray, mention: Omit<Mention, 'start' | 'end'>) => {
    const [start, end] = [match.index, match.index + match[0].length]
    mentions.push({ ...mention, start, end })
    // Whatever is taken is blanked out, so that the others keep their places.
    rest = `${rest.slice(0, start)}${'\0'.repeat(end - start)}${rest.slice(end)}`
  }
  for (const { pattern, field } of NUMBERED) {
    for (const match of rest.matchAll(pattern)) take(match, { field, args: [Number(match[1])] })
  }
  for (const match of rest.matchAll(ANY_PLAIN)) {
    const { field, value } = PLAIN_BY_NAME.get(bareName(match[0]))!
    take(match, { field, args: [], ...(value !== undefined && { value }) })
  }
  return mentions.toSorted((a, b) => a.start - b.start)
}

/** In the order in which they are tried: "不低于" holds "低于". */
export const COMPARISONS: readonly [op: ConditionOp, words: RegExp][] = [
  ['crossUp', /上穿|向上突破|金叉|黃金交叉|crosses? (?:above|up|over)|上抜け|ゴールデンクロス|골든크로스|상향 돌파/i],
  ['crossDown', /下穿|向下跌破|死叉|死亡交叉|crosses? (?:below|down|under)|下抜け|デッドクロス|데드크로스|하향 돌파/i],
  [
    'gte',
    /大于等于|大於等於|不低于|不低於|不少于|不少於|不小于|至少|以上|及以上|>=|≥|at least|or more|no less than|이상/i,
  ],
  [
    'lte',
    /小于等于|小於等於|不高于|不高於|不超过|不超過|不大于|至多|最多|以下|以内|以內|<=|≤|at most|or less|no more than|up to|이하/i,
  ],
  [
    'gt',
    /大于|大於|高于|高於|超过|超過|多于|多於|站上|站在|突破|上方|之上|强于|>|above|over|more than|greater than|higher than|exceeds?|より(?:大き|高)い?|超える|上回る|の上|より上|(?<=[%\d])超|초과|보다 (?:크|높)|위/i,
  ],
  [
    'lt',
    /小于|小於|低于|低於|少于|少於|不到|不足|跌破|下方|之下|弱于|<|below|under|less than|lower than|fewer than|より(?:小さ|低)い?|未満|下回る|の下|より下|미만|보다 (?:작|낮)|아래/i,
  ],
  ['eq', /等于|等於|=|equals?|同じ|같/i],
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
  return boardsOf('CN', field.id === 'industry' ? 'industry' : 'concept').flatMap(({ names }) => [
    { word: names.zh, value: names.zh },
    { word: names.en, value: names.zh },
  ])
}

/** "{n}" stands for a number. A Latin word ends where its letters do. */
function patternOf(word: string): string {
  const escaped = word.replaceAll(/[.*+?^$()[\]\\|/]/g, String.raw`\$&`).replaceAll(/\s+/g, String.raw`\s*`)
  const [before, after] = [/^[a-z\d]/i.test(word) ? '(?<![a-z])' : '', /[a-z]$/i.test(word) ? '(?![a-z])' : '']
  return before + escaped.replaceAll('{n}', String.raw`\s*(\d{1,3})\s*`) + after
}

function bareName(word: string): string {
  return word.replaceAll(/\s/g, '').toLowerCase()
}
