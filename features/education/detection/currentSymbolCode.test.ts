/*
 * Expects the code read from the workspace to end in its market, so that index and stock, which
 * share the digits 000001, come out as 000001.SH and 000001.SZ.
 */
import { expect, test } from 'vitest'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { currentSymbolCode } from './useLessonPatternDetection.ts'

test('findings of one instrument are not those of its namesake on another exchange', async () => {
  await openWorkspace()
  workspace().setCurrentSymbol({ code: '000001', name: '', market: 'SH', type: 'index' })
  const index = currentSymbolCode(workspace())
  workspace().setCurrentSymbol({ code: '000001', name: '', market: 'SZ', type: 'stock' })
  expect({ index, bank: currentSymbolCode(workspace()) }).toEqual({ index: '000001.SH', bank: '000001.SZ' })
})
