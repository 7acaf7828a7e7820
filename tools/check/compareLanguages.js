export const LOCALES = ['zh-CN', 'zh-TW', 'en', 'ja', 'ko']

/** @typedef {[locale: string, texts: Map<string, string>][]} Languages */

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
    const fault =
      findMissing(languages, key) ?? findUnequalPlaceholders(languages, key) ?? findOddSingular(languages, key)
    return fault ? [{ key, fault }] : []
  })
}

function findMissing(/** @type {Languages} */ languages, /** @type {string} */ key) {
  const locales = languages.filter(([, language]) => !language.get(key)).map(([locale]) => locale)
  return locales.length > 0 ? `missing in ${locales.join(', ')}` : undefined
}

function findUnequalPlaceholders(/** @type {Languages} */ languages, /** @type {string} */ key) {
  const forms = languages.map(([locale, language]) => ({ locale, names: placeholders(language.get(key)) }))
  if (forms.every(({ names }) => names === forms[0]?.names)) return undefined
  return `placeholders differ: ${forms.map(({ locale, names }) => `${locale} ${names || 'none'}`).join(', ')}`
}

/** A singular may spell its count out; all other placeholders are those of the plural. */
function findOddSingular(/** @type {Languages} */ languages, /** @type {string} */ key) {
  const odd = languages.find(([, language]) => {
    const [singular, plural] = [`${key}_one`, key].map((form) =>
      placeholders(language.get(form)).replace('{count}', ''),
    )
    return language.has(`${key}_one`) && singular !== plural
  })
  return odd && `placeholders of the singular differ in ${odd[0]}`
}

function placeholders(text = '') {
  return [...new Set(text.match(/\{\w+\}/g))].sort().join('')
}
