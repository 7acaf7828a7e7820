/*
 * Opens a small dialog next to a line, in which its price is typed. The typed text is the only
 * source: at each render it is parsed to cents and checked against the bounds, and the result
 * feeds the distance, the error and the decision to commit. Playback is on hold for as long as the
 * editor is mounted, so the caller ends the hold by taking the editor away after a commit or a
 * cancel.
 */
import { useEffect, useId, useState, type FormEvent, type RefObject } from 'react'
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { DropdownPortal } from '#app/kit/menu/DropdownPortal.tsx'
import { parseCents } from '#features/training/dock/scaleTarget.ts'
import type { TrainingPlayback } from '#features/training/dock/TrainingPlayback.ts'
import { centsText } from '#packages/core/training/position.ts'
import { distanceText } from './PlanLines.tsx'
import type { PriceBounds } from './planRules.ts'

interface TrainingLineEditorProps {
  playback: TrainingPlayback
  anchorRef: RefObject<HTMLElement | null>
  title: string
  /** The side that the line's colour stands for. */
  tone: 'up' | 'down'
  /** The price that the field opens with. */
  cents: number
  scale: number
  /** The entry, for a stop and a target. */
  refCents: number | null
  /**
   * Lowest and highest price allowed, both included.
   */
  bounds: PriceBounds
  onCommit: (cents: number) => void
  onCancel: () => void
}

/** Types the exact price of a line. The bars stand still meanwhile. */
export function TrainingLineEditor(props: TrainingLineEditorProps) {
  // props.cents is not taken out here, because the name cents is used below for the price being
  // typed.
  const { playback, anchorRef, title, tone, scale, refCents, bounds, onCommit, onCancel } = props
  const { t } = useI18n()
  const formId = useId()
  // The opening price is used only once, so a later change of the prop doesn't overwrite what is
  // being typed. To start afresh for another line, the caller gives the editor a new key.
  const [text, setText] = useState(() => centsText(props.cents, scale))
  // No error shows while the first price is being typed. After the first submit it follows each
  // change of the text.
  const [isSubmitted, setSubmitted] = useState(false)
  const cents = parseCents(text, scale)
  const problem = problemOf(cents, bounds, scale, t)
  useEffect(() => {
    // Hold and release must use the same name. The cleanup covers each way of closing, unmounting
    // by the parent included.
    playback.hold('editor')
    return () => playback.release('editor')
  }, [playback])

  function submit(event: FormEvent): void {
    // Without this the browser would submit the form itself and load the page again.
    event.preventDefault()
    setSubmitted(true)
    if (cents !== null && !problem) onCommit(cents)
  }

  return (
    <DropdownPortal
      anchorRef={anchorRef}
      isOpen
      onClose={onCancel}
      role="dialog"
      ariaLabel={title}
      className="ks-popover"
      placement="bottom-end"
      offsetPx={6}
      autoFocus
    >
      <form id={formId} className="training-line-editor" onSubmit={submit}>
        <div className="training-row">
          <strong>{title}</strong>
          {cents !== null && refCents !== null && <span data-tone={tone}>{distanceText(cents, refCents)}</span>}
        </div>
        <Input
          value={text}
          inputMode="decimal"
          autoComplete="off"
          spellCheck={false}
          aria-label={title}
          error={isSubmitted && problem}
          hint={t('miscUi.training.dock.lineEdit.hint')}
          onChange={({ target }) => setText(target.value)}
          onFocus={({ target }) => target.select()}
        />
        <Button type="submit" variant="primary" size="sm">
          {t('miscUi.training.dock.lineEdit.confirm')}
        </Button>
      </form>
    </DropdownPortal>
  )
}

/**
 * Returns the message for the typed price, or an empty string if it may be committed. Null means
 * the text couldn't be read as a price.
 */
function problemOf(cents: number | null, { min, max }: PriceBounds, scale: number, t: Translate): string {
  const text = (name: string, values?: Record<string, string>) => t(`miscUi.training.dock.lineEdit.${name}`, values)
  if (cents === null) return text('invalid')
  if (cents >= min && cents <= max) return ''
  // The bounds are included but the messages name the first price that is excluded: a min of 9501
  // and a max of 10999 read as between 9500 and 11000. A min of 1 or less, or a max of
  // MAX_SAFE_INTEGER, counts as no limit on that side.
  const low = min > 1 ? centsText(min - 1, scale) : null
  const high = max < Number.MAX_SAFE_INTEGER ? centsText(max + 1, scale) : null
  if (low !== null && high !== null) return text('between', { min: low, max: high })
  return low !== null ? text('above', { price: low }) : text('below', { price: high ?? '' })
}
