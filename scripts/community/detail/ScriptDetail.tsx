/*
 * Shows one community script and lets a reader install, fork, favourite, share or report it.
 * ScriptDetail starts the load, but the content arrives through the shared community store: the
 * loader's answer only says how the load went. Once the store holds the matching detail,
 * DetailBody lays it out, asks for the author's profile and mounts the actions, versions and
 * comments. Effect cleanups clear the held detail and author when the script or author changes or
 * the page closes. Forking runs outside the components and reports through one toast, which it
 * opens first and rewrites with the result.
 */
import { Flag, GitFork, Lock } from 'lucide-react'
import { useCallback, useEffect, useEffectEvent, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Badge } from '#app/kit/button/Badge.tsx'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useAction, useAnswer } from '#app/kit/loading/useAnswer.ts'
import { useReturnRetry } from '#app/kit/loading/useReturnRetry.ts'
import { InlineNotice } from '#app/kit/status/InlineNotice.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import type { CommunityScriptDetail } from '#packages/core/wire/community.ts'
import { CommunityCopyLinkButton, FavoriteButton, FollowButton } from '#scripts/community/communityButtons.tsx'
import { InstallButton, toggleFavoriteOrTell } from '#scripts/community/communityButtons.tsx'
import {
  communityKindLabels,
  formatCommunityDate,
  formatCount,
  LICENSE_LABEL_KEYS,
  nameOf,
} from '#scripts/community/communityLabels.ts'
import { CommunityPage, PersonAvatar } from '#scripts/community/CommunityPage.tsx'
import { useCommunityStore, type LoadOutcome } from '#scripts/community/CommunityStore.ts'
import { StrategyCatalog } from '#scripts/library/catalog/StrategyCatalog.ts'
import { ReportScriptDialog } from './ReportScriptDialog.tsx'
import { ScriptComments } from './ScriptComments.tsx'
import './ScriptDetail.css'

/**
 * Screen time, in milliseconds, for the toast of a failed or empty fork. A successful fork passes
 * no duration of its own.
 */
const FORK_FAILURE_MS = 5000

interface ScriptDetailProps {
  scriptId: string
  isInstalling: boolean
  onInstall: () => void
  onViewAuthor: (authorId: string) => void
  /** Without it the page itself says that the script cannot be shown. */
  onUnavailable?: (reason: LoadOutcome) => void
  onBack: () => void
}

export function ScriptDetail(props: ScriptDetailProps) {
  const { scriptId, onUnavailable, onBack } = props
  const { t } = useI18n()
  // The store has one slot for a detail, so the id is compared before use. Without that check, the
  // previous script could show under a new scriptId; with it, a mismatch gives null and the page
  // falls back to the skeleton or an error.
  const detail = useCommunityStore(({ scriptDetail }) => (scriptDetail?.id === scriptId ? scriptDetail : null))
  // The callback gives the loader an identity that changes only with scriptId. An inline function
  // would be a new one on each render.
  const { value, isLoading, reload } = useAnswer(useCallback(() => loadDetail(scriptId), [scriptId]))
  // An outcome other than 'loaded' is kept as the failure itself, so the code below can tell
  // 'not-found' from 'failed'. While a load runs there is no failure, which lets a retry show the
  // skeleton instead of the old error.
  const failure = isLoading || value === 'loaded' ? undefined : value
  // The first argument has three states: undefined while loading, true after 'failed', and false
  // after 'loaded' or 'not-found'. A script that was not found therefore does not count as a
  // failed load here.
  useReturnRetry(isLoading ? undefined : failure === 'failed', reload)
  // The effect event calls the newest onUnavailable without making it a dependency. The effect
  // below then runs when the failure changes, not whenever a parent passes a new function.
  const report = useEffectEvent((reason: LoadOutcome) => onUnavailable?.(reason))
  useEffect(() => {
    if (failure) report(failure)
  }, [failure])
  // Nothing happens when this effect starts. It hands clearDetail to React as the cleanup, so the
  // held detail is dropped when scriptId changes or the page unmounts.
  useEffect(() => useCommunityStore.getState().clearDetail, [scriptId])
  // The order of the tests matters: a detail that is present wins over a failure, so readable
  // content stays up. After that, 'not-found' gets a message without a retry, other failures get
  // one with a retry, and the skeleton is left for a load still under way.
  return (
    <CommunityPage title={detail?.title} marks={detail && <DetailMarks detail={detail} />} onBack={onBack}>
      {detail ? (
        <DetailBody {...props} detail={detail} />
      ) : failure === 'not-found' ? (
        <ErrorState errorType="unavailable" message={t('accountUi.community.share.linkUnavailable')} />
      ) : failure ? (
        <ErrorState message={t('accountUi.community.gallery.detailLoadFailed')} onRetry={reload} />
      ) : (
        <div className="community-page__body">
          <SkeletonRows label={t('common.loading')} />
        </div>
      )}
    </CommunityPage>
  )
}

