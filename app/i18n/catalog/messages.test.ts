/*
 * Checks how a key and its values become text, and how overrides replace texts, against one
 * catalogue that all the tests share and none may change.
 */
import { expect, test } from 'vitest'
import { applyCatalogOverrides } from './catalogLoaders.ts'
import { formatMessage } from './lookupMessage.ts'

const catalog = {
  bars: { count: '{count} bars', count_one: 'One bar', range: '{from} to {to}' },
  other: { odd: '{constructor}' },
}

// A count of 1 prefers `bars.count_one`, but `bars.range` has no such form and is read by its
// plain key. An empty string fills its placeholder, while null leaves it standing. `$&` stays
// literal because the replacement comes from a function.
test.each([
  ['bars.count', { count: 1 }, 'One bar'],
  ['bars.count', { count: '1' }, 'One bar'],
  ['bars.count', { count: 0 }, '0 bars'],
  ['bars.range', { count: 1, from: '', to: null }, ' to {to}'],
  ['bars.range', { from: '{to}', to: '$&' }, '{to} to $&'],
  ['other.odd', {}, '{constructor}'],
  ['bars', undefined, 'bars'],
  ['bars.count.length', undefined, 'bars.count.length'],
  ['constructor.name', undefined, 'constructor.name'],
])('%s with %j reads %j', (key, params, text) => {
  expect(formatMessage(catalog, key, params)).toBe(text)
})

test('an override copies only its own path', () => {
  const changed = applyCatalogOverrides(catalog, { 'bars.count': '{count} candles' })
  expect(formatMessage(changed, 'bars.count')).toBe('{count} candles')
  expect(catalog.bars.count).toBe('{count} bars')
  expect(changed['other']).toBe(catalog.other)
})

test.each([
  ['bars.count.deeper', '[i18n] 版本覆盖的词条路径不存在：bars.count.deeper'],
  ['bars', '[i18n] 版本覆盖的词条路径不是字符串叶子：bars'],
  ['bars.new', '[i18n] 版本覆盖的词条路径不是字符串叶子：bars.new'],
])('an override of %s fails', (path, message) => {
  expect(() => applyCatalogOverrides(catalog, { [path]: 'text' })).toThrow(message)
})
