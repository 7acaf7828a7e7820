/*
 * Shows who a player is: picture, name, a line of facts, style tags and, outside the compact form,
 * the bio. Whose page it is decides what stands beside the name: the user's own page offers
 * editing, while another's shows the league tier and a follow button. The follow state comes from
 * the shared store where it is known there, and from the page otherwise. The bio measures itself
 * to decide whether it needs a button.
 */
import { ArrowUpRight, Pencil } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { FollowButton } from '#features/training-hub/follows/FollowButton.tsx'
import { useFollowStore } from '#features/training-hub/follows/followStore.ts'
import { LeagueTierBadge } from '#features/training-hub/honors/badges.tsx'
import type { DrillUserPage } from '#features/training-hub/model/hubModel.ts'
import { DrillAvatar } from './DrillAvatar.tsx'
import { SEPARATOR } from './hubTexts.ts'
import { StyleTagList } from './StyleTagList.tsx'

const AVATAR_PX = 48

interface HubIdentityHeaderProps {
  /**
   * The compact form also leaves out the note on the user's own page.
   */
  page: DrillUserPage
  /** In the side column, without the bio. */
  compact?: boolean
  /** Only on the user's own page. */
  onEdit?: () => void
  /**
   * Without it the button that leads to the full profile is not shown.
   */
  onViewProfile?: () => void
}

/** Who a player is. */
export function HubIdentityHeader({ page, compact = false, onEdit, onViewProfile }: HubIdentityHeaderProps) {
  const { t } = useI18n()
  const { userId, name, avatar, bio, isSelf, styleTags, rewardDays, league } = page
  const follow = useFollowStore((state) => state.players.get(userId))
  // Both values come from the same source, so the button and the number of followers cannot
  // contradict each other after a follow elsewhere on the page.
  const { following, count } = follow ?? { following: page.isFollowing, count: page.followerCount }
  // An unknown count is left out, while 0 followers is still told. Reward days are left out at 0
  // as well. The empty texts are filtered before joining, so no separator stands alone.
  const facts = [
    count === null ? '' : t('drillUi.follow.followers', { count }),
    rewardDays ? t('drillUi.user.rewardDays', { count: rewardDays }) : '',
  ]
  return (
    <section className="hub-identity">
      <div className="hub-identity__row">
        <DrillAvatar name={name} src={avatar} size={AVATAR_PX} />
        <div className="hub-identity__who">
          <div>
            <h2>{name}</h2>
            {!isSelf && <LeagueTierBadge tier={league?.tier} size="sm" />}
            <span className="hub-identity__actions">
              {isSelf ? (
                onEdit && <Action icon={Pencil} label={t('drillUi.user.edit')} onClick={onEdit} />
              ) : (
                <FollowButton publicId={userId} name={name} following={following} />
              )}
              {onViewProfile && (
                <Action icon={ArrowUpRight} label={t('drillUi.board.viewProfile')} onClick={onViewProfile} />
              )}
            </span>
          </div>
          <p>{facts.filter(Boolean).join(SEPARATOR)}</p>
        </div>
      </div>
      <StyleTagList tags={styleTags} />
      {!compact && isSelf && <p className="hub-note">{t('drillUi.user.selfNote')}</p>}
      {!compact && bio && <HubBio bio={bio} />}
    </section>
  )
}

/**
 * A button with only an icon, so its label serves both as the tooltip and as the name for screen
 * readers.
 */
function Action({ icon, label, onClick }: { icon: Glyph; label: string; onClick: () => void }) {
  return (
    <Tooltip content={label}>
      <IconButton size="sm" icon={<Icon icon={icon} />} aria-label={label} onClick={onClick} />
    </Tooltip>
  )
}

/** Three lines, and the rest on request. */
function HubBio({ bio }: { bio: string }) {
  const { t } = useI18n()
  const ref = useRef<HTMLParagraphElement>(null)
  const [isOpen, setOpen] = useState(false)
  const [overflows, setOverflows] = useState(false)
  // A layout effect measures before the browser paints, so the button does not pop in a moment
  // after the text. It runs again when the bio changes or is opened or folded.
  useLayoutEffect(() => {
    const paragraph = ref.current!
    // The text overflows when its full height exceeds the visible one. The extra pixel keeps
    // rounding from showing a button that would reveal nothing.
    const measure = () => setOverflows(paragraph.scrollHeight > paragraph.clientHeight + 1)
    // A narrower column wraps the text into more lines, so the need for the button can change
    // without a new render.
    const observer = new ResizeObserver(measure)
    observer.observe(paragraph)
    // The observer reports later, so the first result is taken directly.
    measure()
    return () => observer.disconnect()
  }, [bio, isOpen])
  // Once open, the text no longer overflows; without the check of isOpen the button would vanish
  // and the bio could not be folded again. When folded, data-open is undefined, which leaves the
  // attribute out.
  return (
    <>
      <p ref={ref} dir="auto" className="hub-bio" data-open={isOpen || undefined}>
        {bio}
      </p>
      {(overflows || isOpen) && (
        <Button size="xs" variant="ghost" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          {t(isOpen ? 'drillUi.user.bioLess' : 'drillUi.user.bioMore')}
        </Button>
      )}
    </>
  )
}
