// Canvases with one block, twelve and 300 stocks.
import { condition } from '#local-services/operations/canvases/library/presets.ts'
import { newBlock, paramsOfSort, type CanvasBlock, type CanvasDraft } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionLeaf, ConditionNode } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'

const market = newBlock([], 'market')
/**
 * The prompt is set after the spread, so it replaces whatever a new block of this sort carries.
 */
const question = (prompt: string): CanvasBlock => ({ ...newBlock([], 'prompt', { mode: 'answer' }), prompt })
/**
 * The conditions become children of a copy of the empty root, so the filters don't write into a
 * shared tree. Without a second argument the block has no gate.
 */
const filter = (children: ConditionNode[], gate: ConditionLeaf[] | null = null): CanvasBlock => ({
  ...newBlock([], 'filter'),
  where: { ...EMPTY_ROOT, children },
  gate,
})
/**
 * Compares with another field instead of a fixed value, which is why `value` is null.
 * ofField('ma', 20) names the field 'ma' with args [20], and scale 1 and offset 0 leave it as it
 * is. So c2 reads: price above ma(20).
 */
const ofField = (id: string, ...args: number[]) => ({
  value: null,
  rhs: { mode: 'field' as const, field: { id, args }, n: null, scale: 1, offset: 0 },
})

/**
 * Brings the forms of a condition together in one block: a fixed value, another field, the stock's
 * own average times 1.2, a rank, a cross, a range, one that is disabled and two that serve as
 * columns. The group g1 asks for at least two of its three children. The order counts, because the
 * draft `many` cuts this list by position.
 */
const EVERY_KIND_OF_CONDITION = filter(
  [
    condition('c1', 'turnoverRate', 'gt', { value: 0.5 }),
    condition('c2', 'price', 'gt', ofField('ma', 20)),
    {
      ...EMPTY_ROOT,
      id: 'g1',
      op: 'atLeast',
      n: 2,
      children: [
        condition('c3', 'volume', 'gte', {
          value: null,
          rhs: { mode: 'selfAvg', field: null, n: 5, scale: 1.2, offset: 0 },
        }),
        condition('c4', 'netInflow', 'lte', { value: null, rank: { within: 'market', top: 200, pct: null } }),
        condition('c5', 'macdDif', 'crossUp', ofField('macdDea', 12, 26, 9)),
      ],
    },
    condition('c6', 'pctChgDays', 'between', { args: [20], value: null, range: [-10, 60] }),
    { ...condition('c7', 'pe', 'between', { value: null, range: [0, 40] }), disabled: true },
    { ...condition('c8', 'limitUpEvent', 'withinPast', { value: 20 }), role: 'column' },
    { ...condition('c9', 'industry', 'in'), role: 'column' },
  ],
  [condition('g9', 'advancers', 'gte', { value: 10 })],
)

/**
 * The keys go into the names of pictures, and the names serve to find the cards, so a change to
 * either reaches the tests. Twelve is 1 market, 1 large filter, 4 filters for a price above 1 to
 * 4, 2 sorts that keep 200 and then 100, and 4 questions. In `many`, slice(5) leaves c8 and c9,
 * the two columns; the c1 added there doesn't clash, as the first c1 has been cut away.
 * `satisfies` checks the drafts and still lets callers write DRAFTS.few without a check for
 * undefined.
 */
export const DRAFTS = {
  one: { name: 'One block', blocks: [market] },
  twelve: {
    name: 'Twelve blocks',
    blocks: [
      market,
      EVERY_KIND_OF_CONDITION,
      ...[1, 2, 3, 4].map((value) => filter([condition('c1', 'price', 'gt', { value })])),
      ...[200, 100].map((keep) =>
        newBlock([], 'sort', paramsOfSort({ key: { token: 'pctChgDays:20', order: 'desc' }, keep })),
      ),
      question('What do these stocks have in common?'),
      question('What are their trends, and where are support and resistance?'),
      question('Which of them would surprise me tomorrow, and why?'),
      question('What moved them? Look at their boards, volume and money flow.'),
    ],
  },
  few: {
    name: 'Few conditions',
    blocks: [
      market,
      filter([
        condition('c1', 'price', 'gt', { value: 5 }),
        condition('c2', 'turnoverRate', 'lte', { value: null, rank: { within: 'market', top: 200, pct: null } }),
        condition('c3', 'volume', 'gt', { value: 1000 }),
      ]),
      newBlock([], 'sort', paramsOfSort({ key: { token: 'pctChgDays:20', order: 'desc' }, keep: 10 })),
      question('What do these stocks have in common?'),
    ],
  },
  many: {
    name: 'The whole market',
    blocks: [market, filter([...EVERY_KIND_OF_CONDITION.where!.children.slice(5), condition('c1', 'rsi', 'gt')])],
  },
} satisfies Record<string, CanvasDraft>
