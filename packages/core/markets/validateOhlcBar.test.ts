/*
 * Pins which records the validator lets through and which it refuses, with the code, the issues
 * and a single warning for each refusal. Cases override fields of one sound record, so a failure
 * points at the overridden fields.
 */
import { expect, test, vi } from 'vitest'
import { validateOhlcBar } from './validateOhlcBar.ts'

const SOUND = { time: 1000, open: 10, high: 12, low: 9, close: 11, volume: 5 }
const LAST_PRICE_ONLY = { open: 0, high: 0, low: 0 }
const ENVELOPE = expect.stringContaining('envelope')

// Negative prices pass because prices are compared only with each other. The last quote has a high
// of 1 below its close of 11, yet passes: its open is NaN, so the range is not checked.
test.each([
  ['bar', { volume: undefined }],
  ['history', { open: -3, high: -1, low: -40, close: -37 }],
  ['quote', LAST_PRICE_ONLY],
  ['quote', { open: NaN, high: 1 }],
] as const)('a %s with %j passes untouched', (kind, fields) => {
  const bar = { ...SOUND, ...fields }
  // `toBe` demands the same object, so returning an equal copy would fail.
  expect(validateOhlcBar(bar, { kind }).bar).toBe(bar)
})

// The first case has a bad time and a bad open, and only the time may be reported.
test.each([
  ['bar', { time: 0, open: NaN }, 'invalid-time', ['invalid_time=0']],
  ['bar', { open: NaN, close: Infinity }, 'invalid', ['invalid_open=NaN', 'invalid_close=Infinity']],
  ['bar', { high: 8 }, 'invalid-envelope', [ENVELOPE]],
  ['bar', LAST_PRICE_ONLY, 'invalid-envelope', [ENVELOPE]],
  ['bar', { volume: NaN }, 'invalid-volume', ['invalid_volume=NaN']],
  ['quote', { close: NaN }, 'invalid-quote', ['invalid_close=NaN']],
  ['quote', { low: 10.5 }, 'invalid-envelope', [ENVELOPE]],
  ['quote', { ...LAST_PRICE_ONLY, volume: -1 }, 'invalid-volume', ['invalid_volume=-1']],
] as const)('a %s with %j is refused as %s', (kind, fields, code, issues) => {
  const logger = { warn: vi.fn<() => void>() }
  const result = validateOhlcBar({ ...SOUND, ...fields }, { kind, symbol: 'AAPL', logger })
  expect(result).toEqual({ bar: null, corrected: false, issues })
  expect(logger.warn).toHaveBeenCalledExactlyOnceWith(
    expect.any(String),
    expect.objectContaining({ code, symbol: 'AAPL' }),
  )
})
