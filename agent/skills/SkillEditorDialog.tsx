/*
 * Edits one skill draft in a dialog, either as plain text or as a list of steps. The draft comes
 * from the editor's store, and its name and text are copied into local state, so nothing reaches
 * the skills store before Save. Both ways of writing feed the same text: the step list keeps its
 * own rows with keys and hands the joined text up after each change. A successful save or a
 * deletion closes the dialog, while a refused save leaves it open with a message.
 */
import { ArrowDown, ArrowUp, Plus, X } from 'lucide-react'
import { useRef, useState, type KeyboardEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import { closeSkillEditor, useSkillEditor } from './skillEditor.ts'
import { SKILL_LIMITS, useSkillsStore, type SkillDraft } from './SkillsStore.ts'
import { isInSteps, joinSteps, MAX_STEPS, slotToken, splitSteps } from './skillTexts.ts'
import './SkillEditorDialog.css'

export function SkillEditorDialog() {
  const draft = useSkillEditor((state) => state.draft)
  // Editor reads the draft into its state only when it mounts, so closing must clear the draft for
  // the next one to start with fresh fields.
  return draft && <Editor draft={draft} />
}

function Editor({ draft }: { draft: SkillDraft }) {
  const { t } = useI18n()
  const [name, setName] = useState(draft.name)
  const [text, setText] = useState(draft.text)
  // The opening mode follows the text itself; after that only the user's switch changes it.
  const [writing, setWriting] = useState<'steps' | 'plain'>(isInSteps(draft.text) ? 'steps' : 'plain')
  const [error, setError] = useState('')
  // Counts code points of the trimmed text, as the store does: an emoji that takes two UTF-16
  // units counts as one here.
  const length = Array.from(text.trim()).length
  const save = () => {
    // Checked before the store is asked, because the store answers 'invalid' for a text that is
    // too long as well as for a missing one, and the user should read which limit was passed.
    if (length > SKILL_LIMITS.text) return setError(t('agentCards.skills.textTooLong', { max: SKILL_LIMITS.text }))
    // The spread keeps the draft's id and its other fields, so an existing skill is replaced and
    // not added a second time.
    const result = useSkillsStore.getState().save({ ...draft, name, text })
    if (result === 'saved') return closeSkillEditor()
    setError(
      result === 'full'
        ? t('agentCards.skills.full', { max: SKILL_LIMITS.skills })
        : t('agentCards.skills.textRequired'),
    )
  }
  return (
    <TitledDialog
      open
      onOpenChange={closeSkillEditor}
      title={t(draft.id ? 'agentCards.skills.editTitle' : 'agentCards.skills.createTitle')}
    >
      <DialogBody>
        <div className="skill-editor">
          <Input
            autoFocus
            fullWidth
            label={t('agentCards.skills.name')}
            placeholder={t('agentCards.skills.namePlaceholder')}
            maxLength={SKILL_LIMITS.name}
            value={name}
            onChange={(event) => setName(event.target.value)}
          />
          <Segmented
            size="sm"
            aria-label={t('agentCards.skills.writing')}
            value={writing}
            options={[
              { value: 'plain', label: t('agentCards.skills.writingPlain') },
              { value: 'steps', label: t('agentCards.skills.writingSteps') },
            ]}
            onChange={(next) => {
              // Both updates land in one render, so the step list mounts with the text already
              // rewritten as steps. Only the first MAX_STEPS steps are carried over.
              setWriting(next)
              if (next === 'steps') setText(joinSteps(splitSteps(text).slice(0, MAX_STEPS)))
            }}
          />
          {writing === 'steps' ? (
            <StepList key="steps" text={text} onChange={setText} />
          ) : (
            <Textarea
              fullWidth
              rows={6}
              aria-label={t('agentCards.skills.text')}
              placeholder={t('agentCards.skills.textPlaceholder')}
              value={text}
              onChange={(event) => setText(event.target.value)}
            />
          )}
          <div className="skill-editor__foot">
            <Button
              size="sm"
              variant="ghost"
              title={t('agentCards.skills.insertSlotHint')}
              onClick={() => setText(`${text}${text && !/\s$/.test(text) ? ' ' : ''}${slotToken()}`)}
            >
              {t('agentCards.skills.insertSlot')}
            </Button>
            <span data-over={length > SKILL_LIMITS.text || undefined}>
              {length}/{SKILL_LIMITS.text}
            </span>
          </div>
          {error && <p role="alert">{error}</p>}
        </div>
      </DialogBody>
      <DialogFooter>
        {draft.id && (
          <Button
            variant="danger"
            onClick={() => {
              // The button is drawn only for a draft with an id, which is why the assertion holds
              // here.
              useSkillsStore.getState().remove(draft.id!)
              closeSkillEditor()
            }}
          >
            {t('agentCards.skills.delete')}
          </Button>
        )}
        <Button variant="secondary" onClick={closeSkillEditor}>
          {t('agentCards.skills.cancel')}
        </Button>
        <Button variant="primary" onClick={save}>
          {t('agentCards.skills.save')}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}

/**
 * A row of the list. The key stays with the row while its text and place change, so React moves
 * the textarea instead of filling another one.
 */
interface Step {
  key: number
  text: string
}

/** Each step is a line. Enter begins the next one, and Backspace removes an empty one. */
function StepList({ text, onChange }: { text: string; onChange: (text: string) => void }) {
  const { t } = useI18n()
  // Rows added later count up from 1, while the first rows get 0, -1, -2 and so on, so the two
  // ranges never meet. A ref is enough, as the number is not drawn.
  const nextKey = useRef(1)
  const listRef = useRef<HTMLOListElement>(null)
  // Runs on mount only. A text without steps still gives one blank row, so there is a field to
  // type in.
  const [steps, setSteps] = useState<Step[]>(() => {
    const lines = splitSteps(text)
    return (lines.length > 0 ? lines : ['']).map((line, index) => ({ key: -index, text: line }))
  })
  // The one way to alter the rows: it updates them here and hands the joined text to the editor,
  // so the two are set together. Pass focused to move the cursor to the row with that index.
  const change = (next: Step[], focused?: number) => {
    setSteps(next)
    onChange(joinSteps(next.map((step) => step.text)))
    if (focused !== undefined) {
      // Waits for the next frame, because a row just added has no textarea until React has
      // rendered it. The optional chaining covers a list that is gone by then.
      requestAnimationFrame(() => listRef.current?.querySelectorAll('textarea')[focused]?.focus())
    }
  }
  // Enter reaches this without passing the disabled button, so the limit has to be checked here
  // too.
  const addAfter = (index: number) => {
    if (steps.length >= MAX_STEPS) return
    change(steps.toSpliced(index + 1, 0, { key: nextKey.current++, text: '' }), index + 1)
  }
  // Focus goes to the row before: removing index 2 focuses 1, and removing index 0 focuses the row
  // that takes its place.
  const remove = (index: number) => change(steps.toSpliced(index, 1), Math.max(0, index - 1))
  // Takes the row out, then puts it back at the shifted index: moving A down in A, B, C leaves B,
  // C and inserts at 1, giving B, A, C. The buttons are disabled at both ends, which matters
  // because toSpliced counts a negative index from the end.
  const move = (index: number, by: number) => change(steps.toSpliced(index, 1).toSpliced(index + by, 0, steps[index]!))
  const onKeyDown = (index: number) => (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the characters and must not begin a new
    // step.
    if (isComposingKeyEvent(event)) return
    if (event.key === 'Enter') {
      // Prevented before Shift is looked at, so Shift+Enter adds neither a step nor a line break.
      event.preventDefault()
      if (!event.shiftKey) addAfter(index)
    } else if (event.key === 'Backspace' && steps[index]!.text === '' && steps.length > 1) {
      event.preventDefault()
      remove(index)
    }
  }
  return (
    <>
      <ol ref={listRef} className="skill-editor__steps">
        {steps.map((step, index) => (
          <li key={step.key}>
            <Textarea
              autoResize
              fullWidth
              rows={1}
              maxRows={4}
              aria-label={t('agentCards.skills.stepName', { index: index + 1 })}
              placeholder={t(
                index === 0 ? 'agentCards.skills.stepFirstPlaceholder' : 'agentCards.skills.stepPlaceholder',
              )}
              value={step.text}
              onChange={(event) => {
                // Pasted text can hold line breaks that the Enter handler never sees. Each run of
                // them becomes one space, which keeps a step on one line.
                const line = event.target.value.replaceAll(/[\r\n]+/g, ' ')
                // Copying the row keeps its key, so the textarea and its cursor survive the
                // keystroke.
                change(steps.with(index, { ...step, text: line }))
              }}
              onKeyDown={onKeyDown(index)}
            />
            <IconButton
              size="sm"
              icon={<Icon icon={ArrowUp} size="sm" />}
              aria-label={t('agentCards.skills.stepUp', { index: index + 1 })}
              disabled={index === 0}
              onClick={() => move(index, -1)}
            />
            <IconButton
              size="sm"
              icon={<Icon icon={ArrowDown} size="sm" />}
              aria-label={t('agentCards.skills.stepDown', { index: index + 1 })}
              disabled={index === steps.length - 1}
              onClick={() => move(index, 1)}
            />
            <IconButton
              size="sm"
              icon={<Icon icon={X} size="sm" />}
              aria-label={t('agentCards.skills.stepRemove', { index: index + 1 })}
              disabled={steps.length === 1}
              onClick={() => remove(index)}
            />
          </li>
        ))}
      </ol>
      <Button
        size="sm"
        variant="ghost"
        icon={<Icon icon={Plus} size="sm" />}
        disabled={steps.length >= MAX_STEPS}
        onClick={() => addAfter(steps.length - 1)}
      >
        {t('agentCards.skills.addStep')}
      </Button>
      {steps.length >= MAX_STEPS && <p>{t('agentCards.skills.stepsLimit', { max: MAX_STEPS })}</p>}
    </>
  )
}
