// The words of a text that say something, with what stands between them.
import { has, isThing, type Role, type Word } from './Word.ts'

export const GAPS = { none: 0, blank: 1, and: 2, comma: 3, link: 4, end: 5 } as const
export type Gap = (typeof GAPS)[keyof typeof GAPS]

export interface Said extends Word {
  /** What stands between the word and the one before it. */
  gap: Gap
  /** Behind "no, sorry" or 不对. */
  isCorrection?: boolean
}

const GAP_OF: Partial<Record<Role, Gap>> = { and: GAPS.and, stop: GAPS.comma, link: GAPS.link }
/** They need no blanks, so that one may stand between two requests. */
const EASTERN = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u

export function saidIn(words: readonly Word[], text: string): Said[] {
  const blank = EASTERN.test(text) ? GAPS.blank : GAPS.none
  const gapOf = ({ role, value }: Word) => {
    return role === 'space' ? blank : role === 'stop' && value === 'end' ? GAPS.end : GAP_OF[role]
  }
  const said: Said[] = []
  let [gap, isCorrection, isTakenBack]: [Gap, boolean, boolean] = [GAPS.none, false, false]
  const plain = withoutFillers(withoutCourtesy(withExceptions(withRefusals(words))))
  for (const word of withoutPlaces(withNames(withGroupNames(withNewNames(plain))))) {
    // In Korean, a blank behind a verb may end a request: 나누고 왼쪽은
    const isBehindVerb = word.role === 'space' && said.at(-1)?.side === 'behind'
    const next = isBehindVerb ? GAPS.blank : gapOf(word)
    const isFirst = said.length === 0 || gap >= GAPS.comma
    // 最后切到周线 ends a list of requests, and "no, 50" begins with a correction.
    const isLink = isFirst && word.others?.some(({ role }) => role === 'link')
    if (next !== undefined) {
      gap = Math.max(gap, next) as Gap
      // "No, 50", "Delete them. No, pause them"
      const last = said.at(-1)
      // "Not the MACD, the RSI"
      const not = said.at(-2)
      const isNotIt = not?.value === 'is' && (said.length === 2 || not.gap >= GAPS.comma) && isThing(last!)
      if (next >= GAPS.comma && isNotIt) {
        said.length -= 2
        ;[gap, isCorrection] = [GAPS.link, true]
      }
      const isLastAlone = last?.role === 'not' && (said.length === 1 || last.gap >= GAPS.comma)
      if (next >= GAPS.comma && isLastAlone) {
        said.pop()
        ;[gap, isCorrection] = [GAPS.link, true]
      }
    } else if (isLink) gap = GAPS.link
    else if (word.role === 'oops') [gap, isCorrection, isTakenBack] = [GAPS.link, true, word.value === '.']
    else if (word.others || !SILENT.has(word.role)) {
      said.push({ ...word, gap, isCorrection })
      ;[gap, isCorrection] = [GAPS.none, false]
    }
  }
  // "Add the RSI, never mind", but not "delete it, the line I mean"
  if (isCorrection && isTakenBack)
    said.push({ role: 'oops', value: '', start: text.length, end: text.length, gap, isCorrection })
  return said
}

const SILENT = new Set<Role>(['drop', 'ending', 'also'])

/**
 * Where a goal stands before its "to", this one stands before a verb or ends the request: 週足に変えて, 赤に. Elsewhere it only
 * says where something is to be, as in 1900に線を引いて.
 */
function withoutPlaces(words: readonly Word[]): readonly Word[] {
  const isDone = (at: number) => endsRequest(words, at)
  const isPlace = ({ role, value }: Word, at: number) => {
    if (role !== 'to' || value !== 'behind') return false
    const next = words.slice(at + 1).find((word) => word.role !== 'space' && !SILENT.has(word.role))
    return next !== undefined && next.role !== 'verb' && !(next.role in GAP_OF) && !isDone(at)
  }
  return words
    .flatMap((word, at) =>
      isPlace(word, at) ? [] : isDone(at) ? [word, { ...word, role: 'link' as const, value: '' }] : word,
    )
    .map(asGoal)
}

const AT_PRICES = new Set<Role>(['drawing', 'drawings', 'levels', 'alerts', 'look', 'some', 'purpose', 'all'])

/** In RSIは21にKDJを消して, something else is said behind the number, and no line or alert is to be there. */
function endsRequest(words: readonly Word[], at: number): boolean {
  const { role, value } = words[at]!
  const next = words.slice(at + 1).find((word) => word.role !== 'space' && !SILENT.has(word.role))
  const isNumber = words.slice(0, at).findLast((word) => word.role !== 'space')?.role === 'number'
  return (
    role === 'to' && value === 'behind' && isNumber && next !== undefined && isThing(next) && !AT_PRICES.has(next.role)
  )
}

