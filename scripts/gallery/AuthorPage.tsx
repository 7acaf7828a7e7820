/*
 * Shows one author of the community with a follow button and a paged list of their scripts. The
 * page asks the community store to load the profile and draws whatever profile and scripts the
 * store then holds. As that state is shared, it is cleared when the page closes or moves to
 * another author.
 */
import { Code } from 'lucide-react'
import { useCallback, useEffect } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { FollowButton } from '#scripts/community/communityButtons.tsx'
import { formatCount, nameOf } from '#scripts/community/communityLabels.ts'
import { CommunityPage } from '#scripts/community/CommunityPage.tsx'
import { useCommunityStore } from '#scripts/community/CommunityStore.ts'
import { GalleryScriptRow, PagedScriptList } from './PagedScriptList.tsx'
import { useListLoad } from './tabs/useListLoad.ts'

interface AuthorPageProps {
  authorId: string
  onViewDetail: (id: string) => void
  onBack: () => void
}

export function AuthorPage({ authorId, onViewDetail, onBack }: AuthorPageProps) {
  const { t } = useI18n()
  // May be empty until the profile has arrived, so the title and the marks are drawn only with it.
  const author = useCommunityStore((state) => state.authorProfile)
  const scripts = useCommunityStore((state) => state.authorScripts)
  // The loader keeps its identity until the author changes, so a mere redraw does not hand the
  // list a new one.
  const { list } = useListLoad(useCallback(() => useCommunityStore.getState().loadAuthorProfile(authorId), [authorId]))
  // Returns the store's function as the cleanup instead of calling it, so nothing is cleared on
  // arrival.
  useEffect(() => useCommunityStore.getState().clearAuthor, [authorId])
  return (
    <CommunityPage
      title={author && nameOf(author)}
      marks={
        author && (
          <>
            <span className="community-note community-line__end">
              @{author.username} · {t('accountUi.community.common.followers', { n: formatCount(author.followers) })}
            </span>
            <FollowButton author={author} />
          </>
        )
      }
      onBack={onBack}
    >
      <PagedScriptList
        {...list}
        scripts={scripts}
        loadingLabel={t('common.loading')}
        emptyIcon={Code}
        emptyTitle={t('accountUi.community.myPublished.emptyTitle')}
        emptyHint=""
      >
        {(script) => <GalleryScriptRow key={script.id} script={script} onViewDetail={onViewDetail} />}
      </PagedScriptList>
    </CommunityPage>
  )
}
