/*
 * Manages the list of people who may view a script. The list is loaded into local state, and it
 * changes only after the service has answered, so a failed request leaves the shown list as it
 * was. An undefined list means that it has not arrived, which keeps adding locked; an empty one
 * means that nobody has been added. Failures of loading, adding and removing all go through the
 * same toast helper.
 */
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { COMMUNITY_LIMITS, type ScriptViewer } from '#packages/core/wire/community.ts'
import { formatCommunityDate } from '#scripts/community/communityLabels.ts'
import { PersonAvatar } from '#scripts/community/CommunityPage.tsx'
import { communityRequest } from '#scripts/community/communityRequest.ts'
import { readThroughOutage } from '#services/http/readThroughOutage.ts'

const MAX_ACCOUNT_LENGTH = 120

/**
 * The request path as separate segments. Removing a viewer appends the user's id as one more
 * segment.
 */
const viewersPathOf = (scriptId: string) => ['my', 'scripts', scriptId, 'viewers']
/**
 * Called with a key, it returns the handler for a failure. The fallback is translated only when
 * something fails, and is used only if the failure has no message of its own.
 */
const tellFailure = (fallbackKey: string) => (failure: unknown) => notify.error(messageOf(failure) || t(fallbackKey))

/** Who sees a private script. Each change holds at once, without the form's Save. */
export function ScriptViewersPanel({ scriptId }: { scriptId: string }) {
  const { t } = useI18n()
  const [viewers, setViewers] = useState<ScriptViewer[]>()
  const [account, setAccount] = useState('')
  const [status, setStatus] = useState('')
  const adding = useAction()
  // The value returned by readThroughOutage serves as the effect's cleanup, run before the list of
  // another script is requested and on unmount.
  useEffect(
    () =>
      readThroughOutage(
        () => communityRequest<ScriptViewer[]>(viewersPathOf(scriptId)),
        setViewers,
        tellFailure('accountUi.community.share.viewersLoadFailed'),
      ),
    [scriptId],
  )

  async function add(): Promise<void> {
    // The disabled button does not cover the Enter key, so blank text has to be stopped here as
    // well.
    if (!account.trim()) return
    setStatus('')
    const body = { account: account.trim() }
    const viewer = await communityRequest<ScriptViewer>(viewersPathOf(scriptId), { method: 'POST', body })
    // Duplicates can be recognised only after the answer, because the typed account is free text
    // while the list is keyed by userId. A known viewer gets a note; a new one goes to the top,
    // for example B added to [A] gives [B, A].
    if (viewers?.some(({ userId }) => userId === viewer.userId)) {
      setStatus(t('accountUi.community.share.viewersAlready', { name: viewer.displayName }))
    } else setViewers((list = []) => [viewer, ...list])
    // Reached only when the request succeeded. After a failure the typed account stays in the
    // field and can be corrected.
    setAccount('')
  }

  // The row disappears once the deletion is confirmed. If the request fails, the exception skips
  // the update and reaches ViewerRow, which reports it.
  async function remove(userId: string): Promise<void> {
    await communityRequest([...viewersPathOf(scriptId), userId], { method: 'DELETE' })
    setViewers((list) => list?.filter((viewer) => viewer.userId !== userId))
  }

  // Shared by the button and the Enter key. The catch sits inside the action, so a failure becomes
  // a toast and the action itself ends normally.
  const startAdding = () => adding.run(() => add().catch(tellFailure('accountUi.community.share.viewersAddFailed')))
  // Until the list is here, an added viewer could be overwritten by it.
  const isLocked = !viewers || viewers.length >= COMMUNITY_LIMITS.viewers
  // The status line shows the last note, or the empty text once a loaded list has no entries. The
  // double negation before the list matters, since React would print a bare length of 0 as text.
  return (
    <section className="community-section">
      <h4 className="community-line">
        {t('accountUi.community.share.viewersTitle')}
        <span className="community-note">
          {viewers && t('accountUi.community.share.viewersCount', { count: viewers.length })}
        </span>
      </h4>
      <p className="community-note">{t('accountUi.community.share.viewersHint')}</p>
      <div className="community-line">
        <Input
          className="community-line__fill"
          disabled={isLocked}
          maxLength={MAX_ACCOUNT_LENGTH}
          aria-label={t('accountUi.community.share.viewersInputLabel')}
          placeholder={t('accountUi.community.share.viewersInputLabel')}
          value={account}
          onChange={(event) => {
            setAccount(event.target.value)
            // The note speaks of the account entered before, so it goes away with the next edit.
            setStatus('')
          }}
          onKeyDown={(event) => event.key === 'Enter' && !isComposingKeyEvent(event) && startAdding()}
        />
        <Button
          variant="secondary"
          disabled={isLocked || !account.trim()}
          loading={adding.isRunning}
          onClick={startAdding}
        >
          {t('accountUi.community.share.viewersAdd')}
        </Button>
      </div>
      {(status || viewers?.length === 0) && (
        <p className="community-note" role="status">
          {status || t('accountUi.community.share.viewersEmpty')}
        </p>
      )}
      {!!viewers?.length && (
        <ul>
          {viewers.map((viewer) => (
            <ViewerRow key={viewer.userId} viewer={viewer} onRemove={() => remove(viewer.userId)} />
          ))}
        </ul>
      )}
    </section>
  )
}

/**
 * Each row has its own action state, so removing one viewer disables that row's button and leaves
 * the others usable.
 */
function ViewerRow({ viewer, onRemove }: { viewer: ScriptViewer; onRemove: () => Promise<void> }) {
  const { t } = useI18n()
  const { run, isRunning } = useAction()
  const { displayName: name, avatar, addedAt } = viewer
  return (
    <li className="community-line">
      <PersonAvatar name={name} avatar={avatar} />
      {name}
      <span className="community-note community-line__end">
        {t('accountUi.community.share.viewersAddedAt', { date: formatCommunityDate(addedAt) })}
      </span>
      <IconButton
        size="sm"
        icon={<CloseIcon size="sm" />}
        title={t('accountUi.community.share.viewersRemove')}
        aria-label={t('accountUi.community.share.viewersRemoveAria', { name })}
        disabled={isRunning}
        onClick={() => run(() => onRemove().catch(tellFailure('accountUi.community.share.viewersRemoveFailed')))}
      />
    </li>
  )
}
