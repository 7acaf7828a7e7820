import type { Locator, Page } from 'playwright'
import { expect } from 'vitest'
import type { LocaleCatalog } from '#locales/assembleCatalog.ts'
import { catalog as english } from '#locales/en.ts'
import { catalog as chinese } from '#locales/zh-CN.ts'

const CATALOGS = { en: english, 'zh-CN': chinese }

export type Language = keyof typeof CATALOGS
type Role = Parameters<Page['getByRole']>[0]

/**
 * A person at the workbench, who finds things by the words on the screen. The words are given in English, as they stand
 * in the catalogue, and are looked for in the person's own language.
 */
export class Trader {
  constructor(
    readonly page: Page,
    readonly language: Language,
    /** Called where the person stops to look at the screen. */
    readonly look: (name: string) => Promise<void> = async () => {},
  ) {}

  /** Matches what begins with the text. A placeholder matches anything. */
  words(englishText: string): RegExp {
    const texts = translationsOf(englishText, english, CATALOGS[this.language])
    if (texts.length === 0) throw new Error(`No text reads "${englishText}".`)
    const patterns = texts.map((text) => text.replace(/[.*+?^$()|[\]\\/]/g, '\\$&').replace(/\{\w+\}/g, '.+'))
    return new RegExp(`^(?:${patterns.join('|')})`)
  }

  find(role: Role, englishName: string, within: Page | Locator = this.page): Locator {
    return within.getByRole(role, { name: this.words(englishName) }).first()
  }

  press(englishName: string, within?: Locator): Promise<void> {
    return this.find('button', englishName, within).click()
  }

  /** Opens the menu of a button, or of the bars' row with this id, and chooses an item. */
  async choose(opener: Locator | string, englishItem: string): Promise<void> {
    await (typeof opener === 'string' ? this.row(opener) : opener).click()
    const items = this.page.locator('[role^="menuitem"]')
    const words = this.words(englishItem)
    // When it is missing, the items that show in its place tell why.
    await expect.poll(() => items.allInnerTexts()).toContainEqual(expect.stringMatching(words))
    await items.filter({ hasText: words }).first().click()
  }

  /** Notices go by themselves after some seconds. Until then they cover what lies below them. */
  async closeNotices(): Promise<void> {
    const buttons = this.page.locator('.ks-toast__close')
    await buttons.evaluateAll((shown: HTMLElement[]) => shown.forEach((button) => button.click()))
  }

  row(id: string): Locator {
    return this.page.locator(`[data-row="${id}"]`)
  }

  see(englishText: string, within: Page | Locator = this.page): Promise<void> {
    return within.getByText(this.words(englishText)).first().waitFor()
  }
}

function translationsOf(text: string, from: LocaleCatalog, into: LocaleCatalog): string[] {
  return Object.entries(from).flatMap(([key, entry]) => {
    const translated = into[key]
    if (typeof entry === 'object') return typeof translated === 'object' ? translationsOf(text, entry, translated) : []
    return entry === text && typeof translated === 'string' ? [translated] : []
  })
}
