import type { Plugin } from 'vite'

/** Longer than any run. Each run has browser profiles of its own, so nothing outlives it. */
const KEPT_S = 24 * 60 * 60

/**
 * Each file of page tests loads hundreds of modules into a new document, and the server has the browser ask for each of
 * them again whether it has changed. In a run that doesn't watch the files nothing changes, so the browser keeps them. What
 * a test puts in a module's place doesn't come through here and is never kept, as it would be with `server.headers`.
 */
export function keepModules(): Plugin {
  return {
    name: 'keep-modules',
    configureServer({ config, middlewares }) {
      if (config.server.watch !== null) return
      middlewares.use((_, response, next) => {
        const setHeader = response.setHeader.bind(response)
        response.setHeader = (name, value) =>
          setHeader(name, name === 'Cache-Control' && value === 'no-cache' ? `max-age=${KEPT_S}` : value)
        next()
      })
    },
  }
}
