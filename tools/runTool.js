import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { posix } from 'node:path'
import { text } from 'node:stream/consumers'

/** The packages of the tools that the scripts here start. */
const PACKAGES = { oxfmt: 'oxfmt', oxlint: 'oxlint', tsc: 'typescript', vitest: 'vitest' }

/** @typedef {keyof typeof PACKAGES} Tool */

/**
 * The script of an installed tool, which Node runs on every system. What lies in `node_modules/.bin` differs: a link here,
 * and on Windows a shell script, which no process can start by itself.
 */
export function scriptOf(/** @type {Tool} */ tool) {
  const folder = `node_modules/${PACKAGES[tool]}`
  const { bin } = JSON.parse(readFileSync(`${folder}/package.json`, 'utf8'))
  return posix.join(folder, bin[tool])
}

/** Runs an installed tool and collects what it prints. */
export async function runTool(/** @type {Tool} */ tool, /** @type {string[]} */ args) {
  const child = spawn(process.execPath, [scriptOf(tool), ...args], { stdio: ['ignore', 'pipe', 'pipe'] })
  const [out, errors, [code]] = await Promise.all([text(child.stdout), text(child.stderr), once(child, 'close')])
  return { ok: code === 0, output: (out + errors).trim() }
}

/** Runs a script with this Node, on this terminal. When it fails, the calling script ends with its status. */
export function runOrExit(/** @type {string} */ script, /** @type {string[]} */ ...args) {
  const { status, error } = spawnSync(process.execPath, [script, ...args], { stdio: 'inherit' })
  if (error) console.error(error.message)
  if (status !== 0) process.exit(status ?? 1)
}

/**
 * Runs scripts with this Node side by side, on this terminal. When one fails, the calling script ends with its status, after
 * the others are done.
 */
export async function runAllOrExit(/** @type {string[][]} */ ...commands) {
  const running = commands.map((command) => once(spawn(process.execPath, command, { stdio: 'inherit' }), 'close'))
  const failed = (await Promise.all(running)).find(([status]) => status !== 0)
  if (failed) process.exit(failed[0] ?? 1)
}
