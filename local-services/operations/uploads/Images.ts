import { randomUUID } from 'node:crypto'
import { mkdirSync } from 'node:fs'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Query } from '#local-services/http/readRequest.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Database } from '#local-services/operations/storage/Database.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import type { SigningKey } from '#local-services/operations/storage/SigningKey.ts'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { DAY_MS, MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import { MAX_IMAGE_BYTES, MAX_IMAGE_BYTES_OF_ACCOUNT, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'

/** The kind of the documents that say which images a user owns. Their key is the image's name. */
export const IMAGE_KIND = 'image'

/** A private image that nothing has used for this long is erased. */
const UNUSED_KEPT_MS = 30 * DAY_MS
const IS_PRIVATE = `kind = '${IMAGE_KIND}' AND NOT gone AND key LIKE 'image-%'`
/** With it the service finds the old images without reading the documents of everybody. */
const INDEX = `CREATE INDEX IF NOT EXISTS privateImages ON docs (at) WHERE ${IS_PRIVATE}`

const ADDRESS_LIFETIME_MS = 10 * MINUTE_MS

/** Each format with the hexadecimal digits of its first bytes. SVG is missing on purpose: it can carry scripts. */
const FORMATS = [
  { extension: 'jpg', type: 'image/jpeg', start: /^ffd8ff/ },
  { extension: 'png', type: 'image/png', start: /^89504e470d0a1a0a/ },
  { extension: 'gif', type: 'image/gif', start: /^474946383[79]61/ },
  { extension: 'webp', type: 'image/webp', start: /^52494646.{8}57454250/ },
]
const START_BYTES = 12

const log = createLogger('Uploads')

/** A small image counts as much, or an account could fill the folder with millions of them. */
const MIN_COUNTED_BYTES = 2 ** 16
/** Other images leave room for a picture of the account and the one that replaces it. */
const BYTES_FOR_AVATARS = 2 * MAX_IMAGE_BYTES

const NAME = /^(avatar|image)-[\da-f-]{36}\.(\w+)$/

/** Anybody may fetch an avatar. Any other image is served only at a signed address. */
export type ImageUse = 'avatar' | 'image'

interface ImageFile {
  content: Buffer<ArrayBuffer>
  type: string
}

interface StoredImage {
  use: ImageUse
  type: string
  bytes: number
}

/** The uploaded files. Their names are random, and tell their use and their format. */
export class Images {
  constructor(
    private readonly folder: string,
    private readonly key: SigningKey,
    private readonly database: Database,
    private readonly now: () => number,
  ) {
    database.define(INDEX)
    mkdirSync(folder, { recursive: true, mode: 0o700 })
  }

  /**
   * Enters an image among its owner's, and returns the name under which to write it. That comes first, so that every
   * file counts towards the owner's limit, even one that a crash cuts short. The content alone decides the format, never
   * the name or the type that the client gave.
   */
  register(docs: Documents, use: ImageUse, content: Buffer): string {
    const start = content.toString('hex', 0, START_BYTES)
    const format = FORMATS.find((candidate) => candidate.start.test(start))
    if (!format) throw new Failure('UNSUPPORTED_IMAGE')
    const images = [...docs.list<StoredImage>(IMAGE_KIND).map(({ body }) => body.bytes), content.length]
    const bytes = images.reduce((sum, size) => sum + Math.max(size, MIN_COUNTED_BYTES), 0)
    if (bytes > MAX_IMAGE_BYTES_OF_ACCOUNT - (use === 'avatar' ? 0 : BYTES_FOR_AVATARS)) {
      throw new Failure('UPLOAD_QUOTA_EXCEEDED', { details: { limitMiB: MAX_IMAGE_BYTES_OF_ACCOUNT / 2 ** 20 } })
    }
    const name = `${use}-${randomUUID()}.${format.extension}`
    docs.put<StoredImage>(IMAGE_KIND, name, { use, type: format.type, bytes: content.length })
    return name
  }

  async write(name: string, content: Buffer): Promise<void> {
    await writeFile(join(this.folder, name), content, { mode: 0o600, flush: true })
  }

  delete(name: string): Promise<void> {
    return rm(join(this.folder, name), { force: true })
  }

  /** Takes an image from its owner, and its file from the disk once that is stored. Part of a transaction. */
  remove(docs: Documents, name: string): void {
    docs.remove(IMAGE_KIND, name)
    this.database.afterCommit(
      () => void this.delete(name).catch((error) => log.warn('An image stays on the disk', error)),
    )
  }

  /**
   * The private images that nobody has uploaded or begun to use for a long time, by owner. Some may belong to nothing,
   * such as a picture that was taken out of its question.
   */
  listOld(): Map<string, Set<string>> {
    const sql = `SELECT owner, key AS name FROM docs WHERE ${IS_PRIVATE} AND at < ?`
    const old = new Map<string, Set<string>>()
    for (const { owner, name } of this.database.all<{ owner: string; name: string }>(
      sql,
      this.now() - UNUSED_KEPT_MS,
    )) {
      if (!old.has(owner)) old.set(owner, new Set())
      old.get(owner)!.add(name)
    }
    return old
  }

  /** Returns a fresh address of one of the user's own images, and undefined for any other name. */
  addressOf(docs: Documents, name: string): string | undefined {
    if (!docs.get(IMAGE_KIND, name)) return undefined
    const path = `${OPERATIONS_ROUTES.uploadedFiles}/${name}`
    if (name.startsWith('avatar-')) return path
    const expires = this.now() + ADDRESS_LIFETIME_MS
    return `${path}?expires=${expires}&signature=${this.key.sign('imageAddress', `${name} ${expires}`)}`
  }

  /** Returns one of the user's own private images. Undefined for any other name, and for one whose file is gone. */
  async readOwn(docs: Documents, name: string): Promise<ImageFile | undefined> {
    return this.isOwn(docs, name) ? this.readFile(name) : undefined
  }

  /** Whether the user has uploaded this private image. */
  isOwn(docs: Documents, name: string): boolean {
    return docs.get<StoredImage>(IMAGE_KIND, name)?.body.use === 'image'
  }

  /** Returns undefined for a name that is none of ours, and for a private image without a valid signature. */
  async read(name: string, query: Query): Promise<ImageFile | undefined> {
    const [, use] = NAME.exec(name) ?? []
    return use === 'avatar' || this.isSigned(name, query) ? this.readFile(name) : undefined
  }

  private async readFile(name: string): Promise<ImageFile | undefined> {
    const [, , extension] = NAME.exec(name) ?? []
    const format = FORMATS.find((candidate) => candidate.extension === extension)
    if (!format) return undefined
    try {
      return { content: await readFile(join(this.folder, name)), type: format.type }
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
      throw error
    }
  }

  private isSigned(name: string, { expires, signature = '' }: Query): boolean {
    return Number(expires) > this.now() && this.key.verify('imageAddress', `${name} ${expires}`, signature)
  }
}
