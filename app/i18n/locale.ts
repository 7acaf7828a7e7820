import { byEdition } from '#packages/core/markets/edition.ts'

export const SUPPORTED_LOCALES = ['zh-CN', 'zh-TW', 'en', 'ja', 'ko'] as const
export type Locale = (typeof SUPPORTED_LOCALES)[number]

export const DEFAULT_LOCALE = byEdition<Locale>({ cn: 'zh-CN', global: 'en' })

/** The language tags that are written into the document and into request headers. */
export const LOCALE_LANGUAGE_TAGS: Record<Locale, string> = {
  'zh-CN': 'zh-CN',
  'zh-TW': 'zh-TW',
  en: 'en',
  ja: 'ja',
  ko: 'ko',
}

/** The first rule that matches a language tag decides its locale. */
const TAG_RULES: [RegExp, Locale][] = [
  [/^zh-(hant(-|$)|tw|hk|mo)/, 'zh-TW'],
  [/^zh/, 'zh-CN'],
  [/^ja/, 'ja'],
  [/^ko/, 'ko'],
  [/^en/, 'en'],
]

export function isLocale(value: unknown): value is Locale {
  return SUPPORTED_LOCALES.some((locale) => locale === value)
}

export function normalizeLocaleTag(tag: string | null | undefined): Locale {
  const plain = (tag ?? '').trim().toLowerCase().replaceAll('_', '-')
  return TAG_RULES.find(([pattern]) => pattern.test(plain))?.[1] ?? DEFAULT_LOCALE
}

export interface SystemLanguages {
  language?: string
  languages?: readonly string[]
}

/**
 * Returns the first of the system's languages that we offer. A tag that maps to the default locale may be an
 * unsupported language, so the search continues past it, unless the tag is Chinese.
 */
export function detectSystemLocale(system: SystemLanguages | undefined): Locale {
  const decides = (tag: string) => normalizeLocaleTag(tag) !== DEFAULT_LOCALE || /^\s*zh/i.test(tag)
  return normalizeLocaleTag(system?.languages?.find(decides) ?? system?.language)
}
