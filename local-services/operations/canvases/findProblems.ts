/*
 * Goes through the blocks of a canvas and lists, in the reader's language, what would stop each
 * from working. `findProblems` checks a block by its kind and leaves the limits of a condition
 * tree to `checkConditionLimits`. Two helpers refine the result for filters: one drops complaints
 * about groups that are not judged, the other checks that each field suits the place where it is
 * used. Each problem carries the `uid` of its block, by which a run finds it and fails that step.
 */
import { boardsOf } from '#local-services/market/catalogue/boards.ts'
import { fillText, type Language, type Texts, text } from '#local-services/operations/api/languages.ts'
import {
  groupOf,
  isSource,
  pickedOf,
  readSortToken,
  sectorOf,
  sortSpecOf,
  type CanvasBlock,
} from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionGroup } from '#packages/core/canvas/conditions.ts'
import { checkConditionLimits, isFiltering, isGroup, leavesOf } from '#packages/core/canvas/conditionTree.ts'
import type { CanvasProblem, CanvasProblemCode } from '#packages/core/canvas/ReviewCanvas.ts'
import { findCanvasField, isMarketField } from './catalogue/canvasFields.ts'

/**
 * The `Record` type demands a text for each code. The names in braces must match the keys of the
 * values handed to `add`.
 */
const TEXTS: Record<CanvasProblemCode, Texts> = {
  sourceMissing: text(
    '第一步要先选股票范围',
    '第一步要先選股票範圍',
    'The first step must say which stocks enter',
    '最初に対象の銘柄を選んでください',
    '첫 단계에서 종목 범위를 골라야 합니다',
  ),
  promptBlank: text(
    '还没有写问题',
    '還沒有寫問題',
    'The question is still to be written',
    '質問がまだありません',
    '질문을 아직 쓰지 않았습니다',
  ),
  shotBlank: text(
    '还没有选股票',
    '還沒有選股票',
    'No stocks are picked yet',
    '銘柄がまだ選ばれていません',
    '아직 고른 종목이 없습니다',
  ),
  sectorMissing: text(
    '还没有选板块',
    '還沒有選板塊',
    'No board is chosen yet',
    '業種がまだ選ばれていません',
    '아직 고른 업종이 없습니다',
  ),
  groupGone: text(
    '这个自选分组已不存在',
    '這個自選分組已不存在',
    'This watch group no longer exists',
    'このグループはもうありません',
    '이 관심 그룹은 더 이상 없습니다',
  ),
  sortMissing: text(
    '还没有选排序依据',
    '還沒有選排序依據',
    'Nothing is chosen to sort by',
    '並べ替えの基準がまだありません',
    '정렬 기준을 아직 고르지 않았습니다',
  ),
  unknownField: text(
    '有条件用到了这里没有的数据',
    '有條件用到了這裡沒有的資料',
    'A condition asks for data that is not available here',
    'ここにないデータを使う条件があります',
    '여기에 없는 데이터를 쓰는 조건이 있습니다',
  ),
  atLeast: text(
    '要求至少满足 {n} 个条件，但只有 {enabled} 个启用',
    '要求至少符合 {n} 個條件，但只有 {enabled} 個啟用',
    'At least {n} conditions must hold, but only {enabled} are on',
    '{n}個以上の条件が必要ですが、有効なのは{enabled}個です',
    '{n}개 이상 충족해야 하지만 켜진 조건은 {enabled}개입니다',
  ),
  tooMany: text(
    '最多 {max} 个条件',
    '最多 {max} 個條件',
    '{max} conditions at most',
    '条件は{max}個までです',
    '조건은 최대 {max}개입니다',
  ),
  tooDeep: text(
    '条件组最多 {max} 层',
    '條件組最多 {max} 層',
    'Groups can be {max} levels deep at most',
    'グループは{max}階層までです',
    '그룹은 최대 {max}단계입니다',
  ),
  columns: text(
    '最多 {max} 个显示列',
    '最多 {max} 個顯示欄',
    '{max} columns at most',
    '表示列は{max}個までです',
    '표시 열은 최대 {max}개입니다',
  ),
  gate: text(
    '大盘条件最多 {max} 个',
    '大盤條件最多 {max} 個',
    '{max} conditions on the market at most',
    '市場の条件は{max}個までです',
    '시장 조건은 최대 {max}개입니다',
  ),
}

