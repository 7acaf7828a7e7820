// Whether the tickets are shown, and what the user is writing. Drafts live here so that closing the dialog loses
// nothing. They count as unsaved content, and wait for their user when the session ends.
import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'
import { t } from '#app/i18n/i18n.ts'
import { requestLogin } from '#features/account/requestLogin.ts'
import type { TicketCategory } from '#packages/core/wire/support.ts'
import { useAuthStore } from '#services/auth/AuthStore.ts'
import { unsavedContentRegistry } from '#services/updates/unsavedContentRegistry.ts'
import { keepForItsUser } from '#state/persistence/keepForItsUser.ts'

const UNSAVED_REASON = 'support-ticket'

export interface TicketDraft {
  subject: string
  content: string
  category: TicketCategory
  contact: string
  images: File[]
}

interface SupportState {
  isOpen: boolean
  /** The form of a new ticket shows while there is one. */
  draft: TicketDraft | null
  /** The replies, by the id of their ticket. */
  replies: Record<string, string>
}

export const EMPTY_DRAFT: TicketDraft = { subject: '', content: '', category: 'feature', contact: '', images: [] }

export const useSupportStore = create<SupportState>(() => ({ isOpen: false, draft: null, replies: {} }))
storeStartsFresh(useSupportStore)

keepForItsUser<SupportState>({
  read: () => (hasDraft(useSupportStore.getState()) ? useSupportStore.getState() : null),
  show: (state) => useSupportStore.setState(state ?? useSupportStore.getInitialState()),
})

useSupportStore.subscribe((state) => {
  if (!hasDraft(state)) return unsavedContentRegistry.unregister(UNSAVED_REASON)
  unsavedContentRegistry.register(UNSAVED_REASON, t('panelExtras.feedback.unsaved'), {
    discard: () => useSupportStore.setState({ draft: null, replies: {} }),
    // Sending is the user's own decision, and there is nowhere else to keep a draft.
    save() {
      throw new Error(t('panelExtras.feedback.sendFirst'))
    },
  })
})

function hasDraft({ draft, replies }: SupportState): boolean {
  const texts = [draft?.subject, draft?.content, ...Object.values(replies)]
  return texts.some((text) => text?.trim()) || Boolean(draft?.images.length)
}

export function openSupport(): void {
  if (useAuthStore.getState().isLoggedIn) useSupportStore.setState({ isOpen: true })
  else requestLogin('account', { afterwards: openSupport })
}

export function closeSupport(): void {
  useSupportStore.setState({ isOpen: false })
}

/** The one reply that a ticket gets, in the reader's language. */
export function ticketNoticeText(): string {
  return t('panelExtras.feedback.automaticReply')
}

export function setDraft(draft: TicketDraft | null): void {
  useSupportStore.setState({ draft })
}

export function setReply(ticketId: string, text: string): void {
  useSupportStore.setState(({ replies }) => ({ replies: { ...replies, [ticketId]: text } }))
}
