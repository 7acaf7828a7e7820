// What an update feed says, checked once as it arrives, and how versions compare.
import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { isFilledText, itemsOf, recordOf } from '#packages/core/records/guards.ts'
import { fieldsOf, isJsonObject } from '#packages/core/records/readFields.ts'
import { trimmedText } from '#packages/core/records/trimmedText.ts'

const MAX_VERSION_LENGTH = 32
const VERSION_PATTERN = /^\d+(?:\.\d+){0,3}(?:[.-][\w.+-]+)?$/
const MAX_REASON_LENGTH = 200
/** An installer of this size would be a mistake, or an attempt to fill the disk. */
const MAX_FILE_BYTES = 4 * 2 ** 30

export interface UpdateFile {
  /** Relative to the feed, or a whole address. */
  url: string
  /** Bytes. */
  size: number
  /** In Base64 or as hexadecimal digits. */
  sha512: string
}

export interface UpdateInfo {
  version: string
  releaseDate: string
  releaseNotes?: unknown
  minSupportedVersion?: string
  files: UpdateFile[]
}

export interface MinSupportedInfo {
  version: string
  reason?: string
}

const areFiles = itemsOf(recordOf({ url: isFilledText, size: isFileSize, sha512: isFilledText }))

export function parseUpdateInfo(value: unknown): UpdateInfo | undefined {
  const { version, releaseDate, releaseNotes, minSupportedVersion, files } = fieldsOf(value)
  const named = toVersion(version)
  if (!named || !areFiles(files)) return undefined
  const minimum = toVersion(minSupportedVersion)
  return {
    version: named,
    releaseDate: trimmedText(releaseDate),
    releaseNotes,
    ...(minimum && { minSupportedVersion: minimum }),
    files: files.map(({ url, size, sha512 }) => ({ url, size, sha512 })),
  }
}

/** The document beside the feed that names the oldest version which may still be used. */
export function parseMinSupportedPayload(value: unknown): MinSupportedInfo | undefined {
  if (!isJsonObject(value)) return undefined
  const version = toVersion(value['minSupportedVersion'])
  const { reason } = value
  if (!version || (reason !== undefined && typeof reason !== 'string')) return undefined
  const told = trimmedText(reason).slice(0, MAX_REASON_LENGTH)
  return { version, ...(told && { reason: told }) }
}

/** What follows a hyphen, such as "-beta", doesn't count. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const piecesOf = (version: string) => {
    const [numbers = ''] = version.replace(/^v/, '').split('-', 1)
    return numbers.split('.').map((piece) => Number(piece) || 0)
  }
  const [left, right] = [piecesOf(a), piecesOf(b)]
  for (let index = 0; index < Math.max(left.length, right.length); index++) {
    const difference = (left[index] ?? 0) - (right[index] ?? 0)
    if (difference !== 0) return difference < 0 ? -1 : 1
  }
  return 0
}

function toVersion(value: unknown): string | undefined {
  const version = trimmedText(value)
  return version.length <= MAX_VERSION_LENGTH && VERSION_PATTERN.test(version) ? version : undefined
}

function isFileSize(value: unknown): value is number {
  return isFiniteNumber(value) && value > 0 && value <= MAX_FILE_BYTES
}
