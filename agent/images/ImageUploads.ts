import { createStore, type StoreApi } from 'zustand/vanilla'
import type { PanelState } from '#agent/panel/PanelState.ts'
import { useAgentPolicy } from '#agent/service/agentPolicy.ts'
import { t } from '#app/i18n/i18n.ts'
import { Owner } from '#packages/core/lifetime/Owner.ts'
import { areValidAttachments } from '#packages/core/agent/validateAgentTurn.ts'
import { MAX_IMAGE_BYTES, UPLOAD_IMAGE_TYPES } from '#packages/core/wire/operationsRoutes.ts'
import { captureAccountScope, isAccountScopeCurrent } from '#services/auth/accountScope.ts'
import { uploadApi, UploadError } from '#services/uploads/uploadApi.ts'

/** What the page itself allows. The service may allow less. */
const MAX_IMAGES = 8
const MIB = 2 ** 20

export interface PendingImage {
  id: string
  name: string
  /** An address within the page. */
  preview: string
  state: 'uploading' | 'failed'
}

interface UploadsState {
  pending: readonly PendingImage[]
  /** The names that the user's files had, by object key. */
  names: ReadonlyMap<string, string>
  error: string
}

const NOTHING: UploadsState = { pending: [], names: new Map(), error: '' }

/**
 * The pictures on their way into the question. They belong to one conversation of one account: with any other, uploads
 * that still run are cancelled, and what arrives late is dropped.
 */
export class ImageUploads extends Owner {
  readonly store = createStore(() => NOTHING)
  private readonly uploads = new Map<string, AbortController>()

  constructor(private readonly panel: StoreApi<PanelState>) {
    super()
    this.own(
      panel.subscribe(({ conversation, isPending }, previous) => {
        if (conversation.key !== previous.conversation.key) this.reset()
        // Who sends the question has read what became of the others.
        if (isPending && !previous.isPending) this.showError('')
      }),
    )
    this.own(() => this.reset())
  }

  /** A question must not leave without a picture that its writer sees beside it. */
  get isBlocking(): boolean {
    return this.store.getState().pending.length > 0
  }

  add(files: readonly File[]): void {
    const {
      enabled,
      reason,
      maxImages = 0,
      maxImageBytes = 0,
      mimeTypes = [],
    } = useAgentPolicy.getState().policy?.imageInput ?? {}
    if (!enabled) return this.showError(reason || t('chartAgent.imagesLogic.modelUnsupported'))
    if (!captureAccountScope()) return
    const max = Math.min(MAX_IMAGES, maxImages)
    const maxBytes = Math.min(MAX_IMAGE_BYTES, maxImageBytes)
    this.showError('')
    for (const file of files) {
      const { attachments } = this.panel.getState().additions
      if (attachments.length + this.store.getState().pending.length >= max) {
        return this.showError(t('chartAgent.imagesLogic.tooMany', { max }))
      }
      if (!UPLOAD_IMAGE_TYPES.includes(file.type) || !mimeTypes.includes(file.type)) {
        this.showError(t('chartAgent.imagesLogic.badType'))
      } else if (file.size === 0 || file.size > maxBytes) {
        this.showError(t('chartAgent.imagesLogic.badSize', { mb: Math.round(maxBytes / MIB) }))
      } else void this.upload(file)
    }
  }

  removePending(id: string): void {
    this.release(id)
    const { pending, error } = this.store.getState()
    const rest = pending.filter((image) => image.id !== id)
    const hasFailed = rest.some(({ state }) => state === 'failed')
    this.store.setState({ pending: rest, error: hasFailed ? error : '' })
    this.forgetRefusal()
  }

  /** Takes an uploaded picture out of the question. */
  remove(objectKey: string): void {
    this.panel.setState(({ additions }) => ({
      additions: { ...additions, attachments: additions.attachments.filter((one) => one.objectKey !== objectKey) },
    }))
  }

  private async upload(file: File): Promise<void> {
    const account = captureAccountScope()
    const [id, cancel] = [crypto.randomUUID(), new AbortController()]
    this.uploads.set(id, cancel)
    const image: PendingImage = { id, name: file.name, preview: URL.createObjectURL(file), state: 'uploading' }
    this.store.setState(({ pending }) => ({ pending: [...pending, image] }))
    const counts = () => this.uploads.get(id) === cancel && account !== undefined && isAccountScopeCurrent(account)
    try {
      const { objectKey = '' } = await uploadApi.uploadImage(file, cancel.signal)
      if (!counts()) return
      if (!areValidAttachments([{ objectKey }])) throw new NotPrivate()
      this.release(id)
      this.store.setState(({ pending, names }) => ({
        pending: pending.filter((other) => other.id !== id),
        names: new Map(names).set(objectKey, file.name),
      }))
      this.panel.setState(({ additions }) => ({
        additions: { ...additions, attachments: [...additions.attachments, { objectKey }] },
      }))
      this.forgetRefusal()
    } catch (failure) {
      if (!counts()) return
      const isForUser = failure instanceof NotPrivate || (failure instanceof UploadError && failure.localized)
      this.store.setState(({ pending }) => ({
        pending: pending.map((other) => (other.id === id ? { ...other, state: 'failed' } : other)),
        error: isForUser
          ? t('chartAgent.imagesLogic.uploadFailedWith', { reason: failure.message })
          : t('chartAgent.imagesLogic.uploadFailed'),
      }))
    }
  }

  /** The question may have been refused because of a picture that was not there yet. */
  private forgetRefusal(): void {
    const { error } = this.panel.getState()
    if (error && !error.retry && !this.isBlocking) this.panel.setState({ error: null })
  }

  private showError(error: string): void {
    this.store.setState({ error })
  }

  private release(id: string): void {
    this.uploads.get(id)?.abort()
    this.uploads.delete(id)
    const image = this.store.getState().pending.find((other) => other.id === id)
    if (image) URL.revokeObjectURL(image.preview)
  }

  private reset(): void {
    for (const { id } of this.store.getState().pending) this.release(id)
    this.store.setState(NOTHING)
  }
}

/** The service has put the picture where others can see it. */
class NotPrivate extends Error {
  constructor() {
    super(t('chartAgent.imagesLogic.notPrivate'))
  }
}
