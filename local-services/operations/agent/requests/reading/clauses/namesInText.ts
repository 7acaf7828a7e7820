// Finds the names that a text gives to groups, lines and alerts. Their words can be any: 叫「短线」的分组, "the Banks group".
import { PARTING } from './smallWords.ts'
import { has, type Role, type Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

/** Values of `group` that aren't one of the user's. */
export const ANY_GROUP = new Set(['.', 'new', 'in'])

export function withNames(words: readonly Word[]): readonly Word[] {
  return withCalled(withGroupNames(withNewNames(words)))
}

const GROUPS = new Set<Role>(['group', 'watchlist', 'panel'])

/** All behind "called" is a name, up to the next pause, and so is what stands before という. */
function withCalled(words: readonly Word[]): readonly Word[] {
  const at = words.findIndex(({ role }, place) => {
    return role === 'called' || role === 'calledBefore' || isLabelling(words, place)
  })
  if (at < 0) return words
  const [before, behind] = [words.slice(0, at), words.slice(at + 1)]
  if (words[at]!.role !== 'calledBefore') {
    const end = endOfName(behind)
    return [...before, ...nameOf(behind.slice(0, end)), ...withCalled(behind.slice(end))]
  }
  // Behind another word of it, a blank belongs to the name: 철강과 석탄이라는
  const isOfName = (place: number): boolean => {
    const role = before[place]?.role
    return role === 'unknown' || (role === 'and' && isOfName(place - 1))
  }
  const isBorder = ({ role }: Word, place: number) =>
    role === 'stop' || role === 'object' || (role === 'space' && !isOfName(place - 1))
  const start = before.findLastIndex(isBorder) + 1
  return [...before.slice(0, start), ...nameOf(before.slice(start)), ...withCalled(behind)]
}

/** 标上 draws what it names. Behind a line that is to be drawn, it tells what that one is called: 在1900画条线，标上压力. */
function isLabelling(words: readonly Word[], at: number): boolean {
  const before = words.slice(0, at).filter(({ role }) => role !== 'space' && role !== 'drop')
  const isBehindLine = has(before, 'drawing') && has(before, 'number') && PARTING.has(before.at(-1)!.role)
  return isBehindLine && words[at]!.others?.some(({ role }) => role === 'called') === true
}

/** Where a name ends that begins the words. */
function endOfName(words: readonly Word[]): number {
  // 叫「短线」的分组
  const isQuoted = nextTo(words, 0)?.role === 'name'
  if (isQuoted) return words.findIndex(({ role }) => role === 'name') + 1
  const end = words.findIndex(({ role, value, others }, at) => {
    const next = nextTo(words, at + 1)?.role
    // "Called Swing with SOL in it"
    const isWith = others?.some((other) => other.value === 'with') && has(words.slice(at), 'instrument')
    // "A line at 1900 called Stop and one at 2100 called Target", but "Target and stop" is one name.
    const isOther = role === 'and' && (asksAt(words, at + 1) || has(words.slice(at), 'called'))
    // "Called Coal in my watchlist"
    const isGoal = (role === 'to' || role === 'drop') && next === 'watchlist'
    // "Called Coins for them"
    const isFor = role === 'to' && next === 'it'
    // 叫短线的分组
    const isGroupNext = role === 'drop' && GROUPS.has(words[at + 1]?.role ?? 'space')
    // 止盈、止损
    const isPause = role === 'stop' && value !== 'list'
    return isPause || value === 'object' || isWith || isOther || isGoal || isFor || isGroupNext
  })
  return end < 0 ? words.length : end
}

/** A verb that stands alone, and may be a noun, asks for nothing. */
function asksAt(words: readonly Word[], from: number): boolean {
  const [verb, next] = words.slice(from).filter(({ role }) => role !== 'space')
  return verb?.role === 'verb' && !(verb.others && (!next || next.role === 'stop'))
}

function nextTo(words: readonly Word[], from: number): Word | undefined {
  return words.slice(from).find(({ role }) => role !== 'space')
}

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

/** The 银行 of 银行组, "Banks" in "the Banks group", and what a new group is called in 新建分组 短线. */
function withGroupNames(words: readonly Word[]): readonly Word[] {
  const at = words.findIndex(({ role, value }) => role === 'group' && ANY_GROUP.has(value))
  if (at < 0) return words
  const isCreated =
    words[at]!.value === 'new' ||
    words.slice(0, at).some((word) => has([word, ...(word.others ?? [])], 'verb', 'create'))
  // 加密货币 begins with a verb.
  const pause = words.findIndex(({ role }, place) => place > at + (role === 'verb' ? 1 : 0) && PAUSES.has(role))
  const end = pause < 0 ? words.length : pause
  const behind = words.slice(at + 1, end)
  // 群組最多可以建幾個 and 新增群組要錢嗎 ask about groups.
  if (isCreated && (has(behind, 'can') || has(behind, 'ask'))) return words
  if (isCreated && has(behind, 'unknown') && !has(behind, 'called'))
    return [...words.slice(0, at + 1), ...nameOf(behind), ...words.slice(end)]
  // In "AMD in the semis group", small words part the names.
  const isBorder = ({ role, end: last, start }: Word, place: number) =>
    BORDERS.has(role) || (role === 'drop' && words[place + 1]?.role === 'space' && last > start + 1)
  const border = words.findLastIndex((word, place) => place < at && isBorder(word, place))
  const first = words.findIndex(({ role }, place) => place > border && role !== 'drop' && role !== 'space')
  const named = words.slice(first, words[at - 1]?.value === 'of' ? at - 1 : at)
  const isName = first >= 0 && first < at && (has(named, 'unknown') || (has(named, 'group') && has(named, 'drop')))
  return isName ? [...words.slice(0, first), ...nameOf(named), ...words.slice(at)] : words
}

const RENAMING = new Set(['rename', 'renameTo', 'change'])

/** "Rename Tech to Chips", 把科技组改名为芯片, グループの名前をチップに変えて: what the new name is. */
function withNewNames(words: readonly Word[]): readonly Word[] {
  const at = words.findIndex(({ role, value }) => role === 'verb' && RENAMING.has(value))
  const verb = words[at]
  const isRenamed =
    has(words, 'verb', 'rename') || (has(words, 'word', 'name') && has(words, 'group') && has(words, 'verb', 'change'))
  if (!verb || !(isRenamed || verb.value === 'renameTo')) return words
  const renamed = words.map((word) => (word === verb ? { ...word, value: 'rename' } : word))
  const [start, end] = verb.side === 'behind' ? newNameBefore(words, at) : newNameBehind(words, at)
  return [...renamed.slice(0, start), ...nameOf(renamed.slice(start, end)), ...renamed.slice(end)]
}

function newNameBefore(words: readonly Word[], verb: number): [start: number, end: number] {
  const to = words.findLastIndex(({ role }, at) => role === 'to' && at < verb)
  const object = words.findLastIndex(({ role }, at) => role === 'object' && at < to)
  return to < 0 || object < 0 ? [0, 0] : [object + 1, to]
}

function newNameBehind(words: readonly Word[], verb: number): [start: number, end: number] {
  const to = words.findLastIndex(({ role }, at) => role === 'to' && at > verb)
  if (to < 0 && words[verb]!.side === 'before') return [0, 0]
  const start = Math.max(to, verb) + 1
  const end = words.findIndex(({ role }, at) => at >= start && role !== 'verb' && PAUSES.has(role))
  return [start, end < 0 ? words.length : end]
}

const AROUND_NAMES = new Set<Role>(['space', 'to', 'object', 'ending'])

function nameOf(words: readonly Word[]): Word[] {
  const isPart = ({ role, value }: Word) => !AROUND_NAMES.has(role) && value !== 'polite' && value !== 'want'
  const [first, last] = [words.find(isPart), words.findLast(isPart)]
  return first && last ? [{ role: 'name', value: '', start: first.start, end: last.end }] : []
}
