/*
 * Lets the user keep sets of drawings and use them again: a form saves the active chart's
 * drawings, a list shows, renames and deletes the sets, and a preview applies the shown one. The
 * sets live in the templates store, so a change made in one part reaches the others through it.
 * Saving and renaming return a result, which one shared function turns into an error toast.
 * Applying leaves as an event on the bus, so the panel does not change the chart itself.
 */
import { Folder, Pencil, X } from 'lucide-react'
import { useState } from 'react'
import { t } from '#app/i18n/i18n.ts'
import { formatDate } from '#app/i18n/time/dateTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { Input } from '#app/kit/form/field/Input.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { EmptyState } from '#app/kit/status/states/EmptyState.tsx'
import { notify } from '#app/kit/toast/notify.ts'
import { useActiveDrawingRecords, useActiveDrawings } from '#chart/host/drawings/commands/activeDrawings.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { countFeatureUse } from '#services/reporting/featureUsage.ts'
import {
  DRAWING_TEMPLATE_NAME_MAX,
  useDrawingTemplatesStore,
  type CompositionError,
  type CompositionResult,
  type DrawingComposition,
} from '#state/drawings/DrawingTemplatesStore.ts'
import { NameField, RowButton, typeLabelOf } from './rowParts.tsx'

/**
 * Limits the different labels and not the drawings: ten trend lines and a rectangle take two of
 * the four places.
 */
const SUMMARY_LABELS = 4
/**
 * The record covers the whole error type, so a new error does not compile until it has a text. It
 * holds keys, which are translated when shown and so follow the current language.
 */
const COMPOSITION_ERROR_KEYS: Record<CompositionError, string> = {
  invalid_name: 'configUi.drawing.compositions.invalidName',
  duplicate_name: 'configUi.drawing.compositions.duplicateName',
  empty_drawings: 'configUi.drawing.compositions.emptyDrawings',
  not_found: 'configUi.drawing.compositions.notFound',
}

/**
 * For handlers and helpers: reads the state at the moment of the call without subscribing. What
 * must be rendered again on a change comes from the hook instead.
 */
const store = useDrawingTemplatesStore.getState

/** Saves the active chart's drawings under a name, and puts a saved set on the active chart. */
export function DrawingCompositionsPanel({ onApplied }: { onApplied: () => void }) {
  // Renders all of the panel again in a new language.
  useI18n()
  const compositions = useDrawingTemplatesStore((state) => state.compositions)
  const [chosenId, setChosenId] = useState<string>()
  // Derived and not stored, so a deleted set cannot stay on show: its id is no longer found and
  // the first set takes its place. Undefined means that there are no sets.
  const shown = compositions.find(({ id }) => id === chosenId) ?? compositions[0]
  // The key gives every set a fresh preview, so an open question about replacing does not carry
  // over to the next set chosen.
  return (
    <>
      <SaveForm />
      <div className="drawing-objects__rows">
        {shown ? (
          <ul aria-label={t('configUi.drawing.compositions.listAria')}>
            {compositions.map((composition) => (
              <CompositionRow
                key={composition.id}
                composition={composition}
                isShown={composition === shown}
                onShow={() => setChosenId(composition.id)}
              />
            ))}
          </ul>
        ) : (
          <EmptyState
            icon={<Icon icon={Folder} size="lg" />}
            title={t('configUi.drawing.compositions.emptyTitle')}
            description={t('configUi.drawing.compositions.emptyDesc')}
          />
        )}
      </div>
      {shown && <Preview key={shown.id} composition={shown} onApplied={onApplied} />}
    </>
  )
}

function SaveForm() {
  const [name, setName] = useState('')
  // Enter and the button both end here. The chart and its drawings are read at this moment, so the
  // form need not render at each change to a drawing.
  function save(): void {
    const { records } = useActiveDrawingRecords.getState()
    if (!useActiveDrawings.getState().canDraw) return void notify.warning(t('configUi.drawing.derivedAxisUnsupported'))
    if (records.length === 0) return void notify.warning(t('configUi.drawing.compositions.emptyDrawings'))
    // Blanks alone count as no name and lead to a default one. The field is cleared after a
    // success alone, so a refused name stays there to be corrected.
    if (report(store().saveComposition(name.trim() || nextDefaultName(), records))) setName('')
  }
  // Enter that confirms a word in an input method must not save, hence the test for composing. A
  // click made with the keyboard has a detail of 0 and passes the button's test for double clicks.
  return (
    <div className="drawing-objects__save">
      <h3>{t('configUi.drawing.compositions.saveTitle')}</h3>
      <p>{t('configUi.drawing.compositions.saveDesc')}</p>
      <Input
        fullWidth
        aria-label={t('configUi.drawing.compositions.nameAria')}
        placeholder={t('configUi.drawing.compositions.namePlaceholder')}
        maxLength={DRAWING_TEMPLATE_NAME_MAX}
        value={name}
        onChange={(event) => setName(event.target.value)}
        onKeyDown={(event) => event.key === 'Enter' && !isComposingKeyEvent(event) && save()}
      />
      {/* The second click of a double one would save the same drawings under another name. */}
      <Button variant="secondary" onClick={({ detail }) => detail > 1 || save()}>
        {t('configUi.common.save')}
      </Button>
    </div>
  )
}

/**
 * Shows a set as a row or, while it is renamed, as a name field in the same place. The renaming
 * state belongs to the row, whereas the choice of the shown set belongs to the panel.
 */
