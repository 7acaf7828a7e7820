// Most keys are settings, of which one device's value simply replaces another's. The keys here hold lists of things
// that people made. When both sides have changed such a key, the winner also takes what only the loser has, or a
// guest's single template would delete all templates of an account. Between devices, the sync's journal knows which
// entries each side has seen: one that a side has seen and lacks now was deleted there. Without that knowledge a deleted
// entry comes back.
import { joinAlertRecords } from '#packages/core/alerts/joinAlertRecords.ts'
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isPlainRecord } from '#packages/core/records/isRecord.ts'
import { contentHash } from './storedForm.ts'

/** What the user has installed, filed and marked in the script library. The library follows these keys by itself. */
export const SCRIPT_LIBRARY_KEYS = [
  'strategyLibrary',
  'installedScriptIds',
  'scriptFolders',
  'favoriteTemplateIds',
] as const

export const MADE_LIST_KEYS: ReadonlySet<string> = new Set([
  'chartTemplates',
  'watchlistGroups',
  'watchlistPinnedSymbols',
  'customTimeframes',
  'favoriteIndicators',
  'indicator-templates-storage',
  'indicator-user-presets-v1',
  'drawing-templates',
  'drawing-style-named-templates',
  'agent-skills-storage',
  'dragon-watch-store',
  ...SCRIPT_LIBRARY_KEYS,
  // Names the backtest settings that the user has made. One without a value means nothing, so too many do no harm.
  'explicitBacktestConfigFields',
])

/** It says which first steps are done, and a step that is done on one device is done. */
const PROGRESS_KEY = 'onboarding-storage'
/** The rules and their hits have a way of their own to the service, and this record holds what it doesn't know of them. */
const ALERTS_KEY = 'alert-storage'

/** The entries that each side has ever seen, as `namesOfEntries` names them. */
interface SeenEntries {
  byWinner: readonly string[]
  byLoser: readonly string[]
}

const NOTHING_SEEN: SeenEntries = { byWinner: [], byLoser: [] }

/** Takes and returns stored forms. The result is the winner itself when the loser changes nothing about it. */
export function joinStoredValues(key: string, winner: unknown, loser: unknown, seen = NOTHING_SEEN): unknown {
  if (key === PROGRESS_KEY) return joinProgress(winner, loser)
  if (key === ALERTS_KEY) return joinAlertRecords(winner, loser)
  if (!MADE_LIST_KEYS.has(key)) return winner
  // One side may be a bare list, and the other one that is wrapped with its time.
  if (Array.isArray(winner) && isPlainRecord(loser)) return join(winner, loser['__data'], seen)
  return join(winner, Array.isArray(loser) && !Array.isArray(winner) ? { __data: loser } : loser, seen)
}

/**
 * Names each entry of a value's lists by its place and its content. One that was changed has another name, so that it
 * outlasts its deletion elsewhere.
 */
export function namesOfEntries(key: string, stored: unknown): string[] {
  return MADE_LIST_KEYS.has(key) ? namesIn(stored, '') : []
}

function namesIn(value: unknown, place: string): string[] {
  if (Array.isArray(value)) return value.map((entry) => nameOf(entry, place))
  if (!isPlainRecord(value)) return []
  return Object.entries(value).flatMap(([field, inner]) => namesIn(inner, `${place}/${field}`))
}

function nameOf(entry: unknown, place: string): string {
  return `${place}:${contentHash(entry)}`
}

/** Lists may stand at any depth: in a store's state, or one for each indicator or drawing tool. */
function join(winner: unknown, loser: unknown, seen: SeenEntries, place = ''): unknown {
  if (Array.isArray(winner) && Array.isArray(loser)) return joinLists(winner, loser, seen, place)
  if (!isPlainRecord(winner) || !isPlainRecord(loser)) return winner
  const changes = Object.entries(loser).flatMap(([field, theirs]) => {
    if (!Object.hasOwn(winner, field)) return Array.isArray(theirs) ? [[field, theirs] as const] : []
    const joined = join(winner[field], theirs, seen, `${place}/${field}`)
    return joined === winner[field] ? [] : [[field, joined] as const]
  })
  return changes.length === 0 ? winner : { ...winner, ...Object.fromEntries(changes) }
}

function joinProgress(winner: unknown, loser: unknown): unknown {
  if (loser === true) return true
  if (!isPlainRecord(winner) || !isPlainRecord(loser)) return winner
  const changes = Object.entries(loser).flatMap(([field, theirs]) => {
    const joined = joinProgress(winner[field], theirs)
    return joined === winner[field] ? [] : [[field, joined] as const]
  })
  return changes.length === 0 ? winner : { ...winner, ...Object.fromEntries(changes) }
}

/** Joins two lists by the identities of their entries. Of two versions of an entry, the newer stays, or else the winner's. */
export function joinLists(
  winner: unknown[],
  loser: unknown[],
  { byWinner, byLoser }: SeenEntries = NOTHING_SEEN,
  place = '',
): unknown[] {
  const ours = new Set(winner.map(identityOf))
  const theirs = new Map(loser.map((entry) => [identityOf(entry), entry]))
  // An entry without an identity can't be found on the other side, so it stays as it is.
  theirs.delete(undefined)
  const isDeletedThere = (entry: unknown) => {
    const identity = identityOf(entry)
    return identity !== undefined && !theirs.has(identity) && byLoser.includes(nameOf(entry, place))
  }
  const kept = winner.filter((entry) => !isDeletedThere(entry))
  const joined = kept.map((entry) => {
    const other = theirs.get(identityOf(entry))
    return changeTimeOf(other) > changeTimeOf(entry) ? other : entry
  })
  const added = [...theirs].flatMap(([identity, entry]) =>
    ours.has(identity) || byWinner.includes(nameOf(entry, place)) ? [] : [entry],
  )
  const isUnchanged =
    kept.length === winner.length && added.length === 0 && joined.every((entry, index) => entry === winner[index])
  return isUnchanged ? winner : [...joined, ...added]
}

/** An indicator's presets have no id, and are told apart by their names. The entries of some lists are mere ids. */
function identityOf(entry: unknown): unknown {
  if (typeof entry === 'string') return entry
  return isPlainRecord(entry) ? (entry['id'] ?? entry['name']) : undefined
}

function changeTimeOf(entry: unknown): number {
  return isPlainRecord(entry) && isFiniteNumber(entry['updatedAt']) ? entry['updatedAt'] : 0
}
