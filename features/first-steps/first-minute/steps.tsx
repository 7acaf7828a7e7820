// The screens of the tour before its map: the doors, a newcomer's four steps, and what stands at their end.
import { useEffect, type ReactNode } from 'react'
import { openChartAgent } from '#agent/asking/entry/agentRequests.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { TASK_PLACES } from '#features/first-steps/firstRunTasks.ts'
import { GuidePointer } from '#features/first-steps/guide/GuidePointer.tsx'
import { guideElements, type GuideTarget } from '#features/first-steps/guide/guideGeometry.ts'
import { pulseGuideTarget } from '#features/first-steps/guide/spotlight.ts'
import { useInstrumentNames } from '#market-data/instruments/instrumentNames.ts'
import { toQualifiedCode } from '#packages/core/instruments/toQualifiedCode.ts'
import type { StockInfo } from '#packages/core/instruments/StockInfo.ts'
import type { Release } from '#packages/core/lifetime/Owner.ts'
import { byEdition } from '#packages/core/markets/edition.ts'
import {
  FIRST_MINUTE_STEPS,
  type JourneyDoor,
  type JourneyStep,
  type OnboardingJourney,
} from '#state/onboarding/onboardingRecord.ts'
import { useOnboardingStore } from '#state/onboarding/useOnboardingStore.ts'
import { DEFAULT_WATCHLIST_SYMBOLS } from '#state/watchlist/watchlistItems.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { selectChartSymbol } from '#state/workspace/symbols/openSymbol.ts'
import { selectCurrentCode, useIsCurrentWatched } from './useFirstMinuteStepTracker.ts'
import { useOneClickRead } from './useOneClickRead.ts'

const INSTRUMENT_TARGET = 'stock-picker-btn'
const WATCH_TARGET = 'watch-current-btn'
/** Beside the key levels of the last answer. */
const MARK_TARGET = '[data-last] [data-guide-target="mark-levels-btn"]'
/** The answer has just come up. Its reader sees it whole before the page dims around the button. */
const HIGHLIGHT_DELAY_MS = 800
/**
 * The first search comes after the delay, then up to 29 more follow at this interval. Without a
 * delay the last one is about 2.9 seconds after the start, and with the 800 ms of the drawing step
 * about 3.7 seconds.
 */
const SEARCH_INTERVAL_MS = 100
const SEARCH_ATTEMPTS = 30

/**
 * Indexes are left out, because a watched index does not complete the star step by itself.
 */
const POPULAR_PICKS = DEFAULT_WATCHLIST_SYMBOLS.filter(({ type }) => type !== 'index')

interface StepProps {
  /** For the heading, which names the window. */
  titleId: string
}

/**
 * Reads the state at the moment of a call and subscribes to nothing, so it suits handlers but
 * would not render a component again.
 */
const store = useOnboardingStore.getState

export function FirstMinuteDoors({ titleId }: StepProps) {
  const { t } = useI18n()
  const text = (key: string) => t(`shellUi.firstMinute.door.${key}`)
  // Returns the handler for a door, so the time is taken at the click and not at the render.
  const choose = (door: JourneyDoor) => () => store().chooseDoor(door, Date.now())
  return (
    <>
      <h2 id={titleId}>{text('title')}</h2>
      <p>{text('body')}</p>
      <Button variant="primary" fullWidth className="first-minute__door" onClick={choose('novice')}>
        {text('novice')} <small>{text('noviceHint')}</small>
      </Button>
      <Button fullWidth className="first-minute__door" onClick={choose('veteran')}>
        {text(byEdition({ cn: 'veteran', global: 'veteranGlobal' }))} <small>{text('veteranHint')}</small>
      </Button>
      <footer>
        <small>{text('footnote')}</small>
        <Button
          variant="ghost"
          onClick={() => {
            // Looking around alone is recorded as a door too, and the tour then ends in the same
            // click. The journey thus keeps both facts: the door "explore" and the outcome
            // "dismissed".
            choose('explore')()
            store().endJourney('dismissed', Date.now())
          }}
        >
          {text('explore')}
        </Button>
      </footer>
    </>
  )
}

/**
 * The tracker completes this step when another instrument comes onto the chart, by a popular pick,
 * the search or any other way. Staying with the present one changes nothing it could notice, so
 * the keep button completes the step itself. An index or an empty chart gets no such button, and
 * something must be picked.
 */
export function FirstMinutePickStep({ titleId }: StepProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const stock = useAppStore(selectCurrentStock)
  return (
    <StepScreen titleId={titleId} step="pick" target={INSTRUMENT_TARGET}>
      <p>{t('shellUi.firstMinute.pick.body')}</p>
      <PopularPicks />
      <footer>
        {stock && stock.type !== 'index' && (
          <Button variant="ghost" onClick={() => store().completeJourneyStep('pick', Date.now())}>
            {t('shellUi.firstMinute.pick.keep', { name: nameOf(stock) })}
          </Button>
        )}
        <SearchButton />
      </footer>
    </StepScreen>
  )
}

