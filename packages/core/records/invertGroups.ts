/** Turns a table of `meaning: [its spellings]` into the lookup from spelling to meaning. */
export function invertGroups<Meaning extends string>(
  groups: Partial<Record<Meaning, readonly string[]>>,
): ReadonlyMap<string, Meaning> {
  const entries = Object.entries(groups) as [Meaning, readonly string[]][]
  return new Map(entries.flatMap(([meaning, spellings]) => spellings.map((spelling) => [spelling, meaning] as const)))
}
