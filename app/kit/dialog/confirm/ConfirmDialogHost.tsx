/*
 * Shows the first question of the confirm store as a dialog and reports the answer through
 * `answerConfirmation`. `isAnswered` closes the dialog while its question is still in the store,
 * so the text stays readable during the exit. `Question` draws the texts, and `Answers` the
 * buttons with their keys. An answer by click or key has to pass guards against input that was
 * meant for something shown earlier.
 */
import { CircleAlert, CircleHelp, Info, TriangleAlert } from 'lucide-react'
import { useEffect, useRef, type KeyboardEvent, type MouseEvent } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon, type Glyph } from '#app/kit/button/Icon.tsx'
import { Dialog, DialogPortal } from '#app/kit/dialog/Dialog.tsx'
import { DialogContent } from '#app/kit/dialog/DialogContent.tsx'
import { DialogBody, DialogDescription, DialogFooter, DialogTitle } from '#app/kit/dialog/dialogParts.tsx'
import { nextNavIndex } from '#app/kit/interaction/nextNavIndex.ts'
import {
  answerConfirmation,
  useConfirmStore,
  type ConfirmDialogOptions,
  type ConfirmSummaryRow,
} from './confirmDialog.ts'
import './ConfirmDialogHost.css'

/**
 * A variant without an entry, such as `logout`, gets `CircleHelp`.
 */
const GLYPHS: Record<string, Glyph> = { danger: CircleAlert, warning: TriangleAlert, info: Info }

/** Shows the questions of `confirmDialog`. The root mounts it once. */
export function ConfirmDialog() {
  const question = useConfirmStore((state) => state.questions[0])
  const isAnswered = useConfirmStore((state) => state.isAnswered)
  // The queue is empty, so there is no dialog at all.
  if (!question) return null
  // The `key` gives each question a new `Dialog`, so its opening time, focus and key guard start
  // afresh. Escape, the backdrop and the back button all count as `false`, whatever `onOpenChange`
  // is called with.
  const { variant = 'danger' } = question.options
  return (
    <Dialog key={question.id} open={!isAnswered} onOpenChange={() => answerConfirmation(false)}>
      <DialogPortal>
        <DialogContent
          size="sm"
          className={`ks-dialog__confirm-dialog ks-dialog__confirm-dialog--${variant}`}
          backdrop={variant === 'logout' ? { blur: 'sm' } : true}
        >
          <Question {...question.options} variant={variant} />
          <Answers {...question.options} variant={variant} />
        </DialogContent>
      </DialogPortal>
    </Dialog>
  )
}

/**
 * An empty title falls back to the general one, as a missing one does. The rows use their index as
 * key, so two of them may have the same label.
 */
function Question({ title, message, detail, summary = [], variant }: ConfirmDialogOptions & { variant: string }) {
  const { t } = useI18n()
  return (
    <DialogBody className="ks-dialog__confirm-body">
      <div className="ks-dialog__confirm-heading">
        <span className={`ks-dialog__confirm-hero ks-dialog__confirm-hero--${variant}`} aria-hidden>
          <Icon icon={GLYPHS[variant] ?? CircleHelp} size="lg" />
        </span>
        <DialogTitle className="ks-dialog__confirm-title">{title || t('miscUi.overlay.confirmTitle')}</DialogTitle>
      </div>
      <div className="ks-dialog__confirm-copy">
        <DialogDescription className="ks-dialog__confirm-description">{message}</DialogDescription>
        {detail && <p className="ks-dialog__confirm-detail">{detail}</p>}
        {summary.length > 0 && (
          <dl className="ks-dialog__confirm-summary">
            {summary.map((row, index) => (
              <SummaryRow key={index} {...row} />
            ))}
          </dl>
        )}
      </div>
    </DialogBody>
  )
}

/**
 * JSX drops the line break between the value and the change, so the space is written out, or the
 * two would run together as one word. The outcome is a second description of the same term.
 */
function SummaryRow({ label, value, change, outcome }: ConfirmSummaryRow) {
  return (
    <div className="ks-dialog__confirm-summary-row">
      <dt className="ks-dialog__confirm-summary-label">{label}</dt>
      <dd className="ks-dialog__confirm-summary-value">
        {value}
        {change && ' '}
        {change && (
          <span className={`ks-dialog__confirm-summary-change ks-dialog__confirm-summary-change--${change.tone}`}>
            {change.text}
          </span>
        )}
      </dd>
      {outcome && <dd className="ks-dialog__confirm-summary-outcome">{outcome}</dd>}
    </div>
  )
}

function Answers({ confirmText, cancelText, initialFocus, variant }: ConfirmDialogOptions) {
  const { t } = useI18n()
  // An empty string removes the button, while a missing text only means the translated default.
  const hasCancel = cancelText !== ''
  // One button carries `data-autofocus`: Cancel if it exists and was asked for, otherwise the
  // confirming one. `|| undefined` is needed because React would write `false` out as an
  // attribute, which would then still be present.
  const startsOnCancel = hasCancel && initialFocus === 'cancel'
  // A ref is enough, since only the key handler reads it and nothing has to be drawn again.
  const isOnScreen = useRef(false)
  useEffect(() => {
    // The callback runs when the browser is about to paint, so until then Enter and Space are
    // refused.
    const frame = requestAnimationFrame(() => (isOnScreen.current = true))
    return () => cancelAnimationFrame(frame)
  }, [])

  function handleKey(event: KeyboardEvent<HTMLElement>): void {
    // An Enter or Space key that is still held from opening the dialog must not confirm it. Nor must one that was
    // pressed again because a busy page did not show the question yet.
    const isPress = event.key === 'Enter' || event.key === ' '
    // Preventing the key's default keeps the browser from turning it into a click on the focused
    // button. An accepted press goes on to `moveByKey`, which leaves it to the browser.
    if (isPress && (event.repeat || !isOnScreen.current)) event.preventDefault()
    else moveByKey(event)
  }

  return (
    <DialogFooter className="ks-dialog__confirm-footer" onKeyDown={handleKey}>
      {hasCancel && (
        <Button
          className="ks-dialog__confirm-cancel"
          data-autofocus={startsOnCancel || undefined}
          onClick={answerWith(false)}
        >
          {cancelText ?? t('common.cancel')}
        </Button>
      )}
      <Button
        variant={variant === 'danger' ? 'danger' : 'primary'}
        className={`ks-dialog__confirm-submit ks-dialog__confirm-btn--${variant}`}
        data-autofocus={!startsOnCancel || undefined}
        onClick={answerWith(true)}
      >
        {confirmText || t('miscUi.overlay.confirmOk')}
      </Button>
    </DialogFooter>
  )
}

/** The second click of a double click is ignored: it was aimed at the opener or at the previous question. */
function answerWith(isConfirmed: boolean) {
  return (event: MouseEvent) => {
    // `detail` is 0 for a click made with the keyboard, 1 for a single click and 2 for the second
    // of a double click, so keys and first clicks pass.
    if (event.detail <= 1) answerConfirmation(isConfirmed)
  }
}

/**
 * Moves the focus between the buttons of the footer. With the focus on Cancel, index 0 of 2,
 * ArrowRight gives 1 and the confirming button gets it.
 */
function moveByKey(event: KeyboardEvent<HTMLElement>): void {
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const at = buttons.findIndex((button) => button === event.target)
  const next = nextNavIndex(at, buttons.length, event.key, { orientation: 'horizontal' })
  // The key does not move the focus, so its default must stay, or Enter and Space would no longer
  // press the button.
  if (next === undefined) return
  event.preventDefault()
  buttons[next]!.focus()
}
