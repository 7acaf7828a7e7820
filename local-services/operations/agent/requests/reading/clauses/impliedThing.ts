// What a clause is about that names no thing: "alert me at 1900", "undo".
import type { Part } from './partsOf.ts'
import { TAKING_AWAY } from '#local-services/operations/agent/requests/reading/words/verbs.ts'
import { has, type ThingKind, type Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

type Implied = Pick<Word, 'value'> & { role: ThingKind }

/** By verbs that need no thing beside them. */
const IMPLIED: Partial<Record<string, Implied>> = {
  alert: { role: 'alerts', value: '.' },
  follow: { role: 'watchlist', value: '.' },
  guard: { role: 'watchlist', value: '.' },
  unfollow: { role: 'watchlist', value: '.' },
  undo: { role: 'undo', value: '.' },
  restore: { role: 'undo', value: '.' },
  redo: { role: 'undo', value: '.' },
  cancel: { role: 'undo', value: '.' },
  step: { role: 'replay', value: '.' },
  play: { role: 'replay', value: '.' },
  draw: { role: 'drawing', value: 'line' },
  pin: { role: 'position', value: 'first' },
}

export function impliedThing(words: readonly Part[], verb = ''): Implied | undefined {
  // "Add a 50-day one"
  if (has(words, 'length') && ['add', 'want', 'draw'].includes(verb)) return { role: 'indicator', value: 'MA' }
  // 清一下副图. "The one below" may be an alert or a line as well.
  if (has(words, 'pane') && !has(words, 'pane', 'below') && TAKING_AWAY.has(verb))
    return { role: 'indicators', value: '.' }
  // 把你画的都删了
  if (has(words, 'agents')) return { role: 'drawings', value: '.' }
  // "Remove everything"
  if (has(words, 'all', 'everything') && (verb === 'remove' || verb === 'clear'))
    return { role: 'chart', value: 'everything' }
  // "Add this stock", "put it in there"
  if ((verb === 'add' && has(words, 'it', 'shown')) || has(words, 'into')) return { role: 'watchlist', value: '.' }
  // "Where is the support?", "draw it", and "cancel the first one" are about what was spoken of.
  const isKnown =
    (verb === 'draw' && words.every(({ role }) => role === 'it')) ||
    has(words, 'some', 'first') ||
    has(words, 'some', 'last')
  return isKnown ? undefined : IMPLIED[verb]
}
