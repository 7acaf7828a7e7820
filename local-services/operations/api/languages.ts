export const LANGUAGES = ['zh-CN', 'zh-TW', 'en', 'ja', 'ko'] as const

export type Language = (typeof LANGUAGES)[number]

/** One text in each language of the page. */
export type Texts<Text = string> = Record<Language, Text>

/** A short text in all languages, on one line. */
export function text(zhCN: string, zhTW: string, en: string, ja: string, ko: string): Texts {
  return { 'zh-CN': zhCN, 'zh-TW': zhTW, en, ja, ko }
}

/** For names that are the same everywhere. */
export function sameText(name: string): Texts {
  return text(name, name, name, name, name)
}

/** The first rule that matches a language tag decides. */
const TAG_RULES: [RegExp, Language][] = [
  [/^zh-hans\b/i, 'zh-CN'],
  [/^zh-(?:hant|tw|hk|mo)\b/i, 'zh-TW'],
  [/^zh\b/i, 'zh-CN'],
  [/^en\b/i, 'en'],
  [/^ja\b/i, 'ja'],
  [/^ko\b/i, 'ko'],
]

/** Returns the first language of an "Accept-Language" list that the service speaks. Browsers list their favourite first. */
export function findLanguage(tags: string | undefined): Language | undefined {
  for (const tag of tags?.split(',') ?? []) {
    const rule = TAG_RULES.find(([pattern]) => pattern.test(tag.trim()))
    if (rule) return rule[1]
  }
  return undefined
}

/** Puts the values into the `{placeholders}` of a text. */
export function fillText(text: string, values: Record<string, string | number> = {}): string {
  return text.replaceAll(/\{(\w+)\}/g, (_, name) => String(values[name]))
}

/** "a, b" or "a、b". */
export function joinList(items: readonly string[], language: Language): string {
  return items.join(language === 'en' || language === 'ko' ? ', ' : '、')
}

export function fillTexts(texts: Texts, values: Record<string, string | number>): Texts {
  const [zhCN, zhTW, en, ja, ko] = LANGUAGES.map((language) => fillText(texts[language], values))
  return text(zhCN!, zhTW!, en!, ja!, ko!)
}
