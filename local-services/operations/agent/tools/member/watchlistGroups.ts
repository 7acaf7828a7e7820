import { namesInQuestion } from '#local-services/operations/agent/answerer/namesInQuestion.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { fieldsOf, listOf, scalarText } from '#packages/core/records/readFields.ts'

export interface WatchlistGroupName {
  id: string
  name: string
}

const GROUP_WORD = /^\s*["”』」]?\s*(?:\bgroup\b|分组|组|組|群组|グループ|그룹)/iu

export function readWatchlistGroups(docs: Documents): WatchlistGroupName[] {
  return listOf(readSyncedValue(docs, 'watchlistGroups')).flatMap((group) => {
    const [id, name] = [scalarText(fieldsOf(group)['id']), scalarText(fieldsOf(group)['name'])]
    return id === undefined ? [] : { id, name: name ?? id }
  })
}

/**
 * The user's group that a text names, its name as it stands there, and the text without it. "Bank of China" names no group
 * "Bank".
 */
export function groupNamedIn(
  text: string,
  { docs, markets }: Pick<Reading, 'docs' | 'markets'>,
): { group: WatchlistGroupName; written: string; rest: string } | undefined {
  const groups = readWatchlistGroups(docs).filter(({ name }) => name.trim() !== '')
  for (const group of groups.toSorted((a, b) => b.name.length - a.name.length)) {
    const start = placeOf(group.name, text)
    if (start < 0) continue
    const end = start + group.name.length
    const [before, after] = [text.slice(0, start), text.slice(end)]
    const isPartOfName = namesInQuestion(text, markets.catalogue).names.some((name) => placeOf(group.name, name) >= 0)
    if (isPartOfName && !GROUP_WORD.test(after)) continue
    return { group, written: text.slice(start, end), rest: `${before} ${after.replace(GROUP_WORD, ' ')}` }
  }
  return undefined
}

/** Latin names count as whole words only. */
function placeOf(name: string, text: string): number {
  const place = simplifiedText(text.toLowerCase()).indexOf(simplifiedText(name.toLowerCase()))
  const isWithin = /^[a-z\d]/i.test(name) && /[a-z\d]$/i.test(text.slice(0, Math.max(0, place)))
  const goesOn = /[a-z\d]$/i.test(name) && /^[a-z\d]/i.test(text.slice(place + name.length))
  return place < 0 || isWithin || goesOn ? -1 : place
}
