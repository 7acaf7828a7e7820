/*
 * Builds a ScreenSpec afresh from an unknown value, copying over only the keys it recognises.
 * checkSpec settles the market first, because fields are looked up per market, then walks the
 * universe and the tree of conditions. Both walks share one report callback that adds to a single
 * list of issues. A walker that meets a bad part reports it and returns a filler of the right
 * shape, so the walk can go on and find further problems. Fillers don't reach the caller, since
 * any issue in the list ends in a Failure.
 */
import { readList, readText } from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { fillText, type Language, type Texts } from '#local-services/operations/api/languages.ts'
import { OWN_MARKET } from '#packages/core/markets/edition.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import type { ScreenIssue } from '#packages/core/screen/ScreenAnswer.ts'
import {
  COMPARISONS,
  countConditions,
  SCREEN_LIMITS,
  SCREEN_MARKETS,
  type ScreenLeaf,
  type ScreenMarket,
  type ScreenNode,
  type ScreenSpec,
  type ScreenUniverse,
} from '#packages/core/screen/ScreenSpec.ts'
import { findField } from './fields/fields.ts'

/**
 * Each key doubles as the code of an issue. The type accepts any string as a key and the lookup in
 * report asserts a match, so a new code needs its row here first.
 */
const MESSAGES: Record<string, Texts> = {
  field: {
    'zh-CN': '这个市场没有此字段',
    'zh-TW': '這個市場沒有此欄位',
    en: 'This market has no such field',
    ja: 'この市場にはない項目です',
    ko: '이 시장에는 없는 항목입니다',
  },
  value: {
    'zh-CN': '数值不正确',
    'zh-TW': '數值不正確',
    en: 'The value is not valid',
    ja: '値が正しくありません',
    ko: '값이 올바르지 않습니다',
  },
  group: {
    'zh-CN': '条件分组不正确',
    'zh-TW': '條件分組不正確',
    en: 'The group is not valid',
    ja: '条件のグループが正しくありません',
    ko: '조건 그룹이 올바르지 않습니다',
  },
  tooMany: {
    'zh-CN': '最多 {max} 个条件',
    'zh-TW': '最多 {max} 個條件',
    en: '{max} conditions at most',
    ja: '条件は{max}個までです',
    ko: '조건은 최대 {max}개입니다',
  },
  names: {
    'zh-CN': '名称列表不正确',
    'zh-TW': '名稱清單不正確',
    en: 'The names are not valid',
    ja: '名前の一覧が正しくありません',
    ko: '이름 목록이 올바르지 않습니다',
  },
}

/** Returns the conditions without anything that the service doesn't know, or refuses them with an issue for each chip. */
export function checkSpec(value: unknown, language: Language): ScreenSpec & { market: ScreenMarket } {
  // Something that isn't a record counts as an empty request, which passes with the default market
  // and no conditions.
  const given = isRecord(value) ? value : {}
  const market = SCREEN_MARKETS.find((known) => known === (given['market'] ?? OWN_MARKET))
  // Thrown at once instead of being reported with the rest, because no field can be judged without
  // a market.
  if (!market) throw new InvalidField('market', `must be one of ${SCREEN_MARKETS.join(', ')}`)
  const issues: ScreenIssue[] = []
  const report = (path: string, message: keyof typeof MESSAGES) =>
    void issues.push({
      path,
      code: message,
      message: fillText(MESSAGES[message]![language], { max: SCREEN_LIMITS.conditions }),
    })

  const universe = checkUniverse(given['universe'], report)
  // Only undefined means that there are no conditions. A null goes on to checkNode and is judged
  // as a condition without a field.
  const where = given['where'] === undefined ? undefined : checkNode(given['where'], 'where', 0, { market, report })
  // checkNode limits the members of one group. This limits the whole tree, as two groups within
  // the limit can exceed it together.
  if (countConditions(where) > SCREEN_LIMITS.conditions) report('where', 'tooMany')
  if (issues.length > 0) throw new Failure('CHART_AGENT_INVALID_SCREEN_SPEC', { issues })
  // Spreading undefined adds nothing, so an absent part leaves no key behind.
  return { market, ...(universe && { universe }), ...(where && { where }) }
}

type Report = (path: string, message: keyof typeof MESSAGES) => void

interface Checking {
  market: ScreenMarket
  report: Report
}

/**
 * A universe that isn't a record is ignored without an issue, whereas a malformed list, day count
 * or symbol inside one is reported.
 */
function checkUniverse(value: unknown, report: Report): ScreenUniverse | undefined {
  if (!isRecord(value)) return undefined
  const universe: ScreenUniverse = {}
  for (const key of ['boards', 'industries', 'concepts'] as const) {
    if (value[key] === undefined) continue
    const names = readNames(value[key])
    if (names) universe[key] = names
    else report(`universe.${key}`, 'names')
  }
  // Only a literal true sets a flag. Anything else, such as 1 or 'true', is dropped without an
  // issue.
  for (const key of ['excludeSt', 'includeSuspended'] as const) if (value[key] === true) universe[key] = true
  const days = value['excludeNewDays']
  if (days !== undefined) {
    // Number.isInteger converts nothing, so the string '30' is refused. Number() is there for the
    // type alone.
    if (Number.isInteger(days) && Number(days) >= 0 && Number(days) <= SCREEN_LIMITS.days)
      universe.excludeNewDays = Number(days)
    else report('universe.excludeNewDays', 'value')
  }
  if (value['symbols'] !== undefined) {
    const symbols = readSymbols(value['symbols'])
    if (symbols) universe.symbols = symbols
    else report('universe.symbols', 'names')
  }
  return Object.keys(universe).length > 0 ? universe : undefined
}

