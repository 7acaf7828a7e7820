import { readFileSync } from 'node:fs'
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { settingsFilePath } from '#src/main/settings/SettingsStore.ts'
import { isMainLocaleId, type MainLocaleId } from './mainI18n.ts'

export const PERSISTED_LOCALE_KEY = 'mainProcessLocale'
export const PERSISTED_FOLLOW_SYSTEM_KEY = 'mainProcessFollowSystem'

const RUNTIME_LANG_BY_LOCALE: Record<MainLocaleId, string> = {
  'zh-CN': 'zh-CN',
  'zh-TW': 'zh-TW',
  en: 'en-US',
  ja: 'ja',
  ko: 'ko',
}

/**
 * Returns the language in which the shell is to start, or undefined to let it follow the system. The shell takes it
 * before the settings are opened, so the file is read directly, and a file that cannot be read counts as empty.
 */
export function resolveRuntimeLang(userDataDir: string, edition: Edition): string | undefined {
  const settings = readSettings(userDataDir)
  if (settings[PERSISTED_FOLLOW_SYSTEM_KEY] === true) return undefined
  const locale = settings[PERSISTED_LOCALE_KEY]
  if (isMainLocaleId(locale)) return RUNTIME_LANG_BY_LOCALE[locale]
  return edition === 'cn' ? RUNTIME_LANG_BY_LOCALE['zh-CN'] : undefined
}

function readSettings(userDataDir: string): Record<string, unknown> {
  try {
    const settings: unknown = JSON.parse(readFileSync(settingsFilePath(userDataDir), 'utf8'))
    return isRecord(settings) ? settings : {}
  } catch {
    return {}
  }
}
