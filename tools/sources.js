import { existsSync, readdirSync, statSync } from 'node:fs'
import { posix, relative, sep } from 'node:path'

const PRODUCED = new Set(['node_modules', 'dist', 'screenshots'])

/**
 * Every hand-written file at or below a path, relative to the repository.
 * @param {string} path
 * @returns {string[]}
 */
export function listSources(path = '.') {
  if (statSync(path).isFile()) return [path]
  const names = readdirSync(path).filter((name) => !name.startsWith('.') && !PRODUCED.has(name))
  return names.flatMap((name) => listSources(posix.join(path, name)))
}

/** The folders and files named on the command line. A name that does not exist ends the script: nothing may pass unseen. */
export function namedPaths() {
  const names = process.argv.slice(2).filter((name) => !name.startsWith('-'))
  for (const name of names.filter((name) => !existsSync(name))) {
    console.error(`There is no folder or file ${name}.`)
    process.exit(1)
  }
  return names.map((name) => relative('.', name).replaceAll(sep, '/')).filter(Boolean)
}

/** Whether a file lies in one of the paths; no paths mean everywhere. */
export function isWithin(/** @type {string} */ file, /** @type {string[]} */ paths) {
  return paths.length === 0 || paths.some((path) => file === path || file.startsWith(`${path}/`))
}
