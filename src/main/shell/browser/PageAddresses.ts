import { join, relative, sep } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { APP_ORIGIN } from './installedApp.ts'

const ENTRY_FILE = 'index.html'

/** The host's services know the pages as files, and the browser knows them by an origin of their own. */
export class PageAddresses {
  constructor(private readonly folder: string) {}

  /** An address outside the program's own origin stays as it is. */
  toFile(address: string): string {
    if (!URL.canParse(address)) return address
    const { origin, pathname, search, hash } = new URL(address)
    if (origin !== APP_ORIGIN) return address
    const path = pathname === '/' ? ENTRY_FILE : decodeURI(pathname)
    return pathToFileURL(join(this.folder, path)).href + search + hash
  }

  /** The address at which a window opens. The page of the development server has the same path there. */
  toApp(address: string): string {
    const { protocol, pathname, search, hash } = new URL(address)
    if (protocol !== 'file:') return APP_ORIGIN + pathname + search + hash
    const path = relative(this.folder, fileURLToPath(address)).replaceAll(sep, '/')
    return `${APP_ORIGIN}/${path === ENTRY_FILE ? '' : encodeURI(path)}${search}${hash}`
  }
}
