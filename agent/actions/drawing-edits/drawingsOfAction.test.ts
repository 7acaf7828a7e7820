/*
 * Checks that demandDrawings throws a message that fits the reason: a view that can't show
 * drawings, or a chart that has moved on to another instrument.
 */
import { beforeEach, expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { openWorkspace, usStock, workspace } from '#state/workspace/workspace.testing.ts'
import { demandDrawings } from './drawingsOfAction.ts'

const INSTRUMENT_ID = 'global.us-stock.aapl'

beforeEach(() => Promise.all([speak('en'), openWorkspace()]))

test.each([
  { shown: 'a Renko chart', show: () => workspace().updateChartSettings({ chartType: 'renko' }), says: 'not support' },
  { shown: 'the intraday view', show: () => useAppStore.setState({ timeframe: 'intraday' }), says: 'not support' },
  { shown: 'another share', show: () => workspace().setCurrentSymbol(usStock('MSFT')), says: 'has changed' },
])('$shown has none of the drawings, and the user is told why', ({ show, says }) => {
  workspace().setCurrentSymbol(usStock('AAPL', { instrumentId: INSTRUMENT_ID }))
  // Runs after the share is set, so the last case replaces it and the first two keep the right
  // instrument in an unsuitable view.
  show()
  expect(() => demandDrawings({ chartId: 'chart-0', instrumentId: INSTRUMENT_ID })).toThrow(says)
})
