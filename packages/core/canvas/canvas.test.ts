/*
 * Checks the condition tree, the list of blocks and the reader of stored canvases against plain
 * values built in place. The first tests change a condition or a tree and look at ids, order and
 * object identity, since a change that has no effect must hand back the very object it was given.
 * The next ones insert blocks and ask what still keeps a canvas from running. The last ones send
 * blocks through the reader: an unfinished canvas must come back equal, a malformed one as
 * undefined.
 */
import { expect, test } from 'vitest'
import { findCanvasGap, insertBlock, newBlock, withPicked, CANVAS_LIMITS, type CanvasBlock } from './CanvasBlock.ts'
import {
  CONDITION_TIMEFRAMES,
  resetOperands,
  toggleConditionTimeframe,
  type ConditionGroup,
  type ConditionLeaf,
  type ConditionNode,
} from './conditions.ts'
import { checkConditionLimits, combineConditions, leavesOf, moveNode, removeNode } from './conditionTree.ts'
import { readCanvasBlocks } from './readCanvasBlocks.ts'

/**
 * Compares with the constant 0 on the daily timeframe unless told otherwise. What is passed in is
 * spread last, so a test can replace an operand without the operator's defaults coming back.
 */
const leaf = (id: string, more: Partial<ConditionLeaf> = {}): ConditionLeaf => ({
  id,
  field: { id: 'rsi', args: [14], tf: null },
  op: 'gt',
  ...resetOperands(undefined, 'gt'),
  disabled: false,
  ...more,
})
/**
 * Holds all of its children by default, which makes it a plain group that a merge can dissolve
 * into another.
 */
const group = (id: string, children: ConditionNode[], more: Partial<ConditionGroup> = {}): ConditionGroup => ({
  id,
  type: 'group',
  op: 'all',
  children,
  disabled: false,
  ...more,
})

test('a timeframe joins and leaves a condition in the offered order, and the last one stays', () => {
  // The offered list also sets the order of the result, here from short to long.
  const toggle = (from: ConditionLeaf, tf: '1d' | '1w' | '1h') =>
    toggleConditionTimeframe(from, tf, CONDITION_TIMEFRAMES)
  const one = leaf('c1')
  // A null timeframe counts as 1d, so this would remove the only one, and the same object comes
  // back.
  expect(toggle(one, '1d')).toBe(one)
  const two = toggle(one, '1w')
  expect(two).toMatchObject({ field: { tf: ['1d', '1w'] }, tfMode: 'all' })
  const weeks = toggle(two, '1d')
  // A single timeframe is stored as text, not as a list of one, and the mode goes with the list.
  expect(weeks.field.tf).toBe('1w')
  expect(weeks).not.toHaveProperty('tfMode')
  const three = {
    ...leaf('c2', { tfMode: 'atLeast', tfK: 3 }),
    field: { id: 'rsi', args: [], tf: ['1h', '1d', '1w'] as const },
  }
  // Three of three can't hold once two are left, so the count falls to min(3, 2) = 2.
  expect(toggle(three as unknown as ConditionLeaf, '1h')).toMatchObject({ tfK: 2 })
})

test('"at least" counts only what can keep a stock out', () => {
  const column = leaf('c2', { role: 'column' })
  // Of these five only c1 can keep a stock out: c2 is a column, g1 is empty, g2 holds nothing but
  // a column and c3 is disabled. Hence 1 enabled against the 2 that are asked for.
  const children = [leaf('c1'), column, group('g1', []), group('g2', [column]), leaf('c3', { disabled: true })]
  expect(checkConditionLimits(group('root', children, { op: 'atLeast', n: 2 }), null)).toEqual([
    { code: 'atLeast', groupId: 'root', n: 2, enabled: 1 },
  ])
})

test('limits are told in their order', () => {
  const tree = group('root', [group('g1', [leaf('c1', { role: 'column' }), leaf('c2', { role: 'column' })])])
  // With each limit at 1, the tree breaks three of them by 2 to 1: two leaves, two levels, two
  // columns. The two gate conditions break the fourth.
  const limits = { condLeaves: 1, condDepth: 1, columns: 1, gate: 1 }
  const codes = checkConditionLimits(tree, [leaf('a'), leaf('b')], limits).map(({ code }) => code)
  expect(codes).toEqual(['tooMany', 'tooDeep', 'columns', 'gate'])
})

test('a tree that joins another keeps every condition and gets ids of its own', () => {
  const present = group('root', [leaf('c1')])
  const added = group('root', [leaf('c1'), leaf('c2')])
  const joined = combineConditions(present, [leaf('c2')], added, 'merge')
  // The root, c1 and the gate's c2 are taken, so the added c1 and c2 become c3 and c4. Both groups
  // are plain, so the new conditions join the present root directly.
  expect(leavesOf(joined).map(({ id }) => id)).toEqual(['c1', 'c3', 'c4'])
  // An "any" root can't take in conditions that must all hold. It becomes the first child of a new
  // "all" root, whose id has to differ from its own.
  const either = combineConditions({ ...present, op: 'any' }, null, added, 'merge')
  expect(either).toMatchObject({ op: 'all', children: [{ op: 'any' }, {}, {}] })
  expect(new Set([either.id, either.children[0]!.id]).size).toBe(2)
  expect(leavesOf(combineConditions(present, null, added, 'replace'))).toHaveLength(2)
})

