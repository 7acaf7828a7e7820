import { ListChecks } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { LISTED_TASKS } from './firstRunTasks.ts'
import { closeFirstSteps, countDoneTasks, setFirstStepsAnchor, openFirstSteps, useFirstSteps } from './firstSteps.ts'

/** The status bar's count. It leaves once the user has seen that all is done, or wants no more of it. */
export function FirstStepsItem() {
  const { t } = useI18n()
  const list = useFirstSteps((state) => state.list)
  const isLoggedIn = useAuthStore((state) => state.isLoggedIn)
  const done = useOnboardingStore(countDoneTasks)
  const isRetired = useOnboardingStore(
    (state) => state.firstRunNeverShow || (state.firstRunSuccessCelebrated && done === LISTED_TASKS.length),
  )
  if (list === 'closed' && (isRetired || !isLoggedIn)) return null
  return (
    <Button
      ref={setFirstStepsAnchor}
      variant="ghost"
      size="xs"
      className="bar-button"
      icon={<Icon icon={ListChecks} size="sm" />}
      aria-haspopup="dialog"
      aria-expanded={list === 'requested'}
      // From the list that has opened by itself, the button leads on to the whole one, and takes the keyboard there.
      onClick={list === 'requested' ? closeFirstSteps : openFirstSteps}
    >
      {t('platformUi.firstRunTask.title')} {done}/{LISTED_TASKS.length}
    </Button>
  )
}
