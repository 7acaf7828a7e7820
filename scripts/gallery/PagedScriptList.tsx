/*
 * Shows one page of community scripts with a pager below it, and decides what stands in for the
 * rows when there are none. The caller owns the data: it passes the scripts, the state of the load
 * and a function that draws a row, and it hears of a page change through a callback. Rows on
 * screen outlive a reload, while an empty list gives way to a skeleton, an error or an empty
 * state. The ready-made row reads the shared installing marker, so its button follows an install
 * started elsewhere in the gallery.
 */
import { Lock } from 'lucide-react'
import { useEffect, useEffectEvent, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { Pager } from '#app/kit/button/Pager.tsx'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { useBeginAtTop } from '#app/kit/loading/useBeginAtTop.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import type { StateAction } from '#app/kit/status/states/StateAction.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { FavoriteButton, InstallButton } from '#scripts/community/communityButtons.tsx'
import { formatCount, nameOf } from '#scripts/community/communityLabels.ts'
import { GalleryRow } from './GalleryRow.tsx'
import { installGalleryScript, useInstallingMarker } from './installGalleryScript.ts'

const SKELETON_ROWS = 6

interface PagedScriptListProps {
  scripts: readonly CommunityScript[]
  loading: boolean
  loadingLabel: string
  /** Given when the last load failed. An empty list is then not passed off as the truth. */
  onRetry?: (() => void) | undefined
  emptyIcon: Glyph
  emptyTitle: string
  emptyHint: string
  emptyAction?: StateAction | false
  /** Stands for the page, order and search that the scripts belong to. */
  answered: unknown
  /** The page that was asked for since could not be read, so the scripts say nothing about it. */
  isMissing: boolean
  /**
   * Runs ahead of page while a load is under way: with the rows of page 2 on screen and page 3
   * requested, page is 2 and askedPage is 3.
   */
  askedPage: number
  page?: number
  totalPages?: number
  onPageChange?: (page: number) => void
  /**
   * Handed straight to scripts.map, so the element it returns must carry its own key, such as the
   * script's id.
   */
  children: (script: CommunityScript) => ReactNode
}

/**
 * The rows that are there stay while the next ones load. When that fails, an error takes the place of rows that belong to
 * another page, order or search. Others stay, and a toast tells of it.
 */
export function PagedScriptList(props: PagedScriptListProps) {
  const { totalPages = 1, onPageChange, isMissing, askedPage } = props
  const { t } = useI18n()
  // Drops rows that the caller still passes for an earlier page. With 12 old scripts and isMissing
  // true, the list counts as empty, and NoScripts takes over.
  const scripts = isMissing ? [] : props.scripts
  const isEmpty = scripts.length === 0
  // The pager names the page that the visible rows came from. Without rows it names the requested
  // one, so a failed step from page 2 to page 3 shows 3 beside the error.
  const page = isEmpty ? askedPage : (props.page ?? 1)
  const list = useBeginAtTop<HTMLUListElement>(props.answered)
  // The list element takes a single ref, and both the begin-at-top hook and the focus handling
  // need the element.
  const listRef = useMergedRef(list, listAsOneStop)
  // True only for a failure with rows still on screen. An empty list shows the failure in its own
  // place, and a toast would say it twice.
  const hasOutdatedRows = !isEmpty && props.onRetry !== undefined
  // As an effect event it reads the current t without being a dependency, so a new t cannot raise
  // the same toast again.
  const tellFailure = useEffectEvent(() => queuedToast.error(t('accountUi.community.gallery.loadFailed')))
  useEffect(() => {
    // Runs when the flag turns true, not on each render. A second failure is told only if onRetry
    // was undefined in between.
    if (hasOutdatedRows) tellFailure()
  }, [hasOutdatedRows])
  return (
    <>
      {isEmpty ? (
        <NoScripts {...props} />
      ) : (
        <ul ref={listRef} className="gallery-list" aria-busy={props.loading}>
          {scripts.map(props.children)}
        </ul>
      )}
      <Pager
        className="gallery-pager"
        page={page}
        askedPage={askedPage}
        pageCount={totalPages}
        previousLabel={t('accountUi.community.common.prevPage')}
        nextLabel={t('accountUi.community.common.nextPage')}
        onPage={(wanted) => onPageChange?.(wanted)}
      />
    </>
  )
}

/**
 * The order of the checks matters. Loading comes first, so a retry shows the skeleton even if
 * onRetry is still given, and the empty state appears only when neither a load nor a failure
 * explains the missing rows.
 */
function NoScripts({
  loading,
  loadingLabel,
  onRetry,
  emptyIcon,
  emptyTitle,
  emptyHint,
  emptyAction,
}: PagedScriptListProps) {
  const { t } = useI18n()
  if (loading) return <SkeletonRows className="gallery-skeleton" count={SKELETON_ROWS} label={loadingLabel} />
  if (onRetry) return <ErrorState message={t('accountUi.community.gallery.loadFailed')} onRetry={onRetry} />
  return (
    <EmptyState
      icon={<Icon icon={emptyIcon} size="lg" />}
      title={emptyTitle}
      description={emptyHint}
      action={emptyAction}
    />
  )
}

interface GalleryScriptRowProps {
  script: CommunityScript
  onViewDetail: (id: string) => void
  /** Without it the row has no star. */
  onFavorite?: (script: CommunityScript) => Promise<unknown>
}

export function GalleryScriptRow({ script, onViewDetail, onFavorite }: GalleryScriptRowProps) {
  const { t } = useI18n()
  const { id, kind, title, description, author, installs, avgRating, ratingCount, sourceVisible } = script
  // The selector gives a boolean, so when the marker moves from one script to another, only the
  // rows of those two draw again on its account.
  const isInstalling = useInstallingMarker((marked) => marked === id)
  return (
    <GalleryRow
      kind={kind}
      title={title}
      marks={!sourceVisible && <ClosedSourceMark />}
      description={description}
      facts={[
        nameOf(author) || t('accountUi.community.common.unknownAuthor'),
        t('accountUi.community.common.installs', { n: formatCount(installs) }),
        ratingCount > 0 ? `★${avgRating.toFixed(1)} (${formatCount(ratingCount)})` : '',
      ]}
      open={{ label: t('accountUi.community.common.viewScriptAria', { title }), run: () => onViewDetail(id) }}
    >
      {onFavorite && (
        <FavoriteButton title={title} isFavorited={script.isFavorited} onToggle={() => onFavorite(script)} />
      )}
      <InstallButton
        title={title}
        kind={kind}
        isClosed={!sourceVisible}
        isInstalling={isInstalling}
        onInstall={() => void installGalleryScript(id)}
      />
    </GalleryRow>
  )
}

export function ClosedSourceMark() {
  const { t } = useI18n()
  return (
    <Tooltip content={t('accountUi.community.common.closedSourcePreviewHint')}>
      <span className="gallery-row__mark">
        <Icon icon={Lock} size="sm" />
      </span>
    </Tooltip>
  )
}
