import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { Listeners } from '#packages/core/lifetime/Listeners.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { createMainLogger } from '#src/main/logger.ts'
import type { ShellWindow } from '#src/main/shell/Shell.ts'
import {
  defaultMainLocale,
  isMainLocaleId,
  mainBrandName,
  parseLocalePreference,
  resolveMainLocaleFromPreference,
  translateMain,
  type MainLocaleId,
  type MainMessageKey,
} from './mainI18n.ts'

/** The entry of the page's own storage that holds the user's choice of language. */
const RENDERER_LOCALE_STORAGE_KEY = 'ks_locale_preference'
const READ_PREFERENCE = `(() => {
  try { return localStorage.getItem('${RENDERER_LOCALE_STORAGE_KEY}') } catch { return null }
})()`

interface LocalePersistence {
  read(): unknown
  write(locale: MainLocaleId): void
  writeFollowSystem(isFollowing: boolean): void
}

interface Surroundings {
  edition: Edition
  /** The system's language tag, if it names one. */
  readSystemLocaleTag: () => string | undefined
}

/**
 * The language of the host's own texts: menu, tray, and notices. The user chooses it in the page, and the host follows:
 * it looks at the page's choice now and then, and keeps it for the next start. No failure ever changes the language.
 */
export class MainLocale {
  private current: MainLocaleId | undefined
  private isFollowingSystem: boolean | undefined
  private persistence: LocalePersistence | undefined
  private readonly listeners = new Listeners<[MainLocaleId]>('locale', createMainLogger('App'))

  constructor(private readonly surroundings: Surroundings) {}

  /** Takes the saved language, and keeps later changes in the same place. */
  initMainLocale(persistence: LocalePersistence): void {
    this.persistence = persistence
    const saved = attempt(() => persistence.read())
    if (isMainLocaleId(saved)) this.change(saved)
  }

  getMainLocale(): MainLocaleId {
    return this.current ?? defaultMainLocale(this.surroundings.edition)
  }

  setMainLocale(locale: MainLocaleId): void {
    if (locale === this.current) return
    attempt(() => this.persistence?.write(locale))
    this.change(locale)
  }

  setMainFollowSystem(isFollowing: boolean): void {
    if (isFollowing === this.isFollowingSystem) return
    this.isFollowingSystem = isFollowing
    attempt(() => this.persistence?.writeFollowSystem(isFollowing))
  }

  /** The listener gets the new language after each change of the one that is in force. */
  onMainLocaleChange(listener: (locale: MainLocaleId) => void): Release {
    return this.listeners.add(listener)
  }

  mt(key: MainMessageKey, parameters?: Record<string, string | number>): string {
    return translateMain(this.getMainLocale(), key, parameters)
  }

  mainBrand(): string {
    return mainBrandName(this.surroundings.edition, this.getMainLocale())
  }

  async refreshMainLocaleFrom(
    window: Pick<ShellWindow, 'isDestroyed' | 'evaluate'> | undefined,
  ): Promise<MainLocaleId> {
    if (!window || window.isDestroyed) return this.getMainLocale()
    // A page that is just leaving answers nothing.
    const preference = await window.evaluate(READ_PREFERENCE).catch(() => null)
    const { edition, readSystemLocaleTag } = this.surroundings
    const locale = resolveMainLocaleFromPreference(preference, readSystemLocaleTag(), defaultMainLocale(edition))
    if (locale) {
      this.setMainFollowSystem(parseLocalePreference(preference)?.followSystem === true)
      this.setMainLocale(locale)
    }
    return this.getMainLocale()
  }

  private change(locale: MainLocaleId): void {
    const before = this.getMainLocale()
    this.current = locale
    if (locale !== before) this.listeners.emit(locale)
  }
}

/** A language that could not be read or saved is no reason to stop. */
function attempt<Value>(step: () => Value): Value | undefined {
  try {
    return step()
  } catch {
    return undefined
  }
}
