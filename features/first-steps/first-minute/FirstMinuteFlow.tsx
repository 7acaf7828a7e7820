/*
 * Runs the tour as a small window whose content follows from the journey in the onboarding store,
 * while the minimized state, the open map and its selection are local. The host mounts the flow
 * for an open journey, and the flow picks one screen: the map, a novice step, the veteran screen
 * or the choice of doors. The step tracker is given the same journey. Closing goes through
 * endJourney in the store. The helpers at the end keep the keyboard focus across screens, minimize
 * on Escape and reserve room on the page.
 */
import { Minus } from 'lucide-react'
import { useCallback, useEffect, useId, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { isModalLayerOpen } from '#app/kit/dialog/openWhenCalm.ts'
import { hasCommandModifier, isComposingKeyEvent, takesTypedText } from '#app/kit/interaction/keyEvents.ts'
import { useMergedRef } from '#app/kit/useMergedRef.ts'
import { tellHeight } from '#app/kit/tellHeight.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { FIRST_MINUTE_STEPS, isJourneyOpen, type OnboardingJourney } from '#state/onboarding/onboardingRecord.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { CapabilityMap } from './CapabilityMap.tsx'
import { CAPABILITIES } from './capabilities.ts'
import { takeFocusWish } from './firstMinute.ts'
import {
  FirstMinuteDoneStep,
  FirstMinuteDoors,
  FirstMinuteDrawStep,
  FirstMinutePickStep,
  FirstMinuteReadStep,
  FirstMinuteStarStep,
} from './steps.tsx'
import { currentStepOf, useFirstMinuteStepTracker } from './useFirstMinuteStepTracker.ts'
import { useWatchlistImport } from './veteran/useWatchlistImport.ts'
import { VeteranScreen } from './veteran/VeteranScreen.tsx'
import './FirstMinute.css'

/**
 * These screens need nothing but the title's id. 'done' is missing because its screen also takes
 * the journey, the stock and a way to the map.
 */
const STEP_SCREENS = {
  pick: FirstMinutePickStep,
  read: FirstMinuteReadStep,
  draw: FirstMinuteDrawStep,
  star: FirstMinuteStarStep,
}

/** Of the window from the right panel's edges. */
const MARGIN_PX = 8

/** Shows the tour while a journey is open. Each new one starts with a fresh window. */
export function FirstMinuteHost() {
  const journey = useOnboardingStore((state) => state.journey)
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  const isAccountOpen = useAppStore((state) => state.accountModalVisible)
  if (!isJourneyOpen(journey)) return null
  // While a signed-out user has the account dialog open, the flow is hidden and not unmounted, so
  // its step, map and import are still there afterwards.
  return <FirstMinuteFlow key={journey.runs} journey={journey} hidden={isAccountOpen && !isSignedIn} />
}

/** A small window over the right panel, which leaves the chart and the controls that it points at free. */
export function FirstMinuteFlow({ journey, hidden }: { journey: OnboardingJourney; hidden: boolean }) {
  const { t } = useI18n()
  const titleId = useId()
  const [isMinimized, setMinimized] = useState(false)
  const [isMapOpen, setMapOpen] = useState(false)
  // Relies on CAPABILITIES having at least one entry.
  const [capability, setCapability] = useState(CAPABILITIES[0]!.id)
  // Held here and not in VeteranScreen, which is unmounted while the map is open or the window is
  // minimized. The import outlives both.
  const watchlistImport = useWatchlistImport()
  useFirstMinuteStepTracker(journey)
  const step = currentStepOf(journey)
  const isNovice = journey.door === 'novice'
  const isVeteran = journey.door === 'veteran'
  // Names what is on view, with the map before everything else. A novice is told apart by step, a
  // veteran gives 'veteran', and a journey without a door gives 'doors'.
  const screen = isMapOpen ? 'map' : isNovice ? step : (journey.door ?? 'doors')
  // The name only has to change when the content does. 'pill' makes minimizing and restoring count
  // as changes too.
  const focusRef = useKeptFocus(isMinimized ? 'pill' : screen)
  const pillRef = useMergedRef(reserveRoom, focusRef)

  const isShown = !hidden && !isMinimized
  // The listener exists only while the window is in view, so Escape does nothing to a hidden or
  // minimized tour.
  useEffect(() => (isShown ? minimizeOnEscape(() => setMinimized(true)) : undefined), [isShown])
  const isThrough = isNovice && step === 'done'
  useEffect(() => {
    // Nothing else introduces the workbench by itself after this.
    if (isThrough) useOnboardingStore.getState().setCompleted(true)
  }, [isThrough])

  // After a reload, the chart may show another instrument than the one of the tour.
  const [wasThrough] = useState(isThrough)
  // Reads the stock once, at the moment the last step is finished in this mount. If the flow
  // mounts with the tour already through, wasThrough is true and the result stays null.
  const endedWith = useMemo(
    () => (isThrough && !wasThrough ? selectCurrentStock(useAppStore.getState()) : null),
    [isThrough, wasThrough],
  )

  // Any recorded action counts, including the opening of the map.
  const hasUsedDoor = isVeteran && Object.keys(journey.actions).length > 0
  // Decides how a close is recorded. A novice who closes during a step is 'dismissed'. With the
  // map open, after the last step, or once a veteran has done something, the same button records
  // 'done'.
  const end = () => {
    const isDone = isMapOpen || isThrough || hasUsedDoor
    useOnboardingStore.getState().endJourney(isDone ? 'done' : 'dismissed', Date.now())
  }
  // Starts at the first capability each time. Minimizing does not pass through here, so a restored
  // map still shows the entry that was being tried.
  const openMap = () => {
    useOnboardingStore.getState().recordJourneyAction('map', Date.now())
    setCapability(CAPABILITIES[0]!.id)
    setMapOpen(true)
  }

  // Every hook stands above this line. One placed below would be skipped while the tour is hidden,
  // and React would fail on the changed number of hooks.
  if (hidden) return null
  if (isMinimized) {
    const total = FIRST_MINUTE_STEPS.length
    // Counts from 1, so the first step gives 1 of total. The finished tour and the other doors
    // have no number and get the plain label.
    const current = isNovice && step !== 'done' ? FIRST_MINUTE_STEPS.indexOf(step) + 1 : undefined
    return (
      <Button ref={pillRef} className="first-minute-pill" onClick={() => setMinimized(false)}>
        {current ? t('shellUi.firstMinute.pillStep', { current, total }) : t('shellUi.firstMinute.pill')}
      </Button>
    )
  }
  // False for everything but an unfinished novice step, which lets the branches below fall through
  // to the other screens. The map is asked for before it.
  const StepScreen = isNovice && step !== 'done' && STEP_SCREENS[step]
  return (
    <section ref={reserveRoom} className="first-minute" aria-labelledby={titleId}>
      <div className="first-minute__tools">
        <IconButton
          size="sm"
          icon={<Icon icon={Minus} />}
          aria-label={t('shellUi.firstMinute.minimize')}
          onClick={() => setMinimized(true)}
        />
        <IconButton size="sm" icon={<CloseIcon />} aria-label={t('shellUi.firstMinute.close')} onClick={end} />
      </div>
      <div ref={focusRef} className="first-minute__content" tabIndex={-1} aria-live="polite">
        {isMapOpen ? (
          <CapabilityMap
            titleId={titleId}
            selected={capability}
            onSelect={setCapability}
            onTry={() => setMinimized(true)}
            onBack={isVeteran ? () => setMapOpen(false) : undefined}
          />
        ) : StepScreen ? (
          <StepScreen titleId={titleId} />
        ) : isNovice ? (
          <FirstMinuteDoneStep titleId={titleId} journey={journey} stock={endedWith} onOpenMap={openMap} />
        ) : isVeteran ? (
          <VeteranScreen titleId={titleId} watchlistImport={watchlistImport} onOpenMap={openMap} onClose={end} />
        ) : (
          <FirstMinuteDoors titleId={titleId} />
        )}
      </div>
    </section>
  )
}

/** A screen takes its pressed button along when it goes. The focus then waits in the next one's place. */
function useKeptFocus(screen: string) {
  const ref = useRef<HTMLElement>(null)
  const hadFocus = useRef(false)
  useEffect(() => {
    if (takeFocusWish()) ref.current?.focus({ preventScroll: true })
    // Removing a focused element fires no focusin, so this flag still tells that the focus was in
    // the window after its button has gone.
    return listen(document, 'focusin', () => (hadFocus.current = holdsFocus(ref.current)))
  }, [])
  // Runs once the new screen is in the document but before it is painted. The body being active
  // means that the focused element was removed. The minimize and close buttons outlast a change of
  // screen, so focus on them stays.
  useLayoutEffect(() => {
    if (hadFocus.current && document.activeElement === document.body) ref.current?.focus({ preventScroll: true })
  }, [screen])
  // Kept the same between renders, so React does not detach and attach the ref each time. The void
  // keeps the assigned value from being returned to React.
  return useCallback((element: HTMLElement | null) => void (ref.current = element), [])
}

/** The buttons of the window stand beside its content. */
function holdsFocus(element: HTMLElement | null): boolean {
  // The pill has no ancestor or class of that name, so it is tested by itself. Without an element
  // the answer is false.
  return (element?.closest('.first-minute') ?? element)?.contains(document.activeElement) ?? false
}

/**
 * Leaves Escape to whoever needs it first: an input method that is composing, a text field, an
 * open select, a handler that has already prevented the default, or a modal layer. Returns the
 * release, which the effect uses as its cleanup.
 */
function minimizeOnEscape(minimize: () => void) {
  return listen(window, 'keydown', (event: KeyboardEvent) => {
    const isPlain =
      event.key === 'Escape' && !hasCommandModifier(event) && !event.shiftKey && !isComposingKeyEvent(event)
    const isTyping = takesTypedText(event.target) || event.target instanceof HTMLSelectElement
    if (isPlain && !event.defaultPrevented && !isTyping && !isModalLayerOpen()) minimize()
  })
}

/** The right panel and the toasts end above the window, so that neither covers the other. */
function reserveRoom(element: HTMLElement | null) {
  return element ? tellHeight(element, '--corner-height', MARGIN_PX) : undefined
}