/** Only what tells the instruments apart. */
function readSymbols(value: unknown): ScreenUniverse['symbols'] {
  // The length is tested before the items are read. An empty list passes here, unlike in
  // readNames.
  if (!Array.isArray(value) || value.length > SCREEN_LIMITS.names) return undefined
  const symbols = value.map((item) => {
    const { instrumentId, code, name } = isRecord(item) ? item : {}
    return [instrumentId, code, name].every((text) => typeof text === 'string' && text.length <= 200)
      ? { instrumentId: instrumentId as string, code: code as string, name: name as string }
      : undefined
  })
  // One bad item refuses the whole list, so a search never runs on part of the chosen symbols.
  return symbols.every((symbol) => symbol !== undefined) ? symbols : undefined
}

/** Depth is limited before anything below is looked at, so that no request can overflow the stack. */
function checkNode(value: unknown, path: string, depth: number, checking: Checking): ScreenNode {
  const node = isRecord(value) ? value : {}
  const key = (['all', 'any'] as const).find((name) => name in node)
  if (!key) return checkLeaf(node, path, checking)
  // Whoever gives both expects both to hold, and only one would.
  if ('all' in node && 'any' in node) checking.report(path, 'group')
  const members = node[key]
  // The outer group has depth 0. With a groupDepth of 2, groups could stand at depths 0 and 1, and
  // at depth 2 only single conditions.
  if (!Array.isArray(members) || depth >= SCREEN_LIMITS.groupDepth || members.length > SCREEN_LIMITS.conditions) {
    checking.report(path, Array.isArray(members) && depth < SCREEN_LIMITS.groupDepth ? 'tooMany' : 'group')
    return { all: [] }
  }
  // Of no members, nobody can say whether any holds. The outer "all" is left empty when its last condition goes.
  if (members.length === 0 && (key === 'any' || depth > 0)) checking.report(path, 'group')
  // The path leads to the exact member: the first condition of an "any" that is second in the
  // outer "all" gets where.all[1].any[0].
  const checked = members.map((member, index) => checkNode(member, `${path}.${key}[${index}]`, depth + 1, checking))
  return key === 'all' ? { all: checked } : { any: checked }
}

function checkLeaf(node: Record<string, unknown>, path: string, { market, report }: Checking): ScreenLeaf {
  const id = typeof node['field'] === 'string' ? node['field'] : ''
  const field = findField(id, market)
  // An unknown id and a field that this market lacks end alike. Without the field's kind, the rest
  // of the condition can't be checked.
  if (!field) {
    report(path, 'field')
    return { field: id }
  }
  const op = node['op'] ?? (field.kind === 'category' ? 'in' : '>=')
  if (field.kind === 'category') {
    const names = readNames(node['value'])
    if (!names || (op !== 'in' && op !== 'notIn')) report(path, 'names')
    return { field: id, op: op === 'notIn' ? 'notIn' : 'in', value: names ?? [] }
  }
  const { ref, pctRank, value } = node
  if (op === 'between' && ref === undefined && pctRank === undefined) {
    const [low, high] = Array.isArray(value) && value.length === 2 ? (value as unknown[]) : []
    // Equal ends are allowed, so [5, 5] passes, while [10, 5] is refused and not swapped.
    const isRange = isNumber(low) && isNumber(high) && low <= high
    if (!isRange) report(path, 'value')
    return { field: id, op: 'between', value: isRange ? [low, high] : [0, 0] }
  }
  const comparison = COMPARISONS.find((known) => known === op)
  if (!comparison) report(path, 'value')
  const leaf = { field: id, op: comparison ?? '>=' } as const
  // The first form that fits wins: ref, then pctRank, then value. The others are left out of the
  // result.
  if (typeof ref === 'string') {
    const other = findField(ref, market)
    if (!other || other.kind === 'category' || ref === id) report(path, 'field')
    return { ...leaf, ref }
  }
  if (isRecord(pctRank)) {
    const { within, value: rank } = pctRank
    const isRank = isNumber(rank) && rank >= 0 && rank <= 100 && (within === 'industry' || within === 'market')
    if (!isRank) report(path, 'value')
    return { ...leaf, pctRank: { within: within === 'industry' ? 'industry' : 'market', value: isRank ? rank : 0 } }
  }
  if (!isNumber(value)) report(path, 'value')
  return { ...leaf, value: isNumber(value) ? value : 0 }
}

function isNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value)
}

/**
 * An empty list gives undefined too. Errors are swallowed here so that the caller can report the
 * names under its own path.
 */
function readNames(value: unknown): string[] | undefined {
  try {
    const names = readList('names', value, SCREEN_LIMITS.names).map((name) => readText('name', name))
    return names.length > 0 ? names : undefined
  } catch {
    return undefined
  }
}
