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
  const children = readdirSync(path).flatMap((name) => (name.startsWith('.') ? [] : [posix.join(path, name)]))
  return children.filter((child) => !PRODUCED.has(child)).flatMap((child) => listSources(child))
}

/** The folders and files named on the command line. A name that does not exist ends the script: nothing may pass unseen. */
export function namedPaths() {
  const names = process.argv.slice(2).filter((name) => !name.startsWith('-'))
  for (const name of names.filter((name) => !existsSync(name))) {
    console.error(`There is no folder or file ${name}.`)
    process.exit(1)
  }
  const paths = names.map((name) => relative('.', name).replaceAll(sep, '/'))
  // The root holds all the others.
  return paths.includes('') ? [] : paths
}

/** Whether a file lies in one of the paths; no paths mean everywhere. */
export function isWithin(/** @type {string} */ file, /** @type {string[]} */ paths) {
  return paths.length === 0 || paths.some((path) => file === path || file.startsWith(`${path}/`))
}