/**
 * Starts both requests side by side but returns the outcome of the detail alone. The user status
 * is deliberately not awaited, so a slow answer there does not hold up the page.
 */
function loadDetail(scriptId: string): Promise<LoadOutcome> {
  const { loadScriptDetail, loadUserStatus } = useCommunityStore.getState()
  void loadUserStatus(scriptId)
  return loadScriptDetail(scriptId)
}

/**
 * The kind has a badge in every case, and the other three conditions are independent of each
 * other. A private, closed-source script that was removed shows four badges.
 */
function DetailMarks({ detail }: { detail: CommunityScriptDetail }) {
  const { t } = useI18n()
  return (
    <>
      <Badge>{communityKindLabels(detail.kind).kindLabel}</Badge>
      {detail.visibility === 'private' && <Badge>{t('accountUi.community.visibility.private')}</Badge>}
      {!detail.sourceVisible && <Badge>{t('accountUi.community.common.closedSource')}</Badge>}
      {detail.status === 'removed' && <Badge tone="danger">{t('accountUi.community.myPublished.filterRemoved')}</Badge>}
    </>
  )
}

function DetailBody(props: ScriptDetailProps & { detail: CommunityScriptDetail }) {
  const { detail, onViewAuthor } = props
  const { id, author, description, authorContact, tags, script } = detail
  const { t } = useI18n()
  // The profile is used only if it belongs to this author, since the store has a single slot for
  // it. Until then the follow button is left out, while name and avatar come from the detail and
  // show at once.
  const profile = useCommunityStore(({ authorProfile }) => (authorProfile?.id === author.id ? authorProfile : null))
  // Loading and clearing are paired on the author's id: the returned clearAuthor runs before the
  // next author's load starts, and also on unmount.
  useEffect(() => {
    void useCommunityStore.getState().loadAuthorProfile(author.id)
    return useCommunityStore.getState().clearAuthor
  }, [author.id])
  const facts = [
    t('accountUi.community.common.installs', { n: formatCount(detail.installs) }),
    t('accountUi.community.common.favorites', { n: formatCount(detail.favoriteCount) }),
    t('accountUi.community.common.forks', { n: formatCount(detail.forkCount) }),
    t(LICENSE_LABEL_KEYS[detail.license]),
  ]
  return (
    <div className="community-page__body">
      <div className="community-section">
        <div className="community-line">
          <button type="button" className="script-detail__author" onClick={() => onViewAuthor(author.id)}>
            <PersonAvatar name={nameOf(author)} avatar={author.avatar} />
            {nameOf(author)}
          </button>
          {profile && <FollowButton author={profile} />}
          <span className="community-note community-line__end">{facts.join(' · ')}</span>
        </div>
        {description && <p className="community-text">{description}</p>}
        {tags.length > 0 && <p className="community-note">{tags.join(' · ')}</p>}
        {authorContact && (
          <p className="community-note community-text">
            {t('accountUi.community.detail.contact', { contact: authorContact })}
          </p>
        )}
        <DetailActions {...props} />
      </div>
      {script ? (
        <pre className="community-code" tabIndex={0} role="group" aria-label={t('accountUi.community.detail.code')}>
          {script.code}
        </pre>
      ) : (
        <InlineNotice tone="neutral" icon={Lock}>
          {communityKindLabels(detail.kind).closedSourceTitle}
        </InlineNotice>
      )}
      <VersionHistory scriptId={id} />
      <ScriptComments scriptId={id} authorId={author.id} comments={detail.comments} />
    </div>
  )
}

/**
 * Install and fork need the source, so they appear only if the detail carries a script. Without
 * one, favourite, link and report remain; a removed script also loses the link button.
 */
