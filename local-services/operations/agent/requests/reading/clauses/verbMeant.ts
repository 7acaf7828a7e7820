// What a verb asks for beside the other words of its clause: to "add it to the Banks group" is to move it there.
import type { FoundVerb } from './findVerb.ts'
import { has } from '#local-services/operations/agent/requests/reading/words/Word.ts'

export function verbMeant({ verb, isTo, words }: FoundVerb): string | undefined {
  // "The RSI on the chart please"
  const isOpen = verb === undefined || verb === 'set' || isTo
  if (isOpen && has(words, 'chart') && has(words, 'indicator')) return 'add'
  // "Compare BTC and ETH side by side"
  if (has(words, 'beside') && (verb === 'add' || verb === 'overlay' || verb === 'compare')) return 'show'
  if (has(words, 'group') && (verb === 'put' || (verb === 'add' && has(words, 'group', 'in')))) {
    // "Add a group called Coal to my watchlist" is a new one.
    const isNew = verb === 'add' && has(words, 'watchlist') && !has(words, 'instrument')
    return isNew ? 'create' : 'move'
  }
  return verb === 'put' ? 'add' : verb === 'mute' ? 'pause' : verb
}
