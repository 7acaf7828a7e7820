/*
 * Checks that a group asking for more conditions than it has is reported only when the filter
 * really judges that group.
 */
import { expect, test } from 'vitest'
import { newBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { ConditionGroup } from '#packages/core/canvas/conditions.ts'
import { EMPTY_ROOT } from '#packages/core/canvas/conditionTree.ts'
import { findProblems } from './findProblems.ts'
import { condition } from './library/presets.ts'

/**
 * Two are needed but one is there, so the group can never hold.
 */
const inner: ConditionGroup = {
  ...EMPTY_ROOT,
  id: 'g1',
  op: 'atLeast',
  n: 2,
  children: [condition('c1', 'price', 'gt', { value: 0 })],
}

test.each([
  { name: 'that is on', group: inner, codes: ['atLeast'] },
  { name: 'that is off', group: { ...inner, disabled: true }, codes: [] },
  { name: 'in a group that is off', group: { ...EMPTY_ROOT, id: 'g2', disabled: true, children: [inner] }, codes: [] },
  { name: 'without conditions', group: { ...inner, children: [] }, codes: [] },
])('"at least 2 of 1" in a group $name gives $codes', ({ group, codes }) => {
  // The sound condition `c9` keeps the root from being empty in the cases where the group is off.
  const where = { ...EMPTY_ROOT, children: [condition('c9', 'pe', 'gt', { value: 0 }), group] }
  // A source comes first, so that `sourceMissing` does not join the expected codes.
  const blocks = [newBlock([], 'market'), { ...newBlock([], 'filter'), where }]
  const problems = findProblems(blocks, { language: 'en', groupIds: new Set() })
  expect(problems.map(({ code }) => code)).toEqual(codes)
})
