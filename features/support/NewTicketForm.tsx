/*
 * Edits a new support ticket and sends it with its images. The draft lives in the support store
 * and each edit replaces it with a new object; that identity decides whether a send is already
 * under way and whether the draft may be cleared afterwards. Submitting uploads the images one by
 * one, then creates the ticket, clears the draft and reports the new id to the caller. The
 * bookkeeping of sends and uploaded images sits at module level, so it outlives the form when the
 * dialog closes.
 */
import { ImagePlus } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { t as translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { confirmDialog } from '#app/kit/dialog/confirm/confirmDialog.ts'
import { DialogBody, DialogFooter } from '#app/kit/dialog/dialogParts.tsx'
import { FilterChips } from '#app/kit/form/choice/Chips.tsx'
import { Input } from '#app/kit/form/field/Input.tsx'
import { Textarea } from '#app/kit/form/field/Textarea.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { byEdition } from '#packages/core/markets/edition.ts'
import { MAX_IMAGE_BYTES, UPLOAD_IMAGE_TYPES } from '#packages/core/wire/operationsRoutes.ts'
import {
  TICKET_CONTENT_MAX_LENGTH,
  TICKET_MAX_ATTACHMENTS,
  TICKET_SUBJECT_MAX_LENGTH,
} from '#packages/core/wire/support.ts'
import { currentUserId } from '#services/auth/credentials.ts'
import { uploadApi } from '#services/uploads/uploadApi.ts'
import { setDraft, useSupportStore, type TicketDraft } from './supportStore.ts'
import { createTicket } from './ticketApi.ts'
import { TICKET_CREATE_CATEGORIES } from './ticketLabels.ts'

/** With its label it stays within the line that the service allows for it. */
const CONTACT_MAX_LENGTH = 150
const CONTACT_PLACEHOLDER = byEdition({
  cn: 'panelExtras.feedback.contactPlaceholder',
  global: 'panelExtras.feedback.contactPlaceholderGlobal',
})

/** A second try after a failed send uploads no image again. */
const objectKeys = new WeakMap<File, string>()
/** The dialog may be closed and opened while a draft is on its way, and must then not send it a second time. */
const sends = new WeakMap<TicketDraft, Promise<string | undefined>>()

export function NewTicketForm({
  draft,
  onCreated,
}: {
  draft: TicketDraft
  onCreated: (id: string | undefined) => void
}) {
  const { t } = useI18n()
  // While a send runs the fields are inert, because an edit would put a new draft object in the
  // store and the send would no longer count as belonging to it.
  const { run, isRunning, error } = useAction()
  // Set by the first attempt to send, so an untouched form doesn't open with error messages.
  const [isChecked, setChecked] = useState(false)
  // Never changes the draft in place: the maps and the check in send compare drafts by identity.
  const edit = (changes: Partial<TicketDraft>) => setDraft({ ...draft, ...changes })

  function submit(): void {
    setChecked(true)
    if (!draft.subject.trim() || !draft.content.trim()) return
    // A draft already on its way is joined, not sent again, which matters when the form was closed
    // and reopened in between. The entry goes away on success and on failure alike, so a failed
    // send can be tried again.
    if (!sends.has(draft))
      sends.set(
        draft,
        send(draft).finally(() => sends.delete(draft)),
      )
    // The callback is attached here and not to the stored promise, so the form that joins a
    // running send also learns the id. A failure reaches run, which supplies the error shown in
    // the footer.
    run(() => sends.get(draft)!.then(onCreated))
  }

  async function cancel(): Promise<void> {
    // Subject, content and images count as work worth asking about. A contact or a changed
    // category alone is dropped without a question.
    const isBlank = !draft.subject.trim() && !draft.content.trim() && draft.images.length === 0
    const question = {
      message: t('panelExtras.feedback.discardQuestion'),
      confirmText: t('panelExtras.feedback.discard'),
      variant: 'warning',
    } as const
    // Clearing the draft is what leaves the form, since the dialog shows it only while a draft
    // exists.
    if (isBlank || (await confirmDialog(question))) setDraft(null)
  }

  return (
    <>
      <DialogBody>
        <div className="support-dialog__stack" inert={isRunning}>
          <FilterChips
            size="sm"
            aria-label={t('panelExtras.feedback.category')}
            options={TICKET_CREATE_CATEGORIES.map(({ key, labelKey }) => ({ value: key, label: t(labelKey) }))}
            value={draft.category}
            onChange={(category) => edit({ category })}
          />
          <Input
            fullWidth
            autoFocus
            label={t('panelExtras.feedback.subject')}
            maxLength={TICKET_SUBJECT_MAX_LENGTH}
            value={draft.subject}
            error={isChecked && !draft.subject.trim() && t('panelExtras.feedback.subjectRequired')}
            onChange={(event) => edit({ subject: event.target.value })}
          />
          <Textarea
            fullWidth
            rows={6}
            label={t('panelExtras.feedback.content')}
            maxLength={TICKET_CONTENT_MAX_LENGTH}
            value={draft.content}
            hint={`${draft.content.length}/${TICKET_CONTENT_MAX_LENGTH}`}
            error={isChecked && !draft.content.trim() && t('panelExtras.feedback.contentRequired')}
            onChange={(event) => edit({ content: event.target.value })}
          />
          <Input
            fullWidth
            label={t('panelExtras.feedback.contact')}
            placeholder={t(CONTACT_PLACEHOLDER)}
            maxLength={CONTACT_MAX_LENGTH}
            value={draft.contact}
            onChange={(event) => edit({ contact: event.target.value })}
          />
          <ImageChooser images={draft.images} onChange={(images) => edit({ images })} />
        </div>
      </DialogBody>
      <DialogFooter>
        {error !== undefined && (
          <ErrorLine className="support-dialog__error">
            {t('panelExtras.feedback.sendFailed', { reason: error })}
          </ErrorLine>
        )}
        <Button disabled={isRunning} onClick={() => void cancel()}>
          {t('common.cancel')}
        </Button>
        <Button variant="primary" loading={isRunning} onClick={submit}>
          {t('panelExtras.feedback.send')}
        </Button>
      </DialogFooter>
    </>
  )
}

/** Resolves with the id of the ticket. After a change of account nothing more is sent, since it would be the next user's. */
async function send(draft: TicketDraft): Promise<string | undefined> {
  // Taken before the first await, so that later comparisons are against the user who pressed send.
  const userId = currentUserId()
  const attachments = []
  for (const image of draft.images) {
    // Uploads run one after the other, which keeps the attachments in the order of the images. An
    // image with a remembered key skips its upload: if the second of three fails, the next try
    // starts at the second.
    const objectKey = objectKeys.get(image) ?? (await uploadApi.uploadImage(image)).objectKey ?? ''
    // Comes before the key is remembered and before the ticket is created. Returning undefined
    // resolves the send without a ticket, so no error appears.
    if (userId !== currentUserId()) return undefined
    objectKeys.set(image, objectKey)
    attachments.push({ objectKey })
  }
  const contact = draft.contact.trim()
  // The ticket gets the contact as a last paragraph of its content, after a blank line. A contact
  // of spaces only is trimmed away and adds nothing. The plain translate function is used because
  // a hook can't be called outside a component.
  const content = contact
    ? `${draft.content.trim()}\n\n${translate('panelExtras.feedback.contactLine', { contact })}`
    : draft.content
  const { id } = await createTicket({ subject: draft.subject, content, category: draft.category, attachments })
  // Clears the store only if it still holds the very draft that was sent; one edited or begun in
  // the meantime stays. Doing it here and not in the form makes it work with the dialog closed as
  // well.
  if (useSupportStore.getState().draft === draft) setDraft(null)
  return id
}

function ImageChooser({ images, onChange }: { images: File[]; onChange: (images: File[]) => void }) {
  const { t } = useI18n()
  const chooser = useRef<HTMLInputElement>(null)
  const [hasRefused, setRefused] = useState(false)

  function add(input: HTMLInputElement): void {
    // The files are copied into an array before the input is reset, since resetting empties its
    // list. Without the reset, choosing the same file again would fire no change event.
    const wanted = [...images, ...(input.files ?? [])]
    input.value = ''
    // Unsuitable files are filtered out before the cut, so they take no place from good ones. With
    // a limit of 4, two images held and three picked of which one is too large, all 4 suitable
    // ones stay; 4 is less than 5, so the limits are explained.
    const accepted = wanted
      .filter(({ type, size }) => UPLOAD_IMAGE_TYPES.includes(type) && size <= MAX_IMAGE_BYTES)
      .slice(0, TICKET_MAX_ATTACHMENTS)
    // Judged afresh on each pick, so a pick without refusals takes the message away.
    setRefused(accepted.length < wanted.length)
    onChange(accepted)
  }

  return (
    <div className="ticket-images">
      {images.map((image, index) => (
        <div key={index}>
          <Preview image={image} />
          <IconButton
            size="xs"
            aria-label={t('panelExtras.feedback.removeImage', { name: image.name })}
            icon={<CloseIcon size="sm" />}
            onClick={() => onChange(images.toSpliced(index, 1))}
          />
        </div>
      ))}
      {images.length < TICKET_MAX_ATTACHMENTS && (
        <Button icon={<Icon icon={ImagePlus} />} onClick={() => chooser.current?.click()}>
          {t('panelExtras.feedback.addImage')}
        </Button>
      )}
      <input
        ref={chooser}
        type="file"
        hidden
        multiple
        accept={UPLOAD_IMAGE_TYPES.join()}
        onChange={(event) => add(event.target)}
      />
      {hasRefused && (
        <ErrorLine className="support-dialog__error">
          {t('panelExtras.feedback.imageLimits', { count: TICKET_MAX_ATTACHMENTS })}
        </ErrorLine>
      )}
    </div>
  )
}

function Preview({ image }: { image: File }) {
  // The returned cleanup revokes the object URL when the image leaves the page or its file
  // changes; otherwise the browser would keep the file's data reachable. useCallback ties the
  // function to the file, as a new function on each render would make React detach and attach it
  // again, with a new URL every time. Previews are keyed by position, so after a removal the next
  // file moves into the same element and gets its own URL this way.
  const show = useCallback(
    (element: HTMLImageElement) => {
      const address = URL.createObjectURL(image)
      element.src = address
      return () => URL.revokeObjectURL(address)
    },
    [image],
  )
  return <img ref={show} alt={image.name} />
}
