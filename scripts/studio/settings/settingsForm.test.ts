/*
 * Checks the round trip between stored backtest settings and the dialog's texts, then which typed
 * texts count as valid.
 */
import { expect, test } from 'vitest'
import { useScriptStore } from '#scripts/library/store/ScriptStore.ts'
import { formOf, isValidField, settingsOf } from './settingsForm.ts'

test('only filled fields are explicit, a zero among them, and percentages come back as they were typed', () => {
  const typed = { commission: '0.07', slippage: '0', lotSize: '100', fillTiming: 'open' } as const
  const form = { ...formOf(useScriptStore.getState()), ...typed }
  // The initial capital of 5000 is dropped because its field is empty, while the risk-free rate
  // has no field and so is carried over.
  const settings = settingsOf(form, { initialCapital: 5000, riskFreeRate: 0.02 })
  expect(settings).toMatchObject({ explicitBacktestConfigFields: ['commission', 'slippage', 'processOrdersOnClose'] })
  expect(settings.backtestConfig).toEqual({
    commission: 0.0007,
    slippage: 0,
    lotSize: 100,
    processOrdersOnClose: false,
    riskFreeRate: 0.02,
  })
  // 0.07 typed is stored as 0.0007 and must read as 0.07 again, with no rounding residue.
  expect(formOf(settings)).toEqual(form)
  const emptied = settingsOf({ ...form, fillTiming: '', lotSize: '' }, settings.backtestConfig)
  expect(emptied).toMatchObject({ explicitBacktestConfigFields: ['commission', 'slippage'] })
  expect(formOf(emptied)).toMatchObject({ fillTiming: '', lotSize: '' })
})

// Full-width digits are normalized first. A lone point passes the pattern but converts to NaN,
// which fails the range check.
test.each([
  ['initialCapital', '1,000,000', true],
  ['initialCapital', '１０００', true],
  ['initialCapital', '0', false],
  ['commission', '0,005', false],
  ['commission', '-1', false],
  ['commission', '.', false],
  ['slippage', '1.5', false],
  ['positionSizePct', '101', false],
] as const)('%s of "%s" is valid: %s', (name, text, isValid) => expect(isValidField(name, text)).toBe(isValid))
