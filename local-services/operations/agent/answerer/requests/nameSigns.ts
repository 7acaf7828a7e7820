// Names that the user has given or gives: of groups, in quotation marks, behind "called". Nothing else may read their words.
import { FIRST_SIGN, nameAtStartOf, newNameIn, QUOTED } from '#local-services/operations/agent/answerer/newNameIn.ts'
import { holdsAny } from '#local-services/operations/agent/answerer/words.ts'
import type { Reading } from '#local-services/operations/agent/tools/AgentTool.ts'
import {
  asPattern,
  BESIDE,
  groupListsIn,
  readWatchlistGroups,
} from '#local-services/operations/agent/tools/member/watchlistGroups.ts'
import { takeLabels } from './drawingsInRequest.ts'
import { ownWordsOf } from './requestIn.ts'
import { MARK } from './verbs.ts'

const SIGNS = /([\ua000-\ua48c])\1*/g
const BLANK_BEFORE = String.raw`(?:(?<=[把将从到进给为叫成])\s+)?`
const BLANK_BEHIND = String.raw`(?:\s+(?=[分群]?组|里))?`

/** Of lines that are to be drawn: "Draw a line at 1900, | call it Stop". */
function labelsIn(text: string): string[] {
  const { phrases, rest } = takeLabels(text)
  return holdsAny(rest, MARK) ? phrases : []
}

/** Of a group that may not exist: "Add AAPL to my Oil and gas group" */
const OF_GROUP =
  /\b(?:my|the|in|into|to|from|of) ((?:(?!(?:my|the|in|into|to|from|of|group) )[^,.])+? and [^,.]+?) group\b/gi

/** Puts signs in the place of such names, which count as words but mean nothing. `withNames` puts the names back. */
export function withNameSigns(written: string, { docs }: Pick<Reading, 'docs'>) {
  const quoted = ownWordsOf(written) === written ? [] : [...written.matchAll(QUOTED)].map(([, name]) => name!)
  const groups = readWatchlistGroups(docs).flatMap(({ name }) => (name.trim() ? name : []))
  const ofGroups = [...written.matchAll(OF_GROUP)]
    .map(([, name]) => name!)
    .filter((name) => nameAtStartOf(name) === name)
  const names = [
    ...labelsIn(written),
    ...groupListsIn(written, groups),
    ...quoted,
    newNameIn(written) ?? '',
    ...ofGroups,
    ...groups,
  ].filter(Boolean)
  const found: string[] = []
  let text = written
  for (const name of names) {
    const spelt = asPattern(name)
    const isClear = !groups.includes(name) || /\S\s+\S/.test(name)
    const own = quoted.includes(name)
      ? `(?<=["“「『«])${spelt}`
      : isClear
        ? spelt
        : `${spelt}${BESIDE}|(?<=[«'‘@])${spelt}(?![a-z])`
    // "把 Tech 分组改名为 芯片": such a blank is part of the name, since nothing else begins there.
    const { index: place = -1, 0: part = '' } = RegExp(`${BLANK_BEFORE}(?:${own})${BLANK_BEHIND}`, 'i').exec(text) ?? {}
    if (place < 0) continue
    const sign = String.fromCharCode(FIRST_SIGN + found.length)
    found.push(written.slice(place, place + part.length))
    text = text.slice(0, place) + sign.repeat(part.length) + text.slice(place + part.length)
  }
  const nameOf = (_: string, sign: string) => found[sign.charCodeAt(0) - FIRST_SIGN] ?? ''
  return { text, withNames: (part: string) => part.replaceAll(SIGNS, nameOf) }
}