/** What keeps each block from doing its work. A canvas is stored all the same. */
export function findProblems(
  blocks: readonly CanvasBlock[],
  { language, groupIds }: { language: Language; groupIds: ReadonlySet<string> },
): CanvasProblem[] {
  // A block can have several problems. They come in the order of the blocks, except that a missing
  // source is put first.
  const problems: CanvasProblem[] = []
  const [first] = blocks
  // `void` drops the new length that `push` returns.
  const add = ({ uid }: CanvasBlock, code: CanvasProblemCode, values?: Record<string, number>) =>
    void problems.push({ uid, code, text: fillText(TEXTS[code][language], values) })
  // An empty canvas has no first block and so no problem.
  if (first && !isSource(first)) add(first, 'sourceMissing')
  for (const block of blocks) {
    switch (block.kind) {
      case 'group':
        // The fixed choices exist for everybody. Any other value is the id of a watch group, which
        // may have been deleted since the canvas was stored.
        if (!GROUP_CHOICES.includes(groupOf(block)) && !groupIds.has(groupOf(block))) add(block, 'groupGone')
        break
      case 'sector':
        if (!boardsOf('CN').some(({ code }) => code === sectorOf(block))) add(block, 'sectorMissing')
        break
      case 'pick':
        if (pickedOf(block).length === 0) add(block, 'shotBlank')
        break
      case 'filter':
        // The tree and the gate are checked together, and several limits can be broken at once.
        for (const problem of checkConditionLimits(block.where, block.gate)) {
          if (problem.code !== 'atLeast') add(block, problem.code, { max: problem.max })
          else if (block.where && isJudged(block.where, problem.groupId)) {
            // An `atLeast` group in a part of the tree that is skipped does no harm, so it is
            // reported only if it is judged.
            add(block, 'atLeast', { n: problem.n, enabled: problem.enabled })
          }
        }
        // Reported once for the block, however many of its conditions are concerned.
        if (!hasKnownFields(block)) add(block, 'unknownField')
        break
      case 'sort': {
        const { key } = sortSpecOf(block)
        // Without a key, `field` stays empty and the check below catches it, as it does an id that
        // the catalogue does not know.
        const field = key && findCanvasField(readSortToken(key.token).fieldId)
        const isNumber = field?.kind === 'number' || field?.kind === 'percent'
        // A market field has one value for all stocks and cannot put them in order.
        if (!isNumber || isMarketField(field)) add(block, 'sortMissing')
        break
      }
      case 'prompt':
        if (block.prompt.trim() === '') add(block, 'promptBlank')
        break
      case 'market':
        break
    }
  }
  return problems
}

/**
 * These must match the keys of the choices that the library offers. One that is offered there but
 * absent here would be reported as `groupGone`.
 */
const GROUP_CHOICES = ['withHold', 'hold', 'all']

/** A group that is off or empty is skipped with all that it holds, so it keeps no filter from its work. */
function isJudged(group: ConditionGroup, id: string): boolean {
  // Stops at the first group that is skipped, so a group inside one that is off is not judged even
  // if it is on itself.
  if (!isFiltering(group)) return false
  return group.id === id || group.children.some((child) => isGroup(child) && isJudged(child, id))
}

/** A gate asks about the market, and the tree about stocks. */
function hasKnownFields({ where, gate }: CanvasBlock): boolean {
  // Has three outcomes: true, false, or no boolean at all for an unknown field. That is why the
  // callers compare with `===`, as a plain `!` would take an unknown field for one about stocks.
  const isOfMarket = (id: string) => {
    const field = findCanvasField(id)
    return field && isMarketField(field)
  }
  // Conditions that are switched off may name any field, as nothing reads it.
  const isSound = leavesOf(where).every(({ field, disabled }) => disabled || isOfMarket(field.id) === false)
  return isSound && (gate ?? []).every(({ field, disabled }) => disabled || isOfMarket(field.id) === true)
}
