// The one request by which a device and the service bring a user's scripts into step. No device's clock decides
// anything: the service stamps each write, and a device says on which stamp its copy is based.

export const MAX_SCRIPTS_OF_ACCOUNT = 500
export const MAX_SCRIPT_LENGTH = 200_000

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

export interface ScriptSyncItem extends ScriptContent {
  /** The service's id. A new script has none. */
  id?: string
  localId: string
  /** ISO 8601, by the device's clock. */
  updatedAt: string
  /** The service's stamp, in milliseconds, of the version that this copy is based on. */
  cloudUpdatedAt?: number
}

export interface ScriptSyncRequest {
  scripts: ScriptSyncItem[]
  /** A script whose creation got no reply is named by its local id. */
  deletedCloudIds: string[]
  lastSyncAt?: string
}

export interface CloudScript extends ScriptContent {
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
  /** Every stored script that was not sent with its present stamp, those just written included. */
  pulled: CloudScript[]
  rejected: RejectedScript[]
}
