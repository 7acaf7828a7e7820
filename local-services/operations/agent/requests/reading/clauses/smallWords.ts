// Tells what small words mean by what stands around them: 빼고 takes a thing away, or spares it.
import { TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import {
  has,
  isThing,
  isVerb,
  type Role,
  type Word,
} from '#local-services/operations/agent/requests/reading/words/Word.ts'

/** They say nothing that the words around them don't. */
export const SILENT = new Set<Role>(['drop', 'ending', 'also'])
/** They part requests. */
export const PARTING = new Set<Role>(['and', 'stop', 'link'])

export function withSmallWords(words: readonly Word[]): readonly Word[] {
  const steps = [
    withUnsaid,
    withRows,
    withCounts,
    withExceptions,
    withRefusals,
    withoutInstead,
    withoutCourtesy,
    withQuestions,
    withoutFillers,
  ]
  return steps.reduce((before, step) => step(before), words)
}

const isSaid = ({ role }: Word) => role !== 'space' && !SILENT.has(role)
const isBlank = ({ role }: Word) => role === 'space' || role === 'drop'

/** 上面 alone says little, and 下面 is the lower pane. Beside one another they are charts: 上面日线，下面周线. */
function withRows(words: readonly Word[]): readonly Word[] {
  const contents = words.filter(({ role }) => role === 'timeframe' || role === 'instrument')
  const isRows = contents.length > 1 && has(words, 'drop', 'top') && has(words, 'pane', 'below')
  return words.map((word, at) => {
    const isTop = word.role === 'drop' && word.value === 'top'
    // 上面那条: which of several lines is higher, nobody looks up.
    if (isTop && words[at + 1]?.role === 'it') return { ...word, role: 'strange' }
    const isRow = isRows && (isTop || word.role === 'pane')
    return isRow ? { ...word, role: 'place', value: isTop ? 'top' : 'bottom', others: undefined } : word
  })
}

const OF_SEVERAL = new Set<Role>(['indicator', 'drawing', 'drawings', 'alerts'])

/** "Remove an average", "both averages": so many of those that are there. */
function withCounts(words: readonly Word[]): readonly Word[] {
  const isTaken = (at: number) => TAKING_AWAY.has(words.slice(0, at).findLast(({ role }) => role === 'verb')?.value)
  return words.map((word, at) => {
    const next = words.slice(at + 1).find(({ role }) => role !== 'space')
    if (!next || !OF_SEVERAL.has(next.role)) return word
    if (word.role === 'drop' && word.value === 'one' && isTaken(at)) return { ...word, role: 'one' }
    // "Both" alone are the charts.
    return word.others?.find(({ role }) => role === 'both') ?? word
  })
}

const ALL = new Set<Role>(['all', 'indicators', 'drawings', 'alerts'])

/** 비트코인 빼고 알림 다 꺼줘 and 알림 다 꺼줘, 비트코인 빼고 spare it, and MACD 빼고 takes it away. */
function withExceptions(words: readonly Word[]): readonly Word[] {
  return words.map((word, at) => {
    // "Remove all indicators but the RSI"
    const isAllBut =
      word.role === 'link' && word.value === 'but' && words.slice(0, at).some(({ role }) => ALL.has(role))
    const next = words.slice(at + 1).find(({ role }) => role !== 'space' && role !== 'drop')
    if (isAllBut && next && isThing(next) && !words.slice(at).some(isVerb))
      return { ...word, role: 'except', value: 'after' }
    // MACD 말고 나머지
    if (word.role === 'instead' && word.value === 'before' && next?.role === 'rest') return { ...word, role: 'except' }
    if (word.role !== 'verb' || word.value !== 'without') return word
    const end = words.findIndex(({ role }, place) => place > at && (role === 'stop' || role === 'verb'))
    const isLast = !has(words.slice(at + 1), 'verb') && has(words.slice(0, at), 'verb')
    const isException = next?.role === 'rest' || has(words.slice(isLast ? 0 : at, end < 0 ? undefined : end), 'all')
    return isException ? { ...word, role: 'except', value: 'before' } : { ...word, value: 'remove' }
  })
}

/** In 끄고 대신 CCI 켜줘 and 消して、代わりに, such a word says nothing. */
function withoutInstead(words: readonly Word[]): readonly Word[] {
  return words.filter((word, at) => {
    const before = words.slice(0, at).findLast(({ role }) => role !== 'space' && role !== 'ending')
    return word.role !== 'instead' || word.value === 'behind' || !(before?.role === 'verb' || word.value === 'alone')
  })
}

/** "Rather than delete it" forbids it. */
function withRefusals(words: readonly Word[]): readonly Word[] {
  const isRefused = (at: number) => {
    const before = words.slice(0, at).findLast((word) => !isBlank(word))
    const behind = words.slice(at + 1).find(({ role }) => role !== 'space')
    // 삭제 말고, 削除じゃなく
    const isDenied = behind?.role === 'instead' && behind.value === 'before'
    return isDenied || (before?.role === 'instead' && before.value === 'behind')
  }
  const refused = words.map((word, at) =>
    word.role === 'verb' && isRefused(at) ? { ...word, role: 'forbid' as const } : word,
  )
  const isBeside = (at: number) => {
    const [before, behind] = [refused.slice(0, at), refused.slice(at + 1)]
    return has(
      [before.findLast((word) => !isBlank(word)), behind.find((word) => !isBlank(word))].flatMap((word) => word ?? []),
      'forbid',
    )
  }
  return refused.filter(({ role }, at) => role !== 'instead' || !isBeside(at))
}

/** "Can you …?" asks for it, and "…?" alone doubts. */
function withoutCourtesy(words: readonly Word[]): readonly Word[] {
  const isCourtesy = ({ role, value }: Word) => role === 'can' || (role === 'ask' && value === '?')
  return has(words, 'can') ? words.filter((word) => !isCourtesy(word)) : words
}

/** 红的那条是20日线吧 wants no color, and in 1900割れか2300超えで通知して, か asks nothing. */
function withQuestions(words: readonly Word[]): readonly Word[] {
  return words.map((word, at) => {
    const isTelling = word.role === 'drop' && word.value === 'is' && words[at - 1]?.role === 'it'
    if (isTelling && !words.some(isVerb)) return { ...word, role: 'ask', value: '.' }
    const isBetween = words[at - 1]?.role === 'relation' && words[at + 1]?.role === 'number'
    return word.role === 'ask' && word.value === '?' && isBetween ? { ...word, role: 'or' } : word
  })
}

/** 移出科技组 and 从科技组删掉 take something out of that group, and don't delete it. */
function withUnsaid(given: readonly Word[]): readonly Word[] {
  const words = given.flatMap((word) =>
    word.role === 'verb' && word.value === 'out'
      ? [
          { ...word, value: 'remove' },
          { ...word, role: 'particle' as const },
        ]
      : word,
  )
  const isOut = (word: Word, at: number) => {
    // Japanese and Korean say it behind the group.
    const place =
      word.role === 'object'
        ? words.slice(0, at).findLast(isSaid)
        : words.slice(at + 1).find((next) => isSaid(next) && next.role !== 'unknown')
    return (word.value === 'from' || word.value === 'out') && place?.role === 'group'
  }
  const [out] = words.filter(isOut)
  if (!out || has(words, 'instrument')) return words
  const listed = { ...out, role: 'it' as const, value: 'listed' }
  const isSaidIt = has(words, 'it')
  return words.map((word) =>
    word.role === 'it' || (word === out && !isSaidIt) ? { ...listed, start: word.start, end: word.end } : word,
  )
}

/** 格線也順便關掉: such a word between a thing and the last verb parts nothing. */
function withoutFillers(words: readonly Word[]): readonly Word[] {
  return words.filter((word, at) => {
    const [next, after] = words.slice(at + 1).filter(isSaid)
    const isFiller = word.role === 'link' && word.others?.some(({ role }) => role === 'drop')
    return !(isFiller && at > 0 && next?.role === 'verb' && (!after || PARTING.has(after.role)))
  })
}

const AT_PRICES = new Set<Role>(['drawing', 'drawings', 'levels', 'alerts', 'look', 'some', 'purpose', 'all'])

/**
 * Where a goal stands before its "to", this one stands before a verb or ends the request: 週足に変えて, 赤に. Elsewhere it only
 * says where something is to be, as in 1900に線を引いて.
 */
export function withGoals(words: readonly Word[]): readonly Word[] {
  return words
    .flatMap((word, at): Word[] => {
      if (word.role !== 'to' || word.value !== 'behind') return [word]
      const next = words.slice(at + 1).find(isSaid)
      const isOfNumber = words.slice(0, at).findLast(({ role }) => role !== 'space')?.role === 'number'
      // In RSIは21にKDJを消して, something else is said behind the number, and no line or alert is to be there.
      if (isOfNumber && next && isThing(next) && !AT_PRICES.has(next.role))
        return [word, { ...word, role: 'link', value: '' }]
      return !next || next.role === 'verb' || PARTING.has(next.role) ? [word] : []
    })
    .map(asGoal)
}

/** The で of 50で tells what something is to be, and that of 50で知らせて when. */
function asGoal(word: Word, at: number, words: readonly Word[]): Word {
  const goal = word.role === 'relation' && word.others?.find(({ role }) => role === 'to')
  return goal && words.slice(at + 1).every(({ role }) => SILENT.has(role) || role === 'stop') ? goal : word
}
