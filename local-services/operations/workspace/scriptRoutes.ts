import { randomUUID } from 'node:crypto'
import {
  readChoice,
  readFlag,
  readList,
  readRecord,
  readText,
  readTexts,
  readWhole,
  type Body,
} from '#local-services/http/readRequest.ts'
import { InvalidField } from '#local-services/http/Refusal.ts'
import { replyInPieces, type JsonPiece } from '#local-services/http/replyInPieces.ts'
import type { Api, SignedInCall } from '#local-services/operations/api/Api.ts'
import { Failure } from '#local-services/operations/api/failures.ts'
import type { Documents } from '#local-services/operations/storage/Documents.ts'
import { isSameJson } from '#packages/core/records/isSameJson.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import {
  MAX_SCRIPT_LENGTH,
  MAX_SCRIPT_SYNC_BYTES,
  MAX_SCRIPTS_OF_ACCOUNT,
  type RejectedScript,
  type ScriptContent,
  type ScriptPlacement,
  type ScriptSyncResponse,
} from '#packages/core/wire/scriptSync.ts'
import { findScriptVersion, forgetScriptVersions, keepScriptVersion, listScriptVersions } from './scriptVersions.ts'

const MAX_TITLE_LENGTH = 500
const MAX_DESCRIPTION_LENGTH = 10_000
const MAX_TAGS = 100
const LIMITS = { maxBodyBytes: MAX_SCRIPT_SYNC_BYTES, maxBodyValues: 100_000 }
/** Room for a full account's scripts and for those that its device cannot store here. */
const MAX_ITEMS = 10 * MAX_SCRIPTS_OF_ACCOUNT

/** A script's content under its id. The document's revision is the script's stamp. */
export const SCRIPT = 'script'
/** Marks the id of a deleted script, so that a device that still has it is told, and doesn't create it again. */
const DELETED_SCRIPT = 'deletedScript'
/** The id that was given for a device's local id, so that a request whose reply was lost creates nothing twice. */
const SCRIPT_ORIGIN = 'scriptOrigin'
/** So many of each of these marks are kept. */
const MAX_MARKS = 40 * MAX_SCRIPTS_OF_ACCOUNT

interface Item {
  id?: string
  localId: string
  stamp?: number
  /** Undefined for a script that is only named. */
  content?: ScriptContent
  /** Holds only the fields that the request gave. */
  placement: ScriptPlacement
}

type StoredScript = ScriptContent & ScriptPlacement

type SyncOutcome = Omit<ScriptSyncResponse, 'pulled'> & { pulledIds: string[] }

export function addScriptRoutes(api: Api): void {
  api.signedIn('POST', OPERATIONS_ROUTES.scriptsSync, syncScripts, LIMITS)
  const versions = `${OPERATIONS_ROUTES.scripts}/:id/versions`
  api.signedIn('GET', versions, ({ docs, params }) => listScriptVersions(docs, params['id']!))
  api.signedIn('POST', `${versions}/:version/restore`, ({ docs, params }) => {
    const code = findScriptVersion(docs, params['id']!, params['version']!)
    if (code === undefined) throw new Failure('NOT_FOUND')
    return { code }
  })
}

/** Responds with a `ScriptSyncResponse`. An account may have 100 MB of scripts, so they are sent in their stored texts. */
function syncScripts(call: SignedInCall): Response {
  const { body, docs } = call
  const items = readList('scripts', body['scripts'], MAX_ITEMS)
  const deletedIds = readTexts('deletedCloudIds', body['deletedCloudIds'] ?? [], MAX_ITEMS)
  const sync = new ScriptSync(docs)
  // Deletions come first, because they make room.
  for (const id of deletedIds) sync.remove(id)
  for (const item of items) sync.take(item)
  return replyInPieces(call, writeReply(docs, sync.finish()))
}

function* writeReply(docs: Documents, { pulledIds, ...reply }: SyncOutcome): Generator<JsonPiece> {
  yield `${JSON.stringify(reply).slice(0, -1)},"pulled":[`
  let separator = ''
  for (const id of pulledIds) {
    const stored = docs.getText(SCRIPT, id)
    // Another device has deleted it while the others were being sent.
    if (!stored) continue
    yield separator
    yield stored.json.subarray(0, -1)
    yield `,${JSON.stringify({ id, updatedAt: new Date(stored.rev).toISOString() }).slice(1)}`
    separator = ','
  }
  yield ']}'
}

class ScriptSync {
  /** The revision of each stored script. */
  private readonly stored: Map<string, number>
  private readonly sentStamps = new Map<string, number | undefined>()
  private readonly reply: Omit<ScriptSyncResponse, 'pulled'> = {
    created: [],
    updated: [],
    deleted: [],
    createdMappings: [],
    missing: [],
    rejected: [],
  }

  constructor(private readonly docs: Documents) {
    this.stored = new Map(docs.keys(SCRIPT).map((id) => [id, docs.revisionOf(SCRIPT, id)!]))
  }