/**
 * Pressing the button does not complete the step; the tracker waits for the event that an answer
 * is shown. Skipping takes the drawing step along, as there would be no levels to mark.
 */
export function FirstMinuteReadStep({ titleId }: StepProps) {
  const { t } = useI18n()
  const text = (key: string) => t(`shellUi.firstMinute.read.${key}`)
  const { isSignedIn, asked, stalled, isConsentAwaited, run } = useOneClickRead()
  // The order matters, because `asked` stays true while consent is awaited. A signed-in user who
  // has asked and must still consent gets "waiting" on a disabled button without a spinner. After
  // a stall `asked` is false again, so the label returns to "run" and the button can be pressed
  // once more.
  const label = !isSignedIn ? 'login' : isConsentAwaited ? 'waiting' : asked ? 'running' : 'run'
  const notice = isConsentAwaited ? 'waitConsent' : stalled ? 'stalled' : undefined
  return (
    <StepScreen titleId={titleId} step="read">
      <p>{text(isSignedIn ? 'body' : 'loginBody')}</p>
      {notice && <p role="status">{text(notice)}</p>}
      <footer>
        <SkipButton steps={['read', 'draw']} label={text('skip')} />
        <Button variant="primary" loading={asked && !isConsentAwaited} disabled={isConsentAwaited} onClick={run}>
          {text(label)}
        </Button>
      </footer>
    </StepScreen>
  )
}

export function FirstMinuteDrawStep({ titleId }: StepProps) {
  const { t } = useI18n()
  // The returned release is the effect's cleanup, so leaving the step stops both a pending search
  // and a running highlight.
  useEffect(() => highlightWhenThere(MARK_TARGET, HIGHLIGHT_DELAY_MS), [])
  return (
    <StepScreen titleId={titleId} step="draw" target={MARK_TARGET}>
      <p>{t('shellUi.firstMinute.draw.body', { button: t('chartAgent.answer.markOnChart') })}</p>
      <footer>
        <SkipButton steps={['draw']} label={t('shellUi.firstMinute.draw.skip')} />
        <Button
          onClick={() => {
            // The panel is opened first, since the button to highlight is searched for in the
            // page. No delay is needed here, as the user has asked to see it.
            openChartAgent()
            highlightWhenThere(MARK_TARGET)
          }}
        >
          {t('shellUi.firstMinute.draw.showAnswer')}
        </Button>
      </footer>
    </StepScreen>
  )
}

/**
 * Has two screens: one points at the star, the other offers something else when the chart shows an
 * index that is already watched. The tracker completes the step in either case, so neither has a
 * button for it.
 */
export function FirstMinuteStarStep({ titleId }: StepProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  const stock = useAppStore(selectCurrentStock)
  const isWatched = useIsCurrentWatched()
  // Runs on arrival and whenever the instrument on the chart goes from watched to unwatched. A
  // change from one unwatched instrument to another leaves `isWatched` as it was and does not open
  // the place again.
  useEffect(() => {
    if (!isWatched) TASK_PLACES['add-watchlist']!.open!()
  }, [isWatched])
  // Such an index has no star left to press, so the pointer goes to the instrument picker instead.
  // This return must stay below the hooks, which have to run in the same order on each render.
  if (stock?.type === 'index' && isWatched) {
    return (
      <StepScreen titleId={titleId} step="star" target={INSTRUMENT_TARGET}>
        <p>{t('shellUi.firstMinute.star.defaultBody', { name: nameOf(stock) })}</p>
        <PopularPicks />
        <footer>
          <SearchButton />
        </footer>
      </StepScreen>
    )
  }
  return (
    <StepScreen titleId={titleId} step="star" target={WATCH_TARGET}>
      <p>{t('shellUi.firstMinute.star.body')}</p>
    </StepScreen>
  )
}

interface DoneStepProps extends StepProps {
  journey: OnboardingJourney
  /** What the tour was about. The chart may show another instrument by now. */
  stock: StockInfo | null
  onOpenMap: () => void
}

