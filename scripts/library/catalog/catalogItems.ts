/*
 * Merges the built-in templates, the installed library entries and the saved scripts into one list
 * of catalogue items of a single shape, and filters and sorts such items. The three kinds of
 * source pass through the same base step, which derives the source and the rights from the
 * catalogue id, and each kind then adds the fields that only it has. Nothing here keeps state or
 * writes to the store: items are built anew from the lists handed in, so a caller must build them
 * again after a change.
 */
import { compareNames } from '#app/i18n/compareNames.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { contentOf, keepOneOfEach, type SavedScript } from '#scripts/library/SavedScript.ts'
import { libraryIdOf } from '#scripts/library/store/librarySlice.ts'
import type { ScriptFields, StrategyLibraryEntry } from '#scripts/library/store/ScriptState.ts'
import type { BuiltinScriptTemplate } from '#scripts/templates/builtinTemplates.ts'
import { catalogIdFromLegacyId, makeCatalogId, parseCatalogId, type CatalogSource } from './catalogIds.ts'

/**
 * Stamped on each item that is built here, whatever its source.
 */
export const CATALOG_VERSION = 1

/**
 * A strategy is never 'active'. From a template or the library it counts as 'available' even when
 * installed, while a saved one counts as 'installed'.
 */
type CatalogLifecycle = 'available' | 'installed' | 'active'

export interface StrategyCatalogItem {
  id: string
  source: CatalogSource
  kind: ScriptKind
  title: string
  description: string
  code: string
  language: 'pine'
  tags: string[]
  lifecycle: CatalogLifecycle
  editable: boolean
  removable: boolean
  version: number
  category?: string
  favorite?: boolean
  rating?: number
  notes?: string
  backtestSummary?: unknown
  featured?: boolean
  cloudId?: string
  author?: string
  folderId?: string
  createdAt?: number
  updatedAt?: number
}

/**
 * Both the filter's type and the matching loop are derived from this list, so a name added here
 * becomes a filter at once. It has to be a field of the item.
 */
const CHOICE_FIELDS = ['kind', 'source', 'category', 'lifecycle', 'language'] as const

export type CatalogFilter = { [Field in (typeof CHOICE_FIELDS)[number]]?: StrategyCatalogItem[Field] | 'all' } & {
  favoriteOnly?: boolean
  featuredOnly?: boolean
  query?: string
}

export interface CatalogSort {
  sortBy: 'title' | 'createdAt' | 'updatedAt' | 'rating'
  ascending: boolean
}

type CatalogSources = Pick<
  ScriptFields,
  'savedScripts' | 'strategyLibrary' | 'installedScriptIds' | 'activeScriptIds'
> & {
  builtinTemplates: readonly BuiltinScriptTemplate[]
  favoriteTemplateIds?: readonly string[]
}

/** An installed template is listed once, as the template. Only an indicator is ever active. */
export function buildStrategyCatalogItems(sources: CatalogSources): StrategyCatalogItem[] {
  const isActive = (activationId: string) => sources.activeScriptIds.includes(activationId)
  // The activation id matters for an indicator only; a strategy is answered before the active list
  // is looked at.
  const lifecycleOf = (kind: ScriptKind, activationId: string) =>
    kind === 'strategy' ? 'available' : isActive(activationId) ? 'active' : 'installed'

  const templates = sources.builtinTemplates.map((template): StrategyCatalogItem => {
    // Template 'pine-stochastic' has the install key 'builtin_pine-stochastic' and, on the chart,
    // the activation id 'installed_builtin_pine-stochastic'. The installed list holds the former,
    // the active list the latter.
    const installKey = `builtin_${template.id}`
    const isInstalled = sources.installedScriptIds.includes(installKey)
    const lifecycle = isInstalled ? lifecycleOf(template.kind, libraryIdOf(installKey)) : 'available'
    return {
      ...baseItem(makeCatalogId('builtin', template.id), template, lifecycle),
      category: template.kind,
      featured: template.featured,
      favorite: sources.favoriteTemplateIds?.includes(template.id),
    }
  })
  // The order decides which duplicate survives. Templates come first, so an installed template
  // keeps its category and featured mark instead of those of its library entry.
  const items = [
    ...templates,
    ...sources.strategyLibrary.map((entry) => buildLibraryCatalogItem(entry, lifecycleOf(entry.kind, entry.id))),
    ...sources.savedScripts.map((script) => buildCustomCatalogItem(script, isActive(script.id))),
  ]
  const keepsFirst = () => false
  return keepOneOfEach(items, ({ id }) => id, keepsFirst)
}

export function buildLibraryCatalogItem(entry: StrategyLibraryEntry, lifecycle: CatalogLifecycle): StrategyCatalogItem {
  const { category, favorite, rating, notes, backtestSummary, createdAt, updatedAt } = entry
  const base = baseItem(catalogIdFromLegacyId(entry.id), entry, lifecycle)
  return { ...base, category, favorite, rating, notes, backtestSummary, createdAt, updatedAt }
}

/**
 * An active id turns only an indicator 'active'. The script's `favorited` and `authorName` become
 * `favorite` and `author` here.
 */
export function buildCustomCatalogItem(script: SavedScript, isActive: boolean): StrategyCatalogItem {
  const { favorited, cloudId, authorName, folderId, createdAt, updatedAt } = script
  const lifecycle = isActive && script.kind === 'indicator' ? 'active' : 'installed'
  const base = baseItem(makeCatalogId('custom', script.id), script, lifecycle)
  return { ...base, favorite: favorited, cloudId, author: authorName, folderId, createdAt, updatedAt }
}

export function matchesCatalogFilter(item: StrategyCatalogItem, filter: CatalogFilter): boolean {
  // A field lets the item through when the filter leaves it out, says 'all' or names the item's
  // own value. With lifecycle 'active' asked for, an 'installed' item fails.
  if (CHOICE_FIELDS.some((field) => ![undefined, 'all', item[field]].includes(filter[field]))) return false
  if ((filter.favoriteOnly && !item.favorite) || (filter.featuredOnly && !item.featured)) return false
  const text = toSearchText(filter.query ?? '')
  // Title, description and each tag are tried separately, so one of them has to satisfy the whole
  // query by itself.
  return [item.title, item.description, ...item.tags].some((own) => holdsSearchText(own, text))
}

export function sortCatalogItems(items: StrategyCatalogItem[], { sortBy, ascending }: CatalogSort) {
  // `toSorted` leaves the caller's array as it was, so the reversal below touches only the copy. A
  // missing rating or date counts as 0 and comes first when ascending, last when descending.
  const sorted = items.toSorted((a, b) =>
    sortBy === 'title' ? compareNames(a.title, b.title) : (a[sortBy] ?? 0) - (b[sortBy] ?? 0),
  )
  return ascending ? sorted : sorted.reverse()
}

function baseItem(id: string, script: Parameters<typeof contentOf>[0], lifecycle: CatalogLifecycle) {
  // Rights follow from the id alone: only 'custom' items can be edited, and all but 'builtin' ones
  // removed.
  const { source } = parseCatalogId(id)
  const rights = { editable: source === 'custom', removable: source !== 'builtin' }
  return { id, source, ...contentOf(script), lifecycle, ...rights, version: CATALOG_VERSION }
}
