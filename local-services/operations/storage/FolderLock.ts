import { join } from 'node:path'
import Libsql from 'libsql'
import type { Releasable } from '#packages/core/lifetime/Owner.ts'
import { prepareFile } from './Database.ts'

/** How long to wait for services that are still ending. */
const PATIENCE_MS = 2000

/** Keeps other services away from a data folder. The system lets go of it when the process ends, also in a crash. */
export function lockFolder(folder: string): Releasable {
  const file = join(folder, 'running.db')
  // Else a restored copy that can't be written would look like one in use.
  prepareFile(file)
  const connection = new Libsql(file, { timeout: PATIENCE_MS })
  try {
    connection.exec('BEGIN EXCLUSIVE')
  } catch (error) {
    connection.close()
    if ((error as NodeJS.ErrnoException).code !== 'SQLITE_BUSY') throw error
    throw new Error(`Other services are running on ${folder}. End them, or set KESTRUNE_DATA_DIR to another folder.`, {
      cause: error,
    })
  }
  return () => connection.close()
}
