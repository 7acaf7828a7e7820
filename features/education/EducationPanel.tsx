/*
 * Shows the lessons of a category or of a search, with one open at a time. The outer component
 * loads the texts of the language and holds the category, the open lesson and the search, which it
 * also saves; the inner one, built anew for each language, turns them into a list. One pattern
 * detector is made there and handed to all cards, so a change of category or of the open lesson
 * also clears its findings. A category can be chosen in the row at the top or by an event from
 * elsewhere.
 */
import { useCallback, useEffect, useMemo, useRef, useState, type Dispatch, type SetStateAction } from 'react'
import { ensureLearningCenterCatalog } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { emptyStateIcons } from '#app/kit/button/emptyStateIcons.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { SearchField } from '#app/kit/form/field/SearchField.tsx'
import { useAnswer } from '#app/kit/loading/useAnswer.ts'
import { PanelHeader } from '#app/kit/status/PanelHeader.tsx'
import { SkeletonRows } from '#app/kit/status/placeholders/Skeleton.tsx'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { ErrorState } from '#app/kit/status/states/ErrorState.tsx'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { holdsSearchText, toSearchText } from '#packages/core/records/toSearchText.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { useLessonPatternDetection } from './detection/useLessonPatternDetection.ts'
import { loadEducationPanelState, saveEducationPanelState, type EducationPanelState } from './educationPanelState.ts'
import { LessonCard } from './LessonCard.tsx'
import type { Lesson } from './lessons/Lesson.ts'
import { buildLessonCatalog, LESSON_CATEGORIES } from './lessons/lessonCatalog.ts'
import './EducationPanel.css'

/**
 * Merges the event into the bus's own map, so that senders are held to this payload. It adds types
 * alone and checks nothing at run time.
 */
declare module '#services/events/pageEvents.ts' {
  interface PageEvents {
    'education-switch-category': { category: string }
  }
}

/** The lessons, by category or by a word that they hold. */
export function EducationPanel() {
  const { t, locale } = useI18n()
  // The callback changes only with the locale, so a mere rerender does not hand over a new loader.
  const texts = useAnswer(useCallback(() => ensureLearningCenterCatalog(locale), [locale]))
  // It stays while the texts of another language load.
  const [panel, setPanel] = useState(loadEducationPanelState)
  // React takes what an effect returns for its cleanup, and this arrow returns whatever the save
  // returns, so the save must return nothing.
  useEffect(() => saveEducationPanelState(panel), [panel])
  return (
    <div className="education">
      <PanelHeader title={t('eduPanel.panel.title')} subject={t('eduPanel.panel.subtitle')} />
      {texts.isLoading ? (
        <SkeletonRows />
      ) : texts.error === undefined ? (
        // Findings are named in the language of their scan.
        <Lessons key={locale} panel={panel} setPanel={setPanel} />
      ) : (
        <ErrorState message={t('eduPanel.panel.loadFailed')} onRetry={texts.reload} />
      )}
    </div>
  )
}

interface LessonsProps {
  panel: EducationPanelState
  setPanel: Dispatch<SetStateAction<EducationPanelState>>
}

function Lessons({ panel, setPanel }: LessonsProps) {
  const { t } = useI18n()
  const { category, expandedId, search } = panel
  const detector = useLessonPatternDetection()
  // Taken out so that openCategory depends on this function and not on the whole detector object.
  const { clearResults } = detector
  const catalog = useMemo(() => buildLessonCatalog(t), [t])

  const openCategory = useCallback(
    (chosen: string, searched?: string) => {
      // Without a second argument the search stays as it is. An empty string is not nullish, so
      // the event's '' empties it. The open lesson is closed either way.
      setPanel((now) => ({ category: chosen, expandedId: undefined, search: searched ?? now.search }))
      clearResults()
    },
    [setPanel, clearResults],
  )
  useEffect(
    () =>
      eventBus.on('education-switch-category', (payload: unknown) => {
        // The declared type is not relied on: null, a number or an object without a category is
        // dropped here, just like an empty string.
        const chosen = fieldsOf(payload)['category']
        if (typeof chosen === 'string' && chosen) openCategory(chosen, '')
      }),
    [openCategory],
  )

  const word = toSearchText(search)
  // A word goes through the title, subtitle and brief of every lesson, but not through the longer
  // explanation. The category decides only when there is no word.
  const shown = catalog.filter((lesson) =>
    word
      ? [lesson.title, lesson.subtitle, lesson.brief].some((text) => holdsSearchText(text, word))
      : lesson.category === category,
  )
  // What a search finds can come from several categories, so no single heading would fit.
  const heading = word ? undefined : LESSON_CATEGORIES.find(({ key }) => key === category)?.heading
  return (
    <>
      <Categories catalog={catalog} category={category} onChoose={openCategory} />
      <div className="education__search">
        <SearchField
          aria-label={t('eduPanel.panel.searchAria')}
          placeholder={t('eduPanel.panel.searchPlaceholder')}
          value={search}
          onChange={(event) => setPanel({ ...panel, search: event.target.value })}
        />
      </div>
      {heading && (
        <header className="education__heading">
          <b>{t(heading.titleKey)}</b>
          <small>{t(heading.subtitleKey)}</small>
        </header>
      )}
      {shown.length === 0 ? (
        <EmptyState
          icon={emptyStateIcons.search}
          title={t('eduPanel.panel.emptyTitle')}
          description={t('eduPanel.panel.emptyDescription')}
        />
      ) : (
        <ul className="education__lessons">
          {shown.map((lesson) => (
            <LessonCard
              key={lesson.id}
              lesson={lesson}
              expanded={lesson.id === expandedId}
              detector={detector}
              onToggle={() => {
                // A single id holds the open lesson, so opening a second one closes the first. The
                // findings must go in the same step, or the shared detector would show them under
                // the newly opened lesson.
                setPanel({ ...panel, expandedId: lesson.id === expandedId ? undefined : lesson.id })
                clearResults()
              }}
            />
          ))}
        </ul>
      )}
    </>
  )
}

interface CategoriesProps {
  /**
   * This is the whole catalog and not the lessons shown, so the counts stay put while a search
   * narrows the list.
   */
  catalog: readonly Lesson[]
  category: string
  onChoose: (category: string) => void
}

/** They are wider than the panel. The chosen one is always in view. */
function Categories({ catalog, category, onChoose }: CategoriesProps) {
  const { t } = useI18n()
  const row = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // With 'nearest' a row already in view does not move the page up or down; only sideways is the
    // choice brought to the middle. If no option is checked, nothing moves.
    row.current?.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [category])
  return (
    <div ref={row} className="education__categories m2-scroll-x">
      <Segmented
        size="sm"
        aria-label={t('eduPanel.panel.categoryAria')}
        value={category}
        onChange={onChoose}
        options={LESSON_CATEGORIES.map(({ key, labelKey, descriptionKey }) => ({
          value: key,
          title: t(descriptionKey),
          label: (
            <>
              {t(labelKey)} <small>{catalog.filter((lesson) => lesson.category === key).length}</small>
            </>
          ),
        }))}
      />
    </div>
  )
}
