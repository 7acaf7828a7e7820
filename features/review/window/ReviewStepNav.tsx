/*
 * Draws the way through the review: a list of steps, each with a number or a tick, a plan stop at
 * its end, and a holdings stop below the list. The marks are derived on each render from the
 * shared review store, by way of the workflow, reviewCompletionEvidence, contributionsOf and
 * holdingsReviewDone. The open step belongs to the parent, which passes it in and hears of clicks
 * through the two callbacks. After a step change an effect moves the focus along, if it was in
 * here.
 */
import { BriefcaseBusiness, Check, ListChecks } from 'lucide-react'
import { useEffect, useRef, type ComponentProps, type ReactNode } from 'react'
import { listTexts } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { listAsOneStop } from '#app/kit/focus/asOneStop.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import type { ReviewStepId } from '#packages/core/review/reviewMarkets.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { contributionsOf, holdingsReviewDone, reviewCompletionEvidence, reviewHoldingsOf } from './completion.ts'
import { isReviewCompleted, notesOf, useReviewDay, useReviewWorkflow } from './reviewDay.ts'
import { reviewStepsOf } from './reviewSteps.ts'
import './ReviewStepNav.css'

interface ReviewStepNavProps {
  /** Absent while the plan is shown. */
  activeStep: ReviewStepId | undefined
  onStepChange: (step: ReviewStepId) => void
  onPlan: () => void
}

/** The way through the day's review, with what is done. */
export function ReviewStepNav({ activeStep, onStepChange, onPlan }: ReviewStepNavProps) {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const workflow = useReviewWorkflow()
  const isPersisted = useReviewWorkspaceStore(isReviewCompleted)
  // Only the boolean leaves this selector. The filtered array made inside is new on each run, so
  // returning it would look like a change every time. A day without an entry gives undefined,
  // which holdingsReviewDone takes as an empty list of decisions.
  const isHoldingsDone = useReviewWorkspaceStore((review) =>
    holdingsReviewDone(
      notesOf(review).holdings,
      reviewHoldingsOf(review.holdings, reviewMarket),
      review.holdingReviewsByDate[review.reviewDate],
    ),
  )
  const route = useRef<HTMLElement>(null)
  // Left and right change the step, also while one of these buttons has the focus.
  useEffect(() => {
    // The focus moves only when it is already inside the nav, or a step change would pull it out
    // of the step's own fields. Effects run after the commit, so aria-current already sits on the
    // new stop, which is the plan when activeStep is undefined.
    if (route.current!.contains(document.activeElement)) {
      route.current!.querySelector<HTMLElement>('[aria-current]')?.focus()
    }
  }, [activeStep])
  const steps = reviewStepsOf(reviewMarket)
  const completion = reviewCompletionEvidence(workflow, t, reviewMarket)
  const contributions = contributionsOf(workflow)
  // With four steps of which two are done, and a persisted review, this gives 3 of a total of 5.
  // The plan is the extra one, and the holdings stop counts in neither number. Each key from
  // reviewStepsOf needs an entry in the completion record, or reading done throws.
  const completed = steps.filter(({ key }) => completion[key]!.done).length + Number(isPersisted)
  const total = steps.length + 1
  const planHint = t(isPersisted ? 'reviewFlow.stepNav.persisted' : 'reviewFlow.stepNav.planAfterPhases')
  const holdingsHint = t(isHoldingsDone ? 'reviewFlow.stepNav.holdingsDone' : 'reviewFlow.stepNav.holdingsHint')
  return (
    <aside ref={route} className="review-nav" aria-label={t('reviewFlow.common.reviewRoute')}>
      <ol ref={listAsOneStop} aria-label={t('reviewFlow.stepNav.stageAria')}>
        {steps.map(({ key, labelKey }, index) => {
          const { done, criteria, evidence } = completion[key]!
          const label = t(labelKey)
          // The market step gives no stocks and has no entry, hence the zero. A count can stand
          // beside a step without a tick, since stocks carried over from an earlier day count here
          // but not as work done.
          const count = contributions[key] ?? 0
          return (
            <li key={key}>
              <Stop
                isActive={key === activeStep}
                mark={done ? <Icon icon={Check} /> : index + 1}
                label={label}
                hint={t('reviewFlow.stepNav.stepTooltip', { label, criteria })}
                aria-label={done ? listTexts([label, evidence]) : undefined}
                onClick={() => onStepChange(key)}
              >
                {count > 0 && (
                  <small title={t('reviewFlow.stepNav.contribution', { count })} className="review-nav__count">
                    +{count}
                  </small>
                )}
              </Stop>
            </li>
          )
        })}
        <li>
          <Stop
            isActive={!activeStep}
            mark={<Icon icon={isPersisted ? Check : ListChecks} />}
            label={t('reviewFlow.common.battlePlan')}
            hint={planHint}
            aria-label={listTexts([t('reviewFlow.common.battlePlan'), planHint])}
            onClick={onPlan}
          />
        </li>
      </ol>
      <p aria-label={t('reviewFlow.stepNav.completedAria', { count: completed })} role="note">
        {t('reviewFlow.stepNav.completedCount', { completed, total })}
      </p>
      <Stop
        isActive={activeStep === 'holdings'}
        mark={<Icon icon={isHoldingsDone ? Check : BriefcaseBusiness} />}
        label={t('reviewFlow.stepNav.holdingsAnalysis')}
        hint={holdingsHint}
        aria-label={listTexts([t('reviewFlow.stepNav.holdingsAnalysis'), holdingsHint])}
        onClick={() => onStepChange('holdings')}
      />
    </aside>
  )
}

interface StopProps extends Pick<ComponentProps<'button'>, 'aria-label' | 'onClick'> {
  isActive: boolean
  mark: ReactNode
  label: string
  hint: string
  children?: ReactNode
}

/**
 * The rest holds aria-label and onClick. With aria-label undefined, the button is named by its
 * visible label and count, as the mark is hidden from assistive technology. A given aria-label
 * replaces that content as the name.
 */
function Stop({ isActive, mark, label, hint, children, ...rest }: StopProps) {
  return (
    <Tooltip content={hint} placement="right">
      <button type="button" className="review-nav__stop" aria-current={isActive ? 'step' : undefined} {...rest}>
        <span className="review-nav__mark" aria-hidden>
          {mark}
        </span>
        <span className="review-nav__label">{label}</span>
        {children}
      </button>
    </Tooltip>
  )
}
