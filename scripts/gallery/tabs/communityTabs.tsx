// The three lists of other people's scripts: everybody's, the user's favourites, and those shared with the user.
import { SearchX, Share2, Star, Users } from 'lucide-react'
import { useCallback, useEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Select } from '#app/kit/form/field/Select.tsx'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { COMMUNITY_SORTS, type CommunityScript, type ScriptPage } from '#packages/core/wire/community.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { toggleFavoriteOrTell } from '#scripts/community/communityButtons.tsx'
import { communityKindLabels } from '#scripts/community/communityLabels.ts'
import { fetchScriptPage } from '#scripts/community/communityRequest.ts'
import { useCommunityStore, type LoadOutcome } from '#scripts/community/CommunityStore.ts'
import { GallerySearch, KindChoice } from '#scripts/gallery/GalleryRow.tsx'
import { GalleryScriptRow, PagedScriptList } from '#scripts/gallery/PagedScriptList.tsx'
import { useListLoad } from './useListLoad.ts'

const PAGE_SIZE = 20
/**
 * How long the text must stay unchanged before it is searched for.
 */
const SEARCH_DELAY_MS = 250

const log = createLogger('ScriptGallery')

export interface ListTabProps {
  /** False while a page covers the tab. */
  isShown: boolean
  onViewDetail: (id: string) => void
  /** Shows the user's own scripts, where publishing starts. */
  onStartPublishing: () => void
}

/**
 * Kind, order and settled search word together define the list. A change to one of them makes a
 * new fetch function, and with it a load from page 1.
 */
export function CommunityTab({ isShown, onViewDetail, onStartPublishing }: ListTabProps) {
  const { t } = useI18n()
  const [kind, setKind] = useState<ScriptKind | ''>('')
  const [sort, setSort] = useState('trending')
  const [search, setSearch] = useState('')
  // Trimmed before it settles, so a space typed at either end leaves the word as it was and causes
  // no request.
  const q = useSettled(search.trim())
  const { list, toggleFavorite } = useRemoteList(
    useCallback((page) => fetchScriptPage(['scripts'], { kind, sort, q, page, pageSize: PAGE_SIZE }), [kind, sort, q]),
    isShown,
  )
  // What an empty list says when no word is searched for: the text of the chosen kind, or a
  // general one for all kinds.
  const intro = kind
    ? communityKindLabels(kind)
    : { introTitle: t('accountUi.community.gallery.introTitle'), introDesc: t('accountUi.community.gallery.introDesc') }
  return (
    <>
      <div className="gallery-toolbar">
        <GallerySearch label={t('accountUi.community.gallery.search')} value={search} onChange={setSearch} />
        <KindChoice kinds={['', 'strategy', 'indicator']} value={kind} onChange={setKind} />
        <Select
          aria-label={t('accountUi.community.gallery.sort')}
          options={COMMUNITY_SORTS.map((value) => ({ value, label: t(`accountUi.community.sort.${value}`) }))}
          value={sort}
          onChange={(event) => setSort(event.target.value)}
        />
      </div>
      <PagedScriptList
        {...list}
        loadingLabel={t('common.loading')}
        emptyIcon={q ? SearchX : Users}
        emptyTitle={q ? t('accountUi.community.myScripts.noMatch') : intro.introTitle}
        emptyHint={q ? t('accountUi.community.myScripts.noMatchHint') : intro.introDesc}
        emptyAction={!q && { label: t('accountUi.community.publish.title'), onClick: onStartPublishing }}
      >
        {(script) => (
          <GalleryScriptRow key={script.id} script={script} onViewDetail={onViewDetail} onFavorite={toggleFavorite} />
        )}
      </PagedScriptList>
    </>
  )
}

/**
 * These rows live in the community store, so the tab pairs `useListLoad` with the store instead of
 * using `useRemoteList`.
 */
