import { chartAgentApi } from '#agent/service/chartAgentApi.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { resolveOperationsUrl } from '#services/config/resolveOperationsUrl.ts'

const WEB_ADDRESS = /^https?:\/\//i

/** Returns a fresh address at which a picture of the user can be shown for a while. */
export async function resolveImageUrl(objectKey: string, signal?: AbortSignal): Promise<string> {
  const { url } = await chartAgentApi.imageAccess(objectKey, signal)
  const isUpload = url.startsWith(`${OPERATIONS_ROUTES.uploadedFiles}/`)
  if (!isUpload && !WEB_ADDRESS.test(url)) throw new Error('invalid image location')
  const address = isUpload ? resolveOperationsUrl(url) : url
  const { protocol, username, password, hash } = new URL(address, location.origin)
  if (!/^https?:$/.test(protocol) || username || password || hash) throw new Error('invalid image location')
  return address
}
