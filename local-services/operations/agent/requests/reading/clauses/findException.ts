// "All but the RSI", "RSI 以外": finds what is to be spared.
import type { Said } from './saidIn.ts'
import { AVERAGES, isVerb, type Role, type Word } from '#local-services/operations/agent/requests/reading/words/Word.ts'

const SILENT = new Set<Role>(['just', 'hidden', 'to', 'object', 'verb', 'not', 'particle', 'forbid', 'word', 'instead'])

/** Whether a word names something, or says which one. */
export const names = ({ role }: Word) => !SILENT.has(role)

const BORDERS = new Set<Role>(['all', 'rest', 'indicators', 'drawings', 'alerts', 'verb', 'forbid'])

export function findException(words: readonly Said[]): { spared: readonly Said[]; rest: readonly Said[] } {
  const at = words.findIndex(({ role, value }, place) => {
    // "Every alert that isn't for AAPL"
    const isNot = role === 'not' && value === 'is' && words[place + 1]?.role === 'instrument' && words.some(isVerb)
    return role === 'except' || isNot
  })
  if (at < 0) return { spared: [], rest: words }
  if (words[at]!.value === 'before') {
    const start = words.slice(0, at).findLastIndex(isVerb) + 1
    const spared = words.slice(start, at).filter(names)
    // 移動平均線は20日以外 is about the averages.
    const isOfAverages = AVERAGES.has(spared[0]?.value ?? '') && spared[0]!.number === undefined && spared.length > 1
    const [average, ...numbers] = spared
    const rest = [...words.slice(0, start), ...(isOfAverages ? [average!] : []), ...words.slice(at + 1)]
    return { spared: isOfAverages ? numbers : spared, rest }
  }
  const border = words.findIndex(({ role }, place) => place > at + 1 && BORDERS.has(role))
  const end = border < 0 ? words.length : border
  return { spared: words.slice(at + 1, end).filter(names), rest: [...words.slice(0, at), ...words.slice(end)] }
}
