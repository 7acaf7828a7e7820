/*
 * Checks what of a drawing's look is kept, both by the sanitizer on its own and by the template
 * store over in-memory settings. Stores opened on one settings object share its data and are
 * expected to follow each other's writes. `openTemplates` disposes its store when the test ends.
 */
import { expect, onTestFinished, test } from 'vitest'
import { sanitizeDrawingStyle } from '#chart/drawings/model/DrawingStyle.ts'
import { memorySettings } from './memorySettings.testing.ts'
import { StyleTemplateStore } from './StyleTemplateStore.ts'

const RED = { lineColor: '#ff0000' }

function openTemplates(settings = memorySettings()): StyleTemplateStore {
  const store = new StyleTemplateStore(settings)
  onTestFinished(() => store.dispose())
  return store
}

test.each([
  { given: { lineWidth: '3', fontSize: 1e9, fillColor: 'url(x)' }, kept: null },
  { given: { ...RED, foo: 1, timeframeVisibility: {} }, kept: RED },
  { given: { vwapSource: 'nonsense', vwapBands: 9 }, kept: { vwapSource: 'hlc3', vwapBands: 3 } },
])('of $given only $kept is saved', ({ given, kept }) => {
  expect(sanitizeDrawingStyle(given)).toEqual(kept)
})

test('a name is saved once and in its place, a ninth is refused, and a longer list of two devices stays whole', () => {
  const store = openTemplates()
  store.save('ray', ' Blue ', RED)
  // It went in as ' Blue ', so the later save of 'Blue' replaces it only if names are trimmed.
  const blue = store.list('ray')[0]!
  for (const name of '2345678') store.save('ray', name, RED)
  // Eight names are stored by now, yet this save passes because it replaces one of them.
  expect(store.save('ray', 'Blue', { lineWidth: 4 })).toBe('saved')
  expect(store.list('ray').at(-1)).toMatchObject({ id: blue.id, name: 'Blue', style: { lineWidth: 4 } })
  expect([store.save('ray', '9', RED), store.save('ray', ' ', RED), store.save('ray', 'x', {})]).toEqual([
    'full',
    'invalid',
    'invalid',
  ])
  expect(store.list('ray')).toHaveLength(8)

  // Eleven entries exceed the eight that saving may fill, and replacing '3' must not cut them
  // down.
  const eleven = Array.from({ length: 11 }, (_, index) => ({ id: `${index}`, name: `${index}`, style: RED }))
  const joined = openTemplates(memorySettings({ 'drawing-style-named-templates': { ray: eleven } }))
  joined.save('ray', '3', { lineWidth: 4 })
  expect(joined.list('ray')).toHaveLength(11)
})

test('a store follows what another has written, and a type without templates leaves the key', () => {
  const settings = memorySettings({
    'drawing-style-named-templates': { ray: [null, { id: 'a', name: 'A', style: RED }] },
  })
  const [one, other] = [openTemplates(settings), openTemplates(settings)]
  // This read comes before the delete, so the list below is not a first look at the settings.
  expect(other.list('ray')).toHaveLength(1)
  one.delete('ray', 'a')
  expect({ listed: other.list('ray'), stored: settings.read('drawing-style-named-templates') }).toEqual({
    listed: [],
    stored: {},
  })
})
