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

/**
 * The folders and files named on the command line, beside options such as `--runs=8`. A name or an option that does not
 * exist ends the script: nothing may pass unseen.
 */
export function namedPaths(/** @type {string[]} */ ...options) {
  const words = process.argv.slice(2)
  const names = words.filter((word) => !word.startsWith('-'))
  const strange = words.find((word) => word.startsWith('-') && !options.some((option) => word.startsWith(`${option}=`)))
  if (strange) refuse(`There is no option ${strange}.${options.map((option) => ` There is ${option}=.`).join('')}`)
  const missing = names.find((name) => !existsSync(name))
  if (missing) refuse(`There is no folder or file ${missing}.`)
  const paths = names.map((name) => relative('.', name).replaceAll(sep, '/'))
  // The root holds all the others.
  return paths.includes('') ? [] : paths
}

/** Says why the command can't be carried out as it stands, and ends the script. */
export function refuse(/** @type {string} */ reason) {
  console.error(reason)
  process.exit(1)
}

/** Whether a file lies in one of the paths; no paths mean everywhere. */
export function isWithin(/** @type {string} */ file, /** @type {string[]} */ paths) {
  return paths.length === 0 || paths.some((path) => file === path || file.startsWith(`${path}/`))
}
