import { create } from 'zustand'
import { storeStartsFresh } from '#packages/core/lifetime/startFresh.ts'

export const VISIBLE_TOAST_LIMIT = 4
/** The length of the exit animation in Toast.css. */
const EXIT_MS = 200

export type ToastType = 'success' | 'error' | 'warning' | 'info' | 'loading'
type ToastCloseReason = 'auto' | 'manual' | 'swipe'

export interface ToastRecord {
  id: string
  type: ToastType
  title: string
  description?: string
  /** Milliseconds. With 0 or less the toast stays until it is closed. */
  duration: number
  /** A new value restarts the countdown. */
  createdAt: number
  action?: { label: string; onClick: () => void }
  onClose?: (reason: ToastCloseReason) => void
  dedupeKey?: string
  /** True while the toast fades out. It then ignores clicks and no longer blocks its `dedupeKey`. */
  isClosing?: boolean
}

interface ToastStore {
  /** The toasts, oldest first. */
  toasts: ToastRecord[]
  add(toast: ToastRecord): void
  /** False when the toast has closed or is closing. */
  change: (id: string, changes: Partial<ToastRecord>) => boolean
  remove: (id: string) => void
}

export const toastStore = create<ToastStore>((set, get) => ({
  toasts: [],
  add: (toast) => set({ toasts: [...get().toasts, toast] }),
  change(id, changes) {
    const { toasts } = get()
    const index = toasts.findIndex((toast) => toast.id === id && !toast.isClosing)
    if (index >= 0) set({ toasts: toasts.with(index, { ...toasts[index]!, ...changes }) })
    return index >= 0
  },
  remove(id) {
    const toasts = get().toasts.filter((toast) => toast.id !== id)
    if (toasts.length < get().toasts.length) set({ toasts })
  },
}))
storeStartsFresh(toastStore)

/** Starts a toast's exit and calls its `onClose`. Does nothing for a toast that is closing or gone. */
export function closeToast(id: string, reason: ToastCloseReason, action?: () => void): void {
  const { toasts, change, remove } = toastStore.getState()
  // The toast is marked before the action runs: if that fails at once, its new toast must not count as a repeat.
  if (!change(id, { isClosing: true })) return
  // The timer belongs here and not to the component, because a toast beyond the visible limit has no component.
  setTimeout(() => remove(id), EXIT_MS)
  action?.()
  toasts.find((toast) => toast.id === id)?.onClose?.(reason)
}
