import { namesInQuestion } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { readSyncedValue } from '#local-services/operations/workspace/syncRoutes.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import { fieldsOf, listOf, scalarText } from '#packages/core/records/readFields.ts'

export interface WatchlistGroupName {
  id: string
  name: string
}

const GROUP_WORD = /^\s*["”』」]?\s*(?:[这那]个)?(?:\bgroup\b|分组|组|組|群组|グループ|그룹)/iu

/** "The group" and "my group", with no name before or behind: "把分组改名为核心", "グループの名前を変えて". */
const THE_GROUP =
  /\b(?:the|my|this|that) (?:watch ?list )?group(?:['’]s)?(?=\W*$|[,.]| (?:to|as|and|from|in|is|name|with|please|pls|doing)\b)|[分群]组(?=[改重更名里的中有]|[\s，。,.!！?？]*$)(?<=(?:(?:^|，)\s?(?:请|帮我)?(?:[把将从给]|删[掉除]?|清空|重命名|[加放移]到)?(?:我的|[这那]个|自选股?的?)?|[加放移添][到进入]|从)..)|グループ(?=[のをにはかへ名])(?<=(?:^\s?(?:この|その|私の)?|[をはから]\s?)....)|그룹(?=[을를은에]| ?(?:이름|삭제|지워)|$)(?<=^\s?(?:[이그내] )?..)/iu

const AND = String.raw`(?:[,，、&和与跟及と와과]\s*|and\b)`
const BETWEEN = RegExp(
  String.raw`^["”」』\s]*(?:(?:group|list|分?组|グループ|그룹)\s*)?(?:${AND}|((?:in)?to\b|[移挪转换放]?到|から|에서))+\s*(?:(?:the|my|in|to) )*["“「『\s]*$`,
  'i',
)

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
    const isPartOfName = namesInQuestion(text, markets.catalogue).names.some((name) => {
      const matches = placeOf(group.name, name) < 0 ? [] : matchName(markets.catalogue, name)
      // "How is Tech?" may mean many companies.
      return name.length > group.name.length ? matches.length > 0 : matches.length === 1
    })
    if (isPartOfName && !GROUP_WORD.test(after)) continue
    return { group, written: text.slice(start, end), rest: `${before} ${after.replace(GROUP_WORD, ' ')}` }
  }
  // Whoever has a single group needs no name for it.
  const [written] = THE_GROUP.exec(text) ?? []
  const [group, ...others] = groups
  return written && group && others.length === 0 ? { group, written, rest: text.replace(written, ' ') } : undefined
}

/** Latin names count as whole words only. */
function placeOf(name: string, text: string): number {
  const place = simplifiedText(text.toLowerCase()).indexOf(simplifiedText(name.toLowerCase()))
  const isWithin = /^[a-z\d]/i.test(name) && /[a-z\d]$/i.test(text.slice(0, Math.max(0, place)))
  const goesOn = /[a-z\d]$/i.test(name) && /^[a-z\d]/i.test(text.slice(place + name.length))
  return place < 0 || isWithin || goesOn ? -1 : place
}

type NamedGroup = NonNullable<ReturnType<typeof groupNamedIn>> & { way?: 'add' | 'remove' }

/** "Put it in Drinks and Dividends" is about both, and "move it from Tech to Drinks" takes it out of the first one. */
export function groupsBeside(
  named: NamedGroup,
  text: string,
  reading: Pick<Reading, 'docs' | 'markets'>,
): NamedGroup[] {
  const other = groupNamedIn(named.rest, reading)
  if (!other) return [named]
  const placeIn = ({ written }: NamedGroup) => text.indexOf(written)
  const [first, second] = placeIn(named) < placeIn(other) ? [named, other] : [other, named]
  const joint = BETWEEN.exec(text.slice(placeIn(first) + first.written.length, placeIn(second)))
  if (!joint) return [named]
  const [left, entered]: Partial<NamedGroup>[] = joint[1] ? [{ way: 'remove' }, { way: 'add' }] : []
  return [{ ...first, ...left }, ...groupsBeside({ ...second, rest: other.rest, ...entered }, text, reading)]
}
