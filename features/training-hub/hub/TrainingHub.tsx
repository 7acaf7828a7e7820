/*
 * Shows the training dialog: either the contest hub or the user's own page and the boards in two
 * tabs, with players and reviews stacked above them. Where the user is (tab, board target and
 * layers) lives in `useDrillHubStore`, and the request gives the place until the store holds one.
 * The views get a `navigation` object whose calls write a new place to the store, which renders
 * the stack again. Only the topmost view can be used; those below stay mounted but inert.
 */
import { ChevronLeft } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { useEscapeClose } from '#app/kit/focus/useEscapeClose.ts'
import { TabList } from '#app/kit/tabs/TabList.tsx'
import { Tab, TabPanel, Tabs } from '#app/kit/tabs/Tabs.tsx'
import { usePhoneBackClose } from '#app/platform/back/useOverlayBackClose.ts'
import { BOARD_PERIODS } from '#packages/core/wire/drillHub.ts'
import { BoardView } from '#features/training-hub/board/BoardView.tsx'
import { ContestHub } from '#features/training-hub/contest/ContestHub.tsx'
import { loadDrillProfile } from '#features/training-hub/profile/drillProfileStore.ts'
import {
  useDrillHubStore,
  type BoardTarget,
  type DrillHubRequest,
  type HubPlace,
} from '#features/training-hub/useDrillHubStore.ts'
import { HubMineView, type HubNavigation } from './HubMineView.tsx'
import { HubUserView } from './HubUserView.tsx'
import { askForBoardEarly } from './hubReaders.ts'
import { QuickReview } from './quick-review/QuickReview.tsx'
import './hub.css'

// Subscribed once, when the module loads. The store also changes with every step inside the hub,
// so the nonce tells a new request from those.
useDrillHubStore.subscribe(({ hubNonce, hubRequest }, before) => {
  if (hubNonce === before.hubNonce) return
  const { tab, periodKey } = boardTargetOf(hubRequest)
  // A league is read in another way, so it counts as no board here. Passing null also drops a page
  // that an earlier request had asked for and nobody took.
  const isBoard = hubRequest.tab === 'board' && tab !== 'league'
  askForBoardEarly(isBoard ? { period: tab, periodKey, scope: 'all' } : null)
})

interface TrainingHubProps {
  open: boolean
  request: DrillHubRequest
  onClose: () => void
}

/** The user's records, the boards, and other players. */
export function TrainingHub({ open, request, onClose }: TrainingHubProps) {
  const { t } = useI18n()
  useEffect(() => {
    // Another device may have changed it.
    if (open) void loadDrillProfile({ force: true })
  }, [open])
  return (
    <TitledDialog
      open={open}
      onOpenChange={onClose}
      size="xl"
      fillsNarrowWindow
      className="training-hub"
      title={t('miscUi.appShell.training')}
    >
      {request.tab === 'contest' ? <ContestHub request={request} /> : <Content request={request} onClose={onClose} />}
    </TitledDialog>
  )
}

function Content({ request, onClose }: Omit<TrainingHubProps, 'open'>) {
  const { t } = useI18n()
  // The request is turned into a place once, when the content mounts. A later request with the
  // content still mounted doesn't change `first`.
  const [first] = useState(() => placeOf(request))
  const { tab, target, layers } = useDrillHubStore((state) => state.hubPlace) ?? first
  // Merges a change into the place the store holds at that moment, so `go({ tab: 'mine' })` keeps
  // the target and the layers. The first call also moves `first` into the store.
  const go = (change: Partial<HubPlace>) =>
    useDrillHubStore.setState(({ hubPlace }) => ({ hubPlace: { ...(hubPlace ?? first), ...change } }))
  /** Counts the boards that were asked for from elsewhere, so that each begins anew. */
  const [boardNo, setBoardNo] = useState(0)
  // Goes up with each wish to see the follows, so that a second wish is a new value even when the
  // tab is already "mine".
  const [followFocus, setFollowFocus] = useState(0)
  const views = useRef<HTMLDivElement>(null)
  // What led to the board is out of reach by then, and the focus would be nowhere.
  useEffect(() => {
    // Zero means that no board was asked for yet, so the first render doesn't take the focus.
    // After that it goes to the selected tab.
    if (boardNo > 0) views.current?.querySelector<HTMLElement>('[role="tab"][aria-selected="true"]')?.focus()
  }, [boardNo])
  const navigation: HubNavigation = {
    // A new layer goes on top of those there. From a player's page, a review gives [user, review],
    // and going back from it cuts the list to [user].
    openUser: (userId) => go({ layers: [...layers, { kind: 'user', userId }] }),
    openReview: (sessionId) => go({ layers: [...layers, { kind: 'review', sessionId }] }),
    openFollows: () => {
      setFollowFocus(followFocus + 1)
      go({ tab: 'mine' })
    },
    // The layers are emptied so that the board is not covered. The new `boardNo` is the key of
    // `BoardView`, which mounts it again without the state it had.
    openBoard: (wanted) => {
      go({ tab: 'board', target: boardTargetOf(wanted), layers: [] })
      setBoardNo(boardNo + 1)
    },
    close: onClose,
  }
  // Layers are keyed by their position. The stack grows and shrinks at its end, so a lower layer
  // keeps its key, and with it its state and scroll position, while others come and go above it.
  return (
    <div ref={views} className="training-hub__views">
      <View isCovered={layers.length > 0}>
        <Tabs value={tab} onValueChange={(chosen) => go({ tab: chosen })} className="training-hub__tabs">
          <TabList aria-label={t('drillUi.hub.tabsAria')}>
            <Tab value="mine">{t('drillUi.hub.mine')}</Tab>
            <Tab value="board">{t('drillUi.hub.board')}</Tab>
          </TabList>
          <TabPanel value="mine" lazy keepLayout>
            <HubMineView navigation={navigation} followFocus={followFocus} />
          </TabPanel>
          <TabPanel value="board" lazy keepLayout>
            <BoardView
              key={boardNo}
              target={target}
              onTarget={(wanted) => go({ target: wanted })}
              navigation={navigation}
            />
          </TabPanel>
        </Tabs>
      </View>
      {layers.map((layer, index) => (
        <View key={index} isCovered={index < layers.length - 1} onBack={() => go({ layers: layers.slice(0, index) })}>
          {layer.kind === 'user' ? (
            <HubUserView userId={layer.userId} navigation={navigation} />
          ) : (
            <QuickReview sessionId={layer.sessionId} onOpened={onClose} />
          )}
        </View>
      ))}
    </div>
  )
}

