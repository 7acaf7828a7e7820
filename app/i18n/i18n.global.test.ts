/*
 * Checks the fallback to English and the learning centre's texts in each supported language.
 */
import { expect, test } from 'vitest'
import { ensureLearningCenterCatalog, translateForLocale } from './i18n.ts'
import { SUPPORTED_LOCALES } from './locale.ts'
import { openLanguage } from './openLanguage.testing.ts'

test('English stands in for a catalogue that fails, and no other language does', async () => {
  const withEnglish = openLanguage({ ja: Infinity })
  await withEnglish.getState().setLocale('ja')
  expect(withEnglish.spoken()).toBe('en')

  const without = openLanguage({ ja: Infinity, en: Infinity })
  await without.getState().setLocale('ko')
  await without.getState().setLocale('ja')
  // Korean has loaded by now, yet the bare key is returned rather than a Korean text.
  expect(without.spoken()).toBe('language')
})

test.each(SUPPORTED_LOCALES)(
  '%s loads with its override tables, and names the product in Latin letters',
  async (locale) => {
    // An override whose key is outdated makes `loadLearningCenter` throw, so this step also checks
    // the tables' paths.
    await ensureLearningCenterCatalog(locale)
    expect(translateForLocale(locale, 'learningCenter.lessons.start-1.title')).toContain('Kestrune')
  },
)
