/*
 * Shows the training lobby as a dropdown under the toolbar button, or as a bottom sheet where
 * there is no such button or the layout uses sheets. The outer component holds which entry is
 * unfolded and the draft of the user's own question, so both outlast the contents, which go while
 * the hub is open. The entries either unfold in place or open the hub. Both kinds of question
 * start through the same dealing request, whose shared busy state swaps controls for a progress
 * bar. Closing the lobby ends training, unless a dialog opened above it.
 */
import { ChevronDown, ChevronRight } from 'lucide-react'
import { useEffect, useState, type ReactNode } from 'react'
import { joinSentences } from '#app/i18n/joinTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { dialogStack } from '#app/kit/dialog/dialogStack.ts'
import { useActivationOrder } from '#app/kit/focus/useActivationOrder.ts'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { Skeleton } from '#app/kit/status/placeholders/Skeleton.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { useChartSession } from '#chart/host/HostedChart.ts'
import { useUsesSheets } from '#chart/host/useUsesSheets.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import { pollDrillHonorNotices } from '#features/training-hub/honors/honorNotices.ts'
import { useDrillSummaryStanding } from '#features/training-hub/hub/useDrillSummaryStanding.ts'
import { OfficialStanding } from '#features/training-hub/official/OfficialStanding.tsx'
import { formatOfficialSummary, type LobbyOfficialState } from '#features/training-hub/official/officialTexts.ts'
import { useLobbyOfficial } from '#features/training-hub/official/OfficialWatch.ts'
import { useMinuteTick } from '#features/training-hub/official/useMinuteTick.ts'
import { promptBoardName } from '#features/training-hub/profile/boardNamePrompt.ts'
import { loadDrillProfile } from '#features/training-hub/profile/drillProfileStore.ts'
import { openDrillReview } from '#features/training-hub/review/openDrillReview.ts'
import { openDrillHub, useDrillHubStore } from '#features/training-hub/useDrillHubStore.ts'
import { TRAINING_LOBBY_ANCHOR } from '#features/training/trainingScreens.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { requestTrainingQuestion, useDealing } from './dealing.ts'
import { consumeLobbyExpandRequest, requestLobbyExpand } from './lobbyExpand.ts'
import { TrainingDealingProgress } from './TrainingDealingProgress.tsx'
import { TrainingQuestionSetup, useQuestionDraft } from './TrainingQuestionSetup.tsx'
import './TrainingLobby.css'

/** The button in the toolbar. A window that was narrow meanwhile has a new one. */
const LOBBY_BUTTON = {
  // Looked up at each read instead of being kept, so the dropdown is placed by the button that is
  // in the page at that moment.
  get current() {
    return document.querySelector<HTMLElement>(`[${TRAINING_LOBBY_ANCHOR}]`)
  },
}

/** What training begins with. It shows while training is on and no question has been dealt. */
export function TrainingLobbyDropdown() {
  const { t } = useI18n()
  // The hub only hides the surface. This component stays mounted, and training stays on.
  const isHidden = useDrillHubStore((state) => state.hubOpen)
  // While the hub hides the lobby, its contents are gone.
  const [unfolded, setUnfolded] = useState<Entry | null>(() => (consumeLobbyExpandRequest() ? 'official' : 'personal'))
  // Held up here so that a typed length survives folding the entry as well as a visit to the hub.
  const draft = useQuestionDraft()
  // Marks the lobby's place among the open dialogs, which closing compares with theirs.
  const order = useActivationOrder(true)
  const close = () => {
    // A dialog that has opened since, such as the sign-in, belongs to the lobby. One from before lies beneath it.
    const hasOwnDialog = dialogStack.getState().stack.some((dialog) => dialog.order > order)
    // The lobby belongs to training mode, so dismissing it means leaving that mode. With a dialog
    // of order 7 over a lobby of order 5, nothing happens; with one of order 3, training ends.
    if (!hasOwnDialog) useAppStore.getState().setReplayMode(false)
  }
  return (
    <Surface label={t('miscUi.appShell.training')} isOpen={!isHidden} onClose={close}>
      <Lobby unfolded={unfolded} onUnfold={setUnfolded} draft={draft} />
    </Surface>
  )
}

interface SurfaceProps {
  label: string
  isOpen: boolean
  onClose: () => void
  children: ReactNode
}

