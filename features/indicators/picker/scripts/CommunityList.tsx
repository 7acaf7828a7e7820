/*
 * Lists the community's indicators in the picker, or whatever stands in for them: a sign-in
 * prompt, a skeleton, an error or an empty state. The scripts and their loading state come from
 * the market object that the parent passes in. Each row adds what the local stores know, namely
 * whether an installed copy is active and whether an installation is running. Presses go out to
 * the market or to the functions in communityScripts, and the row changes when those sources do.
 */
import { Check, Code, Lock, Users } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { FavoriteStar } from '#features/indicators/picker/FavoriteStar.tsx'
import { NoIndicators } from '#features/indicators/picker/NoIndicators.tsx'
import type { CommunityScript } from '#packages/core/wire/community.ts'
import { installedCopyOf } from '#scripts/community/communityInstallService.ts'
import { communityKindLabels, nameOf } from '#scripts/community/communityLabels.ts'
import { SignInToCommunity } from '#scripts/community/CommunityPage.tsx'
import type { useCommunityMarket } from '#scripts/community/useCommunityMarket.ts'
import { useStrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import {
  isClosedToUser,
  openCommunityScriptInStudio,
  toggleCommunityScript,
  useInstallingScripts,
} from './communityScripts.ts'
import type { RowCursor } from './ScriptList.tsx'

interface CommunityListProps {
  market: ReturnType<typeof useCommunityMarket>
  /**
   * Shared by the rows and owned by the parent. It names the one row that the Tab key can reach.
   */
  cursor: RowCursor
}

/** The picker's area of the community's trending indicators. */
export function CommunityList({ market, cursor }: CommunityListProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  if (!isSignedIn) return <SignInToCommunity />
  // Comes before the checks for loading and errors, so rows that are already there stay on screen
  // while more are fetched or after a fetch fails.
  if (market.scripts.length > 0) {
    return (
      <section className="script-list" aria-label={t('configUi.common.community')}>
        {market.scripts.map((script) => (
          <CommunityRow key={script.id} script={script} market={market} cursor={cursor} />
        ))}
      </section>
    )
  }
  if (market.loading) return <SkeletonRows label={t('common.loading')} />
  if (market.error) return <ErrorState message={market.error} onRetry={market.retry} />
  // A total above zero with no rows to show means that scripts exist, so the introduction below is
  // kept for a community that reports none.
  if (market.totalFromCloud > 0) return <NoIndicators category="community" />
  const { introTitle, introDesc } = communityKindLabels('indicator')
  return <EmptyState icon={<Icon icon={Users} size="lg" />} title={introTitle} description={introDesc} />
}

function CommunityRow({ script, market, cursor }: CommunityListProps & { script: CommunityScript }) {
  const { t } = useI18n()
  const { id, title, author, installs, avgRating, isFavorited, sourceVisible } = script
  // The selector takes no argument and looks the copy up itself; the hook is there to run it again
  // when the catalogue changes. A script that was never installed has no copy and counts as
  // inactive.
  const isActive = useStrategyCatalog(() => installedCopyOf(id)?.lifecycle === 'active')
  const isInstalling = useInstallingScripts((ids) => ids.has(id))
  // Either false or the explanation, so it serves both as the flag for aria-disabled and as the
  // title that replaces the usual one.
  const closedText = isClosedToUser(script) && t('configUi.common.scriptSourceHidden')
  const { run } = useAction()
  // The star, the toggle and the editor button all take this value, so Tab stops only in the
  // current row. Focus on any of them bubbles to the row and moves the cursor there.
  const tabIndex = cursor.id === id ? 0 : -1
  // A missing or zero rating is left out rather than shown as ★0.0, and 4.67 becomes ★4.7. An
  // author without a name is replaced by the community's label.
  const facts = [
    nameOf(author) || t('configUi.common.community'),
    t('configUi.indicator.installsCount', { count: installs }),
    ...(avgRating ? [`★${avgRating.toFixed(1)}`] : []),
  ]
  // The buttons use aria-disabled and not disabled, so they keep their focus and their explaining
  // title. The last slot holds one sign at a time: the spinner goes before the check, and the lock
  // shows only on an inactive script whose source is hidden. For data-current, undefined removes
  // the attribute, where false would be written out as text.
  return (
    <div
      className="indicator-row script-row"
      data-source="community"
      data-current={cursor.id === id || undefined}
      onFocus={() => cursor.moveTo(id)}
    >
      <FavoriteStar
        isFavorite={isFavorited}
        tabIndex={tabIndex}
        onToggle={() => run(() => market.toggleFavorite(script))}
      />
      <button
        type="button"
        className="indicator-row__toggle"
        title={closedText || t(isActive ? 'configUi.indicator.removeFromChart' : 'configUi.indicator.addToChart')}
        aria-pressed={isActive}
        aria-disabled={isInstalling || !!closedText}
        tabIndex={tabIndex}
        onClick={() => void toggleCommunityScript(id)}
      >
        <span className="indicator-row__swatch" />
        <span className="indicator-row__texts">
          <span className="indicator-row__name">
            <span>{title}</span>
          </span>
          <span className="indicator-row__brief">{facts.join(' · ')}</span>
        </span>
        <span className="indicator-row__tag">{t('configUi.common.community')}</span>
        <span className="indicator-row__check">
          {isInstalling ? (
            <Spinner size="sm" />
          ) : isActive ? (
            <Icon icon={Check} />
          ) : (
            !sourceVisible && <Icon icon={Lock} size="sm" className="script-row__lock" />
          )}
        </span>
      </button>
      <span className="script-row__tools">
        {hasPagePart('script-studio') && (
          <IconButton
            size="sm"
            icon={<Icon icon={Code} size="sm" />}
            title={closedText || t('configUi.indicator.loadIntoEditor')}
            aria-label={t('configUi.indicator.loadIntoEditor')}
            aria-disabled={!!closedText}
            tabIndex={tabIndex}
            onClick={() => run(() => openCommunityScriptInStudio(id))}
          />
        )}
      </span>
    </div>
  )
}
