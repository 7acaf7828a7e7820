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

test('a name is saved once and in its place, and a ninth pushes the oldest out', () => {
  const store = openTemplates()
  const blue = store.save('ray', ' Blue ', RED)!
  for (const name of '2345678') store.save('ray', name, RED)
  store.save('ray', 'Blue', { lineWidth: 4 })
  expect(store.list('ray').at(-1)).toMatchObject({ id: blue.id, name: 'Blue', style: { lineWidth: 4 } })
  store.save('ray', '9', RED)
  expect(store.list('ray').map(({ name }) => name)).toEqual('9 8 7 6 5 4 3 2'.split(' '))
  expect([store.save('ray', ' ', RED), store.save('ray', 'x', {})]).toEqual([null, null])
})

test('a store follows what another has written, and a type without templates leaves the key', () => {
  const settings = memorySettings({
    'drawing-style-named-templates': { ray: [null, { id: 'a', name: 'A', style: RED }] },
  })
  const [one, other] = [openTemplates(settings), openTemplates(settings)]
  expect(other.list('ray')).toHaveLength(1)
  one.delete('ray', 'a')
  expect({ listed: other.list('ray'), stored: settings.read('drawing-style-named-templates') }).toEqual({
    listed: [],
    stored: {},
  })
})
