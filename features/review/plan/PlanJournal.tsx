/*
 * Shows the written notes of the review day in one collapsible block, with a text field for each
 * section. PlanJournal reads the notes from the review store and hands each filled one to a
 * JournalSection, which saves edits back through the store's updateNote, so the text comes round
 * again as a prop.
 */
import { useI18n } from '#app/i18n/useI18n.ts'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { notesOf } from '#features/review/window/reviewDay.ts'
import { useDraft } from '#features/review/window/useDraft.ts'
import { NOTE_KEYS, type NoteKey } from '#packages/core/review/records/ReviewDay.ts'
import { useReviewWorkspaceStore } from '#state/review/useReviewWorkspaceStore.ts'

/** The conclusion has a field of its own beside the plan. */
const SECTIONS = NOTE_KEYS.filter((key) => key !== 'conclusion')

/** What the day's steps, the plan and the agent have written down. */
export function PlanJournal({ isReadOnly }: { isReadOnly: boolean }) {
  const { t } = useI18n()
  const notes = useReviewWorkspaceStore(notesOf)
  // Blank space counts as empty: a note of "  " gets no field and isn't in the count beside the
  // summary.
  const written = SECTIONS.filter((key) => notes[key].trim())
  if (written.length === 0) return null
  return (
    <details className="battle-plan__journal">
      <summary>
        {t('reviewDomain.journal.today')} <span>{written.length}</span>
      </summary>
      {written.map((key) => (
        <JournalSection key={key} noteKey={key} text={notes[key]} isReadOnly={isReadOnly} />
      ))}
    </details>
  )
}

function JournalSection({ noteKey, text, isReadOnly }: { noteKey: NoteKey; text: string; isReadOnly: boolean }) {
  const { t } = useI18n()
  const save = (next: string) => useReviewWorkspaceStore.getState().updateNote(noteKey, next)
  // The draft is spread last over the field, so whatever it sets wins over the props before it.
  const draft = useDraft(text, save, { savesInPauses: true })
  return (
    <Textarea
      fullWidth
      autoResize
      maxRows={16}
      label={t(`reviewDomain.journal.section.${noteKey}`)}
      readOnly={isReadOnly}
      {...draft}
    />
  )
}