/** The で of 50で tells what something is to be, and that of 50で知らせて when. */
function asGoal(word: Word, at: number, words: readonly Word[]): Word {
  const goal = word.role === 'relation' && word.others?.find(({ role }) => role === 'to')
  return goal && words.slice(at + 1).every(({ role }) => SILENT.has(role) || role === 'stop') ? goal : word
}

/** 格線也順便關掉: such a word between a thing and the last verb parts nothing. */
function withoutFillers(words: readonly Word[]): readonly Word[] {
  return words.filter((word, at) => {
    const [next, after] = words.slice(at + 1).filter(({ role }) => role !== 'space' && !SILENT.has(role))
    const isFiller = word.role === 'link' && word.others?.some(({ role }) => role === 'drop')
    return !(isFiller && at > 0 && next?.role === 'verb' && (!after || after.role in GAP_OF))
  })
}

/** "Can you …?" asks for it, and "…?" alone doubts. */
function withoutCourtesy(words: readonly Word[]): readonly Word[] {
  const isCourtesy = ({ role, value }: Word) => role === 'can' || (role === 'ask' && value === '?')
  return has(words, 'can') ? words.filter((word) => !isCourtesy(word)) : words
}

/** "Rather than delete it" forbids it. */
function withRefusals(given: readonly Word[]): readonly Word[] {
  const words = withoutInstead(given)
  const isRefused = (at: number) => {
    const before = words.slice(0, at).findLast(({ role }) => role !== 'space' && role !== 'drop')
    return before?.role === 'instead' && before.value === 'behind'
  }
  const refused = words.map((word, at) => {
    return word.role === 'verb' && isRefused(at) ? { ...word, role: 'forbid' as const } : word
  })
  return has(refused, 'forbid')
    ? refused.filter(({ role }, at) => role !== 'instead' || !isRefusedNext(refused, at))
    : words
}

/** In 끄고 대신 CCI 켜줘 and 消して、代わりに, such a word says nothing. */
function withoutInstead(words: readonly Word[]): readonly Word[] {
  const isSaid = ({ role }: Word) => role !== 'space' && role !== 'ending'
  return words.filter((word, at) => {
    const isBehindVerb = words.slice(0, at).findLast(isSaid)?.role === 'verb'
    return word.role !== 'instead' || word.value === 'behind' || !(isBehindVerb || word.value === 'alone')
  })
}

function isRefusedNext(words: readonly Word[], at: number): boolean {
  return words.slice(at + 1).find(({ role }) => role !== 'space' && role !== 'drop')?.role === 'forbid'
}

/** 비트코인 빼고 알림 다 꺼줘 and 알림 다 꺼줘, 비트코인 빼고 spare it, and MACD 빼고 takes it away. */
function withExceptions(words: readonly Word[]): readonly Word[] {
  return words.map((word, at) => {
    if (word.role !== 'verb' || word.value !== 'without') return word
    const end = words.findIndex(({ role }, place) => place > at && (role === 'stop' || role === 'verb'))
    const isLast = !has(words.slice(at + 1), 'verb') && has(words.slice(0, at), 'verb')
    const isException = has(words.slice(isLast ? 0 : at, end < 0 ? undefined : end), 'all')
    return isException ? { ...word, role: 'except', value: 'before' } : { ...word, value: 'remove' }
  })
}

/** All behind "called" is a name, up to the next pause, and so is what stands before という. */
function withNames(words: readonly Word[]): readonly Word[] {
  const at = words.findIndex(({ role }) => role === 'called' || role === 'calledBefore')
  if (at < 0) return words
  const [before, behind] = [words.slice(0, at), words.slice(at + 1)]
  if (words[at]!.role === 'calledBefore') {
    // Behind another word it doesn't know, a blank belongs to the name: 철강과 석탄이라는
    const isBorder = ({ role }: Word, place: number) =>
      role === 'stop' || role === 'object' || (role === 'space' && before[place - 1]?.role !== 'unknown')
    const start = before.findLastIndex(isBorder) + 1
    return [...before.slice(0, start), ...nameOf(before.slice(start)), ...withNames(behind)]
  }
  // 叫「短线」的分组, 叫短线的分组
  const isQuoted = behind.find(({ role }) => role !== 'space')?.role === 'name'
  const isVerbNext = (place: number) => behind.slice(place + 1).find(({ role }) => role !== 'space')?.role === 'verb'
  // "A line at 1900 called Stop and one at 2100 called Target"
  const isOtherNext = (place: number) => has(behind.slice(place), 'called')
  const isListNext = (place: number) =>
    behind.slice(place + 1).find(({ role }) => role !== 'space')?.role === 'watchlist'
  const isGroupNext = (place: number) => GROUPS.has(behind[place + 1]?.role ?? 'space')
  const found = behind.findIndex(({ role, value }, place) => {
    // "Called Swing with SOL in it"
    const isWith =
      behind[place]!.others?.some((other) => other.value === 'with') && has(behind.slice(place), 'instrument')
    return (
      role === 'stop' ||
      value === 'object' ||
      isWith ||
      (role === 'and' && (isVerbNext(place) || isOtherNext(place))) ||
      (role === 'to' && isListNext(place)) ||
      (role === 'drop' && isGroupNext(place))
    )
  })
  const end = isQuoted ? behind.findIndex(({ role }) => role === 'name') + 1 : found < 0 ? behind.length : found
  return [...before, ...nameOf(behind.slice(0, end)), ...withNames(behind.slice(end))]
}