test('a child moves within its group, and a removal leaves the other groups as they were', () => {
  const other = group('g1', [leaf('c3')])
  const tree = group('root', [leaf('c1'), leaf('c2'), other])
  expect(moveNode(tree, 'root', 2, 0).children.map(({ id }) => id)).toEqual(['g1', 'c1', 'c2'])
  // Positions run from 0 to 2 here, so 3 is out of range and nothing is copied.
  expect(moveNode(tree, 'root', 0, 3)).toBe(tree)
  // Identity matters, not just equality: a group without the removed id keeps its object.
  expect(removeNode(tree, 'c1').children[1]).toBe(other)
})

const source = newBlock([], 'market')

test('a block goes behind the source, and a new source replaces the present one', () => {
  const library = { limits: CANVAS_LIMITS }
  const pick = newBlock([], 'pick')
  // Position 0 belongs to the source, so the filter lands at 1.
  const filtered = insertBlock(library, [pick], 'filter', 0)!
  expect(filtered.blocks.map(({ kind }) => kind)).toEqual(['pick', 'filter'])
  // The wanted position 2 doesn't count for a source: the group takes the place of the pick at the
  // front.
  expect(insertBlock(library, filtered.blocks, 'scope', 2)!.blocks.map(({ kind }) => kind)).toEqual(['group', 'filter'])
  const full = [source, ...Array.from({ length: 4 }, () => newBlock([], 'prompt'))]
  expect(insertBlock(library, full, 'prompt', null)).toBeNull()
})

test('what keeps a canvas from running is told in order', () => {
  const prompt = { ...newBlock([], 'prompt'), prompt: 'Why?' }
  const pick = newBlock([], 'pick')
  // Both blocks are unfinished here, and the prompt of a single space is told before the empty
  // pick.
  expect(findCanvasGap([pick, { ...prompt, prompt: ' ' }])?.reason).toBe('promptBlank')
  expect(findCanvasGap([pick, prompt])).toEqual({ reason: 'shotBlank', uid: pick.uid })
  // No block is at fault when a prompt is lacking altogether, so there is no uid to point to.
  expect(findCanvasGap([source])).toEqual({ reason: 'noPrompt', uid: null })
  const picked = { ...pick, params: withPicked([{ instrumentId: 'cn.stock.sse.600519', code: '600519', name: 'A' }]) }
  expect(findCanvasGap([picked, prompt])).toBeNull()
})

/**
 * The conditions are untyped so that malformed ones can be passed too. The uid is fixed, which
 * allows one such filter in a canvas.
 */
const filter = (where: unknown, gate: unknown = null) => ({
  uid: 'f',
  kind: 'filter',
  params: {},
  prompt: '',
  where,
  gate,
})

test('an unfinished canvas is read as it was written', () => {
  // Nearly every part lacks something or contradicts itself: a sector without its choice, a
  // comparison with no field, an empty group that wants 3 to hold, a range from 9 down to 1. None
  // of that is a reason to refuse.
  const blocks: CanvasBlock[] = [
    { ...newBlock([], 'sector'), params: {} },
    filter(
      group('root', [
        leaf('c1', { field: { id: 'rsi', args: [14], tf: ['1d', '1w'] }, tfMode: 'atLeast', tfK: 2 }),
        leaf('c2', { value: null, rank: { within: 'market', top: 20, pct: null } }),
        leaf('c3', { op: 'crossUp', seq: { kind: 'within', n: 3, k: null } }),
        leaf('c4', { value: null, rhs: { mode: 'field', field: null, n: null, scale: 1, offset: 0 } }),
        group('g1', [], { op: 'atLeast', n: 3 }),
      ]),
      [leaf('c5', { op: 'between', value: null, range: [9, 1] })],
    ) as CanvasBlock,
    newBlock([], 'sort'),
    newBlock([], 'prompt'),
  ]
  // The trip through JSON gives new objects without undefined members, as stored text would.
  expect(readCanvasBlocks(JSON.parse(JSON.stringify(blocks)))).toEqual(blocks)
})

/**
 * Makes a chain of depth + 1 groups, each with an id of its own, so that depth and not a repeated
 * id is what gets it refused.
 */
const nested = (depth: number): unknown => ({ ...group(`g${depth}`, []), children: depth ? [nested(depth - 1)] : [] })

// The names "__proto__" and "constructor" are found on ordinary objects through inheritance, so a
// lookup that didn't ask for own keys would accept them.
test.each<{ name: string; blocks: unknown[] }>([
  { name: 'an unknown kind', blocks: [{ ...source, kind: '__proto__' }] },
  { name: 'two blocks with one uid', blocks: [source, { ...newBlock([], 'sort'), uid: source.uid }] },
  { name: 'a source in the middle', blocks: [newBlock([], 'sort'), source] },
  { name: 'thirteen blocks', blocks: Array.from({ length: 13 }, () => newBlock([], 'sort')) },
  { name: 'a condition as the root', blocks: [filter(leaf('c1'))] },
  { name: 'an id that occurs in tree and gate', blocks: [filter(group('root', [leaf('c1')]), [leaf('c1')])] },
  { name: 'an unknown operator', blocks: [filter(group('root', [leaf('c1', { op: 'constructor' as 'gt' })]))] },
  {
    name: 'a period that is no number',
    blocks: [filter(group('r', [leaf('c1', { field: { id: 'ma', args: [NaN] } })]))],
  },
  { name: 'a tree that is far too deep', blocks: [filter(nested(5000))] },
  {
    name: 'a tree that is far too wide',
    blocks: [
      filter(
        group(
          'r',
          Array.from({ length: 9999 }, (_, at) => leaf(`c${at}`)),
        ),
      ),
    ],
  },
])('$name is no canvas', ({ blocks }) => {
  expect(readCanvasBlocks(blocks)).toBeUndefined()
})
