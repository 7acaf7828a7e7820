import type { LocaleCatalog } from '#locales/assembleCatalog.ts'

/** Replacement texts by dotted key. */
export type CatalogOverrides = Record<string, string>

/** Copies only the groups along each path. An override replaces a text, it never adds one: a stale path fails loudly. */
export function applyCatalogOverrides(catalog: LocaleCatalog, overrides: CatalogOverrides): LocaleCatalog {
  const root = { ...catalog }
  for (const [path, text] of Object.entries(overrides)) {
    const names = path.split('.')
    const leaf = names.pop()!
    let group = root
    for (const name of names) {
      const child = group[name]
      if (typeof child !== 'object') throw new Error(`[i18n] 版本覆盖的词条路径不存在：${path}`)
      group = group[name] = { ...child }
    }
    if (typeof group[leaf] !== 'string') throw new Error(`[i18n] 版本覆盖的词条路径不是字符串叶子：${path}`)
    group[leaf] = text
  }
  return root
}
