/*
 * Chooses each language on the welcome page in turn, expects its title and `lang`, and takes a
 * picture. All choices fall on one page, so the reload has to bring back the last. A second page
 * loses a request for its catalogue.
 */
import { expect, test } from 'vitest'
import { openProduct, photograph } from './harness/openPage.ts'

const GREETINGS = [
  { name: '繁體中文', locale: 'zh-TW', title: '歡迎使用 Kestrune' },
  { name: 'English', locale: 'en', title: 'Welcome to Kestrune' },
  { name: '简体中文', locale: 'zh-CN', title: '欢迎使用 Kestrune' },
  { name: '日本語', locale: 'ja', title: 'Kestruneへようこそ' },
  { name: '한국어', locale: 'ko', title: 'Kestrune에 오신 것을 환영합니다' },
]

test('the page greets in all five languages and remembers the choice', async () => {
  const page = await openProduct()
  for (const { name, locale, title } of GREETINGS) {
    await page.getByText(name).click()
    await page.getByRole('heading', { name: title }).waitFor()
    expect(await page.getAttribute('html', 'lang')).toBe(locale)
    await photograph(page, `welcome/${locale}`)
  }
  await page.reload()
  // `at(-1)` is the greeting chosen last, so rows can be added at the end.
  expect(await page.getByRole('heading').textContent()).toBe(GREETINGS.at(-1)!.title)
})

test('a catalogue whose file fails once arrives with the second try', async () => {
  const page = await openProduct('/', {
    language: 'ja',
    // One request is aborted, so the title below has to come from another.
    prepare: (page) => page.route('**/assets/ja-*', (route) => route.abort(), { times: 1 }),
  })
  expect(await page.getByRole('heading').textContent()).toBe('Kestruneへようこそ')
})
