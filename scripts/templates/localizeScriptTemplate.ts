/*
 * Wraps a builtin template in an object whose code and texts are getters, so one shared object
 * reads in whatever language is current. Titles and descriptions are looked up by template id,
 * tags and timeframes by their Chinese text. A lookup that finds nothing falls back to the text of
 * the source template.
 */
import { getLocale, t } from '#app/i18n/i18n.ts'
import type { Locale } from '#app/i18n/locale.ts'
import chineseWords from '#locales/scriptingUi/templateWords/zh-CN.ts'
import { EDITION } from '#packages/core/markets/edition.ts'
import type { TemplateCodeLanguage } from '#pine/templates/templateCode.ts'
import { BUILTIN_TEMPLATES, templateCodeForLanguage, type BuiltinScriptTemplate } from './builtinTemplates.ts'

/** Tags and timeframe labels are stored in Chinese, and found in the catalogue by that text. */
const WORD_KEYS = new Map(
  Object.entries(chineseWords).map(([name, word]) => [word, `scriptingUi.templateWords.${name}`]),
)

/** Their texts and code follow the interface language at every read. */
export const localizedBuiltinTemplates: readonly BuiltinScriptTemplate[] = BUILTIN_TEMPLATES.map(localizeScriptTemplate)

export function localizeScriptTemplate(template: BuiltinScriptTemplate): BuiltinScriptTemplate {
  const { id } = template
  let translatedTags = template.tags
  // The getters come after the spread because they have to replace the plain values that it
  // copies.
  return {
    ...template,
    get code() {
      return templateCodeForLanguage(id, resolveTemplateCodeLanguage(EDITION, getLocale())) ?? template.code
    },
    get title() {
      return translateWithFallback(`template.${id}.title`, template.title)
    },
    get description() {
      return translateWithFallback(`template.${id}.description`, template.description)
    },
    get tags() {
      const tags = template.tags.map(translateTemplateTag)
      // `translatedTags` holds the array handed out last. While no tag reads differently, that
      // same array is returned again, so a comparison by identity sees no change between two
      // reads.
      if (tags.some((tag, index) => tag !== translatedTags[index])) translatedTags = tags
      return translatedTags
    },
    get timeframe() {
      return template.timeframe && translateTemplateTimeframe(template.timeframe)
    },
  }
}

/** Both editions follow the same rule. */
export function resolveTemplateCodeLanguage(_edition: string, locale: Locale): TemplateCodeLanguage {
  return locale.startsWith('zh') ? 'zh' : 'en'
}

export function translateTemplateTag(tag: string): string {
  const key = WORD_KEYS.get(tag)
  return key ? translateWithFallback(key, tag) : tag
}

export function translateTemplateTimeframe(label: string): string {
  return translateTemplateTag(label)
}

function translateWithFallback(key: string, fallback: string): string {
  // A result equal to the key counts as a missing translation.
  const text = t(key)
  return text === key ? fallback : text
}