export function FavoritesTab({ isShown, onViewDetail }: ListTabProps) {
  const { t } = useI18n()
  const scripts = useCommunityStore((state) => state.myFavorites)
  const pagination = useCommunityStore((state) => state.myFavoritesPagination)
  // The store's own function is passed on as it is. Wrapped in a new arrow function here, it would
  // look like another list in each render.
  const { list, reload } = useListLoad(useCommunityStore.getState().loadMyFavorites, isShown)
  // The list is read again, because the first row of the next page moves up into this one.
  const remove = (script: CommunityScript) => toggleFavoriteOrTell(script).then(reload)
  return (
    <PagedScriptList
      {...list}
      {...pagination}
      scripts={scripts}
      loadingLabel={t('accountUi.community.favorites.loading')}
      emptyIcon={Star}
      emptyTitle={t('accountUi.community.favorites.emptyTitle')}
      emptyHint={t('accountUi.community.favorites.emptyHint')}
    >
      {(script) => <GalleryScriptRow key={script.id} script={script} onViewDetail={onViewDetail} onFavorite={remove} />}
    </PagedScriptList>
  )
}

export function SharedWithMeTab({ isShown, onViewDetail }: ListTabProps) {
  const { t } = useI18n()
  const { list, toggleFavorite } = useRemoteList(fetchShared, isShown)
  return (
    <PagedScriptList
      {...list}
      loadingLabel={t('accountUi.community.shared.loading')}
      emptyIcon={Share2}
      emptyTitle={t('accountUi.community.shared.emptyTitle')}
      emptyHint={t('accountUi.community.shared.emptyHint')}
    >
      {(script) => (
        <GalleryScriptRow key={script.id} script={script} onViewDetail={onViewDetail} onFavorite={toggleFavorite} />
      )}
    </PagedScriptList>
  )
}

/**
 * Stands outside the component so that it stays the same function from render to render, as
 * `useListLoad` needs.
 */
function fetchShared(page: number): Promise<ScriptPage> {
  return fetchScriptPage(['my', 'shared'], { page, pageSize: PAGE_SIZE })
}

/** A list that no store holds. Only the latest load counts. */
function useRemoteList(fetchPage: (page: number) => Promise<ScriptPage>, isShown: boolean) {
  // The last page that arrived. It stays while another loads and when that load fails, so the rows
  // don't vanish in between.
  const [shown, setShown] = useState<ScriptPage>()
  // The promise itself marks the newest request; nothing is read from it here.
  const latest = useRef<Promise<ScriptPage>>(undefined)
  const load = useCallback(
    async (page: number): Promise<LoadOutcome> => {
      const request = fetchPage(page)
      // Must be set before the await, or a later call couldn't make this one outdated.
      latest.current = request
      try {
        const reply = await request
        // Replies may overtake one another. If page 1 and then page 2 are asked for and page 1
        // answers last, its reply no longer matches `latest` and is dropped.
        if (latest.current === request) setShown(reply)
        return 'loaded'
      } catch (error) {
        // A failure is turned into an outcome instead of a rejection, since `useListLoad` decides
        // by the outcome whether to offer a retry.
        log.warn('A list could not be loaded.', error)
        return 'failed'
      }
    },
    [fetchPage],
  )
  const { list } = useListLoad(load, isShown)

  // Shows the change at once and corrects it after the answer, without loading the page again.
  async function toggleFavorite(script: CommunityScript): Promise<void> {
    const { id, isFavorited: wasFavorited } = script
    // Works on the page that is shown when it runs, not on the one from the click. If the user has
    // paged on meanwhile, no row has the id and the rows stay as they are.
    const mark = (isFavorited: boolean) =>
      setShown(
        (page) => page && { ...page, data: page.data.map((row) => (row.id === id ? { ...row, isFavorited } : row)) },
      )
    mark(!wasFavorited)
    // The answer has the last word. When there is none (null or undefined), the row goes back to
    // what it was before the click.
    mark((await toggleFavoriteOrTell(script)) ?? wasFavorited)
  }

  // Before the first reply there is no pagination to add, and the rows are an empty array, never
  // undefined.
  return { list: { ...list, ...shown?.pagination, scripts: shown?.data ?? [] }, toggleFavorite }
}

/** The text, once the user has paused typing. */
function useSettled(text: string): string {
  // The first text counts as settled at once; the delay applies to later changes.
  const [settled, setSettled] = useState(text)
  useEffect(() => {
    const timer = setTimeout(() => setSettled(text), SEARCH_DELAY_MS)
    // Each change cancels the timer of the one before, so quick typing yields a single update with
    // the final text. Unmounting cancels it as well.
    return () => clearTimeout(timer)
  }, [text])
  return settled
}
