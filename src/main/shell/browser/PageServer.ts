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
      // An error here would end the program, and any program on this machine may send a path such as "//[".
      const isOwn = method === 'GET' && headers.host === APP_HOST && URL.canParse(url, APP_ORIGIN)
      const path = isOwn ? new URL(url, APP_ORIGIN).pathname : undefined
      answer(response, { path, range: headers.range }, files, identity).catch(() => response.destroy())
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
async function answer(
  response: ServerResponse,
  { path, range }: { path: string | undefined; range: string | undefined },
  files: PageFiles,
  identity: AppIdentity,
) {
  if (path === undefined) return response.writeHead(403).end()
  const file = path.startsWith(INSTALL_PATH) ? readInstallFile(path, identity) : await files.read(path)
  const isFinal = file.status === 200 && path.startsWith(FINAL_PATH)
  const caching = isFinal ? 'public, max-age=31536000, immutable' : 'no-cache'
  const headers = { ...file.headers, 'Accept-Ranges': 'bytes', 'Cache-Control': caching }
  const { length } = file.body
  const part = file.status === 200 ? readRange(range, length) : undefined
  if (!part) return response.writeHead(file.status, headers).end(file.body)
  const [first, end] = part
  if (first >= end) return response.writeHead(416, { 'Content-Range': `bytes */${length}` }).end()
  const place = { 'Content-Range': `bytes ${first}-${end - 1}/${length}` }
  return response.writeHead(206, { ...headers, ...place }).end(file.body.subarray(first, end))
}

/**
 * Returns where the asked part of a file begins and ends. A film can only be moved to a place that the browser may ask
 * for. Several parts at once are not served, and then the whole file is the answer.
 */
function readRange(range: string | undefined, length: number): [first: number, end: number] | undefined {
  const [, from, to] = /^bytes=(\d*)-(\d*)$/.exec(range ?? '') ?? []
  if (!from && !to) return undefined
  if (!from) return [Math.max(0, length - Number(to)), length]
  return [Number(from), Math.min(length, to ? Number(to) + 1 : length)]
}
