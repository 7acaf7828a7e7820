// The parts that the community's pages share.
import { ArrowLeft, Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { firstGrapheme } from '#app/kit/interaction/firstGrapheme.ts'
import { AvatarImg } from '#features/account/AvatarImg.tsx'
import { SignInPrompt } from '#features/account/SignInPrompt.tsx'
import { normalizeAvatarUrl } from '#services/auth/api/authReplies.ts'
import './CommunityPage.css'

interface CommunityPageProps {
  title: ReactNode
  /** They stand after the title. */
  marks?: ReactNode
  onBack: () => void
  children: ReactNode
}

/** A page that lies over the gallery's tabs. It takes the focus, because the row that opened it is hidden now. */
export function CommunityPage({ title, marks, onBack, children }: CommunityPageProps) {
  const { t } = useI18n()
  return (
    <section className="community-page">
      <header>
        <IconButton
          autoFocus
          icon={<Icon icon={ArrowLeft} />}
          aria-label={t('accountUi.community.common.back')}
          onClick={onBack}
        />
        <h3>{title}</h3>
        {marks}
      </header>
      {children}
    </section>
  )
}

export function SignInToCommunity() {
  const { t } = useI18n()
  return (
    <SignInPrompt
      icon={Users}
      title={t('accountUi.community.common.signInTitle')}
      description={t('accountUi.community.common.signInHint')}
    />
  )
}

export function PersonAvatar({ name, avatar }: { name: string; avatar: string | undefined }) {
  return (
    <span className="community-avatar" aria-hidden>
      <AvatarImg src={normalizeAvatarUrl(avatar)} fallback={firstGrapheme(name).toUpperCase()} />
    </span>
  )
}
