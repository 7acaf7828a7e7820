import { isUsable, type CatalogField, type FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import { toSearchText } from '#packages/core/records/toSearchText.ts'

const USUAL_LIMIT = 40

interface SearchOptions {
  /** Looks among the figures of the market, in place of those of stocks. */
  gate?: boolean
  limit?: number
}

/** The best matches first, and among equals those that can be used. */
export function searchCatalogFields(
  { fields }: Pick<FieldCatalog, 'fields'>,
  query: string,
  { gate = false, limit = USUAL_LIMIT }: SearchOptions = {},
): CatalogField[] {
  const wanted = toSearchText(query)
  if (!wanted) return []
  return fields
    .filter(({ marketLevel }) => marketLevel === gate)
    .map((field) => ({ field, score: distanceOf(field, wanted) + (isUsable(field) ? 0 : 0.5) }))
    .filter(({ score }) => score < Infinity)
    .sort((one, other) => one.score - other.score)
    .slice(0, limit)
    .map(({ field }) => field)
}

/** The alias by which a field was found, when its name doesn't say why. */
export function matchedAlias({ name, initials, aliases }: CatalogField, query: string): string | undefined {
  const wanted = toSearchText(query)
  if (!wanted || [name, initials].some((text) => toSearchText(text).includes(wanted))) return undefined
  return aliases.find((alias) => toSearchText(alias).includes(wanted))
}

function distanceOf({ id, name, initials, aliases }: CatalogField, wanted: string): number {
  const own = [toSearchText(name), toSearchText(initials)]
  if ([...own, ...aliases.map(toSearchText)].includes(wanted)) return 0
  if (own.some((text) => text.startsWith(wanted))) return 1
  if (own[0]!.includes(wanted)) return 2
  if (aliases.some((alias) => toSearchText(alias).includes(wanted))) return 3
  return own[1]!.includes(wanted) || id.toLowerCase().includes(wanted) ? 4 : Infinity
}
