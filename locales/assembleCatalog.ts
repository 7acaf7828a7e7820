/** Families, then groups to any depth; the leaves are texts. */
export interface LocaleCatalog {
  [name: string]: string | LocaleCatalog
}

/** Puts each file's texts where its folders say: `./renderUi/chart/en.ts` holds the keys `renderUi.chart.*`. */
export function assembleCatalog(files: Record<string, LocaleCatalog>): LocaleCatalog {
  const catalog: LocaleCatalog = {}
  for (const [path, texts] of Object.entries(files)) {
    const folders = path.split('/').slice(1, -1)
    const group = folders.reduce((parent, name) => (parent[name] ??= {}) as LocaleCatalog, catalog)
    Object.assign(group, texts)
  }
  return catalog
}
