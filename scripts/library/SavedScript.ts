import { isFiniteNumber } from '#packages/core/math/isFiniteNumber.ts'
import { LruMap } from '#packages/core/records/LruMap.ts'
import { isJsonObject, listOf } from '#packages/core/records/readFields.ts'
import type { ScriptContent, ScriptKind, ScriptPlacement } from '#packages/core/wire/scriptSync.ts'
import { hashScriptText } from './hashScriptText.ts'

export const MAX_SCRIPT_NAME_LENGTH = 50

/** A script that the user wrote. Times are in milliseconds. */
export interface SavedScript extends ScriptPlacement {
  id: string
  title: string
  description?: string
  code: string
  kind: ScriptKind
  language: 'pine'
  tags?: string[]
  authorName?: string
  createdAt: number
  updatedAt: number
  cloudId?: string
  /** The service's stamp of the version on which this copy is based. */
  cloudUpdatedAt?: number
  /** The `contentHashOf` that version. While the script's own is the same, it has no change to send. */
  cloudHash?: string
  /** Where that version was kept. What differs from it has been changed here. */
  cloudPlacement?: ScriptPlacement
}

export function newScriptId(): string {
  return `script_${Date.now()}_${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`
}

/** Grows with each change, also within one millisecond or after the clock was set back. */
export function nextUpdatedAt(script: Pick<SavedScript, 'updatedAt'>): number {
  return Math.max(Date.now(), script.updatedAt + 1)
}

export function makeUniqueScriptTitle(title: string, scripts: readonly Pick<SavedScript, 'title'>[]): string {
  const taken = new Set(scripts.map((script) => script.title))
  let unique = title
  for (let number = 2; taken.has(unique); number++) unique = `${title} (${number})`
  return unique
}

/** Only the kind of line end is ignored. */
export function isSameScriptCode(a: string, b: string): boolean {
  return a === b || a.replace(/\r\n?/g, '\n') === b.replace(/\r\n?/g, '\n')
}

export function contentOf(script: Pick<SavedScript, keyof ScriptContent>): ScriptContent {
  const { title, description = '', code, kind, language, tags = [] } = script
  return { title, description, code, kind, language, tags }
}

const PLACEMENT_FIELDS = ['folderId', 'favorited', 'publishedId'] as const satisfies (keyof ScriptPlacement)[]

/** Leaves out what isn't known. */
export function placementOf(script: ScriptPlacement): ScriptPlacement {
  return Object.fromEntries(
    PLACEMENT_FIELDS.flatMap((field) => (script[field] === undefined ? [] : [[field, script[field]]])),
  )
}

/** What has changed here since the service told where the script is kept. */
export function changedPlacementOf({ cloudPlacement, ...script }: SavedScript): ScriptPlacement {
  const changed = Object.entries(placementOf(script)).filter(
    ([field, value]) => value !== cloudPlacement?.[field as keyof ScriptPlacement],
  )
  return Object.fromEntries(changed)
}

/** By their code. A save and its sync ask several times for the hash of every script, and few have changed. */
const hashesAtHand = new LruMap<string, { details: string; hash: string }>(1000)

/** Without the place where it is kept: a script that was only moved must not count as changed. */
export function contentHashOf(script: Pick<SavedScript, keyof ScriptContent>): string {
  const content = contentOf(script)
  const details = JSON.stringify({ ...content, code: '' })
  const known = hashesAtHand.get(script.code)
  if (known?.details === details) return known.hash
  const hash = hashScriptText(JSON.stringify(content))
  hashesAtHand.set(script.code, { details, hash })
  return hash
}

/** Reads a stored list. A record that holds any code is kept, whatever else it lacks: it is somebody's work. */
export function readSavedScripts(stored: unknown): SavedScript[] {
  return listOf(stored)
    .filter(isJsonObject)
    .flatMap((fields) => {
      const { id, title, code, kind, tags, createdAt, updatedAt } = fields
      if (typeof code !== 'string') return []
      const createdMs = isFiniteNumber(createdAt) ? createdAt : 0
      const script: SavedScript = {
        ...fields,
        id: typeof id === 'string' ? id : `script_${hashScriptText(code)}`,
        title: typeof title === 'string' ? title : '',
        code,
        kind: kind === 'indicator' ? kind : 'strategy',
        language: 'pine',
        createdAt: createdMs,
        updatedAt: isFiniteNumber(updatedAt) ? updatedAt : createdMs,
      }
      if (tags !== undefined) script.tags = listOf(tags).filter((tag) => typeof tag === 'string')
      return [script]
    })
}

/** Keeps one script for each cloud id and for each title, kind and code. Scripts without a title all stay. */
export function dedupeScriptsForSync(scripts: readonly SavedScript[]): {
  scripts: SavedScript[]
  removedCloudIds: string[]
} {
  const distinct = keepOneOfEach(scripts, (script) => script.cloudId, isNewer)
  const identityOf = ({ title, kind, code }: SavedScript) => (title ? [title, kind, code].join('\0') : undefined)
  const kept = keepOneOfEach(distinct, identityOf, isPreferredDuplicate)
  const keptCloudIds = new Set(kept.map((script) => script.cloudId))
  const removedCloudIds = distinct.flatMap(({ cloudId }) => (cloudId && !keptCloudIds.has(cloudId) ? [cloudId] : []))
  return { scripts: kept, removedCloudIds }
}

/** The survivors keep their order. An item without a key always survives. */
export function keepOneOfEach<Item>(
  items: readonly Item[],
  keyOf: (item: Item) => string | undefined,
  isPreferred: (item: Item, other: Item) => boolean,
): Item[] {
  const best = new Map<string | undefined, Item>()
  const keys = items.map(keyOf)
  for (const [index, item] of items.entries()) {
    const other = best.get(keys[index])
    if (other === undefined || isPreferred(item, other)) best.set(keys[index], item)
  }
  return items.filter((item, index) => keys[index] === undefined || best.get(keys[index]) === item)
}

export function isNewer(item: { updatedAt?: number }, other: { updatedAt?: number }): boolean {
  return (item.updatedAt ?? 0) > (other.updatedAt ?? 0)
}

/** Every device must choose the same one of two synced duplicates, or each would delete the one that the other kept. */
function isPreferredDuplicate(script: SavedScript, other: SavedScript): boolean {
  if (script.cloudId && other.cloudId) return script.cloudId < other.cloudId
  return script.cloudId || other.cloudId ? !!script.cloudId : isNewer(script, other)
}
