import { t } from '#app/i18n/i18n.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { isBusyFailure } from '#services/http/failures.ts'

const NETWORK_WORDS = /fetch|network|timeout|连接|网络/i
const PERMISSION_WORDS = /401|403|permission|unauthorized|forbidden/i

/** What a panel shows in place of its data. The texts are in the interface language. */
export interface ReferenceErrorView {
  type: 'unavailable' | 'network' | 'permission'
  title: string
  message: string
  action?: 'retry'
}

export function describeReferenceError(error: unknown): ReferenceErrorView {
  const failure = (error instanceof Error && error.cause) || error
  if (isBusyFailure(failure))
    return { type: 'unavailable', title: t('dataUi.reference.busy'), message: '', action: 'retry' }

  const text = trimmedText(failure) || trimmedText(fieldsOf(failure)['message']) || t('dataUi.reference.unavailable')
  // The service words its refusals freely, so the facts of an `HttpError` count as well as its text.
  const http = failure instanceof HttpError ? failure : undefined
  if (http?.isNetworkError || NETWORK_WORDS.test(text)) {
    const [title, message] = [t('dataUi.reference.connectionFailed'), t('dataUi.reference.checkNetwork')]
    return { type: 'network', title, message, action: 'retry' }
  }
  if (PERMISSION_WORDS.test(`${http?.status ?? ''} ${text}`)) {
    return {
      type: 'permission',
      title: t('dataUi.reference.permissionDenied'),
      message: t('dataUi.reference.noPermission'),
    }
  }
  return { type: 'unavailable', title: t('dataUi.reference.unavailable'), message: text, action: 'retry' }
}
