/*
 * Checks what the workspace shows after an instrument is opened by reference, against a simulated
 * data service. The first test covers a found, an unfound and an aborted reference, and the second
 * a lookup that is overtaken by another instrument.
 */
import { expect, test } from 'vitest'
import { connectDataService, listedStock, pass } from '#market-data/dataService.testing.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { openStockByCode, resolveAndOpenStock } from './resolveAndOpenStock.ts'

test('a known reference opens on the chart, an unknown one opens the picker, and an aborted one nothing', async () => {
  await openWorkspace()
  connectDataService()
  // The signal is aborted before the call, so no lookup starts. Had it gone ahead and found
  // nothing, the picker would be open at the check below.
  resolveAndOpenStock({ displaySymbol: '999998.SH', market: 'SH' }, AbortSignal.abort())
  openStockByCode({ code: '00700', market: 'HK' })
  await eventually(() => expect(workspace().currentSymbol?.code).toBe('00700'))
  expect(workspace().stockPickerOpen).toBe(false)

  // The tab is set beforehand to show that opening the picker for a missing code leaves the user's
  // tab alone.
  workspace().setStockPickerTab('etf')
  openStockByCode({ code: '999999', market: 'SH' })
  await eventually(() => expect(workspace()).toMatchObject({ stockPickerOpen: true, stockPickerTab: 'etf' }))
})

test('once another instrument has been opened, one that is still looked up neither shows nor asks', async () => {
  await openWorkspace()
  const service = connectDataService()
  let release = () => {}
  const held = new Promise<void>((resolve) => (release = resolve))
  service.intercept(async (request, serve) => {
    // Holds back just the two references under test, so that AAPL can open while they wait.
    if (request.url.includes('00700') || request.url.includes('999999')) await held
    return serve()
  })
  const known = listedStock('AAPL')
  for (const { code, market } of [
    { code: '00700', market: 'HK' },
    { code: '999999', market: 'SH' },
  ]) {
    openStockByCode({ code, market })
    await selectChartSymbol(known, { trusted: 'checked' })
  }
  release()
  // That nothing happens can't be awaited as an event, so the released answers get some time to do
  // harm before the check.
  await pass(50)
  expect(workspace()).toMatchObject({ currentSymbol: { code: 'AAPL' }, stockPickerOpen: false })
})
