import { createHash } from 'node:crypto'
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

/**
 * Does `work` unless it last succeeded with the same inputs. The stamp lies inside what the work produces,
 * so deleting the product also forgets the stamp.
 * @param {string} stampPath
 * @param {(string | Buffer)[]} inputs
 * @param {() => unknown} work
 */
export async function whenChanged(stampPath, inputs, work) {
  const stamp = fingerprintOf(inputs)
  if (existsSync(stampPath) && readFileSync(stampPath, 'utf8') === stamp) return
  rmSync(stampPath, { force: true })
  await work()
  writeFileSync(stampPath, stamp)
}

/** @param {(string | Buffer)[]} inputs */
export function fingerprintOf(inputs) {
  const hash = createHash('sha256')
  for (const input of inputs) hash.update(input).update('\0')
  return hash.digest('hex')
}
