import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { requestLogin } from './requestLogin.ts'

interface SignInPromptProps {
  /** That of the screen. */
  icon: Glyph
  title: string
  description?: string
  /** Where the screen's own texts name the button. */
  actionLabel?: string
  /** Opens the screen again, where a change of user closes it. */
  afterwards?: () => void
}

/** Takes the place of a screen that needs an account. A sign-in leads back to the screen. */
export function SignInPrompt({ icon, actionLabel, afterwards, ...texts }: SignInPromptProps) {
  const { t } = useI18n()
  return (
    <EmptyState
      {...texts}
      icon={<Icon icon={icon} size="lg" />}
      action={
        hasPagePart('account-dialog') && {
          label: actionLabel ?? t('shellUi.userStatus.login'),
          onClick: () => requestLogin('account', { thenBack: true, afterwards }),
        }
      }
    />
  )
}