function DetailActions({ detail, isInstalling, onInstall }: ScriptDetailProps & { detail: CommunityScriptDetail }) {
  const { id, kind, title, script, status } = detail
  const { t } = useI18n()
  // As long as no user status is in the store this is undefined, which leaves the report button
  // enabled with its normal label.
  const hasReported = useCommunityStore(({ userStatus }) => userStatus?.hasReported)
  const [isReporting, setIsReporting] = useState(false)
  const forking = useAction()
  return (
    <div className="community-line">
      {script && (
        <>
          <InstallButton variant="primary" size="md" kind={kind} isInstalling={isInstalling} onInstall={onInstall} />
          <Button
            variant="secondary"
            icon={<Icon icon={GitFork} size="sm" />}
            onClick={() => forking.run(() => fork(id))}
          >
            {t('accountUi.community.detail.fork')}
          </Button>
        </>
      )}
      <FavoriteButton isFavorited={detail.isFavorited} onToggle={() => toggleFavoriteOrTell(detail)} />
      {status !== 'removed' && <CommunityCopyLinkButton scriptId={id} title={title} size="md" announce />}
      <Button
        variant="ghost"
        className="community-line__end"
        icon={<Icon icon={Flag} size="sm" />}
        disabled={hasReported}
        onClick={() => setIsReporting(true)}
      >
        {t(hasReported ? 'accountUi.community.detail.reported' : 'accountUi.community.detail.report')}
      </Button>
      {isReporting && <ReportScriptDialog scriptId={id} scriptTitle={title} onClose={() => setIsReporting(false)} />}
    </div>
  )
}

/** Saves the service's copy as the user's own script. */
async function fork(scriptId: string): Promise<void> {
  // The id returned here is what showForkOutcome needs to turn this same toast into the result, so
  // the toast has to be opened before any work starts.
  const toastId = notify.loading(t('accountUi.community.detail.forking'))
  try {
    const copy = await useCommunityStore.getState().forkScript(scriptId)
    // A missing copy is turned into an exception so that it takes the same way out as a thrown
    // error: the catch below shows this text as the toast's description.
    if (!copy) throw new Error(t('accountUi.community.gallery.loadNetworkFailed'))
    const { code, kind, title } = copy
    // A copy without code is not saved and ends as 'empty'. Otherwise the save is awaited before
    // success is told, so a rejected save reaches the catch and not the success toast.
    if (code)
      await StrategyCatalog.addScriptAndPersist({ title: t('scriptingUi.catalog.forkCopy', { title }), code, kind })
    showForkOutcome(toastId, code ? 'success' : 'empty')
  } catch (error) {
    showForkOutcome(toastId, { error })
  }
}

/**
 * Maps the end of a fork to its toast. The two plain outcomes are strings; a failure is an object
 * because it must carry the error whose message is shown.
 */
function showForkOutcome(toastId: string, outcome: 'success' | 'empty' | { error: unknown }): void {
  // Spread into both unsuccessful cases. The const assertion keeps the type as the literal
  // 'error', where a plain object would widen it to string.
  const failed = { type: 'error', duration: FORK_FAILURE_MS } as const
  if (outcome === 'success') {
    const description = t('platformUi.toast.forkSuccessDesc')
    notify.update(toastId, { type: 'success', title: t('platformUi.toast.forkSuccessTitle'), description })
  } else if (outcome === 'empty') notify.update(toastId, { ...failed, title: t('platformUi.toast.forkEmpty') })
  else
    notify.update(toastId, {
      ...failed,
      title: t('platformUi.toast.forkFailed'),
      description: messageOf(outcome.error),
    })
}

function VersionHistory({ scriptId }: { scriptId: string }) {
  const { t } = useI18n()
  const versions = useCommunityStore((state) => state.versions)
  // An empty currentVersion falls through to the version of the loaded detail, and with neither
  // the text gets an empty string. For example, '' with a detail at '1.2' gives '1.2'.
  const version = useCommunityStore((state) => state.currentVersion || state.scriptDetail?.version) ?? ''
  // React takes what an effect returns as its cleanup, so void discards the promise and makes the
  // arrow return undefined.
  useEffect(() => void useCommunityStore.getState().loadVersions(scriptId), [scriptId])
  // No loading state is kept here, so an empty list shows this note whatever the reason for it.
  if (versions.length === 0) {
    return <p className="community-note">{t('accountUi.community.versionHistory.empty', { version })}</p>
  }
  // The badge for the latest version goes to the first entry, so the list must come with the
  // newest version first. An entry with an empty changelog gets a substitute text in the quieter
  // note style.
  return (
    <section className="community-section">
      <h4>{t('accountUi.community.versionHistory.title', { version })}</h4>
      <ol className="version-history">
        {versions.map((entry, index) => (
          <li key={entry.id}>
            <b>v{entry.version}</b>
            {index === 0 && <Badge>{t('accountUi.community.versionHistory.latest')}</Badge>}
            <span className={entry.changelog ? 'community-text' : 'community-note'}>
              {entry.changelog || t('accountUi.community.versionHistory.noChangelog')}
            </span>
            <time className="community-note community-line__end">{formatCommunityDate(entry.createdAt)}</time>
          </li>
        ))}
      </ol>
    </section>
  )
}
