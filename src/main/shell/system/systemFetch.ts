/** Hosts of this machine, which no proxy can reach. */
const LOOPBACK = /^(localhost|127\.\d+\.\d+\.\d+|\[::1\])$|\.localhost$/

let proxied: Promise<typeof fetch> | undefined

/** Node's own `fetch` ignores the proxy that the environment names. */
export const systemFetch: typeof fetch = async (input, init) => {
  const { hostname } = new URL(input instanceof Request ? input.url : input)
  const send = LOOPBACK.test(hostname) ? fetch : await (proxied ??= loadProxiedFetch())
  return send(input, init)
}

/** Loaded at the first need, since the package takes longer to load than the whole host. */
async function loadProxiedFetch(): Promise<typeof fetch> {
  const { EnvHttpProxyAgent, fetch: send } = await import('undici')
  const dispatcher = new EnvHttpProxyAgent()
  // Both are the same implementation, whose types Node and the package declare apart.
  return (input, init) => send(input as never, { ...init, dispatcher } as never) as unknown as Promise<Response>
}
