/*
 * Lists the scripts that the user has published, with a filter by status, a line of totals and a
 * button on each row for managing it. Rows, pagination and totals are read from the community
 * store. The load function given to `useListLoad` fills that store, and `PagedScriptList` draws
 * the outcome together with the rows. Choosing another status makes another load function, which
 * takes the list back to page 1.
 */
import { Upload } from 'lucide-react'
import { useCallback, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { CommunityCopyLinkButton } from '#scripts/community/communityButtons.tsx'
import { formatCommunityRelativeTime, formatCount } from '#scripts/community/communityLabels.ts'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { PublishedStatusBadge, STATUS_BADGES } from '#scripts/community/publishing/PublishedScriptPage.tsx'
import { GalleryRow } from '#scripts/gallery/GalleryRow.tsx'
import { ClosedSourceMark, PagedScriptList } from '#scripts/gallery/PagedScriptList.tsx'
import type { ListTabProps } from './communityTabs.tsx'
import { useListLoad } from './useListLoad.ts'

/** Nobody reviews scripts here, so there is no filter for that status. */
const FILTERS = ['', 'active', 'removed'] as const

type PublishedTabProps = ListTabProps & { onManage: (script: CommunityScript) => void }

export function PublishedTab(props: PublishedTabProps) {
  const { t } = useI18n()
  const [status, setStatus] = useState<(typeof FILTERS)[number]>('')
  const scripts = useCommunityStore((state) => state.myScripts)
  const pagination = useCommunityStore((state) => state.myScriptsPagination)
  const stats = useCommunityStore((state) => state.myStats)
  // `useListLoad` tells lists apart by the identity of this function, so it may change with the
  // status and with nothing else. Made anew in each render, it would count as another list every
  // time.
  const load = useCallback(
    (page: number) => {
      // Asked for along with the page but not awaited: the rows and their outcome don't depend on
      // the totals.
      void useCommunityStore.getState().loadMyStats()
      // The empty choice becomes undefined, so the request for the unfiltered list carries no
      // status at all.
      return useCommunityStore.getState().loadMyScripts(page, status || undefined)
    },
    [status],
  )
  const { list } = useListLoad(load, props.isShown)
  // While there are no stats, the entries are just that missing value. They are joined only where
  // `stats` is known to be there.
  const totals = (['installs', 'favorites', 'followers'] as const).map(
    (name) => stats && t(`accountUi.community.common.${name}`, { n: formatCount(stats[name]) }),
  )
  return (
    <>
      <div className="gallery-toolbar">
        <Segmented
          aria-label={t('accountUi.community.myPublished.filterAria')}
          options={FILTERS.map((value) => ({
            value,
            label: t(value ? STATUS_BADGES[value].labelKey : 'accountUi.community.common.all'),
          }))}
          value={status}
          onChange={setStatus}
        />
        {stats && <span className="community-note community-line__end">{totals.join(' · ')}</span>}
      </div>
      <PagedScriptList
        {...list}
        {...pagination}
        scripts={scripts}
        loadingLabel={t('common.loading')}
        emptyIcon={Upload}
        emptyTitle={t(status ? 'accountUi.community.myScripts.noMatch' : 'accountUi.community.myPublished.emptyTitle')}
        emptyHint={t('accountUi.community.myPublished.emptyHint')}
        emptyAction={{ label: t('accountUi.community.publish.title'), onClick: props.onStartPublishing }}
      >
        {(script) => <PublishedRow key={script.id} script={script} {...props} />}
      </PagedScriptList>
    </>
  )
}

/**
 * Gets the tab's own props spread into it. Viewing needs just the id, while managing is handed the
 * whole script.
 */
function PublishedRow({ script, onViewDetail, onManage }: PublishedTabProps & { script: CommunityScript }) {
  const { t } = useI18n()
  // This `status` is the script's own, not the one chosen in the filter. A removed script still
  // has its row and can be managed, but has no link to copy.
  const { id, kind, title, status } = script
  return (
    <GalleryRow
      kind={kind}
      title={title}
      marks={
        <>
          <PublishedStatusBadge status={status} />
          {script.visibility === 'private' && <Badge>{t('accountUi.community.visibility.private')}</Badge>}
          {!script.sourceVisible && <ClosedSourceMark />}
        </>
      }
      facts={[
        `v${script.version}`,
        t('accountUi.community.common.installs', { n: formatCount(script.installs) }),
        formatCommunityRelativeTime(Date.parse(script.updatedAt)),
      ]}
      open={{ label: t('accountUi.community.common.viewScriptAria', { title }), run: () => onViewDetail(id) }}
    >
      {status !== 'removed' && <CommunityCopyLinkButton scriptId={id} title={title} size="sm" />}
      <Button variant="secondary" size="sm" onClick={() => onManage(script)}>
        {t('accountUi.community.myPublished.manage')}
      </Button>
    </GalleryRow>
  )
}
