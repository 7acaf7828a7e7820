/*
 * Asks for a reason and an optional description, then hands both to the caller. The dialog keeps
 * only these two inputs itself; texts, the sending state and any error come in as props, and the
 * caller does the sending. It is open for as long as it is mounted, so the caller shows and hides
 * it by rendering it or not, and each new mount starts blank.
 */
import { Circle, CircleDot } from 'lucide-react'
import { useState } from 'react'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { COMMUNITY_LIMITS, REPORT_REASONS, type ReportReason } from '#packages/core/wire/community.ts'
import './ReportDialog.css'

interface ReportDialogProps {
  title: string
  /** The name of what is reported. */
  subject: string
  reasonsLabel: string
  /**
   * Called for each known reason on every render, so the caller supplies the wording and can leave
   * out the hint.
   */
  reasonOf: (reason: ReportReason) => { label: string; hint?: string }
  /**
   * Spread onto the text area ahead of value and onChange, so these texts can't replace the
   * dialog's own control of the input.
   */
  description: { label: string; 'aria-label'?: string; placeholder?: string }
  cancelLabel: string
  sendLabel: string
  isSending: boolean
  error?: string | undefined
  /**
   * The description arrives trimmed, or as undefined if nothing but white space was typed. The
   * dialog doesn't close itself afterwards; that is up to the caller, which can keep it open to
   * show an error.
   */
  onSend: (reason: ReportReason, description: string | undefined) => void
  onClose: () => void
}

/** Reports to the service what another user has shared. */
export function ReportDialog({
  title,
  subject,
  reasonsLabel,
  reasonOf,
  description,
  cancelLabel,
  sendLabel,
  isSending,
  error,
  onSend,
  onClose,
}: ReportDialogProps) {
  // Starts undefined, so no reason is preselected. The send button stays disabled until one is
  // chosen, and its handler checks again, which also narrows the type for onSend.
  const [reason, setReason] = useState<ReportReason>()
  const [text, setText] = useState('')
  return (
    <TitledDialog open size="sm" onOpenChange={onClose} title={title}>
      <DialogBody className="report-dialog">
        <b>{subject}</b>
        <div role="group" className="report-dialog__reasons" aria-label={reasonsLabel}>
          {REPORT_REASONS.map((value) => {
            const { label, hint } = reasonOf(value)
            return (
              <button key={value} type="button" aria-pressed={value === reason} onClick={() => setReason(value)}>
                <Icon icon={value === reason ? CircleDot : Circle} />
                {label}
                {hint && <span>{hint}</span>}
              </button>
            )
          })}
        </div>
        <Textarea
          fullWidth
          rows={3}
          maxLength={COMMUNITY_LIMITS.reportLength}
          {...description}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        {error && <ErrorLine>{error}</ErrorLine>}
      </DialogBody>
      <DialogFooter>
        <Button variant="secondary" onClick={onClose}>
          {cancelLabel}
        </Button>
        <Button
          variant="danger"
          disabled={!reason}
          loading={isSending}
          onClick={() => reason && onSend(reason, text.trim() || undefined)}
        >
          {sendLabel}
        </Button>
      </DialogFooter>
    </TitledDialog>
  )
}
