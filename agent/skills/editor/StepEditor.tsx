/*
 * Renders a skill's text as one textarea or as a list of one-line steps, and handles the keys and
 * buttons that add, remove and move steps. The text itself lives in `body`; kept here are only the
 * root element and the textarea that was focused last. Inserting, adding, removing and moving go
 * through one helper, which renders the change synchronously and then focuses the field or button
 * that fits the new state. Fields are found by their position in the DOM, so that order has to
 * match the order of `body.steps`.
 */
import { ArrowDown, ArrowUp, Plus, X } from 'lucide-react'
import { useImperativeHandle, useRef, type KeyboardEvent, type Ref } from 'react'
import { flushSync } from 'react-dom'
import { MAX_STEPS } from '#agent/skills/skillTexts.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { Segmented } from '#app/kit/form/choice/Segmented.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { isComposingKeyEvent } from '#app/kit/interaction/keyEvents.ts'
import type { SkillBody } from './useSkillBody.ts'

export interface StepEditorHandle {
  /** Puts a text where the caret stands, or at the end. */
  insert: (text: string) => void
}

/** Where a skill is written: as one text, or as steps of one line each. */
export function StepEditor({ body, ref }: { body: SkillBody; ref: Ref<StepEditorHandle> }) {
  const { t } = useI18n()
  const rootRef = useRef<HTMLDivElement>(null)
  /** The field that had the caret last. A button that inserts a text has taken the focus from it. */
  const caretRef = useRef<HTMLTextAreaElement>(null)
  // Queried anew at each call, because steps come and go. The field at index i belongs to step i,
  // and plain writing has a single field at index 0.
  const fields = () => [...rootRef.current!.querySelectorAll('textarea')]

  /** The fields change at once, so that the next key that is typed already meets the right one. */
  const changeAndFocus = (
    change: () => unknown,
    find: () => HTMLElement | undefined,
    caret?: 'start' | 'end' | number,
  ) => {
    // React has updated the DOM when this returns, so `find` meets the new state. With an ordinary
    // update the field of an added step would not exist yet.
    flushSync(change)
    const element = find()
    element?.focus()
    if (!(element instanceof HTMLTextAreaElement) || caret === undefined) return
    const at = caret === 'start' ? 0 : caret === 'end' ? element.value.length : caret
    element.setSelectionRange(at, at)
  }
  useImperativeHandle(ref, () => ({
    insert(text) {
      const all = fields()
      // A field that was removed, or replaced by a switch of the writing mode, is no longer in the
      // list. It gives -1, as does null, and the text then goes to the end of the last field.
      const known = all.indexOf(caretRef.current!)
      const index = known < 0 ? all.length - 1 : known
      const { value, selectionStart, selectionEnd } = all[index]!
      const [start, end] = known < 0 ? [value.length, value.length] : [selectionStart, selectionEnd]
      // A selection is replaced. With "RSI" selected in "Check RSI" (6 to 9), inserting "X" gives
      // "Check X" and puts the caret at 6 + 1 = 7.
      const next = value.slice(0, start) + text + value.slice(end)
      const change = () =>
        body.writing === 'plain' ? body.setPlain(next) : body.setStepText(body.steps[index]!.key, next)
      changeAndFocus(change, () => fields()[index], start + text.length)
    },
  }))

  // The caret goes to the end of the step before. Where the first step is removed, it goes to the
  // start of the one that takes its place. At least two steps are needed, which the disabled
  // button and the check in `onKeyDown` ensure.
  const remove = (index: number) => {
    changeAndFocus(
      () => body.removeStep(body.steps[index]!.key),
      () => fields()[Math.max(0, index - 1)],
      index === 0 ? 'start' : 'end',
    )
  }
  const add = (index: number) => {
    // The Enter key gets here even when the add button is disabled, and without a new step there
    // would be no field to focus.
    if (body.atStepLimit) return
    changeAndFocus(
      () => body.addStepAfter(body.steps[index]!.key),
      () => fields()[index + 1],
      'start',
    )
  }
  const move = (index: number, by: -1 | 1) => {
    const findButton = () => {
      // This runs after the move, so the step is found in the row where it has landed.
      const row = rootRef.current!.querySelectorAll('li')[index + by]!
      const buttons = [...row.querySelectorAll<HTMLButtonElement>('[data-move]')]
      // The up button comes before the down button in each row, and this index depends on that
      // order.
      const same = buttons[by < 0 ? 0 : 1]!
      // A disabled button cannot take the focus. When step 2 moves up to the first place, its up
      // button is disabled, so the down button gets the focus.
      return same.disabled ? buttons.find((button) => button !== same) : same
    }
    changeAndFocus(() => body.moveStep(body.steps[index]!.key, by), findButton)
  }
  const onKeyDown = (index: number) => (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // While an input method composes a word, Enter accepts the word and must not add a step.
    if (isComposingKeyEvent(event)) return
    if (event.key === 'Enter') {
      // Prevented with Shift too, because a step is a single line. Shift+Enter thus does nothing.
      event.preventDefault()
      if (!event.shiftKey) add(index)
    } else if (event.key === 'Backspace' && !event.currentTarget.value && body.steps.length > 1) {
      // The focus moves while the key is still being handled, so the browser would otherwise
      // delete the last character of the step before.
      event.preventDefault()
      remove(index)
    }
  }
  return (
    <div
      ref={rootRef}
      className="skill-editor__body"
      onFocus={({ target }) => {
        // Focus events bubble in React, so this one handler serves all the fields. A focused
        // button leaves the remembered field as it is.
        if (target instanceof HTMLTextAreaElement) caretRef.current = target
      }}
    >
      <Segmented
        size="sm"
        aria-label={t('agentCards.skills.writing')}
        value={body.writing}
        options={[
          { value: 'plain', label: t('agentCards.skills.writingPlain') },
          { value: 'steps', label: t('agentCards.skills.writingSteps') },
        ]}
        onChange={body.setWriting}
      />
      {body.writing === 'plain' ? (
        <Textarea
          fullWidth
          rows={6}
          aria-label={t('agentCards.skills.text')}
          placeholder={t('agentCards.skills.textPlaceholder')}
          value={body.plain}
          onChange={(event) => body.setPlain(event.target.value)}
        />
      ) : (
        <>
          <ol className="skill-editor__steps">
            {body.steps.map(({ key, text }, index) => (
              <li key={key}>
                <Textarea
                  autoResize
                  fullWidth
                  rows={1}
                  maxRows={4}
                  aria-label={t('agentCards.skills.stepName', { index: index + 1 })}
                  placeholder={t(
                    index === 0 ? 'agentCards.skills.stepFirstPlaceholder' : 'agentCards.skills.stepPlaceholder',
                  )}
                  value={text}
                  onChange={(event) => body.setStepText(key, event.target.value)}
                  onKeyDown={onKeyDown(index)}
                />
                <IconButton
                  size="sm"
                  data-move
                  icon={<Icon icon={ArrowUp} size="sm" />}
                  aria-label={t('agentCards.skills.stepUp', { index: index + 1 })}
                  disabled={index === 0}
                  onClick={() => move(index, -1)}
                />
                <IconButton
                  size="sm"
                  data-move
                  icon={<Icon icon={ArrowDown} size="sm" />}
                  aria-label={t('agentCards.skills.stepDown', { index: index + 1 })}
                  disabled={index === body.steps.length - 1}
                  onClick={() => move(index, 1)}
                />
                <IconButton
                  size="sm"
                  icon={<Icon icon={X} size="sm" />}
                  aria-label={t('agentCards.skills.stepRemove', { index: index + 1 })}
                  disabled={body.steps.length === 1}
                  onClick={() => remove(index)}
                />
              </li>
            ))}
          </ol>
          <Button
            size="sm"
            variant="ghost"
            icon={<Icon icon={Plus} size="sm" />}
            disabled={body.atStepLimit}
            onClick={() => add(body.steps.length - 1)}
          >
            {t('agentCards.skills.addStep')}
          </Button>
          {body.atStepLimit && <p>{t('agentCards.skills.stepsLimit', { max: MAX_STEPS })}</p>}
        </>
      )}
    </div>
  )
}