interface ViewProps {
  isCovered: boolean
  /**
   * Absent for the view at the bottom, which then has no back button and leaves Escape and the
   * phone's back to others.
   */
  onBack?: () => void
  children: ReactNode
}

/**
 * A covered view stays laid out, or it would forget how far it was scrolled. It also gets the focus back where it was. A
 * view that comes on top begins with its way back.
 */
function View({ isCovered, onBack, children }: ViewProps) {
  const { t } = useI18n()
  const ref = useRef<HTMLDivElement>(null)
  // The condition holds for at most one view, the topmost layer, so one press takes away one layer
  // and not the whole stack.
  useEscapeClose(() => onBack?.(), onBack !== undefined && !isCovered, ref)
  usePhoneBackClose(onBack !== undefined && !isCovered, () => onBack?.())
  const back = useRef<HTMLButtonElement>(null)
  // React's focus event bubbles, so this holds whichever element inside the view had the focus
  // last, and keeps it while the view is covered.
  const lastFocused = useRef<HTMLElement>(null)
  const wasCovered = useRef(false)
  // Runs once, on mounting. The view at the bottom has no back button, so nothing happens there.
  useLayoutEffect(() => back.current?.focus(), [])
  // Gives the focus back only on the step from covered to uncovered, not on mounting. `inert` is
  // already off the element when a layout effect runs; before that it would refuse the focus.
  // `preventScroll` keeps the view where it was scrolled to.
  useLayoutEffect(() => {
    if (wasCovered.current && !isCovered) lastFocused.current?.focus({ preventScroll: true })
    wasCovered.current = isCovered
  }, [isCovered])
  return (
    <div
      ref={ref}
      className="training-hub__view"
      data-covered={isCovered || undefined}
      inert={isCovered}
      onFocus={(event) => (lastFocused.current = event.target)}
    >
      {onBack && (
        <Button
          ref={back}
          variant="ghost"
          className="training-hub__back"
          data-view-back=""
          icon={<Icon icon={ChevronLeft} />}
          onClick={onBack}
        >
          {t('drillUi.user.back')}
        </Button>
      )}
      {children}
    </div>
  )
}

/**
 * Each tab other than "mine" counts as the board; a contest request never gets here, as
 * `TrainingHub` shows another hub for it. With both a player and a review in the request, the
 * review lies on top, and going back leads to the player.
 */
function placeOf(request: DrillHubRequest): HubPlace {
  return {
    tab: request.tab === 'mine' ? 'mine' : 'board',
    target: boardTargetOf(request),
    layers: [
      ...(request.userId ? [{ kind: 'user' as const, userId: request.userId }] : []),
      ...(request.review ? [{ kind: 'review' as const, sessionId: request.review }] : []),
    ],
  }
}

/**
 * A league goes before a period, and a period that isn't known becomes "day". A request with a
 * league and a period key gives the tab "league" and a null key, since the key belongs to a
 * period. An empty key becomes null too, which stands for the current period.
 */
function boardTargetOf({ period, periodKey, league, focusMe = false }: DrillHubRequest): BoardTarget {
  const tab = league ? 'league' : (BOARD_PERIODS.find((known) => known === period) ?? 'day')
  return { tab, periodKey: (!league && periodKey) || null, focusMe }
}
