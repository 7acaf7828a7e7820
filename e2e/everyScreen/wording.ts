// Finds texts that read badly: a bare key or placeholder, a cut label, a text of another language.
import type { Page } from 'playwright'
import { expect } from 'vitest'
import { translateForLocale } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { writtenNamesOf } from '#local-services/market/catalogue/Instrument.ts'
import { SimulatedMarket } from '#local-services/market/SimulatedMarket.ts'
import { settle } from './tours.ts'

/** English comes last, since the tours expect it. */
const LANGUAGES: readonly Locale[] = ['zh-CN', 'zh-TW', 'ja', 'ko', 'en']

const BARE_KEY =
  /\b[a-z]+[A-Z]\w*\.\w+\.\w|\b(?:common|chrome|settings|toolbar|template|theme)\.[a-z]\w+|\{\w+\}|\bundefined\b|\bNaN\b/
const HAN = /\p{Script=Han}/u
/** Frequent characters that only simplified Chinese has. */
const SIMPLIFIED = /[线图标设择损盘务录选项认则动时间开关显价额买卖涨们这为]/
const FOREIGN: Partial<Record<Locale, RegExp>> = { en: HAN, ko: HAN, 'zh-TW': SIMPLIFIED, ja: SIMPLIFIED }

/**
 * What is not ours to translate: code, a text that declares its own language, a button that names such a text, and an
 * answer, which stays in the language of its question.
 */
const UNTRANSLATED =
  '.monaco-editor, code, pre, body [lang], .news-item__ask, .news-row__plan, .rankings-ask--seat, .canvas-card__name, .turn'

/** An instrument keeps its name in every language, and a list may cut it. The longest names are tried first. */
const INSTRUMENT_NAMES = new SimulatedMarket()
  .catalogueAt(Date.now())
  .instruments.flatMap(writtenNamesOf)
  .toSorted((a, b) => b.length - a.length)

/** An init script. The page then follows its browser's language, which can change without a reload. */
export function followBrowserLanguage(): void {
  localStorage.setItem('ks_locale_preference', JSON.stringify({ locale: 'en', followSystem: true }))
}

/** Examines the page as it stands, in every language. It speaks English before and afterwards. */
export async function findWordingFaults(page: Page): Promise<string[]> {
  const faults: string[] = []
  for (const language of LANGUAGES) {
    for (const shown of await readTextsIn(page, language)) {
      const fault = faultOf(shown, language)
      if (fault) faults.push(`${language}, ${fault}: "${shown.text}" in ${shown.place}`)
    }
  }
  return faults
}

/**
 * A text that is still on its way shows as its key or in the last language: of a language that the page has spoken before,
 * it may hold only the texts of that time, and some names come from a service. One that is missing stays so.
 */
async function readTextsIn(page: Page, language: Locale): Promise<ShownText[]> {
  let shown: ShownText[] = []
  const findOthers = async () => {
    await changeLanguage(page, language)
    shown = await page.evaluate(readTexts, UNTRANSLATED)
    return shown.filter((one) => BARE_KEY.test(one.text) || faultOf(one, language) === 'foreign')
  }
  await expect.poll(findOthers, { message: `bare keys and foreign texts in ${language}` }).toEqual([])
  return shown
}

export async function changeLanguage(page: Page, language: Locale): Promise<void> {
  await page.evaluate((tag) => {
    Object.defineProperty(navigator, 'languages', { value: [tag], configurable: true })
    window.dispatchEvent(new Event('languagechange'))
  }, language)
  await speak(language)
  await page
    .locator(`[aria-label="${translateForLocale(language, 'chrome.globalNav')}"]`)
    .waitFor({ state: 'attached' })
  await settle(page)
}

interface ShownText {
  text: string
  place: string
  isCut: boolean
}

function faultOf({ text, isCut }: ShownText, language: Locale): string | undefined {
  if (!isCut && !FOREIGN[language]?.test(text)) return undefined
  const wording = withoutNames(text)
  if (FOREIGN[language]?.test(wording)) return 'foreign'
  return isCut && wording !== '' ? 'cut' : undefined
}

/** The frame shows the same texts at every stop, and looking for two thousand names in each would keep a core busy. */
const textsWithoutNames = new Map<string, string>()

function withoutNames(text: string): string {
  const known = textsWithoutNames.get(text)
  if (known !== undefined) return known
  const rest = INSTRUMENT_NAMES.reduce((left, name) => left.replaceAll(name, ''), text)
  textsWithoutNames.set(text, rest)
  return rest
}

/** Runs in the page. Returns the visible texts, and those that are read aloud or shown on hover. */
function readTexts(untranslated: string): ShownText[] {
  function isCut(node: Node): boolean {
    const range = document.createRange()
    range.selectNodeContents(node)
    const text = range.getBoundingClientRect()
    for (let box = node.parentElement; box; box = box.parentElement) {
      const { overflowX, position } = getComputedStyle(box)
      if (overflowX === 'auto' || overflowX === 'scroll' || box.clientWidth <= 1) return false
      const { left, right } = box.getBoundingClientRect()
      if (overflowX !== 'visible' && (text.right > right + 1 || text.left < left - 1)) return true
      if (position === 'fixed') return false
    }
    return false
  }
  return [...document.body.querySelectorAll('*')]
    .filter((element) => element.checkVisibility({ visibilityProperty: true }) && !element.closest(untranslated))
    .flatMap((element) => {
      const place = element.closest('[class]')?.getAttribute('class') ?? ''
      const written = [...element.childNodes].filter((node) => node instanceof Text && node.data.trim() !== '')
      const spoken = ['aria-label', 'title', 'placeholder', 'alt'].flatMap((name) => element.getAttribute(name) ?? [])
      return [
        ...written.map((node) => ({ text: node.textContent!, place, isCut: isCut(node) })),
        ...spoken.map((text) => ({ text, place, isCut: false })),
      ]
    })
}
