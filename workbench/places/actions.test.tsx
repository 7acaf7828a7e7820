/*
 * Runs the action behind the company data key and checks which section of the market's pane it
 * leaves in the store.
 */
import { expect, test } from 'vitest'
import { rightPanelSectionStore } from '#state/workspace/ui/rightPanelSectionStore.ts'
import { ACTIONS } from './actions.ts'

test.each([
  { left: 'orderflow', shown: 'overview' },
  { left: 'holders', shown: 'holders' },
])('the key for company data shows $shown where $left was left', ({ left, shown }) => {
  // The store is shared between the rows, so each sets its own start.
  rightPanelSectionStore.getState().setSection('market', left)
  ACTIONS.find(({ shortcutId }) => shortcutId === 'OPEN_FUNDAMENTALS_F10')!.run()
  expect(rightPanelSectionStore.getState().sections['market']).toBe(shown)
})
