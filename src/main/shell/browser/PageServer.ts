import { once } from 'node:events'
import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { APP_ORIGIN, INSTALL_PATH, readInstallFile, type AppIdentity } from './installedApp.ts'
import type { PageFiles } from './PageFiles.ts'

const { host: APP_HOST } = new URL(APP_ORIGIN)
/** Files below this path carry their hash in their name, and never change. */
const FINAL_PATH = '/assets/'

/**
 * Serves the page to the program's own browser, on a free port of this machine. A real server costs the start less than
 * answers through the browser's debugging pipe: the browser keeps the files and their compiled scripts for the next start.
 */
export class PageServer {
  private constructor(private readonly server: Server) {}

  static async start(files: PageFiles, identity: AppIdentity): Promise<PageServer> {
    const server = createServer(({ method, headers, url = '/' }, response) => {
      const isOwn = method === 'GET' && headers.host === APP_HOST
      answer(response, isOwn ? new URL(url, APP_ORIGIN).pathname : undefined, files, identity).catch(() =>
        response.destroy(),
      )
    })
    server.listen(0, '127.0.0.1')
    await once(server, 'listening')
    return new PageServer(server)
  }

  /** The browser's rule by which the page's name leads here. */
  get resolverRule(): string {
    return `MAP ${APP_HOST}:80 127.0.0.1:${(this.server.address() as AddressInfo).port}`
  }

  close(): void {
    this.server.close()
    this.server.closeAllConnections()
  }
}

/** Without a path the request is none of the browser's own, as that of a site which has pointed its name at this machine. */
async function answer(response: ServerResponse, path: string | undefined, files: PageFiles, identity: AppIdentity) {
  if (path === undefined) return response.writeHead(403).end()
  const file = path.startsWith(INSTALL_PATH) ? readInstallFile(path, identity) : await files.read(path)
  const isFinal = file.status === 200 && path.startsWith(FINAL_PATH)
  const caching = isFinal ? 'public, max-age=31536000, immutable' : 'no-cache'
  response.writeHead(file.status, { ...file.headers, 'Cache-Control': caching }).end(file.body)
}
