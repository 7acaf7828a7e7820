import { createHash, timingSafeEqual } from 'node:crypto'
import { createReadStream, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { messageOf } from '#packages/core/logging/messageOf.ts'
import { parseJson } from '#packages/core/records/parseJson.ts'
import { createMainLogger } from '#src/main/logger.ts'
import {
  parseMinSupportedPayload,
  parseUpdateInfo,
  type MinSupportedInfo,
  type UpdateFile,
  type UpdateInfo,
} from './UpdateInfo.ts'

const DOCUMENT_TIMEOUT_MS = 5000
/** A feed's documents are a few kilobytes long. */
const MAX_DOCUMENT_BYTES = 1024 * 1024
/** A connection over which nothing comes for so long is given up. */
const SILENCE_TIMEOUT_MS = 60_000
const PROGRESS_INTERVAL_MS = 500
const FILE_NAME_PATTERN = /^[\w][\w.+ -]{0,200}$/
const LOOPBACK = /^(?:localhost|127\.\d+\.\d+\.\d+|\[::1\])$/

const log = createMainLogger('Updater')

export interface DownloadProgress {
  /** From 0 to 100. */
  percent: number
  transferred: number
  total: number
  bytesPerSecond: number
}

/**
 * Reads an update feed: a folder on a server with one document for each platform, and the files that it names. What
 * comes over a connection that others could change is not read. A file gets its name only when its checksum has passed,
 * so whatever lies in the folder under its own name is whole.
 */
export class UpdateFeed {
  constructor(
    readonly url: string,
    private readonly fetch: typeof globalThis.fetch,
    private readonly folder: string,
  ) {
    if (!isSafeAddress(url)) throw new Error('The update feed must be read over https.')
  }

  async readLatest(platform: string): Promise<UpdateInfo> {
    const info = parseUpdateInfo(await this.readDocument(`latest-${platform}.json`))
    if (!info) throw new Error('The update feed holds no usable description of the latest version.')
    return info
  }

  /** Resolves with undefined where there is no such document. A feed need not have one. */
  async readMinSupported(): Promise<MinSupportedInfo | undefined> {
    const document = await this.readDocument('min-supported.json')
    return document === undefined ? undefined : parseMinSupportedPayload(document)
  }

  /**
   * Resolves with the path of the whole file. An earlier download of the same file is used again. Versions may share a
   * file name, so the version is part of the path: a new download never takes the place of an installer that is in use.
   */
  async download(version: string, file: UpdateFile, onProgress: (progress: DownloadProgress) => void): Promise<string> {
    const address = new URL(file.url, `${this.url.replace(/\/+$/, '')}/`)
    const path = join(this.folder, `${version}-${fileNameOf(address)}`)
    if (await isWhole(path, file)) return path

    mkdirSync(this.folder, { recursive: true, mode: 0o700 })
    const partPath = `${path}.part`
    try {
      await this.receive(address, file, partPath, onProgress)
      renameSync(partPath, path)
    } catch (error) {
      rmSync(partPath, { force: true })
      throw error
    }
    return path
  }

  /** Deletes every other download. One that the system holds open is left for the next time. */
  keepOnly(path: string): void {
    for (const name of readdirSync(this.folder)) {
      if (name === basename(path)) continue
      try {
        rmSync(join(this.folder, name), { force: true })
      } catch (error) {
        log.warn(`${name} could not be deleted.`, messageOf(error))
      }
    }
  }

  private async readDocument(name: string): Promise<unknown> {
    const signal = AbortSignal.timeout(DOCUMENT_TIMEOUT_MS)
    const response = await this.request(`${this.url.replace(/\/+$/, '')}/${name}`, signal)
    if (response.status === 404) return undefined
    if (!response.ok || !response.body) throw new Error(`${name}: HTTP ${response.status}`)
    const chunks: Uint8Array[] = []
    let length = 0
    for await (const chunk of response.body) {
      length += chunk.length
      if (length > MAX_DOCUMENT_BYTES) throw new Error(`${name} is too long.`)
      chunks.push(chunk)
    }
    return parseJson(Buffer.concat(chunks).toString())
  }

  private async receive(
    address: URL,
    { size, sha512 }: UpdateFile,
    path: string,
    onProgress: (progress: DownloadProgress) => void,
  ): Promise<void> {
    const silence = new AbortController()
    let timer = setTimeout(() => silence.abort(), SILENCE_TIMEOUT_MS)
    const response = await this.request(address.href, silence.signal)
    if (!response.ok || !response.body) throw new Error(`The update could not be downloaded: HTTP ${response.status}`)

    const hash = createHash('sha512')
    const target = await open(path, 'w', 0o600)
    const startedMs = Date.now()
    let [transferred, reportedMs] = [0, 0]
    try {
      for await (const chunk of response.body) {
        clearTimeout(timer)
        timer = setTimeout(() => silence.abort(), SILENCE_TIMEOUT_MS)
        transferred += chunk.length
        if (transferred > size) throw new Error('The update is longer than its feed says.')
        hash.update(chunk)
        await target.writeFile(chunk)
        const nowMs = Date.now()
        if (nowMs - reportedMs < PROGRESS_INTERVAL_MS && transferred < size) continue
        reportedMs = nowMs
        const bytesPerSecond = Math.round(transferred / Math.max(0.001, (nowMs - startedMs) / 1000))
        onProgress({ percent: (100 * transferred) / size, transferred, total: size, bytesPerSecond })
      }
      await target.sync()
    } finally {
      clearTimeout(timer)
      await target.close()
    }
    if (transferred !== size || !isChecksum(hash.digest(), sha512)) throw new Error('The update arrived damaged.')
  }

  /** A redirect must not lead to where anybody could answer. */
  private async request(address: string, signal: AbortSignal): Promise<Response> {
    if (!isSafeAddress(address)) throw new Error('An update must be downloaded over https.')
    const response = await this.fetch(address, { signal, cache: 'no-store' })
    if (response.url && !isSafeAddress(response.url))
      throw new Error('The update feed led to an address without https.')
    return response
  }
}

/** Https, or a server on this machine. */
function isSafeAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, hostname } = new URL(address)
  return protocol === 'https:' || (protocol === 'http:' && LOOPBACK.test(hostname))
}

/** The feed's text becomes a file's name, and must not lead out of the folder. */
function fileNameOf({ pathname }: URL): string {
  const name = decodeURIComponent(pathname.split('/').at(-1) ?? '')
  if (FILE_NAME_PATTERN.test(name)) return name
  throw new Error('The update has an unusable file name.')
}

async function isWhole(path: string, { size, sha512 }: UpdateFile): Promise<boolean> {
  if (statSync(path, { throwIfNoEntry: false })?.size !== size) return false
  const hash = createHash('sha512')
  for await (const chunk of createReadStream(path)) hash.update(chunk as Buffer)
  return isChecksum(hash.digest(), sha512)
}

function isChecksum(digest: Buffer, text: string): boolean {
  const expected = Buffer.from(text, /^[0-9a-f]{128}$/i.test(text) ? 'hex' : 'base64')
  return expected.length === digest.length && timingSafeEqual(expected, digest)
}
