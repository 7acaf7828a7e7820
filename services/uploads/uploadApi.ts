// Sends pictures to the operations service. An upload can take long, so it bypasses the queue and has no time-out.
import { t } from '#app/i18n/i18n.ts'
import { throwIfAborted } from '#packages/core/lifetime/abort.ts'
import { isRecord } from '#packages/core/records/isRecord.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { normalizeAvatarUrl } from '#services/auth/api/authReplies.ts'
import { currentSessionEpoch } from '#services/auth/credentials.ts'
import { refreshAuthToken } from '#services/auth/refreshAuthToken.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'
import { extractApiErrorCode, extractApiErrorMessage, toHttpError } from '#services/http/failures.ts'
import { withOperationsAuthorization } from '#services/http/operationsHeaders.ts'

/**
 * Text keys by HTTP status. A status that is missing here, such as 500, is explained with the
 * service's own message instead.
 */
const REFUSALS: Record<number, string> = {
  401: 'agentCards.upload.unauthorized',
  413: 'agentCards.upload.tooLarge',
  415: 'agentCards.upload.unsupportedType',
  429: 'agentCards.upload.rateLimited',
}

/**
 * Thrown once the service has answered with a readable record that refuses the upload. Lost
 * connections, unreadable bodies and missing addresses reject with other errors, so a caller
 * cannot rely on `status` being there. It may also be a 2xx, when the body says `success: false`.
 */
export class UploadError extends Error {
  override readonly name = 'UploadError'

  constructor(
    message: string,
    readonly status: number,
    readonly code: string | undefined,
    /** Whether the message is one of the page's own texts, not the service's. */
    readonly localized: boolean,
  ) {
    super(message)
  }
}

export const uploadApi = {
  // An answer without an address counts as a failure even if the upload went through, whereas a
  // missing or empty `objectKey` is merely left undefined.
  async uploadImage(file: Blob, signal?: AbortSignal): Promise<{ url: string; objectKey?: string }> {
    const data = await upload(OPERATIONS_ROUTES.uploadImage, file, signal)
    const url = trimmedText(data['url'])
    if (!url) throw new Error(t('residualUi.upload.noImageUrl'))
    return { url, objectKey: trimmedText(data['objectKey']) || undefined }
  },

  /** The service makes it the account's picture. The caller passes the returned address to `updateUser`. */
  async uploadAvatar(file: Blob): Promise<string> {
    const url = normalizeAvatarUrl((await upload(OPERATIONS_ROUTES.uploadAvatar, file))['url'])
    if (!url) throw new Error(t('residualUi.upload.noAvatarUrl'))
    return url
  },
}

/**
 * Posts the file at most twice: the second time only after a 401, with a renewed token and in an
 * unchanged session. Otherwise the first answer stands, and a 401 ends as an `UploadError`.
 */
async function upload(path: string, file: Blob, signal?: AbortSignal): Promise<Record<string, unknown>> {
  // One form serves both posts, because `fetch` reads a `FormData` anew for each request, unlike a
  // stream.
  const form = new FormData()
  form.set('file', file)
  const sessionEpoch = currentSessionEpoch()
  // A 401 that arrives after a change of account must not send A's picture to B's account.
  const isSameSession = () => sessionEpoch === currentSessionEpoch()

  let answer = await post(path, form, signal)
  if (answer.status === 401 && isSameSession()) {
    const token = await refreshAuthToken()
    // The refresh is not given the signal, so an abort during it is noticed only here, before the
    // file is sent again.
    throwIfAborted(signal)
    // The session is compared a second time because the account can also change while the refresh
    // is awaited.
    if (token && isSameSession()) answer = await post(path, form, signal)
  }

  // An empty body counts as an empty record, so that a bare 413 still gets its text from
  // `REFUSALS`. An empty 200 passes as `{}` and fails in the caller for want of an address.
  const body = answer.text ? parseJson(answer.text) : {}
  if (!isRecord(body)) throw new Error(t('residualUi.http.invalidResponse'))
  if (!answer.ok || body['success'] === false) throw toUploadError(answer.status, body)
  return isRecord(body['data']) ? body['data'] : {}
}

/**
 * Resolves for HTTP errors too and leaves the status to `upload`. The body is read inside the
 * `try`, so a connection that breaks halfway through the answer is reported like one that never
 * opened.
 */
async function post(path: string, body: FormData, signal?: AbortSignal) {
  try {
    // Built for each post, so that the second one is authorized anew. No `Content-Type` is set
    // here: the browser adds it together with the form's boundary.
    const request = withOperationsAuthorization({
      method: 'POST',
      headers: { Accept: 'application/json' },
      body,
      signal,
    })
    const response = await fetch(resolveOperationsUrl(path), request)
    return { ok: response.ok, status: response.status, text: await response.text() }
  } catch (failure) {
    // An abort makes `fetch` reject as well. It has to be sorted out first, or the caller would be
    // told of a failed connection.
    throwIfAborted(signal)
    throw toHttpError(failure)
  }
}

function toUploadError(status: number, body: unknown): UploadError {
  const code = extractApiErrorCode(body)
  // The code goes before the status: a 413 with `UPLOAD_QUOTA_EXCEEDED` speaks of the quota, while
  // a 413 without it says that the file is too large.
  const key = code === 'UPLOAD_QUOTA_EXCEEDED' ? 'agentCards.upload.quota' : REFUSALS[status]
  if (key) return new UploadError(t(key), status, code, true)
  return new UploadError(
    extractApiErrorMessage(body, t('residualUi.upload.failedStatus', { status })),
    status,
    code,
    false,
  )
}
