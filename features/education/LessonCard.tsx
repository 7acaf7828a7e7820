/*
 * Draws one lesson as a list item that opens from its head, and lets the user look for the
 * lesson's pattern on the chart. A press on the head goes to the parent, which decides whether the
 * card is open, and the body exists only while it is. The scan button fills the shared detector,
 * whose results come back through the props as a list, from which a match can be located. The same
 * results go along when the user asks about the lesson.
 */
import { ChevronDown, ChevronUp, ScanSearch } from 'lucide-react'
import { useEffect, useRef, type ComponentProps } from 'react'
import { AskAiButton } from '#agent/asking/entry/AskAiButton.tsx'
import { translateTimeframeLabel } from '#app/i18n/translateTimeframeLabel.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { eventBus } from '#services/events/pageEvents.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { selectCurrentStock } from '#state/workspace/symbols/chartSlots.ts'
import { askAboutLesson } from './askAboutLesson.ts'
import { DetectionResultsList } from './detection/DetectionResultsList.tsx'
import {
  forgetMark,
  useIsStillShown,
  type DetectionResults,
  type LessonPatternDetection,
} from './detection/useLessonPatternDetection.ts'
import { LessonIllustration } from './lessons/figure/LessonIllustration.tsx'
import type { Lesson } from './lessons/Lesson.ts'
import { DIFFICULTY_LABEL_KEYS } from './lessons/lessonCatalog.ts'

interface LessonCardProps {
  lesson: Lesson
  expanded: boolean
  onToggle: () => void
  /** One runner serves all cards, so only the open one shows its findings. */
  detector: LessonPatternDetection
}

export function LessonCard({ lesson, expanded, onToggle, detector }: LessonCardProps) {
  const { t } = useI18n()
  const card = useRef<HTMLLIElement>(null)
  // Brings the opened card to the top on the next frame. It also runs for a card that is mounted
  // open, as when the panel comes back with its lesson. Closing or unmounting before that frame
  // cancels the scroll.
  useEffect(() => {
    if (!expanded) return undefined
    const frame = requestAnimationFrame(() => {
      card.current?.scrollIntoView({ block: 'start', behavior: isStill() ? 'auto' : 'smooth' })
    })
    return () => cancelAnimationFrame(frame)
  }, [expanded])
  return (
    <li ref={card} className="lesson" data-open={expanded ? '' : undefined}>
      <h3>
        <button type="button" className="lesson__head" aria-expanded={expanded} onClick={onToggle}>
          <b>{lesson.title}</b>
          <span>{t(DIFFICULTY_LABEL_KEYS[lesson.difficulty])}</span>
          <Icon icon={expanded ? ChevronUp : ChevronDown} size="sm" />
          <small>{lesson.subtitle}</small>
        </button>
      </h3>
      {expanded && <LessonBody lesson={lesson} detector={detector} />}
    </li>
  )
}

function LessonBody({ lesson, detector }: Pick<LessonCardProps, 'lesson' | 'detector'>) {
  const { t } = useI18n()
  // The selector gives a boolean, so this subscription rerenders the body when a stock appears or
  // goes, not when one replaces another.
  const hasStock = useAppStore((state) => selectCurrentStock(state) !== null)
  const { id, title, Diagram, detect, tryAction } = lesson
  // Missing results and results without matches differ: the first show nothing, the second a line
  // that tells how many bars were scanned.
  const { results, marked, scanning, error } = detector
  const detectButton = useRef<HTMLButtonElement>(null)
  return (
    <div className="lesson__body">
      {Diagram ? (
        <Diagram className="lesson__diagram" role="img" aria-label={title} animate={!isStill()} />
      ) : (
        <LessonIllustration lessonId={id} title={title} animate={!isStill()} />
      )}
      {[lesson.brief, ...lesson.explanation].map((text) => (
        <p key={text}>{text}</p>
      ))}
      {detect && (
        <Button
          ref={detectButton}
          variant="secondary"
          size="sm"
          fullWidth
          icon={<Icon icon={ScanSearch} size="sm" />}
          loading={scanning}
          onClick={() => void detector.detect(detect, title)}
        >
          {t(scanning ? 'eduPanel.panel.detectScanning' : 'eduPanel.panel.detectStart')}
        </Button>
      )}
      {error && <p role="alert">{error}</p>}
      {results && (
        <Findings
          results={results}
          marked={marked}
          onLocate={detector.locatePattern}
          onClose={() => {
            detector.clearResults()
            // The button that was pressed is gone.
            detectButton.current?.focus()
          }}
        />
      )}
      <Points title={t('eduPanel.panel.keyPoints')} points={lesson.keyPoints} />
      <Points title={t('eduPanel.panel.tradingTips')} points={lesson.tradingTips} />
      {tryAction && (
        <Button variant="primary" size="sm" fullWidth onClick={() => eventBus.emit(tryAction.event, undefined)}>
          {tryAction.label}
        </Button>
      )}
      {hasStock && (
        <AskAiButton scene="learning.lesson" size="sm" showLabel onAsk={() => askAboutLesson(lesson, results)} />
      )}
    </div>
  )
}

interface FindingsProps extends Pick<ComponentProps<typeof DetectionResultsList>, 'marked' | 'onLocate' | 'onClose'> {
  results: DetectionResults
}

function Findings({ results, ...list }: FindingsProps) {
  const { t } = useI18n()
  const isStillShown = useIsStillShown(results)
  // Once the chart shows something else, the mark is let go. This also happens on mount, for a
  // panel that returns after such a change. The findings themselves stay, as a disabled list.
  useEffect(() => (isStillShown ? undefined : forgetMark()), [isStillShown])
  const { matches, scannedCount: count } = results
  const timeframe = translateTimeframeLabel(results.timeframe, t)
  // After a scan of 41 daily bars this reads 'None in the last 41 bars (Daily)'.
  if (matches.length === 0) return <p>{t('eduPanel.panel.detectEmpty', { count, timeframe })}</p>
  return <DetectionResultsList {...list} matches={matches} disabled={!isStillShown} />
}

/**
 * The texts serve as keys, so no point may occur twice in one list. A lesson without points gets
 * no heading either.
 */
function Points({ title, points }: { title: string; points: readonly string[] }) {
  if (points.length === 0) return null
  return (
    <>
      <h4>{title}</h4>
      <ul>
        {points.map((point) => (
          <li key={point}>{point}</li>
        ))}
      </ul>
    </>
  )
}

function isStill(): boolean {
  // Read at the moment of the call and not watched, so a change of the setting counts from the
  // next render or scroll.
  return matchMedia('(prefers-reduced-motion: reduce)').matches
}
