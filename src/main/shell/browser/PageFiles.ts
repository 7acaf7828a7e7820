import { readFile } from 'node:fs/promises'
import { extname, resolve, sep } from 'node:path'
import { getMimeType } from 'hono/utils/mime'

export interface PageAnswer {
  status: number
  headers: Record<string, string>
  body: Buffer
}

const ENTRY_FILE = 'index.html'

/** The files of the built page, as the program's own origin shows them. */
export class PageFiles {
  /** The header `Content-Security-Policy` of every file. */
  policy?: string
  /** The content of `meta` elements in the head of the page, by their names. */
  meta: Record<string, string> = {}

  constructor(private readonly folder: string) {}

  /** A path that names no file leads to the page, which reads the path itself. Scripts and the like must fail as such. */
  async read(path: string): Promise<PageAnswer> {
    const file = resolve(this.folder, `.${decodeURI(path)}`)
    const isInside = file.startsWith(this.folder + sep)
    if (isInside && extname(file) && !file.endsWith(sep + ENTRY_FILE)) {
      const body = await readFile(file).catch(() => undefined)
      const type = getMimeType(file) ?? 'application/octet-stream'
      return body
        ? this.#answer(200, type, body)
        : this.#answer(404, 'text/plain', Buffer.from('There is no such file.'))
    }
    const page = await readFile(resolve(this.folder, ENTRY_FILE), 'utf8')
    return this.#answer(200, 'text/html; charset=utf-8', Buffer.from(withMeta(page, this.meta)))
  }

  #answer(status: number, type: string, body: Buffer): PageAnswer {
    const policy = this.policy && { 'Content-Security-Policy': this.policy }
    return { status, headers: { 'Content-Type': type, ...policy }, body }
  }
}

function withMeta(page: string, meta: Record<string, string>): string {
  const elements = Object.entries(meta).map(
    ([name, content]) => `<meta name="${escape(name)}" content="${escape(content)}">`,
  )
  return page.replace(/<head>/i, (head) => head + elements.join(''))
}

function escape(text: string): string {
  return text.replace(/[&"<]/g, (character) => `&#${character.charCodeAt(0)};`)
}
