/*
 * Checks the timeframe labels against the real catalogues, so each test must wait for `speak`
 * before it asks for a label.
 */
import { expect, test } from 'vitest'
import { TIMEFRAME_CONFIG } from '#packages/core/markets/timeframes/timeframeConfig.ts'
import { t } from './i18n.ts'
import { speak } from './speak.testing.ts'
import { translateTimeframeLabel } from './translateTimeframeLabel.ts'

const labelOf = (timeframe: string) => translateTimeframeLabel(timeframe, t)

// 'constructor' is no timeframe and must come back unchanged, which a lookup that finds inherited
// object members would break.
test.each([
  ['en', ['5 min', 'Monthly', '90 min', '2 mo', 'constructor']],
  ['zh-TW', ['5分', '月線', '90分', '2月', 'constructor']],
] as const)('%s labels built-in, legacy and custom timeframes', async (locale, labels) => {
  await speak(locale)
  expect(['5m', '1M', 'custom_90m', 'custom_2M', 'constructor'].map(labelOf)).toEqual(labels)
})

test('no fixed timeframe falls back to its Chinese label', async () => {
  await speak('en')
  // Without the `u` flag `\w` matches ASCII only, so one Chinese character fails the test.
  expect([...TIMEFRAME_CONFIG.keys()].map(labelOf).join(' ')).toMatch(/^[\w ]+$/)
})