  /** A script that a device has sent without getting a reply is removed by its local id. */
  remove(givenId: string): void {
    const id = this.docs.get<string>(SCRIPT_ORIGIN, givenId)?.body ?? givenId
    this.reply.deleted.push(givenId, id)
    if (!this.stored.delete(id)) return
    this.docs.erase(SCRIPT, id)
    forgetScriptVersions(this.docs, id)
    this.docs.put(DELETED_SCRIPT, id, true)
  }

  take(value: unknown): void {
    const item = readItem(value)
    if ('reason' in item) this.reply.rejected.push(item)
    else if (item.id && this.stored.has(item.id)) this.update(item.id, item)
    else if (item.id && this.docs.get(DELETED_SCRIPT, item.id)) this.reply.deleted.push(item.id)
    else if (item.content) this.create(item.localId, { ...item.content, ...item.placement })
    else this.reply.missing.push(item.id!)
  }

  finish(): SyncOutcome {
    if (this.reply.deleted.length > 0) {
      for (const kind of [DELETED_SCRIPT, SCRIPT_ORIGIN]) this.docs.keepNewest(kind, MAX_MARKS)
    }
    const changed = [...this.stored].filter(([id, revision]) => this.sentStamps.get(id) !== revision)
    return { ...this.reply, deleted: [...new Set(this.reply.deleted)], pulledIds: changed.map(([id]) => id) }
  }

  private update(id: string, { stamp, content, placement }: Item): void {
    this.sentStamps.set(id, stamp)
    if (stamp !== this.stored.get(id) || (!content && Object.keys(placement).length === 0)) return
    const { body, at } = this.docs.get<StoredScript>(SCRIPT, id)!
    const script = { ...body, ...content, ...placement }
    if (isSameJson(body, script)) return
    if (body.code !== script.code) keepScriptVersion(this.docs, id, { at, code: body.code })
    this.stored.set(id, this.docs.put(SCRIPT, id, script).rev)
    this.reply.updated.push(id)
  }

  private create(localId: string, script: StoredScript): void {
    let cloudId = this.docs.get<string>(SCRIPT_ORIGIN, localId)?.body
    if (cloudId === undefined || !this.stored.has(cloudId)) {
      if (this.stored.size >= MAX_SCRIPTS_OF_ACCOUNT)
        return void this.reply.rejected.push({ localId, reason: 'tooMany' })
      cloudId = randomUUID()
      this.stored.set(cloudId, this.docs.put(SCRIPT, cloudId, script).rev)
      this.docs.put(SCRIPT_ORIGIN, localId, cloudId)
      this.reply.created.push(cloudId)
    }
    this.reply.createdMappings.push({ localId, cloudId })
  }
}

/** One bad item must not keep a user's other scripts from being saved, so it is named and not thrown. */
function readItem(value: unknown): Item | RejectedScript {
  const { localId: givenId, code, id } = fieldsOf(value)
  const localId = typeof givenId === 'string' ? givenId : ''
  if (typeof code === 'string' && code.length > MAX_SCRIPT_LENGTH) return { localId, reason: 'tooLong' }
  try {
    const fields = readRecord('Each script', value)
    const isOnlyNamed = code === undefined && id !== undefined
    return {
      id: id === undefined ? undefined : readId('id', id),
      localId: readId('localId', localId),
      stamp: readWhole('cloudUpdatedAt', fields['cloudUpdatedAt']),
      content: isOnlyNamed ? undefined : readContent(fields),
      placement: readPlacement(fields),
    }
  } catch (error) {
    if (error instanceof InvalidField) return { localId, reason: 'malformed' }
    throw error
  }
}

function readContent({ title, description, code, kind, language, tags }: Body): ScriptContent {
  if (typeof code !== 'string') throw new InvalidField('code', 'must be a text')
  return {
    title: readText('title', title, MAX_TITLE_LENGTH),
    description: readText('description', description ?? '', MAX_DESCRIPTION_LENGTH),
    code,
    kind: readChoice('kind', kind ?? 'strategy', ['strategy', 'indicator']),
    language: readChoice('language', language ?? 'pine', ['pine']),
    tags: readTexts('tags', tags ?? [], MAX_TAGS),
  }
}

function readPlacement({ folderId, favorited, publishedId }: Body): ScriptPlacement {
  const placement: ScriptPlacement = {}
  if (folderId !== undefined) placement.folderId = readText('folderId', folderId)
  if (favorited !== undefined) placement.favorited = readFlag('favorited', favorited)
  if (publishedId !== undefined)
    placement.publishedId = publishedId === null ? null : readId('publishedId', publishedId)
  return placement
}

function readId(name: string, value: unknown): string {
  const id = readText(name, value)
  if (id.includes('\0')) throw new InvalidField(name, 'must not hold a NUL character')
  return id
}
