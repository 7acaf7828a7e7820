/*
 * Shows the review in one of two ways: as steps that end in a plan, or as canvases. The header and
 * market switch stay in both, while the mode decides what lies below them. The stored step passes
 * through a check against the market, and the result drives the step navigation, the arrow keys
 * and the plan. Opening the plan depends on how many watched stocks still block it, whether the
 * user asks for it here or a request arrives through the store.
 */
import { ClipboardCheck, Maximize2, Minimize2, Minus } from 'lucide-react'
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { hasCommandModifier, isComposingKeyEvent, takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { LateBoundary } from '#app/kit/loading/LateBoundary.tsx'
import { lazyWithRetry } from '#app/kit/loading/lazyWithRetry.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useReviewMode, useReviewModeStore, type ReviewMode } from '#features/review/canvas/reviewMode.ts'
import { BattlePlanRecap } from '#features/review/plan/BattlePlanRecap.tsx'
import { listen } from '#packages/core/lifetime/listen.ts'
import { isReviewStepAvailable, type ReviewStepId } from '#packages/core/review/reviewMarkets.ts'
import { trackEvent } from '#services/reporting/trackEvent.ts'
import { flushPendingNoteEdits } from '#state/review/pendingNoteEdits.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'
import { EodCountdownBanner } from './EodCountdownBanner.tsx'
import { ReviewDateField } from './ReviewDateField.tsx'
import { isReviewCompleted, review, useIsPastReview, useReviewDay, workflowOf } from './reviewDay.ts'
import { toggleReviewMaximized, useIsReviewMaximized } from './reviewMaximizing.ts'
import { ReviewMarketSwitch } from './ReviewMarketSwitch.tsx'
import { ReviewStepHost } from './ReviewStepHost.tsx'
import { ReviewStepNav } from './ReviewStepNav.tsx'
import { planBlockerCount, reviewStepsOf } from './reviewSteps.ts'
import { ReviewSyncStatus } from './ReviewSyncStatus.tsx'
import { useWatchCarryOver } from './useWatchCarryOver.ts'
import { WatchDock } from './WatchDock.tsx'
import './DailyReviewWorkbench.css'

const AiCanvasHome = lazyWithRetry(() => import('#features/review/canvas/home/AiCanvasHome.tsx'), 'AiCanvasHome', {
  displayKey: 'aiCanvasHome.app.navAria',
})

/** A double click on them is none on the bar. */
const HEADER_CONTROLS = 'button, input, select, a, [role="tab"], [role="radio"]'

/** These use the arrow keys themselves. */
const ARROW_KEY_USERS =
  'select, [role="tablist"], [role="radiogroup"], [role="menu"], [role="listbox"], [role="slider"]'

/** The whole review of a day: the way through it, one step or the plan, and the stocks that are watched. */
export function DailyReviewWorkbench() {
  const { reviewMarket } = useReviewDay()
  const isVisible = useReviewWorkspaceStore((state) => !state.isMinimized)
  const { mode } = useReviewMode(reviewMarket)
  // Held as state and not as a ref, because the canvases need a new render once the header's
  // element exists.
  const [navSlot, setNavSlot] = useState<HTMLElement | null>(null)
  const activeStep = useActiveStep()
  const { showsPlan, hasTooMany, openPlan, selectStep } = usePlanStage(activeStep)
  const root = useRef<HTMLDivElement>(null)
  useWatchCarryOver(isVisible)

  // An effect event sees the step, market and plan of the latest render, so the listener needn't
  // be attached anew when they change.
  const moveByKey = useEffectEvent((event: KeyboardEvent) => {
    const direction = event.key === 'ArrowRight' ? 1 : event.key === 'ArrowLeft' ? -1 : 0
    if (!direction || !mayChangeStep(event, root.current!)) return
    const steps = reviewStepsOf(reviewMarket).map(({ key }) => key)
    // The arrows don't lead away from the holdings. This returns before `preventDefault`, so the
    // key keeps its usual effect there.
    if (!showsPlan && activeStep === 'holdings') return
    event.preventDefault()
    // The plan counts as the place after the last step. With five steps it is at 5: left gives 4,
    // the last step, and right gives 6, which is nothing. Right from the last step also finds
    // nothing, and that is what opens the plan. Left from the first step asks for -1 and does
    // nothing.
    const next = steps[(showsPlan ? steps.length : steps.indexOf(activeStep)) + direction]
    if (next) selectStep(next)
    else if (direction > 0 && !showsPlan) openPlan()
  })
  // A minimized window stays mounted and is only hidden, so without this check it would go on
  // taking the arrow keys.
  const hasSteps = isVisible && mode === 'classic'
  useEffect(() => (hasSteps ? listen(document, 'keydown', (event) => moveByKey(event)) : undefined), [hasSteps])

  // Stands in both while the code of the canvases loads and while the mode is still null.
  const loading = <div className="review__body" aria-busy />
  return (
    <div ref={root} className="review">
      <ReviewHeader isVisible={isVisible} mode={mode} navSlot={setNavSlot} />
      <ReviewMarketSwitch />
      {mode !== 'classic' && (
        <LateBoundary screen={AiCanvasHome} fallback={loading}>
          {mode ? <AiCanvasHome navSlot={navSlot} /> : loading}
        </LateBoundary>
      )}
      {mode === 'classic' && (
        <>
          <div className="review__body">
            <ReviewStepNav
              activeStep={showsPlan ? undefined : activeStep}
              onStepChange={selectStep}
              onPlan={openPlan}
            />
            {showsPlan ? (
              <BattlePlanRecap onStepChange={selectStep} />
            ) : (
              <ReviewStepHost activeStep={activeStep} hasTooMany={hasTooMany} />
            )}
          </div>
          <WatchDock />
        </>
      )}
    </div>
  )
}

interface ReviewHeaderProps {
  isVisible: boolean
  mode: ReviewMode | null
  /** Takes the element in which the canvases show their tabs. */
  navSlot: (element: HTMLElement | null) => void
}

function ReviewHeader({ isVisible, mode, navSlot }: ReviewHeaderProps) {
  const { t } = useI18n()
  const isCanvas = mode === 'ai'
  return (
    // oxlint-disable-next-line jsx-a11y/no-static-element-interactions -- The button at its end does the same.
    <header
      className="review-header"
      onDoubleClick={({ target }) => {
        // `closest` also finds a control when the click landed on something inside it, such as the
        // icon of a button.
        if (isCanvas && !(target as Element).closest(HEADER_CONTROLS)) toggleReviewMaximized()
      }}
    >
      <Icon icon={ClipboardCheck} />
      <h2>{t('reviewFlow.panel.dailyReview')}</h2>
      <ReviewModeSwitch />
      {mode === 'classic' && (
        <>
          <ReviewDateField />
          <EodCountdownBanner />
        </>
      )}
      {isCanvas && <div ref={navSlot} className="review-header__nav" />}
      <div className="review-header__actions">
        {mode === 'classic' && <ReviewSyncStatus visible={isVisible} />}
        {isCanvas && <MaximizeButton />}
        <Tooltip content={t('reviewFlow.panel.minimizeToCorner')}>
          <IconButton
            icon={<Icon icon={Minus} />}
            aria-label={t('reviewFlow.panel.minimizeWorkbench')}
            onClick={() => review().minimize()}
          />
        </Tooltip>
        <Tooltip content={t('reviewFlow.common.close')}>
          <IconButton
            icon={<CloseIcon />}
            aria-label={t('reviewFlow.panel.closeWorkbench')}
            onClick={() => {
              // Goes before `close`, so that pending note edits are dealt with while the review is
              // still open.
              flushPendingNoteEdits()
              review().close()
            }}
          />
        </Tooltip>
      </div>
    </header>
  )
}

function MaximizeButton() {
  const { t } = useI18n()
  const isMaximized = useIsReviewMaximized()
  const label = t(isMaximized ? 'aiCanvasHome.app.restore' : 'aiCanvasHome.app.maximize')
  return (
    <Tooltip content={label}>
      <IconButton
        icon={<Icon icon={isMaximized ? Minimize2 : Maximize2} />}
        aria-label={label}
        aria-pressed={isMaximized}
        onClick={toggleReviewMaximized}
      />
    </Tooltip>
  )
}

/** In steps or on canvases. Only shown where there are canvases. */
function ReviewModeSwitch() {
  const { t } = useI18n()
  const { reviewMarket } = useReviewDay()
  const { mode, aiAvailable } = useReviewMode(reviewMarket)
  if (!aiAvailable || !mode) return null
  // The loading isn't awaited, so the steps appear at once and take in what arrives later. `mode`
  // is still the one of this render, which makes it the right `from` for the event.
  function choose(next: ReviewMode): void {
    // The steps show what the account holds for the day by now.
    if (next === 'classic') void review().hydrateFromCloud()
    useReviewModeStore.getState().setMode(next)
    void trackEvent('review_mode', 'review', { from: mode, to: next })
  }
  return (
    <Segmented<ReviewMode>
      aria-label={t('reviewFlow.ai.switch')}
      options={[
        { value: 'classic', label: t('reviewFlow.ai.modeClassic') },
        { value: 'ai', label: t('reviewFlow.ai.modeAi') },
      ]}
      value={mode}
      onChange={choose}
    />
  )
}

/** The stored step may be one that the market lacks, or one that no longer exists. */
function useActiveStep(): ReviewStepId {
  const stored = useReviewWorkspaceStore((state) => state.activeStep)
  const { reviewMarket } = useReviewDay()
  const step = stored === 'opportunity' ? 'stock' : stored
  // For example, a stored 'opportunity' becomes 'stock', and if the market doesn't have that step
  // either, 'market' is shown.
  const active = isReviewStepAvailable(reviewMarket, step) ? step : 'market'
  // Writes the corrected step back, so that other readers of the store agree with the screen. This
  // render already uses the corrected one, and once both are equal the effect does nothing.
  useEffect(() => {
    if (active !== stored) review().setActiveStep(active)
  }, [active, stored])
  return active
}

/** The plan takes the place of the step, once few enough stocks are left for it. */
function usePlanStage(activeStep: ReviewStepId) {
  // `showsPlan` puts the plan in place of the step. `wasRefused` remembers that it was asked for
  // in vain, until no blocker is left.
  const [showsPlan, setShowsPlan] = useState(false)
  const [wasRefused, setWasRefused] = useState(false)
  const isPast = useIsPastReview()
  const blockers = useReviewWorkspaceStore((state) =>
    // Nothing can be dropped from such a day any more.
    isPast || isReviewCompleted(state) ? 0 : planBlockerCount(workflowOf(state).watchItems),
  )
  // A request made while the window is minimized waits until it is shown again.
  const isRequested = useReviewWorkspaceStore((state) => state.planStageRequested && !state.isMinimized)
  // The step of the last render, kept to notice a change that didn't come through `selectStep`.
  // The state is set during rendering, so React renders again before the old plan can appear
  // beside the new step.
  const [lastStep, setLastStep] = useState(activeStep)
  // Another screen or the agent has chosen a step.
  if (lastStep !== activeStep) {
    setLastStep(activeStep)
    setShowsPlan(false)
  }
  if (wasRefused && blockers === 0) setWasRefused(false)
  // The checks on `showsPlan` and `wasRefused` here and below keep these updates from repeating
  // with each render.
  if (isRequested && blockers === 0 && !showsPlan) setShowsPlan(true)
  if (isRequested && blockers > 0 && !wasRefused) setWasRefused(true)
  // The request is cleared only after a render has acted on it, as clearing it ends `isRequested`.
  // With blockers left, the user is first taken to the stocks, where some can be dropped.
  useEffect(() => {
    if (!isRequested) return
    if (blockers > 0) review().setActiveStep('stock')
    review().consumePlanStageRequest()
  }, [isRequested, blockers])

  // The plan has to be closed here as well: going left from the plan may select the very step that
  // was active before, and then the check above sees no change. Setting `lastStep` keeps that
  // check from taking this choice for one made elsewhere.
  function selectStep(step: ReviewStepId): void {
    review().setActiveStep(step)
    setLastStep(step)
    setShowsPlan(false)
  }
  // With 3 blockers, this notes the refusal and goes to the stocks. With 0, it clears an earlier
  // refusal and shows the plan over the current step, which stays stored.
  function openPlan(): void {
    setWasRefused(blockers > 0)
    if (blockers > 0) selectStep('stock')
    else setShowsPlan(true)
  }
  return { showsPlan, hasTooMany: wasRefused, openPlan, selectStep }
}

/** The arrow keys belong to the review only while nobody is working elsewhere, such as in the chart beside it. */
function mayChangeStep(event: KeyboardEvent, root: HTMLElement): boolean {
  const { target } = event
  // Leaves alone keys that were already handled, that belong to a shortcut or a selection, or that
  // an input method is still composing with.
  if (event.defaultPrevented || hasCommandModifier(event) || event.shiftKey || isComposingKeyEvent(event)) return false
  if (takesTypedText(target) || !(target instanceof Element) || target.closest(ARROW_KEY_USERS)) return false
  // The body is the target when nothing has the focus. The parent of the root is the window
  // itself, which takes the focus when it is shown, and `contains` counts that element too.
  return target === document.body || Boolean(root.parentElement?.contains(target))
}
