/*
 * Gives two lists of community scripts, the trending and the starred ones, each narrowed by a
 * search text. `useAnswer` only starts the loading and tells how it went; the lists are read from
 * the shared stores, so a star changed there shows without a new request. Both hooks hand out the
 * same `toggleFavorite`.
 */
import { useCallback } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { watchAccount } from './communityAccount.ts'
import { nameOf } from './communityLabels.ts'
import { useCommunityStore } from './CommunityStore.ts'
import { fetchTrendingCommunityScripts, markTrendingFavorite, useTrendingCache } from './trendingCache.ts'

/** The trending scripts of a kind that match a query. Nothing is asked for while nobody is signed in. */
export function useCommunityMarket(kind: ScriptKind, enabled: boolean, query: string) {
  const userId = useAuthStore((state) => state.user?.id)
  const all = useTrendingCache((cache) => cache[kind].scripts)
  // The answer itself is not used, since the fetch also puts the list into the cache that `all`
  // reads.
  const { isLoading, error, reload } = useAnswer(
    useCallback(async () => enabled && userId && fetchTrendingCommunityScripts(kind), [kind, enabled, userId]),
  )
  return {
    loading: enabled && isLoading,
    error: error === undefined ? null : t('configUi.community.loadFailed'),
    scripts: scriptsMatching(all, query),
    totalFromCloud: all.length,
    toggleFavorite,
    retry: reload,
  }
}

/** All scripts of a kind that the user has starred, also those that don't trend. */
export function useStarredScripts(kind: ScriptKind, enabled: boolean, query: string) {
  const userId = useAuthStore((state) => state.user?.id)
  const all = useCommunityStore((state) => state.myFavorites)
  // A failed load arrives here as a value other than `'loaded'`, and undefined means no answer
  // yet. With nothing to ask for, `'loaded'` keeps the error away.
  const { value, isLoading, reload } = useAnswer(
    useCallback(
      async () => (enabled && userId ? useCommunityStore.getState().loadAllMyFavorites() : 'loaded'),
      [enabled, userId],
    ),
  )
  return {
    loading: enabled && isLoading,
    error: value === undefined || value === 'loaded' ? null : t('configUi.community.loadFailed'),
    scripts: scriptsMatching(all, query).filter((script) => script.kind === kind),
    toggleFavorite,
    retry: reload,
  }
}

function scriptsMatching(scripts: readonly CommunityScript[], query: string): CommunityScript[] {
  const text = toSearchText(query)
  // One matching field is enough. The author is searched by the name that `nameOf` gives.
  return scripts.filter(({ title, description, author }) =>
    [title, description, nameOf(author)].some((own) => holdsSearchText(own, text)),
  )
}

/** Shows the new state at once. Resolves to whether the service has agreed. */
async function toggleFavorite({ id, isFavorited }: CommunityScript): Promise<boolean> {
  const isSameAccount = watchAccount()
  markTrendingFavorite(id, !isFavorited)
  // The store answers with a state, and only the wanted one counts as agreement. When a star is
  // set, anything but true leads on to the undoing.
  if ((await useCommunityStore.getState().toggleFavorite(id, !isFavorited)) === !isFavorited) return true
  // A change of account has emptied the cache, so there is nothing to take back and nobody to
  // tell.
  if (isSameAccount()) {
    markTrendingFavorite(id, isFavorited)
    notify.error(t('configUi.community.favoriteFailed'))
  }
  return false
}
