import { existsSync, mkdtempSync, statfsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Where Linux keeps files in memory. A container may leave it as little as 64 MB. */
const MEMORY = '/dev/shm'
const ENOUGH_BYTES = 2 ** 30

/**
 * A new folder for the data of test services, which whoever asks for it removes. The services answer a change only when it
 * is on disk. That takes 3 ms while several tests write, and a hundredth of it in memory.
 */
export function makeDataFolder(): string {
  return mkdtempSync(join(hasRoom(MEMORY) ? MEMORY : tmpdir(), 'kestrune-'))
}

function hasRoom(folder: string): boolean {
  if (!existsSync(folder)) return false
  const { bavail, bsize } = statfsSync(folder)
  return bavail * bsize > ENOUGH_BYTES
}
