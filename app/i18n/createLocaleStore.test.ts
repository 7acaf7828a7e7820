/*
 * Checks how language tags become locales, and how a store keeps its language, stored preference
 * and loaded texts in step. A store test opens a store with `openLanguage`, where it can say how
 * many loads of a language fail and pass a fake host. It then calls actions and compares what
 * `spoken` returns. The expected values take `zh-CN` as the default locale.
 */
import { expect, test } from 'vitest'
import { detectSystemLocale, normalizeLocaleTag } from './locale.ts'
import { openLanguage } from './openLanguage.testing.ts'

// A script outranks the region: in `zh-Hans-TW` no `tw` follows `zh-` directly, so the traditional
// rule misses and plain `zh` matches. `zh-hantx` misses too, since `hant` must end the tag or meet
// a hyphen. `pt-BR` matches no rule and gets the default.
test.each([
  ['zh_CN', 'zh-CN'],
  [' ZH-hk', 'zh-TW'],
  ['zh-Hant-SG', 'zh-TW'],
  ['zh-Hans-TW', 'zh-CN'],
  ['zh-hantx', 'zh-CN'],
  ['en-GB', 'en'],
  ['pt-BR', 'zh-CN'],
])('the tag %j is %s', (tag, locale) => {
  expect(normalizeLocaleTag(tag)).toBe(locale)
})

test('the search for the system language passes what we do not speak, and stops at Chinese', () => {
  expect(detectSystemLocale({ languages: ['fr-FR', 'zh-TW'] })).toBe('zh-TW')
  // Both `zh` and an unsupported tag map to the default, so only the extra test for Chinese stops
  // the search before `ja`.
  expect(detectSystemLocale({ languages: ['zh', 'ja'] })).toBe('zh-CN')
})

// Creating the store is enough to write the preference back. The string "true" is not the boolean,
// so following is off.
test('a damaged preference is mended and written back', () => {
  let stored = '{"locale":"de","followSystem":"true"}'
  openLanguage({}, { localStorage: { getItem: () => stored, setItem: (_, value) => (stored = value) } })
  expect(stored).toBe('{"locale":"zh-CN","followSystem":false}')
})

test('a language that is chosen in one window is spoken in the others too', async () => {
  let stored: string | null = null
  const host = { localStorage: { getItem: () => stored, setItem: (_: string, value: string) => void (stored = value) } }
  const [first, second] = [openLanguage({}, host), openLanguage({}, host)]
  await first.getState().setLocale('ko')
  await second.getState().followStoredPreference()
  expect(second.spoken()).toBe('ko')
})

test('without storage the language still changes, and follows the system when asked to', async () => {
  // The getter throws on mere access, so reading and storing must both have the property access
  // inside their `try`.
  const host = {
    get localStorage(): never {
      throw new Error('denied')
    },
    navigator: { language: 'ja' },
    document: { documentElement: { lang: '', dataset: {} } },
  }
  const { getState, spoken } = openLanguage({}, host)
  await getState().setFollowSystem(true)
  expect(spoken()).toBe('ja')
  host.navigator.language = 'ko'
  await getState().refreshSystemLocale()
  expect(spoken()).toBe('ko')
  expect(host.document.documentElement).toEqual({ lang: 'ko', dataset: { locale: 'ko' } })
})

test('a catalogue that fails once is loaded again, and callers share each load', async () => {
  const { getState, loads, spoken } = openLanguage({ ko: 1 })
  await Promise.all([getState().setLocale('ko'), getState().setLocale('ko')])
  expect(spoken()).toBe('ko')
  // One failure and one retry serve both calls.
  expect(loads).toEqual(['ko', 'ko'])
})

// Two failures use up both attempts of one choice, so the third load comes only with the next
// choice.
test('a catalogue that keeps failing leaves the last language, and is tried again when chosen again', async () => {
  const { getState, spoken } = openLanguage({ ko: 2 })
  await getState().setLocale('ja')
  await getState().setLocale('ko')
  expect(spoken()).toBe('ja')
  await getState().setLocale('ko')
  expect(spoken()).toBe('ko')
})

test('the page gets ready even when no catalogue ever loads', async () => {
  const { getState, spoken } = openLanguage({ 'zh-CN': Infinity })
  await getState().startCatalogLoad()
  expect({ catalogReady: getState().catalogReady, spoken: spoken() }).toEqual({
    catalogReady: true,
    spoken: 'language',
  })
})

test('a page begins with its first texts, and speaks whole languages as soon as a screen needs one', async () => {
  const { catalogs, getState, spoken } = openLanguage()
  catalogs.beginWithFirstTexts()
  await getState().startCatalogLoad()
  expect(spoken()).toBe('first zh-CN')
  await catalogs.loadTexts('zh-CN', 'frame')
  expect(spoken()).toBe('frame zh-CN')
  await catalogs.loadTexts('zh-CN', 'all')
  expect(spoken()).toBe('zh-CN')
  await getState().setLocale('ko')
  expect(spoken()).toBe('ko')
})

test('a language of which only the first texts are here is not spoken before all are', async () => {
  const { catalogs, getState, spoken } = openLanguage()
  catalogs.beginWithFirstTexts()
  await getState().startCatalogLoad()
  await getState().setLocale('ko')
  await catalogs.loadTexts('ko', 'all')
  // Not awaited yet, so that the next line sees the language while the remaining texts are still
  // loading.
  const returned = getState().setLocale('zh-CN')
  expect(spoken()).toBe('ko')
  await returned
  expect(spoken()).toBe('zh-CN')
})

test('first texts that arrive after all others change nothing', async () => {
  const { catalogs, getState, spoken } = openLanguage()
  catalogs.beginWithFirstTexts()
  await Promise.all([getState().startCatalogLoad(), catalogs.loadTexts('zh-CN', 'all')])
  expect(spoken()).toBe('zh-CN')
})

test('a return to a language that is here draws the screens once', async () => {
  const { getState, subscribe } = openLanguage()
  await getState().setLocale('ko')
  await getState().setLocale('ja')
  // Counting starts once both languages are loaded. `choose` then sets the locale and raises the
  // version in one update, and `startCatalogLoad` adds none because the catalogue is ready.
  let draws = 0
  subscribe(() => draws++)
  await getState().setLocale('ko')
  expect(draws).toBe(1)
})

test('a missing learning centre fails and leaves the catalogue usable', async () => {
  const { catalogs, spoken } = openLanguage()
  await expect(catalogs.ensureLearningCenterCatalog('zh-CN')).rejects.toThrow('LEARNING_CENTER_UNAVAILABLE')
  expect(spoken()).toBe('zh-CN')
})
