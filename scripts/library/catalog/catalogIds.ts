// Screens address a script by its catalogue id, "<source>:<key>". The store knows an installed script by its install
// key, "<source>_<key>", and a script on the chart by its activation id.
import { libraryIdOf } from '#scripts/library/store/librarySlice.ts'
import { canonicalCatalogItemId } from '#state/workspace/charts/indicatorLists.ts'

export type CatalogSource = 'builtin' | 'community' | 'custom'

export function makeCatalogId(source: CatalogSource, key: string): string {
  return `${source}:${key}`
}

/** Takes any id of the store. One of no known form counts as a saved script's. */
export const catalogIdFromLegacyId = canonicalCatalogItemId

export function parseCatalogId(id: string): { source: CatalogSource; key: string } {
  const [source, ...key] = catalogIdFromLegacyId(id).split(':')
  return { source: source as CatalogSource, key: key.join(':') }
}

/** A saved script has none. */
export function installKeyFromCatalogId(id: string): string | undefined {
  const { source, key } = parseCatalogId(id)
  return source === 'custom' ? undefined : `${source}_${key}`
}

export function activationIdFromCatalogId(id: string): string {
  const installKey = installKeyFromCatalogId(id)
  return installKey === undefined ? parseCatalogId(id).key : libraryIdOf(installKey)
}
