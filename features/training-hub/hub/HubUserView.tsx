/*
 * Shows one player's hub page, or the not-found, error or loading state that stands in for it. The
 * reader hook supplies the page, and the body passes that single object on to the header, rank
 * card, performance panel, honors and session list. The body holds the chosen scope and the
 * dialog's open state. isSelf decides which parts get actions, and shownStats decides whether
 * statistics and session records are hidden.
 */
import { UserX } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { LoadingState } from '#app/kit/status/states/LoadingState.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { HonorWall } from '#features/training-hub/honors/HonorWall.tsx'
import type { DrillUserPage } from '#features/training-hub/model/hubModel.ts'
import { DrillProfileSettingsDialog } from '#features/training-hub/profile/DrillProfileSettingsDialog.tsx'
import { HubIdentityHeader } from './HubIdentityHeader.tsx'
import { HubProfileLayout, startAction, startFromHub, type HubNavigation } from './HubMineView.tsx'
import { useDrillUserPage } from './hubReaders.ts'
import { PerformancePanel, type PerformanceScope } from './PerformancePanel.tsx'
import { RankCard } from './RankCard.tsx'
import { SessionRecordsList } from './SessionRecordsList.tsx'

/** What a player shows of themselves. */
export function HubUserView({ userId, navigation }: { userId: string; navigation: HubNavigation }) {
  // A page that is present wins over notFound and status, so it stays on screen even if the status
  // turns to 'error'.
  const { page, status, notFound, reload } = useDrillUserPage(userId)
  // The key remounts the body for another player. Without it the chosen scope and an open settings
  // dialog would carry over.
  if (page) return <HubUserBody key={userId} page={page} navigation={navigation} />
  if (notFound) return <PlayerNotFound />
  return status === 'error' ? <ErrorState onRetry={reload} /> : <LoadingState />
}

export function PlayerNotFound() {
  const { t } = useI18n()
  return (
    <EmptyState
      icon={<Icon icon={UserX} size="lg" />}
      title={t('drillUi.user.notFoundTitle')}
      description={t('drillUi.user.notFoundHint')}
    />
  )
}

/** The statistics of a scope, and whether the player keeps them to themselves. */
export function shownStats({ trainingByScope, training, showTrades, isSelf }: DrillUserPage, scope: PerformanceScope) {
  // Without trainingByScope only 'personal' has statistics, taken from training, and 'official'
  // gives null. Players still see their own figures when showTrades is false, as isSelf lifts the
  // hiding.
  return {
    stats: trainingByScope ? trainingByScope[scope] : scope === 'personal' ? training : null,
    hidden: !showTrades && !isSelf,
  }
}

function HubUserBody({ page, navigation }: { page: DrillUserPage; navigation: HubNavigation }) {
  const { t } = useI18n()
  const { userId, isSelf, showSymbols, bio, honors } = page
  const [scope, setScope] = useState<PerformanceScope>('official')
  const [isEditing, setEditing] = useState(false)
  const { stats, hidden } = shownStats(page, scope)
  // One starter serves both the session list and the empty performance panel, so both go through
  // the same navigation.
  const start = (official: boolean) => void startFromHub(navigation, official)
  return (
    <HubProfileLayout
      name="user"
      side={
        <SessionRecordsList
          userId={userId}
          self={isSelf}
          hideSymbols={!showSymbols && !isSelf}
          recordsHidden={hidden}
          onOpenReview={navigation.openReview}
          {...(isSelf && { onStartOfficial: () => start(true), onContinue: ({ official }) => start(official) })}
        />
      }
    >
      <HubIdentityHeader page={page} onEdit={() => setEditing(true)} />
      <RankCard
        page={page}
        onSelect={isSelf ? (period) => navigation.openBoard({ period, focusMe: true }) : undefined}
      />
      <PerformancePanel
        stats={stats}
        hidden={hidden}
        scope={scope}
        onScope={setScope}
        emptyAction={isSelf ? startAction(scope, start, t) : undefined}
      />
      <HonorWall honors={honors} self={isSelf} />
      {bio && <p className="hub-note">{t('drillUi.user.bioDisclaimer')}</p>}
      {isSelf && <DrillProfileSettingsDialog open={isEditing} onClose={() => setEditing(false)} />}
    </HubProfileLayout>
  )
}
