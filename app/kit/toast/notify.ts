import { closeToast, toastStore, VISIBLE_TOAST_LIMIT, type ToastRecord, type ToastType } from './toastStore.ts'

const DURATIONS_MS: Record<ToastType, number> = { success: 3000, info: 4000, warning: 5000, error: 8000, loading: 0 }
/** A toast with an action stays at least this long, so that the user can read it and reach the button. */
const SHORTEST_WITH_ACTION_MS = 6000

interface ToastOptions extends Partial<Pick<ToastRecord, 'duration' | 'description' | 'action' | 'onClose'>> {
  /** While a toast with this key shows, no second one is added. */
  dedupeKey?: string | false
  /** An ambient toast is dropped when the stack is full. */
  priority?: 'important' | 'ambient'
}

type ToastUpdate = Pick<ToastRecord, 'type' | 'title'> & Pick<ToastOptions, 'description' | 'duration'>

let toastCount = 0

/** Each method takes the message and a duration in milliseconds or options, and returns the toast's id. */
export const notify = createToastApi(() => false)

/** Like `notify`, but unless told otherwise it does not repeat a toast that is showing. */
export const queuedToast = createToastApi((type, title) => `${type}:${title}`)

function createToastApi(defaultKey: (type: ToastType, title: string) => string | false) {
  const method =
    (type: ToastType) =>
    (title: string, durationOrOptions: number | ToastOptions = {}): string => {
      const options = typeof durationOrOptions === 'number' ? { duration: durationOrOptions } : durationOrOptions
      return show(type, title, { ...options, dedupeKey: options.dedupeKey ?? defaultKey(type, title) })
    }
  return {
    success: method('success'),
    info: method('info'),
    warning: method('warning'),
    error: method('error'),
    loading: method('loading'),
    update,
    /** Closes a toast as its close button does. */
    dismiss: (id: string) => closeToast(id, 'manual'),
  }
}

function show(type: ToastType, title: string, { dedupeKey, priority, duration, ...content }: ToastOptions): string {
  const showing = toastStore.getState().toasts.filter((toast) => !toast.isClosing)
  const twin = dedupeKey && showing.find((toast) => toast.dedupeKey === dedupeKey)
  if (twin) return twin.id
  const id = `toast-${++toastCount}`
  if (priority === 'ambient' && showing.length >= VISIBLE_TOAST_LIMIT) return id
  toastStore.getState().add({
    ...content,
    id,
    type,
    title,
    duration: duration ?? defaultDuration(type, content),
    createdAt: performance.now(),
    dedupeKey: dedupeKey || undefined,
  })
  return id
}

/** Changes a toast in place, for example from "running" to the task's result. */
function update(id: string, { type, title, description, duration = DURATIONS_MS[type] }: ToastUpdate): void {
  toastStore.getState().change(id, { type, title, description, duration, createdAt: performance.now() })
}

function defaultDuration(type: ToastType, { action }: ToastOptions): number {
  return DURATIONS_MS[type] && Math.max(DURATIONS_MS[type], action ? SHORTEST_WITH_ACTION_MS : 0)
}
