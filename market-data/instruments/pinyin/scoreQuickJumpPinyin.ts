import { plainAliases } from '#packages/core/instruments/spelling/plainAliases.ts'
import { matchPinyinLoose, pinyinKeys } from './pinyinKeys.ts'

const SCORES = { initialsStart: 86, fullStart: 84, inInitials: 60, inFull: 55, loose: 50 }
/** A name outranks the same kind of match on an alias. */
const ALIAS_PENALTY = 4
const MIN_LOOSE_QUERY_LENGTH = 2

/** `query` is trimmed and in lower case. Returns minus infinity when nothing matches. */
export function scoreQuickJumpPinyin(
  { name = '', aliases }: { name?: string; aliases?: readonly string[] },
  query: string,
): number {
  return Math.max(
    scoreText(name, query),
    ...plainAliases(aliases).map((alias) => scoreText(alias.trim(), query) - ALIAS_PENALTY),
  )
}

function scoreText(text: string, query: string): number {
  if (!text) return -Infinity
  const { initials, full } = pinyinKeys(text)
  if (initials.startsWith(query)) return SCORES.initialsStart
  if (full.startsWith(query)) return SCORES.fullStart
  if (initials.includes(query)) return SCORES.inInitials
  if (full.includes(query)) return SCORES.inFull
  return query.length >= MIN_LOOSE_QUERY_LENGTH && matchPinyinLoose(text, query) ? SCORES.loose : -Infinity
}
