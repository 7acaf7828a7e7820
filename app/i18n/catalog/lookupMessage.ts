import type { LocaleCatalog } from '#locales/assembleCatalog.ts'

export type MessageParams = Record<string, string | number | boolean | null | undefined>

/** A key that names a group of texts finds nothing. */
export function lookupMessage(catalog: LocaleCatalog | undefined, key: string): string | undefined {
  let node: LocaleCatalog[string] | undefined = catalog
  for (const name of key.split('.'))
    node = typeof node === 'object' && Object.hasOwn(node, name) ? node[name] : undefined
  return typeof node === 'string' ? node : undefined
}

/**
 * Returns the text with its placeholders filled. A missing text shows as its key, and a missing value as its
 * placeholder.
 */
export function formatMessage(catalog: LocaleCatalog | undefined, key: string, params?: MessageParams): string {
  const isSingular = params?.['count'] === 1 || params?.['count'] === '1'
  const text = (isSingular ? lookupMessage(catalog, `${key}_one`) : undefined) ?? lookupMessage(catalog, key) ?? key
  if (!params) return text
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    String((Object.hasOwn(params, name) ? params[name] : null) ?? placeholder),
  )
}
