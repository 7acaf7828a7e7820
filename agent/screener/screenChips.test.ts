/*
 * Checks the chip text of single conditions against whole English strings, so that wording,
 * operator sign, unit and spacing are fixed together.
 */
import { expect, test } from 'vitest'
import { speak } from '#app/i18n/speak.testing.ts'
import type { ScreenCatalog } from '#packages/core/screen/ScreenAnswer.ts'
import type { ScreenLeaf } from '#packages/core/screen/ScreenSpec.ts'
import { screenLeafChipText } from './screenChips.ts'

const FIELDS = [
  { id: 'fromHigh', labelZh: 'From the high', unit: '%' },
  { id: 'price', labelZh: 'Last price', unit: 'CNY' },
]

test.each<[ScreenLeaf, string]>([
  [{ field: 'fromHigh', op: '>=', value: -8 }, 'From the high ≥ −8%'],
  [{ field: 'fromHigh', op: 'between', value: [-8, 3] }, 'From the high −8–3%'],
  [{ field: 'price', op: '<', value: 20 }, 'Last price < 20 CNY'],
  [{ field: 'price', op: 'between', value: [5, 20] }, 'Last price 5–20 CNY'],
])('%j reads as its figures do elsewhere', async (leaf, told) => {
  await speak('en')
  // The catalog holds fields alone, hence the cast. Comparisons and ranges never read its `names`;
  // only `in` and `notIn` conditions do.
  expect(screenLeafChipText(leaf, { fields: FIELDS } as unknown as ScreenCatalog)).toBe(told)
})
