import { Turns } from '#local-services/http/turns.ts'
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

/** One way through a tree of conditions: what it has found so far, and its turns. */
class Passage {
  readonly verdicts = new Map<string, Verdicts>()
  private readonly turns: Turns

  constructor(readonly judging: Judging) {
    this.turns = new Turns(judging.owner)
  }

  /** Each condition is judged for all stocks at once, so the way pauses between any two. */
  async judgeAll(nodes: readonly ConditionNode[]): Promise<Verdicts[]> {
    const judged: Verdicts[] = []
    for (const node of nodes) {
      judged.push(await judgeNode(node, this))
      if (this.turns.isOver) await this.turns.next()
    }
    return judged
  }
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
  const passage = new Passage(judging)
  const judged = where && isFiltering(where) ? await judgeNode(where, passage) : undefined
  const { entering } = judging
  const passing = judged ? entering.filter((index) => judged[index] === HOLDS) : entering
  return { passing: closedBy ? [] : passing, verdicts: passage.verdicts, gate: judgedGate, closedBy }
}

/** Undefined for a tree that lets everything through. */
export async function judgeTree(root: ConditionGroup, judging: Judging): Promise<Verdicts | undefined> {
  return isFiltering(root) ? judgeNode(root, new Passage(judging)) : undefined
}

/** Only for a node that filters. */
async function judgeNode(node: ConditionNode, passage: Passage): Promise<Verdicts> {
  const { judging, verdicts } = passage
  const judged = isGroup(node) ? judgeGroup(node, passage) : judgeLeaf(node, judging)
  // Most conditions have been judged before, and waiting for each would take longer than all else.
  const known = judged instanceof Promise ? await judged : judged
  if (known) verdicts.set(node.id, known)
  return known ?? new Uint8Array(judging.day.table.stocks.length).fill(UNKNOWN)
}

async function judgeGroup(group: ConditionGroup, passage: Passage): Promise<Verdicts> {
  return combine(group.op, await passage.judgeAll(group.children.filter(isFiltering)), group.n)
}
