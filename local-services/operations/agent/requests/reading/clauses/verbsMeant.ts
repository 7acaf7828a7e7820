// Which of a clause's verbs say what is to be done. "Make it invisible" has two, and only the second does.
import { GAPS, type Said } from './saidIn.ts'
import { TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import { has, isVerb } from '#local-services/operations/agent/requests/reading/words/Word.ts'

/** A clause that asks for one thing has one. */
export function verbsMeant(words: readonly Said[]): readonly Said[] {
  return withoutCancelled(withoutWeak(withoutNeedless(words.filter(isVerb), words), words))
}

const WITH_PARTICLES = new Set(['set', 'change', 'see', 'add', 'show', 'want'])
/** "Bring it back" is "bring it", and "the RSI back" needs no other verb. */
const VERB_OF: Record<string, string> = { back: 'show', out: 'remove' }

/** "Turn the grid on" ends in its verb; in "the alerts on AAPL" the same word is none. "Off" always means it. */
export function withParticle(words: readonly Said[]): readonly Said[] {
  const isLast = (at: number) => words.slice(at + 1).every(({ role }) => role === 'it')
  const particle = words.find(
    ({ role, value }, at) => role === 'particle' && (value === 'off' || value === 'out' || isLast(at)),
  )
  const verbs = words.filter((word) => isVerb(word) && word.role !== 'particle')
  const isBack = particle?.value === 'back'
  const areAlerts = has(words, 'alerts')
  const isOther = verbs.some(({ value }) => !WITH_PARTICLES.has(value)) || (isBack && !areAlerts && verbs.length > 0)
  if (!particle || isOther) return words.filter(({ role }) => role !== 'particle')
  // "Bring the alerts back"
  const value = isBack && areAlerts ? 'resume' : (VERB_OF[particle.value] ?? particle.value)
  return words.flatMap((word) => {
    if (word === particle) return { ...word, role: 'verb' as const, value, side: 'either' as const }
    return isVerb(word) ? [] : word
  })
}

/** RSIは不要 removes it, and 停止は不要 forbids the verb before. */
function withoutNeedless(verbs: readonly Said[], words: readonly Said[]): readonly Said[] {
  const needless = verbs.findIndex(({ value }) => value === 'needless')
  const [before, last] = [verbs[needless - 1], verbs[needless]]
  if (!before || !last) return verbs
  const between = words.filter(({ role, start }) => start > before.start && start <= last.start && role !== 'all')
  // 提醒不要了 is about the alert.
  const isNoun = between.length === 1 && (before.side === 'either' || before.value === 'alert')
  if (isNoun || between.some(({ gap }) => gap >= GAPS.blank)) return verbs
  return verbs.flatMap((verb) => (verb === last ? [] : verb === before ? { ...verb, role: 'forbid' as const } : verb))
}

/** They add nothing to another verb: "make it invisible", 加上看看. */
const WEAK = ['want', 'see', 'set', 'show']

function withoutWeak(verbs: readonly Said[], words: readonly Said[]): readonly Said[] {
  const stands = (verb: Said) => {
    // 别用折线了，换K线 has two verbs, and 删掉MACD再弄个 begins another request.
    const isRefused = words[words.indexOf(verb) - 1]?.role === 'not'
    return isRefused || (verb !== verbs[0] && verb.gap === GAPS.and)
  }
  return WEAK.reduce((left, weak) => {
    // "Hidden ones shown" asks for the opposite of "hide".
    const isStrong = ({ value }: Said) =>
      value !== weak && value !== 'keep' && !(weak === 'show' && TAKING_AWAY.has(value))
    return left.some(isStrong) ? left.filter((verb) => verb.value !== weak || stands(verb)) : left
  }, verbs)
}

const OPPOSITES: Record<string, string> = { pause: 'resume', mute: 'resume', hide: 'show' }

/** Each verb once. To cancel a pause is to resume: 取消静音. */
function withoutCancelled(verbs: readonly Said[]): readonly Said[] {
  const distinct = verbs.filter(({ role, value }, at) => {
    return verbs.findIndex((other) => other.role === role && other.value === value) === at
  })
  // 继续播放 says it twice.
  if (has(distinct, 'verb', 'resume') && has(distinct, 'verb', 'play')) return distinct.slice(1)
  const cancelled = distinct.find(({ value }) => value in OPPOSITES)
  return cancelled && has(distinct, 'verb', 'cancel')
    ? [{ ...cancelled, value: OPPOSITES[cancelled.value]! }]
    : distinct
}
