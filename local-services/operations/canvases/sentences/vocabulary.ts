// The words by which the built-in compiler knows fields, comparisons and their joints. People mix languages, so the words
// of all five count everywhere.
import { LANGUAGES } from '#local-services/operations/api/languages.ts'
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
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
  /\s*(?:并且|並且|而且|同时|同時|以及|且|,(?!\d{3})|;|，|；|。|\n|(?<!\bbetween\s+[-−+]?\d[\d.,]*\s*[^\s\d]?\s*)\band\b|(?<!\ball\s+)\bbut\b|&&?|かつ|그리고|이고|、(?!\d))\s*/gi

/** A "not" that stands before what it denies. The words that merely begin with one, such as "不仅" and "未来", don't count. */
const NOT_BEFORE = [
  String.raw`(?:排|剔|去|移)?除(?![权權息])(?:了|去|掉)?(?:\s*(?:以外|之外|外))?|去掉|[过過][滤濾]掉?|避[开開]|跳[过過]|忽略|[别別][要买買选選]`,
  String.raw`(?<!有)[没沒]有?|(?<!是)不(?![仅僅但只过過断斷错錯管论論])(?:要|是|在|想|会|會|能|包括|包含)?`,
  String.raw`非(?!常)|[无無](?![论論线線])|未(?![来來必満])`,
  String.raw`\b(?:(?:do|does|did)\s+)?not\b|\b[a-z]+n['’]t\b|\b(?:non|no|without|never|except(?:\s+for)?|exclud(?:es?|ing)|avoid(?:ing)?|remov(?:e|ing)|skip(?:ping)?|ignor(?:e|ing)|other than|all but)\b-?`,
].join('|')
const NOT_AFTER =
  '除外|以外|之外|を?除[くい]て?|(?:では|じゃ|してい)?(?<!少)な[いし]|제외(?:한|하고)?|아닌|아니고|않은|없는|말고'
export const NOT = new RegExp(`${NOT_AFTER}|${NOT_BEFORE}`, 'gi')
export const ENDS_WITH_NOT = new RegExp(String.raw`(?:${NOT_BEFORE})\s*$`, 'i')

/** What holds a list together, where the other joints begin something new: "排除ST、银行", "not A or B". */
const LIST_JOINT = /^\s*(?:、|以及|或者|或是|或|and|or|または|もしくは|또는|이거나)\s*$/i
const JOINT = new RegExp(`(${OR.source}|${AND.source})`, 'gi')
const DENIED_NAME = new RegExp(String.raw`^(.*?(?:${NOT_BEFORE}))(?<!非|non-?)(.+)$`, 'i')
const NAME_DENIED = new RegExp(String.raw`^(.+?)((?:${NOT_AFTER}).*)$`, 'i')

/** "排除ST、银行" leaves out both, as does "not at the limit up or down": each name of such a list gets the "not". */
export function spreadDenials(sentence: string): string {
  const parts = sentence.split(JOINT)
  const isListed = (joint: number, name: number) => LIST_JOINT.test(parts[joint]!) && isName(parts[name]!)
  for (let next = 2; next < parts.length; next += 2) {
    const [, not, name] = DENIED_NAME.exec(parts[next - 2]!) ?? []
    if (!name || !isName(name) || !isListed(next - 1, next)) continue
    parts[next - 1] = '，'
    parts[next] = `${not} ${parts[next]}`
  }
  for (let previous = parts.length - 3; previous >= 0; previous -= 2) {
    const [, name, not] = NAME_DENIED.exec(parts[previous + 2]!) ?? []
    // The name before the "not" may be unknown. What it is listed with is left out all the same.
    if (!name || !isListed(previous + 1, previous)) continue
    parts[previous + 1] = '，'
    parts[previous] += ` ${not}`
  }
  return parts.join('')
}

/** Such as "银行" or "ST", and nothing beside it. */
function isName(text: string): boolean {
  const mentions = findMentions(text)
  const isNamed = mentions.some(({ value, field }) => value !== undefined || field.kind === 'flag')
  return isNamed && without(text, mentions).replaceAll(FILLERS, '') === ''
}

/** What may be left of a clause without saying anything. */
export const FILLERS =
  /(?:帮我|幫我|请|請|选出|選出|找出|找|要求|满足|符合|条件|條件|所有|那些|股票|个股|個股|公司|的|了|是|在|属于|屬於|有|过|過|当天|當天|今天|今日|当日|當日|目前|现在|均|都|并|與|与|和|价|價|元|距离|距離|不仅|不僅|不但|不只|\b(?:and|stocks?|shares?|companies|company|that|which|whose|with|have|has|had|is|are|be|its|their|the|a|an|of|in|on|at|was|were|only|all|find|show|me|industry|sector|board|concept|today|yuan|cny)\b|銘柄|が|は|の|で|を|に|종목|인|이|가|은|는|의|[\s.,:：!！?？"'“”‘’()（）%％]+)/gi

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
  return boardsOf('CN', field.id === 'industry' ? 'industry' : 'concept').flatMap((board) =>
    writtenNamesOf(board).map((word) => ({ word, value: board.names.zh })),
  )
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