export function FirstMinuteDoneStep({ titleId, journey: { skipped }, stock, onOpenMap }: DoneStepProps) {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // A skipped reading is tested first, because it brings a skipped drawing with it. With both
  // skipped the text is "bodySkipped", with only the drawing skipped "bodyNoLines", and with
  // neither "body".
  const body = skipped.read ? 'bodySkipped' : skipped.draw ? 'bodyNoLines' : 'body'
  function askPlainly(): void {
    // Notes that the plain question was used, then sends it in the user's language. The journey is
    // not ended here, only by the button below.
    store().recordJourneyAction('plain', Date.now())
    openChartAgent({ kind: 'ask', prompt: t('shellUi.firstMinute.done.plainPrompt'), mentions: [] })
  }
  return (
    <>
      <h2 id={titleId}>{t('shellUi.firstMinute.done.title')}</h2>
      {stock && <p>{t(`shellUi.firstMinute.done.${body}`, { name: nameOf(stock) })}</p>}
      {!skipped.read && (
        <p>
          {t('shellUi.firstMinute.done.next')}{' '}
          <button type="button" className="first-minute__link" onClick={askPlainly}>
            {t('shellUi.firstMinute.done.plain')}
          </button>
        </p>
      )}
      <footer>
        <Button variant="ghost" onClick={() => store().endJourney('done', Date.now())}>
          {t('shellUi.firstMinute.done.ok')}
        </Button>
        <Button variant="primary" onClick={onOpenMap}>
          {t('shellUi.firstMinute.done.more')}
        </Button>
      </footer>
    </>
  )
}

interface StepScreenProps extends StepProps {
  /**
   * Chooses both the title's text and the place in the progress row.
   */
  step: JourneyStep
  /** The control to point at. */
  target?: GuideTarget
  children: ReactNode
}

/**
 * The frame shared by the four steps. The reading step gives no target, and the pointer is
 * rendered with `undefined`.
 */
function StepScreen({ titleId, step, target, children }: StepScreenProps) {
  const { t } = useI18n()
  return (
    <>
      <FirstMinuteProgress step={step} />
      <h2 id={titleId}>{t(`shellUi.firstMinute.${step}.title`)}</h2>
      {children}
      <GuidePointer target={target} label={t('shellUi.firstMinute.pointer.here')} />
    </>
  )
}

function FirstMinuteProgress({ step }: { step: JourneyStep }) {
  const { t } = useI18n()
  // Counts from zero for the marks and from one for the texts. At "pick" the index is 0, so the
  // label says step 1 of 4, the first mark is "current" and the other three are "ahead".
  const index = FIRST_MINUTE_STEPS.indexOf(step)
  const count = { current: index + 1, total: FIRST_MINUTE_STEPS.length }
  return (
    <div className="first-minute__progress" role="img" aria-label={t('shellUi.firstMinute.progressAria', count)}>
      {FIRST_MINUTE_STEPS.map((name, place) => (
        <i key={name} data-state={place < index ? 'done' : place === index ? 'current' : 'ahead'} />
      ))}
      {t('shellUi.firstMinute.progress', count)}
    </div>
  )
}

function PopularPicks() {
  const { t } = useI18n()
  const { nameOf } = useInstrumentNames()
  // The instrument on the chart is left out of the row, since choosing it again would change no
  // code and so complete nothing. A press only changes the chart; what that means for the step is
  // the tracker's decision.
  const shown = useAppStore(selectCurrentCode)
  return (
    <div className="first-minute__picks" role="group" aria-label={t('shellUi.firstMinute.pick.popular')}>
      {POPULAR_PICKS.filter((stock) => toQualifiedCode(stock) !== shown).map((stock) => (
        <Button key={toQualifiedCode(stock)} size="sm" onClick={() => void selectChartSymbol(stock)}>
          {nameOf(stock)}
        </Button>
      ))}
    </div>
  )
}

function SearchButton() {
  const { t } = useI18n()
  return (
    <Button variant="primary" onClick={() => useAppStore.getState().openStockPicker('select')}>
      {t('shellUi.firstMinute.pick.search')}
    </Button>
  )
}

function SkipButton({ steps, label }: { steps: JourneyStep[]; label: string }) {
  // Each step gets its own entry, in the order given, so the closing screen can tell a skipped
  // reading from a skipped drawing.
  const skip = () => steps.forEach((step) => store().skipJourneyStep(step, Date.now()))
  return (
    <Button variant="ghost" onClick={skip}>
      {label}
    </Button>
  )
}

/** The panel of the control may still be loading. */
function highlightWhenThere(target: GuideTarget, delayMs = 0): Release {
  let attempts = 0
  // Each retry puts its own timer into this variable, so the release cancels whichever one is
  // pending.
  let timer = setTimeout(search, delayMs)
  let endPulse: Release | undefined
  function search(): void {
    // Once the control is found no further search is planned, and only the highlight is left to
    // end.
    if (guideElements(target).length > 0) endPulse = pulseGuideTarget(target)
    else if (++attempts < SEARCH_ATTEMPTS) timer = setTimeout(search, SEARCH_INTERVAL_MS)
  }
  // Works at each stage. Clearing a timer that has already fired does nothing, and there is no
  // highlight to end until the control was found.
  return () => {
    clearTimeout(timer)
    endPulse?.()
  }
}
