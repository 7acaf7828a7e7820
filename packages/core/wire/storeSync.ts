/** The records with which pages exchange the synced keys and the drawings with the operations service. */

/** The size limit of one request to the sync and drawing routes. */
export const MAX_SYNC_BODY_BYTES = 16 * 2 ** 20
export const MAX_SYNCED_VALUE_BYTES = 4 * 2 ** 20
export const MAX_DRAWING_DOCUMENT_BYTES = 8 * 2 ** 20
export const MAX_DRAWING_BYTES_OF_ACCOUNT = 64 * 2 ** 20
/** The keys of a push, or the documents of a batch. */
export const MAX_KEYS_PER_UPLOAD = 500

export interface CloudSyncEntry {
  /** The value in its stored form. */
  data: unknown
  /** The revision. It only grows, and is never below the service's time of the write. */
  updatedAt: number
}

export interface CloudSyncSnapshot {
  stores: Record<string, CloudSyncEntry>
}

export interface CloudSyncPushEntry {
  data: unknown
  /** When the value was changed on the device. */
  updatedAt: number
  /** The revision that this value is meant to replace. */
  baseServerUpdatedAt?: number
}

export interface CloudSyncPushRequest {
  stores: Record<string, CloudSyncPushEntry>
}

export interface CloudSyncPushResult {
  updated: string[]
  skipped: string[]
  conflicts: string[]
  errored: string[]
  invalidKeys: string[]
  /** The stored revision of each key in `updated` and `conflicts`. */
  serverUpdatedAt: Record<string, number>
}

/** The business event after a change that the account's other open pages take over. Its payload is a `WorkspaceChange`. */
export const WORKSPACE_CHANGED_EVENT = 'app:workspace-changed'

export interface WorkspaceChange {
  /** The session that made the change, which needs no news of it. */
  sessionIdentity: string
  /** Synced keys, without those of `VIEW_STORE_KEYS`. */
  stores?: readonly string[]
  /** The instrument whose drawings have changed, by the key of its document. */
  drawings?: string
}

/** One instrument's drawings. The service keeps the records exactly as they were sent. */
export interface DrawingDocument<Drawing = unknown> {
  drawings: Drawing[]
  /** The revision, or null when there is no document. */
  updatedAt: number | null
}

export interface DrawingSaveRequest {
  drawings: readonly unknown[]
  /** The revision that the list is meant to replace; 0 for a new document. */
  baseUpdatedAt: number
}

export interface DrawingDocuments<Drawing = unknown> {
  drawingsMap: Record<string, Drawing[]>
  updatedAtMap: Record<string, number>
}

export interface DrawingBatchResult {
  /** The revisions of the documents that were created. */
  updatedAtMap: Record<string, number>
  /** These had a document already, which is unchanged. */
  existingKeys: string[]
}
