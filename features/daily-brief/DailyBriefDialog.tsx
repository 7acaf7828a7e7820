/*
 * Shows the daily briefs in a dialog, with a row of days, a choice of edition and the picture of
 * the chosen brief. The loaded list is handed to an inner component that works out day and brief
 * from the list and the user's choice at each render, so a list that grows needs no further
 * syncing. Scrolling near the end of the days asks for more. The picture is mounted anew for each
 * brief and reports once it has loaded, and the dialog passes the report on if that brief is the
 * newest.
 */
import { Download, LayoutDashboard } from 'lucide-react'
import { useCallback, useLayoutEffect, useRef, useState, type MouseEvent } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { LoadingFallback } from '#app/kit/status/placeholders/LoadingFallback.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { useStateOf } from '#app/kit/useStateOf.ts'
import { BRIEF_SESSIONS, type BriefSession, type DailyBrief } from '#packages/core/wire/dailyBriefs.ts'
import { askAboutBrief } from './askAboutBrief.ts'
import { pictureAddress } from './briefApi.ts'
import { markBriefViewed } from './briefEntry.ts'
import { defaultBriefSession, groupBriefsByDate, isNearScrollEnd, pickBriefSession } from './briefList.ts'
import { briefDateLabel, briefImageLabel, briefSessionLabel } from './briefTexts.ts'
import { downloadBriefImage } from './downloadBriefImage.ts'
import { useDailyBriefs } from './useDailyBriefs.ts'
import './DailyBriefDialog.css'

interface DailyBriefDialogProps {
  open: boolean
  onClose: () => void
  /** The picture of the newest brief has been shown. */
  onViewed?: (id: string) => void
}

/** All daily briefs, the newest first. */
export function DailyBriefDialog({ open, onClose, onViewed = markBriefViewed }: DailyBriefDialogProps) {
  const { t } = useI18n()
  const { briefs, error, isLoading, loadMore, retry } = useDailyBriefs()
  // Once there is a brief, the list is shown whatever the loading state says. Spinner, error and
  // empty state are for a list without any, so a later page that fails doesn't take away what is
  // on screen.
  const newest = briefs[0]
  return (
    <TitledDialog
      open={open}
      onOpenChange={onClose}
      size="xl"
      fillsNarrowWindow
      className="brief-dialog"
      title={t('shellUi.dailyBrief.title')}
    >
      {newest && (
        <Briefs
          briefs={briefs}
          onNearEnd={loadMore}
          onClose={onClose}
          onShown={(id) => id === newest.id && onViewed(id)}
        />
      )}
      {!newest && isLoading && <LoadingFallback label={t('shellUi.dailyBrief.loading')} />}
      {!newest && error !== undefined && <ErrorState message={t('shellUi.dailyBrief.loadFailed')} onRetry={retry} />}
      {!newest && !isLoading && error === undefined && (
        <EmptyState icon={<Icon icon={LayoutDashboard} size="lg" />} title={t('shellUi.dailyBrief.empty')} />
      )}
    </TitledDialog>
  )
}

interface BriefsProps {
  briefs: DailyBrief[]
  onNearEnd: () => void
  onClose: () => void
  /**
   * Called for whichever brief has its picture loaded; the dialog picks out the newest.
   */
  onShown: (id: string) => void
}

/**
 * Needs at least one brief, because the newest day is the fallback when the chosen date is unset
 * or not in the list. Each day has at least one edition, and the default session names one that
 * exists, so a brief is found in any case.
 */
function Briefs({ briefs, onNearEnd, onClose, onShown }: BriefsProps) {
  const { t } = useI18n()
  const days = groupBriefsByDate(briefs)
  // Who has chosen none, or the newest, sees the next one as soon as it is out.
  const [chosen, choose] = useState<{ date?: string | undefined; session?: BriefSession }>({})
  const day = days.find(({ date }) => date === chosen.date) ?? days[0]!
  // A day that lacks the edition that was looked at shows the one that it has.
  const brief =
    (chosen.session && pickBriefSession(day, chosen.session)) ?? pickBriefSession(day, defaultBriefSession(day))!
  return (
    <>
      <div
        className="brief-dialog__days"
        onScroll={({ currentTarget }) => isNearScrollEnd(currentTarget) && onNearEnd()}
      >
        <Segmented
          aria-label={t('shellUi.dailyBrief.daysAria')}
          value={day.date}
          onChange={(date) => choose({ ...chosen, date: date === days[0]!.date ? undefined : date })}
          options={days.map(({ date }) => ({ value: date, label: briefDateLabel(date, t) }))}
        />
      </div>
      <div className="brief-dialog__tools">
        <Segmented
          aria-label={t('shellUi.dailyBrief.sessionsAria')}
          value={brief.session}
          onChange={(session) => choose({ ...chosen, session })}
          options={BRIEF_SESSIONS.map((session) => ({
            value: session,
            label: briefSessionLabel(session, t),
            disabled: !pickBriefSession(day, session),
          }))}
        />
        <span className="brief-dialog__gap" />
        <AskAiButton scene="dailyBrief" size="sm" onAsk={() => askAboutBrief(brief, t, onClose)} />
        <Button
          variant="ghost"
          size="sm"
          icon={<Icon icon={Download} />}
          onClick={() => void downloadBriefImage(brief, t)}
        >
          {t('shellUi.dailyBrief.download')}
        </Button>
      </div>
      <BriefPicture key={brief.id} brief={brief} onShown={() => onShown(brief.id)} />
    </>
  )
}

