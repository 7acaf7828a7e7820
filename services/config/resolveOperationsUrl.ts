import { parseAddress, withoutTrailingSlashes } from './address.ts'
import { env } from './env.ts'

const API_PREFIXES = ['/api/v1', '/api']

/** The full address of a request. It carries the user's token, so it never leaves the operations origin. */
export function resolveOperationsUrl(target: string, base: string = env.OPERATIONS_API_URL): string {
  if (!/^https?:\/\//.test(target)) return join(base, target)
  const address = parseAddress(target)
  if (!address) return join(base, target.replace(/^https?:\/\/[^/]*/, ''))
  return address.origin === parseAddress(base)?.origin ? target : join(base, address.pathname + address.search)
}

/** A base that already ends in the API prefix does not get it twice. */
function join(base: string, path: string): string {
  const head = withoutTrailingSlashes(base)
  const tail = path.startsWith('/') ? path : `/${path}`
  const doubled = API_PREFIXES.find((prefix) => head.endsWith(prefix) && tail.startsWith(`${prefix}/`))
  return head + tail.slice(doubled?.length)
}
