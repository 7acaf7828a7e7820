import { closeToast, toastStore, VISIBLE_TOAST_LIMIT, type ToastRecord, type ToastType } from './toastStore.ts'

const DURATIONS_MS: Record<ToastType, number> = { success: 3000, info: 4000, warning: 5000, error: 8000, loading: 0 }
/** A toast with an action stays at least this long, so that the user can read it and reach the button. */
const SHORTEST_WITH_ACTION_MS = 6000
/** The time to read one Latin letter, on top of what a toast's kind gives it. */
const READING_MS = 45
/** A Chinese, Japanese or Korean character says as much as several letters. */
const LETTERS_OF_CHARACTER = 3
const WIDE_CHARACTERS = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}]/gu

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
  const createdAt = performance.now()
  if (twin) {
    // Whoever has just asked again is to see it for its whole time.
    toastStore.getState().change(twin.id, { createdAt })
    return twin.id
  }
  const id = `toast-${++toastCount}`
  if (priority === 'ambient' && showing.length >= VISIBLE_TOAST_LIMIT) return id
  toastStore.getState().add({
    ...content,
    id,
    type,
    title,
    duration: duration ?? defaultDuration(type, title, content),
    createdAt,
    dedupeKey: dedupeKey || undefined,
  })
  return id
}

/** Changes a toast in place, for example from "running" to the task's result, which also who has closed it gets to see. */
function update(id: string, { type, title, description, duration }: ToastUpdate): void {
  const content = { description, duration: duration ?? defaultDuration(type, title, { description }) }
  const isShown = toastStore.getState().change(id, { type, title, ...content, createdAt: performance.now() })
  if (!isShown && type !== 'loading') show(type, title, content)
}

function defaultDuration(type: ToastType, title: string, { description = '', action }: ToastOptions): number {
  if (DURATIONS_MS[type] === 0) return 0
  const text = title + description
  const letters = text.length + (LETTERS_OF_CHARACTER - 1) * (text.match(WIDE_CHARACTERS)?.length ?? 0)
  return Math.max(DURATIONS_MS[type] + READING_MS * letters, action ? SHORTEST_WITH_ACTION_MS : 0)
}
