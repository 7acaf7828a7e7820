// The one request by which a device and the service bring a user's scripts into step. No device's clock decides
// anything: the service stamps each write, and a device says on which stamp its copy is based.

export const MAX_SCRIPTS_OF_ACCOUNT = 500
export const MAX_SCRIPT_LENGTH = 200_000
/** Bytes of one request. A device that has more new texts sends them in several. */
export const MAX_SCRIPT_SYNC_BYTES = 16 * 2 ** 20

export type ScriptKind = 'strategy' | 'indicator'

/** What of a script is the same on every device. */
export interface ScriptContent {
  title: string
  description: string
  code: string
  kind: ScriptKind
  language: 'pine'
  tags: string[]
}

/**
 * Where the user keeps a script. Older pages know none of these fields, and a browser that has never been told a script's
 * folder sends none, so a field that is missing changes nothing.
 */
export interface ScriptPlacement {
  folderId?: string
  favorited?: boolean
  /** The community's id of the copy that was published last. Null once that was withdrawn. */
  publishedId?: string | null
}

/** Without its content, a script is only named: its text is still that of the stamp, or goes with another request. */
export interface ScriptSyncItem extends ScriptPlacement, Partial<ScriptContent> {
  /** The service's id. A new script has none. */
  id?: string
  localId: string
  /** ISO 8601, by the device's clock. */
  updatedAt?: string
  /** The service's stamp, in milliseconds, of the version that this copy is based on. */
  cloudUpdatedAt?: number
}

export interface ScriptSyncRequest {
  /** Every script that the device holds, except new ones that go with another request. Older pages send all texts. */
  scripts: ScriptSyncItem[]
  /** A script whose creation got no reply is named by its local id. */
  deletedCloudIds: string[]
  lastSyncAt?: string
}

export interface CloudScript extends ScriptContent, ScriptPlacement {
  id: string
  /** The service's stamp, as ISO 8601. */
  updatedAt: string
}

/** An earlier text of a script. */
export interface ScriptVersion {
  id: string
  number: number
  /** When the text was written, as ISO 8601. */
  createdAt: string
  lines: number
}

export interface RejectedScript {
  localId: string
  reason: 'tooMany' | 'tooLong' | 'malformed'
}

export interface ScriptSyncResponse {
  created: string[]
  updated: string[]
  /** The ids that the request deleted, and those of its scripts that another device had deleted. */
  deleted: string[]
  createdMappings: { localId: string; cloudId: string }[]
  /** Scripts that came without their text, and that the service has never had: they are to be sent as new ones. */
  missing: string[]
  /** Every stored script that was not sent with its present stamp, those just written included. */
  pulled: CloudScript[]
  rejected: RejectedScript[]
}
