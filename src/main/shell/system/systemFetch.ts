import { Agent, EnvHttpProxyAgent, fetch as undiciFetch } from 'undici'

/** Hosts of this machine, which no proxy can reach. */
const LOOPBACK = /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$|\.localhost$/

let direct: Agent | undefined
let proxied: EnvHttpProxyAgent | undefined

/** Node's own `fetch` ignores the proxy that the environment names. */
export const systemFetch: typeof fetch = (input, init) => {
  const { hostname } = new URL(input instanceof Request ? input.url : input)
  const dispatcher = LOOPBACK.test(hostname) ? (direct ??= new Agent()) : (proxied ??= new EnvHttpProxyAgent())
  // Both are the same implementation, whose types Node and the package declare apart.
  return undiciFetch(input as never, { ...init, dispatcher } as never) as unknown as Promise<Response>
}