function Surface({ label, isOpen, onClose, children }: SurfaceProps) {
  // Read once on mount, so a button that vanishes or appears later doesn't by itself swap the
  // sheet and the dropdown, which would mount the contents anew.
  const [hasButton] = useState(() => LOBBY_BUTTON.current !== null)
  const usesSheets = useUsesSheets()
  // A dropdown needs an anchor, so without a button the sheet serves wide windows too.
  if (usesSheets || !hasButton) {
    return (
      <BottomSheet open={isOpen} onClose={onClose} title={label}>
        {children}
      </BottomSheet>
    )
  }
  // Tabbing out is given an empty handler, so it doesn't close the lobby and with it end training.
  return (
    <DropdownPortal
      anchorRef={LOBBY_BUTTON}
      isOpen={isOpen}
      onClose={onClose}
      onTabExit={() => {}}
      placement="bottom-start"
      offsetPx={6}
      role="dialog"
      ariaLabel={label}
      className="ks-popover training-lobby"
      autoFocus
      isLongLived
    >
      {children}
    </DropdownPortal>
  )
}

/**
 * Only these two entries unfold. The other two lead to the hub and keep no state here.
 */
type Entry = 'official' | 'personal'

interface LobbyProps {
  /**
   * Null when both entries are folded.
   */
  unfolded: Entry | null
  onUnfold: (entry: Entry | null) => void
  draft: ReturnType<typeof useQuestionDraft>
}

/** The day's question, one of the user's own, and the ways to the hub. One entry is unfolded at a time. */
function Lobby({ unfolded, onUnfold, draft }: LobbyProps) {
  const { t } = useI18n()
  const isSignedIn = useAuthStore((state) => state.isLoggedIn)
  // Read once here and handed on, so the hint of the folded entry and the contents of the unfolded
  // one tell of the same state.
  const { state, reload } = useLobbyOfficial()
  // Renders the summary again as time passes, since its text depends on the current time.
  const nowMs = useMinuteTick()
  useEffect(() => {
    // Guests have neither notices nor a profile to load. Signing in while the lobby is open runs
    // this again.
    if (!isSignedIn) return undefined
    const asking = new AbortController()
    void pollDrillHonorNotices(asking.signal)
    // The hub begins with it.
    void loadDrillProfile()
    // Signing out or closing the lobby stops the poll for notices. The profile request gets no
    // signal and runs on.
    return () => asking.abort()
  }, [isSignedIn])
  const disclosure = (entry: Entry) => ({
    isOpen: unfolded === entry,
    // A press on the folded entry replaces the open one, and a press on the open entry folds it.
    // From 'official', pressing 'personal' gives 'personal', and pressing it again gives null.
    onClick: () => onUnfold(unfolded === entry ? null : entry),
  })
  return (
    <div className="training-lobby__body">
      <LobbyEntry
        title={t('drillLobbyUi.official.title')}
        hint={formatOfficialSummary(state, t, nowMs)}
        {...disclosure('official')}
      >
        <Official state={state} onReload={reload} />
      </LobbyEntry>
      <LobbyEntry title={t('drillLobbyUi.personal.title')} {...disclosure('personal')}>
        <Personal draft={draft} />
      </LobbyEntry>
      <LobbyEntry
        title={t('drillLobbyUi.board.title')}
        hint={t('drillLobbyUi.board.hint')}
        onClick={() => openDrillHub({ tab: 'board', period: 'day' })}
      />
      <LobbyEntry
        title={t('drillLobbyUi.records.title')}
        hint={t('drillLobbyUi.records.hint')}
        onClick={() => openDrillHub({ tab: 'mine' })}
      />
    </div>
  )
}

interface LobbyEntryProps {
  title: string
  /**
   * Shown only while the entry is folded, since the contents tell the same at more length.
   */
  hint?: string
  /**
   * Left undefined for entries that lead elsewhere, so that React omits aria-expanded and they
   * aren't announced as something to unfold.
   */
  isOpen?: boolean
  onClick: () => void
  /** Unfolds below the entry. Without it, the entry leads elsewhere. */
  children?: ReactNode
}

/**
 * Children decide the arrow, and isOpen decides whether they are mounted. Folding an entry
 * therefore drops the state inside it, which is why the draft comes from above.
 */
