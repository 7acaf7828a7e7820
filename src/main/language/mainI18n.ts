/*
 * Holds the host's message tables and the rules that turn a system tag or the page's stored choice
 * into a supported language. A stored choice is parsed first; if it follows the system, the tag
 * table decides, and otherwise the language it names, with the caller's fallback for an
 * unsupported one. No state is kept here, so the caller passes in the language in force.
 */
import type { Edition } from '#packages/core/markets/parseEdition.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { EN } from './messages/en.ts'
import { JA } from './messages/ja.ts'
import { KO } from './messages/ko.ts'
import { ZH_CN, type MainMessages } from './messages/zh-CN.ts'
import { ZH_TW } from './messages/zh-TW.ts'

/**
 * The id type is derived from this list, so a language added here also needs its entry in each
 * `Record` keyed by that type, or the code no longer compiles.
 */
export const MAIN_LOCALE_IDS = ['zh-CN', 'zh-TW', 'en', 'ja', 'ko'] as const
export type MainLocaleId = (typeof MAIN_LOCALE_IDS)[number]

export type MainMessageKey = keyof MainMessages

const MAIN_MESSAGES: Record<MainLocaleId, MainMessages> = { 'zh-CN': ZH_CN, 'zh-TW': ZH_TW, en: EN, ja: JA, ko: KO }

/** Beginnings of language tags, in lower case and with hyphens. The first that fits decides. */
const TAG_BEGINNINGS: readonly (readonly [beginning: string, locale: MainLocaleId])[] = [
  ['zh-hant', 'zh-TW'],
  ['zh-hans', 'zh-CN'],
  ['zh-tw', 'zh-TW'],
  ['zh-hk', 'zh-TW'],
  ['zh-mo', 'zh-TW'],
  ['zh', 'zh-CN'],
  ['ja', 'ja'],
  ['ko', 'ko'],
  ['en', 'en'],
]

export function isMainLocaleId(value: unknown): value is MainLocaleId {
  return MAIN_LOCALE_IDS.some((id) => id === value)
}

export function defaultMainLocale(edition: Edition): MainLocaleId {
  return edition === 'cn' ? 'zh-CN' : 'en'
}

export function mainBrandName(edition: Edition, locale: MainLocaleId): string {
  if (edition !== 'cn') return 'Kestrune'
  return locale === 'zh-CN' ? '澈屿' : locale === 'zh-TW' ? '澈嶼' : 'Kestrune'
}

export function detectMainLocaleFromTag(tag: string | null | undefined, fallback: MainLocaleId): MainLocaleId {
  const normalized = (tag ?? '').trim().toLowerCase().replaceAll('_', '-')
  // Only the beginning has to fit, so `en-GB` gives `en`. The bare `zh` must stay behind the
  // longer Chinese entries, or it would take `zh-hk` before they are tried.
  return TAG_BEGINNINGS.find(([beginning]) => normalized.startsWith(beginning))?.[1] ?? fallback
}

/** What the page keeps of the user's choice of language. It is undefined when the stored text is no record. */
export function parseLocalePreference(text: unknown): { locale: unknown; followSystem: unknown } | undefined {
  const preference = typeof text === 'string' ? parseJson(text) : undefined
  // Both values are passed on unchecked, so callers have to test them before use.
  return isRecord(preference) ? { locale: preference['locale'], followSystem: preference['followSystem'] } : undefined
}

export function resolveMainLocaleFromPreference(
  text: unknown,
  systemTag: string | null | undefined,
  fallback: MainLocaleId,
): MainLocaleId | null {
  const preference = parseLocalePreference(text)
  // Null tells the caller to keep its language, whereas a record with an unsupported language
  // gives the fallback.
  if (!preference) return null
  // The named language is ignored here: `ko` with `followSystem` true and the tag `ja-JP` gives
  // `ja`.
  if (preference.followSystem === true) return detectMainLocaleFromTag(systemTag, fallback)
  return isMainLocaleId(preference.locale) ? preference.locale : fallback
}

/** Placeholders without a parameter stay as they are. */
export function translateMain(
  locale: MainLocaleId,
  key: MainMessageKey,
  parameters: Record<string, string | number> = {},
): string {
  // With the parameter `name` set to `X`, `About {name}` becomes `About X`. The replacement is a
  // function, so a value that contains `$&` is put in literally.
  return MAIN_MESSAGES[locale][key].replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(parameters, name) ? String(parameters[name]) : placeholder,
  )
}
