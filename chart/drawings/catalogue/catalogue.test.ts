/*
 * Checks the tool catalogue and the drawing factories against the table of built-in types, and
 * what they do with repeated, unknown and odd ids.
 */
import { expect, test } from 'vitest'
import { startLocaleCatalogLoad } from '#app/i18n/i18n.ts'
import { createDrawingByType } from './createDrawingByType.ts'
import { drawingToolGroupOf, listDrawingTools, uniqueDrawingTools } from './drawingToolCatalog.ts'
import { BUILTIN_DRAWING_TYPES } from './drawingTypes.ts'

test('every tool is listed once, and has a name', async () => {
  // Labels are looked up on each read, so the texts must be loaded before they are compared with
  // their keys.
  await startLocaleCatalogLoad()
  const tools = listDrawingTools()
  const types = ['cursor', 'crosshair', ...Object.values(BUILTIN_DRAWING_TYPES).flatMap(Object.keys)]
  expect(tools.map(({ type }) => type).toSorted()).toEqual(types.toSorted())
  expect(tools.filter(({ label, labelKey }) => label === labelKey)).toEqual([])
  expect(['gannFan', 'priceLabel'].map(drawingToolGroupOf)).toEqual(['fibonacci', null])
})

test('a stored list of tools shows each of those that exist once', () => {
  // The Set keeps the first "gannFan" in its place, and "gone" finds no entry.
  const types = uniqueDrawingTools(['gannFan', 'cursor', 'trendLine', 'gannFan', 'gone']).map(({ type }) => type)
  expect(types).toEqual(['gannFan', 'trendLine'])
})

// The last two are names that plain objects inherit, so a bare property lookup would find
// something.
test.each(['cursor', '', '__proto__', 'constructor'])('"%s" makes no drawing', (type) => {
  expect(createDrawingByType(type)).toBeNull()
})