function CompositionRow({
  composition,
  isShown,
  onShow,
}: {
  composition: DrawingComposition
  isShown: boolean
  onShow: () => void
}) {
  const { id, name, drawings } = composition
  const [isRenaming, setRenaming] = useState(false)
  const renameLabel = t('configUi.drawing.compositions.renameAria', { name })

  // Closes the field first, whatever the outcome. Without a text, or with an empty one, the name
  // stays; a name that the store refuses is reported after the field has gone.
  function endRenaming(typed?: string): void {
    setRenaming(false)
    if (typed) report(store().renameComposition(id, typed))
  }
  async function askToDelete(): Promise<void> {
    const isConfirmed = await confirmDialog({
      title: t('configUi.drawing.compositions.deleteTitle'),
      message: t('configUi.drawing.compositions.deleteMessage', { name }),
      confirmText: t('configUi.common.delete'),
      variant: 'danger',
    })
    // If this was the shown set, the panel moves on to the first remaining one by itself.
    if (isConfirmed) store().deleteComposition(id)
  }

  if (isRenaming)
    return (
      <li className="drawing-objects__row">
        <NameField label={renameLabel} name={name} maxLength={DRAWING_TEMPLATE_NAME_MAX} onEnd={endRenaming} />
      </li>
    )
  return (
    <li className="drawing-objects__row" data-selected={isShown}>
      <button type="button" className="drawing-objects__name" aria-pressed={isShown} onClick={onShow}>
        <span>
          {name}
          <small>{t('configUi.drawing.compositions.objectCount', { count: drawings.length })}</small>
        </span>
      </button>
      <div className="drawing-objects__actions">
        <RowButton
          icon={Pencil}
          tooltip={t('configUi.drawing.compositions.renameTooltip')}
          aria-label={renameLabel}
          onClick={() => setRenaming(true)}
        />
        <RowButton
          icon={X}
          className="drawing-objects__danger"
          tooltip={t('configUi.drawing.compositions.deleteTooltip')}
          aria-label={t('configUi.drawing.compositions.deleteAria', { name })}
          onClick={() => void askToDelete()}
        />
      </div>
    </li>
  )
}

/**
 * Ends in one of three states: a note, the question before replacing, or the two actions. Whether
 * the chart takes drawings is tested first, so a change to one that does not also hides an open
 * question.
 */
function Preview({ composition, onApplied }: { composition: DrawingComposition; onApplied: () => void }) {
  const { id, name, drawings, createdAt } = composition
  const canDraw = useActiveDrawings((active) => active.canDraw)
  const [asksToReplace, setAsksToReplace] = useState(false)
  // Sends the id and the mode but not the drawings, so the listener has to look up the set. The
  // callback then runs right after the event, whatever the listener made of it.
  function apply(mode: 'append' | 'replace'): void {
    eventBus.emit('drawing:apply-composition', { id, mode })
    countFeatureUse('drawing_tools')
    setAsksToReplace(false)
    onApplied()
  }
  // Replacing takes a second click, and the focus starts on cancel, so that pressing Enter at once
  // does not replace the drawings.
  return (
    <section className="drawing-objects__preview" aria-label={name}>
      <h3>{name}</h3>
      <p>{summarize(composition)}</p>
      <p>
        {t('configUi.drawing.compositions.drawingCount', { count: drawings.length })} ·{' '}
        {t('configUi.drawing.compositions.createdAt', { date: formatDate(createdAt) })}
      </p>
      {!canDraw ? (
        <p>{t('configUi.drawing.derivedAxisUnsupported')}</p>
      ) : asksToReplace ? (
        <div role="alert">
          <p>{t('configUi.drawing.compositions.replaceWarning')}</p>
          <Button variant="secondary" autoFocus onClick={() => setAsksToReplace(false)}>
            {t('common.cancel')}
          </Button>
          <Button variant="danger" onClick={() => apply('replace')}>
            {t('configUi.drawing.compositions.confirmReplace')}
          </Button>
        </div>
      ) : (
        <div>
          <Button variant="secondary" onClick={() => setAsksToReplace(true)}>
            {t('configUi.drawing.compositions.replaceAction')}
          </Button>
          <Button variant="primary" onClick={() => apply('append')}>
            {t('configUi.drawing.compositions.applyAppend')}
          </Button>
        </div>
      )}
    </section>
  )
}

/**
 * Starts one above the number of sets and counts past names that are taken. With defaults 1 and 3
 * left it begins at 3, finds it in use and returns 4. The translated text must contain the index,
 * as the loop ends only when the name changes.
 */
function nextDefaultName(): string {
  const names = store().compositions.map(({ name }) => name)
  const nameOf = (index: number) => t('configUi.drawing.compositions.defaultName', { index })
  let index = names.length + 1
  while (names.includes(nameOf(index))) index++
  return nameOf(index)
}

/** Returns a summary such as "Trend line ×3, Rectangle". */
function summarize({ drawings }: DrawingComposition): string {
  // A Map keeps the order of insertion, so labels appear in the order of their first drawing and
  // not by count. Types that share a label are counted together.
  const counts = new Map<string, number>()
  for (const label of drawings.map(({ type }) => typeLabelOf(type))) counts.set(label, (counts.get(label) ?? 0) + 1)
  const parts = [...counts].slice(0, SUMMARY_LABELS).map(([label, count]) => (count > 1 ? `${label} ×${count}` : label))
  // A set without drawings joins to an empty text, which the fallback replaces.
  return parts.join(t('configUi.common.listSeparator')) || t('configUi.drawing.compositions.unknownTool')
}

/** Tells the user of a failure, and returns whether it was a success. */
function report(result: CompositionResult): boolean {
  // The test narrows the result's type, and the error can be read only on that branch.
  if (!result.success) notify.error(t(COMPOSITION_ERROR_KEYS[result.error]))
  return result.success
}
