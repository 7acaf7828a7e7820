/*
 * Checks how group tabs are split into visible and overflowing ones, at widths chosen just at or
 * below the points where the result changes.
 */
import { expect, test } from 'vitest'
import { computeGroupTabOverflow } from './computeGroupTabOverflow.ts'

test.each([
  { name: 'all fit without the button', availableWidth: 200, visibleIds: ['a', 'b', 'c'] },
  { name: 'the button needs room too', availableWidth: 169, visibleIds: ['a'] },
  { name: 'the active group replaces the last', availableWidth: 199, activeGroupId: 'c', visibleIds: ['a', 'c'] },
  { name: 'the active group shows where none fits', availableWidth: 30, activeGroupId: 'b', visibleIds: ['b'] },
  { name: 'all show before the first measure', availableWidth: 0, visibleIds: ['a', 'b', 'c'] },
])('$name', ({ availableWidth, activeGroupId, visibleIds }) => {
  const groupIds = ['a', 'b', 'c']
  // The tabs' right edges lie at 80, 140 and 200, and the button adds 30. Two tabs therefore need
  // 170, which is why 169 leaves only one.
  const measures = { groupIds, widths: [50, 50, 50], allTabWidth: 20, moreButtonWidth: 20, gap: 10 }
  expect(computeGroupTabOverflow({ ...measures, availableWidth, activeGroupId })).toEqual({
    visibleIds,
    overflowIds: groupIds.filter((id) => !visibleIds.includes(id)),
  })
})
