/*
 * Checks the trading scene of a mainland stock. The edition must be set before marketScenes loads,
 * which builds its lists once.
 */
import { expect, test } from 'vitest'
import { sceneGroupsForMarket } from './marketScenes.ts'

test('the global edition tells neither of northbound trading nor of the dragon-tiger list', () => {
  const panels = sceneGroupsForMarket('SH', 'stock').find(({ key }) => key === 'trading')!.panels
  expect(panels).toEqual(['blockTrades'])
})
