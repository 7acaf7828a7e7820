import { isFiltering, isGroup } from '#packages/core/canvas/conditionTree.ts'
import type { CanvasBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionGroup, ConditionLeaf, ConditionNode } from '#packages/core/canvas/conditions.ts'
import { judgeLeaf, judgeMarket, type Judging } from './judgeLeaf.ts'
import { combine, HOLDS, UNKNOWN, type Verdicts } from './verdicts.ts'

type GateVerdict = NonNullable<Awaited<ReturnType<typeof judgeMarket>>>

export interface Filtered {
  /** The indexes of the stocks that pass, in their order. */
  passing: readonly number[]
  /** What each condition and group has said, by its id. Those that are skipped have said nothing. */
  verdicts: ReadonlyMap<string, Verdicts>
  /** The same of the gate's conditions. */
  gate: ReadonlyMap<string, GateVerdict>
  /** The first condition of the gate that the market doesn't fulfil. */
  closedBy: ConditionLeaf | undefined
}

/** The one way through a filter: a sample counts with it, and a run goes by it. */
export async function filterStocks({ where, gate }: CanvasBlock, judging: Judging): Promise<Filtered> {
  const judgedGate = new Map<string, GateVerdict>()
  let closedBy: ConditionLeaf | undefined
  for (const leaf of gate ?? []) {
    if (!isFiltering(leaf)) continue
    const verdict = await judgeMarket(leaf, judging)
    if (verdict) judgedGate.set(leaf.id, verdict)
    if (!verdict?.holds) closedBy ??= leaf
  }
  const verdicts = new Map<string, Verdicts>()
  const judged = where && isFiltering(where) ? await judgeNode(where, judging, verdicts) : undefined
  const { entering } = judging
  const passing = judged ? entering.filter((index) => judged[index] === HOLDS) : entering
  return { passing: closedBy ? [] : passing, verdicts, gate: judgedGate, closedBy }
}

/** Undefined for a tree that lets everything through. */
export async function judgeTree(root: ConditionGroup, judging: Judging): Promise<Verdicts | undefined> {
  return isFiltering(root) ? judgeNode(root, judging, new Map()) : undefined
}

/** Only for a node that filters. */
async function judgeNode(node: ConditionNode, judging: Judging, all: Map<string, Verdicts>): Promise<Verdicts> {
  const judged = isGroup(node) ? judgeGroup(node, judging, all) : judgeLeaf(node, judging)
  // Most conditions have been judged before, and waiting for each would take longer than all else.
  const verdicts = judged instanceof Promise ? await judged : judged
  const known = verdicts ?? new Uint8Array(judging.day.table.stocks.length).fill(UNKNOWN)
  if (verdicts) all.set(node.id, verdicts)
  return known
}

async function judgeGroup(group: ConditionGroup, judging: Judging, all: Map<string, Verdicts>): Promise<Verdicts> {
  const members: Verdicts[] = []
  for (const child of group.children) if (isFiltering(child)) members.push(await judgeNode(child, judging, all))
  return combine(group.op, members, group.n)
}
