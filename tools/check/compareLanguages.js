export const LOCALES = ['zh-CN', 'zh-TW', 'en', 'ja', 'ko']

/** Only languages that have a singular need this form. */
const SINGULAR = /_one$/

/**
 * @param {unknown} node
 * @param {string} key
 * @returns {[string, string][]}
 */
export function flattenTexts(node, key) {
  if (typeof node === 'string') return [[key, node]]
  return Object.entries(node ?? {}).flatMap(([name, child]) => flattenTexts(child, `${key}.${name}`))
}

/** @param {Record<string, Map<string, string>>} texts each language's texts by key */
export function compareLanguages(texts) {
  const languages = Object.entries(texts)
  const keys = new Set(
    languages.flatMap(([, language]) => [...language.keys()].map((key) => key.replace(SINGULAR, ''))),
  )
  return [...keys].flatMap((key) => {
    const missing = languages.filter(([, language]) => !language.get(key)).map(([locale]) => locale)
    if (missing.length > 0) return [{ key, fault: `missing in ${missing.join(', ')}` }]
    const forms = languages.map(([locale, language]) => ({ locale, names: placeholders(language.get(key) ?? '') }))
    if (forms.every(({ names }) => names === forms[0]?.names)) return []
    return [
      {
        key,
        fault: `placeholders differ: ${forms.map(({ locale, names }) => `${locale} ${names || 'none'}`).join(', ')}`,
      },
    ]
  })
}

function placeholders(/** @type {string} */ text) {
  return [...new Set(text.match(/\{\w+\}/g))].sort().join('')
}
