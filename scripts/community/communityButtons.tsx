/*
 * Buttons that act on a community script or its author. Installing and starring are left to the
 * caller's callback, with a helper here that asks the community store for the star, while
 * following goes to the store directly. A null from the store means the request failed and becomes
 * an error toast. Neither the star nor the follow button keeps the new state itself: both draw
 * what their props say, so their look changes once the parent passes fresh data. The copy button
 * does hold state, a count of clicks that drives its timed confirmation.
 */
import { Check, Download, Link, Lock, Star } from 'lucide-react'
import { useEffect, useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { listTexts } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button, type ButtonProps } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { nameWithShownText } from '#app/kit/button/nameWithShownText.ts'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import { toastCopyFailed } from '#app/kit/toast/commonToasts.ts'
import { notify } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { AuthorProfile, CommunityScript } from '#packages/core/wire/community.ts'
import type { ScriptKind } from '#packages/core/wire/scriptSync.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { buildScriptShareLink } from '#services/links/siteLinks.ts'
import { communityKindLabels } from './communityLabels.ts'
import { useCommunityStore } from './CommunityStore.ts'
import './CommunityPage.css'

/**
 * How long the confirmation stays after the latest successful copy.
 */
const COPIED_MS = 2000

interface InstallButtonProps extends Pick<ButtonProps, 'variant' | 'size'> {
  /** The script's, in a list: only by their names does a screen reader tell its buttons apart. */
  title?: string
  kind: ScriptKind
  isInstalling: boolean
  /**
   * Disables the button outright. An install under way leaves it enabled, and the click handler
   * drops the click instead.
   */
  isClosed?: boolean
  onInstall: () => void
}

export function InstallButton(props: InstallButtonProps) {
  // What is left in look is the variant and the size. They are spread after the defaults, so the
  // caller's choice wins.
  const { title, kind, isInstalling, isClosed = false, onInstall, ...look } = props
  const { t } = useI18n()
  const labels = communityKindLabels(kind)
  const isBlocked = isClosed || isInstalling
  // If the script is both closed and installing, the loading words and the spinner win here, while
  // the tooltip still explains the closed source.
  const blockedLabel = isInstalling ? labels.loading : t('accountUi.community.common.closedSource')
  // A blocked button shows its icon without text, so this label, given as aria-label, is what
  // still names it.
  const label = isBlocked ? blockedLabel : labels.compactAction
  return (
    <Tooltip content={isClosed ? t('accountUi.community.common.closedSourceImportBlocked') : labels.action}>
      <Button
        variant="secondary"
        size="sm"
        {...look}
        className="community-install"
        disabled={isClosed}
        aria-label={title ? listTexts([label, title]) : label}
        icon={isInstalling ? <Spinner size="sm" decorative /> : <Icon icon={isClosed ? Lock : Download} size="sm" />}
        onClick={() => !isBlocked && onInstall()}
      >
        {!isBlocked && labels.compactAction}
      </Button>
    </Tooltip>
  )
}

interface FavoriteButtonProps {
  /** The script's, in a list. */
  title?: string
  isFavorited: boolean
  /**
   * Its result is not read here. A caller has to report a failure itself, as toggleFavoriteOrTell
   * does.
   */
  onToggle: () => Promise<unknown>
}

/** A second click waits for the first, because two requests could cross. */
export function FavoriteButton({ title, isFavorited, onToggle }: FavoriteButtonProps) {
  const { t } = useI18n()
  const { run } = useAction()
  const label = t(isFavorited ? 'accountUi.community.common.unfavorite' : 'accountUi.community.common.favorite')
  return (
    <IconButton
      className="community-star"
      icon={<Icon icon={Star} />}
      title={label}
      aria-label={title ? listTexts([label, title]) : label}
      aria-pressed={isFavorited}
      onClick={() => run(onToggle)}
    />
  )
}

/** Resolves to the new state, or to null after telling the user that it failed. */
export async function toggleFavoriteOrTell({
  id,
  isFavorited: wasFavorited,
}: Pick<CommunityScript, 'id' | 'isFavorited'>): Promise<boolean | null> {
  // Asks for the opposite of the state passed in: a script with isFavorited false is sent as true.
  // The check below compares with null strictly, because false is the good answer to taking a star
  // back.
  const isFavorited = await useCommunityStore.getState().toggleFavorite(id, !wasFavorited)
  if (isFavorited === null) notify.error(t('accountUi.community.gallery.favoriteFailed'))
  return isFavorited
}

export function FollowButton({ author: { id, isFollowing } }: { author: AuthorProfile }) {
  const { t } = useI18n()
  const { run } = useAction()
  // Signed out, the user's id is undefined and equals no author's id, so the button is shown.
  const isSelf = useAuthStore((state) => state.user?.id === id)
  async function toggle(): Promise<void> {
    const following = await useCommunityStore.getState().toggleFollowAuthor(id, !isFollowing)
    // A plain falsy check would report each successful unfollow as a failure, since that answers
    // false.
    if (following === null) notify.error(t('accountUi.community.author.followFailed'))
  }
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (isSelf) return null
  return (
    <Button variant="secondary" size="sm" onClick={() => run(toggle)}>
      {t(isFollowing ? 'accountUi.community.author.unfollow' : 'accountUi.community.author.follow')}
    </Button>
  )
}

interface CopyLinkProps extends Pick<ButtonProps, 'size' | 'variant'> {
  scriptId: string
  title: string
  /**
   * Makes the button a polite live region, so that a screen reader reads out the change of its
   * label. Off unless asked for.
   */
  announce?: boolean
}

export function CommunityCopyLinkButton(props: CopyLinkProps) {
  const { scriptId, title, size = 'xs', variant = 'ghost', announce = false } = props
  const { t } = useI18n()
  /** The clicks since the button last showed its link. Each starts the timer anew. */
  const [copies, setCopies] = useState(0)
  // A count rather than a flag, because setting true twice would not run the effect again. With a
  // second copy 1500 ms after the first, the first timer is cleared and the confirmation lasts
  // until 3500 ms. The cleanup also stops the timer when the button is removed.
  useEffect(() => {
    if (copies === 0) return undefined
    const timer = setTimeout(() => setCopies(0), COPIED_MS)
    return () => clearTimeout(timer)
  }, [copies])

  async function copy(): Promise<void> {
    // The community lives on the operations service, which also serves the page.
    const link = buildScriptShareLink(scriptId, new URL(resolveOperationsUrl('/'), location.href).origin)
    if (!link) return
    try {
      // Writing can be refused by the browser, and navigator.clipboard is missing on insecure
      // pages. Both end in the catch, so the count rises after a real copy alone.
      await navigator.clipboard.writeText(link)
      setCopies((count) => count + 1)
    } catch {
      toastCopyFailed()
    }
  }

  const label = t(copies > 0 ? 'accountUi.community.share.copied' : 'accountUi.community.share.copyLink')
  return (
    <Button
      size={size}
      variant={variant}
      icon={<Icon icon={copies > 0 ? Check : Link} size="sm" />}
      aria-label={nameWithShownText(t('accountUi.community.share.copyLinkAria', { title }), label)}
      aria-live={announce ? 'polite' : undefined}
      onClick={() => void copy()}
    >
      {label}
    </Button>
  )
}
