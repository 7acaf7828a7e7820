/*
 * Asks a few optional questions in a dialog and sends what was chosen, or word that the survey was
 * skipped. Each question holds at most one answer, and the free text belongs to the referral
 * source "other". Submitting waits for the request and closes the dialog once it succeeds, while
 * skipping closes at once and lets the request finish on its own. Dismissing the dialog takes the
 * same path as the skip button.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { SettingItem } from '#app/kit/settings/SettingItem.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import {
  SURVEY_OPTIONS,
  SURVEY_OTHER_MAX_LENGTH,
  SURVEY_QUESTIONS,
  type SurveyAnswers,
  type SurveyQuestion,
} from '#packages/core/wire/support.ts'
import { submitProfileSurvey } from './surveyStore.ts'

const log = createLogger('Survey')

export function OnboardingSurveyDialog({ open, onClose }: { open: boolean; onClose: () => void }) {
  const { t } = useI18n()
  const [answers, setAnswers] = useState<SurveyAnswers>({})
  const [other, setOther] = useState('')
  // The markup compares the error with undefined, so a failure with an empty message still shows,
  // with the general text in its place.
  const { run, isRunning, error } = useAction()
  // An answer taken back stays as a key with the value undefined, so the values are tested and not
  // the number of keys.
  const hasAnswer = Object.values(answers).some(Boolean)

  function choose(question: SurveyQuestion, value: string): void {
    // A second click on the chosen value takes it back, as the buttons work like toggles.
    setAnswers({ ...answers, [question]: answers[question] === value ? undefined : value })
    // The text field shows only for "other". Emptying it here keeps text typed for "other" from
    // being sent along with a different source.
    if (question === 'referralSource') setOther('')
  }

  // Does not wait for the request, so a slow or failing connection can't hold the user in the
  // dialog.
  function skip(): void {
    // The survey then comes again at the next start.
    submitProfileSurvey({ skipped: true }).catch((failure) => log.debug('The skip was not stored.', failure))
    onClose()
  }

  // With no answer chosen this sends the same body as a skip, but unlike skip it closes only after
  // the request succeeds. Blank free text goes out as undefined.
  const submit = () =>
    run(() =>
      submitProfileSurvey(
        hasAnswer ? { ...answers, referralSourceOther: other.trim() || undefined } : { skipped: true },
      ).then(onClose),
    )
  return (
    <TitledDialog
      open={open}
      onOpenChange={skip}
      size="md"
      title={t('shellUi.onboarding.title')}
      description={t('shellUi.onboarding.subtitle')}
    >
      <DialogBody>
        {SURVEY_QUESTIONS.map((question) => (
          <div key={question} role="group" aria-label={t(`shellUi.onboarding.${question}.label`)}>
            <SettingItem layout="stacked" label={t(`shellUi.onboarding.${question}.label`)}>
              {SURVEY_OPTIONS[question].map((value) => (
                <Button
                  key={value}
                  size="sm"
                  aria-pressed={answers[question] === value}
                  icon={answers[question] === value && <Icon icon={Check} size="sm" />}
                  onClick={() => choose(question, value)}
                >
                  {t(`shellUi.onboarding.${question}.${value}`)}
                </Button>
              ))}
            </SettingItem>
          </div>
        ))}
        {answers.referralSource === 'other' && (
          <Input
            autoFocus
            fullWidth
            aria-label={t('shellUi.onboarding.referralOtherPlaceholder')}
            placeholder={t('shellUi.onboarding.referralOtherPlaceholder')}
            maxLength={SURVEY_OTHER_MAX_LENGTH}
            suffix={`${other.length}/${SURVEY_OTHER_MAX_LENGTH}`}
            value={other}
            onChange={(event) => setOther(event.target.value)}
          />
        )}
        {error !== undefined && <ErrorLine>{error || t('shellUi.onboarding.submitFailed')}</ErrorLine>}
      </DialogBody>
      <DialogFooter>
        <Button variant="ghost" onClick={skip}>
          {t('shellUi.onboarding.skip')}
        </Button>
        <Button variant={hasAnswer ? 'primary' : 'secondary'} disabled={isRunning} onClick={submit}>
          {t(isRunning ? 'shellUi.onboarding.submitting' : 'shellUi.onboarding.submit')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
