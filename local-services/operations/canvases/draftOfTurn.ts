// Turns an answer of the agent into a canvas that asks the same again.
import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import type { Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { namesInQuestion } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { findField } from '#local-services/operations/agent/screener/fields/fields.ts'
import { nameIn } from '#local-services/operations/agent/wording/figures.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import { fillText, joinList, text, type Language } from '#local-services/operations/api/languages.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import { CANVAS_LIMITS, newBlock, withPicked, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import {
  resetOperands,
  type ConditionLeaf,
  type ConditionNode,
  type ConditionOp,
  type Operands,
} from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import type { TurnDraft } from '#packages/core/canvas/ReviewCanvas.ts'
import { readableQuestion } from '#packages/core/instruments/simplifiedText.ts'
import { cutText } from '#packages/core/records/trimmedText.ts'
import { isScreenResultHeader } from '#packages/core/screen/ScreenAnswer.ts'
import { isScreenLeaf, type ScreenLeaf, type ScreenNode, type ScreenSpec } from '#packages/core/screen/ScreenSpec.ts'

/**
 * The reasons that end up in `unable`. The `{names}` of the first is filled in when the draft is
 * made.
 */
const TEXTS = {
  otherMarket: text(
    '只能对 A 股运行，没有带上：{names}',
    '只能對 A 股執行，沒有帶上：{names}',
    'Canvases are about A-shares, so these were left out: {names}',
    'キャンバスはA株のみ対象のため除外：{names}',
    '캔버스는 A주만 다루어 제외했습니다: {names}',
  ),
  market: text(
    '这次选股不在 A 股市场',
    '這次選股不在 A 股市場',
    'The search was on another market than A-shares',
    '検索対象がA株市場ではありません',
    '검색 대상이 A주 시장이 아닙니다',
  ),
  actions: text(
    '回答里的操作不会重复执行',
    '回答裡的操作不會重複執行',
    'What the answer did to charts, alerts or lists is not repeated',
    '回答で行った操作は繰り返されません',
    '답변에서 한 작업은 반복되지 않습니다',
  ),
  script: text('回答里的脚本', '回答裡的腳本', 'The script of the answer', '回答のスクリプト', '답변의 스크립트'),
}

/**
 * The last search is read first, since it decides which instruments count and whether there are
 * conditions. The canvas then starts from the picked shares or the whole market, goes through a
 * filter if there are conditions, and ends with the question as its prompt. What can't be carried
 * over is reported in `unable` and doesn't stop the rest.
 */
export function draftOfTurn(turn: Turn, catalogue: Catalogue, language: Language): TurnDraft {
  const unable: string[] = []
  const spec = screenOf(turn)
  // An answer without a search passes as well, and so does a search that names no market.
  const isOfMainland = !spec || (spec.market ?? 'CN') === 'CN'
  if (spec && !isOfMainland) unable.push(TEXTS.market[language])
  const named = instrumentsOf(turn, spec, catalogue)
  const shares = named.filter(({ assetClass }) => assetClass === 'cn-stock')
  const others = named.filter(({ assetClass }) => assetClass !== 'cn-stock')
  if (others.length > 0) {
    const names = others.map((instrument) => nameIn(instrument, language))
    unable.push(fillText(TEXTS.otherMarket[language], { names: joinList(names, language) }))
  }
  // Conditions of another market are dropped, because toLeaf looks its fields up among those for
  // `CN`.
  const conditions = spec && isOfMainland ? conditionsOf(spec) : []
  // A search of A-shares is enough by itself, even without conditions: it becomes a canvas of the
  // whole market. A search elsewhere, or no search, needs at least one A-share to pick.
  if (shares.length === 0 && conditions.length === 0 && !(spec && isOfMainland)) {
    throw new Failure('CHART_AGENT_BLOCK_UNSAVABLE')
  }
  if (turnActions(turn).length > 0) unable.push(TEXTS.actions[language])
  if (turn.pineDraft) unable.push(TEXTS.script[language])

  // Shares past the limit are cut from the end, so the order that instrumentsOf gives decides
  // which ones stay.
  const source =
    shares.length > 0
      ? newBlock(
          [],
          'pick',
          withPicked(
            shares
              .slice(0, CANVAS_LIMITS.picked)
              .map(({ instrumentId, displaySymbol: code, names }) => ({ instrumentId, code, name: names.zh })),
          ),
        )
      : newBlock([], 'market')
  // newBlock is given the blocks so far, so each block has to be in the list before the next is
  // made.
  const blocks: CanvasBlock[] = [source]
  if (conditions.length > 0) {
    blocks.push({ ...newBlock(blocks, 'filter'), where: { ...EMPTY_ROOT, children: conditions } })
  }
  // The prompt keeps the line breaks of the question. The name is made a single line before it is
  // cut.
  const question = turn.question.trim()
  blocks.push({ ...newBlock(blocks, 'prompt'), prompt: cutText(question, CANVAS_LIMITS.promptRunes) })
  const name = cutText(question.replaceAll(/\s+/g, ' '), CANVAS_LIMITS.name)
  return { name, blocks, unable: unable.map((reason) => ({ text: reason })) }
}

/** The last search of the answer. */
function screenOf({ analysisEvidence = [] }: Turn): ScreenSpec | undefined {
  // Evidence without a search becomes undefined here and fails the check, so the last real search
  // is found even if other evidence follows it.
  const found = analysisEvidence.map((evidence) => evidence['screen']).findLast(isScreenResultHeader)
  return found?.spec
}

