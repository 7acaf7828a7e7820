// The trending scripts of each kind, shared by every screen of the page and by no two accounts.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { COMMUNITY_LIMITS, type CommunityScript } from '#packages/core/wire/community.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { onAccountChange } from './communityAccount.ts'
import { fetchScriptPage } from './communityRequest.ts'

const FRESH_MS = 60_000

interface Entry {
  scripts: CommunityScript[]
  /** When the list arrived; 0 when it is to be asked for again. */
  ts: number
  pending?: Promise<CommunityScript[]>
}

const NO_ENTRY: Entry = { scripts: [], ts: 0 }
const NO_ENTRIES: Record<ScriptKind, Entry> = { indicator: NO_ENTRY, strategy: NO_ENTRY }

export const useTrendingCache = create(() => NO_ENTRIES)
onAccountChange(() => useTrendingCache.setState(NO_ENTRIES))
storeStartsFresh(useTrendingCache)

/** Callers share one request. A failure leaves the last list in place. */
export async function fetchTrendingCommunityScripts(kind: ScriptKind): Promise<CommunityScript[]> {
  const entryNow = () => useTrendingCache.getState()[kind]
  const entry = entryNow()
  if (Date.now() - entry.ts < FRESH_MS) return entry.scripts
  if (entry.pending) return entry.pending
  const query = { kind, pageSize: COMMUNITY_LIMITS.pageSize, sort: 'trending' }
  const pending = fetchScriptPage(['scripts'], query).then(({ data }) => data)
  useTrendingCache.setState({ [kind]: { ...entry, pending } })
  // After a change of account the entry no longer holds this request, and its answer is dropped.
  const settle = (settled: Entry) => entryNow().pending === pending && useTrendingCache.setState({ [kind]: settled })
  pending.then(
    (scripts) => settle({ scripts, ts: Date.now() }),
    () => settle({ ...entryNow(), pending: undefined }),
  )
  return pending
}

export function markTrendingFavorite(id: string, isFavorited: boolean): void {
  const mark = (script: CommunityScript) => (script.id === id ? { ...script, isFavorited } : script)
  changeEntries((entry) => ({ ...entry, scripts: entry.scripts.map(mark) }))
}

/** An author expects to see a change of their own at once. */
export function outdateTrending(): void {
  changeEntries((entry) => ({ ...entry, ts: 0 }))
}

function changeEntries(change: (entry: Entry) => Entry): void {
  useTrendingCache.setState(({ indicator, strategy }) => ({ indicator: change(indicator), strategy: change(strategy) }))
}
