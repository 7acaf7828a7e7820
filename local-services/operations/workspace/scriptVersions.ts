// The earlier texts of a script, so that one can be brought back. They stand in one document beside it.
import { createHash } from 'node:crypto'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { MINUTE_MS } from '#packages/core/markets/zones/days.ts'
import type { ScriptVersion } from '#packages/core/wire/scriptSync.ts'

const SCRIPT_VERSIONS = 'scriptVersions'
const MAX_VERSIONS = 20
const MAX_BYTES = 2 * 2 ** 20
/** A page saves every few seconds while its user types. Of the texts that stood shorter, one for each such time stays. */
const STRETCH_MS = 5 * MINUTE_MS

interface StoredVersion {
  number: number
  /** When the text was written, in milliseconds. */
  at: number
  code: string
}

/** Notes down a text that is about to be replaced. The last one always stays, because the agent may be replacing it. */
export function keepScriptVersion(
  docs: Documents,
  scriptId: string,
  { at, code }: Omit<StoredVersion, 'number'>,
): void {
  const versions = readVersions(docs, scriptId)
  const number = (versions.at(-1)?.number ?? 0) + 1
  const [before, last] = versions.slice(-2)
  if (before && last && last.at - before.at < STRETCH_MS && at - last.at < STRETCH_MS) versions.pop()
  versions.push({ number, at, code })
  const bytesOf = () => versions.reduce((sum, version) => sum + Buffer.byteLength(version.code), 0)
  while (versions.length > MAX_VERSIONS || bytesOf() > MAX_BYTES) versions.shift()
  docs.put(SCRIPT_VERSIONS, scriptId, versions)
}

export function forgetScriptVersions(docs: Documents, scriptId: string): void {
  docs.erase(SCRIPT_VERSIONS, scriptId)
}

/** The newest first. */
export function listScriptVersions(docs: Documents, scriptId: string): ScriptVersion[] {
  return readVersions(docs, scriptId).toReversed().map(describe)
}

export function findScriptVersion(docs: Documents, scriptId: string, versionId: string): string | undefined {
  return readVersions(docs, scriptId).find((version) => idOf(version) === versionId)?.code
}

/** The text that the script had at a time. Before the oldest one that is kept, that one. */
export function scriptVersionAt(docs: Documents, scriptId: string, atMs: number): ScriptVersion | undefined {
  const versions = readVersions(docs, scriptId)
  const version = versions.findLast(({ at }) => at <= atMs) ?? versions[0]
  return version && describe(version)
}

function readVersions(docs: Documents, scriptId: string): StoredVersion[] {
  return docs.get<StoredVersion[]>(SCRIPT_VERSIONS, scriptId)?.body ?? []
}

function describe(version: StoredVersion): ScriptVersion {
  const { number, at, code } = version
  return { id: idOf(version), number, createdAt: new Date(at).toISOString(), lines: code.split('\n').length }
}

/** Numbers begin anew once a script has no version left, and an old id must not lead to another text. */
function idOf({ number, code }: StoredVersion): string {
  return `${number}-${createHash('sha256').update(code).digest('hex').slice(0, 8)}`
}