/** The 银行 of 银行组, "Banks" in "the Banks group", and what a new group is called in 新建分组 短线. */
function withGroupNames(words: readonly Word[]): readonly Word[] {
  const at = words.findIndex(({ role, value }) => role === 'group' && ANY_GROUP.has(value))
  if (at < 0) return words
  const isCreated =
    words[at]!.value === 'new' ||
    words.slice(0, at).some((word) => has([word, ...(word.others ?? [])], 'verb', 'create'))
  // 加密货币 begins with a verb.
  const pause = words.findIndex(({ role }, place) => place > at + (role === 'verb' ? 1 : 0) && PAUSES.has(role))
  const behind = words.slice(at + 1, pause < 0 ? undefined : pause)
  if (isCreated && has(behind, 'unknown') && !has(behind, 'called'))
    return [...words.slice(0, at + 1), ...nameOf(behind), ...(pause < 0 ? [] : words.slice(pause))]
  // In "AMD in the semis group", small words part the names.
  const isBorder = ({ role, end, start }: Word, place: number) => {
    return BORDERS.has(role) || (role === 'drop' && words[place + 1]?.role === 'space' && end > start + 1)
  }
  const border = words.findLastIndex((word, place) => place < at && isBorder(word, place))
  const first = words.findIndex(({ role }, place) => place > border && role !== 'drop' && role !== 'space')
  const named = words.slice(first, words[at - 1]?.value === 'of' ? at - 1 : at)
  const isName = first >= 0 && first < at && (has(named, 'unknown') || (has(named, 'group') && has(named, 'drop')))
  return isName ? [...words.slice(0, first), ...nameOf(named), ...words.slice(at)] : words
}

/** Not one of the user's. */
export const ANY_GROUP = new Set(['.', 'new', 'in'])

const PAUSES = new Set<Role>(['stop', 'link', 'and', 'verb'])
const BORDERS = new Set<Role>([
  ...PAUSES,
  'to',
  'object',
  'some',
  'it',
  'all',
  'instrument',
  'watchlist',
  'called',
  'calledBefore',
  'into',
  'particle',
  'not',
  'forbid',
  'word',
])

/** "Rename Tech to Chips", 把科技组改名为芯片, グループの名前をチップに変えて: what the new name is. */
function withNewNames(words: readonly Word[]): readonly Word[] {
  const isRenamed =
    has(words, 'verb', 'rename') || (has(words, 'word', 'name') && has(words, 'group') && has(words, 'verb', 'change'))
  const verb = words.findIndex(({ role, value }) => role === 'verb' && RENAMING.has(value))
  if (verb < 0 || !(isRenamed || words[verb]!.value === 'renameTo')) return words
  const isBehind = words[verb]!.side === 'behind'
  const to = words.findLastIndex(({ role }, at) => role === 'to' && (isBehind ? at < verb : at > verb))
  const object = words.findLastIndex(({ role }, at) => role === 'object' && at < to)
  const renamed = words.map((word, at) => (at === verb ? { ...word, value: 'rename' } : word))
  if (isBehind) {
    if (to < 0 || object < 0) return renamed
    return [...renamed.slice(0, object + 1), ...nameOf(renamed.slice(object + 1, to)), ...renamed.slice(to)]
  }
  if (to < 0 && words[verb]!.side === 'before') return renamed
  const start = Math.max(to, verb) + 1
  const pause = renamed.findIndex(
    ({ role }, at) => at >= start && (role === 'stop' || role === 'and' || role === 'link'),
  )
  const end = pause < 0 ? renamed.length : pause
  return [...renamed.slice(0, start), ...nameOf(renamed.slice(start, end)), ...renamed.slice(end)]
}

const RENAMING = new Set(['rename', 'renameTo', 'change'])

const GROUPS = new Set<Role>(['group', 'watchlist', 'panel'])

const AROUND_NAMES = new Set<Role>(['space', 'to', 'object', 'ending'])

function nameOf(words: readonly Word[]): Word[] {
  const isPart = ({ role, value }: Word) => !AROUND_NAMES.has(role) && value !== 'polite' && value !== 'want'
  const [first, last] = [words.find(isPart), words.findLast(isPart)]
  return first && last ? [{ role: 'name', value: '', start: first.start, end: last.end }] : []
}
