/*
 * Lays out a question's pictures in one row: first those already uploaded, then those still on
 * their way or failed. Uploaded ones are drawn by ImageAttachment, which finds their address;
 * pending ones show the local preview they carry. The strip holds no state, and removals go back
 * to the caller by object key or by pending id.
 */
import { CircleAlert } from 'lucide-react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { Spinner } from '#app/kit/status/Spinner.tsx'
import type { Attachment } from '#packages/core/agent/TurnRequest.ts'
import { ImageAttachment, ImageName, RemoveButton } from './ImageAttachment.tsx'
import type { PendingImage } from './ImageUploads.ts'

interface ImageAttachmentStripProps {
  attachments: readonly Attachment[] | undefined
  /**
   * Without it, the uploaded pictures get no remove button.
   */
  onRemove?: (objectKey: string) => void
  /**
   * Reaches only the uploaded pictures; the remove button of a pending one stays active.
   */
  disabled?: boolean
  compact?: boolean
  /**
   * By object key. A picture missing here falls back to a name made from its key's ending.
   */
  names?: ReadonlyMap<string, string>
  /** Those that are still uploading, or could not be. */
  pending?: readonly PendingImage[]
  /**
   * Pending pictures are numbered on from the uploaded ones: with two uploaded, the first pending
   * has index 2 and its button says 3.
   */
  onRemovePending?: (id: string) => void
}

/** The pictures of a question. */
export function ImageAttachmentStrip(props: ImageAttachmentStripProps) {
  const { attachments = [], onRemove, disabled = false, compact = false, names, pending = [], onRemovePending } = props
  const { t } = useI18n()
  if (attachments.length + pending.length === 0) return null
  return (
    <div className="agent-images" role="group" aria-label={t('chartAgent.images.aria')}>
      {attachments.map((attachment, index) => (
        <ImageAttachment
          key={attachment.objectKey}
          attachment={attachment}
          index={index}
          onRemove={onRemove && (() => onRemove(attachment.objectKey))}
          disabled={disabled}
          compact={compact}
          name={names?.get(attachment.objectKey)}
        />
      ))}
      {pending.map(({ id, name, preview, state }, index) => (
        <span key={id} className="agent-image agent-image--compact" data-state={state}>
          {/* A file that is no picture would show the browser's sign for a broken one. */}
          <img src={preview} alt="" onError={({ currentTarget }) => (currentTarget.hidden = true)} />
          <ImageName name={name} />
          {state === 'uploading' ? (
            <span role="status" aria-label={t('chartAgent.images.uploading')}>
              <Spinner size="sm" decorative />
            </span>
          ) : (
            <Icon icon={CircleAlert} size="sm" aria-label={t('chartAgent.images.failed')} />
          )}
          <RemoveButton index={attachments.length + index} onClick={() => onRemovePending?.(id)} />
        </span>
      ))}
    </div>
  )
}
