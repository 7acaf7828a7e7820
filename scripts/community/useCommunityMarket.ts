import { useCallback } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { notify } from '#app/kit/toast/notify.ts'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { watchAccount } from './communityAccount.ts'
import { useCommunityStore } from './CommunityStore.ts'
import { fetchTrendingCommunityScripts, markTrendingFavorite, useTrendingCache } from './trendingCache.ts'

/** The trending scripts of a kind that match a query. Nothing is asked for while nobody is signed in. */
export function useCommunityMarket(kind: ScriptKind, enabled: boolean, query: string) {
  const userId = useAuthStore((state) => state.user?.id)
  const all = useTrendingCache((cache) => cache[kind].scripts)
  const { isLoading, error, reload } = useAnswer(
    useCallback(async () => enabled && userId && fetchTrendingCommunityScripts(kind), [kind, enabled, userId]),
  )
  const text = query.trim().toLowerCase()
  const matches = ({ title, description, author }: CommunityScript) =>
    [title, description, author.name].join(' ').toLowerCase().includes(text)
  return {
    loading: enabled && isLoading,
    error: error === undefined ? null : t('configUi.community.loadFailed'),
    scripts: all.filter(matches),
    totalFromCloud: all.length,
    toggleFavorite,
    retry: reload,
  }
}

/** Shows the new state at once. Resolves to whether the service has agreed. */
async function toggleFavorite({ id, isFavorited }: CommunityScript): Promise<boolean> {
  const isSameAccount = watchAccount()
  markTrendingFavorite(id, !isFavorited)
  if ((await useCommunityStore.getState().toggleFavorite(id, !isFavorited)) === !isFavorited) return true
  if (isSameAccount()) {
    markTrendingFavorite(id, isFavorited)
    notify.error(t('configUi.community.favoriteFailed'))
  }
  return false
}
