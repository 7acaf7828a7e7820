/*
 * Checks when the results of a scan still belong to the active chart. Each test takes results from
 * the workspace, changes the symbol or starts a replay, and asks again.
 */
import { beforeEach, expect, test } from 'vitest'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import { selectActiveTimeframe } from '#state/workspace/symbols/chartSlots.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { isStillShown, shownSymbolCode } from './useLessonPatternDetection.ts'

const INDEX: StockInfo = { code: '000001', name: '', market: 'SH', type: 'index' }

/**
 * It reads the workspace at the moment of the call, so it has to run before the change that a test
 * is about.
 */
const scan = () => ({
  matches: [],
  timeframe: selectActiveTimeframe(workspace()),
  scannedCount: 0,
  symbolCode: shownSymbolCode(workspace()),
  isReplay: false,
})

beforeEach(async () => {
  await openWorkspace()
  workspace().setCurrentSymbol(INDEX)
})

test('the findings of an instrument are not those of its namesake on another exchange', () => {
  const scanned = scan()
  expect(isStillShown(workspace(), scanned)).toBe(true)
  workspace().setCurrentSymbol({ code: '000001', name: '', market: 'SZ', type: 'stock' })
  expect(isStillShown(workspace(), scanned)).toBe(false)
})

test('a replay hides later bars on its own chart, and on no other', () => {
  const scanned = scan()
  workspace().setChartLayout({ rows: 1, cols: 2 })
  // The second chart gets the same instrument, so the symbol codes agree and the replay decides
  // the answer.
  workspace().setChartOverride(1, INDEX)
  workspace().setReplayMode(true)
  const onReplayed = isStillShown(workspace(), scanned)
  workspace().setActiveChartIndex(1)
  expect({ onReplayed, beside: isStillShown(workspace(), scanned) }).toEqual({ onReplayed: false, beside: true })
})
