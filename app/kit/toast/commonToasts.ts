import { t } from '#app/i18n/i18n.ts'
import { notify } from './notify.ts'

const FAILURE_MS = 5000

interface ToastFlowOptions<Value> {
  /** The text that shows while the work runs, or false for none. */
  loading: string | false
  /** Returns a text for a value that means failure. The flow still resolves with that value. */
  failWhen?: (value: Value) => string | null | undefined
  /** A text gets the failure's message as its description; a function says everything itself. */
  error?: string | ((failure: unknown) => string)
}

/** Shows a toast while the work runs, which turns into an error if it fails. It settles as the work does. */
export async function toastFlow<Value>(
  work: Promise<Value>,
  { loading, failWhen, error }: ToastFlowOptions<Value>,
): Promise<Value> {
  const id = loading === false ? undefined : notify.loading(loading)
  const showFailure = (title: string, description?: string) => {
    if (id) notify.update(id, { type: 'error', title, description, duration: FAILURE_MS })
    else notify.error(title, { description })
  }
  try {
    const value = await work
    const failure = failWhen?.(value)
    if (typeof failure === 'string') showFailure(failure)
    else if (id) notify.dismiss(id)
    return value
  } catch (failure) {
    if (typeof error === 'function') showFailure(error(failure))
    else
      showFailure(error ?? t('platformUi.toast.flowFailed'), (failure instanceof Error && failure.message) || undefined)
    throw failure
  }
}

export function toastCopied(label?: string): void {
  notify.success(label ? t('platformUi.toast.copiedWithLabel', { label }) : t('platformUi.toast.copied'))
}

export function toastCopyFailed(reason?: string): void {
  notify.warning(reason ? t('platformUi.toast.copyFailedWithReason', { reason }) : t('platformUi.toast.copyFailed'))
}