/** The instruments that a search was limited to, or else those that the answer is about. */
function instrumentsOf(turn: Turn, spec: ScreenSpec | undefined, catalogue: Catalogue): Instrument[] {
  // Once there is a search, the names in the question are ignored, even if the search had no list
  // of symbols. Ids that the catalogue doesn't have drop out.
  if (spec) return (spec.universe?.symbols ?? []).flatMap(({ instrumentId = '' }) => catalogue.find(instrumentId) ?? [])
  const named = namesInQuestion(readableQuestion(turn.question), catalogue).names.flatMap((name) => {
    // A name counts only if exactly one instrument matches it. With two or more there is no
    // telling which was meant.
    const [match, ...others] = matchName(catalogue, name)
    return match && others.length === 0 ? match : []
  })
  const read = (turn.researchResults ?? []).flatMap(({ target }) => catalogue.find(target.instrumentId) ?? [])
  // The set compares objects, so an instrument that was both named and researched appears once if
  // the two lookups give the same object. Named ones come first.
  return [...new Set([...named, ...read])]
}

/**
 * One counter numbers conditions and groups together, so ids are unique within the filter. With
 * boards, `excludeSt` and a `where` of two conditions in an `all` group, the universe takes c1 to
 * c3, the group g4 and its members c5 and c6. The group is then dissolved, and g4 isn't used.
 */
function conditionsOf({ universe = {}, where }: ScreenSpec): ConditionNode[] {
  let count = 0
  const newId = (prefix: 'c' | 'g') => `${prefix}${++count}`
  const { boards, industries, concepts, excludeSt, excludeNewDays, includeSuspended } = universe
  const own: [ScreenLeaf | undefined | false][] = [
    [boards && { field: 'board', op: 'in', value: boards }],
    [industries && { field: 'industry', op: 'in', value: industries }],
    [concepts && { field: 'concept', op: 'in', value: concepts }],
  ]
  const leaves = own.flatMap(([leaf]) => (leaf ? toLeaf(leaf, newId('c')) : []))
  if (excludeSt) leaves.push(leafOf(newId('c'), { id: 'isSpecialTreatment', args: [] }, 'isFalse', {}))
  if (excludeNewDays) {
    // Days turn into a strict comparison: 60 asks for more than 60 listed days.
    leaves.push(leafOf(newId('c'), { id: 'listedDays', args: [] }, 'gt', { value: excludeNewDays }))
  }
  // A search leaves suspended shares out by itself, and a canvas doesn't.
  if (!includeSuspended) leaves.push(leafOf(newId('c'), { id: 'volume', args: [] }, 'gt', { value: 0 }))
  if (!where) return leaves
  // An `any` group stays a group. With its members moved up, each of them would have to hold.
  const node = toNode(where, newId)
  // The outer group of a search is the filter's own root.
  return [...leaves, ...('all' in where && 'children' in node ? node.children : [node])]
}

/**
 * Goes down the tree and keeps its shape. EMPTY_ROOT supplies the properties of a group that
 * aren't set here.
 */
function toNode(node: ScreenNode, newId: (prefix: 'c' | 'g') => string): ConditionNode {
  if (isScreenLeaf(node)) return toLeaf(node, newId('c'))
  const [op, members] = 'all' in node ? (['all', node.all] as const) : (['any', node.any] as const)
  return { ...EMPTY_ROOT, id: newId('g'), op, children: members.map((member) => toNode(member, newId)) }
}

/**
 * Has no `between` and no operators for categories, as toLeaf deals with these before it looks
 * here.
 */
const OPS: Record<string, ConditionOp> = { '>=': 'gte', '>': 'gt', '<=': 'lte', '<': 'lt', '=': 'eq', '!=': 'ne' }

/** Both read the same table. The screener names a field together with its period, such as "ma20". */
function toLeaf({ field: id, op = '>=', value, pctRank, ref }: ScreenLeaf, leafId: string): ConditionLeaf {
  // `ref` holds the id and the period apart, the way a canvas writes them: `ma` with the arguments
  // [20].
  const field = findField(id, 'CN')!
  if (field.kind === 'category') {
    // Anything but `notIn` means being in the list, including the `>=` that stands for a missing
    // operator.
    const isOut = op === 'notIn'
    const own = field.isMany ? (isOut ? 'containsNone' : 'containsAny') : isOut ? 'notIn' : 'in'
    return leafOf(leafId, field.ref, own, { value: value as string[] })
  }
  if (op === 'between') return leafOf(leafId, field.ref, 'between', { value: null, range: value as [number, number] })
  // Comes before `ref`, so a condition with both is read as a rank. `<=` with a value of 10
  // becomes `lte` with a `pct` of 10 and no `top`.
  if (pctRank) {
    const { within, value: pct } = pctRank
    return leafOf(leafId, field.ref, OPS[op]!, { value: null, rank: { within, top: null, pct } })
  }
  if (ref) {
    // A scale of 1 and an offset of 0 compare with the other field as it is: price `>` ma20
    // becomes `gt` against `ma` with [20].
    const rhs = { mode: 'field' as const, field: findField(ref, 'CN')!.ref, n: null, scale: 1, offset: 0 }
    return leafOf(leafId, field.ref, OPS[op]!, { value: null, rhs })
  }
  return leafOf(leafId, field.ref, OPS[op]!, { value: value as number })
}

function leafOf(
  id: string,
  field: ConditionLeaf['field'],
  op: ConditionOp,
  operands: Partial<Operands>,
): ConditionLeaf {
  // The given operands come after the reset ones. The other way round, the defaults of the
  // operator would wipe them out.
  return { id, field, op, ...resetOperands(undefined, op), ...operands, disabled: false }
}