function LobbyEntry({ title, hint, isOpen, onClick, children }: LobbyEntryProps) {
  return (
    <section className="lobby-entry">
      <button type="button" aria-expanded={isOpen} onClick={onClick}>
        <span>
          <strong>{title}</strong>
          {hint && !isOpen && <small>{hint}</small>}
        </span>
        <Icon icon={children ? ChevronDown : ChevronRight} aria-hidden />
      </button>
      {isOpen && <div>{children}</div>}
    </section>
  )
}

/** The change of user has ended the training, and the lobby with it. */
function openLobbyAtOfficial(): void {
  // The request has to come before the event: a new lobby reads it on its first render and would
  // otherwise unfold the personal entry.
  requestLobbyExpand()
  eventBus.emit('open-training')
}

/**
 * Goes by two states in turn: dealing comes first, whatever the day's phase, then the phase picks
 * between sign-in, placeholder, retry and standing.
 */
function Official({ state, onReload }: { state: LobbyOfficialState; onReload: () => void }) {
  const { t } = useI18n()
  const { busy, floor } = useDealing()
  // The outer phase tells whether the day has been loaded, the inner one how far the user is with
  // its question.
  const isFinished = state.phase === 'ready' && state.status.phase === 'finished'
  // Called before the early return below, since React needs the same hooks in the same order on
  // every render.
  const { standing } = useDrillSummaryStanding(isFinished, state)
  // Takes the place of the buttons, so no second start can be pressed meanwhile.
  if (busy) return <TrainingDealingProgress active floor={floor} />
  switch (state.phase) {
    case 'guest':
      return (
        <>
          <p>{t('drillLobbyUi.official.guestHint')}</p>
          <Button
            variant="primary"
            fullWidth
            onClick={() => requestLogin('account', { afterwards: openLobbyAtOfficial })}
          >
            {t('drillUi.mine.loginAction')}
          </Button>
        </>
      )
    case 'loading':
      return <Skeleton />
    case 'error':
      return <ErrorState className="error-state--compact" onRetry={onReload} />
    case 'ready': {
      const { status } = state
      // Compared with false itself, so an absent value doesn't bring up the hint. A finished
      // question without a trade doesn't either.
      const lacksName = isFinished && !status.noTrade && status.hasProfileName === false
      return (
        <>
          {status.phase !== 'finished' && status.attempts && (
            <p>{t('drillLobbyUi.official.ruleShort', { max: status.attempts.max })}</p>
          )}
          <OfficialStanding
            status={status}
            standing={standing}
            onEnter={() => void requestTrainingQuestion({ official: true })}
            onReview={(sessionId) => void openDrillReview({ sessionId })}
            onBoard={() => openDrillHub({ tab: 'board', period: 'day', focusMe: true })}
          />
          {lacksName && (
            <p>
              {t('drillLobbyUi.official.noNameHint')}{' '}
              <Button size="sm" onClick={() => void promptBoardName()}>
                {t('drillUi.board.meBarJoin')}
              </Button>
            </p>
          )}
        </>
      )
    }
  }
}

function Personal({ draft }: Pick<LobbyProps, 'draft'>) {
  const { t } = useI18n()
  // The same dealing state serves both entries, so a start from the day's question also makes this
  // form busy.
  const { busy, floor } = useDealing()
  const isGuest = useAuthStore((state) => !state.user)
  // Practising on the current chart needs candles to hide and reveal, so an empty chart disables
  // the button.
  const hasBars = useChartSession((session) => session.candles.length > 0)
  return (
    <>
      <p>
        {isGuest
          ? joinSentences(t('drillLobbyUi.personal.rule'), t('drillLobbyUi.personal.guestNote'))
          : t('drillLobbyUi.personal.rule')}
      </p>
      <TrainingQuestionSetup busy={busy} draft={draft} onStart={() => void requestTrainingQuestion()} />
      {busy ? (
        <TrainingDealingProgress active floor={floor} />
      ) : (
        <Tooltip content={t('drillLobbyUi.personal.modeCurrentHint')}>
          <Button
            variant="ghost"
            fullWidth
            disabled={!hasBars}
            onClick={hasBars ? () => useAppStore.getState().chooseTrainingStart(true) : undefined}
          >
            {t('drillLobbyUi.personal.modeCurrent')}
          </Button>
        </Tooltip>
      )}
    </>
  )
}
