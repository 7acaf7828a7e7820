import { expect, test } from 'vitest'
import { connectDataService } from '#market-data/dataService.testing.ts'
import { openWorkspace, workspace } from '#state/workspace/workspace.testing.ts'
import { eventually } from '#tools/testing/eventually.ts'
import { openStockByCode, resolveAndOpenStock } from './resolveAndOpenStock.ts'

test('a known reference opens on the chart, an unknown one opens the picker, and an aborted one nothing', async () => {
  await openWorkspace()
  connectDataService()
  resolveAndOpenStock({ displaySymbol: '999998.SH', market: 'SH' }, AbortSignal.abort())
  openStockByCode({ code: '00700', market: 'HK' })
  await eventually(() => expect(workspace().currentSymbol?.code).toBe('00700'))
  expect(workspace().stockPickerOpen).toBe(false)

  workspace().setStockPickerTab('etf')
  openStockByCode({ code: '999999', market: 'SH' })
  await eventually(() => expect(workspace()).toMatchObject({ stockPickerOpen: true, stockPickerTab: 'etf' }))
})
