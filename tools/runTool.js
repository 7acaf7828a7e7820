import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { text } from 'node:stream/consumers'

/** Runs a command of an installed package and collects what it prints. */
export async function runTool(/** @type {string} */ name, /** @type {string[]} */ args) {
  const child = spawn(`node_modules/.bin/${name}`, args, { stdio: ['ignore', 'pipe', 'pipe'] })
  const [out, errors, [code]] = await Promise.all([text(child.stdout), text(child.stderr), once(child, 'close')])
  return { ok: code === 0, output: (out + errors).trim() }
}

/** Runs a command on this terminal. When it fails, the calling script ends with its status. */
export function runOrExit(/** @type {string} */ command, /** @type {string[]} */ args) {
  const { status } = spawnSync(command, args, { stdio: 'inherit' })
  if (status !== 0) process.exit(status ?? 1)
}
