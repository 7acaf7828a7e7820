import { isUsable, type CatalogField, type FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'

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
  const wanted = plainForm(query)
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
  const wanted = plainForm(query)
  if (!wanted || [name, initials].some((text) => plainForm(text).includes(wanted))) return undefined
  return aliases.find((alias) => plainForm(alias).includes(wanted))
}

function distanceOf({ id, name, initials, aliases }: CatalogField, wanted: string): number {
  const own = [plainForm(name), plainForm(initials)]
  if ([...own, ...aliases.map(plainForm)].includes(wanted)) return 0
  if (own.some((text) => text.startsWith(wanted))) return 1
  if (own[0]!.includes(wanted)) return 2
  if (aliases.some((alias) => plainForm(alias).includes(wanted))) return 3
  return own[1]!.includes(wanted) || id.toLowerCase().includes(wanted) ? 4 : Infinity
}

/** Case, width and blanks make no difference. */
function plainForm(text: string): string {
  return text.normalize('NFKC').toLowerCase().replaceAll(/\s+/g, '')
}
