/*
 * Exercises how the host picks, keeps and announces its language, and which language the shell
 * starts in. The tag and brand rules are called directly. The other tests run on a test host,
 * where either the window's `evaluate` is replaced to play the page's answers or a settings file
 * is written to the data directory.
 */
import { writeFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { openTestHost } from '#src/main/openTestHost.testing.ts'
import { settingsFilePath } from '#src/main/settings/SettingsStore.ts'
import { detectMainLocaleFromTag, mainBrandName, translateMain } from './mainI18n.ts'
import { resolveRuntimeLang } from './runtimeLang.ts'

// The script in a tag outweighs its region: `zh-Hans-HK` is simplified although `zh_HK` is
// traditional. A tag that fits no entry, such as `fr-FR`, takes the fallback `ja`.
test.each([
  ['zh_HK', 'zh-TW'],
  ['zh-Hans-HK', 'zh-CN'],
  ['ZH', 'zh-CN'],
  ['en-GB', 'en'],
  ['fr-FR', 'ja'],
  ['', 'ja'],
])('the system’s tag "%s" means %s', (tag, locale) => {
  expect(detectMainLocaleFromTag(tag, 'ja')).toBe(locale)
})

test('the brand is written in Chinese characters in the mainland edition only', () => {
  expect([mainBrandName('cn', 'zh-TW'), mainBrandName('cn', 'ja'), mainBrandName('global', 'zh-CN')]).toEqual([
    '澈嶼',
    'Kestrune',
    'Kestrune',
  ])
  expect(translateMain('en', 'menu.about')).toBe('About {name}')
})

test('the host follows the page’s language, and tells only real changes', async () => {
  const { locale, shell } = openTestHost()
  const write = vi.fn()
  const heard = vi.fn()
  locale.initMainLocale({ read: () => 'zh-CN', write, writeFollowSystem: () => {} })
  // Added after the saved language was taken, so start-up puts no call into `heard`.
  locale.onMainLocaleChange(heard)
  const window = await shell.createWindow({ url: '', args: [], minSize: { width: 1, height: 1 } })
  const choose = async (preference: unknown) => {
    window.evaluate = async () => (typeof preference === 'string' ? preference : JSON.stringify(preference))
    return locale.refreshMainLocaleFrom(window)
  }

  expect(await choose('no record')).toBe('zh-CN')
  expect(await choose({ locale: 'ko', followSystem: false })).toBe('ko')
  // Following the system outweighs the `ko` in the record.
  expect(await choose({ locale: 'ko', followSystem: true })).toBe('en')
  // An unsupported language leads to the edition's default, which is a real change from `en`.
  expect(await choose({ locale: 'fr', followSystem: false })).toBe('zh-CN')
  window.evaluate = () => Promise.reject(new Error('The page is leaving.'))
  expect(await locale.refreshMainLocaleFrom(window)).toBe('zh-CN')
  expect(heard.mock.calls.flat()).toEqual(['ko', 'en', 'zh-CN'])
  // Five refreshes make three changes. The unreadable answer and the rejected one neither write
  // nor announce anything.
  expect(write.mock.calls.flat()).toEqual(['ko', 'en', 'zh-CN'])
})

// The last file is cut off in the middle and counts as empty, so the edition decides as if there
// were none.
test.each([
  { file: undefined, edition: 'cn', lang: 'zh-CN' },
  { file: undefined, edition: 'global', lang: undefined },
  { file: '{"mainProcessLocale":"en"}', edition: 'cn', lang: 'en-US' },
  { file: '{"mainProcessLocale":"en","mainProcessFollowSystem":true}', edition: 'cn', lang: undefined },
  { file: '{"mainProcessLocale":', edition: 'cn', lang: 'zh-CN' },
] as const)('with the settings $file the $edition edition starts in $lang', ({ file, edition, lang }) => {
  const { userDataDir } = openTestHost().shell
  if (file) writeFileSync(settingsFilePath(userDataDir), file)
  expect(resolveRuntimeLang(userDataDir, edition)).toBe(lang)
})
