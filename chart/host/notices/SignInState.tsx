/*
 * Shows an empty state with the caller's texts and a button that opens the account modal. The
 * button is offered only where the page has the `account-dialog` part.
 */
import { LogIn } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { hasPagePart } from '#app/platform/pageParts.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'

interface SignInStateProps {
  title: string
  description?: string
  className?: string
}

/** Takes the place of a chart whose data needs an account. */
export function SignInState(texts: SignInStateProps) {
  const { t } = useI18n()
  // The store is read at the click, so the component needs no subscription to it.
  const signIn = { label: t('chartUi.intraday.signIn'), onClick: () => useAppStore.getState().openAccountModal() }
  return (
    <EmptyState {...texts} icon={<Icon icon={LogIn} size="lg" />} action={hasPagePart('account-dialog') && signIn} />
  )
}
