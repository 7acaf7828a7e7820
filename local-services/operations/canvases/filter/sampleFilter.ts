/*
 * Tells how many stocks reach one filter block of a canvas, how many pass it, and what each of its
 * conditions does on its own and in sequence. The blocks before the filter are replayed to find
 * the stocks that enter, then `filterStocks` judges the filter once, and its verdicts feed the
 * rows for the gate and for the tree. If the entering stocks cannot be known, the same conditions
 * are still listed, but without counts. Stocks are numbers throughout, and each one is an index
 * into the arrays of verdicts and of field values.
 */
import { fillText, text, type Language } from '#local-services/operations/api/languages.ts'
import { figureText } from '#local-services/operations/canvases/answers/facts.ts'
import { describedField } from '#local-services/operations/canvases/catalogue/describeCatalog.ts'
import { enterStocks, sortStocks } from '#local-services/operations/canvases/runs/selectStocks.ts'
import { isSource, promptModeOf, type CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import {
  timeframesOf,
  type ConditionGroup,
  type ConditionLeaf,
  type ConditionNode,
  type FieldRef,
} from '#packages/core/canvas/conditions.ts'
import { isFiltering, isGroup } from '#packages/core/canvas/conditionTree.ts'
import type { ConditionSample, FieldDistribution, SampleCond } from '#packages/core/canvas/ReviewCanvas.ts'
import { NOW } from './CanvasDay.ts'
import { filterStocks, type Filtered } from './filterStocks.ts'
import { numbersOf, type Judging } from './judgeLeaf.ts'
import { HOLDS, UNKNOWN, type Verdicts } from './verdicts.ts'

/**
 * `{value}` is filled in by `describeGate`. The note for a missing value has no place for it, as
 * there is nothing to show.
 */
const GATE_NOTES = {
  open: text(
    '当前 {value}，符合',
    '目前 {value}，符合',
    'Now {value}: met',
    '現在{value}：満たす',
    '현재 {value}: 충족',
  ),
  closed: text(
    '当前 {value}，不符合',
    '目前 {value}，不符合',
    'Now {value}: not met',
    '現在{value}：満たさない',
    '현재 {value}: 미충족',
  ),
  missing: text('当天没有数据', '當天沒有資料', 'No data for the day', '当日のデータなし', '당일 데이터 없음'),
}

const UNAVAILABLE = text(
  '这里没有这项数据',
  '這裡沒有這項資料',
  'Not available here',
  'ここにはないデータです',
  '여기에 없는 데이터입니다',
)

interface Asked {
  /** Up to and including the filter. */
  blocks: readonly CanvasBlock[]
  filter: CanvasBlock
  /**
   * Spreads are taken over the stocks that enter the filter, not over those that pass, so they
   * stay the same while its thresholds move.
   */
  distributions: readonly FieldRef[]
  language: Language
}

/** Counts what a filter lets through, by the same way that a run takes. */
export async function sampleFilter(asked: Asked, world: Omit<Judging, 'entering'>): Promise<ConditionSample> {
  const { blocks, filter, distributions, language } = asked
  const entering = await stocksBefore(blocks, filter, world)
  // Null means "not countable", which differs from a count of 0. The conditions still get their
  // rows.
  if (!entering) return { in: null, out: null, conds: describeUncounted(filter), distributions: [] }
  const judging = { ...world, entering }
  const filtered = await filterStocks(filter, judging)
  const spreads: FieldDistribution[] = []
  for (const field of distributions) spreads.push(await describeSpread(field, judging, language))
  return {
    in: entering.length,
    out: filtered.passing.length,
    conds: [
      ...(filter.gate ?? []).map((leaf) => describeGate(leaf, filtered, language)),
      ...(filter.where ? describeTree(filter.where, filtered, entering, language) : []),
    ],
    distributions: spreads,
  }
}

/** Undefined behind a prompt that filters, whose answer nobody knows before the run. */
async function stocksBefore(
  blocks: readonly CanvasBlock[],
  filter: CanvasBlock,
  world: Omit<Judging, 'entering'>,
): Promise<readonly number[] | undefined> {
  // Each block works on what the one before it left, so the order of `blocks` decides the result.
  let entering: readonly number[] = []
  for (const block of blocks) {
    // Compared by identity: `filter` must be the very object that stands in `blocks`. An equal
    // copy would not be found, and the loop would run to its end.
    if (block === filter) return entering
    if (isSource(block)) entering = enterStocks(block, world).stocks
    else if (block.kind === 'filter') entering = (await filterStocks(block, { ...world, entering })).passing
    else if (block.kind === 'sort') entering = await sortStocks(block, { ...world, entering })
    else if (promptModeOf(block) === 'filter') return undefined
  }
  // Without the filter among the blocks there is no point to count at, so the caller treats it
  // like an unknown prompt.
  return undefined
}

/** Only a run knows which stocks a prompt before the filter lets through. */
function describeUncounted({ gate, where }: CanvasBlock): SampleCond[] {
  // A parent's row comes before those of its children, in the same order as in `describeTree`.
  const describe = (node: ConditionNode): SampleCond[] =>
    node.disabled
      ? describeDisabled(node)
      : [{ ...uncounted(node), status: 'runtime_only' }, ...childrenOf(node).flatMap(describe)]
  // The root of the tree gets no row of its own; its children do.
  return [...(gate ?? []), ...childrenOf(where)].flatMap(describe)
}

/** What stands in a group that is switched off is off, too. */
function describeDisabled(node: ConditionNode): SampleCond[] {
  return [{ ...uncounted(node), status: 'disabled' }, ...childrenOf(node).flatMap(describeDisabled)]
}

function childrenOf(node: ConditionNode | null | undefined): readonly ConditionNode[] {
  // A leaf, null and undefined all give an empty list, which is what ends the recursions above and
  // below.
  return node && isGroup(node) ? node.children : []
}

function uncounted({ id }: ConditionNode): Omit<SampleCond, 'status'> {
  // The base of each row without counts; the caller adds the status and, where there is one, the
  // note.
  return { id, alone: null, cumulative: null, missing: 0, note: '' }
}

/**
 * A gate is judged once for the market and not per stock, so its row has a note in place of
 * counts.
 */
function describeGate(leaf: ConditionLeaf, { gate }: Filtered, language: Language): SampleCond {
  const nothing = uncounted(leaf)
  if (leaf.disabled) return { ...nothing, status: 'disabled' }
  // No entry at all means that the field could not be judged here. An entry whose `holds` is
  // undefined means that the field is known but lacks a value for the day, which still counts as
  // "ok".
  const judged = gate.get(leaf.id)
  if (!judged) return { ...nothing, status: 'unavailable', note: UNAVAILABLE[language] }
  if (judged.holds === undefined) return { ...nothing, status: 'ok', note: GATE_NOTES.missing[language] }
  const value = figureText(judged.field, judged.value, language)
  return { ...nothing, status: 'ok', note: fillText(GATE_NOTES[judged.holds ? 'open' : 'closed'][language], { value }) }
}

function describeTree(
  root: ConditionGroup,
  { verdicts }: Filtered,
  entering: readonly number[],
  language: Language,
): SampleCond[] {
  const conds: SampleCond[] = []
  // `left` marks with 1 the stocks that have passed each filtering condition so far. It is handed
  // to children of the root alone, so what is nested deeper has no cumulative count.
  const visit = (node: ConditionNode, left?: Uint8Array) => {
    if (node.disabled) {
      conds.push(...describeDisabled(node))
      return
    }
    const judged = verdicts.get(node.id)
    const isLeaf = !isGroup(node)
    if (judged) {
      const { alone, cumulative, unknown } = tally(judged, entering, left)
      // The missing ones of a group are those of its conditions.
      const missing = isLeaf ? unknown : 0
      conds.push({ id: node.id, status: 'ok', alone, cumulative: left ? cumulative : null, missing, note: '' })
    } else if (isLeaf && node.role !== 'column') {
      // A condition that cannot be judged lets no stock through, so each cumulative count after it
      // in the chain becomes 0.
      left?.fill(0)
      conds.push({ ...uncounted(node), status: 'unavailable', note: UNAVAILABLE[language] })
    }
    // No `left` is passed on: the group as a whole has already taken its failures out, and its
    // members would do so a second time.
    for (const child of childrenOf(node)) visit(child)
  }
  // Only where all must hold does one condition after the other leave fewer stocks.
  const isChain = root.op === 'all' && !root.disabled
  // One place per stock index, all set to 1. If the root has no verdicts the array is empty, and
  // the cumulative counts come to 0.
  const left = isChain ? new Uint8Array(verdicts.get(root.id)?.length ?? 0).fill(1) : undefined
  // A child that does not filter must not thin the chain, so it goes without `left`.
  for (const child of root.children) visit(child, isFiltering(child) ? left : undefined)
  return conds
}

/** Counts in one pass, since all of it is done again for each stroke of a key. It takes the stocks out of `left` that fail. */
function tally(judged: Verdicts, entering: readonly number[], left?: Uint8Array) {
  // With `entering` [3, 5, 9] and the verdicts HOLDS, UNKNOWN and FAILS, `alone` is 1 and
  // `unknown` is 1, and stocks 5 and 9 are taken out of `left`.
  let [alone, cumulative, unknown] = [0, 0, 0]
  for (let place = 0; place < entering.length; place++) {
    const index = entering[place]!
    const verdict = judged[index]
    if (verdict === HOLDS) {
      alone++
      // A 1 is still there only if no earlier condition of the chain has cleared it.
      if (left?.[index] === 1) cumulative++
      continue
    }
    if (verdict === UNKNOWN) unknown++
    // A missing value takes a stock out just as a failure does.
    if (left) left[index] = 0
  }
  return { alone, cumulative, unknown }
}

async function describeSpread(field: FieldRef, judging: Judging, language: Language): Promise<FieldDistribution> {
  const values = await numbersOf(field, judging, timeframesOf(field)[0]!, NOW)
  // NaN marks a missing value. It has to go before the sort, since a comparison with NaN gives no
  // order.
  const sorted = judging.entering
    .map((index) => values[index]!)
    .filter((value) => !Number.isNaN(value))
    .toSorted((a, b) => a - b)
  // Picks the nearest actual value and does not interpolate: of 11 values, p10, p50 and p90 are
  // those at 1, 5 and 9. An empty list has nothing at any place, which gives null.
  const at = (part: number) => sorted[Math.round(part * (sorted.length - 1))] ?? null
  return { field, p10: at(0.1), p50: at(0.5), p90: at(0.9), unit: describedField(field.id, language)?.unit ?? '' }
}
