import { expect, test } from 'vitest'
import { defaultPickerCategories } from '#market-data/instruments/categories/pickerCategories.ts'
import { resolvePickerCategory } from './categoryRules.ts'
import { findCatalogueFaults } from './walkCatalogue.testing.ts'

test('the global edition lists every category truly, and finds Japan, India and Taiwan too', async () => {
  expect(await findCatalogueFaults()).toEqual([])
})

test('the picker of the global edition begins with US stocks', () => {
  const categories = defaultPickerCategories()
  const first = resolvePickerCategory(null, categories, new Set())
  const { subcategories = [] } = categories.find(({ key }) => key === first) ?? {}
  expect({ first, part: subcategories[0]?.key }).toEqual({ first: 'global', part: 'us' })
})