/** A part of the picture, from 0 to 1 on both axes. */
interface Spot {
  x: number
  y: number
}

/** As wide as the dialog. A click enlarges the picture around the place that was clicked. */
function BriefPicture({ brief, onShown }: { brief: DailyBrief; onShown: () => void }) {
  const { t } = useI18n()
  // Counts the retries. A new number takes the phase back to loading, without which the error
  // would stay, and as the key of the image it also makes React create a new element.
  const [attempt, setAttempt] = useState(0)
  const [phase, setPhase] = useStateOf<'loading' | 'shown' | 'failed'>(String(attempt), 'loading')
  // Null while the picture fits the dialog, otherwise the place to centre on.
  const [enlargedAt, setEnlargedAt] = useState<Spot | null>(null)
  const frame = useRef<HTMLDivElement>(null)
  const address = pictureAddress(brief)
  // Without this, a picture on its way also comes after the dialog has closed, and laying out its hundreds of parts holds
  // up whatever the user has gone on to.
  const loadWhileOpen = useCallback(
    (picture: HTMLImageElement) => {
      // The address is set here and not as a prop, so that the cleanup can take it away again. The
      // callback must stay the same between renders: React runs the cleanup and the new function
      // whenever it changes, which would start the loading over.
      picture.src = address
      return () => picture.removeAttribute('src')
    },
    [address],
  )

  // A layout effect runs when the enlarged size is already in the page but not yet painted, so the
  // picture doesn't flash at its corner before it moves.
  useLayoutEffect(() => {
    if (!enlargedAt || !frame.current) return
    const { scrollWidth, scrollHeight, clientWidth, clientHeight } = frame.current
    // Half the visible size is taken off to put the spot in the middle. At x 0.75 of a content
    // 2000 px wide in a frame of 800, that is 1500 - 400 = 1100. Near an edge the result can fall
    // outside the range, and the browser then stops at the edge.
    frame.current.scrollTo(enlargedAt.x * scrollWidth - clientWidth / 2, enlargedAt.y * scrollHeight - clientHeight / 2)
  }, [enlargedAt])

  const toggle = ({ currentTarget, clientX, clientY, detail }: MouseEvent) => {
    // Measured before the size changes, so the place is kept as a share that also holds for the
    // enlarged picture: a click 200 px into a width of 800 gives 0.25. A click made by a key has a
    // detail of 0 and leads to the top left corner.
    const { left, top, width, height } = currentTarget.getBoundingClientRect()
    // A key has no place.
    const spot = detail === 0 ? { x: 0, y: 0 } : { x: (clientX - left) / width, y: (clientY - top) / height }
    setEnlargedAt(enlargedAt ? null : spot)
  }
  // This return has to stay below the hooks, which React needs to run in the same order at each
  // render.
  if (phase === 'failed') {
    return <ErrorState message={t('shellUi.dailyBrief.imageFailed')} onRetry={() => setAttempt(attempt + 1)} />
  }
  // The button is hidden while loading but already in the page, because the image inside has to
  // exist for its load event to come.
  return (
    <div ref={frame} className="brief-dialog__frame" data-enlarged={enlargedAt !== null}>
      {phase === 'loading' && <LoadingFallback label={t('shellUi.dailyBrief.loading')} />}
      <button
        type="button"
        className="brief-dialog__picture"
        title={t(`shellUi.dailyBrief.${enlargedAt ? 'shrink' : 'enlarge'}`)}
        aria-pressed={enlargedAt !== null}
        hidden={phase !== 'shown'}
        onClick={toggle}
      >
        <img
          key={attempt}
          ref={loadWhileOpen}
          alt={briefImageLabel(brief, t)}
          onLoad={() => {
            // Reported on load and not on mount, so a brief whose picture failed doesn't count as
            // viewed.
            setPhase('shown')
            onShown()
          }}
          onError={() => setPhase('failed')}
        />
      </button>
    </div>
  )
}
